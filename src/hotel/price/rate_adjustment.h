#pragma once

#include "base/callback.h"
#include "base/entity.h"
#include "local/codes/fields.h"
#include "remote/fault.h"

// Asks for other prices in a period, weekday by weekday, which somebody passes or refuses. 0 is Sunday; a weekday that
// keeps its prices has null for its operation and value.
struct CodeRatecodeDetailAdjust : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , name, hotelRange, ratecodes, rmtypes)
    FIELDS(QDateTime, , beginDate, endDate)
    FIELDS(QString, , w1, w2, w3, w4, w5, w6, w0) // "+", "-", "x" or "set"
    FIELDS(QString, , w1Value, w2Value, w3Value, w4Value, w5Value, w6Value, w0Value)
    FIELD(QString, isGroup) // "T" for one of the hotel group
    FIELD(QString, isAudit) // "F" waits, "T" passed, "X" refused

    void setWeekday(int day, const QString &operation, const QString &value);
    QString weekdayText(int day) const; // "+10", "x0.9"
    QString auditText() const;
};

// A further period of one.
struct CodeRatecodeDetailAdjustSub : OperationInfo
{
    Q_GADGET
    FIELD(QString, adjustId)
    FIELDS(QDateTime, , beginDate, endDate)
};

struct CodeRatecodeDetailAdjustDto : CodeRatecodeDetailAdjust
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(QString, hotelDescript)

    // The adjustment of a row, as the server takes it.
    static CodeRatecodeDetailAdjust getCodeRatecodeDetailAdjust(const QVariant &row)
    {
        return toRecord<CodeRatecodeDetailAdjust>(row);
    }
};

// A new one reaches the hotel once, however often it is sent with its moment. So does the word of whoever passes or
// refuses one, unless a colleague was quicker.
void saveRateAdjustment(const CodeRatecodeDetailAdjust &adjustment, const QList<CodeRatecodeDetailAdjustSub> &periods,
                        const QDateTime &begun, const Callback<> &saved, const Callback<Fault> &failed);

// Whether two periods have a day in common, whose price would change twice.
bool periodsOverlap(const auto &one, const auto &other)
{
    return one.beginDate.date() <= other.endDate.date() && other.beginDate.date() <= one.endDate.date();
}

// Neither rate codes that follow another one nor those for hour rooms are adjusted.
bool canBeAdjusted(const QVariant &ratecode);
