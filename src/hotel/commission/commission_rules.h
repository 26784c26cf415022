#pragma once

#include "base/callback.h"
#include "hotel/commission/commission.h"

struct Fault;
struct FMasterDto;

namespace CommissionSta {
inline constexpr QLatin1String New{"I"}, Audited{"A"}, Paid{"O"}, Cancelled{"X"};
}

// What can be done with records of commissions: from which states to which, by whom, and what is asked before. Only the
// hotel makes a record paid, with its payment.
struct CommissionTransition
{
    const char *caption, *icon;
    const char *from;
    QLatin1String to;
    const char *permission;
    const char *question = nullptr;

    static const QList<CommissionTransition> &all();
    // Whether one of them leads from this state to that; staying is always right before the audit.
    static bool isAllowed(const QString &from, const QString &to);

    bool appliesTo(const QString &sta) const { return !sta.isEmpty() && QLatin1String(from).contains(sta); }
    // Saves copies of the records with the new state, if they are as the user saw them.
    void apply(const QList<CmsList> &records, const Callback<> &done, const Callback<Fault> &failed) const;
};

namespace CommissionRule {
// How a rule counts a stay: by nights, once, or by nights with levels that go by the price. The other levels go by all
// nights, or stays, that came from the payee in the period of the code.
inline constexpr QLatin1String PerNight{"0"}, PerStay{"1"}, PerNightByPrice{"2"};
// What it gives: a share of the price, a fixed amount, or what was paid beyond a base price.
inline constexpr QLatin1String Percentage{"0"}, FixedAmount{"1"}, AboveBasePrice{"2"};

// The one that holds for a room type.
std::optional<CodeCmsDetail> ruleFor(const QList<CodeCmsDetail> &rules, const QString &rmtype);

// The month, quarter or year of the code around a day, or all its days.
std::pair<QDate, QDate> periodOf(const CodeCms &code, const QDate &day);
// What else the payee has earned in that period, if the rule has levels that count it.
void findEarlierCommissions(const CodeCmsDetail &rule, const CmsList &record, const Callback<QList<CmsList>> &found);

struct Calculation
{
    Money amount{};
    QString formula{}; // "2 × 380.00 × 10%"
};
Calculation calculate(const CodeCmsDetail &rule, const CmsList &record, const QList<CmsList> &earlier = {});
} // namespace CommissionRule

// A record that is entered by hand, and what it takes from its stay.
CmsList newCommission();
void fillFromStay(CmsList &record, const FMasterDto &stay);
// Codes that it lacks are those of walk-ins. False where the hotel hasn't chosen them.
bool completeCommission(CmsList &record);

// A new one reaches the hotel once, however often it is sent; `begun` tells two alike apart. One that a colleague has
// changed since the user saw it stays as it is. Whoever pays more, or somebody else, counts as who entered it.
void saveCommission(const CmsList &record, const CmsList &before, const QDateTime &begun, const Callback<> &saved,
                    const Callback<Fault> &failed);
// Who entered a record doesn't audit it.
QString selfAuditError(const QList<CmsList> &records, const QString &user);

// One payment for all of them, if they belong to one payee.
std::optional<CmsPay> paymentOf(const QList<CmsList> &records);
// Reaches the hotel once, however often it is sent.
void payCommissions(const QList<CmsList> &records, const CmsPay &payment, const Callback<> &paid,
                    const Callback<Fault> &failed);
