#pragma once

#include "base/value.h"

#include <QDateTime>
#include <QVariant>

// A record is a plain struct whose fields are declared, initialised and published in one line each:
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
// Its source file includes the moc output ("moc_user.cpp") and names it once: RECORDS(User).
// Everything generic (wire codec, text form, comparison, copying, tables, grids) reads RecordType.
#define FIELD(type, name, ...)                                                                                         \
    Q_PROPERTY(type name MEMBER name)                                                                                  \
public:                                                                                                                \
    type name{__VA_ARGS__};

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

// One field of a record type. Values are passed as untyped memory of the field's own type, so that codecs pay no
// QVariant.
struct RecordField
{
    enum Kind : quint8 {
        Text,    // QString
        Real,    // Num
        Amount,  // Money
        Count,   // Quantity
        Double,  // double
        Integer, // int
        Flag,    // bool
        Date,    // QDateTime
        Bytes,   // QByteArray
        Nested,  // a record by value
        Part,    // std::optional of a record
        List,    // QList of records or values
        Any      // QVariant, QVariantList, QVariantMap and whatever else a QVariant holds
    };

    QByteArray name;
    QMetaType type;
    Kind kind = Any;
    // The type of the record in a Nested, Part or List field; none for a list of plain values.
    const RecordType *recordType() const;

    static Kind kindOf(const QMetaType &type);

    void read(const void *row, void *value) const { call(row, value, QMetaObject::ReadProperty); }
    void write(void *row, const void *value) const
    {
        if (kind == Text)
            writeText(row, *static_cast<const QString *>(value));
        else
            call(row, value, QMetaObject::WriteProperty);
    }
    void writeText(void *row, const QString &text) const;
    // A Part reads as the record itself, or as nothing while it is missing.
    QVariant value(const void *row) const;
    // Converts where it can; answers whether the value was taken.
    bool setValue(void *row, const QVariant &value) const;

private:
    friend class RecordType;
    void (*metacall)(QObject *, QMetaObject::Call, int, void **) = nullptr;
    int index = 0;

    void call(const void *row, const void *value, QMetaObject::Call what) const
    {
        void *arguments[] = {const_cast<void *>(value), nullptr, nullptr, nullptr};
        metacall(reinterpret_cast<QObject *>(const_cast<void *>(row)), what, index, arguments);
    }
};

// What is known of a record type: its name on the wire and its fields, the base's first.
class RecordType
{
public:
    QByteArray name;     // "User"
    QByteArray wireName; // "com.ostrel.entity.User"
    QMetaType type;
    QMetaType listType; // QList of it
    const QMetaObject *metaObject = nullptr;
    QList<RecordField> fields;
    // How a list of it is used without knowing its type.
    struct ListAccess
    {
        struct Rows
        {
            const void *first;
            qsizetype count;
        };
        Rows (*rows)(const void *list) = nullptr;
        void *(*resize)(void *list, qsizetype size) = nullptr; // answers where the first row is
    } list;
    // How the record inside a Part is reached without knowing its type.
    struct PartAccess
    {
        QMetaType type;
        const void *(*get)(const void *part) = nullptr; // none while the part is missing
        void *(*emplace)(void *part) = nullptr;
    } part;

    const RecordField *field(QByteArrayView name) const;
    // The text of a Q_CLASSINFO line, own or inherited; empty when there is none.
    QByteArray classInfo(const char *key) const;
    // Those that such a line names: Q_CLASSINFO("room", "rmtype,rmno")
    QList<RecordField> fieldsInClassInfo(const char *key) const;
    // Without those that it inherits.
    QList<RecordField> ownFields() const { return fields.sliced(metaObject->propertyOffset()); }

    // A type that RECORDS names. What a record needs of Qt is made there, once, and not in each file that uses it.
    template <class T>
    static const RecordType &of()
    {
        static const RecordType &type = of(T::staticMetaObject);
        return type;
    }
    static const RecordType &of(const QMetaObject &meta);
    // For a record, a list of records or a part; none for anything else.
    static const RecordType *of(const QMetaType &type);
    // By the wire name or the plain class name; none for a type that nobody made known.
    static const RecordType *findByName(QByteArrayView name);

    template <class... T>
    static bool registerTypes()
    {
        (registerType(T::staticMetaObject, QMetaType::fromType<T>(), QMetaType::fromType<QList<T>>(),
                      {[](const void *list) {
                           const auto &rows = *static_cast<const QList<T> *>(list);
                           return ListAccess::Rows{rows.constData(), rows.size()};
                       },
                       [](void *list, qsizetype size) -> void * {
                           auto &rows = *static_cast<QList<T> *>(list);
                           rows.resize(size);
                           return rows.data();
                       }},
                      {QMetaType::fromType<std::optional<T>>(),
                       [](const void *part) -> const void * {
                           const auto &p = *static_cast<const std::optional<T> *>(part);
                           return p ? &*p : nullptr;
                       },
                       [](void *part) -> void * { return &static_cast<std::optional<T> *>(part)->emplace(); }}),
         ...);
        return true;
    }

private:
    static void registerType(const QMetaObject &meta, QMetaType type, QMetaType listType, ListAccess list,
                             PartAccess part);
    QHash<QByteArray, qsizetype> byName;
};

template <class T>
concept IsRecord = std::is_base_of_v<Record, T>;

// The type of a value; for records, lists of records and parts without the code that Qt would make in each file.
template <class T>
struct TypeOf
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
struct TypeOf<QList<T>>
{
    static QMetaType get() { return RecordType::of<T>().listType; }
};
template <IsRecord T>
struct TypeOf<std::optional<T>>
{
    static QMetaType get() { return RecordType::of<T>().part.type; }
};

// Lists move records as plain memory, which spares most of the code that each list would need.
template <IsRecord T>
inline constexpr bool qIsRelocatable<T> = true;

bool equalRecords(const RecordType &type, const void *a, const void *b);

template <IsRecord T>
bool operator==(const T &a, const T &b)
{
    return equalRecords(RecordType::of<T>(), &a, &b);
}

// Copies the fields that both records have under one name; those that `from` lacks keep their value.
void copyFields(const RecordType &fromType, const void *from, const RecordType &toType, void *to);

template <IsRecord From, IsRecord To>
void copyFields(const From &from, To &to)
{
    copyFields(RecordType::of<From>(), &from, RecordType::of<To>(), &to);
}

// Numbers become 0, yes/no values false, everything else holds nothing.
void clearToNull(const RecordType &type, void *row);

template <IsRecord T>
void clearToNull(T &row)
{
    clearToNull(RecordType::of<T>(), &row);
}

// The loose JSON that the server reads in message headers: names sorted without case, dates at UTC+8, nothing written
// for missing values. Backslashes are left out of texts, since the server takes them as escapes.
QString toJson(const RecordType &type, const void *row);

template <IsRecord T>
QString toJson(const T &row)
{
    return toJson(RecordType::of<T>(), &row);
}

// The field of a record or map by name; "masterBase.rmno" reaches into parts. Nothing when there is none.
QVariant value(const QVariant &row, QByteArrayView name);

template <IsRecord T>
QVariant value(const T &row, QByteArrayView name)
{
    return value(QVariant(TypeOf<T>::get(), &row), name);
}

// Puts a value into fresh memory of another type, converting where it can; answers whether that went.
bool convertTo(const QMetaType &type, void *target, const QVariant &value);

// Changes a field of a record or map in place; answers whether the value was taken. A part that is missing is made as
// soon as there is something to put into it.
bool setValue(QVariant &row, QByteArrayView name, const QVariant &value);

// The record as a map by field name, parts and lists included.
QVariantMap toMap(const QVariant &record);
// A record of type T from a map or another record with fields of the same names.
QVariant toRecord(const RecordType &type, const QVariant &row);

template <IsRecord T>
T toRecord(const QVariant &row)
{
    const auto &type = RecordType::of<T>();
    if (row.metaType() == type.type)
        return *static_cast<const T *>(row.constData());
    const auto made = toRecord(type, row);
    return made.isValid() ? *static_cast<const T *>(made.constData()) : T();
}
