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
constexpr CodeTagDigitsByStayStage cashDigitsInCodeTag{"cash", CashPosition, '1', '2', '3'},
    bankCardDigitsInCodeTag{"card", BankCardPosition, '3', '4', '5'},
    chequeDigitsInCodeTag{"cheque", ChequeOrTransferPosition, '6', '7', '8'},
    internalTransferDigitsInCodeTag{"transfer", ChequeOrTransferPosition, '1', 0, 0};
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

QList<CodeTransaction> activePaymentCodes(const QString &order, bool excludesCheckoutOnlyPayments = false)
{
    return findCodeRowsByCondition<CodeTransaction>(
        QLatin1String("isHalt = 'F' AND isShow = 'T' AND arrangeCode > '9%' ") +
        (excludesCheckoutOnlyPayments ? QLatin1String("AND catBal = 'F' ") : QLatin1String()) +
        QLatin1String("ORDER BY ") + order);
}

void useCodeForAllStages(PayWay &way, const CodeTransaction &code) { way.preTa = way.inTa = way.outTa = code; }

// Uses the code for all stages, except if it is a pre-authorisation, which reserves an amount on the guest's bank card.
// It can't be made at check-out. During the stay, it is completed with a transaction code for bank cards if `code`
// refers to one, otherwise with `code` itself.
void useCodeForAllowedStages(PayWay &way, const CodeTransaction &code, bool excludesCheckoutOnlyPayments)
{
    useCodeForAllStages(way, code);
    if (!isPreAuthorisation(code))
        return;
    way.outTa.reset();
    for (const auto &other : activePaymentCodes("rowid", excludesCheckoutOnlyPayments)) {
        const bool isForCardDuringStay =
            codeTagDigit(other, BankCardPosition) == bankCardDigitsInCodeTag.digitValueDuringStay;
        if (other.code == code.extraCategroy1 && isForCardDuringStay)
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
    const QString excludedScanPayCode = filter.includesAlipay ? QString() : ScanPayUtils::getAlipayPayCode();
    const QStringList forbidden = paymentCodesForbiddenForUser();
    auto codes = activePaymentCodes(order, filter.excludesCheckoutOnlyPayments);
    codes.removeIf([&](const CodeTransaction &code) {
        const auto kind = paymentKindByPostingCategory(code);
        const bool isReceivable = kind == PaymentKind::ReceivableAccount || kind == PaymentKind::UnsupportedReceivable;
        const bool isExcludedPreAuthorisation =
            !filter.includesPreAuthorisations && codeTagDigit(code, PreAuthorisationPosition) != u'0';
        const bool isExcludedOrdinaryPayment =
            filter.includesPreAuthorisations && !filter.includesOrdinaryPayments && code.catDept != u'T';
        const bool isForOtherModule =
            filter.scope.size() == 1 && !code.appScope.contains(filter.scope, Qt::CaseInsensitive);
        return isExcludedPreAuthorisation || isExcludedOrdinaryPayment || isForOtherModule ||
               (!allowsMemberCards && isMemberCardPayment(code)) || (!filter.includesReceivables && isReceivable) ||
               (!filter.includesTbaCategory && kind == PaymentKind::PostingCategoryTba) ||
               (!allowsTerminal && isTerminalPayment(code)) ||
               (!excludedScanPayCode.isEmpty() && code.code == excludedScanPayCode) || forbidden.contains(code.code);
    });
    return codes;
}

template <class Row>
PayWay toPayWay(const Row &row, const QString &flag)
{
    PayWay way;
    way.code = row.code;
    way.descript = row.descript;
    way.descriptEn = row.descriptEn;
    way.flag = flag;
    return way;
}

PayWay toPayWay(const CodeTransaction &code, const PaymentFilter &filter)
{
    auto way = toPayWay(code, QStringLiteral(""));
    useCodeForAllowedStages(way, code, filter.excludesCheckoutOnlyPayments);
    return way;
}

} // namespace

bool receivesMoneyImmediately(const CodeTransaction &code)
{
    return !isPreAuthorisation(code) &&
           codeTagDigit(code, cashDigitsInCodeTag.positionInCodeTag) != cashDigitsInCodeTag.digitValueAtDeparture;
}

QString cashOrChequeKindOfCode(const CodeTransaction &code)
{
    for (const auto &kind : {cashDigitsInCodeTag, chequeDigitsInCodeTag}) {
        const QChar digit = codeTagDigit(code, kind.positionInCodeTag);
        if (digit == QLatin1Char(kind.digitValueBeforeArrival) || digit == QLatin1Char(kind.digitValueDuringStay) ||
            digit == QLatin1Char(kind.digitValueAtDeparture))
            return QLatin1String(kind.name);
    }
    return {};
}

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
        way.outTa.reset();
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
    const auto allCodes = activePaymentCodes("listOrder, id", filter.excludesCheckoutOnlyPayments),
               offeredCodes = findAllowedPaymentCodes(filter, "listOrder, id");
    for (const auto &category : getCodeBaseByParentCode("payment_category")) {
        auto way = toPayWay(category, category.flag);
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
            way.flag = QString();
            for (const auto &code : offeredCodes)
                if (code.categoryCode == category.code)
                    way.children.append(toPayWay(code, filter));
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
            ways.append(toPayWay(code, filter));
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
    // If `includesReceivables` is false, findAllowedPaymentCodes() omits all kinds of payments that charge a receivable
    // account. This list only omits those of the kind ReceivableAccount.
    filter.includesReceivables = filter.includesTbaCategory = true;
    QList<PayWay> ways;
    for (const auto &code : findAllowedPaymentCodes(filter, "listOrder, code")) {
        const bool isKindRequested = requested.includesReceivables || !isReceivablePayment(code);
        if (isKindRequested && code.code.startsWith(text, Qt::CaseInsensitive)) {
            ways.append(toPayWay(code, QStringLiteral("")));
            useCodeForAllStages(ways.last(), code);
        }
    }
    return ways;
}

QList<PayWay> getChargeTree(const QString &text)
{
    QList<PayWay> tree;
    const auto charges = findCodeRowsByCondition<CodeTransaction>(
        "isHalt = 'F' AND isShow = 'T' AND arrangeCode < '9%' ORDER BY listOrder, code");
    for (const auto &category : getCodeBaseByParentCode("revenue_category")) {
        auto node = toPayWay(category, {});
        for (const auto &code : charges)
            if (code.categoryCode == category.code && code.code.startsWith(text, Qt::CaseInsensitive)) {
                auto way = toPayWay(code, PayWay::Charge);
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
