#include "base/rows.h"
#include "hotel/staff/session.h"
#include "remote/background.h"
#include "remote/service.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/forms/control.h"
#include "ui/forms/field_table.h"
#include "ui/forms/step_form.h"
#include "ui/hands/typed_ahead.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/popup.h"

#include <QApplication>
#include <QComboBox>
#include <QLineEdit>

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

// As its control would show it.
QString shownText(const QWidget *control, const QVariant &value)
{
    if (value.typeId() == QMetaType::QDateTime) {
        const bool isDay = value.toDateTime().time() == QTime(0, 0);
        return value.toDateTime().toString(isDay ? u"yyyy-MM-dd" : u"yyyy-MM-dd HH:mm");
    }
    const auto text = plainText(value);
    const auto *choice = qobject_cast<const QComboBox *>(control);
    if (const int at = choice ? choice->findData(text) : -1; at >= 0)
        return choice->itemText(at);
    const auto *codes = qobject_cast<const SuggestDataInput *>(control);
    return codes ? codes->reads(text) : text;
}

} // namespace

// What is on its way that follows from a change in a field.
class Consequences : public QObject
{
    Q_OBJECT

public:
    static Consequences *now()
    {
        static auto *const all = new Consequences; // some of it ends with the program
        return all;
    }

    std::shared_ptr<void> of(const QWidget *field)
    {
        auto token = tokens.value(field).lock();
        if (!token) {
            token = {this, [field](void *) {
                         now()->tokens.remove(field);
                         Q_EMIT now()->ended();
                     }};
            tokens.insert(field, token);
        }
        return token;
    }

    bool isFrom(const QWidget *part) const
    {
        for (auto one = tokens.begin(); one != tokens.end(); ++one)
            if (!one->expired() && (one.key() == part || part->isAncestorOf(one.key())))
                return true;
        return false;
    }

Q_SIGNALS:
    void ended();

private:
    QHash<const QWidget *, std::weak_ptr<void>> tokens;
};

std::shared_ptr<void> whatFollows(const QWidget *field) { return Consequences::now()->of(field); }

// Waits until nothing follows any more from what was typed in some parts of a screen. Who presses once more meanwhile
// means the same.
class Settling : public QObject
{
    Q_OBJECT

public:
    static void wait(const QWidgetList &parts, const std::function<void()> &report, const std::function<void()> &goOn)
    {
        if (parts.isEmpty())
            return goOn();
        auto *part = parts.first();
        if (part->findChild<Settling *>({}, Qt::FindDirectChildrenOnly))
            return;
        // Where a change of a field saves the form, it doesn't wait for itself.
        const OnBehalf sent(OnBehalf::current().failed);
        (new Settling(parts, report, carried(goOn)))->look();
    }

private:
    Settling(const QWidgetList &parts, const std::function<void()> &report, const std::function<void()> &goOn)
        : QObject(parts.first())
        , parts(parts.begin(), parts.end())
        , report(report)
        , goOn(goOn)
    {
        connect(Consequences::now(), &Consequences::ended, this, &Settling::look, Qt::QueuedConnection);
        Popup::onChange(this, [this] {
            if (!hasEnded && Popup::covers(part()))
                end();
        });
    }

    QWidget *part() const { return static_cast<QWidget *>(parent()); }

    void look()
    {
        if (awaited || hasEnded) // it tells whether it was right
            return;
        const Following pressed(occasion);
        report();
        if (hasEnded)
            return;
        for (const auto &part : std::as_const(parts))
            if (part && returnToLeft(part))
                return end();
        for (const auto &part : std::as_const(parts))
            if (auto *code = part ? settlingIn(part) : nullptr)
                return await(code);
        for (const auto &part : std::as_const(parts))
            if (part && Consequences::now()->isFrom(part))
                return await();
        end();
        goOn();
    }

    static SuggestDataInput *settlingIn(QWidget *part)
    {
        auto codes = part->findChildren<SuggestDataInput *>();
        codes << qobject_cast<SuggestDataInput *>(part);
        const auto found = std::ranges::find_if(codes, [](const auto *code) { return code && code->isSettling(); });
        return found == codes.end() ? nullptr : *found;
    }

    void await(SuggestDataInput *code = nullptr)
    {
        if (!busy) {
            busy = Service::busy({this, [this] { end(); }});
            keys = TypedAhead::pause(part());
        }
        if (!code)
            return;
        awaited = code;
        const auto settled = [this](bool isGood) {
            const auto code = std::exchange(awaited, nullptr);
            if (isGood)
                return look();
            const Following pressed(occasion);
            end();
            if (code)
                returnToLeft(code);
        };
        connect(code, &SuggestDataInput::settled, this, settled,
                Qt::ConnectionType(Qt::QueuedConnection | Qt::SingleShotConnection));
    }

    void end()
    {
        hasEnded = true;
        busy.reset();
        keys.reset();
        setParent(nullptr);
        deleteLater();
    }

    const QList<QPointer<QWidget>> parts;
    const std::function<void()> report, goOn;
    const Occasion occasion = Occasion::now();
    Busy busy;
    std::shared_ptr<void> keys;
    QPointer<SuggestDataInput> awaited;
    bool hasEnded = false;
};

void FieldTable::submit(QWidget *screen, const Reply<> &then)
{
    const auto report = [screen] {
        for (const auto &form : std::as_const(all))
            if (form && std::ranges::any_of(form->rows,
                                            [screen](const auto &row) { return screen->isAncestorOf(row.control); }))
                form->reportAll();
    };
    // A command of the keyboard leaves no field; lines that stand in no table haven't told yet.
    if (auto *line = qobject_cast<QLineEdit *>(QApplication::focusWidget()); line && screen->isAncestorOf(line))
        Q_EMIT line->editingFinished();
    Settling::wait({screen}, report, then);
}

void FieldTable::whenCodesKnown(QWidget *screen, const Reply<> &then)
{
    const auto codes = screen->findChildren<SuggestDataInput *>();
    const auto code = std::ranges::find_if(codes, &SuggestDataInput::isAwaited);
    if (code == codes.end())
        return then();
    struct Waiting : QObject
    {
        using QObject::QObject;
        bool ends()
        {
            keys.reset();
            deleteLater();
            return std::exchange(busy, {}) != nullptr;
        }
        Busy busy;
        std::shared_ptr<void> keys = TypedAhead::pause();
    };
    auto *waiting = new Waiting(*code);
    waiting->busy = Service::busy({waiting, [=] {
                                       if (waiting->ends())
                                           then();
                                   }});
    const auto settled = [=] {
        if (waiting->ends())
            whenCodesKnown(screen, then);
    };
    connect(*code, &SuggestDataInput::settled, waiting, settled, Qt::QueuedConnection);
}

void FieldTable::submit(const QList<FieldTable *> &forms, const Reply<Typed> &then)
{
    QWidgetList fields;
    for (const auto *form : forms)
        for (const auto &row : form->rows)
            fields << row.control;
    const auto tables = withInner(forms);
    const auto report = [tables] {
        for (auto *form : tables)
            form->reportAll();
    };
    const auto leave = [tables, then, id = idOf(forms.first()->record)] {
        const auto *first = tables.first();
        if (idOf(first->record) != id)
            return;
        for (auto *form : tables)
            if (!form->check())
                return;
        const auto before = first->record.isValid() ? first->record : QVariantMap();
        Typed typed{before, before};
        bool isInDoubt = false;
        for (auto *form : tables) {
            form->takeInto(typed);
            isInDoubt |= form->isInDoubt;
        }
        if (!isInDoubt)
            return then(typed);
        const auto answered = [then, typed](TheAlert::Button pressed) {
            if (pressed == TheAlert::YES)
                then(typed);
        };
        TheAlert::show(Language::text("again_in_doubt"), Language::infoAlert(), TheAlert::YES | TheAlert::CANCEL,
                       nullptr, {tables.first(), carried(answered)},
                       {.defaultButtonFlag = TheAlert::CANCEL, .yesLabel = Language::text("underway_send")});
    };
    Settling::wait(fields, report, leave);
}

QList<FieldTable *> FieldTable::withInner(QList<FieldTable *> forms)
{
    for (qsizetype i = 0; i < forms.size(); ++i)
        for (const auto &row : forms[i]->rows)
            if (row.rules.form)
                forms << row.rules.form;
    return forms;
}

static QPointer<QWidget> notSaved;

void sayNotSaved()
{
    sayInPassing(Language::text("typed_not_saved"), Passing::Fault);
    notSaved = passingNote();
}

void endNotSaved() { delete notSaved; }

void Typed::layOver(const QVariant &now, const Reply<QVariant> &laid, const Reply<> &takenOver) const
{
    endNotSaved();
    QStringList others;
    QList<Edit> changed;
    for (const auto &edit : edits) {
        const auto stored = value(now, edit.name);
        QVariant same(edit.now.metaType());
        convertTo(same.metaType(), same.data(), stored);
        if (edit.isBox || stored == edit.before || same == edit.now)
            continue;
        changed << edit;
        others << (edit.caption.isEmpty() ? QString() : edit.caption + ": ") +
                      shownText(edit.form ? edit.form->control(edit.name) : nullptr, stored);
    }
    const auto lay = [edits = edits, now, laid] {
        auto record = now;
        for (const auto &edit : edits)
            setValue(record, edit.name, edit.now);
        laid(record);
    };
    if (others.isEmpty())
        return lay();
    const auto takeOver = [changed, now, takenOver] {
        for (const auto &edit : changed)
            if (edit.form)
                edit.form->takeOver(edit.name, now);
        if (const auto &first = changed.first(); first.form)
            first.form->control(first.name)->setFocus(Qt::OtherFocusReason);
        takenOver();
    };
    auto *login = UserManager::whileLoggedIn();
    others.removeDuplicates(); // one control may write several fields
    askOver(u'\n' + others.join(u'\n'), {login, lay}, {login, takeOver});
}

void askOver(const QString &changed, const Reply<> &yes, const Reply<> &no)
{
    const auto answered = [=](TheAlert::Button pressed) {
        if (pressed == TheAlert::YES)
            return yes();
        no();
        sayNotSaved(); // nor is what no colleague has changed
    };
    TheAlert::show(LanguageUtil::getMessage(Language::text("changed_meanwhile"), changed), Language::infoAlert(),
                   TheAlert::YES | TheAlert::NO, nullptr, {UserManager::whileLoggedIn(), carried(answered)},
                   {.defaultButtonFlag = TheAlert::NO});
}

#include "submit.moc"
