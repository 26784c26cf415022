#pragma once

#include "base/callback.h"
#include "hotel/guest/guest_matching.h"
#include "hotel/stay/stay_query.h"

#include <QSet>

class ShownStay;

// Checks a guest's ID number with the server: whether it is valid, whom it belongs to, and whether that person has
// another stay.
class IdentityCheck : public QObject
{
    Q_OBJECT

public:
    // With `checksInOnSave`, the next save checks in the guests that have a reservation. Their ID numbers then have to
    // meet the same rules as those of guests in the house. If `allowsDuplicateNonNationalIds`, only national ID numbers
    // must be unique.
    IdentityCheck(ShownStay &stay, bool checksInOnSave, bool allowsDuplicateNonNationalIds = false);

    // Whether the guest's document is a national ID card. This type has the code "01", unless the hotel has set another
    // one. MasterUtil::hasNationalId() is similar, but always false if the hotel has set none.
    static bool hasNationalIdType(const MasterGuest &guest);
    // Asks the server whether a national ID number is valid. Does nothing for guests who aren't in the house, or
    // if the hotel has disabled the check.
    void validateNationalIdOnServer(const FMasterDto &guest);
    // What is known about the holder of an ID number. A scanned document also contains the name and the birthday.
    enum class KnownHolderData { OnlyIdNo, WholeDocument };
    // Looks up the memberships, the profile and other stays for the guest's ID number. If only the number is known and
    // there is no profile, also fetches the data that the number contains, such as the birthday.
    void lookUpGuestByIdNo(const FMasterDto &guest, KnownHolderData knownData);
    // Shows a notice if other stays have the guest's ID number. With `onlyInHouse`, ignores reservations.
    void checkDuplicateIdNo(const FMasterDto &guest, bool onlyInHouse = false);
    // Looks for other stays again, because a colleague may have checked in a guest with the same number meanwhile. Call
    // before a save.
    void recheckDuplicateIdNo(const FMasterDto &guest);
    // Fetches the profile of the guest with this ID number. If `warnsIfBlacklisted` is set, a notice tells the user
    // when the guest is on the blacklist. This isn't needed for guests who are already in the house.
    void fetchProfile(const QString &idNo, const Callback<QVariant> &proceed, bool warnsIfBlacklisted = true);
    // Runs `proceed` once all checks are done, or after ten seconds. Call before a save.
    void runWhenChecked(const Callback<> &proceed);
    // Returns a token that delays a save: runWhenChecked() waits until all copies of it are destroyed.
    std::shared_ptr<void> createSaveDelayToken();

    // Whether a guest in another room has the same ID number. violatesUniqueIdNoRule() tells whether that is an error.
    bool isIdNoInOtherRoom(const FMasterDto &guest) const;
    bool violatesUniqueIdNoRule(const FMasterDto &guest) const;
    // Returns the text key of the error for a rejected ID number: `defaultText`, or a special text if another guest
    // of this room has the same number.
    const char *idNoRejectionTextKey(const FMasterDto &guest,
                                     const char *defaultText = "no_one_ucard_to_more_house") const;
    // Whether validateNationalIdOnServer() has found that the guest's ID number doesn't exist.
    bool isIdNoInvalid(const FMasterDto &guest) const;
    // Forgets that guests in other rooms have this ID number, and removes the notice about them.
    void forgetDuplicateIdNo(const QString &idNo);

Q_SIGNALS:
    // The number is invalid, or belongs to a guest in another room.
    void idNoRejected(const FMasterDto &guest, const QString &reason);
    // Two guests had this ID number, but one of them has another number now. The error at the other guest's number no
    // longer applies.
    void idNoBecameUnique(const QString &idNo);
    void memberFound(const FMasterDto &guest, const VipGuestInfoDto &member);
    void severalMembersFound(const FMasterDto &guest);
    void guestDataFetched(const FMasterDto &guest, GuestDataSource source, const QVariant &data);

private:
    void fetchMembersByIdNo(const FMasterDto &guest);
    void fetchGuestByIdNo(const FMasterDto &guest, KnownHolderData knownData);
    void showBlacklistNotice(const QString &idNo, const QVariant &profile);
    void handleStaysWithSameIdNo(const FMasterDto &guest, QVariantList stays, bool onlyInHouse);
    // Whether the guests are in the house, or will be after the next save.
    bool willGuestsBeInHouseAfterSave() const;
    bool areDuplicateIdNosRejected() const;
    // Whether the guest was loaded with this number.
    bool isIdNoAsLoaded(const FMasterDto &guest) const;
    void resumeSaveIfChecksDone();
    void resumeSave();

    ShownStay &stay;
    const bool checksInOnSave, allowsDuplicateNonNationalIds;
    std::weak_ptr<void> saveDelayToken;
    Callback<> pendingSaveCallback;
    StaleReplyFilter onlyForLatestSave; // ignores the timeouts of earlier saves
    QSet<QString> idNosUsedInOtherRooms, invalidIdNos;
};
