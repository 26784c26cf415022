#pragma once

#include "device/scan.h"
#include "hotel/stay/stay_desk.h"

// What follows a save of a stay, whoever has heard of it: police, photos, greetings, deposit, nights without a price.
//     StayFollowUp{.goesOn = true}.begin(before, now);
struct StayFollowUp
{
    QHash<QString, ScannedGuest> documents{}; // of the guests, by number
    bool isUserBusy = false;                  // the user is typing on: nothing is asked or told that can wait
    bool isBatch = false;                     // nobody is greeted, nor asked about each door card
    bool isKnownToPolice = false;             // the police told of the guests, and hear nothing new
    // Whose documents are those of guests in other rooms. They have booked several; who lives in this one is reported
    // once they are named.
    QSet<QString> idNosInOtherRooms{};
    // The hotel knows more of a guest since, and the next save would take that away again.
    Callback<Num, std::function<void(FMasterDto &guest)>> onServerChange{};

    // As the hotel had the stay before the save, and as it has it now.
    void run(const FMasterDto &before, const FMasterDto &now) const;

private:
    void reportToPolice(const StayDesk::FollowUps::Report &report) const;
    void saveDocumentImage(const FMasterDto &now) const;
    void notifyReception(const FMasterDto &before, const FMasterDto &now, const StayDesk::FollowUps &todo) const;
    static void offerDoorCard(const FMasterDto &now);
};
