#pragma once

#include "app/records/actions.h"
#include "screens/stay/record/shown_stay.h"
#include "ui/forms/field_table.h"
#include "ui/tiles/tile.h"

// A small form for some fields of a stay. It closes after saving.
class StayFormTile : public Tile
{
    Q_OBJECT

public:
    using InitialValuesGetter = std::function<QVariant(const FMasterDto &stay)>;
    using SaveFunction = std::function<void(const FormEdits &input, const CompletionHandler &done)>;

    StayFormTile(ShownStay &stay, const QList<FormField> &fields, InitialValuesGetter initialValues, SaveFunction save);
    void opened() override;

protected:
    void doOk() override;

private:
    void saveInput(const FormEdits &input);

    ShownStay &stay;
    FieldTable *const fields;
    const InitialValuesGetter getInitialValues;
    const SaveFunction save;
};

// Creates a form that saves its fields of the stay record at once. Other unsaved edits on the screen stay unsaved.
StayFormTile *createStayFieldsFormTile(ShownStay &stay, const QList<FormField> &fields);
// Creates a form for a note to colleagues about the stay.
StayFormTile *createRemarkForm(ShownStay &stay);
