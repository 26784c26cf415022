#include "base/record.h"

#include <QTest>

struct Pillow : Record
{
    Q_GADGET
    FIELD(int, count, 2)
    FIELD(QString, filling)
};

struct Bed : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.example")
    FIELD(Num, id)
    FIELD(QString, name, QStringLiteral(""))
    FIELD(Money, price)
    FIELD(QDateTime, made)
    FIELD(bool, soft)
    FIELD(QByteArray, picture)
    PART(Pillow, pillow)
    FIELD(QList<Pillow>, spares)
    FIELD(QList<Bed>, beside)
    FIELD(QVariant, anything)
};

struct Kingsize : Bed
{
    Q_GADGET
    FIELD(int, width, 200)
};

RECORDS(Pillow, Bed, Kingsize)

class RecordTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void baseClassFieldsComeFirst()
    {
        const auto &type = RecordType::of<Kingsize>();
        QCOMPARE(type.wireName, "com.example.Kingsize");
        QCOMPARE(type.fields.first().name, "id");
        QCOMPARE(type.fields.last().name, "width");
        QCOMPARE(RecordType::findByName("com.example.Bed"), &RecordType::of<Bed>());
        QCOMPARE(type.field("spares")->nestedRecordType(), &RecordType::of<Pillow>());
        QCOMPARE(type.field("pillow")->nestedRecordType(), &RecordType::of<Pillow>());
        QCOMPARE(type.field("nothing"), nullptr);
    }

    void fieldsAreAccessibleByName()
    {
        QVariant bed = QVariant::fromValue(Bed{});
        QVERIFY(!value(bed, "pillow").isValid());
        QVERIFY(setValue(bed, "pillow", QVariantMap{{"count", 3}, {"filling", "down"}}));
        QVERIFY(setValue(bed, "pillow.count", 4));
        QVERIFY(setValue(bed, "price", 12.345));
        QVERIFY(setValue(bed, "spares", QVariantList{QVariantMap{{"count", 7}}, QVariant::fromValue(Pillow{})}));
        QVERIFY(!setValue(bed, "nothing", 1));
        // Setting a value creates a missing nested record. Setting an empty value doesn't.
        QVariant withoutPillow = QVariant::fromValue(Bed{});
        QVERIFY(setValue(withoutPillow, "pillow.filling", "") && !value(withoutPillow, "pillow").isValid());
        QVERIFY(setValue(withoutPillow, "pillow.filling", "wool") && !setValue(withoutPillow, "pillow.nothing", 1));
        QCOMPARE(value(withoutPillow, "pillow.filling"), "wool");
        const auto row = bed.value<Bed>();
        QCOMPARE(row.pillow->count, 4);
        QCOMPARE(row.pillow->filling, "down");
        QCOMPARE(row.price, Money::ofCents(1235));
        QCOMPARE(row.spares.size(), 2);
        QCOMPARE(row.spares[0].count, 7);
        QCOMPARE(toRecord<Bed>(toMap(bed)), row);
        QVariantMap plain; // for callers that don't know the record's type
        QVERIFY(convertAndAssign(QMetaType::fromType<QVariantMap>(), &plain, bed));
        QCOMPARE(plain["price"].value<Money>(), row.price);
    }

    void comparesEveryField()
    {
        Bed a, b;
        QVERIFY(a == b);
        QVERIFY(RecordType::of<Bed>().field("name")->setValue(&b, {}));
        QVERIFY2(a != b, "a missing text differs from an empty one");
        b = a;
        b.pillow.emplace();
        QVERIFY(a != b);
        a.pillow.emplace();
        QVERIFY(a == b);
        b.beside.append(Bed{});
        QVERIFY(a != b);
    }

    void recordIsFormattedAsJson()
    {
        Bed bed;
        bed.id = 1234567;
        bed.name = QStringLiteral("Li\"s\\\n");
        bed.soft = true;
        bed.made = QDateTime(QDate(2024, 5, 1), QTime(1, 30), Qt::UTC);
        bed.pillow.emplace().filling = QString();
        bed.picture = "x";
        const QString expected = "{beside:'',id:1234567,made:'2024-05-01 09:30:00',name:'Li\\'s\\n',"
                                 "pillow:{count:2},price:'NaN',soft:'true',spares:''}";
        QCOMPARE(toJson(bed).replace(u'"', u'\''), expected);
        clearToNull(bed);
        QCOMPARE(bed.id, Num(0));
        QVERIFY(bed.name.isNull() && !bed.pillow && !bed.soft && bed.picture.isNull());
    }

    void moneyIsRoundedToCents_data()
    {
        QTest::addColumn<double>("amount");
        QTest::addColumn<QString>("text");
        QTest::addRow("half") << 1.005 << "1.01";
        QTest::addRow("negative half") << -1.005 << "-1.01";
        QTest::addRow("sum of tenths") << 0.1 + 0.2 << "0.30";
        QTest::addRow("large") << 12345678901.23 << "12345678901.23";
        QTest::addRow("small negative") << -0.05 << "-0.05";
        QTest::addRow("carry") << 9.999 << "10.00";
        QTest::addRow("unset") << std::nan("") << "";
        QTest::addRow("too large") << 1e30 << "";
    }
    void moneyIsRoundedToCents()
    {
        QFETCH(double, amount);
        QTEST(Money(amount).toString(), "text");
    }

    void integersFromDatabaseAreAccepted()
    {
        const auto bed = toRecord<Bed>(QVariantMap{{"id", qint64(7)}, {"price", qint64(388)}});
        QCOMPARE(bed.id, Num(7));
        QCOMPARE(bed.price, Money(388));
        QCOMPARE(toRecord<Bed>(QVariantMap{{"id", "7"}}).id, Num(7)); // the id as a text, as forms return it
    }

    void numbersCanBeUnset()
    {
        QCOMPARE(Num(), Num());
        QVERIFY(Num() != Num(0) && !(Num() > 0) && !(Num() <= 0));
        QCOMPARE(Num(1234567).toString(), "1234567");
        QCOMPARE(Num(0.1).toString(), "0.1");
        QCOMPARE(Num().toString(), "");
    }
};

QTEST_GUILESS_MAIN(RecordTest)
#include "record.moc"
