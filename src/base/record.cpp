#include "base/record.h"

#include "base/rows.h"

#include <QMetaProperty>
#include <QRecursiveMutex>
#include <QSequentialIterable>

#include "moc_record.cpp"

namespace {

struct RecordTypeRegistry
{
    QRecursiveMutex mutex;
    QHash<int, const RecordType *> byType; // by the type ids of the record, of its QList and of its std::optional
    QHash<QByteArray, const RecordType *> byName;
    QHash<const QMetaObject *, const RecordType *> byMeta;
};

// Never destroyed, since static records may still be read while the program exits.
RecordTypeRegistry &recordTypeRegistry()
{
    static auto *registry = new RecordTypeRegistry;
    return *registry;
}

// An object whose type is only known at runtime.
struct ScopedMetaTypeValue
{
    explicit ScopedMetaTypeValue(QMetaType type)
        : type(type)
        , data(type.create())
    {}
    ~ScopedMetaTypeValue() { type.destroy(data); }
    Q_DISABLE_COPY_MOVE(ScopedMetaTypeValue)
    QMetaType type;
    void *data;
};

// Makes a lookup possible without copying the name.
QByteArray toLookupKey(QByteArrayView name) { return QByteArray::fromRawData(name.data(), name.size()); }

} // namespace

RecordField::Kind RecordField::kindOf(const QMetaType &type)
{
    static const QHash<int, RecordField::Kind> kindsOfPlainTypes{
        {QMetaType::QString, RecordField::Text},     {qMetaTypeId<Num>(), RecordField::NullableNumber},
        {qMetaTypeId<Money>(), RecordField::Amount}, {qMetaTypeId<DecimalQuantity>(), RecordField::DecimalNumber},
        {QMetaType::Double, RecordField::Double},    {QMetaType::Int, RecordField::Integer},
        {QMetaType::Bool, RecordField::Flag},        {QMetaType::QDateTime, RecordField::DateTime},
        {QMetaType::QByteArray, RecordField::Bytes}, {QMetaType::QVariantList, RecordField::Any}};
    if (const auto known = kindsOfPlainTypes.constFind(type.id()); known != kindsOfPlainTypes.constEnd())
        return *known;
    if (QByteArrayView(type.name()).startsWith("std::optional<"))
        return RecordField::OptionalRecord;
    if (type.flags() & QMetaType::IsGadget)
        return RecordField::Nested;
    return QByteArrayView(type.name()).startsWith("QList<") ? RecordField::List : RecordField::Any;
}

void RecordType::registerType(const QMetaObject &meta, QMetaType type, QMetaType listType, RecordListAccess list,
                              OptionalRecordAccess part)
{
    registerValueConverters();
    auto &registeredTypes = recordTypeRegistry();
    const QMutexLocker locker(&registeredTypes.mutex);
    if (registeredTypes.byMeta.contains(&meta))
        return;

    auto *entry = new RecordType;
    entry->name = meta.className();
    entry->type = type;
    entry->recordListMetaType = listType;
    entry->listAccess = list;
    entry->optionalRecordAccess = part;
    entry->metaObject = &meta;
    const auto package = entry->qtClassInfoValue("package");
    entry->wireName = package.isEmpty() ? entry->name : package + '.' + entry->name;
    for (int i = 0; i < meta.propertyCount(); ++i) {
        const auto property = meta.property(i);
        // An inherited field can only be accessed by the functions of the struct that declares it.
        const auto *declaringStruct = &meta;
        while (declaringStruct->propertyOffset() > i)
            declaringStruct = declaringStruct->superClass();
        RecordField field;
        field.name = property.name();
        field.type = property.metaType();
        field.kind = RecordField::kindOf(field.type);
        field.metacall = declaringStruct->d.static_metacall;
        field.index = i - declaringStruct->propertyOffset();
        entry->fieldIndexByName.insert(field.name, entry->fields.size());
        entry->fields.append(field);
    }
    registeredTypes.byMeta.insert(&meta, entry);
    for (const auto &typeOrContainer : {type, listType, part.type})
        registeredTypes.byType.insert(typeOrContainer.id(), entry);
    registeredTypes.byName.insert(entry->name, entry);
    registeredTypes.byName.insert(entry->wireName, entry);
}

const RecordType &RecordType::of(const QMetaObject &meta)
{
    const QMutexLocker locker(&recordTypeRegistry().mutex);
    const auto *found = recordTypeRegistry().byMeta.value(&meta);
    if (!found)
        qFatal("%s is missing in RECORDS", meta.className());
    return *found;
}

const RecordType *RecordType::of(const QMetaType &type)
{
    const QMutexLocker locker(&recordTypeRegistry().mutex);
    return recordTypeRegistry().byType.value(type.id());
}

const RecordType *RecordType::findByName(QByteArrayView name)
{
    const QMutexLocker locker(&recordTypeRegistry().mutex);
    return recordTypeRegistry().byName.value(toLookupKey(name));
}

const RecordField *RecordType::field(QByteArrayView name) const
{
    const auto found = fieldIndexByName.constFind(toLookupKey(name));
    return found == fieldIndexByName.constEnd() ? nullptr : &fields[*found];
}

QByteArray RecordType::qtClassInfoValue(const char *key) const
{
    const int index = metaObject->indexOfClassInfo(key);
    return index < 0 ? QByteArray() : QByteArray(metaObject->classInfo(index).value());
}

QList<RecordField> RecordType::fieldsInQtClassInfo(const char *key) const
{
    QList<RecordField> listed;
    for (const auto &name : qtClassInfoValue(key).split(','))
        listed << *field(name);
    return listed;
}

const RecordType *RecordField::nestedRecordType() const { return RecordType::of(type); }

void RecordField::writeTextDistinguishingNull(void *row, const QString &text) const
{
    // The setter that moc generates ignores a value that equals the current one, and a null QString equals an empty
    // one. Writing another text first forces the change.
    static const QString differentText = QStringLiteral(" ");
    if (text.isEmpty())
        accessProperty(row, &differentText, QMetaObject::WriteProperty);
    accessProperty(row, &text, QMetaObject::WriteProperty);
}

QVariant RecordField::value(const void *row) const
{
    const bool isVariant = kind == Any && type == QMetaType::fromType<QVariant>(); // needn't be wrapped in another one
    if (isVariant) {
        QVariant result;
        readRawValue(row, &result);
        return result;
    }
    if (kind != OptionalRecord) {
        QVariant result(type);
        readRawValue(row, result.data());
        return result;
    }
    const ScopedMetaTypeValue part(type);
    readRawValue(row, part.data);
    const auto *partType = nestedRecordType();
    const auto *partRecord = partType->optionalRecordAccess.get(part.data);
    return partRecord ? QVariant(partType->type, partRecord) : QVariant();
}

bool RecordField::setValue(void *row, const QVariant &value) const
{
    if (value.metaType() == type) {
        writeRawValue(row, value.constData());
        return true;
    }
    const ScopedMetaTypeValue target(type);
    if (!convertAndAssign(type, target.data, value))
        return false;
    writeRawValue(row, target.data);
    return true;
}

// Returns an invalid QVariant if the value isn't a list, or if one of its items can't be converted.
static QVariant convertToList(const QMetaType &listType, const QVariant &value)
{
    if (!value.canConvert<QVariantList>())
        return {};
    const auto *recordType = RecordType::of(listType);
    QVariant list(listType);
    auto convertedItems = list.view<QSequentialIterable>();
    for (const auto &item : value.value<QVariantList>()) {
        const auto convertedItem = recordType ? toRecord(*recordType, item) : item;
        const bool hasFailed = recordType && item.isValid() && !convertedItem.isValid();
        if (hasFailed)
            return {};
        convertedItems.addValue(convertedItem);
    }
    return list;
}

bool convertAndAssign(const QMetaType &type, void *target, const QVariant &value)
{
    const auto assign = [](const QMetaType &type, void *target, const void *value) {
        type.destruct(target);
        type.construct(target, value);
        return true; // the result of convertAndAssign()
    };
    if (type == QMetaType::fromType<QVariant>())
        return assign(type, target, &value);
    if (!value.isValid() || value.isNull())
        return true; // the target keeps its default value
    if (value.metaType() == type)
        return assign(type, target, value.constData());

    const auto kind = RecordField::kindOf(type);
    const bool isList = kind == RecordField::List || type == QMetaType::fromType<QVariantList>();
    const bool isValueText = value.typeId() == QMetaType::QString || value.typeId() == QMetaType::QByteArray;
    if (isList && isValueText)
        return false; // Qt would convert the text to a list of its characters
    if (kind == RecordField::List) {
        const auto list = convertToList(type, value);
        return list.isValid() && assign(type, target, list.constData());
    }
    if (type == QMetaType::fromType<QVariantMap>() && RecordType::of(value.metaType())) {
        const auto map = toMap(value);
        return assign(type, target, &map);
    }
    const auto *recordType = RecordType::of(type);
    if (!recordType)
        return QMetaType::convert(value.metaType(), value.constData(), type, target);
    const auto record = toRecord(*recordType, value);
    if (!record.isValid())
        return false;
    const bool isOptional = kind == RecordField::OptionalRecord;
    auto *targetRecord = isOptional ? recordType->optionalRecordAccess.emplace(target) : target;
    return assign(recordType->type, targetRecord, record.constData());
}

bool areRecordsEqual(const RecordType &type, const void *a, const void *b)
{
    return std::all_of(type.fields.begin(), type.fields.end(), [&](const RecordField &field) {
        const ScopedMetaTypeValue left(field.type), right(field.type);
        field.readRawValue(a, left.data);
        field.readRawValue(b, right.data);
        if (field.kind != RecordField::Text)
            return field.type.equals(left.data, right.data);
        // For QString, a null text equals an empty one. But the server distinguishes them.
        const auto &leftText = *static_cast<QString *>(left.data), &rightText = *static_cast<QString *>(right.data);
        return leftText.isNull() == rightText.isNull() && leftText == rightText;
    });
}

void copyMatchingFields(const RecordType &fromType, const void *from, const RecordType &toType, void *to)
{
    for (const auto &source : fromType.fields)
        if (const auto *target = toType.field(source.name))
            target->setValue(to, source.value(from));
}

void clearToNull(const RecordType &type, void *row)
{
    for (const auto &field : type.fields) {
        // An invalid QVariant would make these numbers unset instead of 0.
        const bool canBeUnset = field.kind == RecordField::NullableNumber || field.kind == RecordField::Amount ||
                                field.kind == RecordField::DecimalNumber;
        field.setValue(row, canBeUnset ? QVariant(0) : QVariant());
    }
}

// Returns a null text for a value that toJson() omits.
static QString fieldValueToJson(const RecordField &field, const QVariant &value)
{
    switch (field.kind) {
    case RecordField::Bytes:
        return {};
    case RecordField::Text: {
        auto text = value.toString();
        if (text.isNull())
            return {};
        text.remove(u'\\'); // the server would treat it as an escape character
        text.replace(u'"', QLatin1String("\\\""))
            .replace(u'\n', QLatin1String("\\n"))
            .replace(u'\r', QLatin1String("\\r"));
        return u'"' + text + u'"';
    }
    case RecordField::DateTime: {
        constexpr int chineseTimeOffset = 8 * 3600; // seconds from UTC
        const auto time = value.toDateTime();
        return time.isValid()
                   ? time.toOffsetFromUtc(chineseTimeOffset).toString(QStringLiteral("\"yyyy-MM-dd HH:mm:ss\""))
                   : QString();
    }
    case RecordField::Nested:
    case RecordField::OptionalRecord:
        if (!value.isValid() || !field.nestedRecordType())
            return {};
        return toJson(*field.nestedRecordType(), value.constData());
    case RecordField::NullableNumber:
    case RecordField::Amount:
    case RecordField::DecimalNumber:
    case RecordField::Double:
    case RecordField::Integer: {
        const auto number = Num(value.toDouble());
        const auto unsetNumber = QStringLiteral("\"NaN\""); // as the server expects it
        return number.hasValue() ? number.toString() : unsetNumber;
    }
    default:
        if (!value.isValid() || value.isNull())
            return {};
        return u'"' + value.toString() + u'"';
    }
}

QString toJson(const RecordType &type, const void *row)
{
    auto fields = type.fields;
    std::sort(fields.begin(), fields.end(), [](const RecordField &a, const RecordField &b) {
        return qstricmp(a.name.constData(), b.name.constData()) < 0;
    });
    QStringList parts;
    for (const auto &field : fields) {
        const auto text = fieldValueToJson(field, field.value(row));
        if (!text.isNull())
            parts.append(QString::fromLatin1(field.name) + u':' + text);
    }
    return u'{' + parts.join(u',') + u'}';
}

// Returns nullptr if the value isn't a record itself, but for example a list of records.
static const RecordType *typeOfRecord(const QVariant &row)
{
    const auto *type = RecordType::of(row.metaType());
    return type && type->type == row.metaType() ? type : nullptr;
}

static const RecordField *findRecordField(const QVariant &row, QByteArrayView name)
{
    const auto *type = typeOfRecord(row);
    return type ? type->field(name) : nullptr;
}

QVariant value(const QVariant &row, QByteArrayView name)
{
    if (const auto dot = name.indexOf('.'); dot > 0) // such as "masterBase.rmno"
        return value(value(row, name.first(dot)), name.sliced(dot + 1));
    if (row.metaType() == QMetaType::fromType<QVariantMap>())
        return static_cast<const QVariantMap *>(row.constData())->value(QString::fromUtf8(name));
    const auto *field = findRecordField(row, name);
    return field ? field->value(row.constData()) : QVariant();
}

bool setValue(QVariant &row, QByteArrayView name, const QVariant &newValue)
{
    if (const auto dot = name.indexOf('.'); dot > 0) { // such as "masterBase.rmno"
        const auto partName = name.first(dot);
        auto part = value(row, partName);
        const bool isPartMissing = !part.isValid();
        if (isPartMissing) {
            const auto *partField = findRecordField(row, partName);
            if (!partField || partField->kind != RecordField::OptionalRecord)
                return false;
            part = QVariant(partField->nestedRecordType()->type);
        }
        if (!setValue(part, name.sliced(dot + 1), newValue))
            return false;
        if (isPartMissing && valueToText(newValue).isEmpty())
            return true; // an empty value doesn't need the missing record
        return setValue(row, partName, part);
    }
    if (row.metaType() == QMetaType::fromType<QVariantMap>()) {
        static_cast<QVariantMap *>(row.data())->insert(QString::fromUtf8(name), newValue);
        return true;
    }
    const auto *field = findRecordField(row, name);
    return field && field->setValue(row.data(), newValue);
}

QVariantMap toMap(const QVariant &record)
{
    if (record.metaType() == QMetaType::fromType<QVariantMap>())
        return record.toMap();
    QVariantMap map;
    if (const auto *type = typeOfRecord(record))
        for (const auto &field : type->fields)
            map.insert(QString::fromLatin1(field.name), field.value(record.constData()));
    return map;
}

QVariant toRecord(const RecordType &type, const QVariant &row)
{
    if (row.metaType() == type.type)
        return row;
    QVariant record(type.type);
    if (row.metaType() == QMetaType::fromType<QVariantMap>()) {
        const auto &map = *static_cast<const QVariantMap *>(row.constData());
        for (auto entry = map.begin(); entry != map.end(); ++entry)
            if (const auto *field = type.field(entry.key().toLatin1()))
                field->setValue(record.data(), *entry);
    } else if (const auto *otherType = typeOfRecord(row)) {
        copyMatchingFields(*otherType, row.constData(), type, record.data());
    } else {
        return {};
    }
    return record;
}
