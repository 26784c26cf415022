#include "hotel/workstation/registration.h"

#include "base/program/config.h"
#include "hotel/workstation/server_urls.h"
#include "local/store/database.h"
#include "local/store/key_value_store.h"
#include "remote/http.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QStringDecoder>

// A decoded registration code is a text such as
// "H1|Seaview Hotel|Zhejiang|Hangzhou|http://10.0.0.1/,http://10.0.0.2/".
std::optional<QStringList> Registration::parseRegistrationCode(const QString &registrationCode)
{
    static const QRegularExpression blanks("\\s");
    const auto bytes = QByteArray::fromBase64Encoding(QString(registrationCode).remove(blanks).toLatin1(),
                                                      QByteArray::AbortOnBase64DecodingErrors);
    if (!bytes)
        return {};
    QStringDecoder chinese("GB18030"); // also decodes GB2312
    const QString text = chinese(*bytes);
    const auto fields = text.split(u'|');
    if (chinese.hasError() || fields.size() != RegistrationFieldCount)
        return {};
    if (fields[HotelCodeField].isEmpty() || fields[UrlsField].isEmpty())
        return {};
    return fields;
}

void Registration::saveHotel(const QStringList &fields, const QStringList &urlNames)
{
    using namespace EncryptedLocalStoreUtil;
    const auto code = fields[HotelCodeField];
    storeHotelRegistration(fields);
    const QString noSelectedUrl = ""; // the login form selects the fastest one
    const Num unknownSpeed = 0;
    setServerItem(code, noSelectedUrl, unknownSpeed);
    if (urlNames.isEmpty())
        deleteItem(code + ServerUrlUtil::URL_NAMES_KEY_SUFFIX);
    else
        setItem(code + ServerUrlUtil::URL_NAMES_KEY_SUFFIX, urlNames.join(ServerUrlUtil::STORED_NAMES_SEPARATOR));
    setItem(HOTEL_OR_GROUP_CODE, code);
    fetchAllCodeTablesAtNextSync(); // at the next login, since the stored ones can belong to another hotel
}

void Registration::removeHotel(const RegisterHotel &hotel)
{
    using namespace EncryptedLocalStoreUtil;
    if (hotel.code.isEmpty())
        return;
    if (getItem(HOTEL_OR_GROUP_CODE) == hotel.code)
        setItem(HOTEL_OR_GROUP_CODE, "");
    Database::of<RegisterHotel>().remove(hotel);
    deleteItem(hotel.code + ServerUrlUtil::URL_NAMES_KEY_SUFFIX);
}

Registration::ServerUrlsAndNames Registration::parseServerUrlsFromVendor(const QVariantList &answer)
{
    static constexpr QLatin1String contextName{"varomivo"}; // added again to the URL of each request
    ServerUrlsAndNames servers;
    for (const auto &row : answer) {
        auto address = value(row, "url").toString();
        if (address.endsWith(contextName))
            address.chop(contextName.size());
        if (address.isEmpty())
            continue;
        const auto name = value(row, "urlName").toString();
        const bool isNameMissing = name.trimmed().isEmpty() || name == "null"; // the server can send "null" as a text
        servers.names << (isNameMissing ? QStringLiteral("unknown") : name);
        servers.urls << (address.endsWith(u'/') ? address : address + u'/');
    }
    return servers;
}

// Fetches all URLs of the hotel's server, with their names.
void GlobalPlatformUtil::getServerUrl(const QString &programName, const QString &hotelCode,
                                      Callback<QVariantList> success, Callback<Fault> failure)
{
    if (hotelCode.isEmpty())
        return; // there is nothing to look up, so neither callback is called
    const auto requestFromOldPlatform = [=] {
        const Callback<Fault> ignoreFault(Service::dispatcher(), [](const Fault &) {}); // instead of a message box
        HotelUrlFacadeService::getHotelUrlList.callAtEndpoint(
            LoadConfig::varoPlatformURL + LoadConfig::varoPlatformContext + "/messagebroker/amf", hotelCode, success,
            failure ? failure : ignoreFault);
    };
    if (LoadConfig::varoPlatformURLNew.isEmpty() || programName.isEmpty()) {
        requestFromOldPlatform();
        return;
    }
    const auto handleReply = [=](const Http::Response &response) {
        const auto reply = QJsonDocument::fromJson(response.body).object();
        const auto errorCode = reply["code"].toVariant(); // a number or a text; 0 means success
        const bool hasSucceeded = response && errorCode.isValid() && errorCode.toString().toDouble() == 0;
        if (!hasSucceeded) {
            requestFromOldPlatform();
            return;
        }
        QVariantList servers;
        for (const auto &server : reply["data"].toArray())
            servers << QVariantMap{{"url", server[QLatin1String("url")].toVariant()},
                                   {"urlName", server[QLatin1String("name")].toVariant()}};
        success(servers);
    };
    const auto hotelAndProgram = QString::fromLatin1(QUrl::toPercentEncoding(hotelCode + u'_' + programName));
    Http::get(QUrl(LoadConfig::varoPlatformURLNew + hotelAndProgram), {Service::dispatcher(), handleReply},
              {.timeout = std::chrono::seconds(30), .headers = {{"Cache-Control", "no-cache"}}});
}
