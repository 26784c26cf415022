#include "local/codes/pos_util.h"

#include "local/codes/transaction_codes.h"
#include "local/options.h"

namespace {

// A type of card terminal, which this file calls "pos".
struct TerminalType
{
    QLatin1String type; // a constant of PosUtil
    const char *providerName;
    const char *enablingOption;     // the hotel's option that enables this type with "T"
    const char *paymentCodesOption; // the option that contains the payment codes for this type
    const char *category{};         // payment codes of this category use this type, too
};

// nullptr means that there is no such option.
constexpr TerminalType terminalTypes[] = {
    {PosUtil::FYPOS, "富友", "use_fypos", "credit_tacode", "FY"},
    {PosUtil::ICBCMIS, "工商Mis", "use_icbcmis", "icbcmis_tacode", "ICBC"},
    {PosUtil::TLPOSBANK, "通联", "use_tlpos", "tlpos_tacode_bank"},
    {PosUtil::TLPOSWAN, "通联", nullptr, "tlpos_tacode_wan"},
    {PosUtil::ABC, "农行", "use_abc", "abc_tacode", "ABC"},
    {PosUtil::HSMIS, "Ostrel", "use_hsmis", "hsmis_tacode", "KW"},
    {PosUtil::KW2MIS, "Ostrel", nullptr, nullptr},
};

// Most categories are those of the table. Some only contain "KW2" or "TL", such as "TL,01".
QString terminalTypeForCategory(const QString &category)
{
    if (category.contains(u"KW2"))
        return PosUtil::KW2MIS;
    for (const auto &terminal : terminalTypes)
        if (terminal.category && category == QLatin1String(terminal.category))
            return terminal.type;
    if (!category.contains(u"TL"))
        return PosUtil::EMPTY;
    const auto numberOfType = category.section(u',', 1, 1); // "TL,01" or "TL,02"
    if (numberOfType == u"01")
        return PosUtil::TLPOSBANK;
    return numberOfType == u"02" ? PosUtil::TLPOSWAN : PosUtil::EMPTY;
}

} // namespace

QString PosUtil::posType()
{
    for (const auto &terminal : terminalTypes)
        if (terminal.enablingOption && isOptionOn("interface", terminal.enablingOption))
            return terminal.type;
    return EMPTY;
}

QString PosUtil::posType(const QString &taCode)
{
    if (taCode.isEmpty())
        return posType();
    for (const auto &terminal : terminalTypes) {
        if (!terminal.paymentCodesOption)
            continue;
        const auto codes = optionValue("interface", terminal.paymentCodesOption);
        const bool isListOfCodes = terminal.type == ICBCMIS; // the other options contain a single code
        if (codes == taCode || (isListOfCodes && codes.split(u',').contains(taCode)))
            return terminal.type;
    }
    const auto code = LocalDBUtil::getCodeTransactionByCode(taCode);
    if (!code)
        return EMPTY;
    const QString &terminalCategory = code->extraCategroy2;
    return terminalTypeForCategory(terminalCategory);
}

QString PosUtil::posName(const QString &taCode)
{
    const auto type = posType(taCode);
    for (const auto &terminal : terminalTypes)
        if (terminal.type == type)
            return QString::fromUtf8(terminal.providerName);
    return {};
}

// Whether a card terminal charges the payments with this code.
bool PosUtil::posCodeTransaction(const QString &taCode) { return posType(taCode) != EMPTY; }

// Receivables can be paid at a terminal unless the option says otherwise.
bool PosUtil::useMisposAr() { return optionValue("interface", "use_mispos_ar") != u"F"; }
