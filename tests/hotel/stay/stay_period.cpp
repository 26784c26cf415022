#include "hotel/stay/stay_period.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/stay/stay_parts.h"

#include <QTest>

static QDateTime parseTime(const char *text) { return QDateTime::fromString(text, "MM-dd HH:mm").addYears(124); }

class StayPeriodTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void initTestCase() { qputenv("TZ", "America/New_York"); } // clocks go forward on 10 March 2024 at 2:00

    void departureFollowsArrivalAndNights_data()
    {
        QTest::addColumn<QDateTime>("arr");
        QTest::addColumn<int>("nights");
        QTest::addColumn<QDateTime>("dep");
        QTest::addRow("one night keeps the hour") << parseTime("05-01 15:00") << 1 << parseTime("05-02 12:00");
        QTest::addRow("over a month's end") << parseTime("05-30 15:00") << 3 << parseTime("06-02 12:00");
        QTest::addRow("departure isn't before the arrival")
            << parseTime("05-01 15:00") << 0 << parseTime("05-01 23:59");
        QTest::addRow("arrives in the morning") << parseTime("05-01 08:00") << 0 << parseTime("05-01 12:00");
    }
    void departureFollowsArrivalAndNights()
    {
        QFETCH(QDateTime, arr);
        QFETCH(int, nights);
        QFETCH(QDateTime, dep);
        StayPeriod stay{arr, parseTime("05-09 12:00")};
        stay.setNights(nights);
        QCOMPARE(stay.dep, dep);
        QCOMPARE(stay.nights(), nights);
    }

    void departureInSkippedHourIsMovedForward()
    {
        StayPeriod stay{parseTime("03-08 15:00"), parseTime("03-09 02:30")};
        stay.setNights(2);
        QCOMPARE(stay.dep, parseTime("03-10 03:30"));
    }

    void arrivalIsNeverInThePast()
    {
        const auto now = parseTime("05-03 14:00");
        StayPeriod stay{now, parseTime("05-04 12:00")};
        stay.setArrivalAndAdjustDeparture(parseTime("05-01 10:00"), now);
        QCOMPARE(stay.arr, now);
        stay.setArrivalAndAdjustDeparture(parseTime("05-06 10:00"), now);
        QCOMPARE(stay.dep, parseTime("05-07 12:00"));
    }

    // Starts with a stay from the 3rd to the 5th. Each number is a new arrival, "n4" a number of nights, "d23" a
    // departure.
    void changedArrivalKeepsChosenLength_data()
    {
        QTest::addColumn<QString>("typed");
        QTest::addColumn<QString>("stay");
        QTest::newRow("a day later") << "4"
                                     << "4-5";
        QTest::newRow("past the departure") << "9"
                                            << "9-10";
        QTest::newRow("mistyped arrival") << "20 4"
                                          << "4-5";
        QTest::newRow("two mistyped arrivals") << "20 25 6"
                                               << "6-7";
        QTest::newRow("nights typed before the arrival") << "n4 9"
                                                         << "9-13";
        QTest::newRow("nights typed after a mistyped arrival") << "20 n3 4"
                                                               << "4-7";
        QTest::newRow("departure typed after a mistyped arrival") << "20 d23 4"
                                                                  << "4-23";
    }
    void changedArrivalKeepsChosenLength()
    {
        QFETCH(QString, typed);
        StayPeriod stay{parseTime("05-03 18:00"), parseTime("05-05 12:00")};
        SelectedStayLength length;
        const auto timeOn = [](int day, int hour) {
            return parseTime("05-01 00:00").addDays(day - 1).addSecs(hour * 3600);
        };
        for (const auto &key : typed.split(u' ')) {
            const int number = key.mid(key[0].isLetter()).toInt();
            if (key[0] == u'n') {
                length = {.nights = number};
                stay.setNights(number);
            } else if (key[0] == u'd') {
                length = {};
                stay.dep = timeOn(number, 12);
            } else {
                length.setArrivalAndKeepLength(stay, timeOn(number, 18), parseTime("05-03 14:00"), {});
            }
        }
        QTEST(QStringLiteral("%1-%2").arg(stay.arr.date().day()).arg(stay.dep.date().day()), "stay");
    }

    // The user may begin a check-in at night, leave it unfinished in the tray, and finish it the next day.
    void lateCheckInKeepsLengthOfStay_data()
    {
        QTest::addColumn<QString>("typedStay"); // arrival and departure
        QTest::addColumn<QString>("now");
        QTest::addColumn<QString>("kind");
        QTest::addColumn<QString>("dep");
        const auto addRow = [](const char *name, const char *typedStay, const char *now, const char *kind,
                               const char *dep) { QTest::newRow(name) << typedStay << now << kind << dep; };
        addRow("the same evening", "05-01 21:00-05-02 12:00", "05-01 22:30", "", "05-02 12:00");
        addRow("after midnight", "05-01 23:50-05-02 12:00", "05-02 00:10", "night ending", "05-02 12:00");
        addRow("the next day", "05-01 23:00-05-03 12:00", "05-02 10:00", "", "05-04 12:00");
        addRow("in the small hours, then after noon", "05-02 05:00-05-02 12:00", "05-02 14:00", "", "05-03 12:00");
        addRow("by the hour", "05-01 20:00-05-01 23:00", "05-02 10:00", "hours", "05-02 13:00");
        addRow("by the hour and a half", "05-01 20:00-05-01 21:30", "05-02 10:00", "hours", "05-02 11:30");
        addRow("before the room opens", "05-02 14:00-05-02 18:00", "05-02 13:00", "hours", "05-02 18:00");
    }
    void lateCheckInKeepsLengthOfStay()
    {
        QFETCH(QString, typedStay);
        QFETCH(QString, now);
        QFETCH(QString, kind);
        StayPeriod stay{parseTime(qPrintable(typedStay.first(11))), parseTime(qPrintable(typedStay.last(11)))};
        stay.moveToActualArrival(parseTime(qPrintable(now)), kind == "hours", kind == "night ending");
        QFETCH(QString, dep);
        QCOMPARE(stay.dep, parseTime(qPrintable(dep)));
        QVERIFY(stay.arr >= parseTime(qPrintable(now)));
    }

    // The guest has checked out and comes back. The business date is the 4th.
    void reinstatedStayListsNightsSinceCheckOut_data()
    {
        QTest::addColumn<QString>("rsvClass");
        QTest::addColumn<QDateTime>("left");
        QTest::addColumn<QString>("nights");
        QTest::addRow("left after midnight, before the night audit") << "F" << parseTime("05-04 05:12") << "";
        QTest::addRow("left yesterday") << "F" << parseTime("05-03 11:00") << "2024-05-03";
        QTest::addRow("left several nights ago") << "F" << parseTime("04-30 11:00") << "2024-04-30 – 2024-05-03";
        QTest::addRow("by the hour") << "D" << parseTime("05-03 11:00") << "";
    }
    void reinstatedStayListsNightsSinceCheckOut()
    {
        QFETCH(QString, rsvClass);
        QFETCH(QDateTime, left);
        QFETCH(QString, nights);
        DateUtils::bizDate = parseTime("05-04 00:00");
        MasterBase stay;
        stay.rsvClass = rsvClass;
        QCOMPARE(unchargedNightsNotice(stay, left), nights.isEmpty() ? "" : Language::text("nights_to_check", nights));
    }

    void onlyNewPastDepartureNeedsConfirmation_data()
    {
        QTest::addColumn<QString>("sta");
        QTest::addColumn<QDateTime>("before");
        QTest::addColumn<QDateTime>("now");
        QTest::addColumn<bool>("isAsked");
        const auto noon = parseTime("05-02 12:00");
        QTest::addRow("4:00 typed instead of 16:00") << "I" << noon << parseTime("05-02 04:00") << true;
        QTest::addRow("departure in the afternoon") << "I" << noon << parseTime("05-02 16:00") << false;
        QTest::addRow("another change of an overdue guest") << "I" << noon << noon.addSecs(7) << false;
        QTest::addRow("another day, at the usual hour") << "I" << noon.addDays(-1) << noon << false;
        QTest::addRow("a reservation") << "R" << noon << parseTime("05-02 04:00") << false;
        QTest::addRow("a new guest") << "I" << QDateTime() << parseTime("05-02 04:00") << false;
    }
    void onlyNewPastDepartureNeedsConfirmation()
    {
        QFETCH(QString, sta);
        QFETCH(QDateTime, before);
        QFETCH(QDateTime, now);
        const auto clock = DateUtils::serverTime();
        const auto restore = qScopeGuard([clock] { DateUtils::setServerTimestamp(clock.toMSecsSinceEpoch()); });
        DateUtils::setServerTimestamp(parseTime("05-02 14:00").toMSecsSinceEpoch());
        MasterBase stay, typed;
        stay.sta = typed.sta = sta;
        stay.dep = before;
        typed.dep = now;
        QTEST(!pastDepartureTimeQuestion(typed, stay).isEmpty(), "isAsked");
    }

    void startedHoursAreCharged()
    {
        StayPeriod stay{parseTime("05-01 10:00"), parseTime("05-01 13:20")};
        QCOMPARE(stay.hoursRoundedUp(), 4);
        stay.setHours(3);
        QCOMPARE(stay.dep, parseTime("05-01 13:00"));
        stay.setDepartureTimeAfterArrival({15, 0});
        QCOMPARE(stay.dep, parseTime("05-01 15:00"));
        stay.setDepartureTimeAfterArrival({1, 0}); // 1:00 is after midnight, so the guest leaves on the next day
        QCOMPARE(stay.dep, parseTime("05-02 01:00"));
    }

    void hourlyRoomsHaveOpeningHours()
    {
        const QString windows = "08:00-12:00,14:00-18:00";
        QVERIFY(isInHourlyRentalWindows(windows, {12, 0}));
        QVERIFY(!isInHourlyRentalWindows(windows, {13, 0}));
        QVERIFY(isInHourlyRentalWindows(windows, {14, 0}));
        for (const auto *unlimited : {"", "08:00", "8 to 12"})
            QVERIFY(isInHourlyRentalWindows(unlimited, {3, 0}));
    }
};

QTEST_APPLESS_MAIN(StayPeriodTest)
#include "stay_period.moc"
