#pragma once

#include "base/reply.h"
#include "hotel/member/card_account.h"
#include "remote/fault.h"

struct FMasterDto;

// Where a change of a card shows once it is done: a new row of a list in which these fields stand; true is any number
// but 0, and "pay-charge" what the first has more than the second.
struct CardTrace
{
    QString list, condition;
    QVariantMap fields;

    // By what is changed. What a hotel takes away or reverses it may book on either side.
    static CardTrace entry(const CardAccountMaster &account, std::optional<Money> by = {});
    static CardTrace points(const CardBase &card, Money by);
    // Those that look like it, of what the hotel answers for the list.
    QVariantList in(const QVariantList &rows) const;
};

// What changes money, uses, points or coupons and must not be done twice when its answer gets lost: what is sent again
// with its moment is the same, unless something else was typed than a remark.
struct CardChange
{
    QString card;    // nothing else is sent for it meanwhile
    QString text;    // what the user calls it
    QDateTime begun; // with its form
    QVariantMap typed{};
    CardTrace trace;
    std::function<void(const Reply<> &done, const Reply<Fault> &failed)> send;
    bool byPhone = false; // the guest may still be paying there when the answer comes

    void operator()(const Reply<> &done, const Reply<Fault> &failed) const;

    // The member's points pay the nights of a stay.
    static CardChange nights(const FMasterDto &stay, const QDateTime &begun);

    // Whether an earlier payment by phone for the card is settled. Until then another one would make the guest pay
    // twice: `isOpen` says so. One that arrived is told once.
    struct Earlier
    {
        Reply<> none, arrived;
        Reply<Fault> isOpen;
    };
    static void settlePhone(const QString &card, const Earlier &answer);
};

// One more account on a card, the same again for the same moment.
void openCardAccount(const CardBase &card, const QString &type, const QString &name, const QString &remark,
                     const QDateTime &begun, const Reply<CardAccountMaster> &opened, const Reply<Fault> &failed);

namespace MemberCardRules {
// Answers the limit of the card's level when less than that can be spent; nothing else. A secondary card spends what is
// on its main card.
void whenBelowLimit(const CardInfoDto &card, const Reply<QString> &limit);
} // namespace MemberCardRules
