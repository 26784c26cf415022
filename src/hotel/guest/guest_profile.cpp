#include "hotel/guest/guest_profile.h"

#include "moc_guest_profile.cpp"

RECORDS(GuestBase, GuestType, GuestPrefer, GuestBlack, GuestLinkBase, GuestLinkAddr, GuestProduction, GuestInfoDto,
        GuestRelation, GuestCombItem, Contact, IdentityCardVO)

template <class List>
static auto findDefaultOrFirstAddress(List &addresses)
{
    const auto defaultAddress = std::find_if(addresses.begin(), addresses.end(),
                                             [](const GuestLinkAddr &address) { return address.isDefault == u'T'; });
    return defaultAddress == addresses.end() ? addresses.begin() : defaultAddress;
}

GuestLinkAddr &GuestInfoDto::getDefaultAddr()
{
    if (guestLinkAddrs.isEmpty())
        guestLinkAddrs.resize(1);
    auto &address = *findDefaultOrFirstAddress(guestLinkAddrs);
    address.isDefault = "T";
    return address;
}

QString GuestInfoDto::street() const
{
    return guestLinkAddrs.isEmpty() ? QString() : findDefaultOrFirstAddress(guestLinkAddrs)->street;
}
