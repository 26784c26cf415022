#include "method.h"

#include <QRegularExpression>

void CallHandler::rejectNullArgument(const Call &call, size_t index)
{
    if (index < size_t(call.arguments.size()) && call.arguments[qsizetype(index)].isNull())
        throw std::runtime_error("Argument " + std::to_string(index + 1) + " is null");
}

void CallHandler::rejectNullFields(const QVariant &value)
{
    if (value.metaType() == QMetaType::fromType<QVariantList>())
        for (const auto &element : value.toList())
            rejectNullFields(element);
    const auto *recordType = RecordType::of(value.metaType()); // for a list, the type of its records
    const bool isSingleRecord = recordType && recordType->type == value.metaType();
    if (!isSingleRecord)
        return;
    const QVariant newRecord(recordType->type);
    for (const auto &field : recordType->fields) {
        const auto fieldValue = field.value(value.constData());
        // Texts that are null in a new record may stay null.
        const bool canBeNull = field.value(newRecord.constData()).toString().isNull();
        if (field.kind == RecordField::Text && fieldValue.toString().isNull() && !canBeNull)
            throw std::runtime_error((recordType->name + '.' + field.name + " is null").toStdString());
        if (field.kind == RecordField::Nested || field.kind == RecordField::OptionalRecord)
            rejectNullFields(fieldValue);
        else if (field.kind == RecordField::List && field.nestedRecordType())
            rejectNullFields(fieldValue.value<QVariantList>());
    }
}

// Throws an exception if an argument is null, but used outside coalesce().
static void rejectNullSqlArguments(const Call &call, const QString &sql)
{
    for (int i = 0; i < call.arguments.size(); ++i) {
        // For the first argument: "?1", but neither "coalesce(?1" nor "?12".
        const QRegularExpression usedArgument(QStringLiteral("(?<!coalesce\\()\\?%1(?!\\d)").arg(i + 1));
        const bool isUsedOutsideCoalesce = usedArgument.match(sql).hasMatch();
        if (isUsedOutsideCoalesce)
            CallHandler::rejectNullArgument(call, size_t(i));
    }
}

CallHandler returnRows(const char *sql)
{
    return [sql = QString::fromUtf8(sql)](Call &call) {
        rejectNullSqlArguments(call, sql);
        return call.database.queryRowsWithFieldNames(sql, call.arguments);
    };
}

CallHandler returnRow(const char *sql)
{
    return [sql = QString::fromUtf8(sql)](Call &call) {
        rejectNullSqlArguments(call, sql);
        return call.database.queryRowWithFieldNames(sql, call.arguments);
    };
}

CallHandler returnCell(const char *sql)
{
    return [sql = QString::fromUtf8(sql)](Call &call) {
        rejectNullSqlArguments(call, sql);
        return call.database.queryValue(sql, call.arguments);
    };
}

CallHandler runSql(const char *sql)
{
    return [sql = QString::fromUtf8(sql)](Call &call) {
        rejectNullSqlArguments(call, sql);
        call.database.run(sql, call.arguments);
    };
}
