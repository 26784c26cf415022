#include "hotel/guest/guest.h"

#include "base/text/string_utils.h"

#include "moc_guest.cpp"

RECORDS(GuestSearchDto)

GuestSearchDto GuestSearchDto::fromText(const QString &typed)
{
    GuestSearchDto search;
    // Users often enter numbers with blanks or hyphens.
    const auto number = typed.normalized(QString::NormalizationForm_KC).remove(u' ').remove(u'-');
    if (StringUtils::isEmailAddress(typed))
        search.email = typed;
    else if (StringUtils::isIDCardNO(number))
        search.idNo = number;
    else if (StringUtils::isMobileNO(number))
        search.mobile = number;
    else
        search.name = typed;
    return search;
}
