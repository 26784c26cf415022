#pragma once

#include "base/record.h"

struct RegisterHotel : Record
{
    Q_GADGET
    Q_CLASSINFO("file", "RegisterHotel.db")
    Q_CLASSINFO("id", "auto")
    FIELD(Num, id)
    FIELD(QString, code)
    FIELD(QString, descript)
    FIELD(QString, province)
    FIELD(QString, city)
    FIELD(QString, url) // the addresses of its server lines, separated by ","
};

struct ListProvinceVO : Record
{
    Q_GADGET
    FIELD(Num, id)
    FIELD(QString, province)
};

struct ListCityVO : Record
{
    Q_GADGET
    FIELD(Num, id)
    FIELD(QString, province)
    FIELD(QString, city)
};

// A server line of a hotel.
struct server_url : Record
{
    Q_GADGET
    Q_CLASSINFO("file", "ServerUrl.db")
    Q_CLASSINFO("id", "auto")
    Q_CLASSINFO("index_1", "code")
    FIELD(Num, id)
    FIELD(QString, code)
    FIELD(QString, url)
    FIELD(QString, urlName)
    FIELD(QString, isSys)      // "T": came with the hotel's list of lines
    FIELD(QString, isSelected) // "T": the line in use
    FIELD(Num, speed)          // KB/s
};

// The hotels that this workstation knows, and the server line of each.
namespace EncryptedLocalStoreUtil {
// Code, description, province, city and addresses; any other number of fields does nothing.
void registerHotel(const QStringList &fields);
QList<RegisterHotel> listRegisteredHotel();
// A null province or city stands for all of them.
QList<RegisterHotel> listRegisteredHotelByAddr(const QString &province, const QString &city);
QList<ListProvinceVO> listProvince();
QList<ListCityVO> listCity(const QString &province);

// Makes the address the hotel's line in use.
void setServerItem(const QString &code, const QString &url, Num speed);
// The address of the line in use, or the empty text.
QString getServerItem(const QString &code);
} // namespace EncryptedLocalStoreUtil
