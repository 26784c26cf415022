#pragma once

#include "ui/forms/record_store.h"
#include "ui/panels/completion_handler.h"
#include "ui/panels/dialog.h"

// An ordinary dialog: fields, OK and Cancel. OK checks the fields and calls the function with what stands in them. The
// dialog closes when that call succeeds; else it stays open with what was typed.
//
//     auto *dialog = new FormDialog("remark", line, {{"taRemark", "remark", new TextAreaCanEnter}},
//                                   [](const AccountTransRmDto &line, const CompletionHandler &done) {
//                                       AccountFacadeService::updateTaremark(line.id, line.taRemark, done);
//                                   });
//     dialog->open({this, [this] { refresh(); }}); // when it succeeded
//     dialog->open(done);                          // also where it may have, and the dialog is given up then
//
// A record that the hotel has comes with its Stored in place of the function:
//
//     new FormDialog("common_phone_edit", contact, fields, contacts)
//
// Who has typed in several fields is asked before that is given up. A control that takes long to fill in has a Draft of
// its own.
//
// It deletes itself. What it is about is a record, of which only edited fields change, or a map, such as
// QVariantMap{{"count", 1}}, which also gets what stands in the other fields.
class FormDialog : public AbstractWnd
{
    Q_OBJECT

public:
    template <class T, std::invocable<const T &, const CompletionHandler &> Call>
    FormDialog(const QString &titleKey, const T &record, const QList<FormField> &fields, Call ok, int pairsALine = 1)
        : FormDialog(
              titleKey, fields,
              [ok = std::move(ok)](const FormEdits &typed, const CompletionHandler &done) {
                  ok(typed.record.template value<T>(), done);
              },
              pairsALine)
    {
        show(record);
    }
    template <class T>
    FormDialog(const QString &titleKey, const T &record, const QList<FormField> &fields, const RecordStore<T> &stored,
               int pairsALine = 1)
        : FormDialog(
              titleKey, fields,
              [stored](const FormEdits &typed, const CompletionHandler &done) { stored.save(typed, done); }, pairsALine)
    {
        show(record);
    }

    FieldTable *const fields;
    // A way to something else, which ends the dialog.
    void addLink(const QString &textKey, std::function<void()> function);
    // Such as the list of what the fields are for.
    void insertAbove(QWidget *part) { static_cast<QBoxLayout *>(content()->layout())->insertWidget(0, part); }

    using AbstractWnd::open;
    template <class Both>
    requires requires(const Both &both) { both.failed(); }
    void open(const Both &both)
    {
        openerFailure = both.failed();
        const Callback<> done = both;
        open(done);
    }

Q_SIGNALS:
    // By Cancel, Esc or the cross.
    void cancelled();

private:
    using Ok = std::function<void(const FormEdits &typed, const CompletionHandler &done)>;
    FormDialog(const QString &titleKey, const QList<FormField> &fields, const Ok &ok, int pairsALine);
    template <class T>
    void show(const T &record)
    {
        if constexpr (requires { record.isNew(); })
            isNew = record.isNew();
        fields->show(record);
    }
    void closeRequested() override;
    void failed(Fault fault);
    void closeAndReport();

    QBoxLayout *buttons = nullptr;
    Callback<Fault> openerFailure;
    std::optional<Fault> shownFault; // since when what stands behind the dialog may be old
    bool isDiscarded = false;
    bool isNew = true; // would be there twice
};
