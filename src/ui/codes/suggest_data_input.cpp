#include "ui/codes/suggest_data_input.h"

#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "local/codes/code_lists.h"
#include "local/codes/code_rows.h"
#include "remote/background.h"
#include "ui/codes/suggest_lists.h"
#include "ui/forms/control.h"
#include "ui/forms/refusal.h"
#include "ui/forms/step_form.h"
#include "ui/hands/typed_ahead.h"
#include "ui/theme/texts.h"

#include <QKeyEvent>

SuggestSource serverList(const QString &list, const QString &condition)
{
    return [=](const SuggestAnswer &answer) { FCommonFacadeService::listBySyslistMeta({}, list, condition, answer); };
}

SuggestDataInput::SuggestDataInput(const CodeList &list, SuggestSource source, QWidget *parent)
    : DropField(new TranslateInput(list.hidesCode),
                {.button = DropPolicy::Empties, .openKey = Qt::Key_F1, .closeKey = {}, .opensReadOnly = false}, parent)
    , holdsKeys(list.found)
    , textInput(static_cast<TranslateInput *>(edit))
    , list(list)
    , source(std::move(source))
    , candidates(list)
{
    textInput->takesInputMethod = list.takesNames();
    pause.setSingleShot(true);
    connect(&pause, &QTimer::timeout, this, &SuggestDataInput::ask);
    connect(edit, &QLineEdit::textEdited, this, [this](const QString &text) {
        isTyped = true;
        entered = false;
        endSettling(false);
        search(text);
    });
    connect(edit, &QLineEdit::inputRejected, this, [this] { remark(this, Language::text("qod_input_invalid")); });
    connect(CodeRows::object(), &CodeRows::changed, this, [this] {
        isOld = true;
        if (isDropDownOpen())
            ask();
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
        grid->setSuggestDatas(candidates, answered.has_value());
        connect(grid, &SuggestDataGrid::selected, this, [this] {
            take();
            picked();
        });
        connect(grid, &SuggestDataGrid::browsed, edit, &QLineEdit::selectAll);
        connect(this, &DropField::dropDownClosed, grid, &SuggestDataGrid::closed);
    }
    return grid;
}

void SuggestDataInput::setText(const QString &text)
{
    // What the workstation offers itself may go by what other fields hold by now.
    const bool isOld = source.rows && !text.isEmpty() && candidates.find(text, nullptr).isEmpty();
    if (!source.byText && (isOld || (!text.isEmpty() && !answered && !asked)))
        ask();
    endSettling(false); // what was typed is gone
    if (text.isEmpty())
        acceptField(this);
    invalid.clear();
    const bool isOfOther = isOld && source.byText; // what is listed, and stays
    show(text, (isOfOther ? Candidates(list, source.rows(text).rows) : candidates).find(text, &invalid));
    reported = {text, items};
}

void SuggestDataInput::setItems(const QVariantList &rows)
{
    if (items == rows)
        return;
    items = rows;
    Q_EMIT selectedItemChanged();
}

void SuggestDataInput::show(const QString &text, const QVariantList &rows)
{
    // Records that arrive leave the cursor where it is.
    const bool touches = isTyped || text != edit->text();
    isTyped = entered = false;
    lastGood = {text, rows};
    keyword = text;
    pause.stop();
    if (touches) {
        edit->setText(text);
        if (edit->hasFocus())
            edit->selectAll();
    }
    latestTranslation.forget();
    textInput->setTranslate(descriptionOf(list, rows));
    if (rows.isEmpty() && !text.isEmpty() && list.translate)
        list.translate(text, {this, latestTranslation([this](const QString &name) { textInput->setTranslate(name); })});
    setItems(rows);
    if (list.multiple)
        forgetTicks();
    endSettling(true);
}

QString SuggestDataInput::reads(const QString &codes) const
{
    const auto names = list.hidesCode ? descriptionOf(list, candidates.find(codes, nullptr)) : QString();
    return names.isEmpty() ? codes : names;
}

void SuggestDataInput::forgetTicks()
{
    if (grid && !isDropDownOpen())
        grid->open(text(), isTyped);
}

void SuggestDataInput::endSettling(bool isGood)
{
    if (std::exchange(settling, false))
        Q_EMIT settled(isGood);
}

// For who waits: what comes of the answer stands by then, since they hear of it later.
void SuggestDataInput::endAsking()
{
    asked.reset();
    if (!settling)
        Q_EMIT settled(true);
}

void SuggestDataInput::refuse(const QString &typed)
{
    if (auto *form = StepContainer::of(this); form && !isVisible())
        form->showStepOf(this);
    refuseField(this, LanguageUtil::getMessage(Language::text("code_not_in_list"), typed));
}

void SuggestDataInput::report()
{
    const Value now(text(), items);
    if (now == reported)
        return;
    reported = now;
    const OnBehalf change({}, whatFollows(this));
    Q_EMIT changed();
}

void SuggestDataInput::setSuggestDatas(const SuggestDatas &rows)
{
    const bool same = answered && candidates.rows() == rows.rows;
    answered = asked.value_or(text());
    endAsking();
    if (!same) {
        candidates = Candidates(list, rows.rows);
        if (grid)
            grid->setSuggestDatas(candidates);
    }
    offer();
    if (settling) {
        if (!settle() && held) {
            TypedAhead::forget();
            edit->setFocus(Qt::PopupFocusReason);
        }
    } else if (!same && !isTyped && !text().isEmpty() && (items.isEmpty() || !source.byText))
        setText(text());
    held.reset();
}

void SuggestDataInput::forgetSuggestDatas()
{
    latest.forget();
    endAsking();
    answered.reset();
    candidates = Candidates(list);
    if (grid)
        grid->setSuggestDatas(candidates, false);
    if (isDropDownOpen() || settling) // what was typed still waits for its records
        ask();
}

void SuggestDataInput::ask()
{
    pause.stop();
    isOld = false;
    const auto typed = text().trimmed(); // what is pasted may bring blanks
    if (source.rows)
        setSuggestDatas(source.rows(isTyped ? typed : QString())); // beside what stands there all are offered
    if (!source.ask)
        return;
    asked = text();
    const auto answer = latest([this](const std::optional<SuggestDatas> &rows) {
        if (rows) {
            setSuggestDatas(*rows);
            // Nobody has looked for anything yet, and no box above the list could find more.
            if (list.found && !list.controls && text().isEmpty() && candidates.rows().isEmpty())
                closeDropDown();
            return;
        }
        endAsking();
        if (held)
            TypedAhead::forget();
        held.reset();
        // Nobody knows whether the code is good: it stays, without a description.
        if (settling) {
            endSettling(true);
            show(text(), {});
            report();
        }
    });
    const Background background({this, [this, answer](const Fault &fault) {
                                     // An empty list would say that there is nothing; the next opening asks again.
                                     if (isDropDownOpen() && !list.free) {
                                         closeDropDown();
                                         if (fault.kind != Fault::Refused) // the lock window says it already
                                             remark(this, fault.faultString);
                                     }
                                     answer(std::nullopt);
                                 }});
    source.ask(typed, {this, [answer](const SuggestDatas &rows) { answer(std::optional(rows)); }});
}

// Whether the records at hand are those for the text.
bool SuggestDataInput::hasRows() const { return answered && (!source.byText || answered == text()); }

void SuggestDataInput::search(const QString &text)
{
    if (text == keyword)
        return;
    keyword = text;
    if (!edit->hasFocus())
        return;
    // Any text will do here: the list comes only when it has something to offer.
    if (!isDropDownOpen() && !list.free)
        return openDropDown(DropDown::Unasked);
    findRows();
    offer();
}

void SuggestDataInput::findRows()
{
    panel()->open(text(), isTyped);
    if (isTyped && hasRows() && !isOld) {
        // The question that is still out was for another text.
        if (source.byText) {
            latest.forget();
            asked.reset();
        }
        return;
    }
    if (isTyped && asked && !source.byText)
        return; // the whole list is on its way
    if (isTyped && delay > 0 && source.ask)
        pause.start(delay);
    else
        ask();
}

void SuggestDataInput::offer()
{
    if (!list.free || !isTyped || !edit->hasFocus() || !hasRows())
        return;
    const bool some = !candidates.rows().isEmpty();
    if (some != isDropDownOpen())
        some ? openDropDown(DropDown::Unasked) : closeDropDown();
}

void SuggestDataInput::opening()
{
    if (preOpenWndFunction)
        guarded(preOpenWndFunction);
    keyword = text();
    findRows();
}

void SuggestDataInput::left()
{
    settle();
    held.reset();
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
    const bool leaves = holdsKeys && isTyped && (byTab || is({Qt::Key_Return, Qt::Key_Enter}));
    // Those of an older list may do.
    const bool lacks = !hasRows() || (leaves && !text().isEmpty() && candidates.find(text(), nullptr).isEmpty());
    if ((chooses || leaves) && lacks && (asked || pause.isActive())) {
        held = TypedAhead::pause(this, *key);
        entered = leaves && !byTab;
        return true;
    }
    // Of several that were found the user has to see the names, and nothing typed since goes elsewhere.
    if (std::exchange(entered, false) && leaves && list.found && isDropDownOpen() && candidates.rows().size() > 1 &&
        candidates.find(text(), nullptr).isEmpty()) {
        TypedAhead::forget();
        return true;
    }
    if (isDropDownOpen() && panel()->transfer_keyDownHandler(key))
        return true;
    if (leaves && byTab) {
        const bool isSettled = settle();
        if (!Popup::covers(this))
            return !isSettled;
        closeDropDown(); // what was chosen is asked about first, and the focus comes back
        return true;
    }
    if (key->key() != Qt::Key_Return && key->key() != Qt::Key_Enter)
        return false;
    // Who asks for the list of an empty field means to choose from it: the first one, unless another is.
    if (isDropDownOpen() && list.free && !showWhenFocusIn && text().isEmpty() && hasRows() && !panel()->isTouched()) {
        QKeyEvent down(QEvent::KeyPress, Qt::Key_Down, {});
        panel()->transfer_keyDownHandler(&down);
    }
    const bool chosen = isDropDownOpen() && panel()->isTouched();
    // While the records for this text are on their way, only the text itself counts.
    const bool offered =
        isDropDownOpen() && !list.multiple && !list.free && hasRows() && !panel()->selectedItems().isEmpty();
    // A room that is taken isn't the beginning of another one.
    const auto typed = text().trimmed();
    const bool isBeginning = isTyped && offered && !chosen && !candidates.find(typed).isValid();
    if (isBeginning && list.exists && looked.first != typed) {
        held = TypedAhead::pause(this, *key);
        list.exists(typed, {this, [this, typed](bool exists) {
                                looked = {typed, exists};
                                held.reset();
                            }});
        return true;
    }
    const bool isWhole = isBeginning && (list.exists ? std::exchange(looked, {}).second
                                                     : isKept(list, typed, panel()->selectedItems().first()));
    closeDropDown();
    if (chosen || (isTyped && offered && !isWhole))
        take();
    // Enter may start what the dialog is for, which needs the code.
    entered = isTyped;
    return !settle();
}

void SuggestDataInput::take()
{
    const auto rows = panel()->selectedItems();
    if (rows.isEmpty() && !list.multiple)
        return left();
    // What the hotel has stopped can't be ticked, and stays unless it was typed over.
    QStringList codes, typed;
    if (list.multiple) {
        candidates.find(lastGood.first, &codes);
        candidates.find(text(), &typed);
        codes.removeIf([&](const QString &code) { return !typed.contains(code); });
    }
    kept = codes.join(u',');
    if (!rows.isEmpty())
        codes.prepend(codesOf(list, rows));
    invalid.clear();
    acceptField(this); // it may be the one that stands there
    show(codes.join(u','), rows);
    report();
}

bool SuggestDataInput::settledFor(const QKeyEvent &command)
{
    // Function keys save nothing.
    if (command.key() >= Qt::Key_Escape && command.key() != Qt::Key_Return)
        return true;
    const bool good = settle();
    if (settling)
        held = TypedAhead::pause(this, command);
    else if (!good && !returnToLeft(this))
        edit->setFocus(Qt::PopupFocusReason);
    return good && !settling;
}

// Makes the typed text the value, or refuses it and answers false.
bool SuggestDataInput::settle()
{
    // Ticked boxes are a choice, however the field is left.
    if (list.multiple && grid && grid->isTouched())
        take();
    // Who has opened the bank cards doesn't mean the cash that still stands in the field.
    if (!isTyped && grid && grid->isInCategory()) {
        const auto category = descriptionOf(list, grid->selectedItems());
        grid->open(text(), false);
        refuseLeft(this, category + ": " + Language::text("pay_choose_entry"));
        return false;
    }
    if (!isTyped)
        return true;
    auto typed = text().trimmed();
    invalid.clear();
    // The text counts, and no row that was looked at on the way.
    if (grid)
        grid->open(typed, true);
    if (typed == lastGood.first) {
        acceptField(this);                                // one that was refused before is put right
        const auto now = candidates.find(typed, nullptr); // may be another thing with the same code
        show(typed, now.isEmpty() ? lastGood.second : now);
        report();
        return true;
    }
    auto rows = candidates.find(typed, &invalid);
    // There is nothing to choose between: it was in sight, or Enter has waited for it. A button that was pressed before
    // would post on an account that nobody has seen.
    if ((entered || (takesOnlyOne && !settling)) && !typed.isEmpty() && list.found && rows.isEmpty() && hasRows() &&
        candidates.rows().size() == 1) {
        rows = candidates.rows();
        invalid.clear();
    }
    // Nobody knows companies by their number. A guest whom the server has found has to be chosen.
    const bool hasNames = !list.found || list.translate;
    if (const auto named = rows.isEmpty() && hasNames ? candidates.named(typed) : QVariant(); named.isValid()) {
        rows = {named};
        typed = codesOf(list, rows);
        invalid.clear();
    }
    if (list.free)
        invalid.clear();
    else if (!invalid.isEmpty() && (!hasRows() || asked)) {
        settling = true;
        if (!asked || (source.byText && asked != text()))
            ask();
        return true;
    }
    // A number that the list lacks may be a code; a name isn't.
    bool isNumber;
    typed.toDouble(&isNumber);
    const bool mayBeCode = isNumber || !list.hidesCode || typed.isEmpty();
    if (list.others && mayBeCode) {
        // Known ones are written as the list has them.
        auto codes = list.multiple ? typed.split(u',', Qt::SkipEmptyParts) : QStringList{typed};
        for (auto &code : codes)
            if (const auto row = candidates.find(code.trimmed()); row.isValid())
                code = codesOf(list, {row});
        invalid.clear();
        show(codes.join(u','), rows);
        report();
        return true;
    }
    const auto wrong = list.translate && mayBeCode ? QStringList() : invalid;
    if (!wrong.isEmpty())
        endSettling(isSilent);
    if (!wrong.isEmpty() && rows.isEmpty()) {
        // The field's records may have come only now.
        const auto [code, known] = lastGood;
        invalid.clear();
        show(code, known.isEmpty() ? candidates.find(code, nullptr) : known);
        if (isDropDownOpen())
            findRows(); // what is listed goes with the text that stands there again
    } else {
        show(invalid.isEmpty() && !list.free ? codesOf(list, rows) : typed, rows);
    }
    report();
    if (wrong.isEmpty() || isSilent)
        return true;
    refuseLeft(this, LanguageUtil::getMessage(Language::text("code_not_in_list"), wrong.join(u',')));
    if (edit->hasFocus())                         // else they go on in the next field
        TypedAhead::refuse({}, TypedAhead::rest); // who looks up corrects it
    Q_EMIT refused(wrong.first());
    return false;
}

void SuggestDataInput::emptied()
{
    invalid.clear();
    show({}, {});
    if (isDropDownOpen())
        findRows();
    report();
}

CodeBaseInput::CodeBaseInput(const QString &parentCode, QWidget *parent)
    : SuggestDataInput(
          SuggestCodeBase, [parentCode] { return LocalDBUtil::getCodeBaseByParentCode(parentCode); }, parent)
{}
