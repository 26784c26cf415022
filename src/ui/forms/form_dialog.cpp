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
        FieldTable::submit({this->fields}, {this, [this, ok](const FormEdits &formEdits) { send(formEdits, ok); }});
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
void FormDialog::send(const FormEdits &formEdits, const OkHandler &ok)
{
    const bool isRequestPending = !inputPauseOfRequest.expired();
    if (isRequestPending) // the user has clicked OK again: the pause only holds back keys
        return;
    // The input is paused as long as a pointer to the pause exists. The functions below share a single one, so that
    // each of them can end the pause. If each had its own, copies of `done` that are kept for later would prolong it.
    const auto inputPause = std::make_shared<std::shared_ptr<void>>(TypeAhead::pauseInput(this));
    inputPauseOfRequest = *inputPause;
    const auto handleSuccess = [this, inputPause] {
        inputPause->reset();
        close(); // also calls the function that was passed to open()
    };
    const auto handleFailure = [this, inputPause](const Fault &fault) {
        TypeAhead::discardQueuedInput();
        inputPause->reset();
        handleSaveFailure(fault);
    };
    const CompletionHandler done(this, handleSuccess, handleFailure);
    const ActionCallScope actionScope(done.failureCallback()); // failures of requests in `ok` go to handleFailure
    ok(formEdits, done);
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
    // With a `retry` function, the message box already offers to try again without saving twice.
    const bool mayHaveBeenSaved = !fault.retry && PendingRequest::isOutcomeUnknown(fault);
    if (mayHaveBeenSaved) {
        if (isNew)
            fields->markSaveOutcomeUnknown();
        // The message box then has a button "Check again". It closes the dialog, and the data behind it is loaded
        // again. There the user sees whether the save has worked.
        const auto closeAndReloadData = [this] { closeAndCallFailureCallback(); };
        fault.retry = {this, closeAndReloadData};
    }
    // Called at once if the shown data may be outdated. closeAndCallFailureCallback() then passes the fault on.
    const auto rememberFault = [this, fault] { lastSaveFault = fault; };
    showFaultOfChange(fault, {this, rememberFault});
    // The user has entered a request again that the server already has, so nothing is left to send.
    const bool isSavedAlready = PendingRequest::isDuplicateOfProcessedRequest(fault);
    if (isSavedAlready)
        closeAndCallFailureCallback();
}

// Closes the dialog after a failure. Tells the code that has opened it, because the failed call may have changed data
// that is shown behind the dialog.
void FormDialog::closeAndCallFailureCallback()
{
    dismiss(); // doesn't call the function that was passed to open(), which is only for a success
    if (!lastSaveFault)
        return;
    lastSaveFault->isUserInformed = true; // so that it isn't shown again
    failureCallback(*lastSaveFault);
}

void FormDialog::addCloseLink(const QString &textKey, std::function<void()> function)
{
    auto *link = createMenuItemButton(textKey, std::move(function)); // closes the dialog, then calls the function
    setStyleClass(link, "link");
    buttonLayout->insertWidget(0, link);
}
