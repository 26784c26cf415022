#pragma once

#include "screens/stay/guests/room_guests.h"
#include "ui/panels/oc_container.h"

class MasterLiveItem;
class QVBoxLayout;

// The guests of a room, one below the other, with a button to add more. A scanned document identifies the selected
// guest. The page that contains this editor has to call:
//
//     guests->showGuests();         // after another record was loaded
//     guests->writeEditsToGuests(); // before the record is saved or read elsewhere
//     save->followUp.scannedGuestsByIdNo = guests->scannedGuestsByIdNo();
//     guests->handleSaved(answer);
class RoomGuestsEditor : public OCContainer, public GuestEditorInterface
{
    Q_OBJECT

public:
    explicit RoomGuestsEditor(ShownStay &stay);

    void opened() override;

    void showGuests(); // also selects the main guest
    void writeEditsToGuests();
    void setEditable(bool isOn);
    bool validate();
    void runSaveChecks(const Callback<> &allowed) override { guests->runSaveChecks(allowed); }

    void addGuest();
    void focusMainGuestName();
    // Returns the main guest's field.
    QWidget *memberCardField() const;
    const FMasterDto &selectedGuest() override { return guests->at(selectedGuestIndex); }

    QHash<QString, ScannedGuest> scannedGuestsByIdNo() const override;
    void handleSaved(const FMasterDto &answer) override { guests->handleSaved(answer); }
    void assignScannedDocuments() override { guests->assignScannedDocuments(); }

private:
    void select(int index);
    void addGuestTile();

    ShownStay &stay;
    DocumentScanner *const warnBtn;     // the button that starts a scan
    QPushButton *const addPeople;       // adds a co-guest
    QVBoxLayout *const liveMasterG;     // contains the rows of the guests
    RoomGuests *const guests;           // the guests' data, without widgets
    QList<MasterLiveItem *> guestTiles; // a row for each guest; hidden ones are reused for new guests
    int selectedGuestIndex = 0;
    bool isEditable = true;
};
