/*
 * Tests the AMF3 encoder and decoder in both directions: values are encoded and decoded again,
 * handwritten bytes are compared with the values they stand for, and damaged bytes must give an
 * error and no value. Two sample records, Key and Room, supply the fields, and createRoom() fills
 * a Room with awkward values that several tests share. Decoding goes either through decode(),
 * which takes the types from the bytes, or through Reader::read(), which converts to a type that
 * the caller names.
 */
#include "remote/amf.h"
#include "base/entity.h"

#include <QTest>

struct Key : BaseEntity
{
    Q_GADGET
    FIELD(QString, code, QLatin1String(""))
    FIELD(int, copies, 1)
};

// Rooms can contain rooms through joined, so a record nests in its own type. master is always
// there, while spare can be absent and is created with emplace(). Unlike code in Key, rmno
// declares no default, which requestsContainEmptyTexts() relies on.
struct Room : OperationInfo
{
    Q_GADGET
    FIELD(QString, rmno)
    FIELD(Money, rate)
    FIELD(double, area, 0)
    FIELD(int, beds, 0)
    FIELD(bool, smoking, false)
    FIELD(QByteArray, plan)
    FIELD(Key, master)
    PART(Key, spare)
    FIELD(QList<Key>, keys)
    FIELD(QList<Room>, joined)
    FIELD(QStringList, tags)
    FIELD(QVariant, extra)
};

RECORDS(Key, Room)

using namespace amf;

class AmfTest : public QObject
{
    Q_OBJECT

    static Room createRoom()
    {
        Room room;
        room.id = 1234567890123.0;
        room.createUser = QString();
        room.modifyUser = QStringLiteral("李雷");
        room.modifyDatetime = QDateTime(QDate(2024, 5, 1), QTime(9, 30, 0, 123), Qt::UTC);
        room.rmno = QStringLiteral("0801");
        room.rate = Money::ofCents(-12345);
        room.area = 28.5;
        // AMF3 integers have 29 bits and end at -(1 << 28). This value has to travel as a real
        // number, like the id, and still come back as an int.
        room.beds = -(1 << 30);
        room.smoking = true;
        // The explicit length is needed, because the constructor would otherwise stop at the zero
        // byte.
        room.plan = QByteArray("\0\x81", 2);
        room.master.code = QStringLiteral("M");
        room.spare.emplace().code = QString();
        room.keys.resize(3);
        room.tags = QStringList{"quiet", "quiet", ""};
        room.extra = QVariantMap{{"floor", 8}, {"view", QVariantList{"sea", QVariant()}}};
        room.joined.append(Room());
        return room;
    }

private Q_SLOTS:
    void valuesSurviveRoundTrip_data()
    {
        QTest::addColumn<QVariant>("value");
        QTest::addRow("null") << QVariant();
        QTest::addRow("true") << QVariant(true);
        // These are the edges where the encoded length changes: values up to 127 take one byte, up
        // to 16383 two, up to 2097151 three, and larger ones four. The last two values are the
        // ends of the 29-bit range.
        for (const int i : {0, -1, 127, 128, 16383, 16384, 2097151, 2097152, (1 << 28) - 1, -(1 << 28)})
            QTest::addRow("integer %d", i) << QVariant(i);
        QTest::addRow("large integer") << QVariant(1e15);
        QTest::addRow("whole real") << QVariant(5.0);
        QTest::addRow("text") << QVariant("旅客 Zoë \U0001F6CF");
        QTest::addRow("empty text") << QVariant("");
        QTest::addRow("long text") << QVariant(QString(70000, u'x'));
        QTest::addRow("date") << QVariant(QDateTime::fromMSecsSinceEpoch(-1));
        QTest::addRow("bytes") << QVariant(QByteArray(300, '\xff'));
        QTest::addRow("map") << QVariant(QVariantMap{{"a", 1}, {"b", QVariantMap{{"a", "a"}}}, {"c", QVariant()}});
        QTest::addRow("list") << QVariant(QVariantList{1, "one", QVariantList{}, QVariantMap{}, "one"});
        QTest::addRow("record") << QVariant::fromValue(createRoom());
        QTest::addRow("records") << QVariant(QVariantList(3, QVariant::fromValue(createRoom())));
    }
    void valuesSurviveRoundTrip()
    {
        QFETCH(QVariant, value);
        for (const auto lists : {Writer::Arrays, Writer::Collections}) {
            const auto decoded = decode(encode(value, lists));
            QCOMPARE(decoded.error, QString());
            QCOMPARE(decoded.value, value);
            // QVariant treats 5 and 5.0 as equal, so the types are compared as well.
            QCOMPARE(decoded.value.metaType(), value.metaType());
            // A null and an empty QString are also equal for QCOMPARE. Encoding the decoded value
            // again reveals such a difference in the bytes.
            QCOMPARE(encode(decoded.value, lists), encode(value, lists));
        }
    }

    // Empty texts must not be sent as null.
    void requestsContainEmptyTexts()
    {
        auto sent = createRoom();
        sent.rmno = QString();
        const auto received =
            decode(encode(QVariant::fromValue(sent), Writer::ArraysAndNullTextAsEmptyText)).value.value<Room>();
        QVERIFY(!received.createUser.isNull() && received.createUser.isEmpty());
        QVERIFY(!received.spare->code.isNull());
        // rmno has no declared default and stays null even in this mode, whereas code, whose
        // default is the empty text, arrives as an empty text.
        QVERIFY(received.rmno.isNull());
    }

    // `written` means that the encoder produces the same bytes.
    void wireFormatIsAmf3_data()
    {
        QTest::addColumn<QByteArray>("hex");
        QTest::addColumn<QVariant>("value");
        QTest::addColumn<bool>("written");
        QTest::addRow("undefined") << QByteArray("00") << QVariant() << false;
        QTest::addRow("integer") << QByteArray("04ffffffff") << QVariant(-1) << true;
        QTest::addRow("real") << QByteArray("053ff8000000000000") << QVariant(1.5) << true;
        // 05 announces two items (2 * 2 + 1), and 01 is the empty name that ends the named items.
        // 06 03 61 is the text "a". In 06 00 the lowest bit is clear, so it refers to text 0.
        // fromHex() skips the spaces.
        QTest::addRow("text by reference")
            << QByteArray("090501 06036106 00") << QVariant(QVariantList{"a", "a"}) << true;
        QTest::addRow("map") << QByteArray("0a0b0103610401 01") << QVariant(QVariantMap{{"a", 1}}) << true;
        QTest::addRow("array with named items")
            << QByteArray("0903036104010104 02") << QVariant(QVariantMap{{"a", 1}, {"0", 2}}) << false;
        // Lists and objects are numbered together in the order in which they begin. The list is 0
        // and the first object 1, so 0a 02 means object 1 (02 >> 1).
        QTest::addRow("object by reference") << QByteArray("0907010a0b01036104010 10a020a02")
                                             << QVariant(QVariantList(3, QVariantMap{{"a", 1}})) << false;
        QTest::addRow("date by reference") << QByteArray("09050108010000000000000000 0802")
                                           << QVariant(QVariantList(2, QDateTime::fromMSecsSinceEpoch(0))) << false;
        // 07 marks a class with a format of its own, and 43 is the length of its name, 33 * 2 + 1
        // = 67. The collection is object 1 and the array inside it object 2, so the final 0a 02
        // repeats the collection.
        QTest::addRow("collection by reference")
            << QByteArray("0905010a0743") + QByteArray("flex.messaging.io.ArrayCollection").toHex() + "09030104070a02"
            << QVariant(QVariantList{QVariantList{7}, QVariantList{7}}) << false;
        QTest::addRow("list that contains itself")
            << QByteArray("0903010900") << QVariant(QVariantList{QVariant()}) << false;
        const QVariantMap alone{{"p", QVariant()}};
        // A reference to an object that is still being read gives null, so the result depends on
        // where reading enters the cycle. In the first item, the reference back to that item is
        // null. The second item is only a reference to object 4 (08 >> 1), which lies inside the
        // first. It is decoded afresh from there, so this time object 4 is the one that becomes
        // null in the list.
        QTest::addRow("two objects that refer to each other")
            << QByteArray("0905010a0b0103700a01036b0905010a020a01000a040101010a08")
            << QVariant(QVariantList{
                   QVariantMap{{"p", QVariantMap{{"k", QVariantList{QVariant(), alone}}}}},
                   QVariantMap{{"p", QVariantMap{{"k", QVariantList{alone, QVariant()}}}}},
               })
            << false;
        QTest::addRow("surrogate pair") << QByteArray("060deda0bdedbb8f") << QVariant("\U0001F6CF") << true;
        QTest::addRow("character of four bytes") << QByteArray("0609f09f9b8f") << QVariant("\U0001F6CF") << false;
        QTest::addRow("half of a surrogate pair") << QByteArray("060b61eda0bd62")
                                                  << QVariant("a\uFFFD"
                                                              "b")
                                                  << false;
        // QString::fromUtf8() drops a leading byte order mark, which would leave an empty name
        // here.
        QTest::addRow("a name that begins with a byte order mark")
            << QByteArray("0a0b0107efbbbf0401036104020 1")
            << QVariant(QVariantMap{{QString(QChar(0xfeff)), 1}, {"a", 2}}) << false;
        // Items 0 and 1 are null (01) and are left out of the map, but the last item keeps its
        // position as the key "2".
        QTest::addRow("array with a name and an undefined item")
            << QByteArray("0907036104010101010402") << QVariant(QVariantMap{{"a", 1}, {"2", 2}}) << false;
        QTest::addRow("vector of integers")
            << QByteArray("0d0500fffffffe00000001") << QVariant(QVariantList{-2, 1}) << false;
        QTest::addRow("vector of real numbers")
            << QByteArray("0f03003ff8000000000000") << QVariant(QVariantList{1.5}) << false;
        QTest::addRow("vector of objects") << QByteArray("100300010401") << QVariant(QVariantList{1}) << false;
        QTest::addRow("XML document") << QByteArray("0b093c612f3e") << QVariant("<a/>") << false;
    }
    void wireFormatIsAmf3()
    {
        QFETCH(QByteArray, hex);
        QFETCH(QVariant, value);
        QFETCH(bool, written);
        const auto bytes = QByteArray::fromHex(hex);
        const auto decoded = decode(bytes);
        QCOMPARE(decoded.error, QString());
        QCOMPARE(decoded.value, value);
        if (written)
            QCOMPARE(encode(value), bytes);
    }

    void decodesIntoRequestedType()
    {
        // Many values don't have the type of their field. 12.345 is rounded to 1235 cents, the
        // unknown name is skipped, and "wide" leaves area at 0. keys and tags aren't compared
        // below; they only mustn't make the read fail.
        const QVariantMap row{{"id", 7},
                              {"rmno", 801},
                              {"rate", "12.345"},
                              {"beds", 2.0},
                              {"nonsense", 1},
                              {"smoking", 1},
                              {"createUser", {}},
                              {"area", "wide"},
                              {"keys", {}},
                              {"tags", "x"},
                              {"spare", QVariantMap{{"copies", 2}}}};
        QList<Room> rooms;
        const auto bytes = encode(QVariantList{row, row}, Writer::Collections);
        QVERIFY(Reader(bytes).read(QMetaType::fromType<QList<Room>>(), &rooms));
        QCOMPARE(rooms.size(), 2);
        const auto &room = rooms[1];
        QCOMPARE(room.id, Num(7));
        QCOMPARE(room.rmno, "801");
        QCOMPARE(room.rate, Money::ofCents(1235));
        QCOMPARE(room.beds, 2);
        QCOMPARE(room.area, 0.0);
        QVERIFY(room.smoking && room.createUser.isNull() && !room.modifyUser.isNull());
        QCOMPARE(room.spare->copies, 2);

        std::optional<Key> key;
        QVERIFY(Reader(encode(QVariant())).read(QMetaType::fromType<std::optional<Key>>(), &key) && !key);
        QVERIFY(
            Reader(encode(toMap(QVariant::fromValue(Key())))).read(QMetaType::fromType<std::optional<Key>>(), &key));
        QVERIFY(key);
        QVariantList list;
        // A wrong type at the top level makes read() return false, unlike a wrong type inside a
        // record, such as tags above.
        QVERIFY(!Reader(encode("no list")).read(QMetaType::fromType<QList<Room>>(), &rooms));
        QVERIFY(!Reader(encode("no list")).read(QMetaType::fromType<QVariantList>(), &list));
    }

    void sharedObjectsCountOnceTowardsLimit()
    {
        // A thousand rows refer to the same picture.
        constexpr int rows = 1000;
        const QByteArray picture(200'000, 'x');
        Writer writer;
        writer.write(QVariantList{QVariantMap{{"plan", picture}}});
        auto bytes = writer.bytes;
        // The list of one row begins with 09 03 01. Its new count is 1000 * 2 + 1 = 2001 = 15 *
        // 128 + 81, which gives the bytes 8f 51.
        const auto shorter = bytes.replace(0, 3, QByteArray::fromHex("098f5101")); // 1000 rows
        // Each further row has class 0, a name that refers to text 0, "plan", and bytes that refer
        // to object 2 (04 >> 1), since the list is 0 and the first row 1. Counted for every row,
        // the pictures would come to 200 MB.
        bytes = shorter + QByteArray::fromHex("0a0100"
                                              "0c0401")
                              .repeated(rows - 1);
        const auto untyped = decode(bytes);
        QCOMPARE(untyped.error, QString());
        QCOMPARE(value(untyped.value.toList().last(), "plan"), QVariant(picture));
        QList<Room> rooms;
        QVERIFY(Reader(bytes).read(QMetaType::fromType<QList<Room>>(), &rooms));
        QCOMPARE(rooms.last().plan, picture);
    }

    void malformedBytesAreRejected_data()
    {
        QTest::addColumn<QByteArray>("bytes");
        QTest::addColumn<QString>("error");
        const auto hex = [](const char *text) { return QByteArray::fromHex(text); };
        QTest::addRow("empty") << QByteArray() << "cut off at byte 0";
        QTest::addRow("huge text") << hex("06ffffffff61") << "cut off at byte 5";
        QTest::addRow("huge array") << hex("09ffffffff01") << "cut off at byte 6";
        QTest::addRow("huge bytes") << hex("0cffffffff") << "cut off at byte 5";
        QTest::addRow("huge vector") << hex("0dffffffff00") << "cut off at byte 6";
        QTest::addRow("huge class") << hex("0affffffff01") << "a class with a format of its own at byte 6";
        QTest::addRow("reference to a missing text") << hex("0602") << "refers to a text that is not there at byte 2";
        QTest::addRow("reference to a missing object")
            << hex("0a02") << "refers to an object that is not there at byte 2";
        QTest::addRow("reference to a missing class") << hex("0a05") << "refers to a class that is not there at byte 2";
        QTest::addRow("unknown type marker") << hex("3c3f") << "unknown kind of value at byte 1";
        // Each list holds the next one. Byte 302 comes after the first two bytes of the 101st
        // list, so 100 levels are accepted.
        QTest::addRow("nested too deeply") << hex("090301").repeated(1000) << "nested too deeply at byte 302";
        // Each list contains the previous one twice, so the size doubles with every list.
        QByteArray doublingLists = hex("09") + char(31 * 2 + 1) + hex("01") + hex("090101");
        // The outer list is object 0, the empty list 1, and round i adds object i + 1, so i * 2
        // refers to the list before it. Fully expanded, the last list would hold 2^30 empty lists,
        // although the input has only 216 bytes.
        for (int i = 1; i <= 30; ++i)
            doublingLists += hex("09050109") + char(i * 2) + hex("09") + char(i * 2);
        QTest::addRow("size that doubles with every list") << doublingLists << "takes too much memory";
    }
    void malformedBytesAreRejected()
    {
        QFETCH(QByteArray, bytes);
        const auto decoded = decode(bytes);
        QFETCH(QString, error);
        QVERIFY2(decoded.error.startsWith(error), qPrintable(decoded.error));
        QVERIFY(!decoded.value.isValid());
    }

    // An object contains itself, and many references to it follow. Each reference decodes the object again, until the
    // memory limit is reached. The number of references varies, so that the limit is reached at different places.
    void memoryLimitStopsDecoding()
    {
        const auto hex = [](const char *text) { return QByteArray::fromHex(text); };
        const QByteArray text(100'000, 'x'), plan(1'000'000, 'x');
        // Writes the length in three bytes, which is enough for 1048575 bytes. For 100000 bytes,
        // head is 200001 and becomes 8c 9a 41. The leading QByteArray() makes + append characters
        // instead of adding numbers.
        const auto large = [&](const QByteArray &bytes) {
            const auto head = quint32(bytes.size()) << 1 | 1;
            return QByteArray() + char(0x80 | head >> 14) + char(0x80 | (head >> 7 & 127)) + char(head & 127) + bytes;
        };
        // The list around it is object 0, so 0a 02 in m refers to this object itself. The long
        // text in n makes every further decoding of it costly.
        const auto selfContainingObject = hex("0a0b01 036d 0a02 036e 06") + large(text) + hex("01"),
                   reference = hex("0a02");
        const auto lastObject = hex("0a01 036d 0c") + large(plan) + hex("01");
        for (int referenceCount = 2000; referenceCount < 2100; referenceCount += 5) {
            const auto size = quint32(referenceCount + 2) << 1 | 1;
            const auto list = hex("09") + char(0x80 | size >> 7) + char(size & 127) + hex("01");
            // The result isn't compared: decode() only has to return for every count.
            decode(list + selfContainingObject + reference.repeated(referenceCount) + lastObject);
        }
    }

    void truncatedBytesAreRejected()
    {
        const auto bytes = encode(QVariant::fromValue(createRoom()), Writer::Collections);
        // The full size is left out, so every input lacks at least its last byte.
        for (qsizetype size = 0; size < bytes.size(); ++size)
            QVERIFY(!decode(bytes.first(size)).error.isEmpty());
    }
};

QTEST_GUILESS_MAIN(AmfTest)
#include "amf.moc"
