#pragma once

#include "hotel/room/room_state_changes.h"
#include "screens/rooms/board/selected_rooms_panel.h"

class SingleChoiceButtonBar;
class FieldTable;
class SuggestDataInput;
class SuggestedRecordsCallback;

// The bar for changing the state of the selected rooms. It contains their numbers and, depending on the change, a field
// for the housekeeper or fields for the period and the reason.
class RoomStateChangePanel : public SelectedRoomsPanel
{
    Q_OBJECT

public:
    // Returns the number of the room that the user means by the entered text, or an empty text if no room matches.
    using FindRoomByTypedNumber = std::function<QString(const QString &typed)>;
    explicit RoomStateChangePanel(const FindRoomByTypedNumber &findRoom);

    // `newChange` is one of RoomChanges::allCommands(), which exist until the end of the program.
    void openForChange(const RoomStateCommand &newChange);
    // Called when the user presses Enter on the room board. Confirms the change, or moves to the reason if it is
    // missing.
    void continueAfterRoomSelection();
    using SelectedRoomsPanel::setRoomNumbersText;
    void applyActionToSelectedRooms() override;

Q_SIGNALS:
    void roomNumbersEdited(const QStringList &rooms);
    void confirmed(const QStringList &rooms, const RoomStateChangeDetails &details);

private:
    bool requiresInput(RoomStateCommand::RequiredInput input) const;
    bool requiresHousekeeper() const;
    bool requiresReason() const;
    void fetchReasons(const SuggestedRecordsCallback &answer) const;
    void fetchTemporaryStateReasons(const SuggestedRecordsCallback &answer) const;
    QVariantList listClosureReasons() const;
    QStringList enteredRoomNumbers() const;
    QString takeFirstRoomNumber(QStringList &words) const;

    const FindRoomByTypedNumber findRoomByTypedNumberCallback;
    const RoomStateCommand *currentChange = nullptr;
    bool isEndDateEdited = false;
    SuggestDataInput *reasonInput;
    SingleChoiceButtonBar *responsibleDepartmentButtons;
    FieldTable *fields;
    QWidget *housekeeperRow, *periodRow, *reasonRow;
};
