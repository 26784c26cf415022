#include "local/codes/transaction_codes.h"

#include "base/text/language.h"
#include "local/codes/code_lists.h"
#include "local/codes/payment_kind.h"
#include "local/options.h"

#include "moc_transaction_codes.cpp"

RECORDS(PayWay)

namespace LocalDBUtil {

namespace {

const auto activeCondition = QStringLiteral("isHalt = 'F'");
const auto activeAndShownCondition = QStringLiteral("isHalt = 'F' AND isShow = 'T'");

// CodeTransaction::arrangeCode separates charges from payments.
const auto chargesCondition = QStringLiteral(" AND arrangeCode < '9'");
const auto paymentsCondition = QStringLiteral(" AND arrangeCode > '9'");

QList<CodeTransaction> filterByModule(QList<CodeTransaction> codes, const QString &scope)
{
    const bool isSingleModule = scope.size() == 1; // several letters mean all modules
    if (isSingleModule)
        codes.removeIf([&](const auto &code) { return !code.appScope.contains(scope, Qt::CaseInsensitive); });
    return codes;
}

PayWay makePayWay(const QString &descript, const QString &descriptEn, const QString &code = {})
{
    PayWay way;
    way.descript = descript;
    way.descriptEn = descriptEn;
    way.code = code;
    return way;
}

} // namespace

QList<CodeTransaction> getCodeTransactionCharge(const TransactionCodeFilter &filter)
{
    const auto &condition = filter.includesHidden ? activeCondition : activeAndShownCondition;
    const auto charges = findCodeRowsByCondition<CodeTransaction>(condition + chargesCondition + " ORDER BY code");
    return filterByModule(charges, filter.scope);
}

QList<CodeTransaction> getCodeTransaction()
{
    return findCodeRowsByCondition<CodeTransaction>(activeAndShownCondition + " ORDER BY code");
}

QList<CodeTransaction> getCodeTransactionPay(const TransactionCodeFilter &filter)
{
    auto condition = filter.includesHidden ? activeCondition : activeAndShownCondition;
    if (filter.excludesCheckoutOnlyPayments)
        condition += " AND catBal = 'F'"; // "T" means that the payment is only allowed at check-out
    const auto payments =
        findCodeRowsByCondition<CodeTransaction>(condition + paymentsCondition + " ORDER BY listOrder, code");
    return filterByModule(payments, filter.scope);
}

// Unlike getCodeTransactionPay(), can leave out certain kinds of payments.
QList<CodeTransaction> getCodeTransactionFilterPay(const PaymentCodeFilter &filter)
{
    auto codes = getCodeTransactionPay({.includesHidden = true,
                                        .excludesCheckoutOnlyPayments = filter.excludesCheckoutOnlyPayments,
                                        .scope = filter.scope});
    codes.removeIf([&](const CodeTransaction &code) {
        using enum PaymentKind;
        const auto kind = paymentKindByPostingCategory(code);
        const bool isMemberCard = kind == StoredValue || kind == Points || kind == UnsupportedMemberCard;
        const bool isReceivable = kind == ReceivableAccount || kind == UnsupportedReceivable;
        const QString thirdDigit = code.codeTag.mid(2, 1); // '5' for a pre-authorisation, '6' for a terminal
        const bool isPreAuthorisationOrTerminalPayment = !code.codeTag.isEmpty() && thirdDigit != u'0';
        const bool isShown = code.isShow.isEmpty() || code.isShow == u'T'; // codes are shown by default
        const bool isHidden = code.isShow == u'F';
        const bool hasWantedVisibility = filter.visibility == PaymentCodeFilter::Shown ? isShown : isHidden;
        if (!hasWantedVisibility)
            return true;
        if (!filter.includesPreAuthorisations && isPreAuthorisationOrTerminalPayment)
            return true;
        if (!filter.includesMemberCards && isMemberCard)
            return true;
        return !filter.includesReceivables && isReceivable;
    });
    return codes;
}

// Returns all categories that have codes, with these codes as children.
QList<PayWay> getCodeTransactionChargeOfCategory(bool shownOnly, bool includesPayments)
{
    QList<PayWay> groups;
    // Adds the categories of a catalogue. `categoryField` is the field of a code that contains its category.
    const auto addCategories = [&](const QString &catalogue, const QList<CodeTransaction> &codes,
                                   QString CodeTransaction::*categoryField) {
        for (const auto &category : getCodeBaseByParentCode(catalogue)) {
            auto group = makePayWay(category.descript, category.descriptEn, category.code);
            for (const auto &code : codes)
                if (code.*categoryField == category.code)
                    group.children.append(makePayWay(code.descript, code.descriptEn, code.code));
            if (!group.children.isEmpty())
                groups.append(group);
        }
    };
    const TransactionCodeFilter filter{.includesHidden = !shownOnly};
    addCategories("posting_category", getCodeTransactionCharge(filter), &CodeTransaction::catPosting);
    if (includesPayments)
        addCategories("payment_category", getCodeTransactionPay(filter), &CodeTransaction::categoryCode);
    return groups;
}

QList<CodeTransaction> getCodeTransactionByCatPosting(const QString &catPosting)
{
    return findCodeRowsByCondition<CodeTransaction>(activeAndShownCondition + " AND catPosting = ?", {catPosting});
}

std::optional<CodeTransaction> getCodeTransactionByCode(const QString &code, bool shownOnly)
{
    return findCodeRowByCondition<CodeTransaction>(
        (shownOnly ? activeAndShownCondition : activeCondition) + " AND code = ?", {code});
}

// Finds all codes, not only those of mobile payments. Also finds disabled ones.
std::optional<CodeTransaction> getCodeTransactionScanpayByCode(const QString &code)
{
    return findCodeRowByCondition<CodeTransaction>("code = ?", {code});
}

QString getArCode()
{
    // The code belongs to the posting category 'TA' for receivables, and can be used at the front desk ('F'). It may be
    // disabled or hidden.
    const auto code =
        findCodeRowByCondition<CodeTransaction>("catPosting = 'TA' AND appScope LIKE '%F%' ORDER BY code");
    return code ? code->code : QString();
}

// Returns the code of the payment category for cash or, if there is none, a transaction code for cash. RMB is the
// Chinese currency. `stage` is "Pre" (before arrival), "In" (during the stay) or "Out" (at departure).
QString getRMBWayItem(const QString &stage)
{
    const auto categories = getCodeBaseByParentCode("payment_category");
    // If there are several categories for cash, the last one is used here, but the first one in getRMBWayItem2().
    for (auto category = categories.rbegin(); category != categories.rend(); ++category)
        if (category->flag == PayWay::Cash)
            return category->code;

    struct CashOfStage
    {
        QString codeTag; // marks the transaction code for cash at this stage
        QString defaultCodeOption;
    };
    static const QHash<QString, CashOfStage> stages{{"Pre", {"1000", "cash_default_code"}},
                                                    {"In", {"2000", "check_default_in_code"}},
                                                    {"Out", {"3000", "check_default_out_code"}}};
    const auto cash = stages.value(stage);
    if (const auto code =
            findCodeRowByCondition<CodeTransaction>(activeAndShownCondition + " AND codeTag = ?", {cash.codeTag}))
        return code->code;
    const QString defaultCode = getSysOptionByCatalogItem("account", cash.defaultCodeOption);
    return defaultCode.isEmpty() ? QStringLiteral("A") : defaultCode; // "A" is the usual category for cash
}

// Returns an entry with only the name of the category for cash.
PayWay getRMBWayItem2()
{
    for (const auto &category : getCodeBaseByParentCode("payment_category"))
        if (category.flag == PayWay::Cash)
            return makePayWay(category.descript, category.descriptEn);
    const QString cash = Language::text("now_money");
    return makePayWay(cash, cash);
}

static std::optional<CodeTransaction> findPreAuthorisationCode()
{
    const QString preAuthorisationCondition = "substr(codeTag, 3, 1) = '5'"; // the tag is "0050"
    return findCodeRowByCondition<CodeTransaction>(activeAndShownCondition + " AND " + preAuthorisationCondition);
}

// Returns a code for pre-authorisations, which reserve an amount on a credit card.
QString getCreditWayItem()
{
    const auto code = findPreAuthorisationCode();
    return code ? code->code : getSysOptionByCatalogItem("account", "accredit_default_code");
}

CodeTransaction getCreditCodeTransaction() { return findPreAuthorisationCode().value_or(CodeTransaction()); }

// Fuiou is a provider of card terminals.
PayWay getFuiouWayItem()
{
    const QString paymentAtCardTerminal = Language::text("fy_shua_card_pay");
    return makePayWay(paymentAtCardTerminal, paymentAtCardTerminal);
}

} // namespace LocalDBUtil
