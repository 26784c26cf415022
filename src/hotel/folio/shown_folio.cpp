#include "hotel/folio/shown_folio.h"

#include "hotel/calls/sql.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/staff/session.h"
#include "local/codes/payment_kind.h"
#include "local/options.h"

bool ShownFolio::isOpen() const
{
    const auto &base = stay.masterBase;
    const bool isStayClosed =
        base.sta == StaySta::DELETED || base.sta == StaySta::CHECKED_OUT || base.sta == StaySta::CANCELLED;
    // After the check-out, charges can still be posted to a guest's folio, but not to a house account.
    const bool isClosedHouseAccount = base.rsvClass == StayClass::HOUSE_ACCOUNT && isStayClosed;
    return !stay.isNew() && !stay.isHistory() && !isClosedHouseAccount;
}

bool ShownFolio::canSettleInProgram() const
{
    if (!isPaidByMarketplace())
        return true;
    const bool isDisabledByHotel = optionValue("account", "taoBaoFaceCheckOutMode") == u"F";
    return !isDisabledByHotel;
}

static bool isInHouseOrLeftWithOpenAccount(const FMasterDto &guest)
{
    return guest.masterBase.sta == StaySta::IN_HOUSE || guest.masterBase.sta == StaySta::LEFT_ACCOUNT_OPEN;
}

bool ShownFolio::needsSettlementOrCheckOut(bool includesLinkedRooms) const
{
    const auto &sharers = stay.masterLiveList; // the other guests in the room
    const bool isGuestToCheckOut = isInHouseOrLeftWithOpenAccount(stay) ||
                                   std::any_of(sharers.begin(), sharers.end(), isInHouseOrLeftWithOpenAccount);
    // If settled lines are shown, too, the number of lines says nothing about the open amount.
    const bool hasOpenAmount = onlyOpenLines ? !isEmpty : roomBalance() != Money(0);
    const bool hasOtherRoomsToSettle = roomsToSettle(includesLinkedRooms).size() > 1;
    return hasOpenAmount || isGuestToCheckOut || hasOtherRoomsToSettle;
}

bool ShownFolio::isPaidByMarketplace() const
{
    // Taobao and HRS are websites where guests book rooms. HRS pays for its orders of the class "8TP".
    const bool isTaobaoStay = MasterUtil::isTaoBaoFace(stay.masterSub), isHrsStay = stay.isHrs8Tp();
    return isTaobaoStay || isHrsStay;
}

bool ShownFolio::canReverseSelectedLine() const
{
    if (stay.isNew() || stay.isHistory() || selectedLines.size() != 1)
        return false;
    const auto &line = selectedLines[0];
    const bool isInSettlement = line.closeId.orZero() != 0, isPhonePayment = ScanPayUtils::isScanPay(line.taCode);
    return !isInSettlement && !isPhonePayment;
}

QList<AccountTransRmDto> ShownFolio::selectedSettledLines() const
{
    // Only a line that the user has selected decides which settlement is reversed. Otherwise, it is the latest one.
    auto lines = areLinesAutoSelected ? QList<AccountTransRmDto>() : selectedLines;
    lines.removeIf([](const AccountTransRmDto &line) { return !line.isSettled(); });
    return lines;
}

Money ShownFolio::roomBalance() const
{
    const auto balanceOfMainGuest = balance.value_or(stay.masterBase.charge - stay.masterBase.pay);
    auto owed = balanceOfMainGuest;
    for (const auto &sharer : stay.masterLiveList)
        owed = owed + sharer.masterBase.charge - sharer.masterBase.pay;
    return owed;
}

static ShownFolio::RoomAccount stayToRoomAccount(const FMasterDto &stay)
{
    return {stay.masterBase.id, stay.roomAndGuestName()};
}

std::optional<FMasterDto> ShownFolio::findGuestByAccount(Num accnt) const
{
    // `masterLinkList` contains the linked rooms, and `masterLiveList` the other guests in a room.
    for (const auto &room : QList{stay} + stay.masterLinkList)
        for (const auto &guest : QList{room} + room.masterLiveList)
            if (guest.masterBase.id == accnt)
                return guest;
    return {};
}

QString ShownFolio::guestName(Num accnt) const
{
    const auto found = findGuestByAccount(accnt);
    return found ? found->roomAndGuestName() : QString();
}

QList<Num> ShownFolio::accountsInRooms(const QList<Num> &rooms) const
{
    auto accounts = rooms; // a room is identified by the account of its main guest
    for (const auto &room : QList{stay} + stay.masterLinkList)
        if (rooms.contains(room.masterBase.id))
            for (const auto &sharer : room.masterLiveList)
                if (!accounts.contains(sharer.masterBase.id)) // the same guest may be listed for several linked rooms
                    accounts += sharer.masterBase.id;
    return accounts;
}

bool ShownFolio::hasOnlyOneGuest(const QList<Num> &rooms) const
{
    const auto accounts = accountsInRooms(rooms);
    const auto onlyGuest = accounts.size() == 1 ? findGuestByAccount(accounts[0]) : std::nullopt;
    if (!onlyGuest || onlyGuest->isSharer()) // a sharer isn't alone: the main guest has the same room
        return false;
    return onlyGuest->masterBase.rsvClass != StayClass::HOUSE_ACCOUNT;
}

QList<ShownFolio::RoomAccount> ShownFolio::roomsToSettle(bool includesLinkedRooms) const
{
    QList<RoomAccount> rooms{stayToRoomAccount(stay)};
    if (!includesLinkedRooms)
        return rooms;
    // For the account of a group, masterLinkList can also contain rooms that no longer belong to the group.
    const auto &base = stay.masterBase;
    const bool isGroupAccount = stay.isWholeReservation() && base.rsvClass == StayClass::GROUP;
    const auto isInSameGroup = [&](const FMasterDto &other) {
        return !isGroupAccount || other.masterBase.grpAccnt == base.id;
    };
    for (const auto &other : stay.masterLinkList)
        if (isInHouseOrLeftWithOpenAccount(other) && isInSameGroup(other))
            rooms.append(stayToRoomAccount(other));
    return rooms;
}

QString ShownFolio::invoiceAccountsCondition() const
{
    QStringList accountConditions; // `a` is the table of account lines
    for (const auto &other : stay.masterLinkList)
        accountConditions.append("a.accnt=" + quoteSqlText(other.masterBase.id.toString()));
    accountConditions.append("a.accnt=" + quoteSqlText(stay.masterBase.id.toString()));
    return bindSqlValues(
               u"a.hotel_group_id=? and a.hotel_id=? and (",
               {QVariant::fromValue(UserManager::getHotelGroupId()), QVariant::fromValue(UserManager::getHotelId())}) +
           accountConditions.join(" or ") + ')';
}
