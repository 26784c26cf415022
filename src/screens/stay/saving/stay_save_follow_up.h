#pragma once

#include "device/scan.h"
#include "hotel/stay/stay_desk.h"

// Runs the tasks that follow after a stay was saved: police reports, photos, greetings, the request for a deposit, and
// a warning about nights without a price.
//     StaySaveFollowUp{.omitsNightPriceWarning = true}.run(before, now);
struct StaySaveFollowUp
{
    QHash<QString, ScannedGuest> scannedGuestsByIdNo{}; // the guests' documents by ID number
    bool omitsNightPriceWarning = false;
    bool isPartOfBatch = false;         // several stays were saved at once: omits greetings and door cards
    bool isGuestDataFromPolice = false; // omits the reports to the server's police queue
    // ID numbers of guests who were already reported for other rooms. A person who has booked several rooms is named in
    // all of them, but stays in only one. The actual guests of the other rooms are reported as soon as the user enters
    // their names.
    QSet<QString> idNosAlreadyReportedToPolice{};
    // Called with the id of a guest whom the follow-up has changed on the server. The form must apply the given
    // function to its copy of this guest. Otherwise, the next save of the form would undo the change.
    Callback<Num, std::function<void(FMasterDto &guest)>> applyGuestChangeToForm{};

    // Starts the follow-up. `before` and `after` are the server's versions of the stay before and after the save.
    void run(const FMasterDto &before, const FMasterDto &after) const;
    // Whether run() would report a guest to the server's police queue.
    static bool needsPoliceReport(const FMasterDto &before, const FMasterDto &after)
    {
        const QString anyRateCategory; // neither this nor the day matters for the reports
        const QDate anyDay;
        return !StayDesk::findFollowUpTasks(before, after, anyRateCategory, anyDay).serverPoliceReports.isEmpty();
    }

private:
    // Removes notices that no longer apply, and offers the registration form and the door card.
    void finishCheckIn(const FMasterDto &after) const;
    void sendReportToServerPoliceQueue(const StayDesk::FollowUpTasks::GuestReport &report) const;
    void reportGuestsToLocalPoliceSystem(const QList<FMasterDto> &guests) const;
    void saveDocumentImage(const FMasterDto &after) const;
    void showFollowUpNotices(const FMasterDto &before, const FMasterDto &after,
                             const StayDesk::FollowUpTasks &todo) const;
    static void offerDoorCard(const FMasterDto &after);
};
