#include "open_devices.h"
#include "open_hotel.h"

#include "base/text/language.h"
#include "hotel/doorcard/card_desk.h"
#include "local/store/storage.h"
#include "remote/http.h"

#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>

// What the encoder did is what the books say, whatever breaks off on the way.
class DoorCardsTest : public QObject
{
    Q_OBJECT

    QTemporaryDir folder;
    std::unique_ptr<PracticeHotel> hotel;
    std::unique_ptr<PracticeDevices> devices;
    CardDesk *desk = nullptr;
    QStringList told, texts; // titles and texts of what the user was told and asked
    std::function<CardDesk::Answer(const QString &title)> answer; // a yes, without it

    DoorcardMakeDto guest(const QString &room)
    {
        const auto row = hotel->store.objects("select * from card_guest where rmno = ? and sta = 'I'", {room}).value(0);
        return toRecord<DoorcardMakeDto>(row);
    }
    QString roomInHouse(int number)
    {
        return hotel->store
            .cell("select rmno from master_base where sta = 'I' and rmno <> '' and master_id = id order by rmno limit "
                  "1 offset ?",
                  {number})
            .toString();
    }
    int recorded(const QString &room)
    {
        return hotel->store.cell("select coalesce(sum(num), 0) from doorcard_log where rmno = ?", {room}).toInt();
    }
    QString title(const char *key) const { return Language::text(QLatin1String(key)); }

private Q_SLOTS:
    void initTestCase()
    {
        setStorageFolder(folder.path());
        Language::setLocale("en_US");
        DeviceChannel::pause = std::chrono::milliseconds(5);
        devices = openDevices(folder.path(), "fserver_doorcard");
        QVERIFY(hotel = openHotel(folder.path()));
        CardDesk::ask = [this](const CardDesk::Question &question, const CardDesk::Answered &answered) {
            told += question.title;
            texts += question.text;
            const auto said = answer ? answer(question.title) : CardDesk::Yes;
            QTimer::singleShot(0, this, [=] { answered(said); });
        };
        desk = CardDesk::desk();
    }
    void init()
    {
        hotel->store.run("delete from doorcard_log");
        hotel->store.run("delete from doorcard_business");
        devices->tell("206", "works");
        devices->tell("206", "card");
        devices->received.clear();
        CardEncoder::patience = std::chrono::seconds(30);
        desk->rules = {};
        desk->rules.serial = "1";
        desk->encoder.place.reset();
        told.clear();
        texts.clear();
        answer = {};
    }

    void aCardAndItsCopy()
    {
        const auto room = roomInHouse(0);
        auto card = guest(room);
        desk->make({card}, {});
        QTRY_VERIFY(!desk->isBusy());
        card.cardType = false;
        desk->make({card}, {});
        QTRY_VERIFY(!desk->isBusy());
        QCOMPARE(recorded(room), 2);
        QCOMPARE(told, QStringList(2, title("write_card_success")));
        QVERIFY(texts[0].startsWith(title("door_card_new")) && texts[1].startsWith(title("door_card_copied")));
        const auto written = devices->received.filter("206|10|");
        QCOMPARE(written.size(), 2);
        QCOMPARE(written[0].section('|', 2, 4), room + "|0" + room + "|1");
        QCOMPARE(written[0].section('|', 8, 8), "2"); // the next lot
        QCOMPARE(written[1].section('|', 4, 4) + written[1].section('|', 8, 8), "21");
    }

    void theEncoderDiesInTheMiddle()
    {
        QList<DoorcardMakeDto> cards{guest(roomInHouse(0)), guest(roomInHouse(1)), guest(roomInHouse(2))};
        bool died = false;
        answer = [&](const QString &title) {
            if (title == this->title("write_card_success") && !std::exchange(died, true))
                devices->tell("206", "close");
            else if (title == Language::infoAlert())
                devices->tell("206", "works");
            return CardDesk::Yes;
        };
        desk->make(cards, {});
        QTRY_VERIFY(!desk->isBusy());
        QCOMPARE(told.count(Language::infoAlert()), 1);
        for (const auto &card : cards)
            QCOMPARE(recorded(card.rmno), 1);
    }

    void aLateCardBelongsToItsGuest()
    {
        const auto first = guest(roomInHouse(0)), second = guest(roomInHouse(1));
        CardEncoder::patience = std::chrono::milliseconds(100);
        answer = [](const QString &) { return CardDesk::Cancel; };
        devices->tell("206", "slow");
        desk->make({first}, {});
        QTRY_VERIFY(!desk->isBusy());
        QCOMPARE(recorded(first.rmno), 0);
        devices->tell("206", "works");
        CardEncoder::patience = std::chrono::seconds(30);
        desk->make({second}, {});
        QTRY_COMPARE(recorded(second.rmno), 1);
        QCOMPARE(recorded(first.rmno), 0);
        devices->tell("206", "done");
        QTRY_COMPARE(told.count(title("write_card_success")), 2);
        QCOMPARE(recorded(first.rmno), 1);
        QCOMPARE(recorded(second.rmno), 1);
    }

    // The card may lie on the encoder and open the room.
    void aLostConnectionDoesNotSayThatNothingWasMade()
    {
        const auto card = guest(roomInHouse(0));
        answer = [](const QString &) { return CardDesk::Cancel; };
        for (const auto *trouble : {"fail", "lose"}) {
            devices->tell("206", trouble);
            desk->make({card}, {});
            QTRY_VERIFY(!desk->isBusy());
        }
        QCOMPARE(told, QStringList({title("write_card_error"), Language::infoAlert()}));
    }

    void aCardForAnotherDoor()
    {
        const auto card = guest(roomInHouse(0));
        devices->tell("206", "wrong");
        desk->make({card}, {});
        QTRY_VERIFY(!desk->isBusy());
        QTRY_COMPARE(told, QStringList(title("write_card_error")));
        QCOMPARE(recorded(card.rmno), 0);
        QCOMPARE(recorded("808"), 1);
    }

    void anotherCardIsLaidDownMeanwhile()
    {
        desk->rules.isDirect = true;
        desk->encoder.place = {"127.0.0.1", devices->serverPort()};
        const auto first = guest(roomInHouse(0)), second = guest(roomInHouse(1));
        desk->make({first}, {});
        QTRY_VERIFY(!desk->isBusy());
        devices->tell("206", "close");
        answer = [&](const QString &) {
            devices->tell("206", "works");
            return CardDesk::Yes;
        };
        desk->make({second}, {}); // the card of the first still lies there
        QTRY_VERIFY(!desk->isBusy());
        QCOMPARE(recorded(first.rmno), 1);
        QCOMPARE(recorded(second.rmno), 0);
    }

    void aRecordIsSentAgain()
    {
        const auto card = guest(roomInHouse(0));
        trouble(*hotel, "singalDoorcardMake");
        desk->make({card}, {});
        QTRY_VERIFY(!desk->isBusy());
        QTRY_COMPARE(told, QStringList({title("write_card_fail"), title("write_card_success")}));
        QCOMPARE(recorded(card.rmno), 1);
    }

    // Directly, that ends the run.
    void aRecordIsGivenUp_data() { cardsAreReadAndCancelled_data(); }
    void aRecordIsGivenUp()
    {
        QFETCH(bool, direct);
        if (direct) {
            desk->rules.isDirect = true;
            desk->encoder.place = {"127.0.0.1", devices->serverPort()};
        }
        answer = [this](const QString &title) {
            return title == this->title("write_card_fail") ? CardDesk::Cancel : CardDesk::Yes;
        };
        const auto second = guest(roomInHouse(1));
        trouble(*hotel, direct ? "writeMainCardByNew" : "singalDoorcardMake");
        desk->make({guest(roomInHouse(0)), second}, {});
        QTRY_VERIFY(!desk->isBusy());
        QCOMPARE(told.count(title("write_card_success")), direct ? 0 : 2);
        QCOMPARE(recorded(second.rmno), direct ? 0 : 1);
    }

    void aCopyLeavesTheHotelsLot()
    {
        desk->rules.serial = "2";
        desk->rules.keepsLot = true;
        hotel->store.run("insert into sys_option(catalog, item, set_value) values ('interface', "
                         "'doorcard_serial_number', '120')");
        QList<DoorcardMakeDto> cards{guest(roomInHouse(0)), guest(roomInHouse(1)), guest(roomInHouse(0)),
                                     guest(roomInHouse(2))};
        cards[2].cardType = false;
        for (const auto &card : cards) {
            desk->make({card}, {});
            QTRY_VERIFY(!desk->isBusy());
        }
        QList<int> lots;
        for (const auto &written : devices->received.filter("206|10|"))
            lots << written.section('|', 8, 8).toInt();
        QCOMPARE(lots, QList({121, 122, 121, 123}));

        // Directly it is written as it stands there.
        hotel->store.run("update sys_option set set_value = '2612310120' where item = 'doorcard_serial_number'");
        devices->tell("206", "card");
        desk->rules.isDirect = true;
        desk->encoder.place = {"127.0.0.1", devices->serverPort()};
        desk->make({cards[0]}, {});
        QTRY_VERIFY(!desk->isBusy());
        QCOMPARE(devices->received.filter("206|10|").last().section('|', 8, 8), "2612310120");
    }

    // Whose card it was nobody knows.
    void aGuestWithoutCardsHasNoneLess()
    {
        desk->rules.byRow = true;
        auto card = guest(roomInHouse(0));
        desk->make({card}, {});
        QTRY_VERIFY(!desk->isBusy());
        desk->cancel(guest(roomInHouse(1)));
        QTRY_VERIFY(!desk->isBusy());
        QCOMPARE(hotel->store.cell("select count(*) from doorcard_log where num < 0"), 0);
    }

    // The window still shows where they were.
    void notForTheRoomThatTheGuestHasLeft()
    {
        auto card = guest(roomInHouse(0));
        const auto lives = std::exchange(card.rmno, roomInHouse(1));
        QSignalSpy moved(desk, &CardDesk::moved);
        desk->make({card}, {});
        QTRY_VERIFY(!desk->isBusy());
        QCOMPARE(told, QStringList(title("write_card_error")));
        QCOMPARE(moved.size(), 1);
        QCOMPARE(devices->received.filter("206|10|"), QStringList()); // nothing was written
        card.rmno = lives;
        desk->make({card}, {});
        QTRY_VERIFY(!desk->isBusy());
        QCOMPARE(recorded(lives), 1);
    }

    // Whoever lets the silent encoder write once more has one card in the end, whatever it says later.
    void oneCardThatIsWrittenTwice()
    {
        const auto card = guest(roomInHouse(0));
        CardEncoder::patience = std::chrono::milliseconds(100);
        devices->tell("206", "slow");
        answer = [&](const QString &title) {
            if (title == Language::infoAlert()) {
                devices->tell("206", "works");
                CardEncoder::patience = std::chrono::seconds(30);
            }
            return CardDesk::Yes;
        };
        desk->make({card}, {});
        QTRY_COMPARE(recorded(card.rmno), 1);
        devices->tell("206", "done");
        QTest::qWait(100);
        QCOMPARE(recorded(card.rmno), 1);
        QCOMPARE(told.count(title("write_card_success")), 1);
    }

    void notForWhoLeft()
    {
        desk->rules.onlyInHouse = true;
        auto card = guest(roomInHouse(0));
        card.id = hotel->store.cell("select id from master_base where sta = 'O' limit 1").toDouble();
        desk->make({card}, {});
        QTRY_VERIFY(!desk->isBusy());
        QCOMPARE(told, QStringList(title("write_card_error")));
        QVERIFY(devices->received.isEmpty());
    }

    void aCopyBeginsWithItsOriginal()
    {
        desk->rules.isDirect = true;
        desk->encoder.place = {"127.0.0.1", devices->serverPort()};
        auto card = guest(roomInHouse(0));
        card.arr = QDateTime(QDate(2024, 5, 1), QTime(13, 30));
        desk->make({card}, {});
        QTRY_VERIFY(!desk->isBusy());
        const auto begin = std::exchange(card.arr, card.dep);
        card.cardType = false;
        QList<DoorcardMakeDto> copies;
        beginWithOriginals({card}, desk->rules, {this, [&](const QList<DoorcardMakeDto> &begun) { copies = begun; }});
        QTRY_COMPARE(copies.size(), 1);
        QCOMPARE(copies[0].arr, begin);

        // Whoever shares the room has a copy of the same one.
        auto sharer = std::exchange(card, guest(roomInHouse(1)));
        sharer.id = card.id;
        hotel->store.run("update master_base set master_id = ? where id = ?",
                         {copies[0].id.toDouble(), sharer.id.toDouble()});
        copies.clear();
        beginWithOriginals({sharer}, desk->rules, {this, [&](const QList<DoorcardMakeDto> &begun) { copies = begun; }});
        QTRY_COMPARE(copies.size(), 1);
        QCOMPARE(copies[0].arr, begin);
        hotel->store.run("update master_base set master_id = id where id = ?", {sharer.id.toDouble()});
    }

    void cardsAreReadAndCancelled_data()
    {
        QTest::addColumn<bool>("direct");
        QTest::newRow("gateway") << false;
        QTest::newRow("direct") << true;
    }
    void cardsAreReadAndCancelled()
    {
        QFETCH(bool, direct);
        if (direct) {
            desk->rules.isDirect = true;
            desk->encoder.place = {"127.0.0.1", devices->serverPort()};
        }
        auto card = guest(roomInHouse(0));
        desk->make({card}, {});
        QTRY_VERIFY(!desk->isBusy());
        QCOMPARE(recorded(card.rmno), 1);
        QString read;
        desk->read({this, [&](const CardOwner &owner) { read = owner.rmno; }});
        QTRY_VERIFY(!desk->isBusy());
        QCOMPARE(read, card.rmno);

        // The window that waited for it was closed.
        told.clear();
        auto window = std::make_unique<QObject>();
        desk->read({window.get(), [&](const CardOwner &) { told << "read"; }});
        window.reset();
        QTRY_VERIFY(!desk->isBusy());
        QCOMPARE(told, QStringList());

        // A card that opens a door isn't written over where the encoder can tell.
        told.clear();
        desk->make({guest(roomInHouse(1))}, {});
        QTRY_VERIFY(!desk->isBusy());
        QCOMPARE(told, QStringList(title(direct ? "write_card_error" : "write_card_success")));
        if (!direct)
            return;
        desk->cancel({});
        QTRY_VERIFY(!desk->isBusy());
        QCOMPARE(recorded(card.rmno), 0);

        // One that is lost.
        desk->make({card}, {});
        QTRY_VERIFY(!desk->isBusy());
        card.num = 1;
        desk->cancelWithoutCard(card);
        QTRY_VERIFY(!desk->isBusy());
        QCOMPARE(recorded(card.rmno), 0);
    }
};

QTEST_GUILESS_MAIN(DoorCardsTest)
#include "door_cards.moc"
