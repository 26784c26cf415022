#pragma once

#include "base/callback.h"
#include "base/entity.h"
#include "base/rows.h"
#include "remote/fault.h"
#include "ui/forms/field_table.h"

#include <QVariantMap>
#include <functional>

// What somebody may look for in a list. The condition is SQL text over the list's columns, with the value in the place
// of each "?" and whatever stands beside it: "m.name LIKE ?%". Or it is the field of the record that the list is asked
// with: "gname". An empty or hidden field and a box without a tick ask for nothing.
//
// A field without a condition is a filter: it chooses among the rows that are there already, as soon as it changes.
struct SearchField
{
    const char *caption;
    QWidget *field;
    QString condition{};
    FieldRules rules{};                       // checks, fields that depend on others, "to" beside "from"
    std::function<QVariant()> initialValue{}; // what it holds at first and after a reset, such as the business date
    std::function<bool(const QVariant &row, const QVariant &chosen)> matches{}; // of a filter
    bool searchesOnEdit = false;                                                // another value searches by itself
    bool isAdvanced = false;                                                    // stands behind "More"
};

// A question for a page of a list.
struct ListQuery
{
    QString condition{};
    QVariantMap fields{};
    int page = 0, size = 0; // all rows, without a size
    QByteArray sortedBy{};  // a column's field
    bool descending = false;

    template <IsRecord T>
    T record() const
    {
        return toRecord<T>(fields);
    }
    // Whether they look for the same, on whichever page.
    friend bool operator==(const ListQuery &a, const ListQuery &b)
    {
        return a.condition == b.condition && a.fields == b.fields;
    }
};

// Adds a field's value to the question.
void addCondition(ListQuery &query, const QString &condition, const QVariant &value);
// What stands in the fields now.
ListQuery queryFromFields(const QList<SearchField> &fields);

// Takes the rows of a list: a page of them, or all at once. Stands for the callback of any remote method that answers
// some.
class ListCallback
{
public:
    ListCallback(const Callback<Container> &show)
        : show(show)
    {}
    void operator()(const QVariantList &rows) const;
    const QObject *owner() const { return show.owner(); }
    operator Callback<Container>() const { return show; }
    operator Callback<QVariantList>() const { return {show, *this}; }
    template <IsRecord T>
    operator Callback<QList<T>>() const
    {
        return {show, [show = *this](const QList<T> &records) { show(toVariantRows(records)); }};
    }

private:
    Callback<Container> show;
};

// For a list whose columns are named as in the hotel's books, "bill_no": its rows come with the names of fields.
ListCallback mapToFieldNames(const ListCallback &answer);

// Of a list that the server defines by its code.
void fetchList(const QString &list, const ListQuery &query, const ListCallback &answer,
               const Callback<Fault> &failed = {});

// Where the rows come from: a list that the server defines by its code, or a remote method that answers a page or all
// rows.
class ListSource
{
public:
    // `always` holds for every question.
    ListSource(const char *list, const QString &always = {});
    template <class F>
    requires std::is_invocable_v<F, const ListQuery &, ListCallback> ListSource(F ask)
        : fetch(std::move(ask))
    {}
    void operator()(const ListQuery &query, const Callback<Container> &show) const { fetch(query, show); }

private:
    std::function<void(const ListQuery &, const ListCallback &)> fetch;
};
