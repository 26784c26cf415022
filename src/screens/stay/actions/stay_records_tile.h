#pragma once

#include "app/records/actions.h"
#include "screens/stay/record/shown_stay.h"
#include "ui/forms/record_store.h"
#include "ui/grids/grid.h"
#include "ui/tiles/tile_with_list.h"

// Something that a stay has several of, such as messages: the columns of their list, the fields of one, and what the
// hotel is asked.
struct StayRecords
{
    using Change = std::function<void(const FMasterDto &stay, const QVariant &row, const CompletionHandler &done)>;

    QList<GridColumn> columns;
    QByteArray nameFields{}; // the fields by which a question names a row
    RowIdentity identity{};
    std::function<void(const FMasterDto &stay, const ListCallback &rows)> load;
    QList<FormField> fields{};
    // A row to be filled in. Without it nothing is added.
    std::function<QVariant(const FMasterDto &stay)> newRow{};
    UntypedRecordStore stored{};
    Change remove{};
    bool isEditable = true; // rows that are there already, too
    // What else is done with a row.
    const char *extraActionText = nullptr;
    std::function<bool(const QVariant &row)> isExtraActionEnabled{}; // with any, without a rule
    Change extraAction{};
    bool isExtraActionReadOnly = false; // and changes nothing
    std::function<void()> onChanged{};
    std::function<void(FMasterDto &stay, int rows)>
        updateCount{};         // after a change, where the stay says how many there are
    bool isPartOfStay = false; // the stay itself changes with the list
};

// Opens with a new row to be typed in, beside the others.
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
    void load(bool isTyping);
    void updateExtraAction();
    CompletionHandler completionHandler(const char *told = nullptr);
    void runOnSelectedRow(const StayRecords::Change &call);

    ShownStay &stay;
    const StayRecords list;
    FieldTable *fields;
    bool hasNewRow = false; // the form has a new row, which may be typed in already
    bool isSaved = false;   // what it shows, until the list is there again
    StaleReplyFilter latest;
};
// As the form of an action.
std::function<Tile *()> makeRecordsTile(ShownStay &stay, StayRecords (*records)());
