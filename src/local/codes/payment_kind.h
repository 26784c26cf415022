#pragma once

#include "local/codes/code_tables.h"

// How a payment is made. Hotels define their own payment codes, but the program handles all codes of the same kind in
// the same way.
enum class PaymentKind {
    CashOrOther,            // cash, cheques, and cards that this program doesn't charge
    CardTerminal,           // charged by a card terminal
    MobilePayment,          // paid with a code on the guest's phone; the server calls it "scan pay"
    StoredValue,            // stored value of a member's card
    OtherVendorStoredValue, // stored value of another vendor's member card
    Points,                 // a member's points
    UnsupportedMemberCard,  // other payments with a member's card, which this program can't read
    ReceivableAccount,      // charged to a receivable account, and paid after the check-out
    UnsupportedReceivable,  // other payment codes that charge a receivable account; this program doesn't offer them
    TransferToOtherFolio,   // charged to another folio: the account of another stay
    PostingCategoryTba,     // has the posting category "TBA"; only offered with PaymentFilter::includesTbaCategory
    Refund,                 // posted as a negative amount
};
PaymentKind paymentKindOf(const CodeTransaction &code);
PaymentKind paymentKindOf(const QString &taCode);
// Ignores whether the hotel charges this code at a card terminal or by phone, so it never returns CardTerminal or
// MobilePayment.
PaymentKind paymentKindByPostingCategory(const CodeTransaction &code);
// Whether the payment uses a member's card that this program can read. The cardholder must be verified then.
bool isMemberPayment(PaymentKind kind);

// Mobile payments. The hotel defines their payment codes in the option catalog "scanpay".
namespace ScanPayUtils {
// A payment service that guests use on their phones.
struct Provider
{
    const char *code;           // the server's name for the provider
    const char *nameTextKey;    // the text with the provider's name
    const char *scanLogTextKey; // the text with its name in the log of mobile payments, which differs in Chinese
    // The names of two options of the hotel. Each option contains a payment code, and the server uses either of them.
    const char *payCodeOption, *platformCodeOption;
};
inline constexpr Provider providers[] = {
    {"ALIPAY", "ali_pay", "scan_log_alipay", "alipay_pay_code", "alipay_pay_platForm"},
    {"WEIXIN", "wx_pay", "scan_log_wechat", "wx_pay_code", "wx_pay_platForm"}, // "WeChat Pay"
    {"UNIONPAY", "union_pay", "scan_log_union", "union_pay_code", "union_pay_platForm"}};
// Returns pairs of a provider's code and the key of one of its texts: providerChoices(&Provider::nameTextKey).
QList<std::pair<QString, QString>> providerChoices(const char *Provider::*textKey);
QStringList paymentCodesOfProvider(const Provider &provider);

QStringList getScanPayCodes(); // the payment codes of all mobile payments
bool isScanPay(const QString &taCode);
QString getAlipayPayCode();
bool isAlipayPayCode(const QString &taCode);
// Returns the code of the provider that has this payment code; empty if none has it.
QString providerForTransactionCode(const QString &taCode);
bool isScanPayRemarkEditable();
} // namespace ScanPayUtils

namespace CodeBankLinkUtil {
std::optional<CodeBankcardLink> getCodeBankLinkByTaCode(const QString &taCode);
}
