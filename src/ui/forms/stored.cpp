#include "ui/forms/stored.h"

#include "hotel/calls/underway.h"
#include "ui/panels/the_alert.h"

void StoredRow::save(const QList<FieldTable *> &forms, const Reply<QVariant> &saved) const
{
    const QPointer<FieldTable> form = forms.first();
    const auto send = [way = *this, form, saved](const Typed &typed) {
        auto action = OnBehalf::current();
        // What was there before is saved once more without harm; a new one would be there twice.
        if (action.failed && way.isNew(typed.before))
            action.failed = {UserManager::whileLoggedIn(), [form, failed = action.failed](const Fault &fault) {
                                 if (form && !fault.again && Underway::isInDoubt(fault))
                                     form->mayBeStored();
                                 failed(fault);
                             }};
        const OnBehalf sent(action);
        way.save(typed, saved);
    };
    FieldTable::submit(forms, {UserManager::whileLoggedIn(), send});
}

void StoredRow::save(const Typed &typed, const Reply<QVariant> &saved) const
{
    if (isNew(typed.before)) {
        if (!taken)
            return add(typed.record, saved);
        const auto known = [way = *this, typed, saved](const QVariant &other) {
            if (!other.isValid())
                return way.add(typed.record, saved);
            for (const auto &edit : typed.edits)
                if (edit.form && edit.name == way.key)
                    refuseField(edit.form->control(edit.name), QString::fromLatin1(way.taken));
        };
        return find(typed.record, {UserManager::whileLoggedIn(), carried(known)});
    }
    if (typed.edits.isEmpty() && !isSentUnchanged) {
        if (unchanged)
            TheAlert::show(Language::text(unchanged));
        return saved(typed.before);
    }
    with(typed.before, [way = *this, typed, saved](const QVariant &now) {
        typed.layOver(now, {UserManager::whileLoggedIn(),
                            [way, now, saved](const QVariant &record) { way.send(record, now, saved); }});
    });
}

void StoredRow::act(const QVariant &row, const std::function<void(QVariant &now)> &change,
                    const Reply<QVariant> &saved) const
{
    with(row, [way = *this, change, saved](const QVariant &now) {
        auto record = now;
        change(record);
        way.send(record, now, saved);
    });
}

void StoredRow::with(const QVariant &row, const std::function<void(const QVariant &now)> &go) const
{
    const auto found = [way = *this, go](const QVariant &now) { now.isValid() ? go(now) : way.tellGone(); };
    find(row, {UserManager::whileLoggedIn(), carried(found)});
}

void StoredRow::send(const QVariant &record, const QVariant &now, const Reply<QVariant> &saved) const
{
    if (record == now && !isSentUnchanged)
        saved(now);
    else
        change(record, now, saved);
}

// To whoever hears what fails.
void StoredRow::tellGone() const
{
    const auto fault = Fault::business(Language::text(gone));
    if (const auto failed = SentBy().failed())
        failed(fault);
    else
        TheAlert::show(fault.faultString);
}
