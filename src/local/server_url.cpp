#include "local/server_url.h"

#include "local/store/database.h"

#include "moc_server_url.cpp"

RECORDS(RegisterHotel, ListProvinceVO, ListCityVO, server_url)

static Database &registeredHotelsDatabase()
{
    auto &database = Database::of<RegisterHotel>();
    database.loadClass<RegisterHotel>(); // creates the table if necessary
    return database;
}

static std::optional<server_url> findSelectedOrFirstServerUrl(const QString &hotelCode)
{
    const auto lines =
        Database::of<server_url>().select<server_url>("WHERE code = ? ORDER BY isSelected = 'T' DESC, id", {hotelCode});
    return lines.isEmpty() ? std::nullopt : std::optional(lines.first());
}

// Despite the name, the hotels and their URLs aren't encrypted.
namespace EncryptedLocalStoreUtil {

void storeHotelRegistration(const QStringList &fields)
{
    const bool isComplete = fields.size() == RegistrationFieldCount;
    if (!isComplete)
        return;
    RegisterHotel hotel;
    hotel.code = fields[HotelCodeField];
    hotel.descript = fields[HotelDescriptionField];
    hotel.province = fields[ProvinceField];
    hotel.city = fields[CityField];
    hotel.url = fields[UrlsField];
    const auto idOfEarlierRegistration = registeredHotelsDatabase().value(
        QStringLiteral("SELECT min(id) FROM RegisterHotel WHERE code = ?"), {hotel.code});
    const bool isRegisteredAgain = idOfEarlierRegistration.isValid(); // min() is null if there is no row
    if (isRegisteredAgain)
        hotel.id = idOfEarlierRegistration.toDouble();
    registeredHotelsDatabase().saveOrUpdate(hotel);
}

QList<RegisterHotel> listRegisteredHotel() { return listRegisteredHotelByAddr({}, {}); }

QList<RegisterHotel> listRegisteredHotelByAddr(const QString &province, const QString &city)
{
    // For a null parameter, ifnull() returns the column's own value, so that all rows match.
    return registeredHotelsDatabase().select<RegisterHotel>(
        "WHERE province IS ifnull(?, province) AND city IS ifnull(?, city) ORDER BY id", {province, city});
}

// Lists the provinces in the order in which their first hotels were registered.
QList<ListProvinceVO> listProvince()
{
    return registeredHotelsDatabase().find<ListProvinceVO>(
        QStringLiteral("SELECT province FROM RegisterHotel GROUP BY province ORDER BY min(id)"));
}

QList<ListCityVO> listCity(const QString &province)
{
    return registeredHotelsDatabase().find<ListCityVO>(
        QStringLiteral("SELECT province, city FROM RegisterHotel WHERE province IS ? "
                       "GROUP BY city ORDER BY min(id)"),
        {province});
}

void setServerItem(const QString &hotelCode, const QString &url, Num speed)
{
    if (hotelCode.isNull())
        return;
    auto serverLine = findSelectedOrFirstServerUrl(hotelCode).value_or(server_url());
    serverLine.code = hotelCode;
    serverLine.url = url;
    serverLine.speed = speed;
    serverLine.isSelected = QStringLiteral("T");
    serverLine.isSys = QStringLiteral("T"); // the user hasn't entered this line
    auto &database = Database::of<server_url>();
    database.runInTransaction([&] {
        database.execute(QStringLiteral("UPDATE server_url SET isSelected = 'F' WHERE code = ?"), {hotelCode});
        database.saveOrUpdate(serverLine);
    });
}

QString getServerItem(const QString &hotelCode)
{
    const auto serverLine = findSelectedOrFirstServerUrl(hotelCode);
    return serverLine ? serverLine->url : QStringLiteral("");
}

} // namespace EncryptedLocalStoreUtil
