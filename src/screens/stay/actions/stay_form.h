#pragma once

#include "app/records/actions.h"
#include "screens/stay/record/shown_stay.h"
#include "ui/forms/field_table.h"
#include "ui/tiles/tile.h"

// A tile that changes a stay by a few fields, and closes when the hotel has taken it.
class StayForm : public Tile
{
    Q_OBJECT

public:
    // What the fields show, and what is done with it once they are filled.
    using InitialValues = std::function<QVariant(const FMasterDto &stay)>;
    using Save = std::function<void(const FormEdits &typed, const CompletionHandler &done)>;

    StayForm(ShownStay &stay, const QList<FormField> &fields, InitialValues fresh, Save save);
    void opened() override;

protected:
    void doOk() override;

private:
    ShownStay &stay;
    FieldTable *const fields;
    const InitialValues initialValues;
    const Save save;
};

// Fields of the stay's own record, which are saved at once whatever else is typed on the screen.
StayForm *stayForm(ShownStay &stay, const QList<FormField> &fields);
// What colleagues are to know of the stay.
StayForm *remarkForm(ShownStay &stay);
