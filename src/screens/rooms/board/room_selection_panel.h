#pragma once

#include "ui/fields/inputs.h"
#include "ui/forms/field_table.h"
#include "ui/panels/oc_container.h"
#include "ui/theme/theme.h"

#include <QLabel>

// A band above the board while rooms are picked for something: what it is, the rooms, and whatever else is asked.
class RoomSelectionPanel : public OCGroup
{
    Q_OBJECT

public:
    RoomSelectionPanel()
    {
        setLook(this, "band");
        setLook(caption, "title");
        setPlaceholder(roomNumbersInput, "board_press_rooms");
        setDefaultButton(ok);
    }
    virtual void confirm() = 0;
    // As Enter does among the rooms.
    void submit() { ok->click(); }

Q_SIGNALS:
    void cancelled();

protected:
    void showRooms(const QStringList &numbers)
    {
        roomNumbersInput->setText(numbers.join(u','));
        clearFieldError(roomNumbersInput);
    }

    QLabel *const caption = new QLabel;
    QLineEdit *const roomNumbersInput = new QLineEdit;
    QPushButton *const ok = pushButton("okLabel", this, [this] {
        FieldTable::submit(this, {this, [this] { confirm(); }});
    });
    QPushButton *const cancel = pushButton("cancelLabel", this, [this] { Q_EMIT cancelled(); });
};
