#pragma once

#include "device/commands.h"
#include "screens/stay/saving/stay_save_follow_up.h"

#include <QObject>

class StoredFollowUp;

// Saves a stay, then runs the tasks that follow, such as police reports. The save doesn't depend on the form, which may
// show another stay before the reply arrives. The object deletes itself when done, at the latest on logout.
//     auto *save = new StaySave(*stay, stay.loadedRecord());
//     connect(save, &StaySave::saved, this, [this](const FMasterDto &answer) { showRecord(answer); });
//     save->start();
class StaySave : public QObject
{
    Q_OBJECT

public:
    // `loaded` is the version that the edits are based on. For a new stay, and for the check-in of reserved guests, it
    // is a new record.
    StaySave(const FMasterDto &stay, const FMasterDto &loaded);

    StaySaveFollowUp followUp; // the tasks that run after a successful save
    // Set this if the user also has edits that this save doesn't contain. After the save, they stay in the tray, the
    // list of unfinished records.
    bool keepsTrayItem = false;
    // Sends the edits. Can be replaced, for example if the guests are checked into a room that is already reserved.
    std::function<void(const Callback<FMasterDto> &saved, const Callback<Fault> &failed)> sendRequest;

    // Starts the save. If the room isn't clean, asks for confirmation first.
    void start();

Q_SIGNALS:
    // The room isn't clean, and the user has declined to use it, or the hotel forbids it. Nothing was saved.
    void dirtyRoomDeclined();
    // The save has failed, and the user is informed. If the error message offers to try again, saved() may still
    // follow.
    void failed(const Fault &fault);
    // The server has saved the stay. Requests that the handlers send run in the background: the user can continue at
    // once.
    void saved(const FMasterDto &answer);
    // Emitted after saved(). While the requests of these handlers are pending, the user's next keys wait.
    void finished(const FMasterDto &answer);

private:
    bool entersNewRoom() const;
    void finishWithoutSaving();
    // Searches the server for the result of an earlier attempt whose reply was lost. If that has checked the guests in,
    // saves the edits in the existing stay instead of checking the guests in again.
    void checkEarlierAttemptThenSave();
    void saveInExistingOrNewStay(const std::optional<FMasterDto> &serverStay, const FMasterDto &mergedStay);
    void storeFollowUpAndSendRequest();
    // Stores the reports to the police that follow the save, in case the reply is lost or the program ends.
    // Returns null if none are needed.
    std::shared_ptr<StoredFollowUp> storeFollowUpIfNeeded() const;
    void handleSaved(const FMasterDto &received, const std::shared_ptr<StoredFollowUp> &storedFollowUp);
    void handleSaveFault(const Fault &fault, const std::shared_ptr<StoredFollowUp> &storedFollowUp);
    void showFaultAndFinish(const Fault &fault);
    // Marks the guests who were reported to the police during the save, because the server's reply may not contain
    // these marks yet. Also saves the missing marks on the server.
    FMasterDto addAndSavePoliceReportMarks(FMasterDto answer) const;
    // The default of `sendRequest`.
    void sendEdits(const Callback<FMasterDto> &saved, const Callback<Fault> &failed);

    FMasterDto stay;                        // with the user's edits
    FMasterDto loaded;                      // the server's version without them
    bool hasRetried = false;                // after the server has refused the request because it already has it
    QList<PoliceReport> sentCheckInReports; // reports to the police that were sent since the save began
};
