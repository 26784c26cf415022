#include "hotel/member/parsed_member_card_data.h"

#include <QStringList>

ParsedMemberCardData ParsedMemberCardData::parse(const QString &provider, const QString &text, const QString &groupCode)
{
    ParsedMemberCardData card;
    // Three card providers have formats of their own, which only contain the card number.
    if (provider == u"QW") {
        constexpr int hotelCodeLength = 8; // the code of the issuing hotel comes first
        card.cardNo = text.mid(hotelCodeLength);
        return card;
    }
    if (provider == u"TQ" || provider == u"ZQ") {
        constexpr int maxNumberLength = 16;
        card.cardNo = text.left(maxNumberLength).trimmed();
        return card;
    }
    const auto parts = text.split(u','); // hotel group, internal number, card number, checksum
    if (parts.size() != 4) {
        card.errorTextKey = "read_card_failure";
    } else if (parts[0] != groupCode) {
        card.errorTextKey = "hotel_card_unavaiable";
    } else { // the internal number is enough to find the card
        card.innerCardNo = parts[1];
        card.crc = parts[3];
    }
    return card;
}
