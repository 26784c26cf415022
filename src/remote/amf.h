#pragma once

#include "base/record.h"

#include <deque>
#include <memory>
#include <unordered_map>

// AMF 3, the object format of the hotel's server. Records travel under their wire names, maps as objects without a
// class. An unset number travels as NaN, a missing text, date or part as null.
namespace amf {

// How a value is taken from memory and put there; worked out once for each type.
struct ValueType
{
    ValueType() = default;
    explicit ValueType(const QMetaType &type);

    QMetaType type;
    RecordField::Kind kind = RecordField::Any;
    const RecordType *record = nullptr;
    const RecordType::PartAccess *part = nullptr;
    bool isVariant = false;   // a QVariant
    bool isNeverNull = false; // a text that a new record has empty, not missing
};

class Writer
{
public:
    // A server wraps its lists into collections; a client sends plain arrays, and no null where a new record has an
    // empty text.
    enum ListFormat { Arrays, Request, Collections };
    explicit Writer(ListFormat lists = Arrays)
        : listFormat(lists)
    {}

    void write(const QVariant &value);
    QByteArray bytes;

private:
    struct WrittenClass
    {
        int index;
        std::vector<ValueType> fields;
    };

    void writeValue(const ValueType &shape, const void *value);
    void writeRecord(const RecordType &type, const void *row);
    void writeMap(const QVariantMap &map);
    void writeVariant(const QVariant &value);
    void beginList(qsizetype size);
    void writeMarker(int marker) { bytes.append(char(marker)); }
    void writeU29(quint32 number);
    void writeDouble(double number);
    void writeNumber(double number);
    void writeInteger(qint64 number);
    void writeText(const QString &text);

    ListFormat listFormat;
    QHash<QString, int> texts;
    std::unordered_map<const void *, WrittenClass> classes;
    int classCount = 0;
};

// Reads values that nobody vouches for: it takes no memory on the word of a length, goes only so deep, and stops at
// the first fault with a text that names it.
class Reader
{
public:
    explicit Reader(QByteArrayView bytes);

    // As the wire has it: a record where its class is known, else a map.
    QVariant read();
    // Into a value of any type. Records are filled by field name, whatever their class on the wire; a QVariant that
    // holds something already is read as that type. Answers whether the value fitted.
    bool read(const QMetaType &type, void *value);

    const QString &error() const { return errorText; }
    qsizetype position() const { return cursor - begin; }

private:
    struct FieldMapping
    {
        const RecordField *field = nullptr; // none for what the record doesn't have
        ValueType shape;
    };
    struct RecordMapping
    {
        const RecordType *type;
        std::vector<FieldMapping> fields;
    };
    struct Traits
    {
        QString name;
        bool external = false, dynamic = false;
        std::vector<QString> fields;
        const RecordType *recordType = nullptr;
        std::vector<std::unique_ptr<RecordMapping>> mappings;
        std::vector<int> sortedFieldOrder; // how the names of a row follow each other in a map
    };
    // How many texts, classes and objects went before a place.
    struct ReferenceCounts
    {
        quint32 texts = 0, classes = 0, objects = 0;
    };
    struct ObjectReference
    {
        const uchar *start;
        ReferenceCounts countsBefore;
        bool isBeingRead;
    };
    // Of an object without a type that is named again and again, and of any bytes; apart, since few objects have it.
    struct CachedValue
    {
        QVariant value;
        qint64 memorySize = 0; // what it would take if nothing in it were shared
    };
    class ObjectScope;

    bool readInto(const ValueType &shape, void *target);
    bool readComposite(int marker, const uchar *start, const ValueType &shape, void *target);
    bool readContent(int marker, quint32 rest, quint32 index, const ValueType &shape, void *target);
    bool readReference(quint32 object, const ValueType &shape, void *target);
    bool readArray(quint32 size, const ValueType &shape, void *target);
    bool readVector(int marker, quint32 size, const ValueType &shape, void *target);
    bool readObject(quint32 head, const ValueType &shape, void *target);
    bool storeNumber(double number, const ValueType &shape, void *target);
    void readField(const FieldMapping &step, void *row);
    void readFields(Traits &traits, const RecordType &type, void *row);
    QVariantMap readMap(Traits &traits);
    Traits *readTraits(quint32 head);
    const RecordMapping &mappingFor(Traits &traits, const RecordType &type);

    bool fail(const char *what);
    bool checkAvailable(quint64 size) { return size <= quint64(end - cursor) || fail("cut off"); }
    bool reserveMemory(qint64 memory);
    int readByte() { return checkAvailable(1) ? *cursor++ : 0; }
    quint32 readU29() { return cursor < end && *cursor < 0x80 ? *cursor++ : readLongU29(); }
    quint32 readLongU29();
    double readDouble();
    const QDateTime &readDate();
    const QString &readText();

    const uchar *begin, *cursor, *end;
    std::vector<std::pair<double, QDateTime>> dateCache;
    qint64 memoryLeft; // what may still be taken
    int depth = 0;
    int skipDepth = 0;             // inside an object that is only passed over
    quint32 skippedReferences = 0; // mentions that were not followed
    qint64 sharedBytes = 0;        // bytes that were taken from an earlier reading
    qint64 referencedMemory = 0;   // of all that was named again
    QString errorText;
    ReferenceCounts readCounts;
    std::vector<QString> texts;
    std::deque<Traits> classes;
    std::vector<ObjectReference> objects;
    std::unordered_map<quint32, CachedValue> cachedValues;
};

QByteArray encode(const QVariant &value, Writer::ListFormat lists = Writer::Arrays);

struct Decoded
{
    QVariant value;
    QString error; // empty when all went well
};
Decoded decode(QByteArrayView bytes);

} // namespace amf
