#pragma once

#include "local/codes/code_tables.h"

// What a payment code stands for, whatever the hotel calls it.
enum class PayKind {
    Other,        // cash, cheques, cards that nobody charges here
    Terminal,     // a card terminal charges the card
    Phone,        // a code on the guest's phone pays
    StoredValue,  // money on a member's card
    CardValue,    // the same on cards of another maker
    Points,       // of a member
    OtherCard,    // of a member too, and never read here
    Account,      // a receivable account pays later
    OtherAccount, // the same, and never chosen here
    Folio,        // another folio pays
    Tba,          // offered only where it is asked for
    Refund,       // is posted below zero
};
PayKind kindOf(const CodeTransaction &code);
PayKind kindOf(const QString &taCode);
// By the posting category alone, whether or not a terminal or a phone takes the money.
PayKind postedAs(const CodeTransaction &code);
// A member's card pays, and its holder is asked.
bool isByMember(PayKind kind);

// Payment codes that a guest pays by scanning, set in the catalog "scanpay".
namespace ScanPayUtils {
QStringList getScanPayCodes();
bool isScanPay(const QString &taCode);
QString getAlipayPayCode();
bool isAlipayPayCode(const QString &taCode);
QString channelOf(const QString &taCode); // "ALIPAY", "WEIXIN" or "UNIONPAY"
bool isScanPayRemarkEditable();
} // namespace ScanPayUtils

namespace CodeBankLinkUtil {
std::optional<CodeBankcardLink> getCodeBankLinkByTaCode(const QString &taCode);
}
