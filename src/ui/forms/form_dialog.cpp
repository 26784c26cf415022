#include "ui/forms/form_dialog.h"

#include "hotel/calls/pending_request.h"
#include "ui/forms/unsaved_changes.h"
#include "ui/input/type_ahead.h"
#include "ui/theme/theme.h"

#include <QPushButton>

// If the user has edited at least this many fields, the dialog asks before it discards the edits. Typing fewer fields
// again takes no longer than reading the question.
static constexpr int minEditsToConfirmDiscard = 4;

FormDialog::FormDialog(const QString &titleKey, const QList<FormField> &fields, const OkHandler &ok, int fieldsPerLine)
    : AbstractWnd(titleKey)
    , fields(new FieldTable(this, fields))
{
    const auto submitAndSend = [this, ok] {
        FieldTable::submit({this->fields}, {this, [this, ok](const FormEdits &typed) { send(typed, ok); }});
    };
    const auto okCancelRow = createOkCancelButtons(submitAndSend);
    buttonLayout = static_cast<QBoxLayout *>(okCancelRow.layout);
    const auto hasManyEdits = [this] {
        return !areEditsDiscarded && this->fields->countModifiedFields() >= minEditsToConfirmDiscard;
    };
    new UnsavedChanges(this, {.isModified = hasManyEdits, .discard = [this] { areEditsDiscarded = true; }});
    Column{this->fields->formForDialog(fieldsPerLine), okCancelRow}.attachTo(content());
}

// Pauses the input for the dialog until the request has succeeded or failed, because another Enter would send it again.
// If `ok` reports neither, for example because the user has answered a question with No, the pause ends when the last
// copy of `done` is deleted.
void FormDialog::send(const FormEdits &typed, const OkHandler &ok)
{
    const bool isRequestPending = !inputPauseOfRequest.expired();
    if (isRequestPending) // only keys wait during the pause, not another click on OK
        return;
    // Both functions below can reset the inner pointer, which ends the pause. A plain copy in each of them wouldn't end
    // it, because `done` is often copied and kept, for example to repeat the request.
    const auto inputPause = std::make_shared<std::shared_ptr<void>>(TypeAhead::pauseInput(this));
    inputPauseOfRequest = *inputPause;
    const auto handleSuccess = [this, inputPause] {
        inputPause->reset();
        close();
    };
    const auto handleFailure = [this, inputPause](const Fault &fault) {
        TypeAhead::discardQueuedInput();
        inputPause->reset();
        handleSaveFailure(fault);
    };
    const CompletionHandler done(this, handleSuccess, handleFailure);
    const ActionCallScope actionScope(done.failureCallback());
    ok(typed, done);
}

void FormDialog::handleCloseRequest()
{
    const auto cancel = [this] {
        closeAndCallFailureCallback();
        Q_EMIT cancelled();
    };
    UnsavedChanges::confirmLeave(this, {this, cancel});
}

void FormDialog::handleSaveFailure(Fault fault)
{
    const bool mayHaveBeenSaved = !fault.retry && PendingRequest::isOutcomeUnknown(fault);
    if (mayHaveBeenSaved) {
        if (isNew)
            fields->markSaveOutcomeUnknown();
        // "Check again" closes the dialog. The data behind it, which is loaded again, shows whether the save has
        // worked.
        fault.retry = {this, [this] { closeAndCallFailureCallback(); }};
    }
    showFault(fault, {this, [this, fault] { lastSaveFault = fault; }});
    const bool isSavedAlready = PendingRequest::isDuplicateOfProcessedRequest(fault);
    if (isSavedAlready)
        closeAndCallFailureCallback();
}

// Closes the dialog after a failure. Tells the code that has opened it, because the failed call may have changed data
// that is shown behind the dialog.
void FormDialog::closeAndCallFailureCallback()
{
    dismiss();
    if (!lastSaveFault)
        return;
    lastSaveFault->isUserInformed = true;
    failureCallback(*lastSaveFault);
}

void FormDialog::addCloseLink(const QString &textKey, std::function<void()> function)
{
    auto *link = createMenuItemButton(textKey, std::move(function));
    setStyleClass(link, "link");
    buttonLayout->insertWidget(0, link);
}
