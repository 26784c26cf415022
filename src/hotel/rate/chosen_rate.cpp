#include "hotel/rate/chosen_rate.h"

#include "base/date_utils.h"
#include "hotel/room/room_service.h"
#include "local/language_util.h"
#include "remote/background.h"

void ChosenRate::choose(const QString &ratecode)
{
    if (currentRoomCode && currentRoomCode->code == ratecode)
        return;
    currentRoomCode.reset();
    roomCodeStr = ratecode;
    Q_EMIT changed();
    const Background lookUp(this, &ChosenRate::failed);
    FRoomFacadeService::findCodeRatecodeByCodeAndDate(ratecode, {}, {}, {},
                                                      {this, latestCode([this](const auto &found) {
                                                           currentRoomCode = found;
                                                           Q_EMIT changed();
                                                       })});
}

void ChosenRate::choose(const QString &ratecode, const RoomPriceVO &roomType, QDate lastDay)
{
    line = roomType;
    currentPrices.clear();
    choose(ratecode);
    Q_EMIT pricesChanged();
    const Background lookUp(this, &ChosenRate::failed);
    FRoomFacadeService::listRatecodeDetailByCodeAndRmtype(
        {}, ratecode, line.roomType, DateUtils::cutDateTime(DateUtils::serverTime()), lastDay.startOfDay(),
        {this, latestPrices([this](const QVariantList &days) {
             for (const auto &day : days)
                 currentPrices += {value(day, "date").toDateTime(), Num(value(day, "rate1").toDouble()).toString(),
                                   false, value(day, "rateColor").toString()};
             Q_EMIT pricesChanged();
         })});
}

void ChosenRate::forget()
{
    latestCode.forget();
    latestPrices.forget();
    currentRoomCode.reset();
    currentPrices.clear();
    roomCodeStr.clear();
    Q_EMIT changed();
    Q_EMIT pricesChanged();
}

QString ChosenRate::title(bool withRoomType) const
{
    if (!currentRoomCode)
        return {};
    const QLatin1String blank(LanguageUtil::isChinese() ? "" : " ");
    auto text =
        currentRoomCode->code + blank + LanguageUtil::localName(currentRoomCode->descript, currentRoomCode->descriptEn);
    if (withRoomType)
        text += QLatin1String("--") + line.roomType + blank + LanguageUtil::localName(line.roomDesc, line.roomDescEn);
    return u'【' + text + u'】';
}
