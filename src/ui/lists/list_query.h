#pragma once

#include "base/callback.h"
#include "base/entity.h"
#include "base/rows.h"
#include "remote/fault.h"
#include "ui/forms/field_table.h"

#include <QVariantMap>
#include <functional>

// A search field above a list. Most of the server's methods expect an SQL condition in which "?" stands for the entered
// value, for example "m.name LIKE ?%". Others expect the search values in a record, and then `conditionOrFieldName` is
// the name of the record's field, for example "gname". An empty or hidden field adds no condition to the query, nor
// does an unticked checkbox.
//
// A field without a `conditionOrFieldName` is a filter. It isn't sent to the server, but hides some of the loaded rows
// as soon as its value changes.
struct SearchFieldDefinition
{
    const char *caption;
    QWidget *field;
    QString conditionOrFieldName{};
    FieldRules rules{};                       // the same rules as in a FieldTable, such as `check`
    std::function<QVariant()> initialValue{}; // the value at the start and after a reset
    // For a filter: returns whether to show the row if `chosen` is the value of the filter's field.
    std::function<bool(const QVariant &row, const QVariant &chosen)> matches{};
    bool searchesOnEdit = false; // searches as soon as the value changes
    bool isAdvanced = false;     // set by ListView for the fields in `advancedSearch`
};

// A query for one page of a list.
struct ListQuery
{
    QString condition{};   // SQL
    QVariantMap fields{};  // the search values by field name, for methods that expect them in a record
    int page = 0;          // counted from 1; 0 before the first request
    int pageSize = 0;      // 0: all rows
    QByteArray sortedBy{}; // the field to sort by
    bool descending = false;

    template <IsRecord T>
    T record() const
    {
        return toRecord<T>(fields);
    }
    bool hasConditions() const { return !condition.isEmpty() || !fields.isEmpty(); }
    bool hasSameConditions(const ListQuery &other) const
    {
        return condition == other.condition && fields == other.fields;
    }
};

// Adds a condition for a search value, unless the value is empty. `conditionOrFieldName` is an SQL condition or the
// name of a field: see SearchFieldDefinition.
void addCondition(ListQuery &query, const QString &conditionOrFieldName, const QVariant &value);
ListQuery createSearchQuery(const QList<SearchFieldDefinition> &fields);

// The callback that receives the rows of a list. It can be passed to every remote method that returns rows, whether the
// method returns one page (a Container) or all rows (a QVariantList or a list of records).
class ListCallback
{
public:
    ListCallback(const Callback<Container> &show)
        : show(show)
    {}
    void operator()(const QVariantList &rows) const;
    const QObject *owner() const { return show.owner(); }
    operator Callback<Container>() const { return show; }
    operator Callback<QVariantList>() const { return {owner(), *this}; }
    template <IsRecord T>
    operator Callback<QList<T>>() const
    {
        return {owner(), [show = *this](const QList<T> &records) { show(toVariantRows(records)); }};
    }

private:
    Callback<Container> show;
};

// Returns a callback that first renames the fields of each row. For replies in which the fields have the names of
// database columns, such as "bill_no" instead of "billNo".
ListCallback createColumnRenamingCallback(const ListCallback &answer);

// Queries a list that the server defines, such as "list_ratecode_f".
void fetchList(const QString &list, const ListQuery &query, const ListCallback &answer,
               const Callback<Fault> &failed = {});

// The source of a list's rows. This is either a list that the server defines, such as "list_ratecode_f", or a function
// that calls a remote method.
class ListSource
{
public:
    // `fixedCondition` is an SQL condition that is added to every query.
    ListSource(const char *list, const QString &fixedCondition = {});
    template <class F>
    requires std::is_invocable_v<F, const ListQuery &, ListCallback> ListSource(F fetchRows)
        : fetch(std::move(fetchRows))
    {}
    // For rows that don't depend on the query.
    template <class F>
    requires std::is_invocable_v<F, ListCallback> ListSource(F fetchRows)
        : fetch([fetchRows](const ListQuery &, const ListCallback &answer) { fetchRows(answer); })
    {}
    void operator()(const ListQuery &query, const Callback<Container> &show) const { fetch(query, show); }

private:
    std::function<void(const ListQuery &, const ListCallback &)> fetch;
};
