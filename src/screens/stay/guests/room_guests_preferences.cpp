#include "hotel/stay/stay_desk.h"
#include "remote/call_context.h"
#include "screens/stay/guests/identity_check.h"
#include "screens/stay/guests/room_guests.h"

#include <QTimer>

// What a guest who was here before wishes, shown without being a change.

// Whoever comes with a number that nobody typed may not be wanted, and has wishes, which stay when they are in the
// house. They aren't the user's change.
void RoomGuests::fetchPreferences(int guest)
{
    const auto idNo = at(guest).masterGuest.idNo;
    const auto &sta = at(guest).masterBase.sta;
    const bool isComing = StayDesk::isAwaitingCheckIn(at(guest));
    if (idNo.isEmpty() || !(isComing || sta == StaySta::IN_HOUSE))
        return;
    if (profiles.contains(idNo)) // the form doesn't show the guest yet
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
    FMasterDto known;
    MasterUtil::applySourceFacts(known, known, GuestSource::Profile, profiles.value(idNo), false);
    if (known.masterGuest.interest.isEmpty() && known.masterBase.amenities.isEmpty())
        return;
    options.applyInput();
    const int guest = indexOfIdNo(idNo);
    if (guest < 0)
        return;
    const auto who = guestKey(at(guest));
    const auto before = serverGuest(guest);
    for (const QByteArray wish : {"interest", "masterBase.amenities"}) {
        const auto take = [&](FMasterDto &guest) {
            if (MasterUtil::guestField(guest, wish).toString().isEmpty())
                MasterUtil::setGuestField(guest, wish, MasterUtil::guestField(known, wish));
        };
        if (MasterUtil::guestField(before, wish).toString().isEmpty())
            guestStates[who].serverPreferences << wish;
        applyServerChange(who, take);
    }
    Q_EMIT changed(guest);
}

void RoomGuests::applyServerChange(const QString &who, const std::function<void(FMasterDto &)> &change)
{
    stay.applyServerChange([&](FMasterDto &stay) {
        if (guestKey(stay) == who)
            change(stay);
        for (auto &sharer : stay.masterLiveList)
            if (guestKey(sharer) == who)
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
