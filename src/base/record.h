#pragma once

#include "base/value.h"

#include <QDateTime>
#include <QVariant>

// A record is a plain struct. One line declares and initialises a field and makes it a property:
//
//     struct User : OperationInfo {
//         Q_GADGET
//         Q_CLASSINFO("package", "com.ostrel.entity")
//         FIELD(QString, code)
//         FIELD(int, cashier, 0)
//         FIELD(QList<UserRole>, roles)
//         PART(Hotel, hotel)                  // a nested record that may be missing
//     };
//
// Its source file includes the moc output ("moc_user.cpp") and contains RECORDS(User). All generic code (codecs,
// comparison, copying, tables, grids) uses RecordType.
#define FIELD(type, name, ...)                                                                                         \
    Q_PROPERTY(type name MEMBER name)                                                                                  \
public:                                                                                                                \
    type name{__VA_ARGS__};

#include "base/fields.h" // FIELDS declares several fields of the same type

#define PART(type, name)                                                                                               \
    Q_PROPERTY(std::optional<type> name MEMBER name)                                                                   \
public:                                                                                                                \
    std::optional<type> name;

#define RECORDS(...) static const bool recordsKnown = RecordType::registerTypes<__VA_ARGS__>();

struct Record
{
    Q_GADGET
};

class RecordType;

// A field of a record type. `row` points to a record, and `value` to an object of the field's type. This is faster than
// QVariant.
struct RecordField
{
    enum Kind : quint8 {
        Text,           // QString
        NullableNumber, // Num
        Amount,         // Money
        DecimalNumber,  // DecimalQuantity
        Double,         // double
        Integer,        // int
        Flag,           // bool
        DateTime,       // QDateTime
        Bytes,          // QByteArray
        Nested,         // a record by value
        OptionalRecord, // std::optional of a record
        List,           // QList of records or values
        Any             // QVariant, QVariantList, QVariantMap and all other types
    };

    QByteArray name;
    QMetaType type;
    Kind kind = Any;
    // The record type of a Nested, OptionalRecord or List field; nullptr for a list of plain values.
    const RecordType *nestedRecordType() const;

    static Kind kindOf(const QMetaType &type);

    void readRawValue(const void *row, void *value) const { accessProperty(row, value, QMetaObject::ReadProperty); }
    void writeRawValue(void *row, const void *value) const
    {
        if (kind == Text)
            writeTextDistinguishingNull(row, *static_cast<const QString *>(value));
        else
            accessProperty(row, value, QMetaObject::WriteProperty);
    }
    void writeTextDistinguishingNull(void *row, const QString &text) const;
    // Returns the value of the field. For an OptionalRecord, returns the record, or an invalid QVariant if it is unset.
    QVariant value(const void *row) const;
    // Converts the value if necessary. Returns whether that succeeded.
    bool setValue(void *row, const QVariant &value) const;

private:
    friend class RecordType;
    void (*metacall)(QObject *, QMetaObject::Call, int, void **) = nullptr;
    int index = 0; // among the properties of the struct that declares the field

    // Calls the function that moc has generated for reading and writing the properties. It takes any gadget as QObject.
    void accessProperty(const void *row, const void *value, QMetaObject::Call access) const
    {
        void *arguments[] = {const_cast<void *>(value)};
        metacall(reinterpret_cast<QObject *>(const_cast<void *>(row)), access, index, arguments);
    }
};

// Describes a record type: the class name under which it is sent to the server, and its fields, inherited ones first.
class RecordType
{
public:
    QByteArray name;     // "User"
    QByteArray wireName; // "com.ostrel.entity.User"
    QMetaType type;
    QMetaType recordListMetaType; // QList of the record
    const QMetaObject *metaObject = nullptr;
    QList<RecordField> fields;
    // Functions for a QList of this record type, for code that only knows the type at runtime.
    struct RecordListAccess
    {
        struct RowSpan
        {
            const void *first;
            qsizetype count;
        };
        RowSpan (*getRows)(const void *list) = nullptr;
        void *(*resize)(void *list, qsizetype size) = nullptr; // returns the address of the first row
    } listAccess;
    // The same for a PART, the std::optional that may contain a record of this type.
    struct OptionalRecordAccess
    {
        QMetaType type;
        const void *(*get)(const void *part) = nullptr; // returns nullptr if the part is missing
        void *(*emplace)(void *part) = nullptr;
    } optionalRecordAccess;

    const RecordField *field(QByteArrayView name) const;
    // Returns the value of a Q_CLASSINFO entry, which may be inherited, or an empty text if there is none.
    QByteArray qtClassInfoValue(const char *key) const;
    // Returns the fields that are listed in an entry such as Q_CLASSINFO("room", "rmtype,rmno").
    QList<RecordField> fieldsInQtClassInfo(const char *key) const;
    // Returns the fields that aren't inherited.
    QList<RecordField> ownFields() const { return fields.sliced(metaObject->propertyOffset()); }

    // T must be listed in RECORDS. Its meta types are only instantiated there, not in every file that uses it.
    template <class T>
    static const RecordType &of()
    {
        static const RecordType &type = of(T::staticMetaObject);
        return type;
    }
    static const RecordType &of(const QMetaObject &meta);
    // Accepts the type of a record, of a QList of records or of a std::optional record. Returns nullptr for other
    // types.
    static const RecordType *of(const QMetaType &type);
    // Accepts the wire name or the class name. Returns nullptr for an unregistered type.
    static const RecordType *findByName(QByteArrayView name);

    template <class... T>
    static bool registerTypes()
    {
        (registerType(
             T::staticMetaObject, QMetaType::fromType<T>(), QMetaType::fromType<QList<T>>(),
             {.getRows =
                  [](const void *list) {
                      const auto &rows = *static_cast<const QList<T> *>(list);
                      return RecordListAccess::RowSpan{rows.constData(), rows.size()};
                  },
              .resize = [](void *list, qsizetype size) -> void * {
                  auto &rows = *static_cast<QList<T> *>(list);
                  rows.resize(size);
                  return rows.data();
              }},
             {.type = QMetaType::fromType<std::optional<T>>(),
              .get = [](const void *part) -> const void * {
                  const auto &record = *static_cast<const std::optional<T> *>(part);
                  return record ? &*record : nullptr;
              },
              .emplace = [](void *part) -> void * { return &static_cast<std::optional<T> *>(part)->emplace(); }}),
         ...);
        return true;
    }

private:
    static void registerType(const QMetaObject &meta, QMetaType type, QMetaType listType, RecordListAccess list,
                             OptionalRecordAccess part);
    QHash<QByteArray, qsizetype> fieldIndexByName;
};

template <class T>
concept IsRecord = std::is_base_of_v<Record, T>;

// Looks up the meta types of records instead of instantiating Qt's code for them in every file.
template <class T>
struct MetaTypeOf
{
    static QMetaType get()
    {
        if constexpr (IsRecord<T>)
            return RecordType::of<T>().type;
        else
            return QMetaType::fromType<T>();
    }
};
template <IsRecord T>
struct MetaTypeOf<QList<T>>
{
    static QMetaType get() { return RecordType::of<T>().recordListMetaType; }
};
template <IsRecord T>
struct MetaTypeOf<std::optional<T>>
{
    static QMetaType get() { return RecordType::of<T>().optionalRecordAccess.type; }
};

// Allows QList to move records by copying their memory. This reduces the generated code.
template <IsRecord T>
inline constexpr bool qIsRelocatable<T> = true;

bool areRecordsEqual(const RecordType &type, const void *a, const void *b);

template <IsRecord T>
bool operator==(const T &a, const T &b)
{
    return areRecordsEqual(RecordType::of<T>(), &a, &b);
}

// Copies all fields that exist in both record types. Other fields of `to` keep their value.
void copyMatchingFields(const RecordType &fromType, const void *from, const RecordType &toType, void *to);

template <IsRecord From, IsRecord To>
void copyMatchingFields(const From &from, To &to)
{
    copyMatchingFields(RecordType::of<From>(), &from, RecordType::of<To>(), &to);
}

// Sets numbers to 0, flags to false and all other fields to null.
void clearToNull(const RecordType &type, void *row);

template <IsRecord T>
void clearToNull(T &row)
{
    clearToNull(RecordType::of<T>(), &row);
}

// Returns the record in the format that the server expects in message headers. It resembles JSON, but the field names
// have no quotes. They are sorted, ignoring case. Dates are in Chinese time, and empty values are omitted. Backslashes
// are removed, because the server would treat them as escape characters.
QString toJson(const RecordType &type, const void *row);

template <IsRecord T>
QString toJson(const T &row)
{
    return toJson(RecordType::of<T>(), &row);
}

// Returns the value of a field of a record or map. The name "masterBase.rmno" means the field `rmno` of the nested
// record `masterBase`. Returns an invalid QVariant if there is no such field.
QVariant value(const QVariant &row, QByteArrayView name);

template <IsRecord T>
QVariant value(const T &row, QByteArrayView name)
{
    return value(QVariant(MetaTypeOf<T>::get(), &row), name);
}

// Converts a value to `type` if necessary, and assigns it to the default-constructed object at `target`. Returns
// whether that succeeded.
bool convertAndAssign(const QMetaType &type, void *target, const QVariant &value);

// Sets a field of a record or map, and returns whether that succeeded. If the field belongs to a nested record that is
// missing, creates that record unless the value is empty.
bool setValue(QVariant &row, QByteArrayView name, const QVariant &value);

// Converts a record to a map, including its parts and lists.
QVariantMap toMap(const QVariant &record);
// Accepts a map or another record with fields of the same names.
QVariant toRecord(const RecordType &type, const QVariant &row);

template <IsRecord T>
T toRecord(const QVariant &row)
{
    const auto &type = RecordType::of<T>();
    if (row.metaType() == type.type)
        return *static_cast<const T *>(row.constData());
    const auto converted = toRecord(type, row);
    return converted.isValid() ? *static_cast<const T *>(converted.constData()) : T();
}
