#include "screens/breakfast/meal_card_reader.h"

#include "base/text/language.h"
#include "device/commands.h"
#include "hotel/doorcard/door_card.h"
#include "hotel/doorcard/door_card_service.h"
#include "local/options.h"
#include "remote/call_context.h"

using namespace DoorcardFacadeService;

namespace {

constexpr std::chrono::seconds readTimeout{10};

QString unknownCardText() { return Language::text("read_doorcard_failed") + u'\n' + Language::text("no_room_no"); }

} // namespace

MealCardReader::MealCardReader(QObject *parent, std::function<bool()> isBusy)
    : QObject(parent)
{
    connect(&readTimer, &QTimer::timeout, this, [this, isBusy = std::move(isBusy)] {
        if (!isBusy() && replyDeadline.hasExpired())
            readCard();
    });
}

void MealCardReader::connectEncoder(QObject *newOwner)
{
    owner = newOwner;
    encoder = new DeviceChannel(
        IntSocketUtil::DOORCARD, owner, [this](const DeviceReply &reply) { handleReply(reply); },
        [this](const QString &error) {
            replyDeadline = {};
            Q_EMIT statusChanged(error);
            if (!isReadingContinuously())
                Q_EMIT cardRejected(error);
        });
}

void MealCardReader::readCard()
{
    isReplyExpected = true;
    replyDeadline.setRemainingTime(readTimeout);
    encoder->send(IntSocketUtil::doorCard("20"));
}

void MealCardReader::startContinuousReading(int seconds) { readTimer.start(seconds * secondDuration); }

void MealCardReader::stop()
{
    readTimer.stop();
    isReplyExpected = false; // otherwise a late reply about a card on the encoder would count as another guest
    Q_EMIT statusChanged({});
}

void MealCardReader::handleReply(const DeviceReply &reply)
{
    replyDeadline = {};
    if (!std::exchange(isReplyExpected, false))
        return;
    if (reply.isSuccess()) {
        Q_EMIT statusChanged({});
        if (cardChangeDetector.isNew(reply.text) || !isReadingContinuously())
            findRoom(reply);
        return;
    }
    cardChangeDetector.reset();
    if (!isReadingContinuously())
        return cardRejected(Language::text("read_doorcard_failed"));
    Q_EMIT statusChanged(Language::text("meal_card_wanted") + "  " + reply.text.section(u'|', -1));
    Q_EMIT noCardFound();
}

void MealCardReader::findRoom(const DeviceReply &reply)
{
    const Callback<Fault> failed{owner, [this](const Fault &) { Q_EMIT cardRejected(unknownCardText()); }};
    const IgnoreFailures background;
    const auto kind = reply.field(2), number = reply.field(3);
    if (kind == u"20" || kind == u"21" || kind == u"22")
        readDoorcardMapbyLockNo(number,
                                {owner,
                                 [this](const std::optional<DoorcardMap> &lock) {
                                     reportRoom(lock ? lock->rmno : QString(), {});
                                     const int pause = optionValue("package", "auto_read_card_delay_set").toInt();
                                     if (lock && pause > 0 && isReadingContinuously())
                                         readTimer.setInterval(pause * secondDuration);
                                 }},
                                failed);
    else if (kind == u"23")
        fingLastDoorCardLogByCardno(number, {},
                                    {owner,
                                     [this](const std::optional<DoorcardLog> &card) {
                                         const auto lastLog = card.value_or(DoorcardLog());
                                         reportRoom(lastLog.rmno, lastLog.accnt);
                                     }},
                                    failed);
    else
        Q_EMIT cardRejected(Language::text(kind.isEmpty() ? "interface_no_data" : "instruct_error"));
}

void MealCardReader::reportRoom(const QString &rmno, const QString &accnt)
{
    if (rmno.isEmpty())
        return cardRejected(unknownCardText());
    // In some hotels, a second card of the same room counts as the same guest.
    const bool isNew = cardChangeDetector.isNewRoom(rmno);
    if (isNew || !isReadingContinuously() || optionValue("package", "auto_read_card_model") != u"1")
        Q_EMIT guestIdentified(rmno, accnt);
}
