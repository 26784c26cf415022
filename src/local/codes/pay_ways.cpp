#include "local/codes/pay_ways.h"

#include "base/text/language.h"
#include "local/codes/code_lists.h"
#include "local/codes/payment_kind.h"
#include "local/options.h"

#include <QRegularExpression>

namespace LocalDBUtil {

namespace {

// The field codeTag of a transaction code is a text of digits. The position of a digit stands for a payment method, and
// the digit for the stage of the stay: before arrival, during the stay or at departure. For example, "2000" is a code
// for cash payments during the stay.
enum CodeTagPosition { CashPosition, BankCardPosition, PreAuthorisationPosition, ChequeOrTransferPosition };

struct CodeTagDigitsByStayStage
{
    const char *name;
    int positionInCodeTag;
    char digitValueBeforeArrival, digitValueDuringStay, digitValueAtDeparture;
};
constexpr char noDigit = 0; // the payment method has no code of its own for this stage
constexpr CodeTagDigitsByStayStage cashDigitsInCodeTag{"cash", CashPosition, '1', '2', '3'},
    bankCardDigitsInCodeTag{"card", BankCardPosition, '3', '4', '5'},
    chequeDigitsInCodeTag{"cheque", ChequeOrTransferPosition, '6', '7', '8'},
    internalTransferDigitsInCodeTag{"transfer", ChequeOrTransferPosition, '1', noDigit, noDigit};
// These digits don't depend on the stage of the stay.
constexpr QChar preAuthorisationDigit = u'5', terminalPaymentDigit = u'6';

QChar codeTagDigit(const CodeTransaction &code, int position)
{
    return position < code.codeTag.size() ? code.codeTag[position] : QChar(u'0');
}
bool isPreAuthorisation(const CodeTransaction &code)
{
    return codeTagDigit(code, PreAuthorisationPosition) == preAuthorisationDigit;
}
bool isTerminalPayment(const CodeTransaction &code)
{
    return codeTagDigit(code, BankCardPosition) == terminalPaymentDigit &&
           codeTagDigit(code, PreAuthorisationPosition) == terminalPaymentDigit;
}
bool isMemberCardPayment(const CodeTransaction &code)
{
    const auto kind = paymentKindByPostingCategory(code);
    return kind == PaymentKind::StoredValue || kind == PaymentKind::Points;
}
bool isReceivablePayment(const CodeTransaction &code)
{
    return paymentKindByPostingCategory(code) == PaymentKind::ReceivableAccount;
}

// Payments have an arrangeCode such as "98", and charges a smaller one such as "10". They are compared as texts, so "%"
// is an ordinary character here.
constexpr QLatin1String activePaymentsCondition{"isHalt = 'F' AND isShow = 'T' AND arrangeCode > '9%' "};
constexpr QLatin1String activeChargesCondition{"isHalt = 'F' AND isShow = 'T' AND arrangeCode < '9%' "};

QList<CodeTransaction> activePaymentCodes(const QString &order, bool excludesCheckoutOnlyPayments = false)
{
    return findCodeRowsByCondition<CodeTransaction>(
        activePaymentsCondition +
        (excludesCheckoutOnlyPayments ? QLatin1String("AND catBal = 'F' ") : QLatin1String()) +
        QLatin1String("ORDER BY ") + order);
}

void useCodeForAllStages(PayWay &way, const CodeTransaction &code) { way.preTa = way.inTa = way.outTa = code; }

// Uses the code for all stages, except if it is a pre-authorisation. This only reserves an amount on the guest's bank
// card, so it can't be made at check-out. During the stay, another code charges the reserved amount, if there is one.
void useCodeForAllowedStages(PayWay &way, const CodeTransaction &code, bool excludesCheckoutOnlyPayments)
{
    useCodeForAllStages(way, code);
    if (!isPreAuthorisation(code))
        return;
    way.outTa.reset();
    for (const auto &other : activePaymentCodes("rowid", excludesCheckoutOnlyPayments)) {
        const bool chargesReservedAmount = other.code == code.extraCategroy1;
        const bool isForCardDuringStay =
            codeTagDigit(other, BankCardPosition) == bankCardDigitsInCodeTag.digitValueDuringStay;
        if (chargesReservedAmount && isForCardDuringStay)
            way.inTa = other;
    }
}

// Finds the code for each stage. If there is none for a stage, uses that of another stage. The code for check-out isn't
// used for this, because it may pay money back to the guest.
void findCodesForStages(PayWay &way, const QList<CodeTransaction> &codes, const CodeTagDigitsByStayStage &kind)
{
    for (const auto &code : codes) {
        const QChar stage = codeTagDigit(code, kind.positionInCodeTag);
        if (stage == QLatin1Char(kind.digitValueBeforeArrival))
            way.preTa = code;
        else if (stage == QLatin1Char(kind.digitValueDuringStay))
            way.inTa = code;
        else if (stage == QLatin1Char(kind.digitValueAtDeparture))
            way.outTa = code;
    }
    const auto fallback = way.preTa ? way.preTa : way.inTa;
    for (auto *stage : {&way.preTa, &way.inTa, &way.outTa})
        if (!*stage)
            *stage = fallback;
}

template <class Test>
void useFirstMatchingCode(PayWay &way, const QList<CodeTransaction> &codes, Test test)
{
    const auto found = std::find_if(codes.begin(), codes.end(), test);
    if (found != codes.end())
        useCodeForAllStages(way, *found);
}

// Returns the payment codes that the current user may not use. The option contains entries such as {9001:ANN/BOB},
// separated by ",". In this example, only the users ANN and BOB may use the code 9001.
QStringList paymentCodesForbiddenForUser()
{
    static const QRegularExpression entryPattern("^[^{]*\\{([^:}]+):([^:}]+)\\}");
    // Finds the user's code only as a whole word. The separator between the users may be any character.
    const QRegularExpression userPattern("(?<![\\p{L}\\p{N}])" + QRegularExpression::escape(getLoggedInUser().code) +
                                         "(?![\\p{L}\\p{N}])");
    QStringList forbiddenCodes;
    for (const auto &entry : getSysOptionByCatalogItem("account", "payTaCodeControl").split(u',')) {
        const auto match = entryPattern.match(entry);
        const auto code = match.captured(1), allowedUsers = match.captured(2);
        if (match.hasMatch() && !allowedUsers.contains(userPattern))
            forbiddenCodes.append(code);
    }
    return forbiddenCodes;
}

bool areTerminalPaymentsAllowed(const PaymentFilter &filter)
{
    return filter.includesTerminalPayments && getSysOptionByCatalogItem("interface", "use_fypos") == u'T';
}
bool areMemberCardPaymentsAllowed(const PaymentFilter &filter)
{
    return filter.includesMemberPayments && isVipSystemAvailable();
}

QList<CodeTransaction> findAllowedPaymentCodes(const PaymentFilter &filter, const QString &order)
{
    const bool allowsTerminal = areTerminalPaymentsAllowed(filter),
               allowsMemberCards = areMemberCardPaymentsAllowed(filter);
    const bool allowsOnlyBankCards = filter.includesPreAuthorisations && !filter.includesOrdinaryPayments;
    const bool isForSingleModule = filter.scope.size() == 1; // several letters mean all modules
    const QString excludedScanPayCode = filter.includesAlipay ? QString() : ScanPayUtils::getAlipayPayCode();
    const QStringList forbidden = paymentCodesForbiddenForUser();
    auto codes = activePaymentCodes(order, filter.excludesCheckoutOnlyPayments);
    codes.removeIf([&](const CodeTransaction &code) {
        const auto kind = paymentKindByPostingCategory(code);
        const bool isReceivable = kind == PaymentKind::ReceivableAccount || kind == PaymentKind::UnsupportedReceivable;
        const bool isPreAuthorisationOrTerminalPayment = codeTagDigit(code, PreAuthorisationPosition) != u'0';
        const bool requiresBankCard = code.catDept == u'T';
        const bool isExcludedKind = (!filter.includesPreAuthorisations && isPreAuthorisationOrTerminalPayment) ||
                                    (allowsOnlyBankCards && !requiresBankCard) ||
                                    (!allowsMemberCards && isMemberCardPayment(code)) ||
                                    (!filter.includesReceivables && isReceivable) ||
                                    (!filter.includesTbaCategory && kind == PaymentKind::PostingCategoryTba) ||
                                    (!allowsTerminal && isTerminalPayment(code));
        const bool isForOtherModule = isForSingleModule && !code.appScope.contains(filter.scope, Qt::CaseInsensitive);
        const bool isExcludedCode =
            (!excludedScanPayCode.isEmpty() && code.code == excludedScanPayCode) || forbidden.contains(code.code);
        return isExcludedKind || isForOtherModule || isExcludedCode;
    });
    return codes;
}

template <class Row>
PayWay payWayWithoutStageCodes(const Row &row, const QString &flag)
{
    PayWay way;
    way.code = row.code;
    way.descript = row.descript;
    way.descriptEn = row.descriptEn;
    way.flag = flag;
    return way;
}

PayWay payWayWithStageCodes(const CodeTransaction &code, const PaymentFilter &filter)
{
    auto way = payWayWithoutStageCodes(code, QStringLiteral(""));
    useCodeForAllowedStages(way, code, filter.excludesCheckoutOnlyPayments);
    return way;
}

} // namespace

bool receivesMoneyImmediately(const CodeTransaction &code)
{
    const bool mayPayMoneyBack =
        codeTagDigit(code, cashDigitsInCodeTag.positionInCodeTag) == cashDigitsInCodeTag.digitValueAtDeparture;
    return !isPreAuthorisation(code) && !mayPayMoneyBack;
}

QString cashOrChequeKindOfCode(const CodeTransaction &code)
{
    for (const auto &kind : {cashDigitsInCodeTag, chequeDigitsInCodeTag}) {
        const QChar digit = codeTagDigit(code, kind.positionInCodeTag);
        const bool isCodeForAnyStage = digit == QLatin1Char(kind.digitValueBeforeArrival) ||
                                       digit == QLatin1Char(kind.digitValueDuringStay) ||
                                       digit == QLatin1Char(kind.digitValueAtDeparture);
        if (isCodeForAnyStage)
            return QLatin1String(kind.name);
    }
    return {};
}

// getPayWay() lists payment methods, getPayWay2() returns a tree of payment categories, and getPayWay3() searches for
// payment codes.
QList<PayWay> getPayWay(const PaymentFilter &filter)
{
    QList<PayWay> ways;
    auto codes = activePaymentCodes("rowid", filter.excludesCheckoutOnlyPayments);
    const auto forbidden = paymentCodesForbiddenForUser();
    codes.removeIf([&](const auto &code) { return forbidden.contains(code.code); });

    const auto addIfCodeExists = [&](const char *title, PayWay way) {
        way.descript = way.descriptEn = Language::text(title);
        if (way.preTa)
            ways.append(way);
    };
    const auto wayWithCodesByStage = [&](const CodeTagDigitsByStayStage &kind) {
        PayWay way;
        findCodesForStages(way, codes, kind);
        return way;
    };
    const auto wayWithFirstCode = [&](auto test) {
        PayWay way;
        useFirstMatchingCode(way, codes, test);
        return way;
    };

    if (filter.includesOrdinaryPayments) {
        addIfCodeExists("now_money", wayWithCodesByStage(cashDigitsInCodeTag));
        addIfCodeExists("bank_card", wayWithCodesByStage(bankCardDigitsInCodeTag));
    }
    if (filter.includesPreAuthorisations) {
        PayWay way;
        // If there are several codes, the last one is used, as in findCodesForStages().
        const auto lastPreAuthorisation = std::find_if(codes.rbegin(), codes.rend(), isPreAuthorisation);
        if (lastPreAuthorisation != codes.rend())
            useCodeForAllowedStages(way, *lastPreAuthorisation, filter.excludesCheckoutOnlyPayments);
        addIfCodeExists("pre_auth", way);
    }
    if (filter.includesOrdinaryPayments)
        addIfCodeExists("check_bill", wayWithCodesByStage(chequeDigitsInCodeTag));
    if (areTerminalPaymentsAllowed(filter))
        addIfCodeExists("fy_shua_card_pay", wayWithFirstCode(isTerminalPayment));
    if (areMemberCardPaymentsAllowed(filter)) {
        auto way = wayWithFirstCode(isMemberCardPayment);
        way.outTa.reset(); // not offered at check-out
        addIfCodeExists("vip_user_saving_card", way);
    }
    if (filter.includesReceivables)
        addIfCodeExists("AR_hanging_off", wayWithFirstCode(isReceivablePayment));
    if (filter.includesOrdinaryPayments)
        addIfCodeExists("internal_transfer", wayWithCodesByStage(internalTransferDigitsInCodeTag));
    return ways;
}

QList<PayWay> getPayWay2(const PaymentFilter &filter)
{
    QList<PayWay> tree;
    // Cash, cheque and receivable account are offered as a whole, so their codes aren't filtered one by one.
    const auto allCodes = activePaymentCodes("listOrder, id", filter.excludesCheckoutOnlyPayments),
               offeredCodes = findAllowedPaymentCodes(filter, "listOrder, id");
    for (const auto &category : getCodeBaseByParentCode("payment_category")) {
        auto way = payWayWithoutStageCodes(category, category.flag);
        if (category.flag == PayWay::Cash) {
            if (filter.includesOrdinaryPayments)
                findCodesForStages(way, allCodes, cashDigitsInCodeTag);
        } else if (category.flag == PayWay::Cheque) {
            if (filter.includesOrdinaryPayments)
                findCodesForStages(way, allCodes, chequeDigitsInCodeTag);
        } else if (category.flag == PayWay::Receivable) {
            if (filter.includesReceivables)
                useFirstMatchingCode(way, allCodes, isReceivablePayment);
        } else {
            way.flag = QString(); // only the three categories above have one
            for (const auto &code : offeredCodes)
                if (code.categoryCode == category.code)
                    way.children.append(payWayWithStageCodes(code, filter));
        }
        if (way.outTa || !way.children.isEmpty())
            tree.append(way);
    }
    return tree;
}

QList<PayWay> getPayWay3(const QString &text, const PaymentFilter &filter)
{
    QList<PayWay> ways;
    for (const auto &code : findAllowedPaymentCodes(filter, "rowid"))
        if (code.code.contains(text, Qt::CaseInsensitive))
            ways.append(payWayWithStageCodes(code, filter));
    return ways.isEmpty() ? getPayWay2(filter) : ways;
}

QList<PayWay> suggestPayWays(const QString &input, const PaymentFilter &filter)
{
    const auto tree = getPayWay2(filter);
    if (input.isEmpty())
        return tree;
    auto ways = getPayWay3(input, filter);
    const auto isExactMatch = [&](const PayWay &way) { return way.code.compare(input, Qt::CaseInsensitive) == 0; };
    if (std::ranges::none_of(ways, isExactMatch))
        std::ranges::copy_if(tree, std::front_inserter(ways), isExactMatch);
    return ways;
}

QList<PayWay> getPayWayByOneLevel(const QString &text, const PaymentFilter &requested)
{
    PaymentFilter filter = requested;
    // Without receivables, this list only omits the kind ReceivableAccount. findAllowedPaymentCodes() would also omit
    // UnsupportedReceivable, so it returns both kinds, and the loop below omits the first.
    filter.includesReceivables = filter.includesTbaCategory = true;
    QList<PayWay> ways;
    for (const auto &code : findAllowedPaymentCodes(filter, "listOrder, code")) {
        const bool isKindRequested = requested.includesReceivables || !isReceivablePayment(code);
        if (isKindRequested && code.code.startsWith(text, Qt::CaseInsensitive)) {
            auto way = payWayWithoutStageCodes(code, QStringLiteral(""));
            useCodeForAllStages(way, code);
            ways.append(way);
        }
    }
    return ways;
}

QList<PayWay> getChargeTree(const QString &text)
{
    QList<PayWay> tree;
    const auto charges =
        findCodeRowsByCondition<CodeTransaction>(activeChargesCondition + QLatin1String("ORDER BY listOrder, code"));
    for (const auto &category : getCodeBaseByParentCode("revenue_category")) {
        auto node = payWayWithoutStageCodes(category, {});
        for (const auto &code : charges)
            if (code.categoryCode == category.code && code.code.startsWith(text, Qt::CaseInsensitive)) {
                auto way = payWayWithoutStageCodes(code, PayWay::Charge);
                useCodeForAllStages(way, code);
                way.price = u'0';
                way.tacode = code.code;
                node.children.append(way);
            }
        if (!node.children.isEmpty())
            tree.append(node);
    }
    return tree;
}

} // namespace LocalDBUtil
