#pragma once

#include "hotel/room/room_changes.h"
#include "screens/rooms/board/room_selection_panel.h"

class ButtonBar;
class FieldTable;
class SuggestDataInput;

// The bar for changing the state of the selected rooms. It contains their numbers and, depending on the change, a field
// for the housekeeper or fields for the period and the reason.
class RoomChangePanel : public RoomSelectionPanel
{
    Q_OBJECT

public:
    // Returns the number of the room that the user means by the entered text, or an empty text if no room matches.
    using FindRoom = std::function<QString(const QString &typed)>;
    explicit RoomChangePanel(const FindRoom &findRoom);

    void openForChange(const RoomChange &newChange);
    using RoomSelectionPanel::showRooms;
    void confirmSelection() override;

Q_SIGNALS:
    void roomNumbersEdited(const QStringList &rooms);
    void confirmed(const QStringList &rooms, const RoomChangeDetails &details);

private:
    QStringList enteredRoomNumbers() const;

    const FindRoom findRoom;
    const RoomChange *currentChange = nullptr;
    bool isEndDateEdited = false;
    SuggestDataInput *reasonInput;
    ButtonBar *responsibleDepartment;
    FieldTable *fields;
    QWidget *housekeeperRow, *periodRow, *reasonRow;
};
