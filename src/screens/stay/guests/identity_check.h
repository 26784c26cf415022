#pragma once

#include "base/callback.h"
#include "hotel/guest/guest_matching.h"
#include "hotel/stay/stay_query.h"

#include <QSet>

class ShownStay;

// What the hotel knows of a guest's identity document: whether its number can be, whom it belongs to, and who else
// came with it.
class IdentityCheck : public QObject
{
    Q_OBJECT

public:
    // Reserved guests count as in the house where they come in with the next save. Where only national numbers are kept
    // from being there twice, that of another document may be.
    IdentityCheck(ShownStay &stay, bool comeIn, bool onlyNational = false);

    // Where the hotel doesn't say which document is the national one, it is that of number 01.
    static bool hasNationalIdType(const MasterGuest &guest);
    // Only a national number of somebody in the house is looked at, and only where the hotel wants it.
    void validateIdNo(const FMasterDto &guest);
    // A document that was read tells more than the hotel's records.
    void fetchGuestInfo(const FMasterDto &guest, bool hasDocument);
    void fetchOtherStays(const FMasterDto &guest, bool onlyInHouse = false);
    // Before a save: a colleague may have checked the guest in since the number was typed.
    void recheckOtherStays(const FMasterDto &guest);
    // What the hotel knows of the number's holder, whom it may not want: the desk hears of that while they come.
    void fetchProfile(const QString &idNo, const Callback<QVariant> &found, bool isComing = true);
    // For a save: goes on once it is known whether the numbers can be, or after some seconds.
    void runWhenChecked(const Callback<> &goOn);
    // Held by each question that a save waits for.
    std::shared_ptr<void> holdSave();

    // Another guest in the house has the number, which may be so or not.
    bool isInOtherRoom(const FMasterDto &guest) const;
    bool isIdNoRejected(const FMasterDto &guest) const;
    // The text for it. Who shares the room may have been saved with the guest's number.
    const char *rejectionText(const FMasterDto &guest, const char *usual = "no_one_ucard_to_more_house") const;
    // The authorities know no such number.
    bool isIdNoInvalid(const FMasterDto &guest) const;
    void discardResults(const QString &idNo);

Q_SIGNALS:
    // The number can't be, or can't be theirs too.
    void idNoRejected(const FMasterDto &asked, const QString &why);
    // Who had it, too, has another one.
    void idNoReleased(const QString &idNo);
    void memberFound(const FMasterDto &asked, const VipGuestInfoDto &member);
    void severalMembersFound(const FMasterDto &asked);
    void guestFound(const FMasterDto &asked, GuestSource source, const QVariant &known);

private:
    void fetchMembers(const FMasterDto &guest);
    void fetchKnownGuest(const FMasterDto &guest, bool hasDocument);
    bool isInHouse() const;
    bool rejectsDuplicateIds() const;
    // Whether the guest had this number before.
    bool isIdNoUnchanged(const FMasterDto &guest) const;
    void resumeSave();

    ShownStay &stay;
    const bool checksInOnSave, checksOnlyNationalIds;
    std::weak_ptr<void> saveHold;
    Callback<> pendingSave;
    StaleReplyFilter latestSaveTimeout;
    QSet<QString> duplicateIdNos, invalidIdNos;
};
