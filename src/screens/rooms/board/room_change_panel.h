#pragma once

#include "hotel/room/room_changes.h"
#include "screens/rooms/board/room_selection_panel.h"

class ButtonBar;
class FieldTable;
class SuggestDataInput;

// What the board asks for while rooms are picked for a change: the rooms and, by the change, who cleaned them, until
// when they are out of use, and why.
class RoomChangePanel : public RoomSelectionPanel
{
    Q_OBJECT

public:
    // Answers the number of the room that is typed so, or nothing.
    using FindRoom = std::function<QString(const QString &typed)>;
    explicit RoomChangePanel(const FindRoom &findRoom);

    void startChange(const RoomChange &change);
    using RoomSelectionPanel::showRooms;
    void confirm() override;

Q_SIGNALS:
    // Room numbers typed into the field.
    void roomNumbersTyped(const QStringList &rooms);
    void confirmed(const QStringList &rooms, const RoomChangeDetails &details);

private:
    QStringList roomNumbers() const;

    const FindRoom findRoom;
    const RoomChange *change = nullptr;
    bool isEndDateEdited = false;
    SuggestDataInput *reason;
    ButtonBar *department;
    FieldTable *fields;
    QWidget *housekeeperRow, *periodRow, *reasonRow;
};
