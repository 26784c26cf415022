#pragma once

#include "base/record.h"

// RegisterHotel and server_url have local tables. In Q_CLASSINFO, "file" is its database file, and "index_1" an index.
// With ("id", "auto"), the database assigns the ids.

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
    FIELD(QString, url) // the URLs of the hotel's server, separated by ","
};

// A province in which hotels are registered. This record and ListCityVO are only results of queries.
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

// A server line: one of several URLs for the same hotel server, for example one for each internet provider.
struct server_url : Record
{
    Q_GADGET
    Q_CLASSINFO("file", "ServerUrl.db")
    Q_CLASSINFO("id", "auto")
    Q_CLASSINFO("index_1", "code")
    FIELD(Num, id)
    FIELD(QString, code) // of the hotel
    FIELD(QString, url)
    FIELD(QString, urlName)
    FIELD(QString, isSys)      // "T" if the user hasn't entered this line
    FIELD(QString, isSelected) // "T" if the program connects to this URL
    FIELD(Num, speed)          // KB/s
};

// The positions of a hotel's data in a registration.
enum RegistrationField {
    HotelCodeField,
    HotelDescriptionField,
    ProvinceField,
    CityField,
    UrlsField, // separated by ","
    RegistrationFieldCount
};

// The hotels registered on this workstation, and their server lines. Despite the name, they aren't encrypted.
namespace EncryptedLocalStoreUtil {
// Registers a hotel. `fields` must contain a text for each RegistrationField. Otherwise, the function does nothing.
void storeHotelRegistration(const QStringList &fields);
QList<RegisterHotel> listRegisteredHotel();
// A null province or city matches all.
QList<RegisterHotel> listRegisteredHotelByAddr(const QString &province, const QString &city);
QList<ListProvinceVO> listProvince();
QList<ListCityVO> listCity(const QString &province);

// Changes the URL of the hotel's selected server line. If the hotel has no line yet, creates one.
void setServerItem(const QString &hotelCode, const QString &url, Num speed);
// Returns the URL of the hotel's selected server line. If none is selected, returns that of the first line, or an empty
// text.
QString getServerItem(const QString &hotelCode);
} // namespace EncryptedLocalStoreUtil
