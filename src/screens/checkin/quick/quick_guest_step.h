#pragma once

#include "screens/checkin/steps/guest_step.h"

// The guest step for the check-in of several rooms. Usually, the first document that is scanned for a room identifies
// its main guest, and further ones add guests. In the mode SelectFromScannedGuests, the user selects the guests from a
// list of the scanned documents.
class MasterQuickClieckStepContainer2 : public MasterStepContainer2
{
    Q_OBJECT

public:
    explicit MasterQuickClieckStepContainer2(ShownStay &stay);
    // Selects the scan mode. The screen adds this bar to its layout.
    SingleChoiceButtonBar *const scanmodeBtnBar;
    // Names of people who have booked several rooms. The first document that is scanned for a room replaces such
    // a name.
    QStringList bookersWithSeveralRooms;
    bool canReplaceMainGuestWithoutAsking() const;
    void requireConfirmationToReplaceGuests() { guests->requireConfirmationToReplaceGuests(); }
    using SwitchToRoom = std::function<void()>;
    // Finds the room that a document belongs to. Returns a function that switches to this room when it is called, or
    // null if the room is already shown. `stayIdAtScan` is the id of the stay that was shown during the scan, or empty
    // if it is still shown.
    std::function<SwitchToRoom(const ScannedGuest &document, const QString &stayIdAtScan)>
        createSwitchToRoomOfScannedGuest;
    void assignDocument(const ScannedGuest &document);
    void runWhenScansDone(const Callback<> &proceed) { guests->runWhenScansDone(proceed); }
    // Whether a save is running. Documents that are scanned meanwhile belong to the next room.
    std::function<bool()> isSaving;

    void opened() override;

    void focusNameField();

Q_SIGNALS:
    // The user doesn't have to type the guest's name. It comes from a document, whose scan may still be running.
    void guestNameComesFromDocument();

private:
    enum ScanToGuestAssignmentMode { SelectFromScannedGuests, AssignAutomatically }; // in the order of the buttons

    void connectFocusChanges();
    bool letsUserSelectGuest() const;
    void offerScannedGuests(const QList<ScannedGuest> &documents) override;
    void searchGuestProfiles(const QString &input, const SuggestedRecordsCallback &answer) override;
    void removeShownGuest() override;

    // Names on the documents that were on the scanner when the step was opened, until the scanner was empty.
    std::optional<QStringList> earlierScannedNames;
};
