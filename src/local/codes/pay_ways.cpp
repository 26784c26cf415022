#include "local/codes/pay_ways.h"

#include "base/text/language.h"
#include "local/codes/code_lists.h"
#include "local/codes/payment_kind.h"
#include "local/options.h"

#include <QRegularExpression>

namespace LocalDBUtil {

namespace {

// The field codeTag of a payment code has a digit at each of these positions. "0" means that the code isn't used for
// this payment method. Another digit says when it is used: "2000" is for cash during the stay.
enum CodeTagPosition { CashPosition, BankCardPosition, PreAuthorisationPosition, ChequeOrTransferPosition };

struct CodeTagDigitsByStayStage
{
    const char *name;
    int positionInCodeTag;
    char digitValueBeforeArrival, digitValueDuringStay, digitValueAtDeparture;
};
constexpr char noDigit = 0; // there is no code for this stage; differs from the digit '0', so that it never matches
constexpr CodeTagDigitsByStayStage cashDigitsInCodeTag{"cash", CashPosition, '1', '2', '3'},
    bankCardDigitsInCodeTag{"card", BankCardPosition, '3', '4', '5'},
    chequeDigitsInCodeTag{"cheque", ChequeOrTransferPosition, '6', '7', '8'},
    internalTransferDigitsInCodeTag{"transfer", ChequeOrTransferPosition, '1', noDigit, noDigit};
// These payments have the same digit at all stages.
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
    // Terminal payments have this digit at both places: "0660".
    return codeTagDigit(code, BankCardPosition) == terminalPaymentDigit &&
           codeTagDigit(code, PreAuthorisationPosition) == terminalPaymentDigit;
}
bool isMemberCardPayment(const CodeTransaction &code)
{
    const auto kind = paymentKindByPostingCategory(code);
    return kind == PaymentKind::StoredValue || kind == PaymentKind::Points;
}
// Returns false for the kind UnsupportedReceivable.
bool isSupportedReceivablePayment(const CodeTransaction &code)
{
    return paymentKindByPostingCategory(code) == PaymentKind::ReceivableAccount;
}

// The "%" isn't a wildcard here. In alphabetical order, "9" and charges such as "10" are before "9%", payments such as
// "98" after it.
constexpr QLatin1String activePaymentsCondition{"isHalt = 'F' AND isShow = 'T' AND arrangeCode > '9%' "};
constexpr QLatin1String activeChargesCondition{"isHalt = 'F' AND isShow = 'T' AND arrangeCode < '9%' "};

constexpr auto storageOrder = "rowid"; // the order in which the server has sent the codes

QList<CodeTransaction> activePaymentCodes(const QString &order, bool excludesCheckoutOnlyPayments = false)
{
    const QLatin1String notOnlyForCheckout("AND catBal = 'F' ");
    return findCodeRowsByCondition<CodeTransaction>(
        activePaymentsCondition + (excludesCheckoutOnlyPayments ? notOnlyForCheckout : QLatin1String()) +
        QLatin1String("ORDER BY ") + order);
}

void useCodeForAllStages(PayWay &way, const CodeTransaction &code) { way.preTa = way.inTa = way.outTa = code; }

// Most codes are used for all stages. But a pre-authorisation, which reserves an amount on the guest's bank card, isn't
// made at check-out. During the stay, another code charges the reserved amount.
void useCodeForAllowedStages(PayWay &way, const CodeTransaction &code, bool excludesCheckoutOnlyPayments)
{
    useCodeForAllStages(way, code);
    if (!isPreAuthorisation(code))
        return;
    way.outTa.reset();
    const QString &codeThatChargesReservedAmount = code.extraCategroy1;
    for (const auto &candidate : activePaymentCodes(storageOrder, excludesCheckoutOnlyPayments)) {
        const bool isForCardDuringStay =
            codeTagDigit(candidate, BankCardPosition) == bankCardDigitsInCodeTag.digitValueDuringStay;
        if (candidate.code == codeThatChargesReservedAmount && isForCardDuringStay)
            way.inTa = candidate;
    }
}

// Finds the code of a payment method for each stage. A stage without a code gets that of an earlier or later stage.
// Only the code for departure isn't used for other stages, because it can also pay money back to the guest.
void findCodesForStages(PayWay &way, const QList<CodeTransaction> &codes, const CodeTagDigitsByStayStage &kind)
{
    for (const auto &code : codes) {
        const QChar digit = codeTagDigit(code, kind.positionInCodeTag);
        if (digit == QLatin1Char(kind.digitValueBeforeArrival))
            way.preTa = code;
        else if (digit == QLatin1Char(kind.digitValueDuringStay))
            way.inTa = code;
        else if (digit == QLatin1Char(kind.digitValueAtDeparture))
            way.outTa = code;
    }
    const auto fallbackCode = way.preTa ? way.preTa : way.inTa;
    for (auto *codeOfStage : {&way.preTa, &way.inTa, &way.outTa})
        if (!*codeOfStage)
            *codeOfStage = fallbackCode;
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
    static const QRegularExpression entryPattern("^[^{]*\\{([^:}]+):([^:}]+)\\}"); // captures the code and its users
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
    // The codes for terminal payments are only meant for the terminals of this provider.
    const bool hasFuiouTerminal = getSysOptionByCatalogItem("interface", "use_fypos") == u'T';
    return filter.includesTerminalPayments && hasFuiouTerminal;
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
    const QString alipayCode = ScanPayUtils::getAlipayPayCode();
    const QStringList forbiddenCodes = paymentCodesForbiddenForUser();
    const auto isExcluded = [&](const CodeTransaction &code) {
        const auto kind = paymentKindByPostingCategory(code);
        const bool isReceivable = kind == PaymentKind::ReceivableAccount || kind == PaymentKind::UnsupportedReceivable;
        // Pre-authorisations have the digit 5 at this position, and terminal payments a 6.
        const bool isPreAuthorisationOrTerminalPayment = codeTagDigit(code, PreAuthorisationPosition) != u'0';
        const bool isPaidByBankCard = code.catDept == u'T';
        const bool isAlipay = !alipayCode.isEmpty() && code.code == alipayCode;
        if (!filter.includesPreAuthorisations && isPreAuthorisationOrTerminalPayment)
            return true;
        if (allowsOnlyBankCards && !isPaidByBankCard)
            return true;
        if (!allowsMemberCards && isMemberCardPayment(code))
            return true;
        if (!filter.includesReceivables && isReceivable)
            return true;
        if (!filter.includesTbaCategory && kind == PaymentKind::PostingCategoryTba)
            return true;
        if (!allowsTerminal && isTerminalPayment(code))
            return true;
        if (isForSingleModule && !code.appScope.contains(filter.scope, Qt::CaseInsensitive))
            return true;
        if (!filter.includesAlipay && isAlipay)
            return true;
        return forbiddenCodes.contains(code.code);
    };
    auto codes = activePaymentCodes(order, filter.excludesCheckoutOnlyPayments);
    codes.removeIf(isExcluded);
    return codes;
}

const auto noFlag = QStringLiteral(""); // the flag of a single payment code; only categories have one

template <class Row>
PayWay payWayWithoutStageCodes(const Row &row, const QString &flag = {})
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
    auto way = payWayWithoutStageCodes(code, noFlag);
    useCodeForAllowedStages(way, code, filter.excludesCheckoutOnlyPayments);
    return way;
}

} // namespace

bool receivesMoneyImmediately(const CodeTransaction &code)
{
    // At departure, the hotel may also pay cash back to the guest.
    const bool isCashAtDeparture =
        codeTagDigit(code, cashDigitsInCodeTag.positionInCodeTag) == cashDigitsInCodeTag.digitValueAtDeparture;
    return !isPreAuthorisation(code) && !isCashAtDeparture;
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

// Returns one entry per payment method, such as cash or bank card.
QList<PayWay> getPayWay(const PaymentFilter &filter)
{
    QList<PayWay> ways;
    auto codes = activePaymentCodes(storageOrder, filter.excludesCheckoutOnlyPayments);
    const auto forbidden = paymentCodesForbiddenForUser();
    codes.removeIf([&](const auto &code) { return forbidden.contains(code.code); });

    const auto addIfCodeExists = [&](const char *titleKey, PayWay way) {
        way.descript = way.descriptEn = Language::text(titleKey);
        const bool hasCode = way.preTa.has_value(); // a code that is only for check-out doesn't count
        if (hasCode)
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
        addIfCodeExists("now_money" /* "Cash" */, wayWithCodesByStage(cashDigitsInCodeTag));
        addIfCodeExists("bank_card", wayWithCodesByStage(bankCardDigitsInCodeTag));
    }
    if (filter.includesPreAuthorisations) {
        PayWay way;
        // If there are several codes, the last one is used, as for cash and cheques.
        const auto lastPreAuthorisation = std::find_if(codes.rbegin(), codes.rend(), isPreAuthorisation);
        if (lastPreAuthorisation != codes.rend())
            useCodeForAllowedStages(way, *lastPreAuthorisation, filter.excludesCheckoutOnlyPayments);
        addIfCodeExists("pre_auth", way);
    }
    if (filter.includesOrdinaryPayments)
        addIfCodeExists("check_bill" /* "Check" */, wayWithCodesByStage(chequeDigitsInCodeTag));
    if (areTerminalPaymentsAllowed(filter))
        addIfCodeExists("fy_shua_card_pay" /* "Card terminal" */, wayWithFirstCode(isTerminalPayment));
    if (areMemberCardPaymentsAllowed(filter)) {
        auto way = wayWithFirstCode(isMemberCardPayment);
        way.outTa.reset(); // not offered at check-out
        addIfCodeExists("vip_user_saving_card" /* "Stored-value card" */, way);
    }
    if (filter.includesReceivables)
        addIfCodeExists("AR_hanging_off" /* "AR account" */, wayWithFirstCode(isSupportedReceivablePayment));
    if (filter.includesOrdinaryPayments)
        addIfCodeExists("internal_transfer", wayWithCodesByStage(internalTransferDigitsInCodeTag));
    return ways;
}

// Returns the payment categories, with their codes as children.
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
                useFirstMatchingCode(way, allCodes, isSupportedReceivablePayment);
        } else {
            way.flag = QString(); // callers only need the flags of the three categories above
            for (const auto &code : offeredCodes)
                if (code.categoryCode == category.code)
                    way.children.append(payWayWithStageCodes(code, filter));
        }
        const bool hasOwnCode = way.outTa.has_value(); // outTa is set if there is a code for any stage
        if (hasOwnCode || !way.children.isEmpty())
            tree.append(way);
    }
    return tree;
}

// Returns the payment codes that contain the text, or all categories if there are none.
QList<PayWay> getPayWay3(const QString &text, const PaymentFilter &filter)
{
    QList<PayWay> ways;
    for (const auto &code : findAllowedPaymentCodes(filter, storageOrder))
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
    // Cash, cheques and receivables are entries of the tree, but getPayWay3() doesn't find them.
    const bool isExactMatchMissing = std::ranges::none_of(ways, isExactMatch);
    if (isExactMatchMissing)
        std::ranges::copy_if(tree, std::front_inserter(ways), isExactMatch);
    return ways;
}

QList<PayWay> getPayWayByOneLevel(const QString &text, const PaymentFilter &requested)
{
    PaymentFilter filter = requested;
    // This list always contains the payments of the category "TBA" and the unsupported receivables. If the caller wants
    // no receivables, the loop below omits the supported ones.
    filter.includesReceivables = filter.includesTbaCategory = true;
    QList<PayWay> ways;
    for (const auto &code : findAllowedPaymentCodes(filter, "listOrder, code")) {
        const bool isKindRequested = requested.includesReceivables || !isSupportedReceivablePayment(code);
        if (isKindRequested && code.code.startsWith(text, Qt::CaseInsensitive)) {
            auto way = payWayWithoutStageCodes(code, noFlag);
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
        auto node = payWayWithoutStageCodes(category);
        for (const auto &code : charges)
            if (code.categoryCode == category.code && code.code.startsWith(text, Qt::CaseInsensitive)) {
                auto way = payWayWithoutStageCodes(code, PayWay::Charge);
                useCodeForAllStages(way, code);
                way.price = u'0'; // charges have no fixed price
                way.tacode = code.code;
                node.children.append(way);
            }
        if (!node.children.isEmpty())
            tree.append(node);
    }
    return tree;
}

} // namespace LocalDBUtil
