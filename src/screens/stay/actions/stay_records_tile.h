#pragma once

#include "app/records/actions.h"
#include "screens/stay/record/shown_stay.h"
#include "ui/forms/record_store.h"
#include "ui/grids/grid.h"
#include "ui/tiles/tile_with_list.h"

// Describes a list of records that belong to a stay, such as its messages: columns, form fields and server calls.
struct StayRecords
{
    using Change = std::function<void(const FMasterDto &stay, const QVariant &row, const CompletionHandler &done)>;

    QList<GridColumn> columns;
    // The fields that identify a row for the user, for example in the question before it is deleted.
    QByteArray nameFields{};
    RowIdentity identity{};
    std::function<void(const FMasterDto &stay, const ListCallback &rows)> load;
    QList<FormField> fields{};
    // Returns a prefilled row for the form. If unset, rows can't be added.
    std::function<QVariant(const FMasterDto &stay)> newRow{};
    UntypedRecordStore stored{};
    Change remove{};
    bool isEditable = true; // whether existing rows can be changed
    // The text key of an additional button, which runs `extraAction` for the selected row.
    const char *extraActionText = nullptr;
    std::function<bool(const QVariant &row)> isExtraActionEnabled{}; // if unset, always enabled
    Change extraAction{};
    // The extra action changes nothing, so it is also available for archived stays.
    bool isExtraActionReadOnly = false;
    std::function<void()> onChanged{};
    // Stores the new number of rows in the stay's record. Unset if the record has no such number.
    std::function<void(FMasterDto &stay, int rows)> updateCount{};
    bool isPartOfStay = false; // the stay has to be reloaded after a change
};

// A list of records with a form beside it. When the tile opens, the form is ready for a new record.
class StayRecordsTile : public TileWithList
{
    Q_OBJECT

public:
    StayRecordsTile(ShownStay &stay, const StayRecords &list);
    void opened() override;

protected:
    void setMode(int mode) override;
    void refresh() override;
    void bindingVO() override;
    void reset() override;
    void doOk() override;
    void delButton_clickHandler() override;
    void otherButton_clickHandler() override;

private:
    void load(bool keepsInput);
    void updateExtraAction();
    CompletionHandler makeCompletionHandler(const char *successText = nullptr);
    void runOnSelectedRow(const StayRecords::Change &call);

    ShownStay &stay;
    const StayRecords list;
    FieldTable *fields;
    bool hasNewRow = false; // the form holds a new row, possibly with edits
    bool isSaved = false;   // the form is saved, and the list is being reloaded
    StaleReplyFilter latest;
};
// Returns a function that creates the tile, for Action::makeForm.
std::function<Tile *()> makeRecordsTile(ShownStay &stay, StayRecords (*records)());
