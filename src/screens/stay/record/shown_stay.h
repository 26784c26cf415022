#pragma once

#include "base/callback.h"
#include "hotel/stay/stay.h"
#include "remote/fault.h"

#include <QObject>

class OCContainer;
struct VipGuestInfoDto;

// The stay or reservation that a screen shows. The server calls such a record FMasterDto. All steps of the form edit
// it, and all summaries read it. The steps communicate through its signals.
class ShownStay : public QObject
{
    Q_OBJECT

public:
    // TakeDeposit: the guest pays in advance. HoldOnCard: an amount is only reserved on the guest's card.
    enum DepositKind { TakeDeposit, HoldOnCard };

    bool isReadOnlyOverview = false; // read-only: a click on a summary doesn't open a step

    FMasterDto &operator*() { return *editedStay; }
    FMasterDto *operator->() { return editedStay.get(); }
    const FMasterDto &operator*() const { return *editedStay; }
    const FMasterDto *operator->() const { return editedStay.get(); }
    // Returns the same record as `*`, for code that keeps it.
    std::shared_ptr<const FMasterDto> editedRecord() const { return editedStay; }
    // Returns the record as received, to detect the user's changes.
    const FMasterDto &loadedRecord() const { return loadedStay; }

    // Shows another stay, or another version of the same one. If `record` has unsaved edits, `baseVersion` is the
    // server's version that the user has edited.
    void replaceRecord(const FMasterDto &record, const std::optional<FMasterDto> &baseVersion = {});
    bool hasUnsavedEdits() const;
    // Returns a function that checks whether the screen is still open and still shows this stay. For late replies.
    std::function<bool()> makeStillShownCheck(const OCContainer *screen) const;
    // Updates the summaries. Call after a step has written into the record.
    void notifyRecordChanged() { Q_EMIT recordChanged(); }

    // Applies a change that the server has made. It doesn't count as an edit of the user, and the user's edits
    // are kept.
    void applyServerChange(const std::function<void(FMasterDto &stay)> &change);
    // Applies a server change to one guest. `guest` is the id of this guest's stay.
    void applyServerChange(Num guest, const std::function<void(FMasterDto &guest)> &change);

    // Merges the server's reply into the record, and keeps the user's unsaved edits. Call after an action that was
    // saved at once, such as a room change. After a failed save, pass its fault. If the user has cancelled the save to
    // keep a colleague's values, the save has marked its fault accordingly.
    void merge(const FMasterDto &current, const Fault &failedSave = {})
    {
        Q_EMIT mergeWithServerVersionRequested(current, failedSave);
    }
    // Like merge(), but fetches the stay first, for actions whose reply doesn't contain it. Doesn't call `then` if the
    // stay is gone, or if another one is shown by then.
    void fetchAndMerge(const Callback<FMasterDto> &then = {}, const Fault &failedSave = {});
    // Calls `proceed` with the server's current version of the stay, for example to print it. The screen is only
    // updated if a colleague has changed the stay.
    void fetchAndMergeIfChanged(const Callback<FMasterDto> &proceed);
    // Saves the user's edits first. Doesn't run `proceed` if that fails.
    void saveThenRun(const Callback<> &proceed)
    {
        if (hasUnsavedEdits() || (isScannedDocumentPending && isScannedDocumentPending()))
            Q_EMIT saveRequested(proceed);
        else
            proceed();
    }
    // Whether a scanned document may still add a guest, because it is being read or the user hasn't decided about
    // it yet. Set by the form that reads the documents; empty in other screens.
    std::function<bool()> isScannedDocumentPending;
    // Fetches the notes for the summaries: messages, wake-up calls, rentals and fixed charges.
    void fetchNotes();

Q_SIGNALS:
    void mergeWithServerVersionRequested(const FMasterDto &current, const Fault &failedSave); // the screen merges them
    void recordReplaced(); // another record is shown, or the same one as reloaded from the server
    void recordChanged();  // values of the shown record have changed
    // A payment or charge was posted.
    void folioChanged();
    // A deposit was taken, or an amount held on a card. Emitted before the server sends the new totals.
    void depositTaken(Money amount, bool isHeld);
    void balanceUpdated(Money balance); // unset if the balance is unknown
    // Shows a message beside the title.
    void statusMessageRequested(const QString &text);
    // The user wants to open the form for deposits.
    void depositRequested(ShownStay::DepositKind kind);

    void saveRequested(const Callback<> &then); // `then` has to run after the save
    void stepRequested(const QString &stepName);
    // The user has switched to another screen.
    void screenClosed();
    // The user wants to link rooms with this one, or to unlink them.
    void roomLinkingRequested();

    // The main guest's member card was found or removed, which may change the rate. `member` is the holder of the card,
    // and may be another person. The server also calls members VIP guests.
    void memberCardAssigned(const VipGuestInfoDto &member, bool isGuestCardHolder);
    void memberCardRemoved();

    void roomNumberEdited(); // by the user
    // The server has rejected the stay, possibly because the room was taken meanwhile.
    void saveRejectedByServer();
    // The departure has already passed, and the user wants to correct it.
    void departureCorrectionRequested();

private:
    void fetchCompanyName();

    std::shared_ptr<FMasterDto> editedStay = std::make_shared<FMasterDto>();
    FMasterDto loadedStay;
    StaleReplyFilter latestNotesRequest, latestCompanyNameRequest;
};
