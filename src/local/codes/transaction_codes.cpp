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

QList<CodeTransaction> filterByModule(QList<CodeTransaction> codes, const QString &scope)
{
    if (scope.size() == 1)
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

QList<CodeTransaction> getCodeTransactionCharge(bool shownOnly, const QString &scope)
{
    return filterByModule(
        findCodeRowsByCondition<CodeTransaction>((shownOnly ? activeAndShownCondition : activeCondition) +
                                                 " AND arrangeCode < '9' ORDER BY code"),
        scope);
}

QList<CodeTransaction> getCodeTransaction()
{
    return findCodeRowsByCondition<CodeTransaction>(activeAndShownCondition + " ORDER BY code");
}

QList<CodeTransaction> getCodeTransactionPay(bool shownOnly, bool beforeCheckoutOnly, const QString &scope)
{
    return filterByModule(
        findCodeRowsByCondition<CodeTransaction>((shownOnly ? activeAndShownCondition : activeCondition) +
                                                 (beforeCheckoutOnly ? " AND catBal = 'F'" : "") +
                                                 " AND arrangeCode > '9' ORDER BY listOrder, code"),
        scope);
}

QList<CodeTransaction> getCodeTransactionFilterPay(bool shown, bool preAuth, bool members, bool receivables,
                                                   bool beforeCheckoutOnly, const QString &scope)
{
    auto codes = getCodeTransactionPay(false, beforeCheckoutOnly, scope);
    codes.removeIf([&](const CodeTransaction &code) {
        using enum PaymentKind;
        static const QList cards{StoredValue, Points, UnsupportedMemberCard},
            transfers{ReceivableAccount, UnsupportedReceivable};
        const bool isPreAuthorisationOrTerminalPayment = !code.codeTag.isEmpty() && code.codeTag.mid(2, 1) != u'0';
        const bool isWanted = shown ? code.isShow.isEmpty() || code.isShow == u'T' : code.isShow == u'F';
        return (!preAuth && isPreAuthorisationOrTerminalPayment) ||
               (!members && cards.contains(paymentKindByPostingCategory(code))) ||
               (!receivables && transfers.contains(paymentKindByPostingCategory(code))) || !isWanted;
    });
    return codes;
}

QList<PayWay> getCodeTransactionChargeOfCategory(bool shownOnly, bool payments)
{
    QList<PayWay> groups;
    const auto add = [&](const QString &catalogue, const QList<CodeTransaction> &codes, auto category) {
        for (const auto &row : getCodeBaseByParentCode(catalogue)) {
            auto group = makePayWay(row.descript, row.descriptEn, row.code);
            for (const auto &code : codes)
                if (code.*category == row.code)
                    group.children.append(makePayWay(code.descript, code.descriptEn, code.code));
            if (!group.children.isEmpty())
                groups.append(group);
        }
    };
    add("posting_category", getCodeTransactionCharge(shownOnly), &CodeTransaction::catPosting);
    if (payments)
        add("payment_category", getCodeTransactionPay(shownOnly), &CodeTransaction::categoryCode);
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

std::optional<CodeTransaction> getCodeTransactionScanpayByCode(const QString &code)
{
    return findCodeRowByCondition<CodeTransaction>("code = ?", {code});
}

QString getArCode()
{
    const auto code =
        findCodeRowByCondition<CodeTransaction>("catPosting = 'TA' AND appScope LIKE '%F%' ORDER BY code");
    return code ? code->code : QString();
}

QString getRMBWayItem(const QString &stage)
{
    const auto categories = getCodeBaseByParentCode("payment_category");
    for (auto category = categories.rbegin(); category != categories.rend(); ++category)
        if (category->flag == PayWay::Cash)
            return category->code;

    static const QHash<QString, QStringList> stages{{"Pre", {"1000", "cash_default_code"}},
                                                    {"In", {"2000", "check_default_in_code"}},
                                                    {"Out", {"3000", "check_default_out_code"}}};
    if (const auto code = findCodeRowByCondition<CodeTransaction>(activeAndShownCondition + " AND codeTag = ?",
                                                                  {stages[stage].value(0)}))
        return code->code;
    const QString defaultCode = getSysOptionByCatalogItem("account", stages[stage].value(1));
    return defaultCode.isEmpty() ? QStringLiteral("A") : defaultCode;
}

PayWay getRMBWayItem2()
{
    for (const auto &category : getCodeBaseByParentCode("payment_category"))
        if (category.flag == PayWay::Cash)
            return makePayWay(category.descript, category.descriptEn);
    return makePayWay(Language::text("now_money"), Language::text("now_money"));
}

static std::optional<CodeTransaction> findPreAuthorisationCode()
{
    return findCodeRowByCondition<CodeTransaction>(activeAndShownCondition + " AND substr(codeTag, 3, 1) = '5'");
}

QString getCreditWayItem()
{
    const auto code = findPreAuthorisationCode();
    return code ? code->code : getSysOptionByCatalogItem("account", "accredit_default_code");
}

CodeTransaction getCreditCodeTransaction() { return findPreAuthorisationCode().value_or(CodeTransaction()); }

PayWay getFuiouWayItem() { return makePayWay(Language::text("fy_shua_card_pay"), Language::text("fy_shua_card_pay")); }

} // namespace LocalDBUtil
