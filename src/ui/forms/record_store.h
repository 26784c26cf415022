#pragma once

#include "base/rows.h"
#include "hotel/staff/session.h"
#include "remote/call_context.h"
#include "ui/forms/field_table.h"
#include "ui/lists/list_query.h"

// A RecordStore whose records are QVariants, for views that show records of any type. See RecordStore below.
struct UntypedRecordStore
{
    // Passes the record that the server has now to `found`; an invalid value if it was deleted.
    std::function<void(const QVariant &record, const Callback<QVariant> &found)> find{};
    std::function<void(const QVariant &record, const Callback<QVariant> &saved)> add{};
    // `record` contains the user's edits; `current` is the record that the server has now.
    std::function<void(const QVariant &record, const QVariant &current, const Callback<QVariant> &saved)> update{};
    std::function<bool(const QVariant &record)> isNew{};
    QByteArray key = "id";
    const char *duplicateError = nullptr, *deletedRecordError = "record_gone", *unchangedMessage = nullptr;
    bool savesUnchangedRecords = false;
    bool isRetry = false; // this copy of the store repeats a save after a conflict; the next conflict is an error

    void save(const QList<FieldTable *> &forms, const Callback<QVariant> &saved) const;
    void saveEdits(const FormEdits &formEdits, const Callback<QVariant> &saved) const;
    void modify(const QVariant &row, const std::function<void(QVariant &current)> &change,
                const Callback<QVariant> &saved) const;
    void fetchCurrent(const QVariant &row, const std::function<void(const QVariant &current)> &then) const;

private:
    void addIfKeyIsUnused(const FormEdits &formEdits, const Callback<QVariant> &saved) const;
    using MergeAgainFunction = std::function<void(const UntypedRecordStore &retry)>;
    void send(const QVariant &record, const QVariant &current, const Callback<QVariant> &saved,
              const MergeAgainFunction &mergeAgain) const;
    Callback<Fault> createConflictHandler(const QVariant &current, const Callback<Fault> &failed,
                                          const MergeAgainFunction &mergeAgain) const;
    void reportRecordDeletedMeanwhile() const;
};

// Saves records. Before it saves changes to an existing record, it fetches the current one from the server and merges
// the user's edits into it. If a colleague has changed the same field, the user is asked whether to overwrite that
// value. After the answer No, nothing is saved: the form shows the colleague's value, and keeps the user's other edits.
// A record without edits isn't sent.
//
//     const RecordStore<CodeArticle> articles{
//         .find = [](const CodeArticle &article,
//                    const auto &found) { CodeArticleFacadeService::findCodeArticleByCode(article.code, found); },
//         .add = CodeArticleFacadeService::saveOrUpdateCodeArticle,
//         .update = CodeArticleFacadeService::saveOrUpdateCodeArticle,
//         .key = "code"};
//
// RecordForm, FormDialog and the tiles with lists save their records themselves if they are given a RecordStore. Other
// forms call save():
//
//     articles.save({fields}, {this, [this](const CodeArticle &saved) { show(saved); }});
//
// For an action on a row of a list, modify() and fetchCurrent() also fetch the current record first, because the row
// may be outdated. modify() sends nothing if the function doesn't change the record:
//
//     rentals.modify(row, [](Rental &rental) { rental.sta = Rental::Returned; }, done);
//     rentals.fetchCurrent(row, [done](const Rental &rental) { edit(rental, done); });
//
// Failures are reported to the ActionCallScope or BackgroundCallScope in which the call was made. A save continues even
// if the form is closed meanwhile, because its callbacks belong to the login: UserManager::sessionContext().
template <class T>
struct RecordStore
{
    // Converts to the callback of any remote method that saves a record, whether it returns the record, its id or
    // nothing.
    class SaveCallback
    {
    public:
        // `fieldForNewId` is the field for the id of a new record, which some methods return.
        SaveCallback(const T &sent, const Callback<QVariant> &saved, QByteArray fieldForNewId = {})
            : sentRecord(sent)
            , saved(saved)
            , fieldForNewId(std::move(fieldForNewId))
        {}
        void operator()(const T &record) const { saved(QVariant::fromValue(record)); }
        void operator()() const { (*this)(sentRecord); }
        // For methods that return the saved record.
        operator Callback<T>() const { return {UserManager::sessionContext(), *this}; }
        operator Callback<std::optional<T>>() const
        {
            return {UserManager::sessionContext(), [callback = *this](const std::optional<T> &record) {
                        callback(record.value_or(callback.sentRecord));
                    }};
        }
        // For methods that return the id of the record.
        operator Callback<Num>() const
        {
            return {UserManager::sessionContext(), [callback = *this](Num id) {
                        auto record = QVariant::fromValue(callback.sentRecord);
                        if (!callback.fieldForNewId.isEmpty())
                            setValue(record, callback.fieldForNewId, QVariant::fromValue(id));
                        callback.saved(record);
                    }};
        }
        // For all other methods. `saved` then gets the record that was sent.
        template <class... OtherReply>
        operator Callback<OtherReply...>() const
        {
            return {UserManager::sessionContext(), [callback = *this](const OtherReply &...) { callback(); }};
        }
        Callback<Fault> failureCallback() const { return callContextAtSave.failureCallback(); }
        operator Callback<Fault>() const { return failureCallback(); }

    private:
        T sentRecord;
        Callback<QVariant> saved;
        QByteArray fieldForNewId;
        CallContext callContextAtSave; // its constructor stores the current ActionCallScope
    };

    // A function with the parameters (record, saved), or (record, current, saved) if it also needs the record that the
    // server has now.
    class UpdateFunction
    {
    public:
        UpdateFunction() {}
        template <class F>
        requires std::invocable<const F &, const T &, const SaveCallback &> UpdateFunction(F change)
            : run([change](const T &record, const T &, const SaveCallback &saved) { change(record, saved); })
        {}
        template <class F>
        requires std::invocable<const F &, const T &, const T &, const SaveCallback &> UpdateFunction(F change)
            : run(std::move(change))
        {}
        std::function<void(const T &record, const T &current, const SaveCallback &saved)> run;
    };

    std::function<void(const T &record, const Callback<std::optional<T>> &found)> find{};
    std::function<void(const T &record, const SaveCallback &saved)> add{};
    UpdateFunction update{};
    const char *key = "id";                         // the key field of the record
    const char *duplicateError = nullptr;           // error for a new record whose key already exists
    const char *deletedRecordError = "record_gone"; // shown if the record was deleted meanwhile
    const char *unchangedMessage = nullptr;         // shown if the user saves without edits
    bool savesUnchangedRecords = false;             // also sends records without edits

    // Calls `saved` when the record is saved, or at once if nothing has to be saved.
    void save(const QList<FieldTable *> &forms, const Callback<T> &saved) const
    {
        UntypedRecordStore(*this).save(forms, createUntypedCallback(saved));
    }
    // Like save(), for edits that FieldTable::submit() has already passed on.
    void saveEdits(const FormEdits &formEdits, const Callback<T> &saved) const
    {
        UntypedRecordStore(*this).saveEdits(formEdits, createUntypedCallback(saved));
    }
    // Fetches the current record, applies `change` to it and saves it. `row` is the record or a row of a list.
    void modify(const auto &row, const std::function<void(T &current)> &change, const Callback<> &saved) const
    {
        const auto applyChange = [change](QVariant &current) {
            auto record = recordFromVariant(current);
            change(record);
            current = QVariant::fromValue(record);
        };
        UntypedRecordStore(*this).modify(QVariant::fromValue(recordFromRow(row)), applyChange,
                                         {UserManager::sessionContext(), [saved](const QVariant &) { saved(); }});
    }
    // Passes the current record to `then`. If the record was deleted, reports that instead.
    void fetchCurrent(const auto &row, const std::function<void(const T &current)> &then) const
    {
        UntypedRecordStore(*this).fetchCurrent(QVariant::fromValue(recordFromRow(row)),
                                               [then](const QVariant &current) { then(recordFromVariant(current)); });
    }
    // Returns the function of an action on a row of a list. It fetches the current record and passes it to `run`.
    auto createRowAction(auto run) const
    {
        return [store = *this, run](const QVariant &row, const auto &done) {
            store.fetchCurrent(row, [run, done](const T &current) { run(current, done); });
        };
    }

    // Creates a record with the fields that a row of a list contains. If the key of the record is a path such as
    // "companyBase.id", the row may have the key as "id".
    T recordFromRow(const QVariant &row) const
    {
        auto record = QVariant::fromValue(recordFromVariant(row));
        const QByteArray keyPath(key), keyInRow = keyPath.mid(keyPath.lastIndexOf('.') + 1);
        const auto keyValue = value(row, keyInRow);
        if (keyValue.isValid())
            setValue(record, keyPath, keyValue);
        return recordFromVariant(record);
    }
    static const T &recordFromRow(const T &record) { return record; }

    operator UntypedRecordStore() const
    {
        UntypedRecordStore untypedStore{
            .isNew = [store = *this](const QVariant &record) { return store.isNew(recordFromVariant(record)); },
            .key = key,
            .duplicateError = duplicateError,
            .deletedRecordError = deletedRecordError,
            .unchangedMessage = unchangedMessage,
            .savesUnchangedRecords = savesUnchangedRecords};
        if (find)
            untypedStore.find = [find = find](const QVariant &record, const Callback<QVariant> &found) {
                find(recordFromVariant(record),
                     {UserManager::sessionContext(), [found](const std::optional<T> &current) {
                          found(current ? QVariant::fromValue(*current) : QVariant());
                      }});
            };
        // The field for the id that the server gives to a new record. `key` may be another field, such as "code".
        const char *idField = QByteArrayView(key).endsWith("id") ? key : "id";
        untypedStore.add = [add = add, idField](const QVariant &record, const Callback<QVariant> &saved) {
            const auto sent = recordFromVariant(record);
            add(sent, {sent, saved, idField});
        };
        untypedStore.update = [run = update.run](const QVariant &record, const QVariant &current,
                                                 const Callback<QVariant> &saved) {
            const auto sent = recordFromVariant(record);
            run(sent, recordFromVariant(current), {sent, saved});
        };
        return untypedStore;
    }

    bool isNew(const T &record) const
    {
        if constexpr (requires { record.isNew(); })
            return record.isNew();
        else
            return !(value(QVariant::fromValue(record), key).toDouble() > 0); // also if the id is unset, which is NaN
    }

private:
    static T recordFromVariant(const QVariant &row)
    {
        if constexpr (IsRecord<T>)
            return toRecord<T>(row);
        else
            return row.value<T>();
    }
    static Callback<QVariant> createUntypedCallback(const Callback<T> &saved)
    {
        return {UserManager::sessionContext(), [saved](const QVariant &record) { saved(recordFromVariant(record)); }};
    }
};

// Returns a `find` function for records that can't be fetched one by one, only as a list:
//     .find = createFetchRecordFromListFunction<Rental>(
//         [](const Rental &rental, const auto &rows) { fetchRentals(rental.accnt, rows); })
template <class T>
auto createFetchRecordFromListFunction(std::function<void(const T &record, const ListCallback &rows)> list,
                                       const char *key = "id")
{
    return [=](const T &record, const Callback<std::optional<T>> &current) {
        const auto keyText = valueToText(value(QVariant::fromValue(record), key));
        const auto findRow = [=](const Container &reply) {
            for (const auto &row : reply.results)
                if (valueToText(value(row, key)) == keyText)
                    return current(toRecord<T>(row));
            current(std::nullopt);
        };
        list(record, Callback<Container>(UserManager::sessionContext(), findRow));
    };
}
