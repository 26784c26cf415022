#include "base/date_utils.h"

#include <QTest>
#include <QTimeZone>

using namespace DateUtils;

class DateUtilsTest : public QObject
{
    Q_OBJECT

    static QDateTime parseDate(const char *text) { return parseDateString(QString::fromLatin1(text)); }

private Q_SLOTS:
    void initTestCase()
    {
        qputenv("TZ", "America/New_York"); // clocks go forward on 10 March 2024
        QLocale::setDefault(QLocale(QStringLiteral("zh_CN")));
    }

    void datesAreFormattedByMask_data()
    {
        QTest::addColumn<QVariant>("value");
        QTest::addColumn<QString>("mask");
        QTest::addColumn<QString>("text");
        const QVariant night = parseDate("2024-01-05 00:30:07");
        QTest::addRow("default") << night << ""
                                 << "2024-01-05 00:30:07";
        QTest::addRow("hour 1 to 24") << night << "HH:NN"
                                      << "24:30";
        QTest::addRow("hour 0 to 23") << night << "JJ:NN J"
                                      << "00:30 0";
        QTest::addRow("short") << night << "YYMMDD M/D"
                               << "240105 1/5";
        QTest::addRow("weekday") << night << QStringLiteral("星期EEE") << QStringLiteral("星期五");
        QTest::addRow("date as text") << QVariant("2024/1/5 9:05") << "JJNNSS.QQQ"
                                      << "090500.000";
        QTest::addRow("other zone") << QVariant(QDateTime(QDate(2024, 1, 5), QTime(3, 0), Qt::UTC)) << "DD JJ"
                                    << "04 22";
        QTest::addRow("invalid date") << QVariant(QDateTime()) << ""
                                      << "";
        QTest::addRow("text without a date") << QVariant("soon") << ""
                                             << "";
        QTest::addRow("number") << QVariant(5) << ""
                                << "";
    }
    void datesAreFormattedByMask()
    {
        QFETCH(QVariant, value);
        QFETCH(QString, mask);
        QTEST(format(value, mask), "text");
    }

    void datesAreParsed_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("mask");
        QTest::addColumn<QString>("date");
        QTest::addRow("date") << "2024-01-05"
                              << ""
                              << "2024-01-05 00:00:00";
        QTest::addRow("date and time as the server sends them") << "2024-01-05 09:30:00.0"
                                                                << ""
                                                                << "2024-01-05 09:30:00";
        QTest::addRow("30 February") << "2024-02-30"
                                     << ""
                                     << "";
        QTest::addRow("hour 24") << "2024-01-05 24:00"
                                 << ""
                                 << "";
        QTest::addRow("trailing letters") << "2024-01-05x"
                                          << ""
                                          << "";
        QTest::addRow("month and day of one digit") << "2024-1-5"
                                                    << "YYYY-MM-DD"
                                                    << "2024-01-05 00:00:00";
        QTest::addRow("30 February with a mask") << "20240230"
                                                 << "YYYYMMDD"
                                                 << "";
        QTest::addRow("year 24 is 2024") << "240105"
                                         << "YYMMDD"
                                         << "2024-01-05 00:00:00";
        QTest::addRow("year 99 is 1999") << "990105"
                                         << "YYMMDD"
                                         << "1999-01-05 00:00:00";
        QTest::addRow("trailing letter with a mask") << "20240105x"
                                                     << "YYYYMMDD"
                                                     << "";
        QTest::addRow("text after a blank is ignored") << "20240105 x"
                                                       << "YYYYMMDD"
                                                       << "2024-01-05 00:00:00";
        QTest::addRow("missing hour") << "20240105"
                                      << "YYYYMMDD JJ"
                                      << "";
        QTest::addRow("date and time with a mask") << "05/01/2024 14:30"
                                                   << "DD/MM/YYYY JJ:NN"
                                                   << "2024-01-05 14:30:00";
        QTest::addRow("hour 24 with a mask") << "20240105 24"
                                             << "YYYYMMDD JJ"
                                             << "";
    }
    void datesAreParsed()
    {
        QFETCH(QString, text);
        QFETCH(QString, mask);
        QTEST(format(mask.isEmpty() ? parseDateString(text) : stringToDate(text, mask)), "date");
    }

    void dateArithmeticFollowsCalendarDays()
    {
        const auto dayBeforeChange = parseDate("2024-03-09 12:00");
        QCOMPARE(addDays(dayBeforeChange, 1), parseDate("2024-03-10 12:00"));
        QCOMPARE(addDays(dayBeforeChange, -0.5), parseDate("2024-03-09 00:00"));
        QCOMPARE(addWeeks(dayBeforeChange, 1), parseDate("2024-03-16 12:00"));
        QCOMPARE(addHours(dayBeforeChange, 24), parseDate("2024-03-10 13:00"));
        QVERIFY(!addDays({}, 1).isValid());
        QCOMPARE(dayDifference(dayBeforeChange, parseDate("2024-03-11 01:00")), 2);
        QCOMPARE(dayDifference(dayBeforeChange, {}), 0);
        QCOMPARE(hourDifference(parseDate("2024-03-01 10:00"), parseDate("2024-03-02 09:00")), 23.0);
        QCOMPARE(getFisrtDayOfMonth(dayBeforeChange), parseDate("2024-03-01"));
        QCOMPARE(shortDate(dayBeforeChange), cutDateTime(dayBeforeChange));
        // 1:30 occurs twice that night. Both are the same time on the hotel's clock.
        const auto beforeRepeatedHour = parseDate("2024-11-03 00:30");
        QCOMPARE(datetimeCompare(addHours(beforeRepeatedHour, 1), addHours(beforeRepeatedHour, 2)), 0);
        qputenv("TZ", "America/Havana"); // clocks go forward at midnight there
        const auto restore = qScopeGuard([] { qputenv("TZ", "America/New_York"); });
        const QDate day(2024, 3, 10);
        QCOMPARE(addDays(day.startOfDay(), 1), day.addDays(1).startOfDay());
    }

    void datesAreCompared()
    {
        const auto morning = parseDate("2024-05-01 08:00"), evening = parseDate("2024-05-01 20:00"),
                   laterDay = parseDate("2024-05-03");
        QCOMPARE(dateCompare(morning, evening), 0);
        QCOMPARE(datetimeCompare(evening, morning), 1);
        QCOMPARE(datetimeCompare(morning, morning.addMSecs(1)), 0);
        QCOMPARE(max(morning, evening), morning);
        QCOMPARE(min(morning, evening), evening);
        QVERIFY(less(QVariant(), morning));
        QVERIFY(!less(morning, QVariant()));
        QVERIFY(less("2024-04-30", morning));
        QVERIFY(!less(morning, evening));
        QVERIFY(less(morning, evening, false));
        QVERIFY(isOverlaps(morning, laterDay, laterDay, parseDate("2024-05-05")));
        QVERIFY(!isOverlaps(morning, parseDate("2024-05-02"), laterDay, parseDate("2024-05-05")));
    }

    void serverTimeAdvancesBetweenReplies()
    {
        QVERIFY(std::abs(serverTime().secsTo(localTime())) < 5);
        setServerTimestamp(1704445200000);
        setServerTimestamp(0); // the timestamp of a fault without a reply from the server
        QCOMPARE(serverTime().toMSecsSinceEpoch(), 1704445200000);
        QCOMPARE(serverDateStr(YMD_NS), "20240105");
        // A date can be displayed without its year if it is less than half a year away from today, 2024-01-05.
        QVERIFY(canOmitYear(parseDate("2023-12-31")) && canOmitYear(parseDate("2024-06-30")));
        QVERIFY(!canOmitYear(parseDate("2023-01-05")) && !canOmitYear(parseDate("2024-12-31")));
        // The offset to the server's clock also applies to later times.
        QVERIFY(std::abs(toServerClockTime(localTime().addSecs(600)).secsTo(serverTime().addSecs(600))) < 5);
    }

    void newBusinessDateIsSignalled()
    {
        int signalCount = 0;
        const auto subscription = bizDate.onValueChanged([&] { ++signalCount; });
        bizDate = parseDate("2024-05-01");
        bizDate = parseDate("2024-05-01");
        QCOMPARE(signalCount, 1);
        QCOMPARE(formatDate(bizDate.value()), "2024-05-01");
    }
};

QTEST_GUILESS_MAIN(DateUtilsTest)
#include "date_utils.moc"
