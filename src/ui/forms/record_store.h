#pragma once

#include "base/rows.h"
#include "hotel/staff/session.h"
#include "remote/call_context.h"
#include "ui/forms/field_table.h"
#include "ui/lists/list_query.h"

// A Stored without its type, for what shows rows of any kind.
struct UntypedRecordStore
{
    std::function<void(const QVariant &one, const Callback<QVariant> &now)> find{}; // answers nothing where it is gone
    std::function<void(const QVariant &record, const Callback<QVariant> &saved)> add{};
    std::function<void(const QVariant &record, const QVariant &now, const Callback<QVariant> &saved)> change{};
    std::function<bool(const QVariant &record)> isNew{};
    QByteArray key = "id";
    const char *duplicateError = nullptr, *deletedError = "record_gone", *unchangedMessage = nullptr;
    bool sendsUnchanged = false;

    void save(const QList<FieldTable *> &forms, const Callback<QVariant> &saved) const;
    void save(const FormEdits &typed, const Callback<QVariant> &saved) const;
    void modify(const QVariant &row, const std::function<void(QVariant &now)> &change,
                const Callback<QVariant> &saved) const;
    void fetchCurrent(const QVariant &row, const std::function<void(const QVariant &now)> &go) const;

private:
    void send(const QVariant &record, const QVariant &now, const Callback<QVariant> &saved) const;
    void reportDeleted() const;
};

// The one way to change what the hotel has: the record is read anew and what was typed is laid over it. Where a
// colleague has changed the same field meanwhile, the user is asked; a no shows the colleague's value and keeps what
// else was typed. A saved record in which nothing was typed isn't sent.
//
//     const RecordStore<CodeArticle> articles{
//         .find = [](const CodeArticle &one, const auto &now) { findCodeArticleByCode(one.code, {}, now); },
//         .add = saveCodeArticle,
//         .change = updateCodeArticle,
//         .key = "code"};
//
// RecordForm, FormDialog and the tiles with lists take it as it is. Other forms, or several for one record:
//
//     articles.save({fields}, {this, [this](const CodeArticle &now) { show(now); }});
//
// An action on a row works on the record as it is now, too, and sends nothing where that is so already:
//
//     rentals.act(row, [](Rental &now) { now.sta = "O"; }, done);
//     rentals.with(row, [done](const Rental &now) { edit(now, done); });
//
// What fails is heard by the action or the Background that it was sent by. It goes on without its form.
template <class T>
struct RecordStore
{
    // Stands for the callback of any remote method that stores a record: it answers the record, the id of a new one, or
    // only that it went well.
    class SaveCallback
    {
    public:
        SaveCallback(const T &sent, const Callback<QVariant> &saved, QByteArray newId = {})
            : sent(sent)
            , saved(saved)
            , newId(std::move(newId))
        {}
        void operator()(const T &record) const { saved(QVariant::fromValue(record)); }
        void operator()() const { (*this)(sent); }
        operator Callback<T>() const { return {UserManager::sessionContext(), *this}; }
        operator Callback<std::optional<T>>() const
        {
            return {UserManager::sessionContext(),
                    [saved = *this](const std::optional<T> &record) { saved(record.value_or(saved.sent)); }};
        }
        operator Callback<Num>() const
        {
            return {UserManager::sessionContext(), [saved = *this](Num id) {
                        auto record = QVariant::fromValue(saved.sent);
                        if (!saved.newId.isEmpty())
                            setValue(record, saved.newId, QVariant::fromValue(id));
                        saved.saved(record);
                    }};
        }
        template <class... Other>
        operator Callback<Other...>() const
        {
            return {UserManager::sessionContext(), [saved = *this](const Other &...) { saved(); }};
        }
        Callback<Fault> failed() const { return by.failed(); }
        operator Callback<Fault>() const { return failed(); }

    private:
        T sent;
        Callback<QVariant> saved;
        QByteArray newId; // its field
        CallContext by;
    };

    // (record, saved), or (record, now, saved) where more depends on what was there before.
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
        std::function<void(const T &record, const T &now, const SaveCallback &saved)> run;
    };

    std::function<void(const T &one, const Callback<std::optional<T>> &now)> find{};
    std::function<void(const T &record, const SaveCallback &saved)> add{};
    UpdateFunction change{};
    const char *key = "id";                   // in the record
    const char *duplicateError = nullptr;     // why a new one is refused whose key somebody has
    const char *deletedError = "record_gone"; // is told where there is none any more
    const char *unchangedMessage = nullptr;   // is told to who has typed nothing
    bool sendsUnchanged = false;              // also where nothing was typed

    // When it is saved, or nothing had to be.
    void save(const QList<FieldTable *> &forms, const Callback<T> &saved) const
    {
        UntypedRecordStore(*this).save(forms, toRowCallback(saved));
    }
    void save(const FormEdits &typed, const Callback<T> &saved) const
    {
        UntypedRecordStore(*this).save(typed, toRowCallback(saved));
    }
    // The record itself, or the row of a list.
    void modify(const auto &row, const std::function<void(T &now)> &change, const Callback<> &saved) const
    {
        const auto run = [change](QVariant &now) {
            auto record = recordOf(now);
            change(record);
            now = QVariant::fromValue(record);
        };
        UntypedRecordStore(*this).modify(QVariant::fromValue(recordFromRow(row)), run,
                                         {UserManager::sessionContext(), [saved](const QVariant &) { saved(); }});
    }
    void fetchCurrent(const auto &row, const std::function<void(const T &now)> &go) const
    {
        UntypedRecordStore(*this).fetchCurrent(QVariant::fromValue(recordFromRow(row)),
                                               [go](const QVariant &now) { go(recordOf(now)); });
    }

    // What the row of a list tells, its key at least.
    T recordFromRow(const QVariant &row) const
    {
        auto one = QVariant::fromValue(recordOf(row));
        const QByteArray name(key);
        if (const auto known = value(row, name.mid(name.lastIndexOf('.') + 1)); known.isValid())
            setValue(one, name, known);
        return recordOf(one);
    }
    static const T &recordFromRow(const T &record) { return record; }

    operator UntypedRecordStore() const
    {
        UntypedRecordStore row{.isNew = [way = *this](const QVariant &record) { return way.isNew(recordOf(record)); },
                               .key = key,
                               .duplicateError = duplicateError,
                               .deletedError = deletedError,
                               .unchangedMessage = unchangedMessage,
                               .sendsUnchanged = sendsUnchanged};
        if (find)
            row.find = [find = find](const QVariant &one, const Callback<QVariant> &now) {
                find(recordOf(one), {UserManager::sessionContext(), [now](const std::optional<T> &found) {
                                         now(found ? QVariant::fromValue(*found) : QVariant());
                                     }});
            };
        row.add = [add = add, id = QByteArrayView(key).endsWith("id") ? key : "id"](const QVariant &record,
                                                                                    const Callback<QVariant> &saved) {
            const auto sent = recordOf(record);
            add(sent, {sent, saved, id});
        };
        row.change = [run = change.run](const QVariant &record, const QVariant &now, const Callback<QVariant> &saved) {
            const auto sent = recordOf(record);
            run(sent, recordOf(now), {sent, saved});
        };
        return row;
    }

    bool isNew(const T &record) const
    {
        if constexpr (requires { record.isNew(); })
            return record.isNew();
        else
            return !(value(QVariant::fromValue(record), key).toDouble() > 0);
    }

private:
    static T recordOf(const QVariant &row)
    {
        if constexpr (IsRecord<T>)
            return toRecord<T>(row);
        else
            return row.value<T>();
    }
    static Callback<QVariant> toRowCallback(const Callback<T> &saved)
    {
        return {UserManager::sessionContext(), [saved](const QVariant &record) { saved(recordOf(record)); }};
    }
};

// For records that the hotel only answers in a list:
//     .find = foundIn<Rental>([](const Rental &one, const ListCallback &rows) { listRentals(one.accnt, rows); })
template <class T>
auto findInList(std::function<void(const T &one, const ListCallback &rows)> list, const char *key = "id")
{
    return [=](const T &one, const Callback<std::optional<T>> &now) {
        const auto name = valueToText(value(QVariant::fromValue(one), key));
        const auto take = [=](const Container &answer) {
            for (const auto &row : answer.results)
                if (valueToText(value(row, key)) == name)
                    return now(toRecord<T>(row));
            now(std::nullopt);
        };
        list(one, Callback<Container>(UserManager::sessionContext(), take));
    };
}
