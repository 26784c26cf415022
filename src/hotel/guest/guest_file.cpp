#include "hotel/guest/guest_file.h"

RECORDS(GuestFile)

GuestInfoDto GuestFile::stored(const GuestFile &before) const
{
    GuestInfoDto profile = *this;
    if (street != before.street)
        profile.setDefaltAddr(street);
    auto &type = profile.guestType;
    if (type.sysCat != before.guestType.sysCat) {
        if (type.sysCat == u'P' || type.sysCat == u'B')
            type.vip = "";
        if (type.sysCat != u'P')
            type.latency = "";
        if (type.sysCat != u'B' && profile.guestBlack)
            profile.guestBlack->blackType = "";
    }
    // What is typed for the first time is this guest's, too.
    const auto guest = profile.guestPrefer.guestId = profile.guestBase.id;
    if (profile.guestBlack)
        profile.guestBlack->guestId = guest;
    for (auto &address : profile.guestLinkAddrs)
        address.guestId = guest;
    auto &birth = profile.guestBase.birth;
    if (birth.isValid() && before.guestBase.birth.isValid())
        birth.setTime(before.guestBase.birth.time());
    return profile;
}

#include "moc_guest_file.cpp"
