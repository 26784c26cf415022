#include "ui/codes/suggest_data_input.h"

#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "local/codes/code_lists.h"
#include "local/codes/code_table_cache.h"
#include "remote/call_context.h"
#include "ui/codes/suggest_lists.h"
#include "ui/forms/control.h"
#include "ui/forms/field_error.h"
#include "ui/forms/step_form.h"
#include "ui/input/type_ahead.h"
#include "ui/theme/texts.h"

#include <QKeyEvent>

SuggestSource createServerListSource(const QString &list, const QString &condition)
{
    return [=](const SuggestedRecordsCallback &answer) {
        FCommonFacadeService::listBySyslistMeta(list, condition, answer);
    };
}

SuggestDataInput::SuggestDataInput(const CodeListDefinition &list, SuggestSource source, QWidget *parent)
    : DropField(new TranslateInput(list.inputHidesCode),
                {.button = DropDownPolicy::Clears,
                 .openKey = Qt::Key_F1,
                 .closeKey = {}, // only Esc closes the list
                 .showsButtonWhenTypingDisabled = false},
                parent)
    , holdsFocusUntilLoaded(list.isServerSearch)
    , textInput(static_cast<TranslateInput *>(edit))
    , list(list)
    , source(std::move(source))
    , searchableRecords(list)
{
    textInput->allowsInputMethod = list.acceptsNames();
    searchTimer.setSingleShot(true);
    connect(&searchTimer, &QTimer::timeout, this, &SuggestDataInput::fetchRows);
    connect(edit, &QLineEdit::textEdited, this, [this](const QString &text) {
        hasUncommittedText = true;
        wasEnterPressed = false;
        endPendingValidation(Invalid); // the validated text doesn't exist any more
        search(text);
    });
    connect(edit, &QLineEdit::inputRejected, this,
            [this] { showFieldHint(this, Language::text("qod_input_invalid")); });
    connect(CodeTableCache::instance(), &CodeTableCache::changed, this, [this] {
        haveCodeTablesChanged = true;
        if (isDropDownOpen())
            fetchRows();
    });
    callNowAndOnLanguageChange(this, [this] {
        if (!selectedRecords.isEmpty() && !hasUncommittedText)
            textInput->showDescriptionBesideCode(joinDescriptions(this->list, selectedRecords));
    });
}

SuggestDataInput::~SuggestDataInput() = default;

SuggestDataGrid *SuggestDataInput::panel()
{
    if (!grid) {
        grid = new SuggestDataGrid(list, this);
        grid->hide();
        const bool areRecordsLoaded = searchTextOfLastFetch.has_value();
        grid->setSuggestedRecords(searchableRecords, areRecordsLoaded);
        connect(grid, &SuggestDataGrid::selected, this, [this] {
            acceptSelection();
            closeAndMoveOnUnlessPickedByKey();
        });
        connect(grid, &SuggestDataGrid::categoryActivated, edit, &QLineEdit::selectAll);
        connect(this, &DropField::dropDownClosed, grid, &SuggestDataGrid::closed);
    }
    return grid;
}

void SuggestDataInput::setText(const QString &text)
{
    const bool areComputedOnWorkstation = bool(source.rowsForText);
    const bool isNotInList = !text.isEmpty() && searchableRecords.findAll(text).isEmpty();
    // Computed records may depend on other fields that have changed meanwhile.
    const bool mayBeOutdated = areComputedOnWorkstation && isNotInList;
    const bool isNotFetchedYet = !text.isEmpty() && !searchTextOfLastFetch && !pendingRequestText;
    const bool isSearchSource = source.dependsOnText;
    if (!isSearchSource && (mayBeOutdated || isNotFetchedYet))
        fetchRows();
    endPendingValidation(Invalid); // the program replaces the text that is being validated
    if (text.isEmpty())
        clearFieldError(this);
    unlistedTypedCodes.clear();
    // The list shows the records of the text that the user has searched for. It stays, and the record of the new text
    // is looked up separately.
    const bool needsSeparateLookUp = mayBeOutdated && isSearchSource;
    const auto records =
        needsSeparateLookUp ? SearchableCodeRecords(list, source.rowsForText(text).rows) : searchableRecords;
    setValidValue(text, records.findAll(text, &unlistedTypedCodes));
    reportedValue = {text, selectedRecords}; // changedByUser() isn't emitted for this change
}

void SuggestDataInput::setSelectedItems(const QVariantList &rows)
{
    if (selectedRecords == rows)
        return;
    selectedRecords = rows;
    Q_EMIT selectedItemChanged();
}

void SuggestDataInput::setValidValue(const QString &text, const QVariantList &rows)
{
    // An accepted text isn't set again when its records arrive, because that would move the cursor.
    const bool replacesText = hasUncommittedText || text != edit->text();
    hasUncommittedText = wasEnterPressed = false;
    lastValidValue = {text, rows};
    lastSearchText = text;
    searchTimer.stop();
    if (replacesText) {
        edit->setText(text);
        if (edit->hasFocus())
            edit->selectAll();
    }
    latestDescriptionRequest.discardPending();
    textInput->showDescriptionBesideCode(joinDescriptions(list, rows));
    if (rows.isEmpty() && !text.isEmpty() && list.fetchDescriptionOfUnlistedCode) {
        const auto showName = [this](const QString &name) { textInput->showDescriptionBesideCode(name); };
        list.fetchDescriptionOfUnlistedCode(text, {this, latestDescriptionRequest(showName)});
    }
    setSelectedItems(rows);
    // In these lists, commitTypedCode() also checks which rows are selected. So they have to match the new value.
    if (list.acceptsMultipleCodes || list.isForMoneyPosting)
        updateHighlightInClosedList();
    endPendingValidation(Valid);
}

QString SuggestDataInput::displayText(const QString &codes) const
{
    const auto descriptions =
        list.inputHidesCode ? joinDescriptions(list, searchableRecords.findAll(codes)) : QString();
    return descriptions.isEmpty() ? codes : descriptions;
}

void SuggestDataInput::highlightRowOfText()
{
    panel()->highlightMatchingRow(text(),
                                  hasUncommittedText ? SuggestDataGrid::TypedText : SuggestDataGrid::CompleteCode);
}

void SuggestDataInput::updateHighlightInClosedList()
{
    if (grid && !isDropDownOpen())
        highlightRowOfText();
}

void SuggestDataInput::endPendingValidation(ValidationResult result)
{
    if (!isValidating)
        return;
    isValidating = false;
    Q_EMIT validated(result == Valid);
}

// Called when no request is pending any more. Emits validated(), because a form may wait for it before it saves: see
// isValidationPending(). If a typed code still has to be validated, validated() follows later, with the result.
void SuggestDataInput::markRequestFinished()
{
    pendingRequestText.reset();
    if (!isValidating)
        Q_EMIT validated(true);
}

void SuggestDataInput::showInvalidCodeError(const QString &typed)
{
    if (auto *form = StepContainer::findContaining(this); form && !isVisible())
        form->showStepOf(this); // the user is already at another step of the form
    rejectField(this, Language::text("code_not_in_list", typed));
}

void SuggestDataInput::emitIfChanged()
{
    const TextAndRecords newValue{text(), selectedRecords};
    if (newValue == reportedValue)
        return;
    reportedValue = newValue;
    // A submit of the form waits for the requests that this change triggers.
    const ActionCallScope submitDelay({.tokenHeldByPendingCalls = createSubmitDelayToken(this)});
    Q_EMIT changedByUser();
}

void SuggestDataInput::setSuggestedRecords(const SuggestedRecords &rows)
{
    const bool areRowsUnchanged = searchTextOfLastFetch && searchableRecords.topLevelRows() == rows.rows;
    searchTextOfLastFetch = pendingRequestText.value_or(text()); // without a request, the records are for this text
    recordsUnreadUntil = QDeadlineTimer(TypeAhead::screenReadingPause);
    markRequestFinished();
    if (!areRowsUnchanged) {
        searchableRecords = SearchableCodeRecords(list, rows.rows);
        if (grid)
            grid->setSuggestedRecords(searchableRecords);
    }
    updateListVisibility();
    if (isValidating) {
        const bool isAccepted = commitTypedCode();
        const bool isUserWaiting = inputPauseTokenDuringFetch != nullptr;
        if (!isAccepted && isUserWaiting) {
            TypeAhead::discardQueuedInput(); // it was typed in the belief that the code is valid
            edit->setFocus(Qt::PopupFocusReason);
        }
    } else if (!areRowsUnchanged && !hasUncommittedText && !text().isEmpty()) {
        // The results of a search may not contain the current code. Then its record stays.
        const bool keepsSelectedRecords = source.dependsOnText && !selectedRecords.isEmpty();
        if (!keepsSelectedRecords)
            setText(text()); // finds the records of the code again
    }
    inputPauseTokenDuringFetch.reset();
}

void SuggestDataInput::invalidateSuggestedRecords()
{
    latestRequest.discardPending();
    markRequestFinished();
    searchTextOfLastFetch.reset();
    searchableRecords = SearchableCodeRecords(list);
    constexpr bool areRecordsLoaded = false;
    if (grid)
        grid->setSuggestedRecords(searchableRecords, areRecordsLoaded);
    if (isDropDownOpen() || isValidating) // a typed code is waiting for these records
        fetchRows();
}

void SuggestDataInput::fetchRows()
{
    searchTimer.stop();
    haveCodeTablesChanged = false;
    const auto searchText = text().trimmed(); // pasted text may contain blanks
    if (source.rowsForText) {
        const QString allRecords; // an empty text matches all of them
        setSuggestedRecords(source.rowsForText(hasUncommittedText ? searchText : allRecords));
    }
    if (!source.fetch)
        return;
    pendingRequestText = text();
    // Ignores the result of an older request. If the request has failed, there are no rows.
    const auto handleLatestResult = latestRequest([this](const std::optional<SuggestedRecords> &rows) {
        if (rows)
            handleFetchedRows(*rows);
        else
            handleFetchFailure();
    });
    const auto handleReply = [=](const SuggestedRecords &rows) { handleLatestResult(std::optional(rows)); };
    const auto handleFault = [=, this](const Fault &fault) {
        closeDropDownAfterFailure(fault);
        handleLatestResult(std::nullopt);
    };
    const BackgroundCallScope background({this, handleFault}); // the user can type on during the next call
    source.fetch(searchText, {this, handleReply});
}

void SuggestDataInput::handleFetchedRows(const SuggestedRecords &rows)
{
    setSuggestedRecords(rows);
    // Without a text or a filter, the server finds nothing, so an open list would be useless.
    const bool hasSearchCondition = !text().isEmpty() || list.createFilterControls;
    if (list.isServerSearch && !hasSearchCondition && searchableRecords.topLevelRows().isEmpty())
        closeDropDown();
}

void SuggestDataInput::handleFetchFailure()
{
    markRequestFinished();
    const bool isUserWaiting = inputPauseTokenDuringFetch != nullptr;
    const bool canContinueWithoutRecords = list.acceptsAnyText;
    if (isUserWaiting && !canContinueWithoutRecords)
        TypeAhead::discardQueuedInput();
    inputPauseTokenDuringFetch.reset();
    // The typed code can't be validated. It is accepted without a description.
    if (isValidating) {
        endPendingValidation(Valid);
        setValidValue(text(), {});
        emitIfChanged();
    }
}

// Closes the list, because an empty one would look as if there were no records. When the user opens it again, the
// records are fetched again.
void SuggestDataInput::closeDropDownAfterFailure(const Fault &fault)
{
    if (!isDropDownOpen() || list.acceptsAnyText)
        return;
    closeDropDown();
    // If the session has ended, the lock window already tells the user.
    if (fault.kind != Fault::NoSession)
        showFieldHint(this, fault.faultString);
}

// Whether the loaded records belong to the current text.
bool SuggestDataInput::hasRowsForCurrentText() const
{
    return searchTextOfLastFetch && (!source.dependsOnText || searchTextOfLastFetch == text());
}

void SuggestDataInput::search(const QString &text)
{
    if (text == lastSearchText)
        return;
    lastSearchText = text;
    if (!edit->hasFocus()) // the list opens only for a user who is in this field
        return;
    // If the field accepts any text, the list opens only when there are suggestions for it.
    if (!isDropDownOpen() && !list.acceptsAnyText) {
        openDropDown(DropDown::Automatic); // calls updateSuggestions()
        return;
    }
    updateSuggestions();
    updateListVisibility();
}

void SuggestDataInput::updateSuggestions()
{
    highlightRowOfText();
    if (!hasUncommittedText) { // the user has only opened the list, which then shows the latest records
        fetchRows();
        return;
    }
    if (hasRowsForCurrentText() && !haveCodeTablesChanged) {
        // The pending request was sent for another text, so its reply isn't needed any more.
        if (source.dependsOnText) {
            latestRequest.discardPending();
            pendingRequestText.reset();
        }
        return;
    }
    if (pendingRequestText && !source.dependsOnText)
        return; // the whole list is already being fetched
    const bool isRequestDelayed = delay > 0 && source.fetch;
    if (isRequestDelayed)
        searchTimer.start(delay);
    else
        fetchRows();
}

// If the field accepts any text, its list is only open while there are suggestions for the typed text.
void SuggestDataInput::updateListVisibility()
{
    const bool isTypingAnyText = list.acceptsAnyText && hasUncommittedText && edit->hasFocus();
    if (!isTypingAnyText || !hasRowsForCurrentText())
        return;
    const bool hasRows = !searchableRecords.topLevelRows().isEmpty();
    if (hasRows && !isDropDownOpen())
        openDropDown(DropDown::Automatic);
    else if (!hasRows && isDropDownOpen())
        closeDropDown();
}

void SuggestDataInput::fillDropDown()
{
    if (preOpenWndFunction)
        runCatchingErrors(preOpenWndFunction);
    lastSearchText = text();
    if (hasUncommittedText) // opens the category of the previous code before the typed text is highlighted
        panel()->highlightMatchingRow(lastValidValue.text, SuggestDataGrid::CompleteCode);
    updateSuggestions();
}

void SuggestDataInput::commitText()
{
    commitTypedCode();
    inputPauseTokenDuringFetch.reset();
}

bool SuggestDataInput::handleKeyPress(QKeyEvent *key)
{
    const bool isSearching = pendingRequestText || searchTimer.isActive();
    // If the field accepts any text, its list opens by itself when the suggestions arrive.
    const bool willOpenWithSuggestions =
        list.acceptsAnyText && hasUncommittedText && isSearching && !hasRowsForCurrentText();
    // F1 opens the list, but on some screens it starts a search. So the Down key opens the list, too.
    if (key->key() == Qt::Key_Down && !isDropDownOpen() && !willOpenWithSuggestions) {
        openDropDown();
        return isDropDownOpen();
    }
    const auto isOneOf = [key](std::initializer_list<int> keys) {
        return std::find(keys.begin(), keys.end(), key->key()) != keys.end();
    };
    const bool movesInList =
        (isDropDownOpen() || willOpenWithSuggestions) && isOneOf({Qt::Key_Down, Qt::Key_Up, Qt::Key_PageDown});
    const bool isTab = isOneOf({Qt::Key_Tab, Qt::Key_Backtab});
    const bool isEnter = isOneOf({Qt::Key_Return, Qt::Key_Enter});
    const bool mustValidateBeforeLeaving = holdsFocusUntilLoaded && hasUncommittedText && (isTab || isEnter);
    // While the whole list is fetched again, its previous records are sufficient if they contain the typed code.
    const bool isTypedCodeMissing =
        mustValidateBeforeLeaving && !text().isEmpty() && searchableRecords.findAll(text()).isEmpty();
    const bool areRecordsMissing = !hasRowsForCurrentText() || isTypedCodeMissing;
    const bool mustWaitForRecords = (movesInList || mustValidateBeforeLeaving) && areRecordsMissing && isSearching;
    if (mustWaitForRecords) {
        inputPauseTokenDuringFetch = TypeAhead::pauseInput(this, *key); // this key is handled again after the reply
        wasEnterPressed = mustValidateBeforeLeaving && isEnter;
        return true;
    }
    const bool wasEnterQueued = wasEnterPressed; // the key had to wait for the records, and is now handled again
    wasEnterPressed = false;
    const bool isHandledByList = isDropDownOpen() && panel()->transfer_keyDownHandler(key);
    if (isHandledByList)
        return true;
    if (mustValidateBeforeLeaving && isTab) {
        const bool canLeaveField = commitBeforeTab();
        return !canLeaveField;
    }
    if (isEnter)
        return handleEnter(*key, wasEnterQueued);
    return false;
}

// Returns false if the focus has to stay in this field.
bool SuggestDataInput::commitBeforeTab()
{
    const bool isAccepted = commitTypedCode();
    const bool hasOpenedQuestion = Popup::isCoveredByModalPopup(this); // by a receiver of changedByUser()
    if (hasOpenedQuestion)
        closeDropDown();
    return isAccepted && !hasOpenedQuestion;
}

// Selects the first row if the user presses Enter in an empty field that accepts any text, and has opened its list.
void SuggestDataInput::selectFirstRowOfOpenedList()
{
    const bool isListOpenedByUser = isDropDownOpen() && !showWhenFocusIn; // and not by the focus
    const bool wantsSuggestion = isListOpenedByUser && list.acceptsAnyText && text().isEmpty();
    if (!wantsSuggestion || !hasRowsForCurrentText() || panel()->hasUserSelection())
        return;
    // The Down key selects the first row, and the row then counts as selected by the user.
    QKeyEvent down(QEvent::KeyPress, Qt::Key_Down, Qt::NoModifier);
    panel()->transfer_keyDownHandler(&down);
}

// Whether the search has found several records, such as guests with the same name, and the user has pressed Enter
// before they could read them.
bool SuggestDataInput::hasSeveralUnreadMatches(bool wasEnterQueued) const
{
    const bool hasSeveralMatches = list.isServerSearch && searchableRecords.topLevelRows().size() > 1;
    const bool couldUserReadThem = !wasEnterQueued && recordsUnreadUntil.hasExpired();
    return hasSeveralMatches && !couldUserReadThem;
}

// Stores the answer in `lastExistenceCheck`. Enter has to wait for it, and is then handled again.
void SuggestDataInput::askServerWhetherCodeExists(const QString &typedCode, const QKeyEvent &enter)
{
    inputPauseTokenDuringFetch = TypeAhead::pauseInput(this, enter);
    const auto handleReply = [this, typedCode](bool exists) {
        lastExistenceCheck = {typedCode, exists};
        inputPauseTokenDuringFetch.reset();
    };
    list.checkUnlistedCodeExists(typedCode, {this, handleReply});
}

// Accepts the selected row or the typed code. Returns false if the value is valid, so that the form handles Enter, too.
// `wasQueued`: the user pressed the key before the records arrived.
bool SuggestDataInput::handleEnter(const QKeyEvent &key, bool wasQueued)
{
    selectFirstRowOfOpenedList();
    const bool hasUserSelection = isDropDownOpen() && panel()->hasUserSelection();
    // Enter accepts a suggestion only if the records for the typed text have arrived. Until then, it accepts only a
    // complete code.
    const bool canEnterAcceptSuggestion = !list.acceptsMultipleCodes && !list.acceptsAnyText;
    const bool hasSuggestion =
        canEnterAcceptSuggestion && isDropDownOpen() && hasRowsForCurrentText() && !panel()->selectedItems().isEmpty();
    const auto typedCode = text().trimmed();
    const bool mayBeIncompleteCode =
        hasUncommittedText && hasSuggestion && !hasUserSelection && !searchableRecords.find(typedCode).isValid();
    if (mayBeIncompleteCode && hasSeveralUnreadMatches(wasQueued)) {
        requireSelection(); // the list stays open, and the keys that were typed for the next field are ignored
        return true;
    }
    // The typed code may also be complete, but not in the list, such as the number of an occupied room. Then Enter must
    // not replace it by another room whose number begins with it.
    const bool hasServerAnswered = lastExistenceCheck.code == typedCode;
    if (mayBeIncompleteCode && list.checkUnlistedCodeExists && !hasServerAnswered) {
        askServerWhetherCodeExists(typedCode, key);
        return true;
    }
    bool isCompleteCode = false;
    if (mayBeIncompleteCode) {
        isCompleteCode = list.checkUnlistedCodeExists
                             ? lastExistenceCheck.exists
                             : isCodeInLocalTables(list, typedCode, panel()->selectedItems().first());
        lastExistenceCheck = {}; // the next Enter asks again
    }
    closeDropDown();
    const bool acceptsSuggestion = hasUncommittedText && hasSuggestion && !isCompleteCode;
    if (hasUserSelection || acceptsSuggestion)
        acceptSelection();
    wasEnterPressed = hasUncommittedText; // for canAcceptSingleMatch()
    // The same key press may also press the default button of the dialog, so the code has to be accepted first.
    return !commitTypedCode();
}

void SuggestDataInput::acceptSelection()
{
    const auto rows = panel()->selectedItems();
    if (rows.isEmpty() && !list.acceptsMultipleCodes) {
        commitText();
        return;
    }
    auto codes = list.acceptsMultipleCodes ? disabledCodesToKeep() : QStringList();
    previousUnlistedCodes = codes.join(u',');
    if (!rows.isEmpty())
        codes.prepend(joinCodes(list, rows));
    unlistedTypedCodes.clear();
    clearFieldError(this); // clears the error even if the user has selected the same code again
    setValidValue(codes.join(u','), rows);
    emitIfChanged();
}

// Returns the codes of the previous value that have no row in the list, because they are disabled. They stay unless the
// user has deleted them from the text.
QStringList SuggestDataInput::disabledCodesToKeep() const
{
    auto codes = searchableRecords.findUnlistedCodes(lastValidValue.text);
    const auto unlistedCodesInText = searchableRecords.findUnlistedCodes(text());
    codes.removeIf([&](const QString &code) { return !unlistedCodesInText.contains(code); });
    return codes;
}

bool SuggestDataInput::commitBeforeShortcut(const QKeyEvent &command)
{
    // A form is saved with a letter, such as Alt+S, or with Return. For other keys, the code needn't be accepted.
    const bool isCharacter = command.key() < Qt::Key_Escape; // Escape is the first key without a character
    const bool maySaveForm = isCharacter || command.key() == Qt::Key_Return;
    if (!maySaveForm)
        return true;
    const bool isValid = commitTypedCode();
    if (isValidating) {
        inputPauseTokenDuringFetch = TypeAhead::pauseInput(this, command); // the shortcut runs after the reply
        return false;
    }
    if (!isValid) {
        const bool hasFocusMoved = focusFirstInvalidField(this);
        if (!hasFocusMoved)
            edit->setFocus(Qt::PopupFocusReason);
    }
    return isValid;
}

// Makes the typed text the value of the field. Returns false if it is invalid. If the records that it needs are still
// missing, returns true and sets `isValidating`. setSuggestedRecords() then calls this function again.
bool SuggestDataInput::commitTypedCode()
{
    // Ticked rows are accepted even if the user leaves the field without Enter.
    if (list.acceptsMultipleCodes && grid && grid->hasUserSelection())
        acceptSelection();
    if (!hasUncommittedText) {
        const bool isRejected = rejectUnconfirmedRow();
        return !isRejected;
    }
    const auto typedText = text().trimmed();
    unlistedTypedCodes.clear();
    // The typed text determines the value, even if another row was highlighted before. So the row that matches the text
    // is highlighted now.
    if (grid)
        grid->highlightMatchingRow(typedText, SuggestDataGrid::TypedText);
    if (typedText == lastValidValue.text) {
        clearFieldError(this); // the user has corrected a rejected code
        // The records may have been fetched again since the code was validated.
        const auto currentRows = searchableRecords.findAll(typedText);
        setValidValue(typedText, currentRows.isEmpty() ? lastValidValue.records : currentRows);
        emitIfChanged();
        return true;
    }
    const auto [codes, records] = findCodesOfTypedText(typedText);
    const bool areRecordsMissing = !hasRowsForCurrentText() || pendingRequestText;
    if (!unlistedTypedCodes.isEmpty() && areRecordsMissing) {
        isValidating = true;
        const bool areRecordsRequested = pendingRequestText && (!source.dependsOnText || pendingRequestText == text());
        if (!areRecordsRequested)
            fetchRows();
        return true;
    }
    return acceptOrRejectTypedText(codes, records);
}

// Returns the codes that the typed text stands for, with their records. The text may also be a search text or a
// description. If it contains codes that aren't in the list, they are added to `unlistedTypedCodes`.
SuggestDataInput::TextAndRecords SuggestDataInput::findCodesOfTypedText(const QString &typedText)
{
    const auto records = searchableRecords.findAll(typedText, &unlistedTypedCodes);
    if (list.acceptsAnyText)
        unlistedTypedCodes.clear();
    if (!records.isEmpty() || typedText.isEmpty())
        return {typedText, records};
    if (canAcceptSingleMatch()) {
        unlistedTypedCodes.clear();
        return {typedText, searchableRecords.topLevelRows()};
    }
    // The user may type the full description instead of the code, such as the name of a company. But a record that a
    // search on the server has found, such as a guest, has to be selected.
    const bool acceptsDescription = !list.isServerSearch || list.fetchDescriptionOfUnlistedCode;
    const auto record = acceptsDescription ? searchableRecords.findByExactDescription(typedText) : QVariant();
    if (!record.isValid())
        return {typedText, {}};
    unlistedTypedCodes.clear();
    return {joinCodes(list, {record}), {record}};
}

// For codes under which money is posted. If the user has clicked a category, such as bank cards, or moved to a row
// without accepting it, they don't want the previous code, such as cash, any more. So the field becomes empty and shows
// an error. Returns false if there is no such row.
bool SuggestDataInput::rejectUnconfirmedRow()
{
    const auto row = grid ? grid->unconfirmedRow(text()) : QVariant();
    if (!row.isValid())
        return false;
    const bool isCategory = !value(row, "children").toList().isEmpty();
    const auto instruction = isCategory
                                 ? "pay_choose_entry"  // "Select one of its entries."
                                 : "code_needs_enter"; // "Not selected yet. Press Enter or click it in the list."
    clearValue();
    rejectFieldAfterLeaving(this, joinDescriptions(list, {row}) + ": " + Language::text(instruction));
    return true;
}

// If the search has found only one record, the user doesn't have to select it. But they must have pressed Enter, or
// have already seen the record in the list. Otherwise, a click on a button right after typing could charge an account
// that the user has never seen.
bool SuggestDataInput::canAcceptSingleMatch() const
{
    const bool isSingleMatch =
        list.isServerSearch && hasRowsForCurrentText() && searchableRecords.topLevelRows().size() == 1;
    const bool hasArrivedBeforeLeaving = !isValidating;
    return isSingleMatch && (wasEnterPressed || (acceptsSingleMatch && hasArrivedBeforeLeaving));
}

// Makes the typed text the value of the field, or rejects it. `rows` are the records that it stands for. Returns false
// if it is rejected.
bool SuggestDataInput::acceptOrRejectTypedText(const QString &typedText, const QVariantList &rows)
{
    // In some lists the codes are numbers, and the field shows only the descriptions. There, a typed number may be a
    // code that isn't in the list, but a typed name can't be a code.
    bool isNumber = false;
    typedText.toDouble(&isNumber);
    const bool mayBeCode = isNumber || !list.inputHidesCode || typedText.isEmpty();
    if (list.acceptsUnlistedCodes && mayBeCode) {
        unlistedTypedCodes.clear();
        setValidValue(correctCaseOfListedCodes(typedText), rows);
        emitIfChanged();
        return true;
    }
    // `list.fetchDescriptionOfUnlistedCode` finds the description of a code that isn't in the list, so such a code is
    // valid.
    const auto rejectedCodes = list.fetchDescriptionOfUnlistedCode && mayBeCode ? QStringList() : unlistedTypedCodes;
    const bool isRejected = !rejectedCodes.isEmpty();
    if (isRejected) // if the field reverts silently, a form that waits for the result is saved
        endPendingValidation(revertsSilently ? Valid : Invalid);
    if (isRejected && rows.isEmpty()) {
        restoreLastValidCode();
    } else { // if only some of several codes are rejected, the text stays as it was typed
        const bool areAllCodesListed = unlistedTypedCodes.isEmpty() && !list.acceptsAnyText;
        setValidValue(areAllCodesListed ? joinCodes(list, rows) : typedText, rows);
    }
    emitIfChanged();
    if (!isRejected || revertsSilently)
        return true;
    rejectFieldAfterLeaving(this, Language::text("code_not_in_list", rejectedCodes.join(u',')));
    // If the field still has the focus, keys are ignored for a moment, until the user has noticed the error.
    if (edit->hasFocus())
        TypeAhead::discardQueuedInput(edit);
    Q_EMIT codeRejected(rejectedCodes.first());
    return false;
}

// Replaces typed codes such as "dlx" by those of the list, such as "DLX".
QString SuggestDataInput::correctCaseOfListedCodes(const QString &typedText) const
{
    auto codes = list.acceptsMultipleCodes ? typedText.split(u',', Qt::SkipEmptyParts) : QStringList{typedText};
    for (auto &code : codes) {
        const auto row = searchableRecords.find(code.trimmed());
        if (row.isValid())
            code = joinCodes(list, {row});
    }
    return codes.join(u',');
}

// Called after a code was rejected. Restores the last valid one. A field for money becomes empty instead, so that
// nothing is posted under a code that the user doesn't want any more.
void SuggestDataInput::restoreLastValidCode()
{
    const auto [code, records] = list.isForMoneyPosting ? TextAndRecords() : lastValidValue;
    unlistedTypedCodes.clear();
    // The records of the code may have been fetched after it was set.
    setValidValue(code, records.isEmpty() ? searchableRecords.findAll(code) : records);
    if (isDropDownOpen())
        updateSuggestions(); // shows the restored code in the list
}

void SuggestDataInput::clearValue()
{
    unlistedTypedCodes.clear();
    setValidValue({}, {});
    if (isDropDownOpen())
        updateSuggestions();
    emitIfChanged();
}

CodeBaseInput::CodeBaseInput(const QString &parentCode, QWidget *parent)
    : SuggestDataInput(
          SuggestCodeBase, [parentCode] { return LocalDBUtil::getCodeBaseByParentCode(parentCode); }, parent)
{}
