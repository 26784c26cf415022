/*
 * Drives the door card manager against a practice hotel and a simulated encoder and compares the
 * hotel's records with the cards that were written. A test sets the state of the encoder and the
 * user's answers, starts an operation and waits until the manager is no longer busy. It then
 * checks the displayed messages, the commands that the encoder received and the card counts in
 * doorcard_log. The manager, the encoder and the hotel are shared by all tests, so init() resets
 * them and a test that changes guest data has to restore it.
 */
#include "device_fixture.h"
#include "hotel_fixture.h"

#include "base/text/language.h"
#include "hotel/doorcard/door_card_manager.h"
#include "local/store/storage.h"
#include "remote/http.h"

#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>

// The hotel's records of door cards match the cards that the encoder has written, even if a connection or a reply was
// lost.
class DoorCardsTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;
    std::unique_ptr<PracticeHotel> hotel;
    std::unique_ptr<PracticeDevices> practiceDevices;
    // Points to the shared instance, which this class does not own.
    DoorCardManager *manager = nullptr;
    // Titles and texts of the displayed messages and questions.
    QStringList shownTitles, shownTexts;
    std::function<DoorCardManager::Answer(const QString &title)> userAnswer; // the user's answer; Yes if not set

    // Builds the request from the hotel's own row for a guest who is in the room, so room, guest
    // and dates agree until a test changes one of them.
    DoorcardMakeDto makeCardRequest(const QString &room)
    {
        const auto row =
            hotel->database.queryRowsWithFieldNames("select * from card_guest where rmno = ? and sta = 'I'", {room})
                .value(0);
        return toRecord<DoorcardMakeDto>(row);
    }
    // Counts from 0. The fixed order by room makes repeated calls with the same number return the
    // same room, and guests who share another guest's stay are left out.
    QString findNthOccupiedRoom(int number)
    {
        return hotel->database
            .queryValue(
                "select rmno from master_base where sta = 'I' and rmno <> '' and master_id = id order by rmno limit "
                "1 offset ?",
                {number})
            .toString();
    }
    // Adds up the numbers of cards instead of counting rows. A room without records gives 0.
    int recordedCardCount(const QString &room)
    {
        return hotel->database.queryValue("select coalesce(sum(num), 0) from doorcard_log where rmno = ?", {room})
            .toInt();
    }
    QString translatedText(const char *key) const { return Language::text(QLatin1String(key)); }
    // `state` is one of the commands that PracticeDevices::setSimulatedState() describes.
    void setEncoderState(const QString &state) { practiceDevices->setSimulatedState(IntSocketUtil::DOORCARD, state); }
    // The direct address leads to the same practice devices that otherwise act behind the gateway,
    // so receivedCommands covers both ways.
    void connectEncoderWithoutGateway()
    {
        manager->cardSettings.usesEncoderWithoutGateway = true;
        manager->encoder.directConnectionAddress = {"127.0.0.1", practiceDevices->serverPort()};
    }
    // Returns the commands that the encoder has received to write a card.
    QStringList writeCommands() const { return practiceDevices->receivedCommands.filter("206|10|"); }
    // Fields are separated by "|" and counted from 0: field 2 is the room, field 4 tells new cards
    // from copies, and field 8 is the series number.
    static QString seriesNumber(const QString &writeCommand) { return writeCommand.section('|', 8, 8); }

private Q_SLOTS:
    void initTestCase()
    {
        // Must come first, because startPracticeDevices() saves the address of the devices in the
        // local store.
        setStorageFolder(temporaryFolder.path());
        Language::setLocale("en_US");
        // Shortens the pause between commands so that the tests don't spend their time waiting.
        DeviceChannel::commandInterval = std::chrono::milliseconds(5);
        practiceDevices = startPracticeDevices(temporaryFolder.path(), "fserver_doorcard");
        QVERIFY(hotel = startHotelAndLogIn(temporaryFolder.path()));
        // Takes the place of the dialogs: it records title and text and answers from `userAnswer`.
        // The answer arrives through a timer, after this function has returned, as it would from a
        // real dialog.
        DoorCardManager::showMessageOrQuestion = [this](const DoorCardManager::Prompt &question,
                                                        const DoorCardManager::UserAnswerHandler &answered) {
            shownTitles += question.title;
            shownTexts += question.text;
            const auto choice = userAnswer ? userAnswer(question.title) : DoorCardManager::Yes;
            QTimer::singleShot(0, this, [=] { answered(choice); });
        };
        manager = DoorCardManager::instance();
    }
    // Qt Test calls this before each test and each data row. Timeout, settings and direct address
    // would otherwise carry over from the test before.
    void init()
    {
        hotel->database.run("delete from doorcard_log");
        hotel->database.run("delete from doorcard_business");
        setEncoderState("works");
        setEncoderState("card");
        practiceDevices->receivedCommands.clear();
        CardEncoder::replyTimeout = std::chrono::seconds(30);
        manager->cardSettings = {};
        manager->cardSettings.cardSeriesNumberScope = "1"; // counted for each room
        manager->encoder.directConnectionAddress.reset();
        shownTitles.clear();
        shownTexts.clear();
        userAnswer = {};
    }

    void secondCardIsACopy()
    {
        const auto room = findNthOccupiedRoom(0);
        auto card = makeCardRequest(room);
        manager->makeCards({card}, {});
        QTRY_VERIFY(!manager->isBusy());
        // `false` asks for a copy of the existing card instead of a new one.
        card.cardType = false;
        manager->makeCards({card}, {});
        QTRY_VERIFY(!manager->isBusy());
        QCOMPARE(recordedCardCount(room), 2);
        QCOMPARE(shownTitles, QStringList(2, translatedText("write_card_success")));
        QVERIFY(shownTexts[0].startsWith(translatedText("door_card_new")) &&
                shownTexts[1].startsWith(translatedText("door_card_copied")));
        const auto written = writeCommands();
        QCOMPARE(written.size(), 2);
        const auto kindOfCard = [](const QString &command) { return command.section('|', 4, 4); }; // "1" new, "2" copy
        // The room is sent twice, the second time with a leading zero: 201 becomes "201|0201".
        QCOMPARE(written[0].section('|', 2, 3), room + "|0" + room);
        QCOMPARE(kindOfCard(written[0]), "1");
        QCOMPARE(seriesNumber(written[0]), "2"); // the room's next one
        QCOMPARE(kindOfCard(written[1]), "2");
        QCOMPARE(seriesNumber(written[1]), "1");
    }

    void encoderFailureRecordsOnlyWrittenCards()
    {
        QList<DoorcardMakeDto> cards{makeCardRequest(findNthOccupiedRoom(0)), makeCardRequest(findNthOccupiedRoom(1)),
                                     makeCardRequest(findNthOccupiedRoom(2))};
        // Limits the failure to one. Without it the connection would be closed again after each
        // written card.
        bool isFailureSimulated = false;
        // The encoder disconnects after the first card is reported as written. When the alert
        // about this appears, the encoder is repaired and the answer Yes continues with the
        // remaining cards.
        userAnswer = [&](const QString &title) {
            if (title == translatedText("write_card_success") && !isFailureSimulated) {
                isFailureSimulated = true;
                setEncoderState("close");
            } else if (title == Language::infoAlert()) {
                setEncoderState("works");
            }
            return DoorCardManager::Yes;
        };
        manager->makeCards(cards, {});
        QTRY_VERIFY(!manager->isBusy());
        QCOMPARE(shownTitles.count(Language::infoAlert()), 1);
        // The interrupted card must be neither missing nor recorded twice.
        for (const auto &card : cards)
            QCOMPARE(recordedCardCount(card.rmno), 1);
    }

    void lateCardIsRecordedForItsGuest()
    {
        const auto firstCard = makeCardRequest(findNthOccupiedRoom(0)),
                   secondCard = makeCardRequest(findNthOccupiedRoom(1));
        // Shorter than the slow encoder needs, so the manager gives up on the first card while its
        // reply is still due.
        CardEncoder::replyTimeout = std::chrono::milliseconds(100);
        userAnswer = [](const QString &) { return DoorCardManager::Cancel; };
        setEncoderState("slow");
        manager->makeCards({firstCard}, {});
        QTRY_VERIFY(!manager->isBusy());
        // Without a reply it is unknown whether the card exists, so nothing is recorded yet.
        QCOMPARE(recordedCardCount(firstCard.rmno), 0);
        setEncoderState("works");
        CardEncoder::replyTimeout = std::chrono::seconds(30);
        manager->makeCards({secondCard}, {});
        QTRY_COMPARE(recordedCardCount(secondCard.rmno), 1);
        QCOMPARE(recordedCardCount(firstCard.rmno), 0);
        // Lets the encoder send the delayed reply for the first card, after the second card is
        // already finished.
        setEncoderState("done");
        QTRY_COMPARE(shownTitles.count(translatedText("write_card_success")), 2);
        // The late reply must count for the room it was written for, not for the guest who was
        // served last.
        QCOMPARE(recordedCardCount(firstCard.rmno), 1);
        QCOMPARE(recordedCardCount(secondCard.rmno), 1);
    }

    // The encoder may have written the card before the connection was lost.
    void lostConnectionAsksWhetherCardWasWritten()
    {
        const auto card = makeCardRequest(findNthOccupiedRoom(0));
        userAnswer = [](const QString &) { return DoorCardManager::Cancel; };
        // With "fail" the encoder reports an error, so the outcome is certain and an error message
        // is enough. With "lose" the outcome is unknown, so the user is asked.
        for (const auto *encoderState : {"fail", "lose"}) {
            setEncoderState(encoderState);
            manager->makeCards({card}, {});
            QTRY_VERIFY(!manager->isBusy());
        }
        QCOMPARE(shownTitles, QStringList({translatedText("write_card_error"), Language::infoAlert()}));
    }

    void cardForWrongRoomIsReported()
    {
        const auto card = makeCardRequest(findNthOccupiedRoom(0));
        // The encoder reports a card for another room than the one requested.
        setEncoderState("wrong");
        manager->makeCards({card}, {});
        QTRY_VERIFY(!manager->isBusy());
        QTRY_COMPARE(shownTitles, QStringList(translatedText("write_card_error")));
        // The record follows the card that really exists. Recording the requested room would count
        // a card that nobody has.
        QCOMPARE(recordedCardCount(card.rmno), 0);
        QCOMPARE(recordedCardCount("808"), 1); // the room for which the encoder has written the card
    }

    void swappedCardIsDetected()
    {
        connectEncoderWithoutGateway();
        const auto firstCard = makeCardRequest(findNthOccupiedRoom(0)),
                   secondCard = makeCardRequest(findNthOccupiedRoom(1));
        manager->makeCards({firstCard}, {});
        QTRY_VERIFY(!manager->isBusy());
        // The connection breaks during the second card, so the manager has to find out whether
        // that card was written.
        setEncoderState("close");
        // The user says Yes although the first card is still in place. The answer alone must not
        // lead to a record for the second guest.
        userAnswer = [&](const QString &) {
            setEncoderState("works");
            return DoorCardManager::Yes;
        };
        manager->makeCards({secondCard}, {}); // the first card is still on the encoder
        QTRY_VERIFY(!manager->isBusy());
        QCOMPARE(recordedCardCount(firstCard.rmno), 1);
        QCOMPARE(recordedCardCount(secondCard.rmno), 0);
    }

    void failedCardRecordIsSentAgain()
    {
        const auto card = makeCardRequest(findNthOccupiedRoom(0));
        // The card itself is written. Only the hotel's record of it fails.
        failNextCall(*hotel, "singalDoorcardMake");
        manager->makeCards({card}, {});
        QTRY_VERIFY(!manager->isBusy());
        // The default answer Yes sends the record again. The second attempt succeeds, and the card
        // is counted once.
        QTRY_COMPARE(shownTitles,
                     QStringList({translatedText("write_card_fail"), translatedText("write_card_success")}));
        QCOMPARE(recordedCardCount(card.rmno), 1);
    }

    // The hotel fails to record the first of two cards, and the user gives up recording it. The second card is still
    // written, unless the encoder is connected directly, without the device gateway.
    void failedCardRecordCanBeDiscarded_data() { cardsAreReadAndCancelled_data(); }
    void failedCardRecordCanBeDiscarded()
    {
        QFETCH(bool, direct);
        if (direct)
            connectEncoderWithoutGateway();
        // Gives up only the failed record and agrees to everything else.
        userAnswer = [this](const QString &title) {
            return title == translatedText("write_card_fail") ? DoorCardManager::Cancel : DoorCardManager::Yes;
        };
        const auto secondCard = makeCardRequest(findNthOccupiedRoom(1));
        // The two ways of connecting record a card through different calls, so the failure must be
        // set for the one in use.
        failNextCall(*hotel, direct ? "writeMainCardByNew" : "singalDoorcardMake");
        manager->makeCards({makeCardRequest(findNthOccupiedRoom(0)), secondCard}, {});
        QTRY_VERIFY(!manager->isBusy());
        // Through the gateway both cards are reported as written, even the one whose record was
        // given up. With a direct connection the whole job ends at the failure, so neither success
        // is shown.
        QCOMPARE(shownTitles.count(translatedText("write_card_success")), direct ? 0 : 2);
        QCOMPARE(recordedCardCount(secondCard.rmno), direct ? 0 : 1);
    }

    void copyKeepsSerialNumber()
    {
        manager->cardSettings.cardSeriesNumberScope = "2"; // counted for the whole hotel
        manager->cardSettings.storesSeriesNumberFromEncoder = true;
        // New cards continue from this number, so the first one gets 121.
        hotel->database.run("insert into sys_option(catalog, item, set_value) values ('interface', "
                            "'doorcard_serial_number', '120')");
        QList<DoorcardMakeDto> cards{makeCardRequest(findNthOccupiedRoom(0)), makeCardRequest(findNthOccupiedRoom(1)),
                                     makeCardRequest(findNthOccupiedRoom(0)), makeCardRequest(findNthOccupiedRoom(2))};
        // The third request is a copy for the same room as the first.
        cards[2].cardType = false;
        for (const auto &card : cards) {
            manager->makeCards({card}, {});
            QTRY_VERIFY(!manager->isBusy());
        }
        QList<int> seriesNumbers;
        for (const auto &command : writeCommands())
            seriesNumbers << seriesNumber(command).toInt();
        // The copy repeats 121 of its original and uses up no number, so the next new card gets
        // 123 and not 124.
        QCOMPARE(seriesNumbers, QList({121, 122, 121, 123}));

        // An encoder that is connected directly, without the device gateway, gets the stored serial number unchanged.
        hotel->database.run("update sys_option set set_value = '2612310120' where item = 'doorcard_serial_number'");
        setEncoderState("card");
        connectEncoderWithoutGateway();
        manager->makeCards({cards[0]}, {});
        QTRY_VERIFY(!manager->isBusy());
        // Compared as text, because this number is above 2147483647, the highest value of a 32-bit
        // int, and toInt() would give 0.
        QCOMPARE(seriesNumber(writeCommands().last()), "2612310120");
    }

    // The user has selected a guest without cards, so the number of cards must not become negative.
    void cancellingForGuestWithoutCardsChangesNoCount()
    {
        // Makes a cancelled card count against the selected guest, here one who has none.
        manager->cardSettings.subtractsCancelledCardFromGuest = true;
        auto card = makeCardRequest(findNthOccupiedRoom(0));
        manager->makeCards({card}, {});
        QTRY_VERIFY(!manager->isBusy());
        // The card on the encoder belongs to the guest of the first room, but the request names
        // the guest of the second.
        manager->cancelCard(makeCardRequest(findNthOccupiedRoom(1)));
        QTRY_VERIFY(!manager->isBusy());
        QCOMPARE(hotel->database.queryValue("select count(*) from doorcard_log where num < 0"), 0);
    }

    // The dialog still shows the guest's previous room.
    void cardForFormerRoomIsRefused()
    {
        auto card = makeCardRequest(findNthOccupiedRoom(0));
        // The request now names a room in which the guest doesn't stay. `formerRoom` keeps the
        // room that the hotel has on record for the guest.
        const auto formerRoom = std::exchange(card.rmno, findNthOccupiedRoom(1));
        QSignalSpy moved(manager, &DoorCardManager::guestRoomChangeDetected);
        manager->makeCards({card}, {});
        QTRY_VERIFY(!manager->isBusy());
        QCOMPARE(shownTitles, QStringList(translatedText("write_card_error")));
        QCOMPARE(moved.size(), 1);
        // The room is checked before writing, so the encoder gets no command to write a card.
        QCOMPARE(writeCommands(), QStringList());
        // With the right room the same request works, so the refusal has no lasting effect.
        card.rmno = formerRoom;
        manager->makeCards({card}, {});
        QTRY_VERIFY(!manager->isBusy());
        QCOMPARE(recordedCardCount(formerRoom), 1);
    }

    // After a timeout, writing the card again records it once, even if the first reply arrives later.
    void rewrittenCardIsRecordedOnce()
    {
        const auto card = makeCardRequest(findNthOccupiedRoom(0));
        CardEncoder::replyTimeout = std::chrono::milliseconds(100);
        setEncoderState("slow");
        // The alert appears after the timeout. The encoder is made fast again before the answer
        // Yes starts the second attempt, which would otherwise time out too.
        userAnswer = [&](const QString &title) {
            if (title == Language::infoAlert()) {
                setEncoderState("works");
                CardEncoder::replyTimeout = std::chrono::seconds(30);
            }
            return DoorCardManager::Yes;
        };
        manager->makeCards({card}, {});
        QTRY_COMPARE(recordedCardCount(card.rmno), 1);
        // Releases the reply to the first attempt, whose card has already been recorded through
        // the second.
        setEncoderState("done");
        // Nothing is expected to change, so there is no condition to wait for. The pause gives a
        // wrong second record time to appear.
        QTest::qWait(100);
        QCOMPARE(recordedCardCount(card.rmno), 1);
        QCOMPARE(shownTitles.count(translatedText("write_card_success")), 1);
    }

    void cardAfterCheckOutIsRefused()
    {
        manager->cardSettings.requiresCheckIn = true;
        auto card = makeCardRequest(findNthOccupiedRoom(0));
        // Replaces the guest by one who has checked out, while the request keeps its room and
        // dates.
        card.id = hotel->database.queryValue("select id from master_base where sta = 'O' limit 1").toDouble();
        manager->makeCards({card}, {});
        QTRY_VERIFY(!manager->isBusy());
        QCOMPARE(shownTitles, QStringList(translatedText("write_card_error")));
        // The hotel refuses the request before the encoder receives any command at all.
        QVERIFY(practiceDevices->receivedCommands.isEmpty());
    }

    void copyIsValidFromSameTimeAsOriginal()
    {
        connectEncoderWithoutGateway();
        auto card = makeCardRequest(findNthOccupiedRoom(0));
        card.arr = QDateTime(QDate(2024, 5, 1), QTime(13, 30));
        manager->makeCards({card}, {});
        QTRY_VERIFY(!manager->isBusy());
        // Remembers the start of the original and gives the request a different one, so the test
        // can tell whether the start was really corrected.
        const auto originalBegin = std::exchange(card.arr, card.dep);
        card.cardType = false;
        QList<DoorcardMakeDto> copies;
        copyValidityStartFromOriginalCards({card}, manager->cardSettings,
                                           {this, [&](const QList<DoorcardMakeDto> &aligned) { copies = aligned; }});
        QTRY_COMPARE(copies.size(), 1);
        QCOMPARE(copies[0].arr, originalBegin);

        // A guest who shares the room has a copy of the same card.
        auto sharer = std::exchange(card, makeCardRequest(findNthOccupiedRoom(1)));
        // The request now carries the id of the second guest but still the room of the first. This
        // guest has no original card for it.
        sharer.id = card.id;
        // Links the second guest to the first, which is how the original card can be found.
        hotel->database.run("update master_base set master_id = ? where id = ?",
                            {copies[0].id.toDouble(), sharer.id.toDouble()});
        copies.clear();
        copyValidityStartFromOriginalCards({sharer}, manager->cardSettings,
                                           {this, [&](const QList<DoorcardMakeDto> &aligned) { copies = aligned; }});
        QTRY_COMPARE(copies.size(), 1);
        QCOMPARE(copies[0].arr, originalBegin);
        // findNthOccupiedRoom() lists only guests whose master_id is their own id, so without this
        // the later tests would get other rooms.
        hotel->database.run("update master_base set master_id = id where id = ?", {sharer.id.toDouble()});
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
        if (direct)
            connectEncoderWithoutGateway();
        auto card = makeCardRequest(findNthOccupiedRoom(0));
        manager->makeCards({card}, {});
        QTRY_VERIFY(!manager->isBusy());
        QCOMPARE(recordedCardCount(card.rmno), 1);
        QString roomOfCard;
        manager->readCard({this, [&](const DoorCardOwner &owner) { roomOfCard = owner.rmno; }});
        QTRY_VERIFY(!manager->isBusy());
        QCOMPARE(roomOfCard, card.rmno);

        // The dialog that requested the card was closed.
        shownTitles.clear();
        // The handler belongs to this object, which is destroyed before the event loop can deliver
        // the reply. The handler must then not run, but the manager still has to finish.
        auto window = std::make_unique<QObject>();
        manager->readCard({window.get(), [&](const DoorCardOwner &) { shownTitles << "read"; }});
        window.reset();
        QTRY_VERIFY(!manager->isBusy());
        QCOMPARE(shownTitles, QStringList());

        // The card on the encoder is still valid for another room. An encoder that is connected directly, without the
        // device gateway, recognizes this and doesn't overwrite the card.
        shownTitles.clear();
        manager->makeCards({makeCardRequest(findNthOccupiedRoom(1))}, {});
        QTRY_VERIFY(!manager->isBusy());
        QCOMPARE(shownTitles, QStringList(translatedText(direct ? "write_card_error" : "write_card_success")));
        // The card was not overwritten in this case, so the steps for cancelling that follow apply
        // to the gateway only.
        if (!direct)
            return;
        // The request is empty, so the card to cancel is identified without naming a guest.
        manager->cancelCard({});
        QTRY_VERIFY(!manager->isBusy());
        QCOMPARE(recordedCardCount(card.rmno), 0);

        manager->makeCards({card}, {});
        QTRY_VERIFY(!manager->isBusy());
        card.num = 1;
        // Cancels a card that the guest no longer has. The count of the room goes from 1 back to
        // 0.
        manager->cancelLostCard(card);
        QTRY_VERIFY(!manager->isBusy());
        QCOMPARE(recordedCardCount(card.rmno), 0);
    }
};

QTEST_GUILESS_MAIN(DoorCardsTest)
#include "door_cards.moc"
