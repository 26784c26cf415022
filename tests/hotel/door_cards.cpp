#include "base/text/language.h"
#include "hotel/doorcard/door_card_settings.h"
#include "hotel/doorcard/encoder_reply.h"

#include <QTest>

Q_DECLARE_METATYPE(EncoderLink)

class DoorCardsTest : public QObject
{
    Q_OBJECT

    static QDateTime timeInMay(int day, int hour, int minute = 0) { return {QDate(2024, 5, day), QTime(hour, minute)}; }
    static DoorcardMakeDto createCard(const QString &room, int cardCount = 0)
    {
        DoorcardMakeDto card;
        card.rmno = room;
        card.num = cardCount;
        card.arr = timeInMay(1, 14);
        card.dep = timeInMay(2, 12);
        return card;
    }
    static QString describeCardKinds(const QList<DoorcardMakeDto> &cards)
    {
        QString kinds;
        for (const auto &card : cards)
            kinds += card.rmno + (card.cardType ? "new " : "copy ");
        return kinds.trimmed();
    }

private Q_SLOTS:
    void initTestCase() { Language::setLocale("en_US"); }

    void encoderRepliesAreParsed_data()
    {
        QTest::addColumn<EncoderLink>("link");
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("meaning"); // success, lock, end of validity, and the ids of card and guest
        const auto gateway = EncoderLink::Gateway, direct = EncoderLink::WithoutGateway,
                   special = EncoderLink::StaffCardGateway;
        const QString error = Language::text("instruct_error");
        QTest::newRow("card written") << gateway << "206|SUCCESS|10|0301|20240229140000|20240229235959|7|C9"
                                      << "1 0301 29.23:59:59 C9 ";
        QTest::newRow("validity in minutes") << gateway << "206|SUCCESS|22|0301|20240501140000|90"
                                             << "1 0301 1.15:30:00  ";
        QTest::newRow("only the end") << gateway << "206|SUCCESS|31|0301|20240501120000"
                                      << "1 0301 1.12:00:00  ";
        QTest::newRow("only a number") << direct << "206|SUCCESS|23|C9||10001|M1"
                                       << "1   C9 10001M1";
        QTest::newRow("direct, only the end") << direct << "206|SUCCESS|21|0301|20240501120000||P1|10001|M1"
                                              << "1 0301 1.12:00:00  P110001M1";
        QTest::newRow("failed cancel of a number") << direct << "206|FAILED|33|stuck"
                                                   << "stuck";
        QTest::newRow("encoder out of order") << direct << "206|FAILED|no power"
                                              << "no power";
        QTest::newRow("failure without a reason")
            << direct << "206|FAILED|20|" << Language::text("read_doorcard_failed");
        QTest::newRow("staff card") << special << "206|SUCCESS|11|4|0301|7|done"
                                    << "1 0301   ";
        QTest::newRow("staff reply to a guest's card") << gateway << "206|SUCCESS|24|3" << error;
        QTest::newRow("neither success nor failure") << gateway << "206|MAYBE|10" << error;
        QTest::newRow("empty reply") << gateway << "" << Language::text("interface_no_data");
    }
    void encoderRepliesAreParsed()
    {
        QFETCH(EncoderLink, link);
        QFETCH(QString, text);
        const auto reply = EncoderReply::parse(text, link);
        const auto meaning = reply.isDone ? QStringList{"1", reply.lockNo, reply.end.toString("d.HH:mm:ss"),
                                                        reply.cardNo, reply.physicalNo + reply.stay + reply.uniqueFlag}
                                                .join(' ')
                                          : reply.errorText;
        QTEST(meaning, "meaning");
    }

    void laterCardsOfRoomAreCopies()
    {
        QList<DoorcardMakeDto> cards{createCard("101"), createCard("101"), createCard("102"), createCard("11", 1),
                                     createCard("1")};
        prepareCardsForMaking(cards, {}, timeInMay(1, 16));
        QCOMPARE(describeCardKinds(cards), "101new 101copy 102new 11copy 1new");
        cards[1].cardType = true;
        updateCardsAfterEdit(cards, 1, {}, timeInMay(1, 16));
        QCOMPARE(describeCardKinds(cards), "101copy 101new 102new 11copy 1new");

        DoorCardSettings singleRowRules;
        singleRowRules.showsOneRowPerRoom = true;
        cards = {createCard("101", 1), createCard("101", 2), createCard("102")};
        prepareCardsForMaking(cards, singleRowRules, timeInMay(1, 16));
        QCOMPARE(describeCardKinds(cards), "101copy 102new");
        QCOMPARE(cards[0].num, Num(3));

        // A card for room 101 was lost. The next one must be new, because a copy would keep the lost card valid.
        cards = {createCard("101", 2), createCard("101", 1), createCard("102", 1)};
        prepareCardsForMaking(cards, {}, timeInMay(1, 16), {"101"});
        QCOMPARE(describeCardKinds(cards), "101new 101copy 102copy");

        // One guest of room 101 already has a card. The other one gets a copy, because a new card would invalidate it.
        for (const bool isDirect : {false, true}) {
            DoorCardSettings rules;
            rules.usesEncoderWithoutGateway = isDirect;
            cards = {createCard("101"), createCard("101", 1)};
            prepareCardsForMaking(cards, rules, timeInMay(1, 16));
            QCOMPARE(describeCardKinds(cards), "101copy 101copy");
            cards = mergeGuestsByRoom({createCard("101"), createCard("101", 1), createCard("102"), createCard("103")});
            cards[2].cardType = false;
            prepareCardsForMaking(cards, rules, timeInMay(1, 16));
            QCOMPARE(describeCardKinds(cards), "101copy 102new 103copy");
        }
    }

    void cardValidityFollowsRules_data()
    {
        QTest::addColumn<bool>("direct");
        QTest::addColumn<bool>("fromNow");
        QTest::addColumn<int>("early"); // minutes; -1: not set
        QTest::addColumn<QDateTime>("begin");
        QTest::newRow("begins 30 minutes before the arrival") << false << false << 30 << timeInMay(1, 13, 30);
        QTest::newRow("begins 30 minutes before now") << false << true << 30 << timeInMay(1, 15, 30);
        QTest::newRow("begins now") << false << true << 0 << timeInMay(1, 16);
        QTest::newRow("minutes not set") << false << true << -1 << timeInMay(1, 14);
        QTest::newRow("direct encoder, minutes not set") << true << true << -1 << timeInMay(1, 16);
    }
    void cardValidityFollowsRules()
    {
        QFETCH(int, early);
        DoorCardSettings rules;
        QFETCH(bool, direct);
        QFETCH(bool, fromNow);
        rules.usesEncoderWithoutGateway = direct;
        rules.areCardsValidImmediately = fromNow;
        if (early >= 0)
            rules.validMinutesBeforeArrival = early;
        rules.validMinutesAfterDeparture = 60;
        QList<DoorcardMakeDto> cards{createCard("101")};
        prepareCardsForMaking(cards, rules, timeInMay(1, 16));
        QTEST(cards[0].arr, "begin");
        QCOMPARE(cards[0].dep, timeInMay(2, 13));
        QCOMPARE(cards[0].masterDep, timeInMay(2, 12));
    }

    void selectionDecidesWhichCardsAreMade()
    {
        QList<DoorcardMakeDto> cards{createCard("101"), createCard("102")};
        cards[0].adult = 3;
        cards[1].selected = false;
        QCOMPARE(describeCardKinds(listCardsToMakeForSelectedRows(cards, true)), "101new 101copy 101copy");
        QCOMPARE(describeCardKinds(listCardsToMakeForSelectedRows(cards, false)), "101new");

        // Rooms 101 and 103 have two guests each, and one guest in 103 already has a card. All others get one.
        cards = mergeGuestsByRoom(
            {createCard("101"), createCard("101"), createCard("102"), createCard("103"), createCard("103", 1)});
        QCOMPARE(describeCardKinds(listCardsToMakeForSelectedRows(cards, true)), "101new 101copy 102new 103copy");
    }
};

QTEST_GUILESS_MAIN(DoorCardsTest)
#include "door_cards.moc"
