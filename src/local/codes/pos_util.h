#pragma once

#include <QString>

// Finds the kind of card terminal for a payment. Each payment provider has its own kind, which is identified by one of
// these constants. EMPTY means that no terminal is used. TLPOS is another name for TLPOSBANK.
namespace PosUtil {

inline constexpr QLatin1String EMPTY{"0"}, FYPOS{"1"}, ICBCMIS{"2"}, TLPOS{"3"}, TLPOSBANK{"3"}, TLPOSWAN{"4"},
    ABC{"6"}, HSMIS{"7"}, KW2MIS{"8"};

// Returns the kind of terminal that is enabled in the hotel's options.
QString posType();
// Returns the kind of terminal for a payment code. If the code is empty, returns the one that is enabled in the
// options.
QString posType(const QString &taCode);
// Returns the name of the terminal's provider.
QString posName(const QString &taCode);
// Whether payments with this code are made at a card terminal.
bool posCodeTransaction(const QString &taCode);
// Whether receivables can also be paid at a card terminal.
bool useMisposAr();

} // namespace PosUtil
