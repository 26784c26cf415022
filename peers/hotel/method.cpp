#include "method.h"

#include <QRegularExpression>

void Method::requireText(const Call &call, size_t place)
{
    if (place < size_t(call.arguments.size()) && call.arguments[qsizetype(place)].isNull())
        throw std::runtime_error("Argument " + std::to_string(place + 1) + " is null");
}

void Method::requireTexts(const QVariant &value)
{
    if (value.metaType() == QMetaType::fromType<QVariantList>())
        for (const auto &element : value.toList())
            requireTexts(element);
    const auto *type = RecordType::of(value.metaType());
    if (!type || type->type != value.metaType())
        return;
    const QVariant fresh(type->type);
    for (const auto &field : type->fields) {
        const auto now = field.value(value.constData());
        if (field.kind == RecordField::Text && now.toString().isNull() &&
            !field.value(fresh.constData()).toString().isNull())
            throw std::runtime_error((type->name + '.' + field.name + " is null").toStdString());
        if (field.kind == RecordField::Nested || field.kind == RecordField::Part)
            requireTexts(now);
        else if (field.kind == RecordField::List && field.recordType())
            requireTexts(now.value<QVariantList>());
    }
}

static QString statement(const Call &call, const QString &sql)
{
    for (int i = 0; i < call.arguments.size(); ++i) {
        const QRegularExpression taken(QStringLiteral("(?<!coalesce\\()\\?%1(?!\\d)").arg(i + 1));
        if (call.arguments[i].isNull() && taken.match(sql).hasMatch())
            Method::requireText(call, size_t(i));
    }
    return sql;
}

Method rows(const char *sql)
{
    return [sql = QString::fromUtf8(sql)](Call &call) {
        return call.store.rowsWithFieldNames(statement(call, sql), call.arguments);
    };
}

Method row(const char *sql)
{
    return [sql = QString::fromUtf8(sql)](Call &call) {
        return call.store.rowsWithFieldNames(statement(call, sql), call.arguments).value(0);
    };
}

Method cell(const char *sql)
{
    return [sql = QString::fromUtf8(sql)](Call &call) { return call.store.cell(statement(call, sql), call.arguments); };
}

Method change(const char *sql)
{
    return [sql = QString::fromUtf8(sql)](Call &call) { call.store.run(statement(call, sql), call.arguments); };
}
