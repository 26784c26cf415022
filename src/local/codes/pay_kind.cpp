#include "local/codes/pay_kind.h"

#include "local/codes/code_rows.h"
#include "local/codes/pos_util.h"
#include "local/codes/transaction_codes.h"
#include "local/options.h"

PayKind postedAs(const CodeTransaction &code)
{
    using enum PayKind;
    static const QHash<QString, PayKind> kinds{
        {"RCV", StoredValue}, {"KYK", CardValue},   {"RCP", Points}, {"LCV", OtherCard}, {"LCP", OtherCard},
        {"TA", Account},      {"TG", OtherAccount}, {"TF", Folio},   {"TBA", Tba},       {"RF", Refund}};
    return kinds.value(code.catPosting, Other);
}

PayKind kindOf(const CodeTransaction &code)
{
    if (!code.code.isEmpty() && PosUtil::posCodeTransaction(code.code))
        return PayKind::Terminal;
    return ScanPayUtils::isScanPay(code.code) ? PayKind::Phone : postedAs(code);
}

PayKind kindOf(const QString &taCode)
{
    const auto code = LocalDBUtil::getCodeTransactionByCode(taCode);
    return code ? kindOf(*code) : PayKind::Other;
}

bool isByMember(PayKind kind)
{
    return kind == PayKind::StoredValue || kind == PayKind::CardValue || kind == PayKind::Points;
}

namespace ScanPayUtils {

QStringList getScanPayCodes()
{
    QStringList codes;
    for (const auto &option : SysOptionUtil::getSysOptionsByCatalog(QStringLiteral("scanpay")))
        if (option.item != QLatin1String("card_account_pay_code") && option.item != QLatin1String("remark_editable") &&
            !option.setValue.isEmpty())
            codes.append(option.setValue);
    return codes;
}

bool isScanPay(const QString &taCode) { return getScanPayCodes().contains(taCode); }

QString getAlipayPayCode() { return SysOptionUtil::getSysOptionByCatalogItem("scanpay", "alipay_pay_code"); }

bool isAlipayPayCode(const QString &taCode) { return !taCode.isEmpty() && taCode == getAlipayPayCode(); }

QString channelOf(const QString &taCode)
{
    for (const auto &[option, channel] : {std::pair("alipay", "ALIPAY"), {"union", "UNIONPAY"}})
        for (const auto *kind : {"_pay_code", "_pay_platForm"})
            if (SysOptionUtil::getSysOptionByCatalogItem("scanpay", QLatin1String(option) + QLatin1String(kind)) ==
                taCode)
                return channel;
    return "WEIXIN";
}

bool isScanPayRemarkEditable()
{
    return SysOptionUtil::getSysOptionByCatalogItem("scanpay", "remark_editable") == u'T';
}

} // namespace ScanPayUtils

std::optional<CodeBankcardLink> CodeBankLinkUtil::getCodeBankLinkByTaCode(const QString &taCode)
{
    return codeRow<CodeBankcardLink>("taCode = ?", {taCode});
}
