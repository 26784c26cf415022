#pragma once

#include "hotel/folio/folio.h"
#include "hotel/stay/stay.h"

// The folio (account) of a guest as it is shown on the screen, and the operations that are possible with it. Linked
// rooms, such as those of a family, can be shown and settled together.
struct ShownFolio
{
    FMasterDto stay;
    bool onlyThisRoom = true;  // false if linked rooms are shown, too
    bool onlyOpenLines = true; // false if settled lines are shown, too
    QList<AccountTransRmDto> selectedLines{};
    bool hasSettlements = false;       // the account has settlements that can be reversed
    std::optional<Money> balance{};    // the latest balance from the server, if it was fetched after `stay`
    bool areLinesAutoSelected = false; // the program has selected the lines because they were just posted
    bool isEmpty = false;              // no lines are shown

    // The stay's name, for questions to the user. This is a list, because other screens ask about several stays at
    // once.
    QStringList names() const { return {stay.roomAndGuestName()}; }
    // Whether charges and payments can still be posted.
    bool isOpen() const;
    // Whether the stay can be settled in this program. In some hotels that isn't possible if the room was booked on a
    // marketplace that pays for it.
    bool canSettleInProgram() const;
    // Whether there is still something to settle: an amount is open, or one of the guests hasn't checked out yet.
    bool needsSettlementOrCheckOut(bool includesLinkedRooms) const;
    bool isPaidByMarketplace() const;
    bool canReverseSelectedLine() const;
    // The lines that the user has selected and that belong to a settlement.
    QList<AccountTransRmDto> selectedSettledLines() const;
    // The balance of the room, including all guests who share it.
    Money roomBalance() const;

    // A room that is settled together with others. roomsToSettle() begins with the room of this stay.
    struct RoomAccount
    {
        Num accnt;
        QString name; // "703 Yang Jianguo"
    };
    QList<RoomAccount> roomsToSettle(bool includesLinkedRooms) const;
    // Finds the guest with this account in this room and in the linked rooms.
    std::optional<FMasterDto> findGuestByAccount(Num accnt) const;
    QString guestName(Num accnt) const;
    // The accounts of all guests in these rooms. Each room is given by its RoomAccount::accnt.
    QList<Num> accountsInRooms(const QList<Num> &rooms) const;
    // Whether these rooms have only one guest. False for a house account, which belongs to no guest.
    bool hasOnlyOneGuest(const QList<Num> &rooms) const;
    // Returns the SQL condition for the lines of this account and of the linked ones, which can share an invoice. The
    // alias of the table must be "a".
    QString invoiceAccountsCondition() const;
};
