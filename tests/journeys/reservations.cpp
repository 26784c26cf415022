#include "journey.h"

// An agent on the telephone, without the mouse.
class ReservationsJourney : public QObject
{
    Q_OBJECT

    static bool begin(Journey &journey)
    {
        journey.type("lin\tmivo\n");
        if (!journey.shows("R10108"))
            return false;
        journey.key("Ctrl+R");
        return journey.goTo(journey.text("inlive_days_colon"));
    }
    static bool rooms(Journey &journey, const QString &rmtype, const QString &count)
    {
        if (!journey.goTo(journey.text("resrv_rooms_colon")))
            return false;
        journey.type(count + '\t');
        if (!journey.goTo(journey.text("room_type_colon")))
            return false;
        journey.type(rmtype + '\t');
        return journey.goTo(journey.text("room_rate_type"));
    }
    // The last Tab of the sales codes saves.
    static bool booked(Journey &journey, const QString &name)
    {
        journey.key("Alt+2");
        if (!journey.goTo(journey.text("res_p_colon")))
            return false;
        journey.type(name + '\t');
        if (!journey.goTo(journey.text("cellphone_colon")))
            return false;
        journey.type("13900011122\t");
        journey.picture("booker");
        if (!journey.goTo(journey.text("card_sale_paycode")))
            return false;
        journey.picture("sales");
        journey.key("Tab");
        return journey.shows(journey.text("deposit_take"));
    }

private Q_SLOTS:
    void aCompanyReserves_data()
    {
        QTest::addColumn<QString>("company");
        QTest::addRow("zh_CN") << "北岸机械";
        QTest::addRow("en_US") << "北岸机械";
    }
    void aCompanyReserves()
    {
        const QString language = QTest::currentDataTag();
        Journey journey("reserve-" + language, language);
        QVERIFY(begin(journey));
        QElapsedTimer phone;
        phone.start();
        journey.type("2\t");
        QVERIFY(rooms(journey, "ST", "2"));
        journey.type("C\t");
        QVERIFY(journey.goTo(journey.text("cmp_colon")));
        journey.type("2");
        QTest::qWait(500);
        journey.type("\n");
        QVERIFY(journey.shows("330.00"));
        journey.picture("block");
        journey.key("Alt+A");
        QVERIFY(journey.goTo(journey.text("room_type_colon")));
        journey.type("SU\t");
        QVERIFY(journey.shows("755.00"));
        journey.picture("blocks");
        QVERIFY(booked(journey, "Ada Brook"));
        QVERIFY(phone.elapsed() < 60000);
        journey.picture("saved");
    }
};

QTEST_GUILESS_MAIN(ReservationsJourney)
#include "reservations.moc"
