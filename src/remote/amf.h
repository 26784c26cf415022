#pragma once

#include "base/record.h"

#include <deque>
#include <memory>
#include <unordered_map>

// Encodes and decodes AMF 3, the binary format in which the server exchanges objects. Records are sent with their class
// name, maps as anonymous objects. An unset number is encoded as NaN, a missing text, date or part as null.
namespace amf {

// Describes how values of a type are read and written, so that this is determined only once for many values.
struct CppTypeInfo
{
    CppTypeInfo() = default;
    explicit CppTypeInfo(const QMetaType &type);

    QMetaType type;
    RecordField::Kind kind = RecordField::Any;
    const RecordType *record = nullptr;                               // type of a record, or of the rows of a list
    const RecordType::OptionalRecordAccess *optionalAccess = nullptr; // for a record that may be missing
    bool isVariant = false;
    bool sendsNullAsEmptyText = false; // a null text is sent as an empty one, because that is the field's default
};

class Writer
{
public:
    enum ListFormat {
        Arrays,                       // for data that isn't sent as a message of its own, such as local data
        ArraysAndNullTextAsEmptyText, // for requests: fields whose default is an empty text are never sent as null
        Collections                   // for replies: each list is wrapped in an ArrayCollection object
    };
    explicit Writer(ListFormat lists = Arrays)
        : listFormat(lists)
    {}

    void write(const QVariant &value);
    QByteArray bytes;

private:
    struct WrittenClass
    {
        int index;
        std::vector<CppTypeInfo> fields;
    };

    void writeValue(const CppTypeInfo &valueType, const void *value);
    void writeRecord(const RecordType &type, const void *record);
    void writeMap(const QVariantMap &map);
    void writeVariant(const QVariant &value);
    void writeListHeader(qsizetype size);
    void writeByte(int byte) { bytes.append(char(byte)); }
    void writeVariableLengthInt(quint32 number);
    // The lowest bit is set for a new value. Without it, the number refers to an earlier value.
    void writeHeader(quint32 header) { writeVariableLengthInt(header << 1 | 1); }
    void writeClassReference(int index) { writeHeader(index << 1); } // without the flag NewClass
    void writeDouble(double number);
    void writeDoubleWithMarker(double number);
    void writeInteger(qint64 number);
    void writeText(const QString &text);

    ListFormat listFormat;
    QHash<QString, int> textIndexes;
    static constexpr const void *keyForMaps = nullptr;
    // The other keys are pointers to the RecordType, or to arrayCollectionClass.
    std::unordered_map<const void *, WrittenClass> writtenClasses;
    int classCount = 0;
};

// Decodes untrusted data. Allocates memory only for data that is present, limits the nesting depth, and stops at the
// first error.
class Reader
{
public:
    explicit Reader(QByteArrayView bytes);

    // Returns a record if the class is registered, otherwise a map.
    QVariant read();
    // Reads into a value of any type. Fields of a record are matched by name, even if the data contains another class.
    // If `value` is a QVariant that already holds a value, the data is converted to the type of that value. Returns
    // whether the data could be converted.
    bool read(const QMetaType &type, void *value);

    const QString &error() const { return errorText; }
    qsizetype position() const { return cursor - begin; }

private:
    struct FieldMapping
    {
        const RecordField *field = nullptr; // nullptr if the record lacks the field
        CppTypeInfo recordFieldType;
    };
    struct RecordMapping
    {
        const RecordType *type;
        std::vector<FieldMapping> fields;
    };
    // The definition of a class in the data. AMF calls a class external if its objects have a format of their own, and
    // dynamic if its objects may have further fields.
    struct ClassTraits
    {
        QString name;
        bool hasCustomFormat = false, mayHaveExtraFields = false;
        std::vector<QString> fields;
        const RecordType *recordType = nullptr;
        std::vector<std::unique_ptr<RecordMapping>> recordMappings;
        std::vector<int> fieldIndexesSortedByName; // indexes of the fields in the order of their names
    };
    // How many texts, classes and objects precede a position in the data. If one of them is repeated, AMF only sends
    // its index.
    struct ReferenceTableSizes
    {
        quint32 texts = 0, classes = 0, objects = 0;
    };
    struct ObjectReference
    {
        const uchar *start;
        ReferenceTableSizes tableSizesBeforeObject;
        bool isBeingRead;
    };
    // The decoded value of a byte array, or of an object that the data refers to repeatedly.
    struct CachedValue
    {
        QVariant value;
        qint64 expandedSize = 0; // size of the value if every reference is replaced by a copy of its object
    };
    class ObjectReadingScope;

    // These functions return whether the data could be converted to the type of `target`. If the data is null, `target`
    // stays unchanged. `start` is the position of the value's marker. `header` is the size of a text or list, or the
    // flags of an object. `index` is the number by which later references identify the value.
    bool readValueInto(const CppTypeInfo &valueType, void *target);
    bool readComposite(int marker, const uchar *start, const CppTypeInfo &valueType, void *target);
    bool readCompositeContent(int marker, quint32 header, quint32 index, const CppTypeInfo &valueType, void *target);
    bool readReference(quint32 index, const CppTypeInfo &valueType, void *target);
    bool readObjectAgain(quint32 index, const CppTypeInfo &valueType, void *target);
    bool readArray(quint32 size, const CppTypeInfo &valueType, void *target);
    bool readVector(int marker, quint32 size, const CppTypeInfo &valueType, void *target);
    bool readObject(quint32 header, const CppTypeInfo &valueType, void *target);
    bool convertAndStoreNumber(double number, const CppTypeInfo &valueType, void *target);
    void readField(const FieldMapping &mapping, void *record);
    void readFields(ClassTraits &traits, const RecordType &type, void *record);
    QVariantMap readMap(ClassTraits &traits);
    ClassTraits *readTraits(quint32 header);
    const RecordMapping &findOrCreateRecordMapping(ClassTraits &traits, const RecordType &type);

    bool stopWithError(const char *reason);
    bool hasEnoughBytesOrSetError(quint64 size) { return size <= quint64(end - cursor) || stopWithError("cut off"); }
    bool tryConsumeMemoryBudget(qint64 memory);
    int readByte() { return hasEnoughBytesOrSetError(1) ? *cursor++ : 0; }
    // Most numbers consist of a single byte, so these are read without a function call.
    quint32 readVariableLengthInt() { return cursor < end && *cursor < 0x80 ? *cursor++ : readMultiByteInt(); }
    quint32 readMultiByteInt();
    double readDouble();
    const QDateTime &readDate();
    const QString &readText();

    const uchar *begin, *cursor, *end;
    std::vector<std::pair<double, QDateTime>> convertedDateCache; // milliseconds, and the date for them
    qint64 memoryLeft;                                            // bytes that may still be allocated
    int nestingDepth = 0;
    int skippedObjectDepth = 0;            // greater than 0 while an object is parsed only to skip it
    quint32 skippedSelfReferenceCount = 0; // references from an object to itself, directly or through others
    qint64 bytesNotDecodedAgain = 0;       // bytes that weren't decoded again, because their value was cached
    qint64 expandedReferencesSize = 0;     // total size of all objects read by reference
    QString errorText;
    ReferenceTableSizes currentReferenceTableSizes;
    std::vector<QString> texts;
    std::deque<ClassTraits> classes;
    std::vector<ObjectReference> objects;
    std::unordered_map<quint32, CachedValue> cachedValues;
};

QByteArray encode(const QVariant &value, Writer::ListFormat lists = Writer::Arrays);

struct DecodingResult
{
    QVariant value;
    QString error; // empty on success
};
DecodingResult decode(QByteArrayView bytes);

} // namespace amf
