#pragma once

#include "base/callback.h"
#include "hotel/price/price_setting.h"
#include "hotel/rate/room_prices.h"
#include "remote/fault.h"

// The rate code and the room type that are looked at, with what the hotel knows of them. Another choice forgets the one
// before at once, and answers that are still out for it are dropped: nothing can hit it any more.
class RateSelection : public QObject
{
    Q_OBJECT

public:
    // Keeps the room type.
    void select(const QString &ratecode);
    // With its prices from today to the last day.
    void select(const QString &ratecode, const RoomPriceVO &roomType, QDate lastDay);
    void clear();

    // None until its own answer is there.
    const std::optional<CodeRatecode> &ratecode() const { return currentRoomCode; }
    const QString &code() const { return roomCodeStr; }
    const QString &roomType() const { return selectedRoomType.roomType; }
    const QList<RPVo> &prices() const { return currentPrices; }
    // "【RACK Rack Rate--SK Standard King】"
    QString title(bool withRoomType = true) const;

    // Neither those that follow another one nor, for the moment, none at all.
    bool canChangePrices() const { return currentRoomCode && currentRoomCode->parentCode.isEmpty(); }
    bool isByHour() const { return currentRoomCode && currentRoomCode->isDayuse == u'T'; }

Q_SIGNALS:
    void changed();
    void pricesChanged();
    void failed(const Fault &fault);

private:
    std::optional<CodeRatecode> currentRoomCode;
    QString roomCodeStr;
    RoomPriceVO selectedRoomType;
    QList<RPVo> currentPrices;
    StaleReplyFilter latestCode, latestPrices;
};
