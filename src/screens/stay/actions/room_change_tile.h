#pragma once

#include "hotel/rate/pricing.h"
#include "screens/stay/record/shown_stay.h"
#include "ui/tiles/tile.h"

class FieldTable;
struct RoomTypeAndNumber;
class SuggestDataInput;
class SuggestedRecordsCallback;

// Moves the guests of a stay to another room. They pay that room's price or, if the move is a free upgrade, the old
// price.
class ChangeRoomTile : public Tile
{
    Q_OBJECT

public:
    explicit ChangeRoomTile(ShownStay &stay);
    void opened() override;

protected:
    void doOk() override;

private:
    void fetchVacantRooms(const SuggestedRecordsCallback &found) const;
    // Tells the user why the entered room isn't in the list of vacant rooms.
    void showRoomConflict(const QString &rmno);
    void confirmOverwritingColleaguesMove(const FMasterDto &current);
    void confirmAndMoveAllGuests();
    void askIfUpgradeIsFreeAndMoveGuests();
    // Writes the new room to `stayWithNewRoom`, and fetches its price. `keepsPrice`: the guests still pay for
    // `paidRmtype`.
    void setNewRoom(const RoomTypeAndNumber &newRoom, const QString &paidRmtype, bool keepsPrice);
    void saveWhenPriceIsKnown();
    void saveRoomChange();
    void closeAndShowMovedGuests(const FMasterDto &mainGuestStay);
    void reloadStayAndShowMessage(const QString &message, const Callback<> &proceed);

    ShownStay &stay;
    FMasterDto currentStay, stayWithNewRoom; // the stay as stored on the server, and a copy with the new room
    QStringList movingGuestNames;            // names of all guests in the room
    Pricing pricing;
    SuggestDataInput *newRoomInput;
    FieldTable *fields;
};
