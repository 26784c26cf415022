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
    bool isPartOfBatch = false; // several stays were saved at once: omits greetings and door cards
    // The user has selected the guests in the list of the police. Omits the reports to the server's police queue. The
    // reports to the local police system are omitted anyway, because the stay is marked as reported.
    bool isGuestDataFromPolice = false;
    // ID numbers that aren't reported again. If one person has booked several rooms, all of them have this person's
    // name, but only the first room is reported. The actual guests of the other rooms are reported as soon as the user
    // enters their names.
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
    void saveDocumentImageOfMainGuest(const FMasterDto &after) const;
    void showFollowUpNotices(const FMasterDto &before, const FMasterDto &after,
                             const StayDesk::FollowUpTasks &todo) const;
    static void offerDoorCard(const FMasterDto &after);
};
