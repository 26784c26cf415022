#pragma once

#include "ui/forms/record_store.h"
#include "ui/panels/completion_handler.h"
#include "ui/panels/dialog.h"

// A dialog with fields, OK and Cancel. OK validates the fields and passes the edited record to the given function,
// which usually sends it to the server. The dialog closes when the function reports success, and stays open after a
// failure.
//
//     auto *dialog = new FormDialog("remark", line, {{"taRemark", "remark", new TextAreaCanEnter}},
//                                   [](const AccountTransRmDto &line, const CompletionHandler &done) {
//                                       AccountFacadeService::updateTaremark(line.id, line.taRemark, done);
//                                   });
//     dialog->open({this, [this] { refresh(); }}); // refresh() is called when the record is saved
//
// open() also takes a CompletionHandler. If the user closes the dialog after a failed save, the handler gets that
// failure.
//
// To change a record that already exists on the server, pass its RecordStore instead of a function:
//
//     new FormDialog("common_phone_edit", contact, fields, contacts)
//
// If the user cancels after editing four or more fields, the dialog asks before it discards the edits. For a control
// that takes long to fill in, create an UnsavedChanges object. The dialog then also asks if only this control was
// edited.
//
// The dialog deletes itself when it closes. In a record, only the fields that the user has edited are changed. If a map
// such as QVariantMap{{"count", 1}} is passed instead of a record, it gets the values of all fields.
class FormDialog : public AbstractWnd
{
    Q_OBJECT

public:
    template <class T, std::invocable<const T &, const CompletionHandler &> Call>
    FormDialog(const QString &titleKey, const T &record, const QList<FormField> &fields, Call ok,
               int fieldsPerLine = OneFieldPerLine)
        : FormDialog(
              titleKey, fields,
              [ok = std::move(ok)](const FormEdits &formEdits, const CompletionHandler &done) {
                  ok(formEdits.record.template value<T>(), done);
              },
              fieldsPerLine)
    {
        show(record);
    }
    template <class T>
    FormDialog(const QString &titleKey, const T &record, const QList<FormField> &fields, const RecordStore<T> &stored,
               int fieldsPerLine = OneFieldPerLine)
        : FormDialog(
              titleKey, fields,
              [stored](const FormEdits &formEdits, const CompletionHandler &done) {
                  stored.saveEdits(formEdits, done);
              },
              fieldsPerLine)
    {
        show(record);
    }

    FieldTable *const fields;
    // Adds a link beside the buttons. A click on it closes the dialog without saving and calls the function.
    void addCloseLink(const QString &textKey, std::function<void()> function);
    // Inserts a widget above the fields, for example a list of the items that will be changed.
    void insertAboveFields(QWidget *widget) { static_cast<QBoxLayout *>(content()->layout())->insertWidget(0, widget); }

    using AbstractWnd::open;
    // For a handler that has callbacks for both success and failure, such as a CompletionHandler.
    template <class Handler>
    requires requires(const Handler &handler) { handler.failureCallback(); }
    void open(const Handler &handler)
    {
        failureCallback = handler.failureCallback();
        const Callback<> done = handler;
        open(done);
    }

Q_SIGNALS:
    // Emitted after Cancel, Esc or the close button.
    void cancelled();

protected:
    // The user has asked for this dialog and may type in it at once, unless they have done something else since.
    bool isExpectedByUser() const override { return UserActionId::current().isLatest(); }

private:
    using OkHandler = std::function<void(const FormEdits &formEdits, const CompletionHandler &done)>;
    FormDialog(const QString &titleKey, const QList<FormField> &fields, const OkHandler &ok, int fieldsPerLine);
    template <class T>
    void show(const T &record)
    {
        if constexpr (requires { record.isNew(); })
            isNew = record.isNew();
        fields->show(record);
    }
    void send(const FormEdits &formEdits, const OkHandler &ok);
    void handleCloseRequest() override;
    void handleSaveFailure(Fault fault);
    void closeAndCallFailureCallback();

    QBoxLayout *buttonLayout = nullptr;
    Callback<Fault> failureCallback;
    std::weak_ptr<void> inputPauseOfRequest; // expires when the latest request has succeeded or failed
    std::optional<Fault> lastSaveFault;      // the last failed save; the data behind the dialog may be outdated
    bool areEditsDiscarded = false;          // the user has agreed to lose them, and isn't asked again
    bool isNew = true; // whether the record is new, so that a second save could create a duplicate
};
