#include "screens/breakfast/meal_card_reader.h"
#include "screens/breakfast/meal_windows.h"
#include "screens/breakfast/packages_blend_client.h"

#include "base/text/language.h"
#include "hotel/calls/underway.h"
#include "own_codes.h"
#include "peers/open_devices.h"
#include "peers/open_hotel.h"
#include "ui/forms/form_dialog.h"
#include "ui/panels/the_alert.h"

#include <QLabel>
#include <QPushButton>
#include <QTemporaryDir>

// A morning at the breakfast station: guests lay their cards on the encoder, one after the other.
class BreakfastTest : public QObject
{
    Q_OBJECT

    QTemporaryDir folder;
    std::unique_ptr<PracticeHotel> hotel;
    std::unique_ptr<PracticeDevices> devices;
    QWidget window;
    PackagesBlendClient *station = nullptr;

    static QPushButton *button(const QWidget *in, const char *text)
    {
        for (auto *button : in->findChildren<QPushButton *>())
            if (button->text() == Language::text(text) && button->isVisible())
                return button;
        return nullptr;
    }
    QString sign() const
    {
        for (auto *label : station->findChildren<QLabel *>())
            if (label->property("look").toString().startsWith("sign"))
                return label->text();
        return {};
    }
    void lay(const QString &lock) { devices->tell("206", lock.isEmpty() ? "card" : "card," + lock + ",,,1,C" + lock); }
    // Until the reader has seen that it is gone.
    void takeAway()
    {
        lay({});
        const auto asked = devices->received.size();
        QTRY_VERIFY(devices->received.size() > asked + 1);
    }
    int eaten() { return hotel->store.cell("select cast(total(quantity) as int) from pos_bf_cost").toInt(); }
    int posted() { return hotel->store.cell("select count(*) from account where ta_code = '2000'").toInt(); }

private Q_SLOTS:
    void initTestCase()
    {
        QVERIFY(hotel = openHotel(folder.path()));
        devices = openDevices(folder.filePath("prints"), "fserver_doorcard");
        DeviceChannel::pause = std::chrono::milliseconds(1);
        MealCardReader::second = std::chrono::milliseconds(5);
        PackagesBlendClient::longestWait = std::chrono::minutes(1); // a busy machine may take longer than the hotel
        for (const auto *item : {"check_and_use", "not_in_account"})
            setOption("package", item, "T");
        PosBfStation place;
        place.taCode = "2000";
        hotel->store.save(place);

        window.resize(1024, 768);
        station = new PackagesBlendClient;
        Column{{station, 1}}.attachTo(&window);
        window.show();
        QTRY_COMPARE(sign(), Language::text("meal_welcome"));
        button(station, "vuz_cycle_readcard")->click();
    }

    void twoHundredCards()
    {
        QMap<QString, int> left; // by room
        for (const auto &meal : hotel->store.rows("select rmno, quantity from meal_today"))
            left[value(meal, "rmno").toString()] += value(meal, "quantity").toInt();
        const auto taken = hotel->store.rows("select rmno from master_base where rmno <> '' and sta = 'I'");
        QVERIFY(left.size() > 10 && taken.size() > left.size());
        const int before = posted();
        int expected = 0, paid = 0;
        for (int guest = 0; guest < 200; ++guest) {
            if (guest % 10 == 9) { // a key from elsewhere
                lay("77" + QString::number(guest));
                QTRY_VERIFY(sign().contains(Language::text("no_room_no")));
                continue;
            }
            const auto room = value(taken[guest * 7 % taken.size()], "rmno").toString();
            lay("0" + room);
            if (left[room] > 0) {
                const auto answer = LanguageUtil::getMessage(Language::text("meal_eaten"), room, 1, --left[room]);
                QTRY_COMPARE(sign(), answer);
                ++expected;
            } else {
                // One in five pays for it.
                const bool pays = guest % 5 == 0;
                QPushButton *answer = nullptr;
                QTRY_VERIFY(answer = button(&window, pays ? "yesLabel" : "noLabel"));
                QVERIFY(sign().startsWith(room));
                lay("0" + value(taken[0], "rmno").toString()); // the next one doesn't wait
                QTest::qWait(20);
                lay("0" + room);
                answer->click();
                QTRY_VERIFY(sign().startsWith(room) && sign().contains(pays ? "✓" : "✗"));
                paid += pays;
            }
            QCOMPARE(eaten(), expected);
            QCOMPARE(posted() - before, paid);
            if (guest % 25 == 0) { // it is left there
                QTest::qWait(60);
                QCOMPARE(eaten(), expected);
            }
        }
        QVERIFY(expected > 10 && paid > 5);
    }

    // What the hotel did although its answer was lost counts once.
    void aLostAnswer()
    {
        hotel->store.run("delete from pos_bf_cost");
        const auto room =
            hotel->store.cell("select rmno from meal_today where quantity = '2' and sta = 'I'").toString();
        lay({});
        trouble(*hotel, "readDoorcardMapbyLockNo", "cut");
        trouble(*hotel, "breakFastUsed", "cut");
        lay("0" + room);
        QTRY_COMPARE(sign(), LanguageUtil::getMessage(Language::text("meal_eaten"), room, 1, 1));
        QCOMPARE(eaten(), 1);
        takeAway();
        lay("0" + room); // the other guest of the room
        QTRY_COMPARE(sign(), LanguageUtil::getMessage(Language::text("meal_eaten"), room, 1, 0));
        QCOMPARE(eaten(), 2);
    }

    // The sign doesn't go on saying that the guest has eaten.
    void aMealIsTakenBack()
    {
        const auto room = sign().section(u' ', 0, 0);
        QPushButton *takeBack = nullptr, *yes = nullptr;
        QTRY_VERIFY((takeBack = button(station, "meal_take_back")) && takeBack->isEnabled());
        takeBack->click();
        QTRY_VERIFY(yes = button(&window, "yesLabel"));
        yes->click();
        QTRY_COMPARE(sign(), Language::text("meal_welcome"));
        takeAway();
        lay("0" + room);
        QTRY_COMPARE(sign(), LanguageUtil::getMessage(Language::text("meal_eaten"), room, 1, 0));
    }

    void theRoomGoesWithItsCard()
    {
        auto *field = station->findChild<QLineEdit *>();
        QCOMPARE(field->text(), sign().section(u' ', 0, 0));
        lay({});
        QTRY_COMPARE(field->text(), "");
        QTest::keyClicks(field, "20"); // whoever comes without one
        takeAway();
        QCOMPARE(field->text(), "20");
        QTest::keyClicks(field, "\b\b");
    }

    // It was just read once more when the reading was stopped, and lies there when it goes on.
    void theCardIsStillThere()
    {
        lay("0" +
            hotel->store.cell("select rmno from meal_today where quantity > quantity_used and sta = 'I'").toString());
        const int before = eaten();
        QTRY_COMPARE(eaten(), before + 1);
        const auto asked = devices->received.size();
        devices->tell("206", "slow");
        QTRY_VERIFY(devices->received.size() > asked);
        button(station, "vuz_stop")->click();
        devices->tell("206", "done");
        QTest::qWait(200);
        button(station, "vuz_cycle_readcard")->click();
        QTest::qWait(200);
        QVERIFY(!button(&window, "noLabel"));
        QCOMPARE(eaten(), before + 1);
    }

    // A guest was told to ask again. What never got there is eaten now, and what did counts once.
    void aLostRequest()
    {
        const auto meal = hotel->store.rows("select * from meal_today where quantity > quantity_used and sta = 'I'")[0];
        const auto room = value(meal, "rmno").toString();
        Underway lost;
        lost.subject = "meal of " + value(meal, "accnt").toString() + ' ' + value(meal, "code").toString();
        lost.key = "earlier";
        lost.what = QVariantMap{
            {"accnt", value(meal, "accnt")}, {"rmno", room}, {"code", value(meal, "code")}, {"quantity", "1"}};
        lost.last = 1e6;
        lost.sentAt = QDateTime::currentDateTime().addSecs(-600);
        lost.until = QDateTime::currentDateTime().addSecs(-60);
        lost.program = QCoreApplication::applicationPid();
        lost.keep();
        const int before = eaten();
        takeAway();
        lay("0" + room);
        const auto mayEat = [&] { return sign().startsWith(room) && sign().contains("✓"); };
        QTRY_VERIFY(mayEat());
        QCOMPARE(eaten(), before + 1);

        lost.last = 0;
        lost.keep();
        takeAway();
        lay("0" + room);
        QTRY_VERIFY(!Underway::of(lost.subject));
        QTRY_VERIFY(mayEat());
        QCOMPARE(eaten(), before + 1);
    }

    void pointsComeFromTheGuestsOwnCard()
    {
        QList<PointPayment> chosen;
        askForPoints("210", {"M10010"}, false, {this, [&](const PointPayment &payment) { chosen += payment; }}, {});
        auto *dialog = window.findChild<FormDialog *>();
        QVERIFY(dialog);
        for (const auto &[card, points] :
             {std::pair("M10010", -20.), {"V80001", 20.}, {"M10010", 1e8}, {"M10010", 20.}}) {
            QCOMPARE(chosen.size(), 0);
            dialog->fields->set("card", card);
            dialog->fields->set("points", points);
            button(&window, "okLabel")->click();
            QTest::qWait(300);
        }
        QTRY_COMPARE(chosen.size(), 1);
        QCOMPARE(chosen[0].points, Num(20));
    }

    void aReaderThatIsGone()
    {
        devices->close();
        devices->tell("206", "close");
        const auto says = [&](const QString &part) {
            return std::ranges::any_of(station->findChildren<QLabel *>(),
                                       [&](auto *label) { return label->isVisible() && label->text().contains(part); });
        };
        QTRY_VERIFY_WITH_TIMEOUT(says("206"), 20000);
    }
};

QTEST_MAIN(BreakfastTest)
#include "breakfast.moc"
