#pragma once

#include "screens/stay/guests/room_guests.h"
#include "ui/panels/oc_container.h"

class MasterLiveItem;
class QVBoxLayout;

// The guests of the shown stay's room on one page: a tile for each, the main guest first, with the buttons that bring
// more. Documents that are read go to the tile that the user is in, and of the main guest's card the screen hears over
// the bus, as CheckInScreen does. It opens and closes with its form:
//
//     setPageValues();   // after another record came
//     getPageValues();   // before a save, or before somebody else reads the record
//     validate();
//     confirm({...});    // as a step of a stay does
//     save->documents = guests->documents();   and   guests->saved(answer);
class GuestTiles : public OCContainer, public GuestEditor
{
    Q_OBJECT

public:
    explicit GuestTiles(ShownStay &stay);

    void opened() override;

    void setPageValues();
    void getPageValues();
    void setEditable(bool isOn);
    bool validate();
    void confirm(const Callback<> &allowed) override { guests->confirm(allowed); }

    // For Alt+A of the form, too.
    void addGuest();
    void focusFirst();
    // Of the main guest.
    QWidget *memberNo() const;
    const FMasterDto &shownGuest() override { return guests->at(selected); }

    QHash<QString, ScannedGuest> documents() const override;
    void handleSaved(const FMasterDto &answer) override { guests->handleSaved(answer); }

private:
    void select(int index);
    void newTile();

    ShownStay &stay;
    DocumentScanner *const warnBtn;
    QPushButton *const addPeople;
    QVBoxLayout *const liveMasterG;
    RoomGuests *const guests;
    QList<MasterLiveItem *> tiles; // hidden ones wait for the next guest
    int selected = 0;
    bool isEditable = true;
};
