#pragma once

#include "base/callback.h"
#include "hotel/price/price_setting.h"
#include "hotel/rate/room_prices.h"
#include "remote/fault.h"

// The selected rate code and room type, with their data from the server. When the selection changes, the old data is
// removed at once and pending replies are ignored. So the user can't edit the prices of the wrong rate code.
class SelectedRatecodePrices : public QObject
{
    Q_OBJECT

public:
    // For screens that show the definition of a rate code, but not its prices. So the room type and the prices that
    // were fetched before are kept.
    void selectRatecode(const QString &ratecode);
    // Also fetches the prices from today to `lastDay`.
    void selectRatecodeAndRoomType(const QString &ratecode, const RoomPriceVO &roomType, QDate lastDay);
    void clear();

    // Empty until the reply from the server has arrived.
    const std::optional<CodeRatecode> &ratecode() const { return currentRatecode; }
    const QString &code() const { return selectedCode; }
    const QString &roomType() const { return selectedRoomType.roomType; }
    // Each RPVo is a day with its price.
    const QList<RPVo> &prices() const { return currentPrices; }
    // Returns a title such as "【RACK Rack Rate--SK Standard King】".
    QString ratecodeTitle(bool withRoomType = true) const;

    // Whether the user can edit the prices. Some rate codes derive their prices from another one.
    bool canChangePrices() const { return currentRatecode && currentRatecode->parentCode.isEmpty(); }
    bool isByHour() const { return currentRatecode && currentRatecode->isDayuse == u'T'; }

Q_SIGNALS:
    void ratecodeChanged();
    void pricesChanged();
    void queryFailed(const Fault &fault);

private:
    std::optional<CodeRatecode> currentRatecode;
    QString selectedCode;
    RoomPriceVO selectedRoomType;
    QList<RPVo> currentPrices;
    StaleReplyFilter latestRatecodeRequest, latestPriceRequest;
};
