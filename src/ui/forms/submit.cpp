#include "base/rows.h"
#include "hotel/staff/session.h"
#include "remote/call_context.h"
#include "remote/service.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/forms/control.h"
#include "ui/forms/field_table.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/popup.h"

#include <QApplication>
#include <QComboBox>
#include <QLineEdit>
#include <QPointer>

// The parts of FieldTable that submit a form: they wait for replies, collect the edits, and merge them into the record
// that the server has.

namespace {

// Returns the id of the record. If it has none, returns the id of one of its parts, such as "masterBase".
QString recordIdText(const QVariant &record)
{
    if (const auto id = value(record, "id"); id.isValid())
        return valueToText(id);
    const auto *type = RecordType::of(record.metaType());
    const bool isSingleRecord = type && type->type == record.metaType(); // and not a list of records
    if (!isSingleRecord)
        return {};
    for (const auto &part : type->fields) {
        if (part.kind != RecordField::Nested)
            continue;
        if (const auto id = value(part.value(record.constData()), "id"); id.isValid())
            return valueToText(id);
    }
    return {};
}

// Whether a colleague has changed the value since it was shown, and not to the one that the user has entered.
bool isConflict(const FormEdits::Edit &edit, const QVariant &serverValue)
{
    // Converted to the type of the edited value, so that the number 5 and the text "5" are equal.
    QVariant convertedServerValue(edit.editedValue.metaType());
    convertAndAssign(convertedServerValue.metaType(), convertedServerValue.data(), serverValue);
    return !edit.isCheckBox && serverValue != edit.originalValue && convertedServerValue != edit.editedValue;
}

QString formatFieldValueForDisplay(const QWidget *control, const QVariant &value)
{
    if (value.typeId() == QMetaType::QDateTime) {
        const bool isDay = value.toDateTime().time() == QTime(0, 0);
        return value.toDateTime().toString(isDay ? u"yyyy-MM-dd" : u"yyyy-MM-dd HH:mm");
    }
    const auto text = valueToText(value);
    const auto *choice = qobject_cast<const QComboBox *>(control);
    const int itemIndex = choice ? choice->findData(text) : -1;
    if (itemIndex >= 0)
        return choice->itemText(itemIndex);
    const auto *codes = qobject_cast<const SuggestDataInput *>(control);
    return codes ? codes->displayText(text) : text;
}

// Returns the caption of the field with the server's value, such as "Market: Tour group".
QString describeServerValue(const FormEdits::Edit &edit, const QVariant &serverRecord)
{
    const auto *control = edit.form ? edit.form->control(edit.name) : nullptr;
    const auto captionPrefix = edit.caption.isEmpty() ? QString() : edit.caption + ": ";
    return captionPrefix + formatFieldValueForDisplay(control, value(serverRecord, edit.name));
}

// Blocks the window while the list that contains a typed code is loading.
class CodeListWait : public QObject
{
public:
    CodeListWait(SuggestDataInput *code, const std::function<void()> &handleCancelledByUser)
        : QObject(code)
    {
        const auto endWait = [=, this] { endAndRun(handleCancelledByUser); };
        windowBlockingToken = Service::createWindowBlockingToken({this, endWait});
    }
    // Does nothing if the wait has already ended.
    void endAndRun(const std::function<void()> &next)
    {
        inputPauseToken.reset();
        deleteLater();
        const bool wasWaiting = windowBlockingToken != nullptr;
        windowBlockingToken.reset();
        if (wasWaiting)
            next();
    }

private:
    WindowBlockingToken windowBlockingToken;
    std::shared_ptr<void> inputPauseToken = TypeAhead::pauseInput();
};

} // namespace

// Tracks the pending requests that edits of fields have triggered.
class FieldRequestTracker : public QObject
{
    Q_OBJECT

public:
    static FieldRequestTracker *instance()
    {
        // The object is never deleted, because some tokens still exist when the program ends.
        static auto *const tracker = new FieldRequestTracker;
        return tracker;
    }

    std::shared_ptr<void> findOrCreateSubmitDelayToken(const QWidget *field)
    {
        const auto pending = pendingFields.value(field);
        if (const auto token = pending.token.lock(); token && pending.field)
            return token;
        // Each request of the field holds a copy of the token. When the last one is destroyed, this function is called.
        const auto handleRequestsEnded = [field](void *) {
            // If the field was deleted, a new one may have the same address. Its entry stays while its token exists.
            if (instance()->pendingFields.value(field).token.expired())
                instance()->pendingFields.remove(field);
            Q_EMIT instance()->requestEnded();
        };
        const std::shared_ptr<void> token(this, handleRequestsEnded);
        pendingFields.insert(field, {field, token});
        return token;
    }

    bool hasPendingRequestIn(const QWidget *part) const
    {
        return std::ranges::any_of(pendingFields, [part](const PendingField &pending) {
            return pending.field && !pending.token.expired() &&
                   (pending.field == part || part->isAncestorOf(pending.field));
        });
    }

Q_SIGNALS:
    void requestEnded();

private:
    struct PendingField
    {
        QPointer<const QWidget> field; // null if the field was deleted before the reply
        std::weak_ptr<void> token;
    };
    QHash<const QWidget *, PendingField> pendingFields;
};

std::shared_ptr<void> createSubmitDelayToken(const QWidget *field)
{
    return FieldRequestTracker::instance()->findOrCreateSubmitDelayToken(field);
}

// Waits for all requests that edits in some parts of a screen have triggered, and then continues the submit. If the
// user submits the same form again meanwhile, that has no effect.
class PendingSubmit : public QObject
{
    Q_OBJECT

public:
    static void start(const QWidgetList &parts, const std::function<void()> &reportEdits,
                      const std::function<void()> &finishSubmit)
    {
        if (parts.isEmpty())
            return finishSubmit();
        auto *part = parts.first();
        if (part->findChild<PendingSubmit *>({}, Qt::FindDirectChildrenOnly))
            return;
        // While an edit is handled, the current scope holds a token that delays submits. If the edit itself starts this
        // submit, it would wait for its own token. So it gets a new scope without a token.
        const ActionCallScope actionScope(ActionCallScope::current().failureCallback);
        auto *submit = new PendingSubmit(parts, reportEdits, bindToCallContext(finishSubmit));
        submit->continueIfReady();
    }

private:
    PendingSubmit(const QWidgetList &parts, const std::function<void()> &reportEdits,
                  const std::function<void()> &finishSubmit)
        : QObject(parts.first())
        , submittedParts(parts.begin(), parts.end())
        , reportEdits(reportEdits)
        , finishSubmit(finishSubmit)
    {
        // Queued, so that the code that handles the reply runs to its end first.
        connect(FieldRequestTracker::instance(), &FieldRequestTracker::requestEnded, this,
                &PendingSubmit::continueIfReady, Qt::QueuedConnection);
        // If a question or window opens above the form, the submit is cancelled.
        Popup::connectToPopupChanges(this, [this] {
            if (!hasEnded && Popup::isCoveredByModalPopup(firstSubmittedPart()))
                end();
        });
    }

    QWidget *firstSubmittedPart() const { return static_cast<QWidget *>(parent()); }

    // Called at the start and again after each awaited reply, until no reply is missing any more.
    void continueIfReady()
    {
        // While a code is being validated, nothing has to be checked.
        if (awaitedCodeField || hasEnded)
            return;
        const UserActionScope userActionScope(userAction);
        reportEdits();
        if (hasEnded) // an edit has opened a question
            return;
        if (focusFirstInvalidPart())
            return end();
        for (const auto &part : std::as_const(submittedParts))
            if (auto *code = findFieldBeingValidated(part))
                return blockInputUntilReady(code);
        for (const auto &part : std::as_const(submittedParts))
            if (part && FieldRequestTracker::instance()->hasPendingRequestIn(part))
                return blockInputUntilReady();
        end();
        finishSubmit();
    }

    bool focusFirstInvalidPart() const
    {
        return std::ranges::any_of(submittedParts,
                                   [](const auto &part) { return part && focusFirstInvalidField(part); });
    }

    static SuggestDataInput *findFieldBeingValidated(QWidget *part)
    {
        if (!part) // deleted during the wait
            return nullptr;
        auto codes = part->findChildren<SuggestDataInput *>();
        codes << qobject_cast<SuggestDataInput *>(part); // null if it is another control
        const auto found =
            std::ranges::find_if(codes, [](const auto *code) { return code && code->isValidationPending(); });
        return found == codes.end() ? nullptr : *found;
    }

    void blockInputUntilReady(SuggestDataInput *code = nullptr)
    {
        if (!windowBlockingToken) {
            const auto handleCancelledByUser = [this] { end(); };
            windowBlockingToken = Service::createWindowBlockingToken({this, handleCancelledByUser});
            inputPauseToken = TypeAhead::pauseInput(firstSubmittedPart());
        }
        if (!code) // the signal requestEnded() continues the submit
            return;
        awaitedCodeField = code;
        const auto handleValidation = [this](bool isValid) {
            awaitedCodeField = nullptr;
            if (isValid)
                return continueIfReady();
            const UserActionScope userActionScope(userAction);
            end();
            focusFirstInvalidPart();
        };
        connect(code, &SuggestDataInput::validated, this, handleValidation,
                Qt::ConnectionType(Qt::QueuedConnection | Qt::SingleShotConnection));
        // A table closes the editor of a cell whose code is unchanged, without waiting for its validation.
        connect(code, &QObject::destroyed, this, &PendingSubmit::continueIfReady, Qt::QueuedConnection);
    }

    void end()
    {
        hasEnded = true;
        windowBlockingToken.reset();
        inputPauseToken.reset();
        setParent(nullptr); // so that start() doesn't find this object any more
        deleteLater();
    }

    const QList<QPointer<QWidget>> submittedParts; // null if deleted during the wait
    const std::function<void()> reportEdits, finishSubmit;
    const UserActionId userAction = UserActionId::current(); // the key press or click that has started the submit
    WindowBlockingToken windowBlockingToken;
    std::shared_ptr<void> inputPauseToken;
    QPointer<SuggestDataInput> awaitedCodeField;
    bool hasEnded = false;
};

void FieldTable::finishEdits(QWidget *screen, const Callback<> &then)
{
    const auto reportEdits = [screen] {
        const auto isOnScreen = [screen](const Field &field) { return screen->isAncestorOf(field.control); };
        for (const auto &form : std::as_const(allFieldTables))
            if (form && std::ranges::any_of(form->fields, isOnScreen))
                form->reportEdits();
    };
    // A line edit emits editingFinished() when it loses the focus. After a keyboard shortcut it still has the focus, so
    // the signal is emitted here.
    auto *focusedLine = qobject_cast<QLineEdit *>(QApplication::focusWidget());
    if (focusedLine && screen->isAncestorOf(focusedLine))
        Q_EMIT focusedLine->editingFinished();
    PendingSubmit::start({screen}, reportEdits, then);
}

void FieldTable::runAfterCodesLoaded(QWidget *screen, const Callback<> &then)
{
    const auto codes = screen->findChildren<SuggestDataInput *>();
    const auto pendingCode = std::ranges::find_if(codes, &SuggestDataInput::isTypedCodePending);
    if (pendingCode == codes.end())
        return then();
    auto *listWait = new CodeListWait(*pendingCode, then); // also calls `then` if the user cancels the wait
    const auto waitForOtherCodes = [=] { listWait->endAndRun([=] { runAfterCodesLoaded(screen, then); }); };
    connect(*pendingCode, &SuggestDataInput::validated, listWait, waitForOtherCodes, Qt::QueuedConnection);
}

void FieldTable::submit(const QList<FieldTable *> &forms, const Callback<FormEdits> &then)
{
    QWidgetList controls;
    for (const auto *form : forms)
        for (const auto &field : form->fields)
            controls << field.control;
    const auto allForms = listFormsAndInnerForms(forms);
    // Calls the `onEdited` rule of each field that the user has edited, if this hasn't happened yet.
    const auto reportEdits = [allForms] {
        for (auto *form : allForms)
            form->reportEdits();
    };
    const auto finishSubmit = [allForms, then, id = recordIdText(forms.first()->shownRecord)] {
        // During the wait, the form may have changed to another record, whose fields the user hasn't submitted.
        const bool showsSameRecord = recordIdText(allForms.first()->shownRecord) == id;
        if (showsSameRecord)
            validateAndPassEdits(allForms, then);
    };
    PendingSubmit::start(controls, reportEdits, finishSubmit);
}

// Passes the edits to `then` if all fields are valid. If an earlier save may already have reached the server, first
// asks the user whether to send the record again.
void FieldTable::validateAndPassEdits(const QList<FieldTable *> &forms, const Callback<FormEdits> &then)
{
    for (auto *form : forms)
        if (!form->validate())
            return;
    const auto *firstForm = forms.first();
    const auto originalRecord = firstForm->shownRecord.isValid() ? firstForm->shownRecord : QVariantMap();
    FormEdits formEdits{.original = originalRecord, .record = originalRecord};
    bool isOutcomeUnknown = false;
    for (auto *form : forms) {
        form->collectEdits(formEdits);
        isOutcomeUnknown |= form->isSaveOutcomeUnknown;
    }
    if (!isOutcomeUnknown)
        return then(formEdits);
    const auto handleAnswer = [then, formEdits](TheAlert::Button pressed) {
        if (pressed == TheAlert::YES)
            then(formEdits);
    };
    const auto question = Language::text("again_in_doubt"); // "This may already have been saved ... Send it again?"
    TheAlert::ask(question, TheAlert::YES | TheAlert::CANCEL, {firstForm, bindToCallContext(handleAnswer)},
                  {.defaultButtonFlag = TheAlert::CANCEL, .yesLabel = Language::text("underway_send")});
}

QList<FieldTable *> FieldTable::listFormsAndInnerForms(QList<FieldTable *> forms)
{
    // An inner form may contain others, so the list grows during the loop.
    for (qsizetype i = 0; i < forms.size(); ++i)
        for (const auto &field : forms[i]->fields)
            if (field.rules.innerForm)
                forms << field.rules.innerForm;
    return forms;
}

static QPointer<QWidget> notSavedToast;

void showNotSavedToast()
{
    showToast(Language::text("typed_not_saved"), ToastKind::Error);
    notSavedToast = currentToast();
}

void hideNotSavedToast() { delete notSavedToast; }

void FormEdits::mergeOrAskOnConflict(const QVariant &serverRecord, const Callback<QVariant> &onMerged,
                                     const Callback<> &onDeclined,
                                     const Callback<FormEdits> &onOverwriteConfirmed) const
{
    hideNotSavedToast();
    QList<Edit> conflicts;
    for (const auto &edit : edits)
        if (isConflict(edit, value(serverRecord, edit.name)))
            conflicts << edit;
    const auto merge = [edits = edits, serverRecord, onMerged] {
        auto record = serverRecord;
        for (const auto &edit : edits)
            setValue(record, edit.name, edit.editedValue);
        onMerged(record);
    };
    if (conflicts.isEmpty())
        return merge();
    const auto overwrite = [merge, onOverwriteConfirmed, confirmedEdits = *this, serverRecord]() mutable {
        if (!onOverwriteConfirmed)
            return merge();
        // The user has seen these values, so they aren't a conflict any more.
        for (auto &edit : confirmedEdits.edits)
            edit.originalValue = value(serverRecord, edit.name);
        onOverwriteConfirmed(confirmedEdits);
    };
    const auto acceptServerValues = [conflicts, serverRecord, onDeclined] {
        for (const auto &edit : conflicts)
            if (edit.form)
                edit.form->acceptServerValue(edit.name, serverRecord);
        if (const auto &first = conflicts.first(); first.form)
            first.form->control(first.name)->setFocus(Qt::OtherFocusReason);
        onDeclined();
    };
    auto *login = UserManager::sessionContext();
    QStringList conflictTexts;
    for (const auto &edit : std::as_const(conflicts))
        conflictTexts << describeServerValue(edit, serverRecord);
    conflictTexts.removeDuplicates(); // a control may edit several fields, which have the same caption
    confirmOverwritingServerChanges(u'\n' + conflictTexts.join(u'\n'), {login, overwrite}, {login, acceptServerValues});
}

void confirmOverwritingServerChanges(const QString &changed, const Callback<> &yes, const Callback<> &no)
{
    const auto handleAnswer = [=](TheAlert::Button pressed) {
        if (pressed == TheAlert::YES)
            return yes();
        no();
        showNotSavedToast(); // tells the user that their other edits aren't saved either
    };
    TheAlert::ask(Language::text("changed_meanwhile", changed), TheAlert::YES | TheAlert::NO,
                  {UserManager::sessionContext(), bindToCallContext(handleAnswer)},
                  {.defaultButtonFlag = TheAlert::NO});
}

#include "submit.moc"
