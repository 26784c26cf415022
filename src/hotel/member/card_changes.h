#pragma once

#include "base/callback.h"
#include "hotel/member/card_account.h"
#include "remote/fault.h"

struct FMasterDto;

// Finds the entry that a change of a member card has created in one of the server's lists. `expectedValues` contains
// the values of this entry by field name. The value `true` stands for any number except 0. A name such as "pay-charge"
// stands for the difference of these two fields.
struct CardEntryQuery
{
    QString listCode, listCondition;
    QVariantMap expectedValues;

    // `change` is the amount by which the balance changes. Hotels book deductions and reversals either in `pay` or in
    // `charge`, so the difference of both fields is compared.
    static CardEntryQuery forAccount(const CardAccountMaster &account, std::optional<Money> change = {});
    static CardEntryQuery forPointsChange(const CardBase &card, Money change);
    QVariantList entriesWithExpectedValues(const QVariantList &rows) const;
};

// A change of a card's money, prepaid uses, points or coupons. If its reply gets lost, the change must not be booked
// twice. A change counts as a repetition if it comes from the same form and only the remark differs.
struct CardBalanceChangeRequest
{
    // Only one change with the same subject can be pending. Usually the internal number of the card. Other texts, such
    // as "coupon V80001", are for changes that are independent of those of the card.
    QString subject;
    QString description;      // for the user
    QDateTime formOpenedAt;   // distinguishes a repetition from a second change with the same values
    QVariantMap formValues{}; // the user's input: with other values, it is a different change
    CardEntryQuery resultingEntryQuery;
    std::function<void(const Callback<> &done, const Callback<Fault> &failed)> send;
    bool isPhonePayment = false; // the guest pays on the phone, possibly after the server's reply

    void operator()(const Callback<> &done, const Callback<Fault> &failed) const;

    static CardBalanceChangeRequest createPointsPaymentForNights(const FMasterDto &stay, const QDateTime &formOpenedAt);

    struct EarlierPhonePaymentCallbacks
    {
        Callback<> notPending;        // there is no earlier phone payment, or it was already found
        Callback<> paymentFound;      // the server has booked it
        Callback<Fault> stillPending; // the guest may still pay, or have paid
    };
    // Finds out whether the guest has made the last phone payment for this card. To be called before another one, so
    // that the guest doesn't pay twice.
    static void resolveEarlierPhonePayment(const QString &card, const EarlierPhonePaymentCallbacks &callbacks);
};

// Opens an account on a card. A repeated call with the same `formOpenedAt` doesn't open a second account.
void createCardAccount(const CardBase &card, const QString &type, const QString &name, const QString &remark,
                       const QDateTime &formOpenedAt, const Callback<CardAccountMaster> &opened,
                       const Callback<Fault> &failed);

namespace MemberCardRules {
// If the available amount is below the minimum for the card's level, calls `belowLimit` with this minimum. For a
// secondary card, the main card is checked.
void checkMinimumBalance(const CardInfoDto &card, const Callback<QString> &belowLimit);
} // namespace MemberCardRules
