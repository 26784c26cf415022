#include "screens/breakfast/meal_card_reader.h"

#include "base/text/language.h"
#include "device/commands.h"
#include "hotel/doorcard/door_card.h"
#include "hotel/doorcard/door_card_service.h"
#include "local/options.h"
#include "remote/background.h"

using namespace DoorcardFacadeService;

namespace {

constexpr std::chrono::seconds longestRead{10};

QString unknownCard() { return Language::text("read_doorcard_failed") + u'\n' + Language::text("no_room_no"); }

} // namespace

MealCardReader::MealCardReader(QObject *parent, std::function<bool()> isBusy)
    : QObject(parent)
{
    connect(&cycle, &QTimer::timeout, this, [this, isBusy = std::move(isBusy)] {
        if (!isBusy() && replyDue.hasExpired())
            read();
    });
}

void MealCardReader::open(QObject *now)
{
    owner = now;
    encoder = new DeviceChannel(
        IntSocketUtil::DOORCARD, owner, [this](const DeviceReply &reply) { take(reply); },
        [this](const QString &error) {
            replyDue = {};
            Q_EMIT told(error);
            if (!readsAll())
                Q_EMIT refused(error);
        });
}

void MealCardReader::read()
{
    isWanted = true;
    replyDue.setRemainingTime(longestRead);
    encoder->send(IntSocketUtil::doorCard("20"));
}

void MealCardReader::readAll(int seconds) { cycle.start(seconds * second); }

void MealCardReader::stop()
{
    cycle.stop();
    isWanted = false; // or the card that still lies there would be one more guest
    Q_EMIT told({});
}

void MealCardReader::take(const DeviceReply &reply)
{
    replyDue = {};
    if (!std::exchange(isWanted, false))
        return;
    if (reply.isSuccess()) {
        Q_EMIT told({});
        if (laid.isNew(reply.text) || !readsAll())
            find(reply);
        return;
    }
    laid.takeAway();
    if (!readsAll())
        return refused(Language::text("read_doorcard_failed"));
    Q_EMIT told(Language::text("meal_card_wanted") + "  " + reply.text.section(u'|', -1));
    Q_EMIT nothingRead();
}

void MealCardReader::find(const DeviceReply &reply)
{
    const Reply<Fault> lost{owner, [this](const Fault &) { Q_EMIT refused(unknownCard()); }};
    const Unheard background;
    const auto kind = reply.field(2), number = reply.field(3);
    if (kind == u"20" || kind == u"21" || kind == u"22")
        readDoorcardMapbyLockNo(number,
                                {owner,
                                 [this](const std::optional<DoorcardMap> &lock) {
                                     found(lock ? lock->rmno : QString(), {});
                                     const int pause = option("package", "auto_read_card_delay_set").toInt();
                                     if (lock && pause > 0 && readsAll())
                                         cycle.setInterval(pause * second);
                                 }},
                                lost);
    else if (kind == u"23")
        fingLastDoorCardLogByCardno(number, {},
                                    {owner,
                                     [this](const std::optional<DoorcardLog> &card) {
                                         const auto last = card.value_or(DoorcardLog());
                                         found(last.rmno, last.accnt);
                                     }},
                                    lost);
    else
        Q_EMIT refused(Language::text(kind.isEmpty() ? "interface_no_data" : "instruct_error"));
}

void MealCardReader::found(const QString &rmno, const QString &accnt)
{
    if (rmno.isEmpty())
        return refused(unknownCard());
    // Some hotels take a second card of the room for the same guest.
    const bool isNew = laid.isNewRoom(rmno);
    if (isNew || !readsAll() || option("package", "auto_read_card_model") != u"1")
        Q_EMIT guestCame(rmno, accnt);
}
