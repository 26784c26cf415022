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

SuggestSource serverList(const QString &list, const QString &condition)
{
    return [=](const SuggestCallback &answer) { FCommonFacadeService::listBySyslistMeta({}, list, condition, answer); };
}

SuggestDataInput::SuggestDataInput(const CodeList &list, SuggestSource source, QWidget *parent)
    : DropField(new TranslateInput(list.hidesCode),
                {.button = DropPolicy::Empties, .openKey = Qt::Key_F1, .closeKey = {}, .opensReadOnly = false}, parent)
    , waitsForRecord(list.isServerSearch)
    , textInput(static_cast<TranslateInput *>(edit))
    , list(list)
    , source(std::move(source))
    , candidates(list)
{
    textInput->allowsInputMethod = list.acceptsNames();
    searchTimer.setSingleShot(true);
    connect(&searchTimer, &QTimer::timeout, this, &SuggestDataInput::fetchRows);
    connect(edit, &QLineEdit::textEdited, this, [this](const QString &text) {
        isTyped = true;
        isCommittedByEnter = false;
        finishValidation(false);
        search(text);
    });
    connect(edit, &QLineEdit::inputRejected, this,
            [this] { showFieldHint(this, Language::text("qod_input_invalid")); });
    connect(CodeTableCache::instance(), &CodeTableCache::changed, this, [this] {
        isOutdated = true;
        if (isDropDownOpen())
            fetchRows();
    });
    followLanguage(this, [this] {
        if (!items.isEmpty() && !isTyped)
            textInput->setTranslate(descriptionOf(this->list, items));
    });
}

SuggestDataInput::~SuggestDataInput() = default;

SuggestDataGrid *SuggestDataInput::panel()
{
    if (!grid) {
        grid = new SuggestDataGrid(list, this);
        grid->hide();
        grid->setSuggestDatas(candidates, loadedForText.has_value());
        connect(grid, &SuggestDataGrid::selected, this, [this] {
            acceptSelection();
            picked();
        });
        connect(grid, &SuggestDataGrid::categoryOpened, edit, &QLineEdit::selectAll);
        connect(this, &DropField::dropDownClosed, grid, &SuggestDataGrid::closed);
    }
    return grid;
}

void SuggestDataInput::setText(const QString &text)
{
    // What the workstation offers itself may go by what other fields hold by now.
    const bool isOld = source.rows && !text.isEmpty() && candidates.find(text, nullptr).isEmpty();
    if (!source.dependsOnText && (isOld || (!text.isEmpty() && !loadedForText && !requestedText)))
        fetchRows();
    finishValidation(false); // what was typed is gone
    if (text.isEmpty())
        clearFieldError(this);
    unknownCodes.clear();
    const bool isOfOther = isOld && source.dependsOnText; // what is listed, and stays
    showValue(text, (isOfOther ? CodeLookup(list, source.rows(text).rows) : candidates).find(text, &unknownCodes));
    reportedValue = {text, items};
}

void SuggestDataInput::setItems(const QVariantList &rows)
{
    if (items == rows)
        return;
    items = rows;
    Q_EMIT selectedItemChanged();
}

void SuggestDataInput::showValue(const QString &text, const QVariantList &rows)
{
    // Records that arrive leave the cursor where it is.
    const bool touches = isTyped || text != edit->text();
    isTyped = isCommittedByEnter = false;
    lastValidValue = {text, rows};
    keyword = text;
    searchTimer.stop();
    if (touches) {
        edit->setText(text);
        if (edit->hasFocus())
            edit->selectAll();
    }
    latestTranslation.discardPending();
    textInput->setTranslate(descriptionOf(list, rows));
    if (rows.isEmpty() && !text.isEmpty() && list.translate)
        list.translate(text, {this, latestTranslation([this](const QString &name) { textInput->setTranslate(name); })});
    setItems(rows);
    if (list.multiple)
        resetTicks();
    finishValidation(true);
}

QString SuggestDataInput::displayText(const QString &codes) const
{
    const auto names = list.hidesCode ? descriptionOf(list, candidates.find(codes, nullptr)) : QString();
    return names.isEmpty() ? codes : names;
}

void SuggestDataInput::resetTicks()
{
    if (grid && !isDropDownOpen())
        grid->open(text(), isTyped);
}

void SuggestDataInput::finishValidation(bool isGood)
{
    if (std::exchange(isValidating, false))
        Q_EMIT validated(isGood);
}

// For who waits: what comes of the answer stands by then, since they hear of it later.
void SuggestDataInput::finishFetching()
{
    requestedText.reset();
    if (!isValidating)
        Q_EMIT validated(true);
}

void SuggestDataInput::showInvalidCode(const QString &typed)
{
    if (auto *form = StepContainer::of(this); form && !isVisible())
        form->showStepOf(this);
    rejectField(this, LanguageUtil::getMessage(Language::text("code_not_in_list"), typed));
}

void SuggestDataInput::notifyChanged()
{
    const Value now(text(), items);
    if (now == reportedValue)
        return;
    reportedValue = now;
    const ActionScope change({}, fieldChangeToken(this));
    Q_EMIT changed();
}

void SuggestDataInput::setSuggestDatas(const SuggestDatas &rows)
{
    const bool same = loadedForText && candidates.rows() == rows.rows;
    loadedForText = requestedText.value_or(text());
    finishFetching();
    if (!same) {
        candidates = CodeLookup(list, rows.rows);
        if (grid)
            grid->setSuggestDatas(candidates);
    }
    updateListVisibility();
    if (isValidating) {
        if (!commitTypedCode() && heldKeys) {
            TypeAhead::discardQueue();
            edit->setFocus(Qt::PopupFocusReason);
        }
    } else if (!same && !isTyped && !text().isEmpty() && (items.isEmpty() || !source.dependsOnText))
        setText(text());
    heldKeys.reset();
}

void SuggestDataInput::invalidateSuggestDatas()
{
    latest.discardPending();
    finishFetching();
    loadedForText.reset();
    candidates = CodeLookup(list);
    if (grid)
        grid->setSuggestDatas(candidates, false);
    if (isDropDownOpen() || isValidating) // what was typed still waits for its records
        fetchRows();
}

void SuggestDataInput::fetchRows()
{
    searchTimer.stop();
    isOutdated = false;
    const auto typed = text().trimmed(); // what is pasted may bring blanks
    if (source.rows)
        setSuggestDatas(source.rows(isTyped ? typed : QString())); // beside what stands there all are offered
    if (!source.fetch)
        return;
    requestedText = text();
    const auto answer = latest([this](const std::optional<SuggestDatas> &rows) {
        if (rows) {
            setSuggestDatas(*rows);
            // Nobody has looked for anything yet, and no box above the list could find more.
            if (list.isServerSearch && !list.controls && text().isEmpty() && candidates.rows().isEmpty())
                closeDropDown();
            return;
        }
        finishFetching();
        if (heldKeys)
            TypeAhead::discardQueue();
        heldKeys.reset();
        // Nobody knows whether the code is good: it stays, without a description.
        if (isValidating) {
            finishValidation(true);
            showValue(text(), {});
            notifyChanged();
        }
    });
    const BackgroundScope background({this, [this, answer](const Fault &fault) {
                                          // An empty list would say that there is nothing; the next opening asks again.
                                          if (isDropDownOpen() && !list.acceptsAnyText) {
                                              closeDropDown();
                                              if (fault.kind != Fault::NoSession) // the lock window says it already
                                                  showFieldHint(this, fault.faultString);
                                          }
                                          answer(std::nullopt);
                                      }});
    source.fetch(typed, {this, [answer](const SuggestDatas &rows) { answer(std::optional(rows)); }});
}

// Whether the records at hand are those for the text.
bool SuggestDataInput::hasCurrentRows() const
{
    return loadedForText && (!source.dependsOnText || loadedForText == text());
}

void SuggestDataInput::search(const QString &text)
{
    if (text == keyword)
        return;
    keyword = text;
    if (!edit->hasFocus())
        return;
    // Any text will do here: the list comes only when it has something to offer.
    if (!isDropDownOpen() && !list.acceptsAnyText)
        return openDropDown(DropDown::Automatic);
    updateSuggestions();
    updateListVisibility();
}

void SuggestDataInput::updateSuggestions()
{
    panel()->open(text(), isTyped);
    if (isTyped && hasCurrentRows() && !isOutdated) {
        // The question that is still out was for another text.
        if (source.dependsOnText) {
            latest.discardPending();
            requestedText.reset();
        }
        return;
    }
    if (isTyped && requestedText && !source.dependsOnText)
        return; // the whole list is on its way
    if (isTyped && delay > 0 && source.fetch)
        searchTimer.start(delay);
    else
        fetchRows();
}

void SuggestDataInput::updateListVisibility()
{
    if (!list.acceptsAnyText || !isTyped || !edit->hasFocus() || !hasCurrentRows())
        return;
    const bool some = !candidates.rows().isEmpty();
    if (some != isDropDownOpen())
        some ? openDropDown(DropDown::Automatic) : closeDropDown();
}

void SuggestDataInput::fillPanel()
{
    if (preOpenWndFunction)
        runCatchingErrors(preOpenWndFunction);
    keyword = text();
    updateSuggestions();
}

void SuggestDataInput::commitText()
{
    commitTypedCode();
    heldKeys.reset();
}

bool SuggestDataInput::keyPress(QKeyEvent *key)
{
    // On a screen F1 belongs to the search.
    if (key->key() == Qt::Key_Down && !isDropDownOpen()) {
        openDropDown();
        return isDropDownOpen();
    }
    // What is chosen by these, and everything after it, needs the records.
    const auto is = [key](std::initializer_list<int> keys) {
        return std::find(keys.begin(), keys.end(), key->key()) != keys.end();
    };
    const bool chooses = isDropDownOpen() && is({Qt::Key_Down, Qt::Key_Up, Qt::Key_PageDown});
    const bool byTab = is({Qt::Key_Tab, Qt::Key_Backtab});
    const bool leaves = waitsForRecord && isTyped && (byTab || is({Qt::Key_Return, Qt::Key_Enter}));
    // Those of an older list may do.
    const bool lacks = !hasCurrentRows() || (leaves && !text().isEmpty() && candidates.find(text(), nullptr).isEmpty());
    if ((chooses || leaves) && lacks && (requestedText || searchTimer.isActive())) {
        heldKeys = TypeAhead::pause(this, *key);
        isCommittedByEnter = leaves && !byTab;
        return true;
    }
    // Of several that were found the user has to see the names, and nothing typed since goes elsewhere.
    if (std::exchange(isCommittedByEnter, false) && leaves && list.isServerSearch && isDropDownOpen() &&
        candidates.rows().size() > 1 && candidates.find(text(), nullptr).isEmpty()) {
        TypeAhead::discardQueue();
        return true;
    }
    if (isDropDownOpen() && panel()->transfer_keyDownHandler(key))
        return true;
    if (leaves && byTab) {
        const bool isSettled = commitTypedCode();
        if (!Popup::covers(this))
            return !isSettled;
        closeDropDown(); // what was chosen is asked about first, and the focus comes back
        return true;
    }
    if (key->key() != Qt::Key_Return && key->key() != Qt::Key_Enter)
        return false;
    // Who asks for the list of an empty field means to choose from it: the first one, unless another is.
    if (isDropDownOpen() && list.acceptsAnyText && !showWhenFocusIn && text().isEmpty() && hasCurrentRows() &&
        !panel()->isChosenByUser()) {
        QKeyEvent down(QEvent::KeyPress, Qt::Key_Down, {});
        panel()->transfer_keyDownHandler(&down);
    }
    const bool chosen = isDropDownOpen() && panel()->isChosenByUser();
    // While the records for this text are on their way, only the text itself counts.
    const bool offered = isDropDownOpen() && !list.multiple && !list.acceptsAnyText && hasCurrentRows() &&
                         !panel()->selectedItems().isEmpty();
    // A room that is taken isn't the beginning of another one.
    const auto typed = text().trimmed();
    const bool isBeginning = isTyped && offered && !chosen && !candidates.find(typed).isValid();
    if (isBeginning && list.exists && checkedCode.first != typed) {
        heldKeys = TypeAhead::pause(this, *key);
        list.exists(typed, {this, [this, typed](bool exists) {
                                checkedCode = {typed, exists};
                                heldKeys.reset();
                            }});
        return true;
    }
    const bool isWhole = isBeginning && (list.exists ? std::exchange(checkedCode, {}).second
                                                     : isKnownCode(list, typed, panel()->selectedItems().first()));
    closeDropDown();
    if (chosen || (isTyped && offered && !isWhole))
        acceptSelection();
    // Enter may start what the dialog is for, which needs the code.
    isCommittedByEnter = isTyped;
    return !commitTypedCode();
}

void SuggestDataInput::acceptSelection()
{
    const auto rows = panel()->selectedItems();
    if (rows.isEmpty() && !list.multiple)
        return commitText();
    // What the hotel has stopped can't be ticked, and stays unless it was typed over.
    QStringList codes, typed;
    if (list.multiple) {
        candidates.find(lastValidValue.first, &codes);
        candidates.find(text(), &typed);
        codes.removeIf([&](const QString &code) { return !typed.contains(code); });
    }
    unlistedCodes = codes.join(u',');
    if (!rows.isEmpty())
        codes.prepend(codesOf(list, rows));
    unknownCodes.clear();
    clearFieldError(this); // it may be the one that stands there
    showValue(codes.join(u','), rows);
    notifyChanged();
}

bool SuggestDataInput::commitBeforeCommand(const QKeyEvent &command)
{
    // Function keys save nothing.
    if (command.key() >= Qt::Key_Escape && command.key() != Qt::Key_Return)
        return true;
    const bool good = commitTypedCode();
    if (isValidating)
        heldKeys = TypeAhead::pause(this, command);
    else if (!good && !focusInvalidField(this))
        edit->setFocus(Qt::PopupFocusReason);
    return good && !isValidating;
}

// Makes the typed text the value, or refuses it and answers false.
bool SuggestDataInput::commitTypedCode()
{
    // Ticked boxes are a choice, however the field is left.
    if (list.multiple && grid && grid->isChosenByUser())
        acceptSelection();
    // Who has opened the bank cards doesn't mean the cash that still stands in the field.
    if (!isTyped && grid && grid->isInCategory()) {
        const auto category = descriptionOf(list, grid->selectedItems());
        grid->open(text(), false);
        rejectLeftField(this, category + ": " + Language::text("pay_choose_entry"));
        return false;
    }
    if (!isTyped)
        return true;
    auto typed = text().trimmed();
    unknownCodes.clear();
    // The text counts, and no row that was looked at on the way.
    if (grid)
        grid->open(typed, true);
    if (typed == lastValidValue.first) {
        clearFieldError(this);                            // one that was refused before is put right
        const auto now = candidates.find(typed, nullptr); // may be another thing with the same code
        showValue(typed, now.isEmpty() ? lastValidValue.second : now);
        notifyChanged();
        return true;
    }
    auto rows = candidates.find(typed, &unknownCodes);
    // There is nothing to choose between: it was in sight, or Enter has waited for it. A button that was pressed before
    // would post on an account that nobody has seen.
    if ((isCommittedByEnter || (acceptsSingleMatch && !isValidating)) && !typed.isEmpty() && list.isServerSearch &&
        rows.isEmpty() && hasCurrentRows() && candidates.rows().size() == 1) {
        rows = candidates.rows();
        unknownCodes.clear();
    }
    // Nobody knows companies by their number. A guest whom the server has found has to be chosen.
    const bool hasNames = !list.isServerSearch || list.translate;
    if (const auto named = rows.isEmpty() && hasNames ? candidates.findByDescription(typed) : QVariant();
        named.isValid()) {
        rows = {named};
        typed = codesOf(list, rows);
        unknownCodes.clear();
    }
    if (list.acceptsAnyText)
        unknownCodes.clear();
    else if (!unknownCodes.isEmpty() && (!hasCurrentRows() || requestedText)) {
        isValidating = true;
        if (!requestedText || (source.dependsOnText && requestedText != text()))
            fetchRows();
        return true;
    }
    // A number that the list lacks may be a code; a name isn't.
    bool isNumber;
    typed.toDouble(&isNumber);
    const bool mayBeCode = isNumber || !list.hidesCode || typed.isEmpty();
    if (list.acceptsUnlisted && mayBeCode) {
        // Known ones are written as the list has them.
        auto codes = list.multiple ? typed.split(u',', Qt::SkipEmptyParts) : QStringList{typed};
        for (auto &code : codes)
            if (const auto row = candidates.find(code.trimmed()); row.isValid())
                code = codesOf(list, {row});
        unknownCodes.clear();
        showValue(codes.join(u','), rows);
        notifyChanged();
        return true;
    }
    const auto wrong = list.translate && mayBeCode ? QStringList() : unknownCodes;
    if (!wrong.isEmpty())
        finishValidation(revertsSilently);
    if (!wrong.isEmpty() && rows.isEmpty()) {
        // The field's records may have come only now.
        const auto [code, known] = lastValidValue;
        unknownCodes.clear();
        showValue(code, known.isEmpty() ? candidates.find(code, nullptr) : known);
        if (isDropDownOpen())
            updateSuggestions(); // what is listed goes with the text that stands there again
    } else {
        showValue(unknownCodes.isEmpty() && !list.acceptsAnyText ? codesOf(list, rows) : typed, rows);
    }
    notifyChanged();
    if (wrong.isEmpty() || revertsSilently)
        return true;
    rejectLeftField(this, LanguageUtil::getMessage(Language::text("code_not_in_list"), wrong.join(u',')));
    if (edit->hasFocus())                                         // else they go on in the next field
        TypeAhead::rejectTyping({}, TypeAhead::shortTypingPause); // who looks up corrects it
    Q_EMIT codeRejected(wrong.first());
    return false;
}

void SuggestDataInput::clearValue()
{
    unknownCodes.clear();
    showValue({}, {});
    if (isDropDownOpen())
        updateSuggestions();
    notifyChanged();
}

CodeBaseInput::CodeBaseInput(const QString &parentCode, QWidget *parent)
    : SuggestDataInput(
          SuggestCodeBase, [parentCode] { return LocalDBUtil::getCodeBaseByParentCode(parentCode); }, parent)
{}
