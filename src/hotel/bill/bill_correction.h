#pragma once

#include "base/value.h"

#include <QVariant>

// The lines of a bill that is corrected by hand before it is printed. A line is a map: "date", "code", "text", "time",
// "charge", "pay".
namespace BillCorrection {

struct Sums
{
    Money charge = 0, pay = 0;
    Money balance() const { return charge - pay; }
    bool operator==(const Sums &) const = default;
};

// The statement that answers this bill's lines, made from that of its list; empty where there is none.
QString linesSql(QString ofList, const QString &condition);
// From the server's rows, which are plain columns: some lists have seven of them, the others a text and two amounts.
QVariantList parseLines(const QString &list, const QVariantList &rows);
QVariantMap newLine(const QString &list);
Sums sumLines(const QVariantList &lines);

} // namespace BillCorrection
