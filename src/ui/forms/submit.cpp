#include "base/rows.h"
#include "hotel/staff/session.h"
#include "remote/background.h"
#include "remote/service.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/forms/field_table.h"
#include "ui/forms/step_form.h"
#include "ui/forms/typed_ahead.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/popup.h"

namespace {

// Which record it is, also where a part has the id: "masterBase".
QString idOf(const QVariant &record)
{
    if (const auto id = value(record, "id"); id.isValid())
        return plainText(id);
    const auto *type = RecordType::of(record.metaType());
    if (type && type->type == record.metaType())
        for (const auto &part : type->fields)
            if (const auto id =
                    part.kind == RecordField::Nested ? value(part.value(record.constData()), "id") : QVariant();
                id.isValid())
                return plainText(id);
    return {};
}

QString shownText(const QVariant &value)
{
    return value.typeId() == QMetaType::QDateTime ? value.toDateTime().toString(QStringLiteral("yyyy-MM-dd HH:mm"))
                                                  : plainText(value);
}

} // namespace

// Forms on their way out.
class Submission : public QObject
{
public:
    Submission(const QList<FieldTable *> &forms, const Reply<Typed> &then)
        : QObject(forms.first())
        , forms(forms)
        , first(forms.first())
        , then(then)
        , part(first->rows.empty() ? qobject_cast<QWidget *>(first->parent()) : first->rows.front().control)
        , id(idOf(forms.first()->record))
    {
        for (const auto *form : forms) {
            connect(form, &FieldTable::followed, this, &Submission::goOn, Qt::QueuedConnection);
            connect(form, &QObject::destroyed, this, &Submission::end);
        }
        Popup::onChange(this, [this] {
            if (Popup::covers(part))
                end();
        });
    }

    void goOn()
    {
        if (awaited) // it tells whether it was right
            return;
        // A command of the keyboard leaves no field, so the last one hasn't told yet.
        for (auto *form : std::as_const(forms))
            for (auto &row : form->rows)
                if (!hasEnded && !row.name.isEmpty())
                    form->report(row);
        if (hasEnded)
            return;
        if (auto *code = settling())
            return await(code);
        if (std::ranges::any_of(forms, [](const auto *form) { return !form->following.expired(); }))
            return await();
        end();
        if (idOf(forms.first()->record) != id)
            return;
        for (auto *form : std::as_const(forms))
            if (!form->check())
                return;
        leave();
    }

private:
    SuggestDataInput *settling() const
    {
        for (const auto *form : forms)
            for (const auto &row : form->rows) {
                auto codes = row.control->findChildren<SuggestDataInput *>();
                codes << qobject_cast<SuggestDataInput *>(row.control);
                for (auto *code : std::as_const(codes))
                    if (code && code->isSettling())
                        return code;
            }
        return nullptr;
    }

    void await(SuggestDataInput *code = nullptr)
    {
        if (!busy) {
            busy = Service::busy({this, [this] { end(); }});
            keys = TypedAhead::pause(part);
        }
        if (code && code != awaited) {
            awaited = code;
            connect(
                code, &SuggestDataInput::settled, this,
                [this, typed = code->text()](bool isGood) {
                    const auto code = std::exchange(awaited, nullptr);
                    if (isGood)
                        return goOn();
                    end();
                    if (code)
                        code->refuse(typed);
                },
                Qt::ConnectionType(Qt::QueuedConnection | Qt::SingleShotConnection));
        }
    }

    void leave()
    {
        Typed typed{forms.first()->record, forms.first()->record};
        bool isInDoubt = false;
        for (auto *form : std::as_const(forms)) {
            form->takeInto(typed);
            isInDoubt |= form->isInDoubt;
        }
        const auto goOn = [by = by, then = then, typed] {
            const SentBy::Again goesOn(by);
            then(typed);
        };
        if (!isInDoubt)
            return goOn();
        const auto answered = [goOn](TheAlert::Button pressed) {
            if (pressed == TheAlert::YES)
                goOn();
        };
        TheAlert::show(Language::text("again_in_doubt"), Language::infoAlert(), TheAlert::YES | TheAlert::CANCEL,
                       nullptr, {forms.first(), answered},
                       {.defaultButtonFlag = TheAlert::CANCEL, .yesLabel = Language::text("underway_send")});
    }

    void end()
    {
        hasEnded = true;
        busy.reset();
        keys.reset();
        if (first)
            first->submission.clear();
        deleteLater();
    }

    const QList<FieldTable *> forms;
    const QPointer<FieldTable> first;
    const Reply<Typed> then;
    QWidget *const part;
    const QString id;
    const SentBy by;
    Busy busy;
    std::shared_ptr<void> keys;
    QPointer<SuggestDataInput> awaited;
    bool hasEnded = false;
};

void FieldTable::submit(const QList<FieldTable *> &forms, const Reply<Typed> &then)
{
    auto &submission = forms.first()->submission;
    if (submission) // who presses once more means the same
        return;
    // Where a rule submits its own form, it doesn't wait for itself.
    const OnBehalf sent(OnBehalf::current().failed);
    submission = new Submission(forms, then);
    submission->goOn();
}

void Typed::layOver(const QVariant &now, const Reply<QVariant> &laid) const
{
    QString others;
    QList<Edit> changed;
    for (const auto &edit : edits) {
        const auto stored = value(now, edit.name);
        QVariant same(edit.now.metaType());
        convertTo(same.metaType(), same.data(), stored);
        if (edit.isBox || stored == edit.before || same == edit.now)
            continue;
        changed << edit;
        others += u'\n' + edit.caption + QStringLiteral(": ") + shownText(stored);
    }
    const auto lay = [edits = edits, now, laid] {
        auto record = now;
        for (const auto &edit : edits)
            setValue(record, edit.name, edit.now);
        laid(record);
    };
    if (others.isEmpty())
        return lay();
    const auto takeOver = [changed, now] {
        for (const auto &edit : changed)
            if (edit.form)
                edit.form->takeOver(edit.name, now);
        if (const auto &first = changed.first(); first.form)
            first.form->control(first.name)->setFocus(Qt::OtherFocusReason);
    };
    auto *login = UserManager::whileLoggedIn();
    askOver(others, {login, lay}, {login, takeOver});
}

void askOver(const QString &changed, const Reply<> &yes, const Reply<> &no)
{
    const auto answered = [=](TheAlert::Button pressed) { pressed == TheAlert::YES ? yes() : no(); };
    TheAlert::show(LanguageUtil::getMessage(Language::text("changed_meanwhile"), changed), Language::infoAlert(),
                   TheAlert::YES | TheAlert::NO, nullptr, {UserManager::whileLoggedIn(), carried(answered)},
                   {.defaultButtonFlag = TheAlert::NO});
}
