#pragma once

#include "ui/fields/inputs.h"
#include "ui/forms/field_table.h"
#include "ui/forms/layout.h"
#include "ui/panels/oc_container.h"
#include "ui/theme/theme.h"

#include <QLabel>

// Base class for the bars above the room board. Such a bar is displayed while the user selects rooms for an action. It
// contains the numbers of the selected rooms and the action's other fields.
class SelectedRoomsPanel : public OCGroup // a group of fields
{
    Q_OBJECT

public:
    SelectedRoomsPanel()
    {
        setStyleClass(this, "band");
        setStyleClass(captionLabel, "title");
        setPlaceholder(roomNumbersInput, "board_press_rooms");
        setDefaultButton(ok);
    }
    // Called when the user has pressed OK. Validates the fields, and then runs the action.
    virtual void applyActionToSelectedRooms() = 0;
    // Called when the user presses Enter on the room board.
    void pressOkButton() { ok->click(); }
    // Called when the user presses Tab on the room board. Moves the focus to the field after the room numbers.
    void focusFieldAfterRoomNumbers()
    {
        auto *nextField = findNextInputField(this, roomNumbersInput);
        if (nextField == roomNumbersInput) // there are only buttons
            nextField = findNextFocusableWidget(this, roomNumbersInput);
        nextField->setFocus(Qt::TabFocusReason);
    }

Q_SIGNALS:
    void cancelled(); // the room board then hides this bar

protected:
    void setRoomNumbersText(const QStringList &numbers)
    {
        roomNumbersInput->setText(numbers.join(u','));
        clearFieldError(roomNumbersInput);
    }

    QLabel *const captionLabel = new QLabel;
    QLineEdit *const roomNumbersInput = new QLineEdit;
    // First waits for the replies to requests that the last edits have triggered.
    QPushButton *const ok = createPushButton("okLabel", this, [this] {
        FieldTable::finishEdits(this, {contextWhileOpen(), [this] { applyActionToSelectedRooms(); }});
    });
    QPushButton *const cancel = createPushButton("cancelLabel", this, [this] { Q_EMIT cancelled(); });
};
