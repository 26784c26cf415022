#include "remote/amf.h"
#include "remote/amf_marker.h"

#include <QSequentialIterable>
#include <QtEndian>
#include <bit>

namespace amf {

constexpr qint64 minInteger = -(1 << 28), maxInteger = (1 << 28) - 1;

// Characters beyond 16 bits travel as two halves of three bytes each, as Java's servers write and read them.
static QByteArray toWire(const QString &text)
{
    auto utf8 = text.toUtf8();
    const auto isLong = [](char c) { return uchar(c) >= 0xf0; };
    if (std::none_of(utf8.cbegin(), utf8.cend(), isLong))
        return utf8;
    QByteArray halves;
    for (qsizetype i = 0; i < utf8.size(); ++i) {
        if (!isLong(utf8[i])) {
            halves.append(utf8[i]);
            continue;
        }
        const char32_t character =
            (utf8[i] & 7) << 18 | (utf8[i + 1] & 63) << 12 | (utf8[i + 2] & 63) << 6 | (utf8[i + 3] & 63);
        i += 3;
        for (const int half : {QChar::highSurrogate(character), QChar::lowSurrogate(character)})
            halves.append(char(0xed)).append(char(0x80 | (half >> 6 & 63))).append(char(0x80 | (half & 63)));
    }
    return halves;
}

Shape::Shape(const QMetaType &type)
    : type(type)
    , kind(RecordField::kindOf(type))
    , isAnything(type == QMetaType::fromType<QVariant>())
{
    if (kind == RecordField::Nested || kind == RecordField::Part || kind == RecordField::List)
        record = RecordType::of(type);
    if (kind == RecordField::Part)
        part = &record->part;
}

void Writer::write(const QVariant &value) { variant(value); }

void Writer::u29(quint32 number)
{
    if (number >= 1 << 21) {
        marker(number >> 22 | 0x80);
        marker(number >> 15 | 0x80);
        marker(number >> 8 | 0x80);
        marker(number);
        return;
    }
    if (number >= 1 << 14)
        marker(number >> 14 | 0x80);
    if (number >= 1 << 7)
        marker(number >> 7 | 0x80);
    marker(number & 0x7f);
}

void Writer::number(double number)
{
    marker(Double);
    real(number);
}

void Writer::real(double number)
{
    char raw[8];
    qToBigEndian(number, raw);
    bytes.append(raw, 8);
}

void Writer::integer(qint64 number)
{
    if (number < minInteger || number > maxInteger)
        return this->number(double(number));
    marker(Integer);
    u29(quint32(number) & 0x1fffffff);
}

void Writer::text(const QString &text)
{
    if (text.isEmpty())
        return u29(1);
    if (const auto known = texts.constFind(text); known != texts.constEnd())
        return u29(*known << 1);
    texts.insert(text, int(texts.size()));
    const auto utf8 = toWire(text);
    u29(quint32(utf8.size()) << 1 | 1);
    bytes.append(utf8);
}

void Writer::beginList(qsizetype size)
{
    if (lists == Collections) {
        marker(Object);
        if (const auto known = classes.find(&collection); known != classes.end()) {
            u29(known->second.index << 2 | 1);
        } else {
            classes.emplace(&collection, Known{classCount++, {}});
            u29(7);
            text(collection);
        }
    }
    marker(Array);
    u29(quint32(size) << 1 | 1);
    u29(1);
}

void Writer::map(const QVariantMap &map)
{
    marker(Object);
    if (const auto known = classes.find(nullptr); known != classes.end()) {
        u29(known->second.index << 2 | 1);
    } else {
        classes.emplace(nullptr, Known{classCount++, {}});
        u29(0xb);
        u29(1);
    }
    for (auto entry = map.begin(); entry != map.end(); ++entry) {
        if (entry.key().isEmpty())
            continue;
        text(entry.key());
        variant(*entry);
    }
    u29(1);
}

void Writer::record(const RecordType &type, const void *row)
{
    marker(Object);
    auto known = classes.find(&type);
    if (known != classes.end()) {
        u29(known->second.index << 2 | 1);
    } else {
        known = classes.emplace(&type, Known{classCount++, {}}).first;
        u29(quint32(type.fields.size()) << 4 | 3);
        text(QString::fromLatin1(type.wireName));
        const QVariant fresh(type.type);
        for (const auto &field : type.fields) {
            text(QString::fromLatin1(field.name));
            auto &shape = known->second.fields.emplace_back(field.type);
            shape.isNeverNull = lists == Request && field.kind == RecordField::Text &&
                                !field.value(fresh.constData()).toString().isNull();
        }
    }
    const auto &shapes = known->second.fields;
    for (qsizetype i = 0; i < type.fields.size(); ++i) {
        void *memory = shapes[i].type.create();
        type.fields[i].read(row, memory);
        value(shapes[i], memory);
        shapes[i].type.destroy(memory);
    }
}

void Writer::value(const Shape &shape, const void *value)
{
    switch (shape.kind) {
    case RecordField::Text: {
        const auto &string = *static_cast<const QString *>(value);
        if (string.isNull() && !shape.isNeverNull)
            return marker(Null);
        marker(String);
        return text(string);
    }
    case RecordField::Real:
        return number(static_cast<const Num *>(value)->toDouble());
    case RecordField::Amount:
        return number(static_cast<const Money *>(value)->toDouble());
    case RecordField::Count:
        return number(static_cast<const Quantity *>(value)->toDouble());
    case RecordField::Double:
        return number(*static_cast<const double *>(value));
    case RecordField::Integer:
        return integer(*static_cast<const int *>(value));
    case RecordField::Flag:
        return marker(*static_cast<const bool *>(value) ? True : False);
    case RecordField::Date: {
        const auto &date = *static_cast<const QDateTime *>(value);
        if (!date.isValid())
            return marker(Null);
        marker(Date);
        u29(1);
        return real(double(date.toMSecsSinceEpoch()));
    }
    case RecordField::Bytes: {
        const auto &data = *static_cast<const QByteArray *>(value);
        if (data.isNull())
            return marker(Null);
        marker(Bytes);
        u29(quint32(data.size()) << 1 | 1);
        bytes.append(data);
        return;
    }
    case RecordField::Nested:
        return record(*shape.record, value);
    case RecordField::Part: {
        const auto *inner = shape.part->get(value);
        return inner ? record(*shape.record, inner) : marker(Null);
    }
    case RecordField::List:
        if (shape.record) {
            const auto rows = shape.record->list.rows(value);
            beginList(rows.count);
            for (qsizetype row = 0; row < rows.count; ++row)
                record(*shape.record, static_cast<const char *>(rows.first) + row * shape.record->type.sizeOf());
            return;
        }
        break;
    case RecordField::Any:
        if (shape.isAnything)
            return variant(*static_cast<const QVariant *>(value));
        break;
    }
    const QVariant other(shape.type, value);
    if (other.metaType() == QMetaType::fromType<QVariantMap>()) {
        map(*static_cast<const QVariantMap *>(value));
    } else if (other.canConvert<QVariantList>()) {
        const auto list = other.value<QVariantList>();
        beginList(list.size());
        for (const auto &item : list)
            variant(item);
    } else if (other.canConvert<QVariantMap>()) {
        map(other.toMap());
    } else if (other.canConvert<qint64>() && other.metaType() != QMetaType::fromType<QDate>()) {
        integer(other.toLongLong());
    } else if (other.canConvert<QDateTime>()) {
        variant(other.toDateTime());
    } else if (other.canConvert<QString>()) {
        variant(other.toString());
    } else {
        marker(Null);
    }
}

void Writer::variant(const QVariant &any)
{
    if (any.isValid())
        value(Shape(any.metaType()), any.constData());
    else
        marker(Null);
}

QByteArray encode(const QVariant &value, Writer::Lists lists)
{
    Writer writer(lists);
    writer.write(value);
    return writer.bytes;
}

} // namespace amf
