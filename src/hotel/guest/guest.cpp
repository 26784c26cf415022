#include "hotel/guest/guest.h"

#include "base/text/string_utils.h"

#include "moc_guest.cpp"

RECORDS(GuestSearchDto)

GuestSearchDto GuestSearchDto::fromText(const QString &text)
{
    GuestSearchDto search;
    // Users often enter numbers with blanks, hyphens or the wide digits of Chinese keyboards.
    const auto number = text.normalized(QString::NormalizationForm_KC).remove(u' ').remove(u'-');
    if (StringUtils::isEmailAddress(text))
        search.email = text;
    else if (StringUtils::isIDCardNO(number))
        search.idNo = number;
    else if (StringUtils::isMobileNO(number))
        search.mobile = number;
    else
        search.name = text;
    return search;
}
