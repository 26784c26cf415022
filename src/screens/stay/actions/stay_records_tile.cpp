#include "screens/stay/actions/stay_records_tile.h"

#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"

#include <QPushButton>

StayRecordListTile::StayRecordListTile(ShownStay &stay, const StayRecordListDefinition &list)
    : TileWithList({}, new Grid)
    , stay(stay)
    , listDefinition(list)
    , fields(new FieldTable(this, list.fields))
{
    datagrid->setColumns(list.columns);
    datagrid->setRowNameFields(list.rowNameFields);
    datagrid->setRowIdentity(list.identity);
    Column{fields->form(), stretch}.attachTo(content());
    // If the records have no fields to edit, their list fills the whole tile.
    if (list.fields.isEmpty())
        Column{noMargin, {datagrid, 1}}.attachTo(Tile::content());
    if (list.extraActionTextKey)
        setText(otherBtn, list.extraActionTextKey);
    connect(datagrid, &Grid::rowSelectionChanged, this, &StayRecordListTile::updateExtraActionButton);
    // After a save, the form still contains the input for a moment when the list is already shown. A new row may be
    // valid without any input, e.g. a wake-up call for the next morning.
    enableUnsavedInputQuestion([this] { return Mode() != LIST_MODE && !isSaved && fields->isModified(); },
                               [this] { return !isSaved && isFormForNewRow && fields->isValid(); });
}

void StayRecordListTile::opened()
{
    isCloseMode = stay->isHistory() || !listDefinition.createPrefilledRow;
    datagrid->setRows(QVariantList());
    setMode(ADD_MODE);
    reloadRows(FormInput::Keep);
}

void StayRecordListTile::reloadRows(FormInput input)
{
    const bool keepsInput = input == FormInput::Keep;
    // The user can fill in the form before the list is loaded. If there is no form, or it has just been saved, the next
    // keys are meant for the list.
    std::optional<LookupScope> background;
    if (!isCloseMode && keepsInput)
        background.emplace(this);
    listDefinition.fetchRows(
        *stay, Callback<Container>{this, latestRowsRequest([this, keepsInput](const Container &rows) {
                                       if (!keepsInput && listDefinition.writeRowCountToStay)
                                           stay.applyServerChange([&](FMasterDto &stay) {
                                               listDefinition.writeRowCountToStay(stay, int(rows.results.size()));
                                           });
                                       if (!keepsInput)
                                           return setDgDataProvider(rows.results);
                                       datagrid->setRows(rows.results);
                                       setListVisible(isCloseMode || !rows.results.isEmpty());
                                   })});
}

void StayRecordListTile::refresh() { reloadRows(FormInput::Reset); }

void StayRecordListTile::setMode(int mode)
{
    isFormForNewRow = isSaved = false;
    TileWithList::setMode(mode);
    const bool isRowSelected = !isCloseMode && mode == LIST_MODE;
    content()->setVisible(!isCloseMode || !listDefinition.fields.isEmpty());
    modifyBtn->setVisible(isRowSelected && listDefinition.areRowsEditable);
    delBtn->setVisible(isRowSelected && listDefinition.removeRow);
    // A read-only list may still have an extra action.
    const bool isExtraActionAllowed = listDefinition.isExtraActionEnabledInHistory || !stay->isHistory();
    otherBtn->setVisible(listDefinition.extraActionTextKey && (isRowSelected || (isCloseMode && isExtraActionAllowed)));
    updateExtraActionButton();
    if (mode == ADD_MODE)
        reset();
}

void StayRecordListTile::updateExtraActionButton()
{
    otherBtn->setEnabled(!listDefinition.isExtraActionEnabled ||
                         listDefinition.isExtraActionEnabled(datagrid->selectedItem()));
}

void StayRecordListTile::bindingVO()
{
    if (const auto row = datagrid->selectedItem(); row.isValid())
        fields->show(row);
}

void StayRecordListTile::reset()
{
    if (!listDefinition.createPrefilledRow || isFormForNewRow)
        return;
    isFormForNewRow = true;
    fields->show(listDefinition.createPrefilledRow(*stay));
}

CompletionHandler StayRecordListTile::createRefreshingCompletionHandler(const char *successText)
{
    const auto showResult = [this](const Callback<> &proceed) {
        const auto show = [this, proceed] {
            // First continues the save of the whole screen. refresh() prepares the form for a new record, which could
            // count as unsaved input.
            proceed();
            refresh();
        };
        if (listDefinition.reloadsStayAfterChange)
            return stay.fetchAndMerge({this, [show](const FMasterDto &) { show(); }});
        if (listDefinition.onChanged)
            listDefinition.onChanged();
        stay.fetchNotes();
        show();
    };
    return {this,
            [=, this] {
                isSaved = true;
                // Keeps the focus in the form, so that Esc still closes it.
                if (content()->isAncestorOf(window()->focusWidget()))
                    okBtn->setFocus();
                content()->setEnabled(false); // until the list is loaded: doOk() would ignore further edits
                Q_EMIT stay.statusMessageRequested(successText ? Language::text(successText) : QString());
                closeFormAndContinueScreenSave(showResult);
            },
            // A failed request may still have changed the record, so the list is reloaded. The form keeps the user's
            // input.
            [this](const Fault &fault) {
                const auto reloadList = [this] {
                    if (listDefinition.reloadsStayAfterChange)
                        return stay.fetchAndMerge({this, [this](const FMasterDto &) { reloadRows(FormInput::Keep); }});
                    reloadRows(FormInput::Keep);
                };
                showFault(fault, {this, reloadList});
            }};
}

void StayRecordListTile::doOk()
{
    if (isSaved) // a second Enter must not save again
        return refresh();
    const auto done = createRefreshingCompletionHandler("comm_save_success");
    const ActionCallScope scope(done.failureCallback());
    listDefinition.recordStore.save({fields}, done);
}

void StayRecordListTile::runActionOnSelectedRow(const StayRecordListDefinition::RowAction &call)
{
    const auto done = createRefreshingCompletionHandler();
    const ActionCallScope scope(done.failureCallback());
    if (const auto row = datagrid->selectedItem(); row.isValid())
        call(*stay, row, done);
}

void StayRecordListTile::delButton_clickHandler()
{
    if (const auto rows = datagrid->selectedItems(); !rows.isEmpty())
        TheAlert::confirm(
            TheAlert::formatQuestionWithNames(Language::text("yes_want_delete"), datagrid->rowNamesForMessages(rows)),
            {this, [this] { runActionOnSelectedRow(listDefinition.removeRow); }});
}

void StayRecordListTile::otherButton_clickHandler() { runActionOnSelectedRow(listDefinition.runExtraAction); }

std::function<Tile *()> createRecordsTileFactory(ShownStay &stay, StayRecordListDefinition (*records)())
{
    return [&stay, records] { return new StayRecordListTile(stay, records()); };
}
