#pragma once

#include "remote/remote.h"

struct CodeRentalSort;
struct Rental;
struct RoomStaClass;

namespace RentalFacadeService {
inline constexpr auto destination = "rentalFacadeService";

// Of a stay, or of the rooms linked with it
inline constexpr Remote<Num(bool linked, Rental example)> countRental{destination, "countRental"};
inline constexpr Remote<void(bool linked, Rental example)> returnRentals{destination, "returnRentals"};
// Pairs of a rental and what was lent; the text is empty.
inline constexpr Remote<QVariantList(Num stay, QString)> findRentalByAccntId{destination, "findRentalByAccntId"};
inline constexpr Remote<QVariant(Rental)> saveRental{destination, "saveRental"},
    updateRental{destination, "updateRental"};
inline constexpr Remote<QVariant(Rental, Num)> saveRentalAndFindRental{destination, "saveRentalAndFindRental"},
    updateRentalAndFindRental{destination, "updateRentalAndFindRental"};
inline constexpr Remote<QVariant(Num, Num, Num, QVariantList)> saveRentals{destination, "saveRentals"};
inline constexpr Remote<QVariantList(Num, Num, Num, QString)> listByAccntSql{destination, "listByAccntSql"};
inline constexpr Remote<QVariant(QString, QString, QString)> findRentalByDate{destination, "findRentalByDate"};
inline constexpr Remote<QVariant(QString)> findCalendarByMonths{destination, "findCalendarByMonths"},
    findItemQuantityFilters{destination, "findItemQuantityFilters"},
    findCodeRentalPluFilters{destination, "findCodeRentalPluFilters"},
    findCodeRentalShowPeriodFiltersByid{destination, "findCodeRentalShowPeriodFiltersByid"};
inline constexpr Remote<QVariant()> findRentalFilters{destination, "findRentalFilters"};

// What is lent. "add" or "update" a thing (1) or a kind (2); the row has the names of the server's columns.
inline constexpr Remote<void(QString action, int kind, QVariantMap row)> operateRental{destination, "operateRental"};
inline constexpr Remote<QList<CodeRentalSort>(CodeRentalSort example)> listCodeRentalSort{destination,
                                                                                          "listCodeRentalSort"};
// The first page is 1; the condition may be null.
inline constexpr Remote<Container(HotelIds, QString list, int page, int size, TextOrNull condition)> listBySyslistMeta{
    destination, "listBySyslistMeta"};
inline constexpr Remote<QVariantList(Num, Num, QString, QString)> listCodeRentalPluBySortCodeDescript{
    destination, "listCodeRentalPluBySortCodeDescript"};
inline constexpr Remote<QVariant(int)> findCodeRentalShowPeriodFilters{destination, "findCodeRentalShowPeriodFilters"};

// How the room board looks; FRoomFacadeService has what it uses.
inline constexpr Remote<QVariant(Num, Num)> findAllroomStaClass{destination, "findAllroomStaClass"};
inline constexpr Remote<QVariant(RoomStaClass)> saveRoomStaClass{destination, "saveRoomStaClass"},
    updateRoomStaClass{destination, "updateRoomStaClass"}, saveRoomStaClassGroup{destination, "saveRoomStaClassGroup"},
    updateRoomStaClassGroup{destination, "updateRoomStaClassGroup"},
    deleteRoomStaClass{destination, "deleteRoomStaClass"},
    deleteRoomStaClassGroup{destination, "deleteRoomStaClassGroup"};
inline constexpr Remote<QVariant(QString, Num, Num)> selectIsTrue{destination, "selectIsTrue"};
} // namespace RentalFacadeService
