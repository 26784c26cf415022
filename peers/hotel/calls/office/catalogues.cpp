#include "practice_hotel.h"

#include "hotel/commission/commission.h"
#include "hotel/file/interface.h"
#include "hotel/room/room.h"
#include "hotel/room/room_inventory.h"

// The practice hotel simulates the hotel's server for tests. This file contains its methods for code tables, such as
// the floors, and for rooms.
//
// In SQL statements, names such as IN_HOUSE stand for codes: see sql_codes.h.

namespace {

// A query that counts the records with a code of `catalogue`, for example the rooms on a floor. A code that is in use
// can't be deleted.
struct CodeUsageQuery
{
    const char *catalogue;
    const char *chineseLabel, *englishLabel;
    const char *countSql; // SQL that counts the records with the code ?
};
constexpr CodeUsageQuery codeUsageQueries[] = {
    {"building", "客房", "rooms", "select count(*) from room_no where building = ?"},
    {"room_feature", "客房", "rooms",
     "select count(*) from room_no where ',' || feature || ',' like '%,' || ? || ',%'"},
    {"market_code", "宾客账户", "stays", "select count(*) from master_base where market = ?"},
    {"src_code", "宾客账户", "stays", "select count(*) from master_base where src = ?"},
    {"channel", "宾客账户", "stays", "select count(*) from master_base where channel = ?"},
    {"room_floor", "客房", "rooms", "select count(*) from room_no where floor = ?"},
    {"room_type", "客房", "rooms", "select count(*) from room_no where rmtype = ?"},
    {"room_type", "宾客账户", "stays", "select count(*) from master_base where rmtype = ?"},
    {"room_no", "在住或预订的宾客", "guests in house or expected",
     "select count(*) from master_base where rmno = ? and sta in (IN_HOUSE, RESERVED)"},
    {"code_transaction", "账目", "folio lines", "select count(*) from account where ta_code = ?"},
    {"code_rsv_type", "预订", "reservations", "select count(*) from master_base where rsv_type = ?"},
    {"code_cms", "宾客账户", "stays", "select count(*) from master_base where cmscode = ?"},
    {"code_cms", "佣金记录", "commissions", "select count(*) from cms_list where cmscode = ?"},
};

void requireUnusedCode(Call &call, const QString &catalogue, const QString &code)
{
    for (const auto &usage : codeUsageQueries) {
        if (usage.catalogue != catalogue)
            continue;
        const int count = call.database.queryValue(usage.countSql, {code}).toInt();
        if (count > 0)
            throw CallRejected{
                call.localized("代码 %1 正在使用，不能删除：%2 条%3", "%1 is in use and can't be deleted (%3: %2)")
                    .arg(code)
                    .arg(count)
                    .arg(call.localized(usage.chineseLabel, usage.englishLabel))};
    }
}

QString codeTableName(const QVariant &code)
{
    const auto *type = RecordType::of(code.metaType());
    static const QStringList tables{"code_base", "code_transaction", "code_rsv_type", "code_reason", "room_floor"};
    const auto table = type ? fieldToColumnName(type->name) : QString();
    if (!tables.contains(table))
        throw CallRejected{"There is no such code table"};
    return table;
}

// Saves a code. Rejected if another row has the same code.
qint64 saveCodeIfUnique(Call &call, const QString &table, const QVariant &code)
{
    auto row = toMap(code);
    QString condition = "code = ? collate nocase";
    QVariantList values{row["code"]};
    if (table == "code_base") { // contains many lists, and the same code can be in several of them
        condition += " and parent_code = ?";
        values << row.value("parentCode").toString();
    }
    const auto existing = call.database.queryRows("select id from " + table + " where " + condition, values);
    if (!existing.isEmpty() && value(existing[0], "id").toDouble() != row["id"].toDouble())
        throw CallRejected{call.localized("代码 %1 已存在", "There is a code %1 already").arg(row["code"].toString())};
    return call.database.upsert(table, row);
}

void saveCode(Call &call, const QVariant &code) { saveCodeIfUnique(call, codeTableName(code), code); }

void deleteCodeIfUnused(Call &call, const QString &table, const QVariant &code, const QString &catalogue)
{
    requireUnusedCode(call, catalogue, value(code, "code").toString());
    call.database.run("delete from " + table + " where id = ?", {value(code, "id")});
}

void deleteCode(Call &call, const QVariant &code)
{
    const auto table = codeTableName(code);
    deleteCodeIfUnused(call, table, code, table == "code_base" ? value(code, "parentCode").toString() : table);
}

void updateRoomCounts(Call &call)
{
    const QString roomCount = "(select count(*) from room_no where room_no.rmtype = room_type.code)";
    // Only updates counts that have changed, because each update gives the code table a new timestamp.
    call.database.run("update room_type set quantity = " + roomCount + " where quantity is not " + roomCount);
}

void saveRoom(Call &call, const RoomNo &room)
{
    auto row = toMap(QVariant::fromValue(room));
    if (call.database.queryBool("select 1 from room_no r "
                                "join master_base m on m.rmno = r.code and m.sta in (IN_HOUSE, RESERVED) "
                                "where r.id = ? and r.rmtype <> ?",
                                {room.id.orZero(), room.rmtype}))
        throw CallRejected{
            room.code + call.localized(" 房已入住或已预订，不能更改房类", " is taken or reserved, and keeps its type")};
    if (room.isNew())
        row["roomSta"] = RoomSta::CLEAN;
    saveCodeIfUnique(call, "room_no", row);
    updateRoomCounts(call);
}

void deleteRooms(Call &call, const QVariantList &rooms)
{
    for (const auto &room : rooms)
        requireUnusedCode(call, "room_no", value(room, "code").toString());
    for (const auto &room : rooms)
        call.database.run("delete from room_no where id = ?", {value(room, "id")});
    updateRoomCounts(call);
}

void addRooms(Call &call, const MultiAddRoomNoDto &request)
{
    for (const auto &digits : generateRoomNumbersInRange(request)) {
        RoomNo room;
        room.code = room.codeInner = request.rmnoPrefix + digits;
        room.building = request.building;
        room.floor = request.floor;
        room.rmtype = request.rmtype;
        room.rmclass =
            call.database.queryValue("select rmclass from room_type where code = ?", {request.rmtype}).toString();
        room.feature = request.feature;
        room.bedNum = request.bedNum;
        saveRoom(call, room);
        constexpr auto inGuestRoom = "A";
        if (!request.phonePrefix.isEmpty())
            call.database.upsert(
                "phone_extno",
                {{"rmno", room.code}, {"extno", request.phonePrefix + digits}, {"extnoType", inGuestRoom}});
        call.database.upsert("doorcard_map", {{"rmno", room.code},
                                              {"building", request.building},
                                              {"floor", request.floor},
                                              {"lockNo", request.doorPrefix + digits}});
    }
}

// Saves some fields of a record in a table that has only one row for each room. Null fields keep their stored values.
template <class T>
void saveRoomRecordFields(Call &call, const char *table, const T &record, std::initializer_list<const char *> fields)
{
    const auto row = toMap(QVariant::fromValue(record));
    QVariantMap changes{{"rmno", row["rmno"]}};
    for (const auto *field : fields)
        if (!row[field].isNull())
            changes[field] = row[field];
    const auto existing = call.database.queryRowsWithFieldNames(
        "select * from " + QLatin1String(table) + " where rmno = ?", {row["rmno"]});
    auto completeRow = toMap(existing.value(0));
    completeRow.insert(changes);
    call.database.upsert(table, completeRow);
}

} // namespace

CallHandlers codeSettingsCallHandlers()
{
    return {
        {"superCodeFacadeService.saveCodeGroup", saveCode},
        {"superCodeFacadeService.updateCodeGroup", saveCode},
        {"superCodeFacadeService.deleteCodeGroup", deleteCode},
        {"superCodeFacadeService.getCodeBaseByParentCode",
         [](Call &call, const QString &parent) {
             return call.database.find<CodeBase>("parent_code = ? order by list_order, id", {parent});
         }},
        {"interfaceMapFacadeService.listInterfaceMap", [](Call &call) { return call.database.find<InterfaceMap>(); }},
        {"interfaceMapFacadeService.saveOrUpdateInterfaceMap",
         [](Call &call, const InterfaceMap &map) {
             auto row = toMap(QVariant::fromValue(map));
             if (map.isNew())
                 row.remove("id");
             call.database.upsert("interface_map", row);
         }},
        {"interfaceMapFacadeService.deleteInterfaceMap",
         [](Call &call, const InterfaceMap &map) {
             call.database.run("delete from interface_map where id = ?", {map.id.toDouble()});
         }},

        {"codeCmsFacadeService.listCodeCms",
         [](Call &call, const CodeCms &searchCriteria) {
             return call.database.find<CodeCms>(
                 "?1 is null or rmtype_mode = ?1 order by list_order desc, id",
                 {searchCriteria.rmtypeMode.isNull() ? QVariant() : searchCriteria.rmtypeMode});
         }},
        {"codeCmsFacadeService.saveOrUpdateCodeCms",
         [](Call &call, const CodeCms &code) {
             return call.database.first<CodeCms>("id = ?",
                                                 {saveCodeIfUnique(call, "code_cms", QVariant::fromValue(code))});
         }},
        {"codeCmsFacadeService.deleteCodeCms",
         [](Call &call, const CodeCms &code) {
             deleteCodeIfUnused(call, "code_cms", QVariant::fromValue(code), "code_cms");
             call.database.run("delete from code_cms_detail where cmscode = ?", {code.code});
         }},

        {"superRoomFacadeService.saveOrUpdateRoomTypeByPms",
         [](Call &call, const RoomType &type) { saveCodeIfUnique(call, "room_type", QVariant::fromValue(type)); }},
        {"superRoomFacadeService.isRoomTypeUse",
         [](Call &call, const RoomType &type) { requireUnusedCode(call, "room_type", type.code); }},
        {"superRoomFacadeService.deleteRoomType",
         [](Call &call, const RoomType &type) {
             deleteCodeIfUnused(call, "room_type", QVariant::fromValue(type), "room_type");
         }},
        {"superRoomFacadeService.saveRoomNo", saveRoom},
        {"superRoomFacadeService.updateRoomNo", saveRoom},
        {"superRoomFacadeService.deleteRoomNo", [](Call &call, const QVariant &room) { deleteRooms(call, {room}); }},
        {"superRoomFacadeService.deleteRoomNos", deleteRooms},
        {"superRoomFacadeService.updateMultiAddRoomNo", addRooms},
        // The client calls this after it has added rooms. The practice hotel has nothing left to do then.
        {"superRoomFacadeService.updateRoomStautsDep", [](Call &) {}},
        {"phoneExtnoFacadeService.saveOrUpdatePhoneExtnoByRmno",
         [](Call &call, const PhoneExtno &extension) {
             saveRoomRecordFields(call, "phone_extno", extension, {"extno", "extnoLong", "extnoType", "siteName"});
         }},
        {"doorcardFacadeService.saveOrUpdateDoorCardMapByRmno",
         [](Call &call, const DoorcardMap &lock) {
             saveRoomRecordFields(call, "doorcard_map", lock, {"building", "floor", "lockNo", "lotNo"});
         }},
        // Does nothing: in the practice hotel, prices always follow the rate of the room type.
        {"superRatecodeFacadeService.updateRackRateCodeDetail", [](Call &) {}},
        // The practice hotel ignores in which line of the daily report a transaction code is counted.
        {"repJourRuleFacadeService.updateRepJourRuleByCodeTransaction", [](Call &) {}},
    };
}
