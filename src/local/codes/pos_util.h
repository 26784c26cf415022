#pragma once

#include <QString>

// Finds the type of card terminal that charges a payment. Each payment provider has its own types.
namespace PosUtil {

inline constexpr QLatin1String EMPTY{"0"};                 // no terminal is used
inline constexpr QLatin1String FYPOS{"1"};                 // Fuiou
inline constexpr QLatin1String ICBCMIS{"2"};               // the bank ICBC
inline constexpr QLatin1String TLPOSBANK{"3"}, TLPOS{"3"}; // Allinpay; two names for the same type
inline constexpr QLatin1String TLPOSWAN{"4"};              // Allinpay's second type
inline constexpr QLatin1String ABC{"6"};                   // the Agricultural Bank of China
inline constexpr QLatin1String HSMIS{"7"}, KW2MIS{"8"};    // interfaces of the hotel system itself

// Returns the type of terminal that is enabled in the hotel's options.
QString posType();
// Returns the type of terminal for a payment code. For an empty code, returns the enabled type.
QString posType(const QString &taCode);
// Returns the name of the terminal's provider.
QString posName(const QString &taCode);
// Whether a card terminal charges the payments with this code.
bool posCodeTransaction(const QString &taCode);
// Whether receivables can also be paid at a card terminal.
bool useMisposAr();

} // namespace PosUtil
