#pragma once

#include "base/record.h"

#include <deque>
#include <memory>
#include <unordered_map>

// AMF 3, the object format of the hotel's server. Records travel under their wire names, maps as objects without a
// class. An unset number travels as NaN, a missing text, date or part as null.
namespace amf {

// How a value is taken from memory and put there; worked out once for each type.
struct Shape
{
    Shape() = default;
    explicit Shape(const QMetaType &type);

    QMetaType type;
    RecordField::Kind kind = RecordField::Any;
    const RecordType *record = nullptr;
    const RecordType::PartAccess *part = nullptr;
    bool isAnything = false;  // a QVariant
    bool isNeverNull = false; // a text that a new record has empty, not missing
};

class Writer
{
public:
    // A server wraps its lists into collections; a client sends plain arrays, and no null where a new record has an
    // empty text.
    enum Lists { Arrays, Request, Collections };
    explicit Writer(Lists lists = Arrays)
        : lists(lists)
    {}

    void write(const QVariant &value);
    QByteArray bytes;

private:
    struct Known
    {
        int index;
        std::vector<Shape> fields;
    };

    void value(const Shape &shape, const void *value);
    void record(const RecordType &type, const void *row);
    void map(const QVariantMap &map);
    void variant(const QVariant &value);
    void beginList(qsizetype size);
    void marker(int marker) { bytes.append(char(marker)); }
    void u29(quint32 number);
    void real(double number);
    void number(double number);
    void integer(qint64 number);
    void text(const QString &text);

    Lists lists;
    QHash<QString, int> texts;
    std::unordered_map<const void *, Known> classes;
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

    const QString &error() const { return fault; }
    qsizetype position() const { return at - begin; }

private:
    struct Step
    {
        const RecordField *field = nullptr; // none for what the record doesn't have
        Shape shape;
    };
    struct Plan
    {
        const RecordType *type;
        std::vector<Step> steps;
    };
    struct Traits
    {
        QString name;
        bool external = false, dynamic = false;
        std::vector<QString> fields;
        const RecordType *known = nullptr;
        std::vector<std::unique_ptr<Plan>> plans;
        std::vector<int> sorted; // how the names of a row follow each other in a map
    };
    // How many texts, classes and objects went before a place.
    struct Counts
    {
        quint32 texts = 0, classes = 0, objects = 0;
    };
    struct Earlier
    {
        const uchar *start;
        Counts before;
        bool open;
    };
    // Of an object without a type that is named again and again, and of any bytes; apart, since few objects have it.
    struct Kept
    {
        QVariant value;
        qint64 weight = 0; // what it would take if nothing in it were shared
    };
    class Inside;

    bool into(const Shape &shape, void *target);
    bool composite(int marker, const uchar *start, const Shape &shape, void *target);
    bool content(int marker, quint32 rest, quint32 index, const Shape &shape, void *target);
    bool again(quint32 object, const Shape &shape, void *target);
    bool array(quint32 size, const Shape &shape, void *target);
    bool vector(int marker, quint32 size, const Shape &shape, void *target);
    bool object(quint32 head, const Shape &shape, void *target);
    bool number(double number, const Shape &shape, void *target);
    void field(const Step &step, void *row);
    void fill(Traits &traits, const RecordType &type, void *row);
    QVariantMap map(Traits &traits);
    Traits *traits(quint32 head);
    const Plan &plan(Traits &traits, const RecordType &type);

    bool fail(const char *what);
    bool has(quint64 size) { return size <= quint64(end - at) || fail("cut off"); }
    bool spend(qint64 memory);
    int byte() { return has(1) ? *at++ : 0; }
    quint32 u29() { return at < end && *at < 0x80 ? *at++ : longU29(); }
    quint32 longU29();
    double real();
    const QDateTime &date();
    const QString &text();

    const uchar *begin, *at, *end;
    std::vector<std::pair<double, QDateTime>> dates;
    qint64 memory; // what may still be taken
    int depth = 0;
    int passing = 0;    // inside an object that is only passed over
    quint32 cycles = 0; // mentions that were not followed
    qint64 shared = 0;  // bytes that were taken from an earlier reading
    qint64 weight = 0;  // of all that was named again
    QString fault;
    Counts seen;
    std::vector<QString> texts;
    std::deque<Traits> classes;
    std::vector<Earlier> objects;
    std::unordered_map<quint32, Kept> kept;
};

QByteArray encode(const QVariant &value, Writer::Lists lists = Writer::Arrays);

struct Decoded
{
    QVariant value;
    QString error; // empty when all went well
};
Decoded decode(QByteArrayView bytes);

} // namespace amf
