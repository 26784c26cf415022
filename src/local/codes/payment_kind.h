#pragma once

#include "local/codes/code_tables.h"

// How a payment is made. Hotels define their own payment codes, but the program handles all codes of the same kind in
// the same way.
enum class PaymentKind {
    CashOrOther,            // cash, cheques, and cards that this program doesn't charge
    CardTerminal,           // charged by a card terminal
    MobilePayment,          // paid with a code on the guest's phone
    StoredValue,            // stored value of a member's card
    OtherVendorStoredValue, // stored value of another vendor's member card
    Points,                 // a member's points
    UnsupportedMemberCard,  // other payments with a member's card, which this program can't read
    ReceivableAccount,      // charged to a receivable account
    UnsupportedReceivable,  // other payment codes that charge a receivable account; this program doesn't offer them
    TransferToOtherFolio,   // charged to another folio
    PostingCategoryTba, // of the posting category "TBA", which is only offered if PaymentFilter::includesTbaCategory is
                        // set
    Refund,             // posted as a negative amount
};
PaymentKind paymentKindOf(const CodeTransaction &code);
PaymentKind paymentKindOf(const QString &taCode);
// Determines the kind only from the code's posting category. Never returns CardTerminal or MobilePayment.
PaymentKind paymentKindByPostingCategory(const CodeTransaction &code);
// Whether the payment uses a member's card. The cardholder must be verified then.
bool isMemberPayment(PaymentKind kind);

// Returns the payment codes for mobile payments. The hotel defines them in the option catalog "scanpay".
namespace ScanPayUtils {
QStringList getScanPayCodes();
bool isScanPay(const QString &taCode);
QString getAlipayPayCode();
bool isAlipayPayCode(const QString &taCode);
QString providerForTransactionCode(const QString &taCode); // "ALIPAY", "WEIXIN" or "UNIONPAY"
bool isScanPayRemarkEditable();
} // namespace ScanPayUtils

namespace CodeBankLinkUtil {
std::optional<CodeBankcardLink> getCodeBankLinkByTaCode(const QString &taCode);
}
