#include "hotel/stay/stay_desk.h"
#include "remote/call_context.h"
#include "screens/stay/guests/identity_check.h"
#include "screens/stay/guests/room_guests.h"

#include <QTimer>

// The preferences from a returning guest's profile. Showing them doesn't count as a change.

// Fetches the guest's profile, which may contain preferences or a blacklist entry. Also called for ID numbers that
// the user hasn't entered, such as that of an expected guest.
void RoomGuests::fetchProfileAndApplyPreferences(int guestIndex)
{
    const auto idNo = at(guestIndex).masterGuest.idNo;
    const bool isExpected = StayDesk::isNewOrReserved(at(guestIndex));
    const bool isInHouse = at(guestIndex).masterBase.sta == StaySta::IN_HOUSE;
    if (idNo.isEmpty() || !(isExpected || isInHouse))
        return;
    if (profilesByIdNo.contains(idNo)) // delayed, because the form doesn't show the guest yet
        return QTimer::singleShot(0, this, [=, this] { applyPreferences(idNo); });
    const QVariant notFetchedYet;
    profilesByIdNo.insert(idNo, notFetchedYet);
    const auto handleProfile = [=, this](const QVariant &profile) {
        profilesByIdNo.insert(idNo, profile);
        applyPreferences(idNo);
    };
    const IgnoreFailuresScope backgroundCallScope;
    const bool warnsIfBlacklisted = isExpected;
    identityCheck->fetchProfile(idNo, {this, handleProfile}, warnsIfBlacklisted);
}

void RoomGuests::applyPreferences(const QString &idNo)
{
    FMasterDto profileGuest; // passed twice, because the user hasn't edited it since the query
    GuestMatching::applyFoundGuestData(profileGuest, profileGuest, GuestDataSource::Profile,
                                       profilesByIdNo.value(idNo));
    if (profileGuest.masterGuest.interest.isEmpty() && profileGuest.masterBase.amenities.isEmpty())
        return;
    options.writeInputToGuestsCallback();
    const int guestIndex = indexOfIdNo(idNo);
    if (guestIndex < 0)
        return;
    const auto key = guestKey(at(guestIndex));
    const auto loadedGuest = guestAsLoaded(guestIndex);
    for (const QByteArray field : {"interest", "masterBase.amenities"}) {
        const auto fillFieldIfEmpty = [&](FMasterDto &guest) {
            if (GuestMatching::guestFieldValue(guest, field).toString().isEmpty())
                GuestMatching::setGuestFieldValue(guest, field, GuestMatching::guestFieldValue(profileGuest, field));
        };
        if (GuestMatching::guestFieldValue(loadedGuest, field).toString().isEmpty())
            guestStates[key].fieldsFilledFromProfile << field;
        applyServerChangeToGuest(key, fillFieldIfEmpty);
    }
    Q_EMIT guestChanged(guestIndex);
}

void RoomGuests::applyServerChangeToGuest(const QString &key, const std::function<void(FMasterDto &)> &change)
{
    stay.applyServerChange([&](FMasterDto &stay) {
        if (guestKey(stay) == key)
            change(stay);
        for (auto &sharer : stay.masterLiveList)
            if (guestKey(sharer) == key)
                change(sharer);
    });
}

// The server's stay doesn't contain the preferences from the profile. So an edited one would be a conflict in the
// merge.
void RoomGuests::removeEditedPreferencesFromLoadedStay()
{
    for (int i = 0; i < count(); ++i)
        for (const auto &field : QByteArrayList(stateOf(at(i)).fieldsFilledFromProfile)) {
            const auto currentValue = GuestMatching::guestFieldValue(at(i), field);
            const bool isEdited = currentValue != GuestMatching::guestFieldValue(guestAsLoaded(i), field);
            if (!isEdited)
                continue;
            const auto clearField = [&](FMasterDto &guest) { GuestMatching::setGuestFieldValue(guest, field, ""); };
            applyServerChangeToGuest(guestKey(at(i)), clearField); // also clears it in the edited stay
            GuestMatching::setGuestFieldValue(at(i), field, currentValue);
        }
}
