#include "hotel/shared/constants.h"

#include "base/text/language.h"

#include <QHash>

QString MarketActivityConstant::translateDis(const QString &discount)
{
    static const QHash<QString, QString> names{
        {DIS_RMFEE, QStringLiteral("daily_roomrate")},
        {DIS_RMFEE_FIX, QStringLiteral("fix_roomrate")},
        {DIS_RMFEE_AD, QStringLiteral("now_subtract_roomrate")},
        {DIS_RMFEE_AP, QStringLiteral("add_roomrate")},
        {DIS_RMFEE_SCALE, QStringLiteral("discount_rate")},
        {DIS_POINT_FIX, QStringLiteral("fix_integral")},
        {DIS_POINT_AD, QStringLiteral("award_integral")},
        {DIS_POINT_SCALE, QStringLiteral("integral_coefficient")},
        {DIS_SPECIAL, QStringLiteral("especially")},
        {DIS_AMENITY, QStringLiteral("room_decorate")},
        {DIS_SHOPPING, QStringLiteral("goods")},
        {DIS_ARRDEP, QStringLiteral("shuttle_car")},
        {DIS_PACKAGE, QStringLiteral("bao_price")},
    };
    const auto name = names.constFind(discount);
    return name == names.constEnd() ? discount : Language::text(*name);
}
