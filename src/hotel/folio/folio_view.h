#pragma once

#include "hotel/folio/folio.h"
#include "hotel/stay/stay.h"

// The folio of a stay as somebody works on it, and what the hotel allows there.
struct FolioView
{
    FMasterDto stay;
    bool onlyThisRoom = true;  // or those of all linked rooms
    bool onlyOpenLines = true; // or also what is settled
    QList<AccountTransRmDto> selectedLines{};
    bool hasSettlements = false;
    bool isHistory = false;
    std::optional<Money> balance{}; // more recent than the stay
    bool isAutoSelected = false;    // the chosen lines were just posted, nobody picked them
    bool isEmpty = false;           // no lines stand there

    QStringList names() const { return {stay.displayName()}; }
    // Somebody can still post here.
    bool isOpen() const;
    // Neither a marketplace nor a booking channel settles it.
    bool canSettleHere() const;
    // Somebody has yet to leave, or something stands open.
    bool isUnsettled(bool linked) const;
    bool isMarketplace() const;
    bool canReverse() const;
    // Of the chosen lines those that a settlement has closed.
    QList<AccountTransRmDto> settledLines() const;
    // What the room owes, with all who share it.
    Money amountOwed() const;

    // The rooms to settle together, this one first, each with its guest's name.
    struct Room
    {
        Num accnt;
        QString name; // "703 Yang Jianguo"
    };
    QList<Room> rooms(bool linked) const;
    // Anybody who lives here or in a linked room.
    std::optional<FMasterDto> findGuest(Num accnt) const;
    QString guestName(Num accnt) const;
    // The accounts of these rooms, with those of who shares them.
    QList<Num> accountsInRooms(const QList<Num> &rooms) const;
    // Nobody else leaves with these rooms, and no house account is closed.
    bool isSingleGuest(const QList<Num> &rooms) const;
    // The lines that an invoice may cover, as a condition on the folio table "a".
    QString invoiceCondition() const;
};
