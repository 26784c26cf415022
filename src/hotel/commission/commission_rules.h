#pragma once

#include "base/callback.h"
#include "hotel/commission/commission.h"

struct Fault;
struct FMasterDto;

namespace CommissionSta {
inline constexpr QLatin1String New{"I"}, Audited{"A"}, Paid{"O"}, Cancelled{"X"};
}

// A command that changes the state of commission records, such as auditing or deleting them. To pay commissions, call
// payCommissions() instead of saveNewStateOfRecords().
struct CommissionStateCommand
{
    const char *caption, *icon;          // text key of the button, and name of its icon
    QList<QLatin1String> previousStates; // the states in which the command is available
    QLatin1String newState;
    const char *permission;
    const char *question = nullptr; // text key; null if the user isn't asked

    static const QList<CommissionStateCommand> &all();
    // Whether a record may change from one state to the other. Only new records can be edited, so only these may also
    // be saved without a change of their state.
    static bool isStateChangeAllowed(const QString &from, const QString &to);

    bool isAvailableInState(const QString &sta) const { return previousStates.contains(sta); }
    // Saves the records with the new state. Fails if a colleague has changed one of them since it was shown. Not for
    // payments: see payCommissions().
    void saveNewStateOfRecords(const QList<CmsList> &records, const Callback<> &done,
                               const Callback<Fault> &failed) const;
};

namespace CommissionRule {
// How a rule counts a stay. CountNights counts each night, and CountStays counts the stay once. With both, the rate can
// increase with the number of nights or stays that the company has had in the period of the code.
// CountNightsWithRateByPrice also counts each night, but the rate depends on the room price.
inline constexpr QLatin1String CountNights{"0"}, CountStays{"1"}, CountNightsWithRateByPrice{"2"};
// How the commission for a night or a stay is calculated: as a percentage of the room price, as a fixed amount, or as
// the difference between the room price and a base price.
inline constexpr QLatin1String PercentageOfRoomPrice{"0"}, FixedAmount{"1"}, AboveBasePrice{"2"};

std::optional<CodeCmsDetail> findRuleForRoomType(const QList<CodeCmsDetail> &rules, const QString &rmtype);

// Returns the first and the last day of the period that contains `day`. Depending on the commission code, this is a
// month, a quarter, a year, or the whole time for which the code is valid.
std::pair<QDate, QDate> periodForDate(const CodeCms &code, const QDate &day);
// If the rate of the rule depends on the number of the company's commissions in the same period, passes the other ones.
// Otherwise passes an empty list. If the query fails, the user sees the error, and `found` isn't called.
void fetchOtherCommissionsOfCompany(const CodeCmsDetail &rule, const CmsList &record,
                                    const Callback<QList<CmsList>> &found);

struct CalculatedCommission
{
    Money amount{};
    QString formula{}; // "2 × 380.00 × 10%"
};
// `others` are the commissions from fetchOtherCommissionsOfCompany().
CalculatedCommission calculate(const CodeCmsDetail &rule, const CmsList &record, const QList<CmsList> &others = {});
} // namespace CommissionRule

// Functions for commissions that the user enters by hand. copyStayToCommission() copies the dates, the room, the price
// and the company from a stay.
CmsList createManualCommission();
void copyStayToCommission(CmsList &record, const FMasterDto &stay);
// Replaces missing codes, such as the rate code, by the hotel's defaults for guests without a reservation. Returns
// false if a required field is still missing.
bool fillCommissionWithHotelDefaults(CmsList &record);

// Saves a record. Fails if a colleague has changed it since it was loaded. If the reply for a new record gets lost and
// the user saves it again, it isn't created twice. `startedAt` is the time at which the user started the entry. A user
// who raises the amount or changes the company becomes the author of the record, and can't audit it: see
// selfAuditError().
void saveCommission(const CmsList &record, const CmsList &before, const QDateTime &startedAt, const Callback<> &saved,
                    const Callback<Fault> &failed);
// Returns an error text if `user` has entered one of these records, because they have to be audited by another user.
QString selfAuditError(const QList<CmsList> &records, const QString &user);

// Returns a payment for all of these records, at least one. Returns nothing if they belong to different companies. The
// user then enters its `payNo`.
std::optional<CmsPay> createPaymentForCommissions(const QList<CmsList> &records);
// Saves the payment. If the reply gets lost and the user tries again, the commissions aren't paid twice.
void payCommissions(const QList<CmsList> &records, const CmsPay &payment, const Callback<> &paid,
                    const Callback<Fault> &failed);
