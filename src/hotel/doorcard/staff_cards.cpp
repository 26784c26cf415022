#include "hotel/doorcard/staff_cards.h"

#include "base/date_parts.h"
#include "base/date_utils.h"
#include "hotel/doorcard/door_card_service.h"
#include "hotel/doorcard/door_card_settings.h"
#include "hotel/staff/session.h"

using namespace DoorcardFacadeService;

CardValidity managerCardValidity(const std::optional<DoorcardConfig> &rules, const QDateTime &now)
{
    const QTime endOfDay(23, 59, 59);
    const auto timeWithoutSeconds = [](const QDateTime &dateTime) {
        return QTime(dateTime.time().hour(), dateTime.time().minute());
    };
    if (!rules)
        return {now, QDateTime(now.date(), endOfDay)};
    const auto begin =
        rules->startDatetime.isValid() ? dateTimeAt(now.date(), timeWithoutSeconds(rules->startDatetime)) : now;
    if (!rules->endDatetime.isValid()) // then the card is only valid today, whatever `dayNum` says
        return {begin, QDateTime(begin.date(), endOfDay)};
    return {begin, dateTimeAt(begin.date().addDays(qMax(0, rules->dayNum)), timeWithoutSeconds(rules->endDatetime))};
}

bool canMakeMoreStaffCards(const DoorcardConfig &rules)
{
    const int limit = rules.makeNum, madeCards = rules.makedNum;
    const bool isUnlimited = limit == 0, isFirstCard = madeCards == 0; // allowed even if the limit is negative
    return isUnlimited || isFirstCard || madeCards < limit;
}

void logStaffCardOperation(const StaffCardKind &card, const DoorcardConfig &rules, const EncoderReply &reply,
                           const Callback<> &logged)
{
    if (reply.operation == EncoderReply::ReadCard)
        return logged();
    const bool isMade = reply.operation == EncoderReply::WriteCard;
    if (isMade) {
        auto entry = createRecordWithHotelIds<DoorcardManagerLog>();
        entry.createUser = entry.modifyUser = UserManager::getUserCode();
        entry.createDatetime = entry.modifyDatetime = DateUtils::serverTime();
        entry.cardType = card.settingsCode;
        entry.doorType = rules.doorcardType;
        saveManagerLog(entry);
    }
    // Some encoders return the number of the lock instead of a lot number. That must not be stored.
    const bool hasLotNumber = !reply.lockNo.isEmpty() && !reply.lotNo.isEmpty() && reply.lotNo != reply.lockNo;
    const bool isLockSettingCard = card.settingsCode == lockSettingCardCode;
    if (isMade && hasLotNumber && isLockSettingCard && DoorCardSettings::load().storesSeriesNumberFromEncoder)
        updateDoorCardMapLotNo(reply.lockNo, reply.lotNo);
    // In spite of its name, also reduces the number after a cancellation.
    increaseMakedNum(isMade ? CountMadeCard : CountCancelledCard, card.settingsCode, logged);
}
