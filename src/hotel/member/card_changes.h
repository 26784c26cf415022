#pragma once

#include "base/callback.h"
#include "hotel/member/card_account.h"
#include "remote/fault.h"

struct FMasterDto;

// Where a change of a card shows once it is done: a new row of a list in which these fields stand; true is any number
// but 0, and "pay-charge" what the first has more than the second.
struct CardEntryQuery
{
    QString list, condition;
    QVariantMap fields;

    // By what is changed. What a hotel takes away or reverses it may book on either side.
    static CardEntryQuery forAccount(const CardAccountMaster &account, std::optional<Money> by = {});
    static CardEntryQuery forPoints(const CardBase &card, Money by);
    // Those that look like it, of what the hotel answers for the list.
    QVariantList matchingRows(const QVariantList &rows) const;
};

// What changes money, uses, points or coupons and must not be done twice when its answer gets lost: what is sent again
// with its moment is the same, unless something else was typed than a remark.
struct CardChange
{
    QString card;    // nothing else is sent for it meanwhile
    QString text;    // what the user calls it
    QDateTime begun; // with its form
    QVariantMap formValues{};
    CardEntryQuery entryQuery;
    std::function<void(const Callback<> &done, const Callback<Fault> &failed)> send;
    bool isPhonePayment = false; // the guest may still be paying there when the answer comes

    void operator()(const Callback<> &done, const Callback<Fault> &failed) const;

    // The member's points pay the nights of a stay.
    static CardChange payNightsWithPoints(const FMasterDto &stay, const QDateTime &begun);

    // Whether an earlier payment by phone for the card is settled. Until then another one would make the guest pay
    // twice: `isOpen` says so. One that arrived is told once.
    struct PhonePaymentCallbacks
    {
        Callback<> notPending, arrived;
        Callback<Fault> stillPending;
    };
    static void resolveEarlierPhonePayment(const QString &card, const PhonePaymentCallbacks &answer);
};

// One more account on a card, the same again for the same moment.
void openCardAccount(const CardBase &card, const QString &type, const QString &name, const QString &remark,
                     const QDateTime &begun, const Callback<CardAccountMaster> &opened, const Callback<Fault> &failed);

namespace MemberCardRules {
// Answers the limit of the card's level when less than that can be spent; nothing else. A secondary card spends what is
// on its main card.
void checkBalanceLimit(const CardInfoDto &card, const Callback<QString> &limit);
} // namespace MemberCardRules
