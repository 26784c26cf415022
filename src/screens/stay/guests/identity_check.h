#pragma once

#include "base/reply.h"
#include "hotel/guest/known_guest.h"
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
    static bool hasNationalKind(const MasterGuest &guest);
    // Only a national number of somebody in the house is looked at, and only where the hotel wants it.
    void askValidity(const FMasterDto &guest);
    // A document that was read tells more than the hotel's records.
    void ask(const FMasterDto &guest, bool hasDocument);
    void askOtherStays(const FMasterDto &guest, bool onlyInHouse = false);
    // Before a save: a colleague may have checked the guest in since the number was typed.
    void lookAgain(const FMasterDto &guest);
    // What the hotel knows of the number's holder, whom it may not want: the desk hears of that while they come.
    void findProfile(const QString &idNo, const Reply<QVariant> &found, bool isComing = true);
    // For a save: goes on once it is known whether the numbers can be, or after some seconds.
    void whenKnown(const Reply<> &goOn);
    // Held by each question that a save waits for.
    std::shared_ptr<void> asking();

    // Another guest in the house has the number, which may be so or not.
    bool livesElsewhere(const FMasterDto &guest) const;
    bool isRefused(const FMasterDto &guest) const;
    // The text for it. Who shares the room may have been saved with the guest's number.
    const char *whyRefused(const FMasterDto &guest, const char *usual = "no_one_ucard_to_more_house") const;
    // The authorities know no such number.
    bool isImpossible(const FMasterDto &guest) const;
    void forget(const QString &idNo);

Q_SIGNALS:
    // The number can't be, or can't be theirs too.
    void refused(const FMasterDto &asked, const QString &why);
    // Who had it, too, has another one.
    void freed(const QString &idNo);
    void memberFound(const FMasterDto &asked, const VipGuestInfoDto &member);
    void severalMembersFound(const FMasterDto &asked);
    void found(const FMasterDto &asked, GuestSource source, const QVariant &known);

private:
    void askMembers(const FMasterDto &guest);
    void askProfile(const FMasterDto &guest, bool hasDocument);
    bool isInHouse() const;
    bool isOnce() const;
    // Whether the guest had this number before.
    bool isKnown(const FMasterDto &guest) const;
    void goOn();

    ShownStay &stay;
    const bool comeIn, onlyNational;
    std::weak_ptr<void> asked;
    Reply<> save;
    Latest latestSave;
    QSet<QString> taken, unknown;
};
