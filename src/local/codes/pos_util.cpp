#include "local/codes/pos_util.h"

#include "local/codes/transaction_codes.h"
#include "local/options.h"

namespace {

struct TerminalFamily
{
    QLatin1String terminalType;
    const char *name;
    const char *option;             // the hotel's option that enables this kind of terminal with "T"; may be missing
    const char *paymentCodesOption; // the option that contains the payment codes for this kind
    const char *category{};         // payment codes of this category use this kind, too
};

constexpr TerminalFamily terminalFamilies[] = {
    {PosUtil::FYPOS, "富友", "use_fypos", "credit_tacode", "FY"},
    {PosUtil::ICBCMIS, "工商Mis", "use_icbcmis", "icbcmis_tacode", "ICBC"},
    {PosUtil::TLPOSBANK, "通联", "use_tlpos", "tlpos_tacode_bank"},
    {PosUtil::TLPOSWAN, "通联", nullptr, "tlpos_tacode_wan"},
    {PosUtil::ABC, "农行", "use_abc", "abc_tacode", "ABC"},
    {PosUtil::HSMIS, "Ostrel", "use_hsmis", "hsmis_tacode", "KW"},
    {PosUtil::KW2MIS, "Ostrel", nullptr, nullptr},
};

QString terminalFamilyForCategory(const QString &category)
{
    if (category.contains(u"KW2"))
        return PosUtil::KW2MIS;
    for (const auto &family : terminalFamilies)
        if (family.category && category == QLatin1String(family.category))
            return family.terminalType;
    if (!category.contains(u"TL"))
        return PosUtil::EMPTY;
    // "TL,01" and "TL,02" are two kinds of terminals of the same provider.
    const auto kind = category.section(u',', 1, 1);
    if (kind == u"01")
        return PosUtil::TLPOSBANK;
    return kind == u"02" ? PosUtil::TLPOSWAN : PosUtil::EMPTY;
}

} // namespace

QString PosUtil::posType()
{
    for (const auto &family : terminalFamilies)
        if (family.option && isOptionOn("interface", family.option))
            return family.terminalType;
    return EMPTY;
}

QString PosUtil::posType(const QString &taCode)
{
    if (taCode.isEmpty())
        return posType();
    for (const auto &family : terminalFamilies) {
        if (!family.paymentCodesOption)
            continue;
        const auto codes = optionValue("interface", family.paymentCodesOption);
        const bool canContainSeveralCodes = family.terminalType == ICBCMIS;
        if (codes == taCode || (canContainSeveralCodes && codes.split(u',').contains(taCode)))
            return family.terminalType;
    }
    const auto code = LocalDBUtil::getCodeTransactionByCode(taCode);
    if (!code)
        return EMPTY;
    const QString &terminalCategory = code->extraCategroy2;
    return terminalFamilyForCategory(terminalCategory);
}

QString PosUtil::posName(const QString &taCode)
{
    const auto type = posType(taCode);
    for (const auto &family : terminalFamilies)
        if (family.terminalType == type)
            return QString::fromUtf8(family.name);
    return {};
}

// Whether payments with this code are made at a terminal.
bool PosUtil::posCodeTransaction(const QString &taCode) { return posType(taCode) != EMPTY; }

// Whether receivables can be paid at a terminal. This is the default if the option is missing.
bool PosUtil::useMisposAr() { return optionValue("interface", "use_mispos_ar") != u"F"; }
