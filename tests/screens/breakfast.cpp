#include "screens/breakfast/guest_door_card_reader.h"
#include "screens/breakfast/meal_windows.h"
#include "screens/breakfast/packages_blend_client.h"

#include "base/text/language.h"
#include "code_fixtures.h"
#include "hotel/calls/pending_request.h"
#include "peers/device_fixture.h"
#include "peers/hotel_fixture.h"
#include "ui/forms/form_dialog.h"
#include "ui/panels/the_alert.h"

#include <QLabel>
#include <QPushButton>
#include <QTemporaryDir>

// Guests place their door cards on the reader one after the other.
class BreakfastTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;
    std::unique_ptr<PracticeHotel> hotel;
    std::unique_ptr<PracticeDevices> practiceDevices;
    QWidget window;
    PackagesBlendClient *station = nullptr;

    static QPushButton *button(const QWidget *in, const char *text)
    {
        for (auto *button : in->findChildren<QPushButton *>())
            if (button->text() == Language::text(text) && button->isVisible())
                return button;
        return nullptr;
    }
    QString statusText() const
    {
        for (auto *label : station->findChildren<QLabel *>())
            if (label->property("styleClass").toString().startsWith("sign"))
                return label->text();
        return {};
    }
    void setCardOnReader(const QString &lockNumber)
    {
        practiceDevices->setSimulatedState(
            IntSocketUtil::DOORCARD, lockNumber.isEmpty() ? "card" : "card," + lockNumber + ",,,1,C" + lockNumber);
    }
    // Also waits until the reader has noticed that the card is gone.
    void removeCard()
    {
        setCardOnReader({});
        const auto previousCommandCount = practiceDevices->receivedCommands.size();
        QTRY_VERIFY(practiceDevices->receivedCommands.size() > previousCommandCount + 1);
    }
    // Reads cards more often than users can choose, to save time.
    void startContinuousReading()
    {
        button(station, "vuz_cycle_readcard")->click();
        station->findChild<GuestDoorCardReader *>()->startContinuousReading(std::chrono::milliseconds(5));
    }
    int recordedMealCount()
    {
        return hotel->database.queryValue("select cast(total(quantity) as int) from pos_bf_cost").toInt();
    }
    int countMealCharges()
    {
        return hotel->database.queryValue("select count(*) from account where ta_code = '2000'").toInt();
    }

private Q_SLOTS:
    void initTestCase()
    {
        QVERIFY(hotel = startHotelAndLogIn(temporaryFolder.path()));
        practiceDevices = startPracticeDevices(temporaryFolder.filePath("prints"), "fserver_doorcard");
        DeviceChannel::commandInterval = std::chrono::milliseconds(1);
        PackagesBlendClient::serverTimeout = std::chrono::minutes(1); // for busy machines
        for (const auto *item : {"check_and_use", "not_in_account"})
            setHotelOption("package", item, "T");
        PosBfStation mealStation;
        mealStation.taCode = TransactionCode::Breakfast;
        hotel->database.save(mealStation);

        window.resize(1024, 768);
        station = new PackagesBlendClient;
        Column{{station, 1}}.attachTo(&window);
        window.show();
        QTRY_COMPARE(statusText(), Language::text("meal_welcome"));
        startContinuousReading();
    }

    void twoHundredCardsAreRead()
    {
        QMap<QString, int> remainingMeals; // by room
        for (const auto &meal : hotel->database.queryRows("select rmno, quantity from meal_today"))
            remainingMeals[value(meal, "rmno").toString()] += value(meal, "quantity").toInt();
        const auto occupiedRooms =
            hotel->database.queryRows("select rmno from master_base where rmno <> '' and sta = 'I'");
        QVERIFY(remainingMeals.size() > 10 && occupiedRooms.size() > remainingMeals.size());
        const int postedMealsBefore = countMealCharges();
        int expectedMeals = 0, paidMeals = 0;
        for (int guest = 0; guest < 200; ++guest) {
            if (guest % 10 == 9) { // a card from another hotel
                setCardOnReader("77" + QString::number(guest));
                QTRY_VERIFY(statusText().contains(Language::text("no_room_no")));
                continue;
            }
            const auto room = value(occupiedRooms[guest * 7 % occupiedRooms.size()], "rmno").toString();
            setCardOnReader("0" + room);
            if (remainingMeals[room] > 0) {
                const auto answer = Language::text("meal_eaten", room, 1, --remainingMeals[room]);
                QTRY_COMPARE(statusText(), answer);
                ++expectedMeals;
            } else {
                // One in five of these guests pays for the meal.
                const bool needsPayment = guest % 5 == 0;
                QPushButton *answer = nullptr;
                QTRY_VERIFY(answer = button(&window, needsPayment ? "yesLabel" : "noLabel"));
                QVERIFY(statusText().startsWith(room));
                setCardOnReader("0" +
                                value(occupiedRooms[0], "rmno").toString()); // the next guest already places a card
                QTest::qWait(20);
                setCardOnReader("0" + room);
                answer->click();
                QTRY_VERIFY(statusText().startsWith(room) && statusText().contains(needsPayment ? "✓" : "✗"));
                paidMeals += needsPayment;
            }
            QCOMPARE(recordedMealCount(), expectedMeals);
            QCOMPARE(countMealCharges() - postedMealsBefore, paidMeals);
            if (guest % 25 == 0) { // the card stays on the reader
                QTest::qWait(60);
                QCOMPARE(recordedMealCount(), expectedMeals);
            }
        }
        QVERIFY(expectedMeals > 10 && paidMeals > 5);
    }

    // The server booked the meal, but its reply was lost.
    void lostReplyCountsMealOnce()
    {
        hotel->database.run("delete from pos_bf_cost");
        const auto room =
            hotel->database.queryValue("select rmno from meal_today where quantity = '2' and sta = 'I'").toString();
        setCardOnReader({});
        failNextCall(*hotel, "readDoorcardMapbyLockNo", "cut");
        failNextCall(*hotel, "breakFastUsed", "cut");
        setCardOnReader("0" + room);
        QTRY_COMPARE(statusText(), Language::text("meal_eaten", room, 1, 1));
        QCOMPARE(recordedMealCount(), 1);
        removeCard();
        setCardOnReader("0" + room); // the other guest of the room
        QTRY_COMPARE(statusText(), Language::text("meal_eaten", room, 1, 0));
        QCOMPARE(recordedMealCount(), 2);
    }

    void undoneMealClearsStatus()
    {
        const auto room = statusText().section(u' ', 0, 0);
        QPushButton *undoButton = nullptr, *yesButton = nullptr;
        QTRY_VERIFY((undoButton = button(station, "meal_take_back")) && undoButton->isEnabled());
        undoButton->click();
        QTRY_VERIFY(yesButton = button(&window, "yesLabel"));
        yesButton->click();
        QTRY_COMPARE(statusText(), Language::text("meal_welcome"));
        removeCard();
        setCardOnReader("0" + room);
        QTRY_COMPARE(statusText(), Language::text("meal_eaten", room, 1, 0));
    }

    void removedCardClearsRoom()
    {
        auto *field = station->findChild<QLineEdit *>();
        QCOMPARE(field->text(), statusText().section(u' ', 0, 0));
        setCardOnReader({});
        QTRY_COMPARE(field->text(), "");
        QTest::keyClicks(field, "20"); // a guest without a card
        removeCard();
        QCOMPARE(field->text(), "20");
        QTest::keyClicks(field, "\b\b");
    }

    // The card was being read when the user stopped reading, and is still there when reading continues.
    void cardLeftOnReaderIsNotReadAgain()
    {
        setCardOnReader(
            "0" + hotel->database.queryValue("select rmno from meal_today where quantity > quantity_used and sta = 'I'")
                      .toString());
        const int mealsBefore = recordedMealCount();
        QTRY_COMPARE(recordedMealCount(), mealsBefore + 1);
        const auto previousCommandCount = practiceDevices->receivedCommands.size();
        practiceDevices->setSimulatedState(IntSocketUtil::DOORCARD, "slow");
        QTRY_VERIFY(practiceDevices->receivedCommands.size() > previousCommandCount);
        button(station, "vuz_stop")->click();
        practiceDevices->setSimulatedState(IntSocketUtil::DOORCARD, "done");
        QTest::qWait(200);
        startContinuousReading();
        QTest::qWait(200);
        QVERIFY(!button(&window, "noLabel"));
        QCOMPARE(recordedMealCount(), mealsBefore + 1);
    }

    // The guest comes again after a request without a reply. The meal must be booked exactly once.
    void lostRequestIsRepeated()
    {
        const auto meal =
            hotel->database.queryRows("select * from meal_today where quantity > quantity_used and sta = 'I'")[0];
        const auto room = value(meal, "rmno").toString();
        PendingRequest lostRequest;
        lostRequest.subject = "meal of " + value(meal, "accnt").toString() + ' ' + value(meal, "code").toString();
        lostRequest.key = "earlier";
        lostRequest.what = QVariantMap{
            {"accnt", value(meal, "accnt")}, {"rmno", room}, {"code", value(meal, "code")}, {"quantity", "1"}};
        lostRequest.last = 1e6; // no meal has a higher id, so the request hasn't arrived
        lostRequest.sentAt = QDateTime::currentDateTime().addSecs(-600);
        lostRequest.until = QDateTime::currentDateTime().addSecs(-60);
        lostRequest.program = QCoreApplication::applicationPid();
        lostRequest.save();
        const int mealsBefore = recordedMealCount();
        removeCard();
        setCardOnReader("0" + room);
        const auto isMealGranted = [&] { return statusText().startsWith(room) && statusText().contains("✓"); };
        QTRY_VERIFY(isMealGranted());
        QCOMPARE(recordedMealCount(), mealsBefore + 1);

        lostRequest.last = 0; // now the last meal counts as the result of this request
        lostRequest.save();
        removeCard();
        setCardOnReader("0" + room);
        QTRY_VERIFY(!PendingRequest::find(lostRequest.subject));
        QTRY_VERIFY(isMealGranted());
        QCOMPARE(recordedMealCount(), mealsBefore + 1);
    }

    void pointsAreDeductedFromGuestsCard()
    {
        QList<MealPayment> payments;
        promptMealPayment("210", {"M10010"}, false, {this, [&](const MealPayment &payment) { payments += payment; }},
                          {});
        auto *dialog = window.findChild<FormDialog *>();
        QVERIFY(dialog);
        for (const auto &[card, points] :
             {std::pair("M10010", -20.), {"V80001", 20.}, {"M10010", 1e8}, {"M10010", 20.}}) {
            QCOMPARE(payments.size(), 0);
            dialog->fields->set("card", card);
            dialog->fields->set("points", points);
            button(&window, "okLabel")->click();
            waitForReplies();
        }
        QTRY_COMPARE(payments.size(), 1);
        QCOMPARE(payments[0].points, Num(20));
    }

    void missingReaderIsReported()
    {
        practiceDevices->close();
        practiceDevices->setSimulatedState(IntSocketUtil::DOORCARD, "close");
        const auto showsText = [&](const QString &part) {
            return std::ranges::any_of(station->findChildren<QLabel *>(),
                                       [&](auto *label) { return label->isVisible() && label->text().contains(part); });
        };
        QTRY_VERIFY_WITH_TIMEOUT(showsText("206"), 20000);
    }
};

QTEST_MAIN(BreakfastTest)
#include "breakfast.moc"
