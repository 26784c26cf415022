#include "hotel/stay/stay_desk.h"
#include "remote/background.h"
#include "screens/stay/guests/identity_check.h"
#include "screens/stay/guests/room_guests.h"

#include <QTimer>

// What a guest who was here before wishes, shown without being a change.

// Whoever comes with a number that nobody typed may not be wanted, and has wishes, which stay when they are in the
// house. They aren't the user's change.
void RoomGuests::askWishes(int guest)
{
    const auto idNo = at(guest).masterGuest.idNo;
    const auto &sta = at(guest).masterBase.sta;
    const bool isComing = StayDesk::isExpected(at(guest));
    if (idNo.isEmpty() || !(isComing || sta == StaySta::IN_HOUSE))
        return;
    if (profiles.contains(idNo)) // the form doesn't show the guest yet
        return QTimer::singleShot(0, this, [=, this] { takeWishes(idNo); });
    profiles.insert(idNo, {});
    const Unheard quiet;
    const Reply<QVariant> found{this, [=, this](const QVariant &profile) {
                                    profiles.insert(idNo, profile);
                                    takeWishes(idNo);
                                }};
    identity->findProfile(idNo, found, isComing);
}

void RoomGuests::takeWishes(const QString &idNo)
{
    FMasterDto known;
    MasterUtil::takeKnown(known, known, GuestSource::Profile, profiles.value(idNo), false);
    if (known.masterGuest.interest.isEmpty() && known.masterBase.amenities.isEmpty())
        return;
    ways.take();
    const int guest = holderOf(idNo);
    if (guest < 0)
        return;
    const auto who = nameOf(at(guest));
    const auto before = stored(guest);
    for (const QByteArray wish : {"interest", "masterBase.amenities"}) {
        const auto take = [&](FMasterDto &guest) {
            if (MasterUtil::guestField(guest, wish).toString().isEmpty())
                MasterUtil::setGuestField(guest, wish, MasterUtil::guestField(known, wish));
        };
        if (MasterUtil::guestField(before, wish).toString().isEmpty())
            traces[who].wishes << wish;
        learn(who, take);
    }
    Q_EMIT changed(guest);
}

void RoomGuests::learn(const QString &who, const std::function<void(FMasterDto &)> &change)
{
    stay.learn([&](FMasterDto &stay) {
        if (nameOf(stay) == who)
            change(stay);
        for (auto &sharer : stay.masterLiveList)
            if (nameOf(sharer) == who)
                change(sharer);
    });
}

void RoomGuests::forgetWishes()
{
    for (int i = 0; i < count(); ++i)
        for (const auto &wish : QByteArrayList(tracesOf(at(i)).wishes)) {
            const auto typed = MasterUtil::guestField(at(i), wish);
            if (typed == MasterUtil::guestField(stored(i), wish))
                continue;
            learn(nameOf(at(i)), [&](FMasterDto &guest) { MasterUtil::setGuestField(guest, wish, ""); });
            MasterUtil::setGuestField(at(i), wish, typed);
        }
}
