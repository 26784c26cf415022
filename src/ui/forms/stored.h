#pragma once

#include "base/rows.h"
#include "hotel/staff/session.h"
#include "remote/background.h"
#include "ui/forms/field_table.h"
#include "ui/lists/list_query.h"

// A Stored without its type, for what shows rows of any kind.
struct StoredRow
{
    std::function<void(const QVariant &one, const Reply<QVariant> &now)> find{}; // answers nothing where it is gone
    std::function<void(const QVariant &record, const Reply<QVariant> &saved)> add{};
    std::function<void(const QVariant &record, const QVariant &now, const Reply<QVariant> &saved)> change{};
    std::function<bool(const QVariant &record)> isNew{};
    QByteArray key = "id";
    const char *taken = nullptr, *gone = "record_gone", *unchanged = nullptr;
    bool isSentUnchanged = false;

    void save(const QList<FieldTable *> &forms, const Reply<QVariant> &saved) const;
    void save(const Typed &typed, const Reply<QVariant> &saved) const;
    void act(const QVariant &row, const std::function<void(QVariant &now)> &change, const Reply<QVariant> &saved) const;
    void with(const QVariant &row, const std::function<void(const QVariant &now)> &go) const;

private:
    void send(const QVariant &record, const QVariant &now, const Reply<QVariant> &saved) const;
    void tellGone() const;
};

// The one way to change what the hotel has: the record is read anew and what was typed is laid over it. Where a
// colleague has changed the same field meanwhile, the user is asked; a no shows the colleague's value and keeps what
// else was typed. A saved record in which nothing was typed isn't sent.
//
//     const Stored<CodeArticle> articles{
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
struct Stored
{
    // Stands for the callback of any remote method that stores a record: it answers the record, the id of a new one, or
    // only that it went well.
    class Saved
    {
    public:
        Saved(const T &sent, const Reply<QVariant> &saved, QByteArray newId = {})
            : sent(sent)
            , saved(saved)
            , newId(std::move(newId))
        {}
        void operator()(const T &record) const { saved(QVariant::fromValue(record)); }
        void operator()() const { (*this)(sent); }
        operator Reply<T>() const { return {UserManager::whileLoggedIn(), *this}; }
        operator Reply<std::optional<T>>() const
        {
            return {UserManager::whileLoggedIn(),
                    [saved = *this](const std::optional<T> &record) { saved(record.value_or(saved.sent)); }};
        }
        operator Reply<Num>() const
        {
            return {UserManager::whileLoggedIn(), [saved = *this](Num id) {
                        auto record = QVariant::fromValue(saved.sent);
                        if (!saved.newId.isEmpty())
                            setValue(record, saved.newId, QVariant::fromValue(id));
                        saved.saved(record);
                    }};
        }
        template <class... Other>
        operator Reply<Other...>() const
        {
            return {UserManager::whileLoggedIn(), [saved = *this](const Other &...) { saved(); }};
        }
        Reply<Fault> failed() const { return by.failed(); }
        operator Reply<Fault>() const { return failed(); }

    private:
        T sent;
        Reply<QVariant> saved;
        QByteArray newId; // its field
        SentBy by;
    };

    // (record, saved), or (record, now, saved) where more depends on what was there before.
    class Change
    {
    public:
        Change() {}
        template <class F>
        requires std::invocable<const F &, const T &, const Saved &> Change(F change)
            : run([change](const T &record, const T &, const Saved &saved) { change(record, saved); })
        {}
        template <class F>
        requires std::invocable<const F &, const T &, const T &, const Saved &> Change(F change)
            : run(std::move(change))
        {}
        std::function<void(const T &record, const T &now, const Saved &saved)> run;
    };

    std::function<void(const T &one, const Reply<std::optional<T>> &now)> find{};
    std::function<void(const T &record, const Saved &saved)> add{};
    Change change{};
    const char *key = "id";           // in the record
    const char *taken = nullptr;      // why a new one is refused whose key somebody has
    const char *gone = "record_gone"; // is told where there is none any more
    const char *unchanged = nullptr;  // is told to who has typed nothing
    bool isSentUnchanged = false;     // also where nothing was typed

    // When it is saved, or nothing had to be.
    void save(const QList<FieldTable *> &forms, const Reply<T> &saved) const
    {
        StoredRow(*this).save(forms, as(saved));
    }
    void save(const Typed &typed, const Reply<T> &saved) const { StoredRow(*this).save(typed, as(saved)); }
    // The record itself, or the row of a list.
    void act(const auto &row, const std::function<void(T &now)> &change, const Reply<> &saved) const
    {
        const auto run = [change](QVariant &now) {
            auto record = recordOf(now);
            change(record);
            now = QVariant::fromValue(record);
        };
        StoredRow(*this).act(QVariant::fromValue(of(row)), run,
                             {UserManager::whileLoggedIn(), [saved](const QVariant &) { saved(); }});
    }
    void with(const auto &row, const std::function<void(const T &now)> &go) const
    {
        StoredRow(*this).with(QVariant::fromValue(of(row)), [go](const QVariant &now) { go(recordOf(now)); });
    }

    // What the row of a list tells, its key at least.
    T of(const QVariant &row) const
    {
        auto one = QVariant::fromValue(recordOf(row));
        const QByteArray name(key);
        if (const auto known = value(row, name.mid(name.lastIndexOf('.') + 1)); known.isValid())
            setValue(one, name, known);
        return recordOf(one);
    }
    static const T &of(const T &record) { return record; }

    operator StoredRow() const
    {
        StoredRow row{.isNew = [way = *this](const QVariant &record) { return way.isNew(recordOf(record)); },
                      .key = key,
                      .taken = taken,
                      .gone = gone,
                      .unchanged = unchanged,
                      .isSentUnchanged = isSentUnchanged};
        if (find)
            row.find = [find = find](const QVariant &one, const Reply<QVariant> &now) {
                find(recordOf(one), {UserManager::whileLoggedIn(), [now](const std::optional<T> &found) {
                                         now(found ? QVariant::fromValue(*found) : QVariant());
                                     }});
            };
        row.add = [add = add, id = QByteArrayView(key).endsWith("id") ? key : "id"](const QVariant &record,
                                                                                    const Reply<QVariant> &saved) {
            const auto sent = recordOf(record);
            add(sent, {sent, saved, id});
        };
        row.change = [run = change.run](const QVariant &record, const QVariant &now, const Reply<QVariant> &saved) {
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
    static Reply<QVariant> as(const Reply<T> &saved)
    {
        return {UserManager::whileLoggedIn(), [saved](const QVariant &record) { saved(recordOf(record)); }};
    }
};

// For records that the hotel only answers in a list:
//     .find = foundIn<Rental>([](const Rental &one, const ListAnswer &rows) { listRentals(one.accnt, rows); })
template <class T>
auto foundIn(std::function<void(const T &one, const ListAnswer &rows)> list, const char *key = "id")
{
    return [=](const T &one, const Reply<std::optional<T>> &now) {
        const auto name = plainText(value(QVariant::fromValue(one), key));
        const auto take = [=](const Container &answer) {
            for (const auto &row : answer.results)
                if (plainText(value(row, key)) == name)
                    return now(toRecord<T>(row));
            now(std::nullopt);
        };
        list(one, Reply<Container>(UserManager::whileLoggedIn(), take));
    };
}
