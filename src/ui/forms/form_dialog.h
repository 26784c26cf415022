#pragma once

#include "ui/forms/stored.h"
#include "ui/panels/dialog.h"

// An ordinary dialog: fields, OK and Cancel. OK checks the fields and calls the function with what stands in them. The
// dialog closes when that call succeeds; else it stays open with what was typed. Where nobody knows whether it
// succeeded, the caller hears of it as if it had, also when the dialog is given up then.
//
//     auto *dialog = new FormDialog("remark", line, {{"taRemark", "remark", new TextAreaCanEnter}},
//                                   [](const AccountTransRmDto &line, const FormDialog::Done &done) {
//                                       AccountFacadeService::updateTaremark(line.id, line.taRemark, done);
//                                   });
//     dialog->open({this, [this] { refresh(); }}); // when it succeeded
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
    // Ends the dialog. Stands for both callbacks of any remote method, or is called.
    class Done
    {
    public:
        void operator()() const { end(true); }
        // What was typed, on the record as the hotel has it by now.
        template <class T>
        void takeOn(const T &now, const std::function<void(const std::type_identity_t<T> &)> &save) const
        {
            if (dialog)
                dialog->fields->takeOn(now, save);
        }
        // What stands behind the dialog may be old by now: the caller hears of it also when the dialog is given up.
        void mayHaveChanged() const
        {
            if (dialog)
                dialog->isBehindOld = true;
        }
        // The caller doesn't hear of it.
        void unchanged() const { end(false); }
        template <class... Answer>
        operator Reply<Answer...>() const
        {
            return {dialog, [done = *this](const Answer &...) { done(); }};
        }
        Reply<Fault> failed() const
        {
            return {dialog, [dialog = dialog](const Fault &fault) { dialog->failed(fault); }};
        }
        operator Reply<Fault>() const { return failed(); }

    private:
        friend class FormDialog;
        explicit Done(FormDialog *dialog)
            : dialog(dialog)
        {}
        void end(bool call) const
        {
            if (dialog)
                dialog->close(call);
        }
        QPointer<FormDialog> dialog;
    };

    template <class T, std::invocable<const T &, const Done &> Call>
    FormDialog(const QString &titleKey, const T &record, const QList<FormField> &fields, Call ok, int pairsALine = 1)
        : FormDialog(
              titleKey, fields,
              [ok = std::move(ok)](const Typed &typed, const Done &done) {
                  ok(typed.record.template value<T>(), done);
              },
              pairsALine)
    {
        show(record);
    }
    template <class T>
    FormDialog(const QString &titleKey, const T &record, const QList<FormField> &fields, const Stored<T> &stored,
               int pairsALine = 1)
        : FormDialog(
              titleKey, fields, [stored](const Typed &typed, const Done &done) { stored.save(typed, done); },
              pairsALine)
    {
        show(record);
    }

    FieldTable *const fields;
    // A way to something else, which ends the dialog.
    void addLink(const QString &textKey, std::function<void()> function);

Q_SIGNALS:
    // By Cancel, Esc or the cross.
    void givenUp();

private:
    using Ok = std::function<void(const Typed &typed, const Done &done)>;
    FormDialog(const QString &titleKey, const QList<FormField> &fields, const Ok &ok, int pairsALine);
    template <class T>
    void show(const T &record)
    {
        if constexpr (requires { record.isNew(); })
            isNew = record.isNew();
        fields->show(record);
    }
    void closeRequested() override;
    void failed(const Fault &fault);

    QBoxLayout *buttons = nullptr;
    bool isInDoubt = false, isBehindOld = false, isGivenUp = false;
    bool isNew = true; // would be there twice
};
