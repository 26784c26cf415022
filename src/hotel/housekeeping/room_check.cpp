#include "hotel/housekeeping/room_check.h"

#include "base/date_utils.h"
#include "hotel/calls/sql.h"
#include "hotel/staff/session.h"

#include "moc_room_check.cpp"

RECORDS(RoomCheck, RoomCheckReportInfoDto, HouseKeepingLog, HouseKeepingScores, HouseKeepingSearchDto)

RoomCheck RoomCheck::forDeparture(const QString &rmno, Num stay)
{
    auto check = createRecordWithHotelIds<RoomCheck>();
    check.checkType = CheckOut;
    check.sta = Requested;
    check.remarkAsk = QStringLiteral("主动查房"); // "room check"; always Chinese, because it is stored on the server
    check.rmno = rmno;
    check.accnt = stay.toString();
    check.createUser = UserManager::getUserCode();
    check.createDatetime = DateUtils::serverTime();
    return check;
}

RoomCheck RoomCheckReportInfoDto::toAnsweredCheck() const
{
    auto check = createRecordWithHotelIds<RoomCheck>();
    copyMatchingFields(*this, check);
    check.sta = RoomCheck::Answered;
    check.answerUser = UserManager::getUserCode();
    check.answerDatetime = DateUtils::serverTime();
    return check;
}

RoomCheck RoomCheckReportInfoDto::toDoneCheck() const
{
    auto check = createRecordWithHotelIds<RoomCheck>();
    copyMatchingFields(*this, check);
    check.sta = RoomCheck::Done;
    check.doneUser = UserManager::getUserCode();
    check.doneDatetime = DateUtils::serverTime();
    return check;
}

QString HouseKeepingSearchDto::toSqlCondition() const
{
    QStringList conditions{"1=1"}; // always true, so that the result isn't empty
    const auto toDateText = [](const QDateTime &date) { return DateUtils::format(date, "YYYY-MM-DD"); };
    if (beginDate.isValid())
        conditions += bindSqlValues(u"DATE(a.create_datetime) >= ?", {toDateText(beginDate)});
    if (endDate.isValid())
        conditions += bindSqlValues(u"DATE(a.create_datetime) <= ?", {toDateText(endDate)});
    if (!houseKeeper.isEmpty())
        conditions += bindSqlValues(u"a.house_keeper IN (?)", {QVariant(houseKeeper.split(',', Qt::SkipEmptyParts))});
    return conditions.join(QLatin1String(" AND "));
}
