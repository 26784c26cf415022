#include "hotel/guest/guest_file.h"

#include "base/date_parts.h"
#include "hotel/guest/guest_matching.h"

RECORDS(GuestFile)

// Copies fields from `other` that are empty in `part`. Fields that belong together, such as the parts of a name, form a
// group. A group is copied as a whole if its first field is empty.
template <class T>
static void fillEmptyFieldGroups(T &part, const T &other, const QList<QByteArrayList> &fieldGroups)
{
    for (const auto &fields : fieldGroups) {
        if (!value(part, fields.first()).toString().isEmpty())
            continue;
        for (const auto &name : fields) {
            const auto *field = RecordType::of<T>().field(name);
            field->setValue(&part, field->value(&other));
        }
    }
}

// Fills all empty fields. `fieldGroups` only needs to contain the fields that belong together.
template <class T>
static void fillEmptyFields(T &part, const T &other, QList<QByteArrayList> fieldGroups = {})
{
    for (const auto &field : RecordType::of<T>().ownFields())
        if (std::ranges::none_of(fieldGroups, [&](const auto &fields) { return fields.contains(field.name); }))
            fieldGroups << QByteArrayList{field.name};
    fillEmptyFieldGroups(part, other, fieldGroups);
}

void GuestFile::fillEmptyFieldsFrom(const GuestFile &other)
{
    // `name2` isn't in the group of the name, because it is also filled in for a guest who already has a name.
    fillEmptyFields(guestBase, other.guestBase,
                    {{"name", "lastName", "firstName", "name3", "nameCombine"},
                     {"idNo", "idCode", "idEnd"},
                     {"companyName", "companyId"}});
    fillEmptyFields(guestLinkBase, other.guestLinkBase);
    if (other.guestPrefer) {
        if (!guestPrefer)
            guestPrefer.emplace();
        fillEmptyFields(*guestPrefer, *other.guestPrefer);
    }
    fillEmptyFieldGroups(guestType, other.guestType,
                         {{"manualNo"},
                          {"market"},
                          {"src"},
                          {"saleman"},
                          {"code1"}, // rate code
                          {"comments"},
                          {"membershipNo", "membershipType", "membershipLevel"}});
    if (street.isEmpty())
        street = other.street;
    const bool haveSameCategory = guestType.sysCat == other.guestType.sysCat;
    if (haveSameCategory) { // `vip` and `latency` (the class of a prospective guest) depend on the category
        const bool isMarkedAsNoVip = guestType.vip == u"0"; // counts as empty, too
        if (isMarkedAsNoVip && !other.guestType.vip.isEmpty())
            guestType.vip = other.guestType.vip;
        fillEmptyFieldGroups(guestType, other.guestType, {{"vip"}, {"latency"}});
    }
    const bool isOtherBlackListed = GuestMatching::isBlackListed(QVariant::fromValue<GuestInfoDto>(other));
    if (!isOtherBlackListed)
        return;
    guestType.sysCat = GuestCategory::BLACKLISTED;
    if (!other.guestBlack) // no reason was given
        return;
    if (!guestBlack)
        guestBlack.emplace();
    fillEmptyFieldGroups(*guestBlack, *other.guestBlack, {{"blackType", "isHalt"}, {"remark"}});
}

GuestInfoDto GuestFile::profileToSave(const GuestFile &loaded) const
{
    GuestInfoDto profile = *this;
    if (street != loaded.street)
        profile.setDefaltAddr(street);
    auto &type = profile.guestType;
    if (type.sysCat != loaded.guestType.sysCat) {
        if (type.sysCat == GuestCategory::PROSPECTIVE || type.sysCat == GuestCategory::BLACKLISTED)
            type.vip = ""; // only regular guests have a VIP level
        if (type.sysCat != GuestCategory::PROSPECTIVE)
            type.latency = ""; // the class of a prospective guest
        if (type.sysCat != GuestCategory::BLACKLISTED && profile.guestBlack)
            profile.guestBlack->blackType = "";
    }
    // New parts of the profile don't have the guest's id yet.
    const auto guestId = profile.guestBase.id;
    if (profile.guestPrefer)
        profile.guestPrefer->guestId = guestId;
    if (profile.guestBlack)
        profile.guestBlack->guestId = guestId;
    for (auto &address : profile.guestLinkAddrs)
        address.guestId = guestId;
    auto &birth = profile.guestBase.birth; // forms only show the date, so the loaded time is kept
    if (birth.isValid() && loaded.guestBase.birth.isValid())
        birth = dateTimeAt(birth.date(), loaded.guestBase.birth.time());
    return profile;
}

#include "moc_guest_file.cpp"
