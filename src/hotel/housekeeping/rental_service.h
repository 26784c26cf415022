#pragma once

#include "remote/remote.h"

struct CodeRentalSort;
struct Rental;
struct RoomStaClass;

namespace RentalFacadeService {
inline constexpr auto destination = "rentalFacadeService";

// The items that a guest has borrowed. If `linked` is true, those of all linked rooms are included.
inline constexpr Remote<Num(bool linked, Rental searchCriteria)> countRental{destination, "countRental"};
inline constexpr Remote<void(bool linked, Rental searchCriteria)> returnRentals{destination, "returnRentals"};
// Returns pairs of a Rental and its CodeRentalPlu.
inline constexpr Remote<QVariantList(Num stay, QString alwaysEmpty)> findRentalByAccntId{destination,
                                                                                         "findRentalByAccntId"};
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

// Adds or changes the items that guests can borrow. `action` is "add" or "update". `kind` is 1 for an item, and 2 for a
// kind of items. The keys of `row` are the column names of the server's database.
inline constexpr Remote<void(QString action, int kind, QVariantMap row)> operateRental{destination, "operateRental"};
inline constexpr Remote<QList<CodeRentalSort>(CodeRentalSort searchCriteria)> listCodeRentalSort{destination,
                                                                                                 "listCodeRentalSort"};
// Returns a page of a list. The first page is 1. `condition` may be null.
inline constexpr Remote<Container(HotelIds, QString list, int page, int size, TextOrNull condition)> listBySyslistMeta{
    destination, "listBySyslistMeta"};
inline constexpr Remote<QVariantList(Num, Num, QString, QString)> listCodeRentalPluBySortCodeDescript{
    destination, "listCodeRentalPluBySortCodeDescript"};
inline constexpr Remote<QVariant(int)> findCodeRentalShowPeriodFilters{destination, "findCodeRentalShowPeriodFilters"};

// The colours and sizes of the room overview. Not used here: this program calls the same requests in
// FRoomFacadeService.
inline constexpr Remote<QVariant(Num, Num)> findAllroomStaClass{destination, "findAllroomStaClass"};
inline constexpr Remote<QVariant(RoomStaClass)> saveRoomStaClass{destination, "saveRoomStaClass"},
    updateRoomStaClass{destination, "updateRoomStaClass"}, saveRoomStaClassGroup{destination, "saveRoomStaClassGroup"},
    updateRoomStaClassGroup{destination, "updateRoomStaClassGroup"},
    deleteRoomStaClass{destination, "deleteRoomStaClass"},
    deleteRoomStaClassGroup{destination, "deleteRoomStaClassGroup"};
inline constexpr Remote<QVariant(QString, Num, Num)> selectIsTrue{destination, "selectIsTrue"};
} // namespace RentalFacadeService
