#pragma once

#include "hotel/stay/stay.h"
#include "ui/forms/field_table.h"

class QPushButton;
class SuggestDataInput;
struct StayFieldLocks;

// The fields that every form of a guest has. The reason "stay" locks them, and "card" the card of an order.
struct GuestFields
{
    explicit GuestFields(QWidget *name);

    FormField name, idCode, idNo, nation, mobile, memberNo;
};

// What is typed of one guest.
class GuestForm : public QWidget
{
    Q_OBJECT

public:
    // The name is a field of its own kind: it finds people.
    explicit GuestForm(SuggestDataInput *name);

    // Shows the fields that are asked for less often in place of the others, and back.
    QPushButton *const moreBtn;
    void showMoreFields(bool more);

    // Fields are named as in MasterUtil::guestField().
    QWidget *control(QByteArrayView name) const;
    // Without the blanks around it.
    QString text(QByteArrayView name) const;

    // A field that has the value already keeps its cursor.
    void show(const FMasterDto &guest);
    // What the user didn't touch stays as it came.
    void writeTo(FMasterDto &guest);
    // The same guest again: what was refused as it was left is still to be mended.
    void showExternalChanges(const FMasterDto &guest);
    void lock(const StayFieldLocks &locks);
    void acceptValues();
    // For a screen that has less room.
    void setMeasures(const FormLayout::Measures &measures);

Q_SIGNALS:
    void edited();

private:
    FieldTable *tableWith(QByteArrayView name) const;

    QWidget *const mainInfo, *const otherInfo;
    FieldTable *mainFields, *otherFields;
};
