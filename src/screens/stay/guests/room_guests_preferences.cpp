#include "hotel/stay/stay_desk.h"
#include "remote/call_context.h"
#include "screens/stay/guests/identity_check.h"
#include "screens/stay/guests/room_guests.h"

#include <QTimer>

// The preferences from a returning guest's profile. Showing them doesn't count as a change.

// Also called for numbers that the user hasn't entered, because the guest may be blacklisted or have preferences.
void RoomGuests::fetchPreferences(int guest)
{
    const auto idNo = at(guest).masterGuest.idNo;
    const auto &sta = at(guest).masterBase.sta;
    const bool isComing = StayDesk::isAwaitingCheckIn(at(guest));
    if (idNo.isEmpty() || !(isComing || sta == StaySta::IN_HOUSE))
        return;
    if (profiles.contains(idNo)) // delayed, because the form doesn't show the guest yet
        return QTimer::singleShot(0, this, [=, this] { applyPreferences(idNo); });
    profiles.insert(idNo, {});
    const IgnoreFailures quiet;
    const Callback<QVariant> found{this, [=, this](const QVariant &profile) {
                                       profiles.insert(idNo, profile);
                                       applyPreferences(idNo);
                                   }};
    identity->fetchProfile(idNo, found, isComing);
}

void RoomGuests::applyPreferences(const QString &idNo)
{
    FMasterDto profileGuest;
    MasterUtil::applySourceFacts(profileGuest, profileGuest, GuestSource::Profile, profiles.value(idNo), false);
    if (profileGuest.masterGuest.interest.isEmpty() && profileGuest.masterBase.amenities.isEmpty())
        return;
    options.applyInput();
    const int guest = indexOfIdNo(idNo);
    if (guest < 0)
        return;
    const auto key = guestKey(at(guest));
    const auto loadedGuest = serverGuest(guest);
    for (const QByteArray wish : {"interest", "masterBase.amenities"}) {
        const auto fillField = [&](FMasterDto &guest) {
            if (MasterUtil::guestField(guest, wish).toString().isEmpty())
                MasterUtil::setGuestField(guest, wish, MasterUtil::guestField(profileGuest, wish));
        };
        if (MasterUtil::guestField(loadedGuest, wish).toString().isEmpty())
            guestStates[key].serverPreferences << wish;
        applyServerChange(key, fillField);
    }
    Q_EMIT changed(guest);
}

void RoomGuests::applyServerChange(const QString &key, const std::function<void(FMasterDto &)> &change)
{
    stay.applyServerChange([&](FMasterDto &stay) {
        if (guestKey(stay) == key)
            change(stay);
        for (auto &sharer : stay.masterLiveList)
            if (guestKey(sharer) == key)
                change(sharer);
    });
}

void RoomGuests::removeUnsavedPreferences()
{
    for (int i = 0; i < count(); ++i)
        for (const auto &wish : QByteArrayList(stateOf(at(i)).serverPreferences)) {
            const auto typed = MasterUtil::guestField(at(i), wish);
            if (typed == MasterUtil::guestField(serverGuest(i), wish))
                continue;
            applyServerChange(guestKey(at(i)), [&](FMasterDto &guest) { MasterUtil::setGuestField(guest, wish, ""); });
            MasterUtil::setGuestField(at(i), wish, typed);
        }
}
