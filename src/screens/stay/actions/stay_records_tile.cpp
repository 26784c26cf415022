#include "screens/stay/actions/stay_records_tile.h"

#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"

#include <QPushButton>

StayRecordsTile::StayRecordsTile(ShownStay &stay, const StayRecords &list)
    : TileWithList({}, new Grid)
    , stay(stay)
    , list(list)
    , fields(new FieldTable(this, list.fields))
{
    datagrid->setColumns(list.columns);
    datagrid->setNameFields(list.nameFields);
    datagrid->setIdentity(list.identity);
    Column{fields->form(), stretch}.attachTo(content());
    // A list without a form fills the whole tile.
    if (list.fields.isEmpty())
        Column{noMargin, {datagrid, 1}}.attachTo(Tile::content());
    if (list.extraActionText)
        setText(otherBtn, list.extraActionText);
    connect(datagrid, &Grid::rowsSelected, this, &StayRecordsTile::updateExtraAction);
    // A new row may be valid without any input, e.g. a wake-up call for the next morning.
    trackUnsavedChanges([this] { return !isSaved && fields->isModified(); },
                        [this] { return !isSaved && hasNewRow && fields->isValid(); });
}

void StayRecordsTile::opened()
{
    isCloseMode = stay->isHistory() || !list.newRow;
    datagrid->setRows(QVariantList());
    setMode(ADD_MODE);
    load(true);
}

// If `keepsInput`, only updates the list. Otherwise, also resets the form.
void StayRecordsTile::load(bool keepsInput)
{
    const LookupScope background(this);
    list.load(*stay, Callback<Container>{this, latest([this, keepsInput](const Container &rows) {
                                             if (!keepsInput && list.updateCount)
                                                 stay.applyServerChange([&](FMasterDto &stay) {
                                                     list.updateCount(stay, int(rows.results.size()));
                                                 });
                                             if (!keepsInput)
                                                 return setDgDataProvider(rows.results);
                                             datagrid->setRows(rows.results);
                                             showList(isCloseMode || !rows.results.isEmpty());
                                         })});
}

void StayRecordsTile::refresh() { load(false); }

void StayRecordsTile::setMode(int mode)
{
    hasNewRow = isSaved = false;
    TileWithList::setMode(mode);
    const bool isRowSelected = !isCloseMode && mode == LIST_MODE;
    content()->setVisible(!isCloseMode || !list.fields.isEmpty());
    modifyBtn->setVisible(isRowSelected && list.isEditable);
    delBtn->setVisible(isRowSelected && list.remove);
    // A read-only list may still have an extra action.
    otherBtn->setVisible(list.extraActionText &&
                         (isRowSelected || (isCloseMode && (list.isExtraActionReadOnly || !stay->isHistory()))));
    updateExtraAction();
    if (mode == ADD_MODE)
        reset();
}

void StayRecordsTile::updateExtraAction()
{
    otherBtn->setEnabled(!list.isExtraActionEnabled || list.isExtraActionEnabled(datagrid->selectedItem()));
}

void StayRecordsTile::bindingVO()
{
    if (const auto row = datagrid->selectedItem(); row.isValid())
        fields->show(row);
}

void StayRecordsTile::reset()
{
    if (list.newRow && !std::exchange(hasNewRow, true))
        fields->show(list.newRow(*stay));
}

CompletionHandler StayRecordsTile::makeCompletionHandler(const char *successText)
{
    const auto showResult = [this](const Callback<> &proceed) {
        const auto show = [this, proceed] {
            proceed(); // first, because the form only counts as saved until refresh() resets it
            refresh();
        };
        if (list.isPartOfStay)
            return stay.reload({this, [show](const FMasterDto &) { show(); }});
        if (list.onChanged)
            list.onChanged();
        stay.fetchNotes();
        show();
    };
    return {this,
            [=, this] {
                isSaved = true;
                Q_EMIT stay.messageRequested(successText ? Language::text(successText) : QString());
                finishSave(showResult);
            },
            // A failed request may still have changed the record, so the list is reloaded. The form keeps the user's
            // input.
            [this](const Fault &fault) {
                const auto reloadList = [this] {
                    if (list.isPartOfStay)
                        return stay.reload({this, [this](const FMasterDto &) { load(true); }});
                    load(true);
                };
                showFault(fault, {this, reloadList});
            }};
}

void StayRecordsTile::doOk()
{
    if (isSaved) // a second Enter must not save again
        return refresh();
    const auto done = makeCompletionHandler("comm_save_success");
    const ActionScope scope(done.failed());
    list.stored.save({fields}, done);
}

void StayRecordsTile::runOnSelectedRow(const StayRecords::Change &call)
{
    const auto done = makeCompletionHandler();
    const ActionScope scope(done.failed());
    if (const auto row = datagrid->selectedItem(); row.isValid())
        call(*stay, row, done);
}

void StayRecordsTile::delButton_clickHandler()
{
    if (const auto rows = datagrid->selectedItems(); !rows.isEmpty())
        TheAlert::confirm(TheAlert::questionWithNames(Language::text("yes_want_delete"), datagrid->namesOf(rows)),
                          {this, [this] { runOnSelectedRow(list.remove); }});
}

void StayRecordsTile::otherButton_clickHandler() { runOnSelectedRow(list.extraAction); }

std::function<Tile *()> makeRecordsTile(ShownStay &stay, StayRecords (*records)())
{
    return [&stay, records] { return new StayRecordsTile(stay, records()); };
}
