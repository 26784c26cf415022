#include "screens/stay/actions/stay_records_tile.h"

#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"

#include <QPushButton>

StayRecordListTile::StayRecordListTile(ShownStay &stay, const StayRecordListDefinition &list)
    : TileWithList(QString(), new Grid) // the action that opens this tile sets its text
    , stay(stay)
    , listDefinition(list)
    , fields(new FieldTable(this, list.fields))
{
    datagrid->setColumns(list.columns);
    datagrid->setRowNameFields(list.rowNameFields);
    datagrid->setRowIdentity(list.identity);
    Column{fields->form(), stretch}.attachTo(content());
    // If the records have no fields to edit, their list fills the whole tile.
    if (list.fields.isEmpty()) {
        auto *wholeTile = Tile::content(); // content() is only the form in it
        Column{noMargin, {datagrid, 1}}.attachTo(wholeTile);
    }
    if (list.extraActionTextKey)
        setText(otherBtn, list.extraActionTextKey);
    connect(datagrid, &Grid::rowSelectionChanged, this, &StayRecordListTile::updateExtraActionButton);
    // After a save, the form still contains the input for a moment when the list is already shown.
    const auto hasUnsavedInput = [this] { return Mode() != LIST_MODE && !isSaved && fields->isModified(); };
    // A new row may be valid without any input, e.g. a wake-up call for the next morning.
    const auto canSaveUnedited = [this] { return !isSaved && isFormForNewRow && fields->isValid(); };
    enableUnsavedInputQuestion(hasUnsavedInput, canSaveUnedited);
}

void StayRecordListTile::opened()
{
    const bool isReadOnly = stay->isHistory() || !listDefinition.createPrefilledRow;
    isCloseMode = isReadOnly; // in "close mode", the user can only look at the rows and close the tile
    datagrid->setRows(QVariantList());
    setMode(ADD_MODE);
    reloadRows(FormInput::Keep);
}

void StayRecordListTile::reloadRows(FormInput input)
{
    // The user can fill in the form before the list is loaded. Without a form to fill in, the next keys are meant for
    // the list and have to wait for it.
    const bool hasFormToFillIn = !isCloseMode && input == FormInput::Keep;
    std::optional<LookupScope> backgroundCallScope;
    if (hasFormToFillIn)
        backgroundCallScope.emplace(this);
    const auto showRows = [this, input](const Container &answer) {
        const auto &rows = answer.results;
        if (input == FormInput::Keep) {
            datagrid->setRows(rows);
            setListVisible(isCloseMode || !rows.isEmpty());
            return;
        }
        // The user has added, changed or deleted a row.
        if (listDefinition.writeRowCountToStay)
            stay.applyServerChange(
                [&](FMasterDto &stay) { listDefinition.writeRowCountToStay(stay, int(rows.size())); });
        setDgDataProvider(rows); // also opens the form for a new row if there are none
    };
    listDefinition.fetchRows(*stay, Callback<Container>{this, latestRowsRequest(showRows)});
}

void StayRecordListTile::refresh() { reloadRows(FormInput::Reset); }

void StayRecordListTile::setMode(int mode)
{
    isFormForNewRow = isSaved = false;
    TileWithList::setMode(mode);
    const bool canChangeSelectedRow = !isCloseMode && mode == LIST_MODE; // in the other modes, a form is being edited
    content()->setVisible(!isCloseMode || !listDefinition.fields.isEmpty());
    modifyBtn->setVisible(canChangeSelectedRow && listDefinition.areRowsEditable);
    delBtn->setVisible(canChangeSelectedRow && listDefinition.removeRow);
    // A read-only list may still have an extra action.
    const bool isActionAllowed = listDefinition.isExtraActionEnabledInHistory || !stay->isHistory();
    const bool hasReadOnlyAction = isCloseMode && isActionAllowed;
    otherBtn->setVisible(listDefinition.extraActionTextKey && (canChangeSelectedRow || hasReadOnlyAction));
    updateExtraActionButton();
    if (mode == ADD_MODE)
        reset();
}

void StayRecordListTile::updateExtraActionButton()
{
    otherBtn->setEnabled(!listDefinition.isExtraActionEnabled ||
                         listDefinition.isExtraActionEnabled(datagrid->selectedItem()));
}

// Shows the selected row in the form.
void StayRecordListTile::bindingVO()
{
    const auto row = datagrid->selectedItem();
    if (row.isValid())
        fields->show(row);
}

// Prepares the form for a new row. After setMode() has done this, a timer of the base class calls this function again.
// The user may have begun to fill in the form by then, so the second call does nothing.
void StayRecordListTile::reset()
{
    if (!listDefinition.createPrefilledRow || isFormForNewRow)
        return;
    isFormForNewRow = true;
    fields->show(listDefinition.createPrefilledRow(*stay));
}

CompletionHandler StayRecordListTile::createRefreshingCompletionHandler(const char *successTextKey)
{
    const auto lockFormAndShowChangedRows = [this, successTextKey] {
        isSaved = true;
        // Keeps the focus in the form, so that Esc still closes it.
        if (content()->isAncestorOf(window()->focusWidget()))
            okBtn->setFocus();
        content()->setEnabled(false); // until the list is loaded, because further edits wouldn't be saved
        Q_EMIT stay.statusMessageRequested(successTextKey ? Language::text(successTextKey) : QString());
        closeFormAndContinueScreenSave([this](const Callback<> &continueSave) { showChangedRows(continueSave); });
    };
    // A failed request may still have changed the record, so the list is reloaded. The form keeps the user's input.
    const auto reloadAfterFault = [this](const Fault &fault) {
        const auto reloadList = [this] {
            if (listDefinition.reloadsStayAfterChange)
                return stay.fetchAndMerge({this, [this](const FMasterDto &) { reloadRows(FormInput::Keep); }});
            reloadRows(FormInput::Keep);
        };
        showFaultOfChange(fault, {this, reloadList});
    };
    return {this, lockFormAndShowChangedRows, reloadAfterFault};
}

// `continueSave` continues the save of the whole screen, if there is one.
void StayRecordListTile::showChangedRows(const Callback<> &continueSave)
{
    const auto show = [this, continueSave] {
        // Must come first, because refresh() prepares the form for a new record, which could count as unsaved input.
        continueSave();
        refresh();
    };
    if (listDefinition.onChanged)
        listDefinition.onChanged();
    if (listDefinition.reloadsStayAfterChange)
        return stay.fetchAndMerge({this, [show](const FMasterDto &) { show(); }});
    stay.fetchNotes(); // the summary beside the form lists messages, wake-up calls, rentals and fixed charges
    show();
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
    const auto row = datagrid->selectedItem();
    if (row.isValid())
        call(*stay, row, done);
}

void StayRecordListTile::delButton_clickHandler()
{
    const auto selectedRow = datagrid->selectedItems(); // only one row can be selected
    if (selectedRow.isEmpty())
        return;
    const auto question = TheAlert::formatQuestionWithNames(Language::text("yes_want_delete"),
                                                            datagrid->rowNamesForMessages(selectedRow));
    TheAlert::confirm(question, {this, [this] { runActionOnSelectedRow(listDefinition.removeRow); }});
}

void StayRecordListTile::otherButton_clickHandler() { runActionOnSelectedRow(listDefinition.runExtraAction); }

std::function<Tile *()> createRecordsTileFactory(ShownStay &stay, StayRecordListDefinition (*createDefinition)())
{
    return [&stay, createDefinition] { return new StayRecordListTile(stay, createDefinition()); };
}
