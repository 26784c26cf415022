#include "hotel/doorcard/door_card_settings.h"

#include "base/date_utils.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "hotel/staff/session.h"
#include "local/options.h"

namespace {

QString settingText(const char *item) { return SysOptionUtil::getSysOptionByCatalogItem("interface", item); }

bool isSettingOn(const char *item) { return settingText(item) == u"T"; }

std::optional<int> intSetting(const char *item)
{
    bool isNumber = false;
    const int number = settingText(item).toInt(&isNumber);
    return isNumber ? std::optional(number) : std::nullopt;
}

// Parses "18" or "18:00". Returns an invalid time for any other text.
QTime parseHour(const QString &text)
{
    const auto time = QTime::fromString(text, "HH:mm");
    if (time.isValid())
        return time;
    bool isNumber = false;
    const int hour = text.toInt(&isNumber);
    return isNumber ? QTime(hour, 0) : QTime();
}

void setValidityBegin(DoorcardMakeDto &card, const DoorCardSettings &rules, const QDateTime &from)
{
    card.arr = DateUtils::addMinutes(from, -rules.validMinutesBeforeArrival.value_or(0));
}

} // namespace

DoorCardSettings DoorCardSettings::load()
{
    DoorCardSettings rules;
    // Unlike getSysOptionByCatalogItem(), this function returns "F" if the option isn't set.
    rules.usesEncoderWithoutGateway =
        SysOptionUtil::getSysOptionByCatalogItem1("interface", "use_new_doorcard") != u"F";
    const bool usesGateway = !rules.usesEncoderWithoutGateway; // some options only apply then
    rules.validMinutesBeforeArrival = intSetting("doorcard_early");
    rules.validMinutesAfterDeparture = intSetting("doorcard_later");
    rules.areCardsValidImmediately = isSettingOn("doorcard_begin_date");
    rules.showsOneRowPerRoom = usesGateway && isSettingOn("doorcard_as_rmno");
    rules.maxCardsPerCheckedInGuest = intSetting("doorcard_master_num_limit").value_or(0);
    rules.maxCardsPerExpectedGuest = intSetting("doorcard_resrv_num_limit").value_or(0);
    rules.cardSeriesNumberScope = settingText("doorcard_use_serial");
    rules.storesSeriesNumberFromEncoder = usesGateway && isSettingOn("doorcard_isNew");
    rules.reportsOverwrittenCard = usesGateway && settingText("doorcard_mode") == u"1";
    rules.subtractsCancelledCardFromGuest = usesGateway && isSettingOn("doorcard_noCard");
    rules.requiresCheckIn = usesGateway && isSettingOn("doorcard_checkIn");
    // In spite of its name, "T" allows such cards.
    rules.allowsCardsWithoutGuest = isSettingOn("doorcard_no_temporary");
    // Only hotels that have set both limits to 0 can refresh cards. An unset limit isn't enough.
    const bool areLimitsSetToZero =
        intSetting("doorcard_master_num_limit") == 0 && intSetting("doorcard_resrv_num_limit") == 0;
    rules.allowsRefreshingExistingCards =
        rules.usesEncoderWithoutGateway && areLimitsSetToZero && settingText("doorcard_allow_refresh") != u"F";
    if (const auto time = parseHour(settingText("change_dep_time")); time.isValid())
        rules.lateDepartureTime = time;
    return rules;
}

// Merges the cards of each room into one. `join` is called to add a card to the room's first one.
template <class Join>
static QList<DoorcardMakeDto> mergeCardsByRoom(const QList<DoorcardMakeDto> &cards, Join join)
{
    QList<DoorcardMakeDto> rooms;
    for (const auto &card : cards) {
        const auto first =
            std::find_if(rooms.begin(), rooms.end(), [&](const auto &room) { return room.rmno == card.rmno; });
        if (first == rooms.end())
            rooms.append(card);
        else
            join(*first, card);
    }
    return rooms;
}

void prepareCardsForMaking(QList<DoorcardMakeDto> &cards, const DoorCardSettings &rules, const QDateTime &now,
                           const QStringList &roomsWithLostCard)
{
    if (rules.showsOneRowPerRoom)
        cards = mergeCardsByRoom(cards, [](DoorcardMakeDto &first, const DoorcardMakeDto &card) {
            first.num = first.num.orZero() + card.num.orZero();
        });
    QSet<QString> roomsWithCards, seenRooms;
    for (const auto &card : cards) {
        const bool isCopy = !card.isNewCard();
        if (card.num.orZero() != 0 || isCopy)
            roomsWithCards.insert(card.rmno);
    }
    int index = 0;
    for (auto &card : cards) {
        card.masterDep = card.dep;
        card.uid = QString::number(index++); // identifies the row, because several guests may have the same room
        const bool isFirstOfRoom = !seenRooms.contains(card.rmno);
        const bool needsNewCard = !roomsWithCards.contains(card.rmno) || roomsWithLostCard.contains(card.rmno);
        card.cardType = isFirstOfRoom && needsNewCard;
        seenRooms.insert(card.rmno);
        // Without a gateway, copies get the begin of the original card: copyValidityStartFromOriginalCards(). With a
        // gateway, areCardsValidImmediately has no effect unless validMinutesBeforeArrival is set, too.
        const bool isNewCard = card.isNewCard();
        const bool changesBegin =
            rules.usesEncoderWithoutGateway ? isNewCard : rules.validMinutesBeforeArrival.has_value();
        if (changesBegin)
            setValidityBegin(card, rules, rules.areCardsValidImmediately ? now : card.arr);
        if (rules.validMinutesAfterDeparture)
            card.dep = DateUtils::addMinutes(card.dep, *rules.validMinutesAfterDeparture);
    }
}

void updateCardsAfterEdit(QList<DoorcardMakeDto> &cards, int row, const DoorCardSettings &rules, const QDateTime &now)
{
    const auto changedCard = cards[row];
    const bool isNewCard = changedCard.isNewCard();
    if (isNewCard)
        for (auto &card : cards)
            if (card.rmno == changedCard.rmno)
                card.cardType = card.uid == changedCard.uid; // false for all others, which makes them copies
    if (rules.usesEncoderWithoutGateway)
        for (auto &card : cards)
            if (card.isNewCard()) // valid from now on; copies keep the begin of the original card
                setValidityBegin(card, rules, now);
}

void copyValidityStartFromOriginalCards(const QList<DoorcardMakeDto> &cards, const DoorCardSettings &rules,
                                        const Callback<QList<DoorcardMakeDto>> &done)
{
    QVariantList staysWithCopy;
    for (const auto &card : cards) {
        const bool isCopy = !card.isNewCard();
        if (isCopy)
            staysWithCopy.append(card.id.toDouble());
    }
    if (!rules.usesEncoderWithoutGateway || staysWithCopy.isEmpty())
        return done(cards);
    // Finds the latest new card (`card_type` is DoorcardLog::NewGuestCard) that was made for a guest (o) in the room of
    // each stay (s).
    const auto statement = bindSqlValues(
        u"SELECT s.id AS accnt, l.rmno, MAX(l.arr) AS arr FROM master_base s JOIN master_base o ON o.master_id = "
        u"s.master_id AND (o.id = s.id OR o.sta = 'I') JOIN doorcard_log l ON l.accnt = o.id WHERE l.hotel_group_id = "
        u"? AND l.hotel_id = ? AND l.card_type = '1' AND s.id IN (?) GROUP BY s.id, l.rmno",
        {UserManager::getHotelGroupId().toDouble(), UserManager::getHotelId().toDouble(), QVariant(staysWithCopy)});
    const auto copyValidityStart = [=](const QVariantList &originals) {
        auto changedCards = cards;
        for (auto &card : changedCards) {
            const bool isNewCard = card.isNewCard();
            if (isNewCard)
                continue;
            for (const auto &original : originals)
                if (value(original, "rmno") == card.rmno && value(original, "accnt").toDouble() == card.id)
                    card.arr = value(original, "arr").toDateTime();
        }
        done(changedCards);
    };
    auto *login = UserManager::sessionContext();
    FCommonFacadeService::listBySql(statement, {login, copyValidityStart},
                                    {login, [=](const Fault &) { done(cards); }});
}

QList<DoorcardMakeDto> mergeGuestsByRoom(const QList<DoorcardMakeDto> &cards)
{
    auto rooms = mergeCardsByRoom(cards, [](DoorcardMakeDto &first, const DoorcardMakeDto &card) {
        first.name += u'/' + card.name;
        const bool hasCard = card.num.orZero() != 0;
        if (hasCard) // a new card would invalidate it
            first.cardType = false;
    });
    // Calculates the cards to make: one for each guest in the room who has none yet. The list doesn't always have a row
    // for each guest, so the number of adults is used if it is higher. The result is at least 1, and is stored in
    // `adult`, too.
    for (auto &room : rooms) {
        double guestCount = 0, existingCards = 0;
        for (const auto &card : cards)
            if (card.rmno == room.rmno) {
                ++guestCount;
                existingCards += card.num.orZero();
            }
        room.adult = std::max(1.0, std::max(guestCount, room.adult.orZero()) - existingCards);
    }
    return rooms;
}

QList<DoorcardMakeDto> listCardsToMakeForSelectedRows(const QList<DoorcardMakeDto> &cards, bool makesCardForEachGuest)
{
    QList<DoorcardMakeDto> cardsToMake;
    for (const auto &card : cards) {
        if (!card.selected)
            continue;
        cardsToMake.append(card);
        if (!makesCardForEachGuest)
            continue;
        auto copyForNextGuest = card;
        copyForNextGuest.cardType = false;
        const auto guestCount = card.adult.orZero();
        for (int cardCount = 1; cardCount < guestCount; ++cardCount)
            cardsToMake.append(copyForNextGuest);
    }
    return cardsToMake;
}

bool hasGuestReachedCardLimit(const DoorcardMakeDto &card, int limit)
{
    return limit > 0 && card.num.orZero() >= limit;
}

RoomAndExistingCardCounts countRoomsAndExistingCards(const QList<DoorcardMakeDto> &cards)
{
    QSet<QString> rooms;
    int existingCards = 0;
    for (const auto &card : cards) {
        rooms.insert(card.rmno);
        existingCards += int(card.num.orZero());
    }
    return {int(rooms.size()), existingCards};
}
