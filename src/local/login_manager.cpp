#include "local/login_manager.h"

#include "local/store/key_value_store.h"

LoginManager &LoginManager::getInstance()
{
    static LoginManager manager;
    return manager;
}

void LoginManager::loadInfos(const QString &options, bool isFromCommandLine)
{
    isInvoked = isFromCommandLine;
    isAuto = false;
    bool hasUser = false, hasPassword = false;
    // The text has the form "-h=http://10.0.0.1/ -i=HOTEL -u=lin -p=secret". No value can contain a blank.
    for (const auto &token : options.split(u' ')) {
        constexpr int optionLength = 3; // "-h="
        const auto option = token.left(optionLength);
        const auto value = token.mid(optionLength).trimmed();
        if (option == u"-h=") {
            const bool lacksFinalSlash = !value.isEmpty() && !value.endsWith(u'/');
            url = lacksFinalSlash ? value + u'/' : value;
        } else if (option == u"-i=")
            hotelCode = value;
        else if (option == u"-t=")
            isTrain = QStringList{"1", "T", "Y"}.contains(value.toUpper());
        else if (option == u"-u=") {
            username = value.toUpper();
            hasUser = true;
        } else if (option == u"-p=") {
            password = value;
            hasPassword = true;
        } else if (option == u"-c=")
            cashierCode = int(value.toDouble()); // cuts off a fraction
        else if (option == u"-s=")
            keepSave = int(value.toDouble()); // one of RememberedLoginData
        else if (option == u"-d=")
            hotelId = value;
        else if (option == u"-e=")
            hotelDescript = value;
    }
    isAuto = hasUser && hasPassword;
}

// Returns the command-line options again, except the password.
QStringList LoginManager::getArray() const
{
    QStringList list;
    const auto add = [&](const char *option, const QString &value) {
        if (!value.isEmpty())
            list << QLatin1String(option) + value;
    };
    add("-h=", url);
    add("-i=", hotelCode);
    add("-u=", username);
    const bool hasCashierCode = cashierCode != -1;
    add("-c=", hasCashierCode ? QString::number(cashierCode) : QString());
    add("-t=", isTrain ? "1" : "0");
    add("-s=", QString::number(keepSave));
    add("-d=", hotelId);
    add("-e=", hotelDescript);
    return list;
}

void LoginManager::switchToManualLogin()
{
    isAuto = false;
    password.clear();
}

QString selectedHotelCode()
{
    if (const auto &loginManager = LoginManager::getInstance(); loginManager.isAuto)
        return loginManager.hotelCode;
    using namespace EncryptedLocalStoreUtil;
    if (hasItem(HOTEL_OR_GROUP_CODE))
        return getItem(HOTEL_OR_GROUP_CODE);
    // No hotel has been selected yet, or the file with the selection was damaged. Uses the hotel that was registered
    // last.
    const auto hotels = EncryptedLocalStoreUtil::listRegisteredHotel();
    return hotels.isEmpty() ? QStringLiteral("") : hotels.last().code;
}

static std::optional<RegisterHotel> findRegisteredHotel(const QString &code)
{
    for (const auto &hotel : EncryptedLocalStoreUtil::listRegisteredHotel())
        if (hotel.code == code)
            return hotel;
    return std::nullopt;
}

std::optional<RegisterHotel> selectedHotel()
{
    const auto code = selectedHotelCode();
    auto hotel = findRegisteredHotel(code);
    // For an automatic login, the hotel needn't be registered, and the command line takes precedence.
    const auto &loginManager = LoginManager::getInstance();
    if (loginManager.isAuto && !code.isEmpty()) {
        if (!hotel) {
            hotel.emplace();
            hotel->id = loginManager.hotelId.toDouble();
            hotel->code = hotel->descript = code;
        }
        if (!loginManager.hotelDescript.isEmpty())
            hotel->descript = loginManager.hotelDescript;
        if (!loginManager.url.isEmpty())
            hotel->url = loginManager.url;
    }
    return hotel;
}
