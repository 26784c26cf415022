#include "ui/forms/record_store.h"

#include "hotel/calls/pending_request.h"
#include "ui/panels/the_alert.h"

// Returns a failure callback that passes the fault to `failed`. If the server may have saved the record nevertheless,
// it first tells the form. The form then asks the user before it sends the record again.
static Callback<Fault> createFailureCallbackOfNewRecord(const QPointer<FieldTable> &form, const Callback<Fault> &failed)
{
    const auto markOutcomeAndReport = [form, failed](const Fault &fault) {
        // With a `retry` function, the message box already offers to try again without saving twice.
        const bool mayHaveBeenSaved = !fault.retry && PendingRequest::isOutcomeUnknown(fault);
        if (form && mayHaveBeenSaved)
            form->markSaveOutcomeUnknown();
        failed(fault);
    };
    return {UserManager::sessionContext(), markOutcomeAndReport};
}

void UntypedRecordStore::save(const QList<FieldTable *> &forms, const Callback<QVariant> &saved) const
{
    const QPointer<FieldTable> form = forms.first();
    const auto saveFormEdits = [store = *this, form, saved](const FormEdits &formEdits) {
        auto action = ActionCallScope::current();
        // An existing record can be saved again without harm, but a new one might be created twice.
        if (action.failureCallback && store.isNew(formEdits.original))
            action.failureCallback = createFailureCallbackOfNewRecord(form, action.failureCallback);
        const ActionCallScope actionScope(action); // failures of the requests below go to `action.failureCallback`
        store.saveEdits(formEdits, saved);
    };
    FieldTable::submit(forms, {UserManager::sessionContext(), saveFormEdits});
}

void UntypedRecordStore::saveEdits(const FormEdits &formEdits, const Callback<QVariant> &saved) const
{
    if (isNew(formEdits.original))
        return addIfKeyIsUnused(formEdits, saved);
    if (formEdits.edits.isEmpty() && !savesUnchangedRecords) {
        if (unchangedMessage)
            TheAlert::show(Language::text(unchangedMessage));
        return saved(formEdits.original);
    }
    fetchCurrent(formEdits.original, [store = *this, formEdits, saved](const QVariant &current) {
        const auto mergeAgain = [formEdits, saved](const UntypedRecordStore &retry) {
            retry.saveEdits(formEdits, saved);
        };
        const auto sendMerged = [store, current, saved, mergeAgain](const QVariant &record) {
            store.send(record, current, saved, mergeAgain);
        };
        // Fetches the record once more, because it may have changed while the user was being asked.
        const auto saveConfirmed = [store, saved](const FormEdits &confirmed) { store.saveEdits(confirmed, saved); };
        auto *login = UserManager::sessionContext();
        const Callback<> ignoreDeclined; // the form then shows the colleague's value, and nothing is saved
        formEdits.mergeOrAskOnConflict(current, {login, sendMerged}, ignoreDeclined, {login, saveConfirmed});
    });
}

void UntypedRecordStore::addIfKeyIsUnused(const FormEdits &formEdits, const Callback<QVariant> &saved) const
{
    if (!duplicateError) // this store doesn't check the key
        return add(formEdits.record, saved);
    const auto addOrRejectKey = [store = *this, formEdits, saved](const QVariant &existingRecord) {
        if (!existingRecord.isValid())
            return store.add(formEdits.record, saved);
        for (const auto &edit : formEdits.edits) // the user has typed the key of a new record, so it is one of them
            if (edit.form && edit.name == store.key)
                rejectField(edit.form->control(edit.name), QString::fromLatin1(store.duplicateError));
    };
    find(formEdits.record, {UserManager::sessionContext(), bindToCallContext(addOrRejectKey)});
}

void UntypedRecordStore::modify(const QVariant &row, const std::function<void(QVariant &current)> &change,
                                const Callback<QVariant> &saved) const
{
    fetchCurrent(row, [store = *this, row, change, saved](const QVariant &current) {
        auto record = current;
        change(record);
        store.send(record, current, saved, [=](const UntypedRecordStore &retry) { retry.modify(row, change, saved); });
    });
}

void UntypedRecordStore::fetchCurrent(const QVariant &row,
                                      const std::function<void(const QVariant &current)> &then) const
{
    const auto handleCurrentRecord = [store = *this, then](const QVariant &current) {
        if (current.isValid())
            then(current);
        else
            store.reportRecordDeletedMeanwhile();
    };
    find(row, {UserManager::sessionContext(), bindToCallContext(handleCurrentRecord)});
}

// Returns the time and the user of the latest change to the record or one of its parts, such as "salesmanBusiness".
static std::pair<QDateTime, QString> latestChange(const QVariant &record)
{
    const auto fields = toMap(record);
    std::pair change(fields["modifyDatetime"].toDateTime(), fields["modifyUser"].toString());
    for (const auto &field : fields)
        change = std::max(change, latestChange(field)); // compares the times first
    return change;
}

// Whether a colleague has saved the record after `earlier` was fetched. Ignores changes by the current user: they may
// come from the failed request, if the server has processed a part of it before the error.
static bool isSavedByColleague(const QVariant &latest, const QVariant &earlier)
{
    const auto [time, user] = latestChange(latest);
    return time > latestChange(earlier).first && UserManager::isColleague(user);
}

// Sends the record, unless it is the same as the `current` one on the server. If a colleague saves the record at the
// same time, `mergeAgain` is called once to repeat the save.
void UntypedRecordStore::send(const QVariant &record, const QVariant &current, const Callback<QVariant> &saved,
                              const MergeAgainFunction &mergeAgain) const
{
    if (record == current && !savesUnchangedRecords)
        return saved(current);
    // `saved` runs in the present call context. Otherwise, faults of its requests would go to the conflict handler.
    const Callback<QVariant> savedInCallContext{UserManager::sessionContext(), bindToCallContext(saved)};
    auto action = ActionCallScope::current();
    if (action.failureCallback && !isRetry)
        action.failureCallback = createConflictHandler(current, action.failureCallback, mergeAgain);
    const ActionCallScope actionScope(action); // failures of the request below go to `action.failureCallback`
    update(record, current, savedInCallContext);
}

// Returns the failure callback for a save. The server refuses a record with a technical error if a colleague has saved
// it since `current` was fetched. In this case, the callback calls `mergeAgain`. It passes all other faults to
// `failed`.
Callback<Fault> UntypedRecordStore::createConflictHandler(const QVariant &current, const Callback<Fault> &failed,
                                                          const MergeAgainFunction &mergeAgain) const
{
    auto *login = UserManager::sessionContext();
    auto retry = *this;
    retry.isRetry = true;
    const auto checkForConflict = [=](const Fault &fault) {
        const bool mayBeConflict = fault.kind == Fault::UnexpectedServerError;
        if (!mayBeConflict)
            return failed(fault);
        const auto mergeOrReport = [=](const QVariant &latest) {
            if (isSavedByColleague(latest, current))
                mergeAgain(retry);
            else
                failed(fault);
        };
        retry.find(current, {login, mergeOrReport});
    };
    return {login, bindToCallContext(checkForConflict)};
}

// Calls the failure callback of the action that needed the record. If there is none, shows a message box.
void UntypedRecordStore::reportRecordDeletedMeanwhile() const
{
    const auto fault = Fault::createLocalBusinessFault(Language::text(deletedRecordError));
    const CallContext currentContext; // contains the callback of the current action
    if (const auto failed = currentContext.failureCallback())
        failed(fault);
    else
        TheAlert::show(fault.faultString);
}
