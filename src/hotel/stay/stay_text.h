#pragma once

#include "base/value.h"

#include <QVariant>

struct FMasterDto;

namespace MivoUtil {

// Fills in the descriptions of the stay's codes, such as `marketDes`. Descriptions that the server has sent take
// precedence.
void translatePageValues(FMasterDto &stay);

// For a sharer, returns a text that names the main guest, whose stay determines the room and the price. Empty for other
// stays.
QString sharerNoticeNamingMainGuest(const FMasterDto &stay);

// Returns how much was paid in advance for this stay or reservation, and for all stays that would be cancelled with it.
Money depositAffectedByCancellation(const FMasterDto &stay);
// If there is a deposit, adds a line about it to the question whether to cancel the stay.
QString appendDepositNotice(const QString &question, Money deposit);

struct TonightRate
{
    bool hasMarketActivity = false;
    Money realRate = 0; // tonight's rate; unset if one of the rows has an invalid amount
};
// Returns tonight's rate of a stay from its rate rows. A market activity is a promotion: its rows change the room rate,
// for example by a discount, and are applied one after another.
TonightRate getRealRateByMarketActivity(const QVariantList &rows);

// Whether the rate of the stay is valid. A rate of 0 is only valid for free stays, for groups, and without a room.
bool isFMasterDtoPriceRight(const FMasterDto &stay);

} // namespace MivoUtil
