#pragma once

#include "hotel/room/room_state_changes.h"
#include "screens/rooms/board/selected_rooms_panel.h"

class ButtonBar;
class FieldTable;
class SuggestDataInput;

// The bar for changing the state of the selected rooms. It contains their numbers and, depending on the change, a field
// for the housekeeper or fields for the period and the reason.
class RoomStateChangePanel : public SelectedRoomsPanel
{
    Q_OBJECT

public:
    // Returns the number of the room that the user means by the entered text, or an empty text if no room matches.
    using MatchTypedRoomNumber = std::function<QString(const QString &typed)>;
    explicit RoomStateChangePanel(const MatchTypedRoomNumber &findRoom);

    void openForChange(const RoomStateCommand &newChange);
    using SelectedRoomsPanel::setRoomNumbersText;
    void submitSelection() override;

Q_SIGNALS:
    void roomNumbersEdited(const QStringList &rooms);
    void confirmed(const QStringList &rooms, const RoomStateChangeDetails &details);

private:
    QStringList enteredRoomNumbers() const;

    const MatchTypedRoomNumber matchTypedRoomNumberCallback;
    const RoomStateCommand *currentChange = nullptr;
    bool isEndDateEdited = false;
    SuggestDataInput *reasonInput;
    ButtonBar *responsibleDepartmentButtons;
    FieldTable *fields;
    QWidget *housekeeperRow, *periodRow, *reasonRow;
};
