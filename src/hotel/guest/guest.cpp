#include "hotel/guest/guest.h"

#include "base/text/string_utils.h"

#include "moc_guest.cpp"

RECORDS(GuestSearchDto)

GuestSearchDto GuestSearchDto::of(const QString &typed)
{
    GuestSearchDto search;
    auto &field = StringUtils::isEmailAddress(typed) ? search.email
                  : StringUtils::isIDCardNO(typed)   ? search.idNo
                  : StringUtils::isMobileNO(typed)   ? search.mobile
                                                     : search.name;
    field = typed;
    return search;
}
