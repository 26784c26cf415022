#pragma once

#include "local/codes/code_tables.h"
#include "remote/remote.h"

// Requests for changing code tables, such as the list of the hotel's floors. To read them, use this workstation's local
// copy instead. `code` is a record of the type CodeBase, CodeTransaction, CodeRsvType, CodeReason or RoomFloor.
namespace CodeFacadeService {
inline constexpr auto destination = "superCodeFacadeService";
inline constexpr Remote<void(QVariant code, HotelIds)> saveCode{destination, "saveCodeGroup"};
inline constexpr Remote<void(QVariant code, HotelIds)> updateCode{destination, "updateCodeGroup"};
inline constexpr Remote<void(QVariant code, HotelIds)> deleteCode{destination, "deleteCodeGroup"};
// Returns the codes of a catalogue, such as the markets. `parentCode` is the code of the catalogue.
inline constexpr Remote<QList<CodeBase>(QString parentCode, HotelIdTexts)> getCodeBaseByParentCode{
    destination, "getCodeBaseByParentCode"};
inline constexpr auto &getCodeBaseByParentCodeGroup = getCodeBaseByParentCode; // a second name for the same method
// The hotel can define lists, with an SQL statement for their rows. These methods return the definition of such a list,
// and one page of its rows.
inline constexpr Remote<std::optional<SysListMeta>(QString list)> getSysListMetaByCode{destination,
                                                                                       "getSysListMetaByCode"};
inline constexpr Remote<QVariantList(Num list, int page, QString condition)> findListDataByMetaIdAndSql{
    destination, "findListDataByMetaIdAndSql"};
// Runs the SQL statement of a field's suggestions, which are called "help". Returns a list whose first item is the
// description of the code. The list is empty if the code is unknown.
inline constexpr Remote<QVariantList(QString statement, QString help, QString condition, QString code)> translateSql{
    destination, "translateSql"};

// Not called by this program. Of some parameters, only the type is known.
inline constexpr Remote<std::optional<SysListMeta>(QString list, HotelIds)> getSysListMetaByCodeAndHotel{
    destination, "getSysListMetaByCodeAndHotel"};
inline constexpr Remote<QVariant(Num list)> getListMetaByMetaId{destination, "getListMetaByMetaId"};
inline constexpr Remote<QVariant(QString, QString)> getSysListMetaByModuCodeAppCodeForRoom{
    destination, "getSysListMetaByModuCodeAppCodeForRoom"},
    getSysListMetaByModuCodeAppCodeForRoomOS{destination, "getSysListMetaByModuCodeAppCodeForRoomOS"};
inline constexpr Remote<QVariant(Num list, QString, Num)> findBySysListMetaIdSubSql{destination,
                                                                                    "findBySysListMetaIdSubSql"};
inline constexpr Remote<QVariant(QString, QString, QString, Num, Num)> findListDataByMetaCodeAndSql{
    destination, "findListDataByMetaCodeAndSql"};
inline constexpr Remote<QVariant(QString help)> findSysHelp{destination, "findSysHelp"};
inline constexpr Remote<QVariant(QString, QString, Num, Num)> findCodeHelpByHelpKey1{destination,
                                                                                     "findCodeHelpByHelpKey"};
inline constexpr Remote<QVariant(QString, QString, QString, Num, Num)> translateCodeHelpByHelpKey1{
    destination, "translateCodeHelpByHelpKey", NoBusyMask};
inline constexpr Remote<QVariant(Num)> findCodeHelpDto{destination, "findCodeHelpDto"};
inline constexpr Remote<QVariant(CodeBase)> listCodeBase{destination, "listCodeBase"};
inline constexpr Remote<QVariant(QVariant code)> isCodeUsed{destination, "isCodeUsed"},
    checkReference{destination, "checkReference"}, getCodeUseDetail{destination, "getCodeUseDetail"};
inline constexpr Remote<void(QVariant, QVariantList, QVariant, QVariantList, QString)> saveCodeToHotels{
    destination, "saveCodeToHotels"};
inline constexpr Remote<QVariant()> getGroupCodes{destination, "getGroupCodes"};
inline constexpr Remote<void(QVariant, QString, QString)> updateGroupCodeFlag{destination, "updateGroupCodeFlag"};
inline constexpr Remote<void(QVariant, QVariant)> updateAccessControl{destination, "updateAccessControl"};
inline constexpr Remote<QVariant(Num, Num)> findAll{destination, "findAll"};
} // namespace CodeFacadeService

// Defines in which line of the hotel's daily report the charges with a transaction code are counted.
namespace RepJourRuleFacadeService {
inline constexpr Remote<void(HotelIds, CodeTransaction)> updateRepJourRuleByCodeTransaction{
    "repJourRuleFacadeService", "updateRepJourRuleByCodeTransaction"};
}
