#include "practice_hotel.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

namespace {

HttpAnswer text(const QByteArray &body) { return {.body = body}; }

HttpAnswer json(const QJsonObject &object) { return {QJsonDocument(object).toJson(), 200, "application/json"}; }

// A token, or why not in the form that the login expects.
HttpAnswer loginCenter(PracticeHotel &hotel, const HttpRequest &request)
{
    const auto locale = request.field("flex.messaging.request.language");
    try {
        return text(
            hotel.openDoor(request.field("userName"), request.field("password"), request.field("typeCode"), locale));
    } catch (const Refusal &refusal) {
        return text("faultCode=1;faultDetail=" + refusal.text.toUtf8());
    }
}

HttpAnswer lineTest(PracticeHotel &, const HttpRequest &request)
{
    const int size = request.query.queryItemValue("size").toInt();
    return text(QByteArray(qBound(1, size, 1000) * 1024, 'm'));
}

HttpAnswer release(PracticeHotel &hotel, const HttpRequest &)
{
    return json(
        {{"appVersion", QStringLiteral(MIVO_VERSION)}, {"profileVersion", "2022"}, {"navigateURL", hotel.address()}});
}

HttpAnswer installer(PracticeHotel &, const HttpRequest &)
{
    return {"<update><versionNumber>" MIVO_VERSION "</versionNumber></update>", 200, "application/xml"};
}

// The maker's platform tells where a hotel's server is: GET .../HOTEL_MIVO
HttpAnswer lines(PracticeHotel &hotel, const HttpRequest &)
{
    const QJsonObject line{{"url", hotel.address()}, {"name", "本机"}};
    return json({{"code", 0}, {"data", QJsonArray{line}}});
}

} // namespace

const QHash<QString, Page> &pages()
{
    static const QHash<QString, Page> pages{
        {"loginCenter", loginCenter},
        {"TestServlet", lineTest},
        {"version.json", release},
        {"update.xml", installer},
        {"getDistributeUrls", [](PracticeHotel &, const HttpRequest &) { return text({}); }},
        {"getUpdateResources", [](PracticeHotel &, const HttpRequest &) { return text("noupdate"); }},
        {"PRACTICE_MIVO", lines},
    };
    return pages;
}
