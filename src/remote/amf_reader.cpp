#include "remote/amf.h"
#include "remote/amf_marker.h"

#include <QtEndian>
#include <bit>
#include <numeric>

namespace amf {

namespace {

constexpr int deepest = 100;
constexpr int knownDates = 10; // bits that tell where one stands
// What is shared takes memory once, but whoever walks through it meets it each time.
constexpr qint64 heaviest = 1 << 30;

// Wrappers whose only content is one value.
bool isWrapper(const QString &name)
{
    return name == collection || name == QLatin1String("flex.messaging.io.ObjectProxy") ||
           name == QLatin1String("flex.messaging.io.ArrayList");
}

// Takes both forms. Qt alone would drop a leading U+FEFF, and with it a whole name.
QString fromWire(QByteArrayView bytes)
{
    const auto isHalf = [&](qsizetype i) {
        return i + 2 < bytes.size() && uchar(bytes[i]) == 0xed && uchar(bytes[i + 1]) >= 0xa0;
    };
    const auto plain = [](QByteArrayView bytes) {
        QString marks;
        for (; bytes.startsWith("\xef\xbb\xbf"); bytes = bytes.sliced(3))
            marks += QChar(QChar::ByteOrderMark);
        return marks.isEmpty() ? QString::fromUtf8(bytes) : marks + QString::fromUtf8(bytes);
    };
    QString text;
    qsizetype done = 0;
    for (qsizetype i = bytes.indexOf('\xed'); i >= 0; i = bytes.indexOf('\xed', i + 1)) {
        if (!isHalf(i))
            continue;
        const auto half = [&](qsizetype i) { return QChar(0xd000 | (bytes[i + 1] & 63) << 6 | (bytes[i + 2] & 63)); };
        text += plain(bytes.sliced(done, i - done));
        if (isHalf(i + 3) && half(i).isHighSurrogate() && half(i + 3).isLowSurrogate()) {
            text.append(half(i)).append(half(i + 3));
            i += 3;
        } else {
            text += QChar(QChar::ReplacementCharacter);
        }
        i += 2;
        done = i + 1;
    }
    return done ? text + plain(bytes.sliced(done)) : plain(bytes);
}

const Shape &anything()
{
    static const Shape shape(QMetaType::fromType<QVariant>());
    return shape;
}

} // namespace

// While an object is being read, what mentions it inside stays a reference: it isn't followed, also when another object
// leads back to where it was first written.
class Reader::Inside
{
public:
    Inside(Reader &reader, const uchar *start)
        : reader(reader)
        , index(reader.seen.objects++)
    {
        if (index == reader.objects.size()) {
            auto before = reader.seen;
            --before.objects;
            reader.objects.push_back({start, before, false});
        }
        again = std::exchange(reader.objects[index].open, true);
        reader.passing += again;
        if (++reader.depth > deepest)
            reader.fail("nested too deeply");
    }
    ~Inside()
    {
        reader.objects[index].open = again;
        reader.passing -= again;
        --reader.depth;
    }
    Q_DISABLE_COPY_MOVE(Inside)

private:
    Reader &reader;

public:
    const quint32 index;
    bool again;
};

// A few bytes can stand for a large record, or refer to one again and again; honest answers stay far below this.
Reader::Reader(QByteArrayView bytes)
    : begin(reinterpret_cast<const uchar *>(bytes.data()))
    , at(begin)
    , end(begin + bytes.size())
    , dates(1 << knownDates, {std::numeric_limits<double>::quiet_NaN(), {}})
    , memory(std::min((1 << 20) + (qint64(bytes.size()) << 14), (64 << 20) + 128 * qint64(bytes.size())))
{}

QVariant Reader::read()
{
    QVariant value;
    into(anything(), &value);
    return value;
}

bool Reader::read(const QMetaType &type, void *value) { return into(Shape(type), value) && fault.isEmpty(); }

bool Reader::fail(const char *what)
{
    if (fault.isEmpty())
        fault = QStringLiteral("%1 at byte %2").arg(QLatin1String(what)).arg(at - begin);
    at = end;
    return false;
}

bool Reader::spend(qint64 size)
{
    memory -= size;
    return memory >= 0 || fail("takes too much memory");
}

quint32 Reader::longU29()
{
    quint32 number = 0;
    for (int i = 0; i < 3; ++i) {
        const int next = byte();
        number = number << 7 | (next & 0x7f);
        if (next < 0x80)
            return number;
    }
    return number << 8 | byte();
}

double Reader::real()
{
    if (!has(8))
        return 0;
    const auto number = qFromBigEndian<double>(at);
    at += 8;
    return number;
}

// Finding the local time costs more than all the rest of a date, and rows share many dates.
const QDateTime &Reader::date()
{
    const auto milliseconds = real();
    auto &known = dates[std::bit_cast<quint64>(milliseconds) * 0x9e3779b97f4a7c15 >> (64 - knownDates)];
    if (known.first != milliseconds)
        known = {milliseconds,
                 std::abs(milliseconds) < 1e15 ? QDateTime::fromMSecsSinceEpoch(qint64(milliseconds)) : QDateTime()};
    return known.second;
}

const QString &Reader::text()
{
    static const QString empty = QLatin1String("");
    const auto head = u29();
    const auto number = head >> 1;
    if (!(head & 1)) {
        if (number < seen.texts)
            return texts[number];
        fail("refers to a text that is not there");
        return empty;
    }
    if (!number || !has(number))
        return empty;
    if (seen.texts == texts.size())
        texts.push_back(fromWire({at, qsizetype(number)}));
    at += number;
    return texts[seen.texts++];
}

static bool put(const Shape &shape, void *target, QVariant value)
{
    if (!shape.isAnything)
        return convertTo(shape.type, target, value);
    *static_cast<QVariant *>(target) = std::move(value);
    return true;
}

bool Reader::into(const Shape &shape, void *target)
{
    if (shape.isAnything) {
        auto &any = *static_cast<QVariant *>(target);
        if (any.isValid()) {
            const bool fits = into(Shape(any.metaType()), any.data());
            if (!fits)
                any.clear();
            return fits;
        }
    }
    const auto *start = at;
    const int marker = byte();
    switch (marker) {
    case Undefined:
    case Null:
        return fault.isEmpty();
    case False:
    case True:
        if (shape.kind != RecordField::Flag)
            return put(shape, target, marker == True);
        *static_cast<bool *>(target) = marker == True;
        return true;
    case Integer: {
        const int value = int(u29() << 3) >> 3;
        if (shape.kind == RecordField::Any)
            return put(shape, target, value);
        return number(value, shape, target);
    }
    case Double:
        return number(real(), shape, target);
    case String: {
        const auto &value = text();
        if (shape.kind == RecordField::Text) {
            *static_cast<QString *>(target) = value;
            return true;
        }
        bool isNumber = false;
        const double converted = shape.kind == RecordField::Any ? 0 : value.toDouble(&isNumber);
        return isNumber ? number(converted, shape, target) : put(shape, target, value);
    }
    default:
        return composite(marker, start, shape, target);
    }
}

bool Reader::number(double number, const Shape &shape, void *target)
{
    switch (shape.kind) {
    case RecordField::Real:
        *static_cast<Num *>(target) = number;
        return true;
    case RecordField::Amount:
        *static_cast<Money *>(target) = number;
        return true;
    case RecordField::Count:
        *static_cast<Quantity *>(target) = number;
        return true;
    case RecordField::Double:
        *static_cast<double *>(target) = number;
        return true;
    case RecordField::Integer:
        if (!(std::abs(number) <= std::numeric_limits<int>::max()))
            return std::isnan(number);
        *static_cast<int *>(target) = int(number);
        return true;
    case RecordField::Flag:
        *static_cast<bool *>(target) = number != 0;
        return true;
    case RecordField::Text:
        *static_cast<QString *>(target) = Num(number).toString();
        return true;
    default:
        return put(shape, target, number);
    }
}

bool Reader::composite(int marker, const uchar *start, const Shape &shape, void *target)
{
    if (marker > ObjectVector)
        return fail("unknown kind of value");
    const auto head = u29();
    const auto rest = head >> 1;
    if (!(head & 1))
        return again(rest, shape, target);
    const Inside inside(*this, start);
    if (!fault.isEmpty())
        return false;
    if (!inside.again)
        return content(marker, rest, inside.index, shape, target);
    QVariant passed;
    content(marker, rest, inside.index, anything(), &passed);
    ++cycles;
    return false;
}

bool Reader::content(int marker, quint32 rest, quint32 index, const Shape &shape, void *target)
{
    switch (marker) {
    case Date: {
        const auto &date = this->date();
        if (shape.kind != RecordField::Date)
            return put(shape, target, date);
        *static_cast<QDateTime *>(target) = date;
        return true;
    }
    case Bytes:
    case Xml:
    case XmlDocument: {
        if (!has(rest))
            return false;
        auto &known = kept[index].value;
        if (known.isValid()) {
            shared += rest;
        } else {
            if (!spend(rest))
                return false;
            const QByteArrayView bytes(at, rest);
            known = marker == Bytes ? QVariant(bytes.toByteArray()) : QVariant(fromWire(bytes));
        }
        at += rest;
        return put(shape, target, known);
    }
    case Array:
        return array(rest, shape, target);
    case Object:
        return object(rest, shape, target);
    default:
        return vector(marker, rest, shape, target);
    }
}

// An object that the wire names a second time is read a second time: values have no identity, and each place may want
// another type.
bool Reader::again(quint32 index, const Shape &shape, void *target)
{
    if (index >= seen.objects)
        return fail("refers to an object that is not there");
    if (objects[index].open || passing) {
        ++cycles;
        return false;
    }
    if (shape.isAnything && kept[index].value.isValid()) {
        weight += kept[index].weight;
        return (weight < heaviest || fail("takes too much memory")) && spend(64) &&
               put(shape, target, kept[index].value);
    }
    const auto resume = at;
    const auto counts = seen;
    const auto sharedBefore = shared;
    const auto cyclesBefore = cycles;
    const auto weightBefore = weight;
    at = objects[index].start;
    seen = objects[index].before;
    const bool fits = into(shape, target);
    const auto length = 64 + (at - objects[index].start) - (shared - sharedBefore);
    if (spend(length) && fault.isEmpty()) {
        at = resume;
        seen = counts;
        // What was left out depends on where it is read.
        weight += length;
        if (shape.isAnything && cycles == cyclesBefore)
            kept[index] = {*static_cast<const QVariant *>(target), weight - weightBefore};
    }
    return fits;
}

bool Reader::array(quint32 size, const Shape &shape, void *target)
{
    QVariantMap named;
    for (auto name = text(); !name.isEmpty() && spend(128); name = text())
        into(anything(), &named[name]);
    if (!has(size)) // a value takes a byte at least
        return false;

    if (shape.kind == RecordField::List && shape.record) {
        Shape row;
        row.type = shape.record->type;
        row.kind = RecordField::Nested;
        row.record = shape.record;
        const auto width = row.type.sizeOf();
        if (!spend(size * width))
            return false;
        auto *rows = static_cast<char *>(shape.record->list.resize(target, size));
        bool fits = true;
        for (quint32 i = 0; i < size && fault.isEmpty(); ++i)
            fits &= into(row, rows + i * width);
        return fits;
    }
    if (!named.isEmpty()) {
        for (quint32 i = 0; i < size && fault.isEmpty(); ++i) {
            QVariant value;
            into(anything(), &value);
            if (value.isValid() && spend(128))
                named.insert(QString::number(i), value);
        }
        return put(shape, target, named);
    }
    QVariantList list;
    for (quint32 i = 0; i < size && spend(sizeof(QVariant)); ++i)
        into(anything(), &list.emplaceBack());
    return put(shape, target, list);
}

bool Reader::vector(int marker, quint32 size, const Shape &shape, void *target)
{
    byte(); // whether its length is fixed
    if (marker == ObjectVector)
        text();
    const int width = marker == ObjectVector ? 1 : marker == DoubleVector ? 8 : 4;
    if (!has(quint64(size) * width))
        return false;
    QVariantList list;
    for (quint32 i = 0; i < size && spend(sizeof(QVariant)); ++i) {
        if (marker == ObjectVector) {
            into(anything(), &list.emplaceBack());
        } else if (marker == DoubleVector) {
            list.append(real());
        } else {
            const auto value = qFromBigEndian<quint32>(at);
            list.append(marker == IntVector ? QVariant(int(value)) : QVariant(value));
            at += 4;
        }
    }
    return put(shape, target, list);
}

Reader::Traits *Reader::traits(quint32 head)
{
    if (!(head & 1)) {
        if (head >> 1 < seen.classes)
            return &classes[head >> 1];
        fail("refers to a class that is not there");
        return nullptr;
    }
    Traits traits;
    traits.external = head & 2;
    traits.dynamic = head & 4;
    traits.name = text();
    const auto count = traits.external ? 0 : head >> 3;
    if (!has(count))
        return nullptr;
    for (quint32 i = 0; i < count && fault.isEmpty(); ++i)
        traits.fields.push_back(text());
    if (seen.classes == classes.size()) {
        if (!traits.name.isEmpty())
            traits.known = RecordType::named(traits.name.toLatin1());
        classes.push_back(std::move(traits));
    }
    return &classes[seen.classes++];
}

bool Reader::object(quint32 head, const Shape &shape, void *target)
{
    auto *traits = this->traits(head);
    if (!traits || !fault.isEmpty())
        return false;
    if (traits->external)
        return isWrapper(traits->name) ? into(shape, target) : fail("a class with a format of its own");
    if (shape.kind == RecordField::Nested || shape.kind == RecordField::Part) {
        fill(*traits, *shape.record, shape.part ? shape.part->emplace(target) : target);
        return true;
    }
    if (!traits->known)
        return put(shape, target, map(*traits));
    if (!spend(traits->known->type.sizeOf()))
        return false;
    QVariant record(traits->known->type);
    fill(*traits, *traits->known, record.data());
    return put(shape, target, record);
}

// The rows of a list have the same names in the same order, so the order of the first serves all: each entry goes to
// the end of its map. Another order is only slower.
QVariantMap Reader::map(Traits &traits)
{
    std::vector<std::pair<QString, QVariant>> entries;
    entries.reserve(std::max(traits.fields.size(), traits.sorted.size()));
    for (const auto &name : traits.fields)
        if (spend(128))
            into(anything(), &entries.emplace_back(name, QVariant()).second);
    if (traits.dynamic)
        for (auto name = text(); !name.isEmpty() && spend(128); name = text())
            into(anything(), &entries.emplace_back(name, QVariant()).second);
    auto &sorted = traits.sorted;
    if (sorted.size() != entries.size()) {
        sorted.resize(entries.size());
        std::iota(sorted.begin(), sorted.end(), 0);
        std::stable_sort(sorted.begin(), sorted.end(),
                         [&](int a, int b) { return entries[a].first < entries[b].first; });
    }
    QVariantMap map;
    for (const int i : sorted)
        map.insert(map.cend(), entries[i].first, entries[i].second);
    return map;
}

const Reader::Plan &Reader::plan(Traits &traits, const RecordType &type)
{
    for (const auto &plan : traits.plans)
        if (plan->type == &type)
            return *plan;
    auto plan = std::make_unique<Plan>();
    plan->type = &type;
    for (const auto &name : traits.fields) {
        const auto *field = type.field(name.toLatin1());
        plan->steps.push_back({field, field ? Shape(field->type) : anything()});
    }
    traits.plans.push_back(std::move(plan));
    return *traits.plans.back();
}

void Reader::fill(Traits &traits, const RecordType &type, void *row)
{
    for (const auto &step : plan(traits, type).steps)
        field(step, row);
    if (traits.dynamic)
        for (auto name = text(); !name.isEmpty() && fault.isEmpty(); name = text()) {
            const auto *known = type.field(name.toLatin1());
            field({known, known ? Shape(known->type) : anything()}, row);
        }
}

void Reader::field(const Step &step, void *row)
{
    const auto take = [&](auto value) {
        into(step.shape, &value);
        step.field->write(row, &value);
    };
    if (!step.field) {
        read();
        return;
    }
    const int marker = at < end ? int(*at) : Undefined;
    switch (step.shape.kind) {
    case RecordField::Text:
        if (marker == String) {
            ++at;
            return step.field->writeText(row, text());
        }
        return take(QString());
    case RecordField::Real:
        if (marker == Double) {
            ++at;
            const Num number = real();
            return step.field->write(row, &number);
        }
        return take(Num());
    case RecordField::Amount:
        return take(Money());
    case RecordField::Count:
        return take(Quantity());
    case RecordField::Double:
        return take(0.0);
    case RecordField::Integer:
        return take(0);
    case RecordField::Flag:
        return take(false);
    case RecordField::Date:
        return take(QDateTime());
    default:
        break;
    }
    if (!spend(step.shape.type.sizeOf()))
        return;
    void *value = step.shape.type.create();
    if (step.shape.isAnything)
        step.field->read(row, value);
    // Some servers write an empty text for a list that is missing.
    const bool isText = marker == String && at + 1 < end && at[1] != 1;
    if (!into(step.shape, value) && isText && step.shape.kind == RecordField::List)
        fail("a text in place of a list");
    step.field->write(row, value);
    step.shape.type.destroy(value);
}

Decoded decode(QByteArrayView bytes)
{
    Reader reader(bytes);
    auto value = reader.read();
    return {reader.error().isEmpty() ? value : QVariant(), reader.error()};
}

} // namespace amf
