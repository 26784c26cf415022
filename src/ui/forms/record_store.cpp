#include "ui/forms/record_store.h"

#include "hotel/calls/pending_request.h"
#include "ui/panels/the_alert.h"

void UntypedRecordStore::save(const QList<FieldTable *> &forms, const Callback<QVariant> &saved) const
{
    const QPointer<FieldTable> form = forms.first();
    const auto send = [way = *this, form, saved](const FormEdits &typed) {
        auto action = ActionScope::current();
        // What was there before is saved once more without harm; a new one would be there twice.
        if (action.failed && way.isNew(typed.original))
            action.failed = {UserManager::sessionContext(), [form, failed = action.failed](const Fault &fault) {
                                 if (form && !fault.retry && PendingRequest::isOutcomeUnknown(fault))
                                     form->markOutcomeUnknown();
                                 failed(fault);
                             }};
        const ActionScope sent(action);
        way.save(typed, saved);
    };
    FieldTable::submit(forms, {UserManager::sessionContext(), send});
}

void UntypedRecordStore::save(const FormEdits &typed, const Callback<QVariant> &saved) const
{
    if (isNew(typed.original)) {
        if (!duplicateError)
            return add(typed.record, saved);
        const auto known = [way = *this, typed, saved](const QVariant &other) {
            if (!other.isValid())
                return way.add(typed.record, saved);
            for (const auto &edit : typed.edits)
                if (edit.form && edit.name == way.key)
                    rejectField(edit.form->control(edit.name), QString::fromLatin1(way.duplicateError));
        };
        return find(typed.record, {UserManager::sessionContext(), inCallContext(known)});
    }
    if (typed.edits.isEmpty() && !sendsUnchanged) {
        if (unchangedMessage)
            TheAlert::show(Language::text(unchangedMessage));
        return saved(typed.original);
    }
    fetchCurrent(typed.original, [way = *this, typed, saved](const QVariant &now) {
        typed.mergeInto(now, {UserManager::sessionContext(),
                              [way, now, saved](const QVariant &record) { way.send(record, now, saved); }});
    });
}

void UntypedRecordStore::modify(const QVariant &row, const std::function<void(QVariant &now)> &change,
                                const Callback<QVariant> &saved) const
{
    fetchCurrent(row, [way = *this, change, saved](const QVariant &now) {
        auto record = now;
        change(record);
        way.send(record, now, saved);
    });
}

void UntypedRecordStore::fetchCurrent(const QVariant &row, const std::function<void(const QVariant &now)> &go) const
{
    const auto found = [way = *this, go](const QVariant &now) { now.isValid() ? go(now) : way.reportDeleted(); };
    find(row, {UserManager::sessionContext(), inCallContext(found)});
}

void UntypedRecordStore::send(const QVariant &record, const QVariant &now, const Callback<QVariant> &saved) const
{
    if (record == now && !sendsUnchanged)
        saved(now);
    else
        change(record, now, saved);
}

// To whoever hears what fails.
void UntypedRecordStore::reportDeleted() const
{
    const auto fault = Fault::businessFault(Language::text(deletedError));
    if (const auto failed = CallContext().failed())
        failed(fault);
    else
        TheAlert::show(fault.faultString);
}
