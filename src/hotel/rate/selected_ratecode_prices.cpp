#include "hotel/rate/selected_ratecode_prices.h"

#include "base/date_utils.h"
#include "hotel/room/room_service.h"
#include "local/language_util.h"
#include "remote/call_context.h"

void SelectedRatecodePrices::selectRatecode(const QString &ratecode)
{
    if (currentRatecode && currentRatecode->code == ratecode)
        return;
    currentRatecode.reset();
    selectedCode = ratecode;
    Q_EMIT ratecodeChanged();
    const BackgroundCallScope backgroundScope(this, &SelectedRatecodePrices::queryFailed);
    const auto storeRatecode = [this](const std::optional<CodeRatecode> &found) {
        currentRatecode = found;
        Q_EMIT ratecodeChanged();
    };
    const QDateTime unlimited;
    FRoomFacadeService::findCodeRatecodeByCodeAndDate(ratecode, unlimited, unlimited,
                                                      {this, latestRatecodeRequest(storeRatecode)});
}

void SelectedRatecodePrices::selectRatecodeAndRoomType(const QString &ratecode, const RoomPriceVO &roomType,
                                                       QDate lastDay)
{
    selectedRoomType = roomType;
    currentPrices.clear();
    selectRatecode(ratecode);
    Q_EMIT pricesChanged(); // removes the old prices from the screen
    const BackgroundCallScope backgroundScope(this, &SelectedRatecodePrices::queryFailed);
    const auto storePrices = [this](const QVariantList &days) {
        for (const auto &day : days)
            currentPrices += {.date = value(day, "date").toDateTime(),
                              .price = Num(value(day, "rate1").toDouble()).toString(),
                              .priceColor = value(day, "rateColor").toString()};
        Q_EMIT pricesChanged();
    };
    const auto today = DateUtils::cutDateTime(DateUtils::serverTime());
    FRoomFacadeService::listRatecodeDetailByCodeAndRmtype(
        ratecode, selectedRoomType.roomType, today, lastDay.startOfDay(), {this, latestPriceRequest(storePrices)});
}

// Keeps the room type, which is only used together with a rate code.
void SelectedRatecodePrices::clear()
{
    latestRatecodeRequest.discardPending();
    latestPriceRequest.discardPending();
    currentRatecode.reset();
    currentPrices.clear();
    selectedCode.clear();
    Q_EMIT ratecodeChanged();
    Q_EMIT pricesChanged();
}

QString SelectedRatecodePrices::ratecodeTitle(bool withRoomType) const
{
    if (!currentRatecode)
        return {};
    const QLatin1String blank(LanguageUtil::isChinese() ? "" : " ");
    auto titleText = currentRatecode->code + blank +
                     LanguageUtil::localizedName(currentRatecode->descript, currentRatecode->descriptEn);
    if (withRoomType)
        titleText += QLatin1String("--") + selectedRoomType.roomType + blank +
                     LanguageUtil::localizedName(selectedRoomType.roomDesc, selectedRoomType.roomDescEn);
    return u'【' + titleText + u'】';
}
