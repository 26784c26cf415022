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
    QHash<int, const RecordType *> byType;
    QHash<QByteArray, const RecordType *> byName;
    QHash<const QMetaObject *, const RecordType *> byMeta;
    QHash<int, const RecordType *> byOptionalType;
};

// Never destroyed, since static records may still be read while the program exits.
RecordTypeRegistry &recordTypeRegistry()
{
    static auto *registry = new RecordTypeRegistry;
    return *registry;
}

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
    entry->list = list;
    entry->optionalRecordAccess = part;
    entry->metaObject = &meta;
    const auto package = entry->qtClassInfoValue("package");
    entry->wireName = package.isEmpty() ? entry->name : package + '.' + entry->name;
    for (int i = 0; i < meta.propertyCount(); ++i) {
        const auto property = meta.property(i);
        const auto *owner = &meta;
        while (owner->propertyOffset() > i)
            owner = owner->superClass();
        RecordField field;
        field.name = property.name();
        field.type = property.metaType();
        field.kind = RecordField::kindOf(field.type);
        field.metacall = owner->d.static_metacall;
        field.index = i - owner->propertyOffset();
        entry->fieldIndexByName.insert(field.name, entry->fields.size());
        entry->fields.append(field);
    }
    registeredTypes.byMeta.insert(&meta, entry);
    registeredTypes.byOptionalType.insert(part.type.id(), entry);
    registeredTypes.byType.insert(type.id(), entry);
    registeredTypes.byType.insert(listType.id(), entry);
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
    const auto *found = recordTypeRegistry().byType.value(type.id());
    return found ? found : recordTypeRegistry().byOptionalType.value(type.id());
}

const RecordType *RecordType::findByName(QByteArrayView name)
{
    const QMutexLocker locker(&recordTypeRegistry().mutex);
    return recordTypeRegistry().byName.value(QByteArray::fromRawData(name.data(), name.size()));
}

const RecordField *RecordType::field(QByteArrayView name) const
{
    const auto found = fieldIndexByName.constFind(QByteArray::fromRawData(name.data(), name.size()));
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
    if (kind == Any && type == QMetaType::fromType<QVariant>()) {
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

bool convertAndAssign(const QMetaType &type, void *target, const QVariant &value)
{
    const auto assign = [](const QMetaType &type, void *target, const void *value) {
        type.destruct(target);
        type.construct(target, value);
        return true;
    };
    if (type == QMetaType::fromType<QVariant>())
        return assign(type, target, &value);
    if (!value.isValid() || value.isNull())
        return true;
    if (value.metaType() == type)
        return assign(type, target, value.constData());
    const auto *record = RecordType::of(type);
    const bool isList = RecordField::kindOf(type) == RecordField::List;
    // Rejects texts, because Qt would convert them to a list of their characters.
    if ((isList || type == QMetaType::fromType<QVariantList>()) &&
        (value.typeId() == QMetaType::QString || value.typeId() == QMetaType::QByteArray))
        return false;
    if (isList) {
        if (!value.canConvert<QVariantList>())
            return false;
        QVariant list(type);
        auto view = list.view<QSequentialIterable>();
        for (const auto &item : value.value<QVariantList>()) {
            const auto row = record ? toRecord(*record, item) : item;
            if (record && item.isValid() && !row.isValid())
                return false;
            view.addValue(row);
        }
        return assign(type, target, list.constData());
    }
    if (type == QMetaType::fromType<QVariantMap>() && RecordType::of(value.metaType())) {
        const auto map = toMap(value);
        return assign(type, target, &map);
    }
    if (!record)
        return QMetaType::convert(value.metaType(), value.constData(), type, target);
    const auto converted = toRecord(*record, value);
    const bool isPart = RecordField::kindOf(type) == RecordField::OptionalRecord;
    return converted.isValid() &&
           assign(record->type, isPart ? record->optionalRecordAccess.emplace(target) : target, converted.constData());
}

bool areRecordsEqual(const RecordType &type, const void *a, const void *b)
{
    return std::all_of(type.fields.begin(), type.fields.end(), [&](const RecordField &field) {
        const ScopedMetaTypeValue left(field.type), right(field.type);
        field.readRawValue(a, left.data);
        field.readRawValue(b, right.data);
        if (field.kind == RecordField::Text)
            return static_cast<QString *>(left.data)->isNull() == static_cast<QString *>(right.data)->isNull() &&
                   *static_cast<QString *>(left.data) == *static_cast<QString *>(right.data);
        return field.type.equals(left.data, right.data);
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
        const bool isNumeric = field.kind == RecordField::NullableNumber || field.kind == RecordField::Amount ||
                               field.kind == RecordField::DecimalNumber;
        field.setValue(row, isNumeric ? QVariant(0) : QVariant());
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
        const auto value = field.value(row);
        QString text;
        switch (field.kind) {
        case RecordField::Bytes:
            continue;
        case RecordField::Text: {
            text = value.toString();
            if (text.isNull())
                continue;
            text.remove(u'\\');
            text.replace(u'"', QLatin1String("\\\"")).replace(u'\n', QLatin1String("\\n"));
            text = u'"' + text.replace(u'\r', QLatin1String("\\r")) + u'"';
            break;
        }
        case RecordField::DateTime:
            if (!value.toDateTime().isValid())
                continue;
            text = value.toDateTime().toOffsetFromUtc(8 * 3600).toString(QStringLiteral("\"yyyy-MM-dd HH:mm:ss\""));
            break;
        case RecordField::Nested:
        case RecordField::OptionalRecord:
            if (!value.isValid() || !field.nestedRecordType())
                continue;
            text = toJson(*field.nestedRecordType(), value.constData());
            break;
        case RecordField::NullableNumber:
        case RecordField::Amount:
        case RecordField::DecimalNumber:
        case RecordField::Double:
        case RecordField::Integer:
            text = Num(value.toDouble()).toString();
            if (text.isEmpty())
                text = QStringLiteral("\"NaN\"");
            break;
        default:
            if (!value.isValid() || value.isNull())
                continue;
            text = u'"' + value.toString() + u'"';
        }
        parts.append(QString::fromLatin1(field.name) + u':' + text);
    }
    return u'{' + parts.join(u',') + u'}';
}

static const RecordField *findRecordField(const QVariant &row, QByteArrayView name)
{
    const auto *type = RecordType::of(row.metaType());
    return type && type->type == row.metaType() ? type->field(name) : nullptr;
}

QVariant value(const QVariant &row, QByteArrayView name)
{
    if (const auto dot = name.indexOf('.'); dot > 0)
        return value(value(row, name.first(dot)), name.sliced(dot + 1));
    if (row.metaType() == QMetaType::fromType<QVariantMap>())
        return static_cast<const QVariantMap *>(row.constData())->value(QString::fromUtf8(name));
    const auto *field = findRecordField(row, name);
    return field ? field->value(row.constData()) : QVariant();
}

bool setValue(QVariant &row, QByteArrayView name, const QVariant &newValue)
{
    if (const auto dot = name.indexOf('.'); dot > 0) {
        auto part = value(row, name.first(dot));
        const auto *missing = part.isValid() ? nullptr : findRecordField(row, name.first(dot));
        if (missing && missing->kind == RecordField::OptionalRecord)
            part = QVariant(missing->nestedRecordType()->type);
        if (!part.isValid() || !setValue(part, name.sliced(dot + 1), newValue))
            return false;
        if (missing && valueToText(newValue).isEmpty())
            return true; // an empty value doesn't need the missing record
        return setValue(row, name.first(dot), part);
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
    const auto *type = RecordType::of(record.metaType());
    if (!type || type->type != record.metaType())
        return map;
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
    } else if (const auto *from = RecordType::of(row.metaType()); from && from->type == row.metaType()) {
        copyMatchingFields(*from, row.constData(), type, record.data());
    } else {
        return {};
    }
    return record;
}
