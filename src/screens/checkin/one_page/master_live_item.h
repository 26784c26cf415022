#pragma once

#include "hotel/stay/stay.h"

#include <QFrame>

class ElidedLabel;
class FieldTable;
class QPushButton;
class RoomGuests;
struct CommonGuestFormFields;

// One guest of a room in a single row. RoomGuests holds the data and handles edits. The name comes from the server,
// which calls the list of co-guests `masterLiveList`.
class MasterLiveItem : public QFrame
{
    Q_OBJECT

public:
    MasterLiveItem(RoomGuests *guests, int index);
    static QWidget *createGuestColumnCaptions();

    const int index; // 0 is the main guest

    void showGuest(const FMasterDto &guest);
    void writeEditsToGuest(FMasterDto &guest);
    void setSelected(bool isOn);
    void setDeleteButtonVisible(bool isOn);
    // Makes the fields editable or read-only, except the mobile number, which stays editable.
    void setEditable(bool isOn);
    bool validateDto(); // shows the guest's first error; returns true if there is none
    void focusNameField();
    QWidget *memberCardField() const;

Q_SIGNALS:
    // The user has clicked or focused the row.
    void selected();
    // The user has clicked the button that removes the guest.
    void deleted();

protected:
    void mousePressEvent(QMouseEvent *event) override;

private:
    void connectFields(const CommonGuestFormFields &guestFields);

    RoomGuests *const guests; // all guests of the room
    FieldTable *fields;
    ElidedLabel *cardLevel;   // level of the member card
    ElidedLabel *timesIn;     // how often the guest has stayed here
    QPushButton *closeButton; // removes the guest from the room
};
