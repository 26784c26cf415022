#pragma once

#include "base/callback.h"
#include "base/entity.h"
#include "base/record.h"
#include "remote/fault.h"

// A proposed change of prices for some rate codes (price lists), which another user has to approve. There is an
// operation and a value for each weekday, such as "+" and "10" in `w1` and `w1Value` for Monday; 0 is Sunday. Both are
// null if the prices of the weekday stay unchanged.
struct CodeRatecodeDetailAdjust : OperationInfo
{
    Q_GADGET
    FIELDS(QString, name, hotelRange, ratecodes, rmtypes) // `hotelRange` is always empty
    FIELDS(QDateTime, beginDate, endDate)
    FIELDS(QString, w1, w2, w3, w4, w5, w6, w0) // "+", "-", "x" or "set"
    FIELDS(QString, w1Value, w2Value, w3Value, w4Value, w5Value, w6Value, w0Value)
    FIELD(QString, isGroup)                                                     // "T" if it belongs to the hotel group
    static constexpr QLatin1String Undecided{"F"}, Approved{"T"}, Refused{"X"}; // values of `isAudit`
    FIELD(QString, isAudit)

    void setWeekdayAdjustment(int weekday, const QString &operation, const QString &value);
    QString weekdayAdjustmentText(int weekday) const; // "+10", "x0.9"
    bool isUndecided() const { return isAudit == Undecided; }
    QString approvalText() const;
};

// A further period in which the prices are changed in the same way.
struct CodeRatecodeDetailAdjustSub : OperationInfo
{
    Q_GADGET
    FIELD(QString, adjustId)
    FIELDS(QDateTime, beginDate, endDate)
};

// A row in the list of adjustments.
struct CodeRatecodeDetailAdjustDto : CodeRatecodeDetailAdjust
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(QString, hotelDescript)

    // Converts a row of the list to the record that is sent to the server.
    static CodeRatecodeDetailAdjust getCodeRatecodeDetailAdjust(const QVariant &row)
    {
        return toRecord<CodeRatecodeDetailAdjust>(row);
    }
};

// Saves a new adjustment with its further `periods`, or the decision to approve or refuse one. Fails if a colleague has
// already decided. If the reply gets lost and the user tries again, it isn't saved twice. `startedAt` is the time at
// which the user started the operation; pass the same time if it is repeated.
void saveRateAdjustment(const CodeRatecodeDetailAdjust &adjustment, const QList<CodeRatecodeDetailAdjustSub> &periods,
                        const QDateTime &startedAt, const Callback<> &saved, const Callback<Fault> &failed);

// Whether two periods have a day in common. That isn't allowed in an adjustment, because the price of that day would be
// changed twice.
bool periodsOverlap(const auto &one, const auto &other)
{
    return one.beginDate.date() <= other.endDate.date() && other.beginDate.date() <= one.endDate.date();
}

// Whether the prices of a rate code can be adjusted. False if they are calculated from another rate code, or if the
// rate code is for rooms by the hour.
bool isRatecodePriceAdjustable(const QVariant &ratecode);
