#include "remote/amf.h"
#include "remote/amf_marker.h"

#include <QtEndian>
#include <bit>
#include <numeric>

namespace amf {

namespace {

constexpr int maxNestingDepth = 100;
constexpr int dateCacheSizeExponent = 10; // for 2^10 entries
// Limits the size that the result would have if every reference were replaced by a copy of its object. Each object is
// stored only once, but code that reads the whole result visits it at every reference.
constexpr qint64 maxExpandedReferencesSize = 1 << 30;

// Estimates, in bytes.
constexpr qint64 memoryOfMapEntry = 128;
constexpr qint64 memoryOfReference = 64;

// Limits the memory for the result, because a few bytes of damaged or malicious data can describe a large record or
// refer to it many times. Genuine replies stay far below the limit.
qint64 memoryLimit(qint64 dataSize)
{
    constexpr qint64 kilobyte = 1 << 10, megabyte = 1 << 20;
    const qint64 limitForSmallData = megabyte + 16 * kilobyte * dataSize;
    const qint64 limitForLargeData = 64 * megabyte + 128 * dataSize;
    return std::min(limitForSmallData, limitForLargeData);
}

// Whether objects of this class only wrap a single value, such as a list.
bool isCollectionWrapper(const QString &name)
{
    return name == arrayCollectionClass || name == QLatin1String("flex.messaging.io.ObjectProxy") ||
           name == QLatin1String("flex.messaging.io.ArrayList");
}

// Decodes UTF-8. Also accepts Java's variant, which encodes a character above U+FFFF as two surrogates. Keeps a byte
// order mark at the beginning, because a field name may consist of it. QString::fromUtf8() would remove it.
QString decodeText(QByteArrayView bytes)
{
    // A surrogate takes three bytes, from ED A0 80 to ED BF BF.
    const auto isSurrogate = [&](qsizetype i) {
        return i + 2 < bytes.size() && uchar(bytes[i]) == 0xed && uchar(bytes[i + 1]) >= 0xa0;
    };
    const auto decodeUtf8 = [](QByteArrayView bytes) {
        QString byteOrderMarks;
        for (; bytes.startsWith("\xef\xbb\xbf"); bytes = bytes.sliced(3))
            byteOrderMarks += QChar(QChar::ByteOrderMark);
        return byteOrderMarks.isEmpty() ? QString::fromUtf8(bytes) : byteOrderMarks + QString::fromUtf8(bytes);
    };
    const auto surrogateAt = [&](qsizetype i) {
        return QChar(0xd000 | (bytes[i + 1] & 63) << 6 | (bytes[i + 2] & 63));
    };
    constexpr qsizetype surrogateLength = 3;
    QString text;
    qsizetype decodedLength = 0;
    for (auto i = bytes.indexOf('\xed'); i >= 0;) {
        if (!isSurrogate(i)) {
            i = bytes.indexOf('\xed', i + 1);
            continue;
        }
        text += decodeUtf8(bytes.sliced(decodedLength, i - decodedLength));
        const auto next = i + surrogateLength;
        const bool isPair = isSurrogate(next) && surrogateAt(i).isHighSurrogate() && surrogateAt(next).isLowSurrogate();
        if (isPair)
            text.append(surrogateAt(i)).append(surrogateAt(next));
        else
            text += QChar(QChar::ReplacementCharacter);
        decodedLength = isPair ? next + surrogateLength : next;
        i = bytes.indexOf('\xed', decodedLength);
    }
    return decodedLength ? text + decodeUtf8(bytes.sliced(decodedLength)) : decodeUtf8(bytes);
}

const CppTypeInfo &typeInfoForAnyValue()
{
    static const CppTypeInfo valueType(QMetaType::fromType<QVariant>());
    return valueType;
}

} // namespace

// Marks an object as being read. If the object contains a reference to itself, the reference is skipped, because
// following it would never end.
class Reader::ObjectReadingScope
{
public:
    ObjectReadingScope(Reader &reader, const uchar *start)
        : reader(reader)
        , index(reader.currentReferenceTableSizes.objects++)
    {
        const bool isFirstReading = index == reader.objects.size(); // false in readObjectAgain()
        if (isFirstReading) {
            auto tableSizesBeforeObject = reader.currentReferenceTableSizes;
            --tableSizesBeforeObject.objects; // `index` has already counted this object
            reader.objects.push_back({start, tableSizesBeforeObject, false});
        }
        wasBeingRead = std::exchange(reader.objects[index].isBeingRead, true);
        if (wasBeingRead)
            ++reader.skippedObjectDepth;
        ++reader.nestingDepth;
        if (reader.nestingDepth > maxNestingDepth)
            reader.stopWithError("nested too deeply");
    }
    ~ObjectReadingScope()
    {
        reader.objects[index].isBeingRead = wasBeingRead;
        if (wasBeingRead)
            --reader.skippedObjectDepth;
        --reader.nestingDepth;
    }
    Q_DISABLE_COPY_MOVE(ObjectReadingScope)

private:
    Reader &reader; // before `index`, which is initialised with it

public:
    const quint32 index;
    bool wasBeingRead;
};

Reader::Reader(QByteArrayView bytes)
    : begin(reinterpret_cast<const uchar *>(bytes.data()))
    , cursor(begin)
    , end(begin + bytes.size())
    , convertedDateCache(1 << dateCacheSizeExponent, {std::numeric_limits<double>::quiet_NaN(), {}})
    , memoryLeft(memoryLimit(bytes.size()))
{}

QVariant Reader::read()
{
    QVariant value;
    readValueInto(typeInfoForAnyValue(), &value);
    return value;
}

bool Reader::read(const QMetaType &type, void *value)
{
    return readValueInto(CppTypeInfo(type), value) && errorText.isEmpty();
}

bool Reader::stopWithError(const char *reason)
{
    if (errorText.isEmpty())
        errorText = QStringLiteral("%1 at byte %2").arg(QLatin1String(reason)).arg(cursor - begin);
    cursor = end;
    return false;
}

bool Reader::tryConsumeMemoryBudget(qint64 size)
{
    memoryLeft -= size;
    return memoryLeft >= 0 || stopWithError("takes too much memory");
}

// Each byte contains seven bits of the number, and a flag that another byte follows. A fourth byte contains eight bits.
quint32 Reader::readMultiByteInt()
{
    quint32 number = 0;
    for (int i = 0; i < 3; ++i) {
        const int next = readByte();
        number = number << 7 | (next & 0x7f);
        if (next < 0x80)
            return number;
    }
    return number << 8 | readByte();
}

double Reader::readDouble()
{
    if (!hasEnoughBytesOrSetError(8))
        return 0;
    const auto number = qFromBigEndian<double>(cursor);
    cursor += 8;
    return number;
}

// Dates are cached, because converting them to local time is slow, and the rows of a list often contain the same dates.
const QDateTime &Reader::readDate()
{
    const auto milliseconds = readDouble();
    // Multiplying by this number distributes similar dates over the cache (Fibonacci hashing).
    const auto hash = std::bit_cast<quint64>(milliseconds) * 0x9e3779b97f4a7c15;
    auto &[cachedMilliseconds, date] = convertedDateCache[hash >> (64 - dateCacheSizeExponent)];
    if (cachedMilliseconds != milliseconds) {
        const bool isPossibleDate = std::abs(milliseconds) < 1e15;
        date = isPossibleDate ? QDateTime::fromMSecsSinceEpoch(qint64(milliseconds)) : QDateTime();
        cachedMilliseconds = milliseconds;
    }
    return date;
}

const QString &Reader::readText()
{
    static const QString empty = QLatin1String("");
    const auto number = readVariableLengthInt();
    const auto lengthOrIndex = number >> 1;
    const bool isReference = !(number & 1);
    if (isReference) {
        if (lengthOrIndex < currentReferenceTableSizes.texts)
            return texts[lengthOrIndex];
        stopWithError("refers to a text that is not there");
        return empty;
    }
    if (!lengthOrIndex || !hasEnoughBytesOrSetError(lengthOrIndex))
        return empty;
    const bool isFirstReading = currentReferenceTableSizes.texts == texts.size(); // false in readObjectAgain()
    if (isFirstReading)
        texts.push_back(decodeText({cursor, qsizetype(lengthOrIndex)}));
    cursor += lengthOrIndex;
    return texts[currentReferenceTableSizes.texts++];
}

static bool storeValue(const CppTypeInfo &valueType, void *target, QVariant value)
{
    if (!valueType.isVariant)
        return convertAndAssign(valueType.type, target, value);
    *static_cast<QVariant *>(target) = std::move(value);
    return true;
}

bool Reader::readValueInto(const CppTypeInfo &valueType, void *target)
{
    auto *variant = valueType.isVariant ? static_cast<QVariant *>(target) : nullptr;
    if (variant && variant->isValid()) { // the data is converted to the type of this value
        const bool isConverted = readValueInto(CppTypeInfo(variant->metaType()), variant->data());
        if (!isConverted)
            variant->clear();
        return isConverted;
    }
    const auto *start = cursor;
    const int marker = readByte();
    switch (marker) {
    case Undefined:
    case Null:
        return errorText.isEmpty(); // after an error, readByte() also returns Undefined
    case False:
    case True:
        if (valueType.kind != RecordField::Flag)
            return storeValue(valueType, target, marker == True);
        *static_cast<bool *>(target) = marker == True;
        return true;
    case Integer: {
        const int value = int(readVariableLengthInt() << 3) >> 3; // the sign is in the highest of 29 bits
        if (valueType.kind == RecordField::Any)
            return storeValue(valueType, target, value);
        return convertAndStoreNumber(value, valueType, target);
    }
    case Double:
        return convertAndStoreNumber(readDouble(), valueType, target);
    case String: {
        const auto &value = readText();
        if (valueType.kind == RecordField::Text) {
            *static_cast<QString *>(target) = value;
            return true;
        }
        if (valueType.kind == RecordField::Any)
            return storeValue(valueType, target, value);
        bool isNumber = false;
        const double number = value.toDouble(&isNumber);
        return isNumber ? convertAndStoreNumber(number, valueType, target) : storeValue(valueType, target, value);
    }
    default:
        return readComposite(marker, start, valueType, target);
    }
}

bool Reader::convertAndStoreNumber(double number, const CppTypeInfo &valueType, void *target)
{
    switch (valueType.kind) {
    case RecordField::NullableNumber:
        *static_cast<Num *>(target) = number;
        return true;
    case RecordField::Amount:
        *static_cast<Money *>(target) = number;
        return true;
    case RecordField::DecimalNumber:
        *static_cast<DecimalQuantity *>(target) = number;
        return true;
    case RecordField::Double:
        *static_cast<double *>(target) = number;
        return true;
    case RecordField::Integer:
        if (std::isnan(number))
            return true; // an unset number leaves the field unchanged
        if (std::abs(number) > std::numeric_limits<int>::max())
            return false;
        *static_cast<int *>(target) = int(number);
        return true;
    case RecordField::Flag:
        *static_cast<bool *>(target) = number != 0;
        return true;
    case RecordField::Text:
        *static_cast<QString *>(target) = Num(number).toString();
        return true;
    default:
        return storeValue(valueType, target, number);
    }
}

bool Reader::readComposite(int marker, const uchar *start, const CppTypeInfo &valueType, void *target)
{
    if (marker > ObjectVector)
        return stopWithError("unknown kind of value");
    const auto number = readVariableLengthInt();
    const auto headerOrIndex = number >> 1;
    const bool isReference = !(number & 1);
    if (isReference)
        return readReference(headerOrIndex, valueType, target);
    const ObjectReadingScope scope(*this, start);
    if (!errorText.isEmpty())
        return false;
    if (!scope.wasBeingRead)
        return readCompositeContent(marker, headerOrIndex, scope.index, valueType, target);
    // The object contains itself. It is only parsed to find its end.
    QVariant discarded;
    readCompositeContent(marker, headerOrIndex, scope.index, typeInfoForAnyValue(), &discarded);
    ++skippedSelfReferenceCount;
    return false;
}

bool Reader::readCompositeContent(int marker, quint32 header, quint32 index, const CppTypeInfo &valueType, void *target)
{
    switch (marker) {
    case Date: {
        const auto &date = readDate();
        if (valueType.kind != RecordField::DateTime)
            return storeValue(valueType, target, date);
        *static_cast<QDateTime *>(target) = date;
        return true;
    }
    case Bytes:
    case Xml:
    case XmlDocument: {
        if (!hasEnoughBytesOrSetError(header))
            return false;
        auto &cachedValue = cachedValues[index].value;
        if (cachedValue.isValid()) {
            bytesNotDecodedAgain += header;
        } else {
            if (!tryConsumeMemoryBudget(header))
                return false;
            const QByteArrayView bytes(cursor, header);
            cachedValue = marker == Bytes ? QVariant(bytes.toByteArray()) : QVariant(decodeText(bytes));
        }
        cursor += header;
        return storeValue(valueType, target, cachedValue);
    }
    case Array:
        return readArray(header, valueType, target);
    case Object:
        return readObject(header, valueType, target);
    default:
        return readVector(marker, header, valueType, target);
    }
}

// Reads a reference to an earlier object in the data.
bool Reader::readReference(quint32 index, const CppTypeInfo &valueType, void *target)
{
    if (index >= currentReferenceTableSizes.objects)
        return stopWithError("refers to an object that is not there");
    const bool mayBeSelfReference = objects[index].isBeingRead || skippedObjectDepth > 0;
    if (mayBeSelfReference) { // following it might never end
        ++skippedSelfReferenceCount;
        return false;
    }
    if (valueType.isVariant && cachedValues[index].value.isValid()) {
        expandedReferencesSize += cachedValues[index].expandedSize;
        if (expandedReferencesSize >= maxExpandedReferencesSize)
            return stopWithError("takes too much memory");
        return tryConsumeMemoryBudget(memoryOfReference) && storeValue(valueType, target, cachedValues[index].value);
    }
    return readObjectAgain(index, valueType, target); // this reference may need another type than the previous one
}

// Goes back to an object in the data, and then continues at the current position. The tables of texts, classes and
// objects must have the same sizes as when the object was read first.
bool Reader::readObjectAgain(quint32 index, const CppTypeInfo &valueType, void *target)
{
    const auto savedCursor = cursor;
    const auto savedTableSizes = currentReferenceTableSizes;
    const auto notDecodedAgainBefore = bytesNotDecodedAgain;
    const auto skippedBefore = skippedSelfReferenceCount;
    const auto expandedSizeBefore = expandedReferencesSize;
    cursor = objects[index].start;
    currentReferenceTableSizes = objects[index].tableSizesBeforeObject;
    const bool isConverted = readValueInto(valueType, target);
    const auto objectSize = cursor - objects[index].start;
    const auto decodedSize = objectSize - (bytesNotDecodedAgain - notDecodedAgainBefore);
    const auto neededMemory = memoryOfReference + decodedSize;
    if (tryConsumeMemoryBudget(neededMemory) && errorText.isEmpty()) {
        cursor = savedCursor;
        currentReferenceTableSizes = savedTableSizes;
        expandedReferencesSize += neededMemory;
        // References back to an object that is still being read are skipped. If this object contains such a reference,
        // its value is incomplete and isn't cached, because another reference to it may lead to the complete value.
        const bool isComplete = skippedSelfReferenceCount == skippedBefore;
        if (valueType.isVariant && isComplete)
            cachedValues[index] = {*static_cast<const QVariant *>(target), expandedReferencesSize - expandedSizeBefore};
    }
    return isConverted;
}

bool Reader::readArray(quint32 size, const CppTypeInfo &valueType, void *target)
{
    // An array may begin with values that have names instead of indexes.
    QVariantMap valuesByName;
    for (auto name = readText(); !name.isEmpty() && tryConsumeMemoryBudget(memoryOfMapEntry); name = readText())
        readValueInto(typeInfoForAnyValue(), &valuesByName[name]);
    if (!hasEnoughBytesOrSetError(size)) // each value takes at least one byte
        return false;

    if (valueType.kind == RecordField::List && valueType.record) {
        CppTypeInfo rowType;
        rowType.type = valueType.record->type;
        rowType.kind = RecordField::Nested;
        rowType.record = valueType.record;
        const auto rowSize = rowType.type.sizeOf();
        if (!tryConsumeMemoryBudget(size * rowSize))
            return false;
        auto *rows = static_cast<char *>(valueType.record->listAccess.resize(target, size));
        bool isConverted = true;
        for (quint32 i = 0; i < size && errorText.isEmpty(); ++i)
            isConverted &= readValueInto(rowType, rows + i * rowSize);
        return isConverted;
    }
    if (!valuesByName.isEmpty()) { // a list has no place for them, so the array becomes a map
        for (quint32 i = 0; i < size && errorText.isEmpty(); ++i) {
            QVariant value;
            readValueInto(typeInfoForAnyValue(), &value);
            if (value.isValid() && tryConsumeMemoryBudget(memoryOfMapEntry))
                valuesByName.insert(QString::number(i), value);
        }
        return storeValue(valueType, target, valuesByName);
    }
    QVariantList list;
    for (quint32 i = 0; i < size && tryConsumeMemoryBudget(sizeof(QVariant)); ++i)
        readValueInto(typeInfoForAnyValue(), &list.emplaceBack());
    return storeValue(valueType, target, list);
}

bool Reader::readVector(int marker, quint32 size, const CppTypeInfo &valueType, void *target)
{
    readByte(); // whether the length is fixed
    if (marker == ObjectVector)
        readText(); // the class of the elements
    int minElementSize = 4;
    if (marker == ObjectVector)
        minElementSize = 1;
    else if (marker == DoubleVector)
        minElementSize = 8;
    if (!hasEnoughBytesOrSetError(quint64(size) * minElementSize))
        return false;
    QVariantList list;
    for (quint32 i = 0; i < size && tryConsumeMemoryBudget(sizeof(QVariant)); ++i) {
        if (marker == ObjectVector) {
            readValueInto(typeInfoForAnyValue(), &list.emplaceBack());
        } else if (marker == DoubleVector) {
            list.append(readDouble());
        } else {
            const auto value = qFromBigEndian<quint32>(cursor);
            list.append(marker == IntVector ? QVariant(int(value)) : QVariant(value));
            cursor += 4;
        }
    }
    return storeValue(valueType, target, list);
}

Reader::ClassTraits *Reader::readTraits(quint32 header)
{
    const bool isReference = !(header & NewClass);
    if (isReference) {
        const auto index = header >> 1;
        if (index < currentReferenceTableSizes.classes)
            return &classes[index];
        stopWithError("refers to a class that is not there");
        return nullptr;
    }
    ClassTraits traits;
    traits.hasCustomFormat = header & CustomFormat;
    traits.mayHaveExtraFields = header & ExtraFields;
    traits.name = readText();
    const auto fieldCount = traits.hasCustomFormat ? 0 : header >> objectHeaderFlagCount;
    if (!hasEnoughBytesOrSetError(fieldCount)) // each name takes at least one byte
        return nullptr;
    for (quint32 i = 0; i < fieldCount && errorText.isEmpty(); ++i)
        traits.fields.push_back(readText());
    const bool isFirstReading = currentReferenceTableSizes.classes == classes.size(); // false in readObjectAgain()
    if (isFirstReading) {
        if (!traits.name.isEmpty())
            traits.recordType = RecordType::findByName(traits.name.toLatin1());
        classes.push_back(std::move(traits));
    }
    return &classes[currentReferenceTableSizes.classes++];
}

bool Reader::readObject(quint32 header, const CppTypeInfo &valueType, void *target)
{
    auto *traits = readTraits(header);
    if (!traits || !errorText.isEmpty())
        return false;
    if (traits->hasCustomFormat) {
        if (isCollectionWrapper(traits->name))
            return readValueInto(valueType, target);
        return stopWithError("a class with a format of its own");
    }
    if (valueType.kind == RecordField::Nested || valueType.kind == RecordField::OptionalRecord) {
        void *record = valueType.optionalAccess ? valueType.optionalAccess->emplace(target) : target;
        readFields(*traits, *valueType.record, record);
        return true;
    }
    if (!traits->recordType)
        return storeValue(valueType, target, readMap(*traits));
    if (!tryConsumeMemoryBudget(traits->recordType->type.sizeOf()))
        return false;
    QVariant record(traits->recordType->type);
    readFields(*traits, *traits->recordType, record.data());
    return storeValue(valueType, target, record);
}

// Inserts the entries in the order of their names, which is fastest for a QVariantMap. The rows of a list usually have
// the same names, so the order is only determined for the first row. Rows with other names are also read correctly, but
// take longer.
QVariantMap Reader::readMap(ClassTraits &traits)
{
    std::vector<std::pair<QString, QVariant>> entries;
    entries.reserve(std::max(traits.fields.size(), traits.fieldIndexesSortedByName.size()));
    for (const auto &name : traits.fields)
        if (tryConsumeMemoryBudget(memoryOfMapEntry))
            readValueInto(typeInfoForAnyValue(), &entries.emplace_back(name, QVariant()).second);
    if (traits.mayHaveExtraFields)
        for (auto name = readText(); !name.isEmpty() && tryConsumeMemoryBudget(memoryOfMapEntry); name = readText())
            readValueInto(typeInfoForAnyValue(), &entries.emplace_back(name, QVariant()).second);
    auto &sorted = traits.fieldIndexesSortedByName;
    const bool isOrderKnown = sorted.size() == entries.size();
    if (!isOrderKnown) {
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

const Reader::RecordMapping &Reader::findOrCreateRecordMapping(ClassTraits &traits, const RecordType &type)
{
    for (const auto &mapping : traits.recordMappings)
        if (mapping->type == &type)
            return *mapping;
    auto mapping = std::make_unique<RecordMapping>();
    mapping->type = &type;
    for (const auto &name : traits.fields) {
        const auto *field = type.field(name.toLatin1());
        mapping->fields.push_back({field, field ? CppTypeInfo(field->type) : typeInfoForAnyValue()});
    }
    traits.recordMappings.push_back(std::move(mapping));
    return *traits.recordMappings.back();
}

void Reader::readFields(ClassTraits &traits, const RecordType &type, void *record)
{
    for (const auto &mapping : findOrCreateRecordMapping(traits, type).fields)
        readField(mapping, record);
    if (traits.mayHaveExtraFields)
        for (auto name = readText(); !name.isEmpty() && errorText.isEmpty(); name = readText()) {
            const auto *field = type.field(name.toLatin1());
            readField({field, field ? CppTypeInfo(field->type) : typeInfoForAnyValue()}, record);
        }
}

void Reader::readField(const FieldMapping &mapping, void *record)
{
    if (!mapping.field) {
        read(); // skips the value
        return;
    }
    const auto readAndWrite = [&](auto value) {
        readValueInto(mapping.recordFieldType, &value);
        mapping.field->writeRawValue(record, &value);
    };
    const int marker = cursor < end ? int(*cursor) : Undefined;
    // Most fields are texts and numbers, so these are read without the detour through readValueInto().
    switch (mapping.recordFieldType.kind) {
    case RecordField::Text:
        if (marker == String) {
            ++cursor;
            return mapping.field->writeTextDistinguishingNull(record, readText());
        }
        return readAndWrite(QString());
    case RecordField::NullableNumber:
        if (marker == Double) {
            ++cursor;
            const Num number = readDouble();
            return mapping.field->writeRawValue(record, &number);
        }
        return readAndWrite(Num());
    case RecordField::Amount:
        return readAndWrite(Money());
    case RecordField::DecimalNumber:
        return readAndWrite(DecimalQuantity());
    case RecordField::Double:
        return readAndWrite(0.0);
    case RecordField::Integer:
        return readAndWrite(0);
    case RecordField::Flag:
        return readAndWrite(false);
    case RecordField::DateTime:
        return readAndWrite(QDateTime());
    default:
        break;
    }
    if (!tryConsumeMemoryBudget(mapping.recordFieldType.type.sizeOf()))
        return;
    void *value = mapping.recordFieldType.type.create();
    if (mapping.recordFieldType.isVariant)
        mapping.field->readRawValue(record, value); // the data is converted to the type of the field's current value
    // Some servers send an empty text instead of a missing list.
    constexpr int headerOfEmptyText = 1;
    const bool isNonEmptyText = marker == String && cursor + 1 < end && cursor[1] != headerOfEmptyText;
    const bool isConverted = readValueInto(mapping.recordFieldType, value);
    if (!isConverted && isNonEmptyText && mapping.recordFieldType.kind == RecordField::List)
        stopWithError("a text in place of a list");
    mapping.field->writeRawValue(record, value);
    mapping.recordFieldType.type.destroy(value);
}

DecodingResult decode(QByteArrayView bytes)
{
    Reader reader(bytes);
    auto value = reader.read();
    return {reader.error().isEmpty() ? value : QVariant(), reader.error()};
}

} // namespace amf
