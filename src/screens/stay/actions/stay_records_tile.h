#pragma once

#include "app/records/actions.h"
#include "screens/stay/record/shown_stay.h"
#include "ui/forms/record_store.h"
#include "ui/grids/grid.h"
#include "ui/tiles/tile_with_list.h"

// The server's code for records that belong to a stay, and not to a company, for example.
inline constexpr auto ownerTypeStay = "MASTER";

// Describes a list of records that belong to a stay, such as its messages: columns, form fields and server calls.
struct StayRecordListDefinition
{
    using RowAction = std::function<void(const FMasterDto &stay, const QVariant &row, const CompletionHandler &done)>;

    QList<GridColumn> columns;
    // The fields that identify a row for the user, for example in the question before it is deleted.
    QByteArray rowNameFields{};
    RowIdentityFunction identity{}; // by default, the field "id"
    std::function<void(const FMasterDto &stay, const ListCallback &rows)> fetchRows;
    QList<FormField> fields{};
    // Returns a prefilled row for the form. If unset, rows can't be added.
    std::function<QVariant(const FMasterDto &stay)> createPrefilledRow{};
    UntypedRecordStore recordStore{};
    RowAction removeRow{};
    bool areRowsEditable = true; // whether existing rows can be changed
    // The text key of an additional button, which runs `runExtraAction` for the selected row.
    const char *extraActionTextKey = nullptr;
    std::function<bool(const QVariant &row)> isExtraActionEnabled{}; // if unset, always enabled
    RowAction runExtraAction{};
    // Whether the extra action is also available for archived stays. Only set this if the action changes nothing.
    bool isExtraActionEnabledInHistory = false;
    std::function<void()> onChanged{}; // called after a change
    // Stores the new number of rows in the stay's record. Unset if the record has no such number.
    std::function<void(FMasterDto &stay, int rows)> writeRowCountToStay{};
    bool reloadsStayAfterChange = false; // the stay has to be reloaded after a change
};

// A list of records with a form beside it. When the tile opens, the form is ready for a new record.
class StayRecordListTile : public TileWithList
{
    Q_OBJECT

public:
    StayRecordListTile(ShownStay &stay, const StayRecordListDefinition &list);
    void opened() override;

protected:
    void setMode(int mode) override;
    void refresh() override;
    void bindingVO() override; // shows the selected row in the form
    void reset() override;     // prepares the form for a new row
    void doOk() override;
    void delButton_clickHandler() override;
    void otherButton_clickHandler() override;

private:
    // What happens to the form when the list is reloaded. Reset: prepares it for a new record.
    enum class FormInput { Keep, Reset };
    void reloadRows(FormInput input);
    void updateExtraActionButton();
    // Creates the handler for the end of a request that changes a row. It reloads the list, also after a failure.
    CompletionHandler createRefreshingCompletionHandler(const char *successTextKey = nullptr);
    void showChangedRows(const Callback<> &continueSave);
    void runActionOnSelectedRow(const StayRecordListDefinition::RowAction &call);

    ShownStay &stay;
    const StayRecordListDefinition listDefinition;
    FieldTable *fields;
    bool isFormForNewRow = false; // the form holds a new row, possibly with edits
    bool isSaved = false;         // the form is saved, and the list is being reloaded
    StaleReplyFilter latestRowsRequest;
};

// Returns a function that creates the tile, for Action::makeFormTile.
std::function<Tile *()> createRecordsTileFactory(ShownStay &stay, StayRecordListDefinition (*createDefinition)());
