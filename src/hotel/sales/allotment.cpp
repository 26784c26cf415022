#include "hotel/sales/allotment.h"

#include "hotel/staff/session.h"

template <class T>
static T toRecordOfCurrentHotel(QVariantMap row)
{
    auto record = toRecord<T>(row);
    record.hotelGroupId = UserManager::getHotelGroupId();
    record.hotelId = UserManager::getHotelId();
    return record;
}

static QVariantMap copyRoomTypeIntoRow(QVariantMap row, const QVariant &rmtype)
{
    row.insert({{"rmtype", value(rmtype, "rmtype")}, {"rmclass", value(rmtype, "rmclass")}});
    return row;
}

ChannelLog Allotment::wholeHotelRecord() const { return toRecordOfCurrentHotel<ChannelLog>(commonRecordFields); }

QList<ChannelRmtypeLog> Allotment::recordsPerRoomType() const
{
    QList<ChannelRmtypeLog> records;
    for (const auto &rmtype : rmtypes)
        records << toRecordOfCurrentHotel<ChannelRmtypeLog>(copyRoomTypeIntoRow(commonRecordFields, rmtype));
    return records;
}

QList<ChannelItemLog> Allotment::recordsPerRoomTypeAndRatecode() const
{
    QList<ChannelItemLog> records;
    for (const auto &rmtype : rmtypes)
        for (const auto &ratecode : ratecodes) {
            auto row = copyRoomTypeIntoRow(commonRecordFields, rmtype);
            row.insert({{"ratecode", value(ratecode, "code")}, {"ratecodeCategory", value(ratecode, "category")}});
            records << toRecordOfCurrentHotel<ChannelItemLog>(row);
        }
    return records;
}
