#pragma once

#include "hotel/stay/stay.h"
#include "ui/forms/field_table.h"

class QPushButton;
class SuggestDataInput;
struct StayFieldLocks;

// The fields that every form for a guest contains. A form can make them read-only with the lock "stay". The card
// number also has the lock "card", because a booking centre may have set it.
struct CommonGuestFormFields
{
    explicit CommonGuestFormFields(QWidget *name);

    FormField name, idCode, idNo, nation, mobile, memberNo;
};

class GuestForm : public QWidget
{
    Q_OBJECT

public:
    // The caller creates the field `name`, because it also searches for guests.
    explicit GuestForm(SuggestDataInput *name);

    // Switches between the main fields and the less common ones.
    QPushButton *const moreBtn;
    // Shows either the less common fields or the main ones.
    void setOtherFieldsShown(bool showsOtherFields);

    // `name` is a field name as in GuestMatching::guestFieldValue(), for example "idNo".
    QWidget *inputOfField(QByteArrayView name) const;
    // Returns the text without surrounding spaces.
    QString fieldText(QByteArrayView name) const;

    // Fills the fields. A field that already shows its value isn't touched, so the cursor stays where it is.
    void showGuest(const FMasterDto &guest);
    // Writes only the fields that the user has changed.
    void writeEditsTo(FMasterDto &guest);
    // Updates the fields after the shown guest was changed elsewhere in the program. Invalid text stays until the
    // user corrects it.
    void showChangesMadeOutsideForm(const FMasterDto &guest);
    // The birthday and the less common fields can always be edited, even if the guest has left.
    void updateFieldLocks(const StayFieldLocks &locks);
    void clearErrorsFromSaving();
    // Sets the spacing of the fields, for example to fit a small screen.
    void setFieldSpacing(const FormLayout::Measures &measures);

Q_SIGNALS:
    void edited();

private:
    FieldTable *fieldTableContaining(QByteArrayView name) const;

    QWidget *const mainFieldsPanel, *const otherFieldsPanel; // only one of them is visible
    FieldTable *mainFields, *otherFields;
};
