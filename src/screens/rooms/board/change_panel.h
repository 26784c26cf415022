#pragma once

#include "hotel/room/room_changes.h"
#include "screens/rooms/board/pick_panel.h"

class ButtonBar;
class FieldTable;
class SuggestDataInput;

// What the board asks for while rooms are picked for a change: the rooms and, by the change, who cleaned them, until
// when they are out of use, and why.
class ChangePanel : public PickPanel
{
    Q_OBJECT

public:
    // Answers the number of the room that is typed so, or nothing.
    using FindRoom = std::function<QString(const QString &typed)>;
    explicit ChangePanel(const FindRoom &findRoom);

    void begin(const RoomChange &change);
    using PickPanel::showRooms;
    void confirm() override;

Q_SIGNALS:
    // Room numbers typed into the field.
    void roomsTyped(const QStringList &rooms);
    void confirmed(const QStringList &rooms, const RoomChangeDetails &details);

private:
    QStringList numbers() const;

    const FindRoom findRoom;
    const RoomChange *change = nullptr;
    bool isEndChosen = false;
    SuggestDataInput *reason;
    ButtonBar *department;
    FieldTable *fields;
    QWidget *cleaner, *period, *why;
};
