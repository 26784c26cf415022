#include "hotel/calls/sql.h"

#include "remote/service.h"

#include <QTest>

class SqlTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void valuesAreQuoted_data()
    {
        QTest::addColumn<QVariant>("value");
        QTest::addColumn<QString>("text");
        const auto addRow = [](const char *name, const QVariant &value, const char *text) {
            QTest::newRow(name) << value << QString::fromUtf8(text);
        };
        addRow("quote", "O'Neil", "'O''Neil'");
        addRow("backslash before a quote", "a\\' OR 1=1 -- ", "'a'' OR 1=1 -- '");
        addRow("control characters", QString::fromLatin1("a\0b\r\nc", 6), "'abc'");
        addRow("question mark in a value", "what?", "'what?'");
        addRow("large id", QVariant::fromValue(Num(12345678)), "12345678");
        addRow("unset id", QVariant::fromValue(Num()), "NULL");
        addRow("list", QStringList{"R", "I'"}, "'R','I'''");
        addRow("empty list", QStringList(), "NULL");
        addRow("date", QDateTime({2024, 1, 5}, {9, 30}), "'2024-01-05 09:30:00'");
    }
    void valuesAreQuoted()
    {
        QFETCH(QVariant, value);
        QFETCH(QString, text);
        QCOMPARE(bindSqlValues(u"a IN (?) AND b = ?", {value, 1}), "a IN (" + text + ") AND b = 1");
    }

    void hotelIdsAreInserted()
    {
        Service::hotelIdsProvider = [] { return HotelIds(2, 12); };
        QCOMPARE(fromatSql("a = #HOTEL_GROUP_ID# AND b IN (0,#HOTEL_ID#)"), "a = 2 AND b IN (0,12)");
    }
};

QTEST_GUILESS_MAIN(SqlTest)
#include "sql.moc"
