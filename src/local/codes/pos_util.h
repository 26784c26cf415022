#pragma once

#include <QString>

// Which card terminal takes a payment: each acquirer has a family of its own, and payment codes name theirs.
namespace PosUtil {

inline constexpr QLatin1String EMPTY{"0"}, FYPOS{"1"}, ICBCMIS{"2"}, TLPOS{"3"}, TLPOSBANK{"3"}, TLPOSWAN{"4"},
    ABC{"6"}, HSMIS{"7"}, KW2MIS{"8"};

// The family that the hotel's options switch on.
QString posType();
// The family of a payment code; without a code that of the options.
QString posType(const QString &taCode);
QString posName(const QString &taCode);
bool posCodeTransaction(const QString &taCode);
// Whether receivables are paid at a terminal too.
bool useMisposAr();

} // namespace PosUtil
