#include "practice_hotel.h"

#include "hotel/file/file.h"
#include "hotel/system/hotel.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QRegularExpression>

namespace {

HttpResponse textResponse(const QByteArray &body) { return {.body = body}; }

HttpResponse jsonResponse(const QJsonObject &object)
{
    return {QJsonDocument(object).toJson(), 200, "application/json"};
}

// Returns a login token, or the reason for the rejection in the format that the login expects.
HttpResponse answerLogin(PracticeHotel &hotel, const HttpRequest &request)
{
    const auto locale = request.formField("flex.messaging.request.language");
    const bool byPhone = request.formField("pwdMod") == "1";
    try {
        return textResponse(hotel.createLoginToken(request.formField("userName"), request.formField("password"),
                                                   byPhone, request.formField("typeCode"), locale));
    } catch (const CallRejected &refusal) {
        return textResponse("faultCode=1;faultDetail=" + refusal.text.toUtf8());
    }
}

HttpResponse serveSpeedTest(PracticeHotel &, const HttpRequest &request)
{
    const int kilobytes = request.query.queryItemValue("size").toInt();
    return textResponse(QByteArray(qBound(1, kilobytes, 1000) * 1024, 'm'));
}

HttpResponse serveVersionInfo(PracticeHotel &hotel, const HttpRequest &)
{
    // The client compares this with the version in its own version.json. They are equal, so it reports no update.
    constexpr auto installedProfileVersion = "2022";
    return jsonResponse({{"appVersion", QStringLiteral(MIVO_VERSION)},
                         {"profileVersion", installedProfileVersion},
                         {"navigateURL", hotel.address()}});
}

// Says that the client's version is the newest one. Only called if the update folder contains no update.xml.
HttpResponse serveInstallerInfo(PracticeHotel &, const HttpRequest &)
{
    return {"<update><versionNumber>" MIVO_VERSION "</versionNumber></update>", 200, "application/xml"};
}

// Simulates the vendor's platform, which returns the address of a hotel's server: GET .../HOTEL_MIVO
HttpResponse serveServerUrls(PracticeHotel &hotel, const HttpRequest &)
{
    const QJsonObject line{{"url", hotel.address()}, {"name", "本机"}}; // "this machine"
    return jsonResponse({{"code", 0}, {"data", QJsonArray{line}}});
}

// Stores an uploaded file for a stay, guest or other record. Returns its id as text, or "0" if the request is invalid.
// If the client sends the id of a stored file, replaces that file.
HttpResponse storeUploadedFile(PracticeHotel &hotel, const HttpRequest &request)
{
    // The request is a multipart message. An empty line separates the headers from the file, and the boundary ends it.
    constexpr QByteArrayView emptyLine("\r\n\r\n");
    const QByteArray boundary = request.headers.value("content-type").split('=').value(1).trimmed().replace('"', "");
    // If the end of the headers or of the file isn't found, its position is -1. The request is then rejected below.
    const auto headerEnd = request.body.indexOf(emptyLine, request.body.indexOf("filename="));
    const auto start = headerEnd + emptyLine.size();
    const auto end = request.body.indexOf("\r\n--" + boundary, start);
    const bool isFileComplete = !boundary.isEmpty() && headerEnd >= 0 && end >= start;
    if (!isFileComplete)
        return textResponse("0");
    static const QRegularExpression fileName("filename=\"([^\"]*)\"");
    QVariantMap parameters;
    for (const auto &[name, value] : request.query.queryItems(QUrl::FullyDecoded))
        parameters.insert(name, value);
    const auto knownParameters = toRecord<UploadFile>(parameters); // without those that aren't fields of the record
    auto file = toMap(QVariant::fromValue(knownParameters));
    file.insert({{"content", request.body.mid(start, end - start)},
                 {"realName", fileName.match(QString::fromUtf8(request.body.first(start))).captured(1)},
                 {"createUser", parameters["userCode"]},
                 {"createDatetime", QDateTime::currentDateTime()}});
    return textResponse(QByteArray::number(hotel.database.upsert("upload_file", file)));
}

HttpResponse serveStoredFile(PracticeHotel &hotel, const HttpRequest &request)
{
    const auto content =
        hotel.database.queryValue("select content from upload_file where id = ?", {request.query.queryItemValue("id")});
    return {content.toByteArray(), content.isNull() ? 404 : 200, "application/octet-stream"};
}

// Returns a web page with information about the hotel for its guests.
HttpResponse serveHotelInfoPage(PracticeHotel &hotel, const HttpRequest &)
{
    const auto hotelRecord = *hotel.database.first<Hotel>("id = ?", {hotelId});
    QString page = "<!doctype html><meta charset=\"utf-8\">";
    QStringList lines{hotelRecord.descript, hotelRecord.descriptEn, hotelRecord.address1, hotelRecord.address2,
                      hotelRecord.phone};
    lines.removeDuplicates();
    for (const auto &line : lines)
        page += "<p>" + line.toHtmlEscaped() + "</p>";
    return {page.toUtf8(), 200, "text/html"};
}

// Returns the hotel's own texts, if the update folder contains them. They contain their version, so that a client
// downloads each version only once.
HttpResponse serveCustomUiTexts(PracticeHotel &hotel, const HttpRequest &request)
{
    const auto texts = hotel.readUpdateFile("hotel-texts.xml");
    const auto clientVersion =
        "<version>" + request.query.queryItemValue("version", QUrl::FullyDecoded).toUtf8() + "</version>";
    const bool hasUpdate = !texts.isNull() && !texts.contains(clientVersion);
    return textResponse(hasUpdate ? texts : "noupdate");
}

} // namespace

const QHash<QString, HttpPageHandler> &httpPageHandlers()
{
    static const QHash<QString, HttpPageHandler> pages{
        {"loginCenter", answerLogin},
        {"TestServlet", serveSpeedTest},
        {"version.json", serveVersionInfo},
        {"update.xml", serveInstallerInfo},
        {"hotel.html", serveHotelInfoPage},
        // Returns no address, because the hotel group has no server of its own.
        {"getDistributeUrls", [](PracticeHotel &, const HttpRequest &) { return textResponse({}); }},
        {"getUpdateResources", serveCustomUiTexts},
        {"fileupload", storeUploadedFile},
        {"fileupdate", storeUploadedFile},
        {"filedownload", serveStoredFile},
        {"PRACTICE_MIVO", serveServerUrls},
        {"practice.hz", // the encrypted lists for emergencies in which the server can't be reached
         [](PracticeHotel &hotel, const HttpRequest &) {
             return HttpResponse{createEmergencyArchive(hotel.database), 200, "application/octet-stream"};
         }},
    };
    return pages;
}
