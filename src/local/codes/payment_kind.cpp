#include "local/codes/payment_kind.h"

#include "local/codes/code_table_cache.h"
#include "local/codes/pos_util.h"
#include "local/codes/transaction_codes.h"
#include "local/options.h"

PaymentKind paymentKindByPostingCategory(const CodeTransaction &code)
{
    using enum PaymentKind;
    // The posting categories that the server defines for payments.
    static const QHash<QString, PaymentKind> kinds{{"RCV", StoredValue},
                                                   {"KYK", OtherVendorStoredValue},
                                                   {"RCP", Points},
                                                   {"LCV", UnsupportedMemberCard},
                                                   {"LCP", UnsupportedMemberCard},
                                                   {"TA", ReceivableAccount},
                                                   {"TG", UnsupportedReceivable},
                                                   {"TF", TransferToOtherFolio},
                                                   {"TBA", PostingCategoryTba},
                                                   {"RF", Refund}};
    return kinds.value(code.catPosting, CashOrOther);
}

PaymentKind paymentKindOf(const CodeTransaction &code)
{
    // Without a code, posCodeTransaction() would only say whether the hotel has a card terminal.
    const bool isTerminalCode = !code.code.isEmpty() && PosUtil::posCodeTransaction(code.code);
    if (isTerminalCode)
        return PaymentKind::CardTerminal;
    if (ScanPayUtils::isScanPay(code.code))
        return PaymentKind::MobilePayment;
    return paymentKindByPostingCategory(code);
}

PaymentKind paymentKindOf(const QString &taCode)
{
    const auto code = LocalDBUtil::getCodeTransactionByCode(taCode);
    return code ? paymentKindOf(*code) : PaymentKind::CashOrOther;
}

bool isMemberPayment(PaymentKind kind)
{
    return kind == PaymentKind::StoredValue || kind == PaymentKind::OtherVendorStoredValue ||
           kind == PaymentKind::Points;
}

// "Scan pay" means a payment with the guest's phone.
namespace ScanPayUtils {

QList<std::pair<QString, QString>> providerChoices(const char *Provider::*textKey)
{
    QList<std::pair<QString, QString>> choices;
    for (const auto &provider : providers)
        choices.emplaceBack(provider.code, provider.*textKey);
    return choices;
}

QStringList paymentCodesOfProvider(const Provider &provider)
{
    QStringList codes;
    for (const auto *option : {provider.payCodeOption, provider.platformCodeOption})
        if (const auto code = SysOptionUtil::getSysOptionByCatalogItem("scanpay", option); !code.isEmpty())
            codes << code;
    return codes;
}

QStringList getScanPayCodes()
{
    QStringList codes;
    for (const auto &option : SysOptionUtil::getSysOptionsByCatalog(QStringLiteral("scanpay"))) {
        // All options of this catalog contain codes for mobile payments, except these two.
        const bool isOtherOption =
            option.item == QLatin1String("card_account_pay_code") || option.item == QLatin1String("remark_editable");
        if (!isOtherOption && !option.setValue.isEmpty())
            codes.append(option.setValue);
    }
    return codes;
}

bool isScanPay(const QString &taCode) { return getScanPayCodes().contains(taCode); }

QString getAlipayPayCode() { return SysOptionUtil::getSysOptionByCatalogItem("scanpay", "alipay_pay_code"); }

bool isAlipayPayCode(const QString &taCode) { return !taCode.isEmpty() && taCode == getAlipayPayCode(); }

QString providerForTransactionCode(const QString &taCode)
{
    for (const auto &provider : providers)
        if (paymentCodesOfProvider(provider).contains(taCode))
            return provider.code;
    return {};
}

bool isScanPayRemarkEditable()
{
    return SysOptionUtil::getSysOptionByCatalogItem("scanpay", "remark_editable") == u'T';
}

} // namespace ScanPayUtils

std::optional<CodeBankcardLink> CodeBankLinkUtil::getCodeBankLinkByTaCode(const QString &taCode)
{
    return findCodeRowByCondition<CodeBankcardLink>("taCode = ?", {taCode});
}
