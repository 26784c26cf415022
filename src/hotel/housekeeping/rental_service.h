#pragma once

#include "remote/remote.h"

struct CodeRentalSort;
struct Rental;
struct RoomStaClass;

namespace RentalFacadeService {
inline constexpr auto destination = "rentalFacadeService";

// Count the items that a guest has borrowed, or record that the guest has returned them. If `linked` is true, the items
// of all linked rooms are included.
inline constexpr Remote<Num(bool linked, Rental searchCriteria)> countRental{destination, "countRental"};
inline constexpr Remote<void(bool linked, Rental searchCriteria)> returnRentals{destination, "returnRentals"};
// Returns pairs: a Rental, and the CodeRentalPlu that describes the borrowed item.
inline constexpr Remote<QVariantList(Num stay, QString alwaysEmpty)> findRentalByAccntId{destination,
                                                                                         "findRentalByAccntId"};
inline constexpr Remote<QVariant(Rental)> saveRental{destination, "saveRental"},
    updateRental{destination, "updateRental"};

// Adds or changes an item that guests can borrow (`table` is 1), or a kind of such items (`table` is 2). `action` is
// "add" or "update". The keys of `row` are the column names of the server's database.
inline constexpr Remote<void(QString action, int table, QVariantMap row)> operateRental{destination, "operateRental"};
inline constexpr Remote<QList<CodeRentalSort>(CodeRentalSort searchCriteria)> listCodeRentalSort{destination,
                                                                                                 "listCodeRentalSort"};
// Returns a page of a list. The first page is 1. `condition` may be null.
inline constexpr Remote<Container(HotelIds, QString list, int page, int size, TextOrNull condition)> listBySyslistMeta{
    destination, "listBySyslistMeta"};

// Not called by this program. Of some parameters, only the type is known.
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
inline constexpr Remote<QVariantList(Num, Num, QString, QString)> listCodeRentalPluBySortCodeDescript{
    destination, "listCodeRentalPluBySortCodeDescript"};
inline constexpr Remote<QVariant(int)> findCodeRentalShowPeriodFilters{destination, "findCodeRentalShowPeriodFilters"};
// The colours and sizes of the room overview. This program uses the same methods of FRoomFacadeService instead.
inline constexpr Remote<QVariant(QString, Num, Num)> selectIsTrue{destination, "selectIsTrue"};
inline constexpr Remote<QVariant(Num, Num)> findAllroomStaClass{destination, "findAllroomStaClass"};
inline constexpr Remote<QVariant(RoomStaClass)> saveRoomStaClass{destination, "saveRoomStaClass"},
    updateRoomStaClass{destination, "updateRoomStaClass"}, saveRoomStaClassGroup{destination, "saveRoomStaClassGroup"},
    updateRoomStaClassGroup{destination, "updateRoomStaClassGroup"},
    deleteRoomStaClass{destination, "deleteRoomStaClass"},
    deleteRoomStaClassGroup{destination, "deleteRoomStaClassGroup"};
} // namespace RentalFacadeService
