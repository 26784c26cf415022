#pragma once

#include "base/value.h"

#include <QVariant>

struct FMasterDto;

namespace MivoUtil {

// Fills the descriptions that stand beside a stay's codes, such as `marketDes`. Those that the server sent along win.
void translatePageValues(FMasterDto &stay);

// Whose stay a co-guest's room and price belong to, as a text for the user; empty for all others.
QString mainGuestNotice(const FMasterDto &stay);

// What they have paid in advance who are cancelled with a stay, or with a reservation.
Money totalDeposit(const FMasterDto &stay);
// A question about it, and below it where their money stays, if there is any.
QString appendDepositNotice(const QString &question, Money deposit);

struct ActivityRate
{
    bool hasMarketActivity = false;
    Money realRate = 0; // unset when a row can't be read
};
// Tonight's rate from the nights' rate rows of a stay in a market activity. The rows act one after the other.
ActivityRate getRealRateByMarketActivity(const QVariantList &rows);

// Whether the rate may stand: a stay that costs nothing is of a category for it, or has no room.
bool isFMasterDtoPriceRight(const FMasterDto &stay);

} // namespace MivoUtil
