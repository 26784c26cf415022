#include "local/store/sql_values.h"

#include <sqlite3.h>

namespace {

void bindText(sqlite3_stmt *statement, int parameterIndex, const QString &text)
{
    const QByteArray utf8 = text.toUtf8();
    if (text.isNull())
        sqlite3_bind_null(statement, parameterIndex);
    else
        sqlite3_bind_text(statement, parameterIndex, utf8.constData(), int(utf8.size()), SQLITE_TRANSIENT);
}

void bindDate(sqlite3_stmt *statement, int parameterIndex, const QDateTime &date)
{
    if (date.isValid())
        sqlite3_bind_int64(statement, parameterIndex, date.toMSecsSinceEpoch());
    else
        sqlite3_bind_null(statement, parameterIndex);
}

void bindBytes(sqlite3_stmt *statement, int parameterIndex, const QByteArray &bytes)
{
    if (bytes.isNull())
        sqlite3_bind_null(statement, parameterIndex);
    else
        sqlite3_bind_blob64(statement, parameterIndex, bytes.constData(), quint64(bytes.size()), SQLITE_TRANSIENT);
}

QString readTextColumn(sqlite3_stmt *statement, int column)
{
    const auto *utf8 = reinterpret_cast<const char *>(sqlite3_column_text(statement, column));
    return QString::fromUtf8(utf8, sqlite3_column_bytes(statement, column));
}

QByteArray readBlobColumn(sqlite3_stmt *statement, int column)
{
    const auto *data = static_cast<const char *>(sqlite3_column_blob(statement, column));
    return data ? QByteArray(data, sqlite3_column_bytes(statement, column)) : QByteArray(""); // empty, but not null
}

QDateTime readDateColumn(sqlite3_stmt *statement, int column)
{
    return QDateTime::fromMSecsSinceEpoch(sqlite3_column_int64(statement, column));
}

template <class T>
T fieldValueOfRecord(const RecordField &field, const void *record)
{
    T value{};
    field.readRawValue(record, &value);
    return value;
}

} // namespace

void SqlValues::bind(sqlite3_stmt *statement, int parameterIndex, const QVariant &value)
{
    switch (value.typeId()) {
    case QMetaType::UnknownType:
    case QMetaType::Nullptr:
        sqlite3_bind_null(statement, parameterIndex);
        break;
    case QMetaType::Bool:
    case QMetaType::Int:
    case QMetaType::UInt:
    case QMetaType::LongLong:
        sqlite3_bind_int64(statement, parameterIndex, value.toLongLong());
        break;
    case QMetaType::QDateTime:
        bindDate(statement, parameterIndex, value.toDateTime());
        break;
    case QMetaType::QByteArray:
        bindBytes(statement, parameterIndex, value.toByteArray());
        break;
    default: // Num and Money have no constant for a `case`
        if (value.typeId() == QMetaType::Double || value.typeId() == qMetaTypeId<Num>() ||
            value.typeId() == qMetaTypeId<Money>())
            sqlite3_bind_double(statement, parameterIndex, value.toDouble()); // an unset number is NaN, stored as null
        else
            bindText(statement, parameterIndex, value.toString());
    }
}

void SqlValues::bind(sqlite3_stmt *statement, int parameterIndex, const RecordField &field, const void *record)
{
    switch (field.kind) {
    case RecordField::Text:
        bindText(statement, parameterIndex, fieldValueOfRecord<QString>(field, record));
        break;
    case RecordField::NullableNumber:
        sqlite3_bind_double(statement, parameterIndex, fieldValueOfRecord<Num>(field, record).toDouble());
        break;
    case RecordField::Amount:
        sqlite3_bind_double(statement, parameterIndex, fieldValueOfRecord<Money>(field, record).toDouble());
        break;
    case RecordField::Double:
        sqlite3_bind_double(statement, parameterIndex, fieldValueOfRecord<double>(field, record));
        break;
    case RecordField::Integer:
        sqlite3_bind_int(statement, parameterIndex, fieldValueOfRecord<int>(field, record));
        break;
    case RecordField::Flag:
        sqlite3_bind_int(statement, parameterIndex, fieldValueOfRecord<bool>(field, record));
        break;
    case RecordField::DateTime:
        bindDate(statement, parameterIndex, fieldValueOfRecord<QDateTime>(field, record));
        break;
    case RecordField::Bytes:
        bindBytes(statement, parameterIndex, fieldValueOfRecord<QByteArray>(field, record));
        break;
    default:
        bind(statement, parameterIndex, field.value(record));
    }
}

QVariant SqlValues::readColumnOfCurrentRow(sqlite3_stmt *statement, int column)
{
    switch (sqlite3_column_type(statement, column)) {
    case SQLITE_INTEGER:
        if (qstrcmp(sqlite3_column_decltype(statement, column), "DATETIME") == 0)
            return readDateColumn(statement, column);
        return sqlite3_column_int64(statement, column);
    case SQLITE_FLOAT:
        return sqlite3_column_double(statement, column);
    case SQLITE_TEXT:
        return readTextColumn(statement, column);
    case SQLITE_BLOB:
        return readBlobColumn(statement, column);
    default:
        return {};
    }
}

void SqlValues::readColumnOfCurrentRow(sqlite3_stmt *statement, int column, const RecordField &field, void *record)
{
    const bool isNull = sqlite3_column_type(statement, column) == SQLITE_NULL;
    const auto write = [&](auto value) {
        if (isNull)
            value = {}; // SQLite returns 0 or an empty text
        field.writeRawValue(record, &value);
    };
    switch (field.kind) {
    case RecordField::Text:
        return write(readTextColumn(statement, column));
    case RecordField::NullableNumber:
        return write(Num(sqlite3_column_double(statement, column)));
    case RecordField::Amount:
        return write(Money(sqlite3_column_double(statement, column)));
    case RecordField::Double:
        return write(sqlite3_column_double(statement, column));
    case RecordField::Integer:
        return write(sqlite3_column_int(statement, column));
    case RecordField::Flag:
        return write(sqlite3_column_int(statement, column) != 0);
    case RecordField::DateTime:
        return write(readDateColumn(statement, column));
    case RecordField::Bytes:
        return write(readBlobColumn(statement, column));
    default:
        field.setValue(record, readColumnOfCurrentRow(statement, column));
    }
}

QString SqlValues::columnType(const RecordField &field)
{
    switch (field.kind) {
    case RecordField::Integer:
        return QStringLiteral("INTEGER");
    case RecordField::NullableNumber:
    case RecordField::Amount:
    case RecordField::Double:
    case RecordField::Flag:
        return QStringLiteral("NUMERIC");
    case RecordField::DateTime:
        return QStringLiteral("DATETIME");
    case RecordField::Bytes:
        return QStringLiteral("BLOB");
    default:
        return QStringLiteral("TEXT");
    }
}
