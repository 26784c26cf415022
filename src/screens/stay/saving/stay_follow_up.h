#pragma once

#include "device/scan.h"
#include "hotel/stay/stay_desk.h"

// Does what has to follow after a stay was saved: police reports, photos, greetings, the deposit, and a warning about
// nights without a price.
//     StayFollowUp{.isUserBusy = true}.run(before, now);
struct StayFollowUp
{
    QHash<QString, ScannedGuest> documents{}; // the guests' documents by ID number
    bool isUserBusy = false;                  // leaves out notices that can wait
    bool isBatch = false;                     // several stays at once: no greetings, no questions about door cards
    bool isKnownToPolice = false;             // the guests' data came from the police, so it isn't reported
    // ID numbers of guests who were already reported for other rooms. A person who has booked several rooms is
    // named in all of them, but stays in only one. The actual guest of this room is reported once the name is
    // entered.
    QSet<QString> idNosInOtherRooms{};
    // Called when the server has changed a guest's record during the follow-up. The form must apply the same
    // change to its copy, because its next save would undo it otherwise.
    Callback<Num, std::function<void(FMasterDto &guest)>> onServerChange{};

    // Starts the follow-up. `before` and `after` are the server's versions of the stay before and after the save.
    void run(const FMasterDto &before, const FMasterDto &after) const;

private:
    void reportToPolice(const StayDesk::FollowUps::Report &report) const;
    void saveDocumentImage(const FMasterDto &after) const;
    void notifyReception(const FMasterDto &before, const FMasterDto &after, const StayDesk::FollowUps &todo) const;
    static void offerDoorCard(const FMasterDto &after);
};
