#include "remote/amf.h"
#include "remote/amf_marker.h"

#include <QSequentialIterable>
#include <QtEndian>
#include <bit>

namespace amf {

constexpr qint64 min29BitInteger = -(1 << 28), max29BitInteger = (1 << 28) - 1;
constexpr quint32 lowest29Bits = (1 << 29) - 1;

// Encodes a character above U+FFFF as two surrogates of three bytes each, as Java servers do.
static QByteArray encodeText(const QString &text)
{
    auto utf8 = text.toUtf8();
    const auto isFourByteStart = [](char c) { return uchar(c) >= 0xf0; };
    if (std::none_of(utf8.cbegin(), utf8.cend(), isFourByteStart))
        return utf8;
    QByteArray encoded;
    for (qsizetype i = 0; i < utf8.size(); ++i) {
        if (!isFourByteStart(utf8[i])) {
            encoded.append(utf8[i]);
            continue;
        }
        // Combines the 3 + 6 + 6 + 6 bits that the four bytes contain.
        const char32_t character =
            (utf8[i] & 7) << 18 | (utf8[i + 1] & 63) << 12 | (utf8[i + 2] & 63) << 6 | (utf8[i + 3] & 63);
        i += 3;
        for (const int surrogate : {QChar::highSurrogate(character), QChar::lowSurrogate(character)})
            encoded.append(char(0xed)).append(char(0x80 | (surrogate >> 6 & 63))).append(char(0x80 | (surrogate & 63)));
    }
    return encoded;
}

CppTypeInfo::CppTypeInfo(const QMetaType &type)
    : type(type)
    , kind(RecordField::kindOf(type))
    , isVariant(type == QMetaType::fromType<QVariant>())
{
    if (kind == RecordField::Nested || kind == RecordField::OptionalRecord || kind == RecordField::List)
        record = RecordType::of(type);
    if (kind == RecordField::OptionalRecord)
        optionalAccess = &record->optionalRecordAccess;
}

void Writer::write(const QVariant &value) { writeVariant(value); }

// Each byte contains seven bits of the number. Its highest bit says that another byte follows. A fourth byte contains
// eight bits of the number.
void Writer::writeVariableLengthInt(quint32 number)
{
    if (number >= 1 << 21) {
        writeByte(number >> 22 | 0x80);
        writeByte(number >> 15 | 0x80);
        writeByte(number >> 8 | 0x80);
        writeByte(number);
        return;
    }
    if (number >= 1 << 14)
        writeByte(number >> 14 | 0x80);
    if (number >= 1 << 7)
        writeByte(number >> 7 | 0x80);
    writeByte(number & 0x7f);
}

void Writer::writeDoubleWithMarker(double number)
{
    writeByte(Double);
    writeDouble(number);
}

void Writer::writeDouble(double number)
{
    char raw[8];
    qToBigEndian(number, raw);
    bytes.append(raw, 8);
}

void Writer::writeInteger(qint64 number)
{
    if (number < min29BitInteger || number > max29BitInteger)
        return writeDoubleWithMarker(double(number));
    writeByte(Integer);
    writeVariableLengthInt(quint32(number) & lowest29Bits);
}

void Writer::writeText(const QString &text)
{
    if (text.isEmpty())
        return writeHeader(0); // an empty text gets no index
    if (const auto known = textIndexes.constFind(text); known != textIndexes.constEnd())
        return writeVariableLengthInt(*known << 1); // refers to the earlier text
    textIndexes.insert(text, int(textIndexes.size()));
    const auto utf8 = encodeText(text);
    writeHeader(quint32(utf8.size()));
    bytes.append(utf8);
}

void Writer::writeListHeader(qsizetype size)
{
    if (listFormat == Collections) {
        writeByte(Object);
        if (const auto known = writtenClasses.find(&arrayCollectionClass); known != writtenClasses.end()) {
            writeClassReference(known->second.index);
        } else {
            writtenClasses.emplace(&arrayCollectionClass, WrittenClass{classCount++, {}});
            writeHeader(NewClass | CustomFormat);
            writeText(arrayCollectionClass);
        }
    }
    writeByte(Array);
    writeHeader(quint32(size));
    writeText({}); // no values with names
}

void Writer::writeMap(const QVariantMap &map)
{
    writeByte(Object);
    if (const auto known = writtenClasses.find(keyForMaps); known != writtenClasses.end()) {
        writeClassReference(known->second.index);
    } else {
        writtenClasses.emplace(keyForMaps, WrittenClass{classCount++, {}});
        writeHeader(NewClass | ExtraFields);
        writeText({}); // no class name
    }
    for (auto entry = map.begin(); entry != map.end(); ++entry) {
        if (entry.key().isEmpty()) // would end the map
            continue;
        writeText(entry.key());
        writeVariant(*entry);
    }
    writeText({}); // an empty name ends the map
}

void Writer::writeRecord(const RecordType &type, const void *record)
{
    writeByte(Object);
    auto writtenClass = writtenClasses.find(&type);
    if (writtenClass != writtenClasses.end()) {
        writeClassReference(writtenClass->second.index);
    } else {
        writtenClass = writtenClasses.emplace(&type, WrittenClass{classCount++, {}}).first;
        writeHeader(quint32(type.fields.size()) << objectHeaderFlagCount | NewClass);
        writeText(QString::fromLatin1(type.wireName));
        const QVariant defaultRecord(type.type);
        for (const auto &field : type.fields) {
            writeText(QString::fromLatin1(field.name));
            auto &valueType = writtenClass->second.fields.emplace_back(field.type);
            const bool isEmptyTextByDefault =
                field.kind == RecordField::Text && !field.value(defaultRecord.constData()).toString().isNull();
            valueType.sendsNullAsEmptyText = listFormat == ArraysAndNullTextAsEmptyText && isEmptyTextByDefault;
        }
    }
    const auto &valueTypes = writtenClass->second.fields;
    for (qsizetype i = 0; i < type.fields.size(); ++i) {
        void *copyOfField = valueTypes[i].type.create();
        type.fields[i].readRawValue(record, copyOfField);
        writeValue(valueTypes[i], copyOfField);
        valueTypes[i].type.destroy(copyOfField);
    }
}

void Writer::writeValue(const CppTypeInfo &valueType, const void *value)
{
    switch (valueType.kind) {
    case RecordField::Text: {
        const auto &string = *static_cast<const QString *>(value);
        if (string.isNull() && !valueType.sendsNullAsEmptyText)
            return writeByte(Null);
        writeByte(String);
        return writeText(string);
    }
    case RecordField::NullableNumber:
        return writeDoubleWithMarker(static_cast<const Num *>(value)->toDouble());
    case RecordField::Amount:
        return writeDoubleWithMarker(static_cast<const Money *>(value)->toDouble());
    case RecordField::DecimalNumber:
        return writeDoubleWithMarker(static_cast<const DecimalQuantity *>(value)->toDouble());
    case RecordField::Double:
        return writeDoubleWithMarker(*static_cast<const double *>(value));
    case RecordField::Integer:
        return writeInteger(*static_cast<const int *>(value));
    case RecordField::Flag:
        return writeByte(*static_cast<const bool *>(value) ? True : False);
    case RecordField::DateTime: {
        const auto &date = *static_cast<const QDateTime *>(value);
        if (!date.isValid())
            return writeByte(Null);
        writeByte(Date);
        writeHeader(0); // a new value; dates have no size
        return writeDouble(double(date.toMSecsSinceEpoch()));
    }
    case RecordField::Bytes: {
        const auto &data = *static_cast<const QByteArray *>(value);
        if (data.isNull())
            return writeByte(Null);
        writeByte(Bytes);
        writeHeader(quint32(data.size()));
        bytes.append(data);
        return;
    }
    case RecordField::Nested:
        return writeRecord(*valueType.record, value);
    case RecordField::OptionalRecord: {
        const auto *record = valueType.optionalAccess->get(value);
        if (!record)
            return writeByte(Null);
        return writeRecord(*valueType.record, record);
    }
    case RecordField::List:
        if (valueType.record) {
            const auto rows = valueType.record->listAccess.getRows(value);
            writeListHeader(rows.count);
            for (qsizetype row = 0; row < rows.count; ++row)
                writeRecord(*valueType.record,
                            static_cast<const char *>(rows.first) + row * valueType.record->type.sizeOf());
            return;
        }
        break;
    case RecordField::Any:
        if (valueType.isVariant)
            return writeVariant(*static_cast<const QVariant *>(value));
        break;
    }
    // Other types are converted to the first of these types that is possible.
    const QVariant other(valueType.type, value);
    if (other.metaType() == QMetaType::fromType<QVariantMap>()) {
        writeMap(*static_cast<const QVariantMap *>(value));
    } else if (other.canConvert<QVariantList>()) {
        const auto list = other.value<QVariantList>();
        writeListHeader(list.size());
        for (const auto &item : list)
            writeVariant(item);
    } else if (other.canConvert<QVariantMap>()) {
        writeMap(other.toMap());
    } else if (other.canConvert<qint64>() &&
               other.metaType() != QMetaType::fromType<QDate>()) { // QDate is a number, too
        writeInteger(other.toLongLong());
    } else if (other.canConvert<QDateTime>()) {
        writeVariant(other.toDateTime());
    } else if (other.canConvert<QString>()) {
        writeVariant(other.toString());
    } else {
        writeByte(Null);
    }
}

void Writer::writeVariant(const QVariant &any)
{
    if (any.isValid())
        writeValue(CppTypeInfo(any.metaType()), any.constData());
    else
        writeByte(Null);
}

QByteArray encode(const QVariant &value, Writer::ListFormat lists)
{
    Writer writer(lists);
    writer.write(value);
    return writer.bytes;
}

} // namespace amf
