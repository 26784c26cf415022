#pragma once

#include "hotel/room/room_changes.h"
#include "ui/panels/opened.h"

class ButtonBar;
class FieldTable;
class QLabel;
class QLineEdit;
class SuggestDataInput;

// What the board asks for while rooms are picked for a change: the rooms and, by the change, who cleaned them, until
// when they are out of use, and why.
class ChangePanel : public OCGroup
{
    Q_OBJECT

public:
    ChangePanel();

    void begin(const RoomChange &change);
    void showRooms(const QStringList &rooms);
    void confirm();

Q_SIGNALS:
    void confirmed(const QStringList &rooms, const RoomChangeDetails &details);
    void cancelled();

private:
    const RoomChange *change = nullptr;
    QLabel *caption;
    QLineEdit *rooms;
    SuggestDataInput *reason;
    ButtonBar *department;
    FieldTable *fields;
    QWidget *cleaner, *period, *why;
};
