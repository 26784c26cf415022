#include "hotel/member/parsed_member_card_data.h"

#include <QStringList>

ParsedMemberCardData ParsedMemberCardData::parse(const QString &provider, const QString &text, const QString &groupCode)
{
    ParsedMemberCardData card;
    if (provider == u"QW") {
        card.cardNo = text.mid(8); // the code of the issuing hotel comes first
        return card;
    }
    if (provider == u"TQ" || provider == u"ZQ") {
        card.cardNo = text.left(16).trimmed();
        return card;
    }
    const auto parts = text.split(u','); // hotel group, internal number, card number, checksum
    if (parts.size() != 4) {
        card.errorTextKey = "read_card_failure";
    } else if (parts[0] != groupCode) {
        card.errorTextKey = "hotel_card_unavaiable";
    } else {
        card.innerCardNo = parts[1];
        card.crc = parts[3];
    }
    return card;
}
