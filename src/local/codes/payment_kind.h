#pragma once

#include "local/codes/code_tables.h"

// What a payment code stands for, whatever the hotel calls it.
enum class PaymentKind {
    Other,                  // cash, cheques, cards that nobody charges here
    CardTerminal,           // a card terminal charges the card
    MobilePayment,          // a code on the guest's phone pays
    StoredValue,            // money on a member's card
    OtherVendorStoredValue, // the same on cards of another maker
    Points,                 // of a member
    UnsupportedMemberCard,  // of a member too, and never read here
    ReceivableAccount,      // a receivable account pays later
    UnsupportedReceivable,  // the same, and never chosen here
    Folio,                  // another folio pays
    Tba,                    // offered only where it is asked for
    Refund,                 // is posted below zero
};
PaymentKind kindOf(const CodeTransaction &code);
PaymentKind kindOf(const QString &taCode);
// By the posting category alone, whether or not a terminal or a phone takes the money.
PaymentKind paymentKindByCategory(const CodeTransaction &code);
// A member's card pays, and its holder is asked.
bool isMemberPayment(PaymentKind kind);

// Payment codes that a guest pays by scanning, set in the catalog "scanpay".
namespace ScanPayUtils {
QStringList getScanPayCodes();
bool isScanPay(const QString &taCode);
QString getAlipayPayCode();
bool isAlipayPayCode(const QString &taCode);
QString scanPayChannel(const QString &taCode); // "ALIPAY", "WEIXIN" or "UNIONPAY"
bool isScanPayRemarkEditable();
} // namespace ScanPayUtils

namespace CodeBankLinkUtil {
std::optional<CodeBankcardLink> getCodeBankLinkByTaCode(const QString &taCode);
}
