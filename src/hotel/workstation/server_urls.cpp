#include "hotel/workstation/server_urls.h"

#include "base/program/config.h"
#include "hotel/shared/shared_state.h"
#include "local/login_manager.h"
#include "local/store/database.h"
#include "local/store/key_value_store.h"
#include "remote/http.h"
#include "remote/remote_conn.h"
#include "remote/service.h"

#include <QElapsedTimer>
#include <QRegularExpression>
#include <QUrlQuery>

namespace ServerUrlUtil {

bool urlSelected = false;

namespace {

constexpr QLatin1String vendorDomain{".mivo.example"};

// Measures the speed of several server URLs ("lines"), one after the other. Each download is repeated with more data
// until it takes at least a second.
struct SpeedTest : std::enable_shared_from_this<SpeedTest>
{
    QList<server_url> serverUrls;
    Callback<QList<server_url>> done;
    qsizetype currentUrlIndex = 0;
    static constexpr int maxDownloadSizeInKb = 1000;
    int downloadSizeInKb = 1;
    QElapsedTimer timer;

    void measureNext()
    {
        if (currentUrlIndex == serverUrls.size()) {
            done(serverUrls);
            return;
        }
        QUrl address(serverUrls[currentUrlIndex].url + LoadConfig::varoContext + "/TestServlet");
        address.setQuery(QUrlQuery{{"size", QString::number(downloadSizeInKb)}}); // the size of the reply
        timer.start();
        Http::get(address,
                  {Service::dispatcher(),
                   [self = shared_from_this()](const Http::Response &answer) { self->handleReply(answer); }},
                  {.timeout = std::chrono::seconds(4), .headers = {{"Cache-Control", "no-cache"}}});
    }

    void handleReply(const Http::Response &answer)
    {
        const auto elapsed = std::max<qint64>(timer.elapsed(), 1);
        auto &line = serverUrls[currentUrlIndex];
        if (answer)
            line.speed = std::ceil(double(answer.text().size()) / 1024 / (double(elapsed) / 1000)); // KB/s
        else if (!answer.hasTimedOut) // after a timeout, the speed of the previous, smaller download is kept
            line.speed = 0;
        const bool wasTooFastToMeasure = answer && elapsed < 1000;
        if (wasTooFastToMeasure && downloadSizeInKb < maxDownloadSizeInKb) {
            downloadSizeInKb = nextDownloadSizeInKb();
        } else {
            ++currentUrlIndex;
            downloadSizeInKb = 1;
        }
        measureNext();
    }

    // The sizes are 1, 10, 100, 500 and 1000 KB.
    int nextDownloadSizeInKb() const
    {
        if (downloadSizeInKb < 100)
            return downloadSizeInKb * 10;
        return downloadSizeInKb == 100 ? 500 : maxDownloadSizeInKb;
    }
};

} // namespace

bool isVendorUrl(const QString &address) { return QUrl(normalizeUrl(address)).host().endsWith(vendorDomain); }

QString speedText(const server_url &line)
{
    constexpr double maxShownSpeedOfVendor = 256; // only limits the text, not the choice of the fastest line
    Num speed = line.speed.orZero();
    if (isVendorUrl(line.url))
        speed = std::min(line.speed.orZero(), maxShownSpeedOfVendor);
    return speed.toString() + "KB/S";
}

QString normalizeUrl(const QString &address)
{
    auto url = address;
    const bool hasScheme =
        address.startsWith("http://", Qt::CaseInsensitive) || address.startsWith("https://", Qt::CaseInsensitive);
    if (!hasScheme)
        url.prepend("http://");
    if (!address.endsWith(u'/'))
        url.append(u'/');
    return url;
}

QString normalizeUrlList(const QString &list)
{
    QStringList lines;
    static const QRegularExpression separators("[,，;\\s]+");
    for (const auto &line : list.split(separators, Qt::SkipEmptyParts)) {
        lines << normalizeUrl(line);
        if (QUrl(lines.last()).host().isEmpty())
            return {};
    }
    return lines.join(u',');
}

static void measureUrlSpeeds(const QList<server_url> &lines, Callback<QList<server_url>> done)
{
    const auto test = std::make_shared<SpeedTest>();
    test->serverUrls = lines;
    test->done = std::move(done);
    test->measureNext();
}

// This function and getFastSpeedUrl() measure the speeds. getFastUrl() only compares the stored ones.
void getUrlSpeed(const QString &addresses, Callback<QList<server_url>> done)
{
    QList<server_url> lines;
    for (const auto &address : addresses.split(u',')) {
        server_url line;
        line.url = normalizeUrl(address);
        line.urlName = "";
        line.speed = 0;
        lines << line;
    }
    measureUrlSpeeds(lines, std::move(done));
}

QString autoSelectableUrls(const QString &addresses)
{
    auto lines = addresses.split(u',');
    const auto isUnencrypted = [](const QString &line) { return !line.startsWith(u"https://", Qt::CaseInsensitive); };
    const bool hasEncryptedLine = !std::ranges::all_of(lines, isUnencrypted);
    if (hasEncryptedLine)
        lines.removeIf(isUnencrypted);
    return lines.join(u',');
}

void getFastSpeedUrl(const QString &allAddresses, bool prefersHotelServer, Callback<QString, double> done)
{
    const auto addresses = autoSelectableUrls(allAddresses);
    const auto passFastestUrl = [=](const QList<server_url> &measuredLines) {
        const auto [address, speed] = findFastestMeasuredUrl(measuredLines, addresses, prefersHotelServer);
        done(address, speed);
    };
    getUrlSpeed(addresses, {Service::dispatcher(), passFastestUrl});
}

std::pair<QString, double> findFastestMeasuredUrl(const QList<server_url> &lines, const QString &addresses,
                                                  bool prefersHotelServer)
{
    const server_url noReply; // its speed is 0
    const server_url *fastest = &noReply, *fastestOfHotel = &noReply;
    for (const auto &line : lines) {
        if (line.speed.orZero() > fastest->speed.orZero())
            fastest = &line;
        if (!isVendorUrl(line.url) && line.speed.orZero() > fastestOfHotel->speed.orZero())
            fastestOfHotel = &line;
    }
    if (prefersHotelServer && fastestOfHotel != &noReply)
        fastest = fastestOfHotel;
    const auto firstAddress = addresses.section(u',', 0, 0);
    if (fastest == &noReply)
        return {firstAddress, 0};
    return {fastest->url, fastest->speed.toDouble()};
}

void useUrlForRequests(const QString &address, bool training)
{
    const QString serverUrl = normalizeUrl(address);
    const QString trainingSuffix = training ? "1" : ""; // the server's application for training has its own path
    const QString serverApplicationUrl = serverUrl + LoadConfig::varoContext + trainingSuffix;
    RemoteConn::url = serverUrl;
    RemoteConn::setEndpoint(serverApplicationUrl + "/messagebroker/amf");
    RemoteConn::messageEndpoint = serverApplicationUrl + "/messagebroker/amfpolling";
    RemoteConn::fileServiceURL = serverApplicationUrl + '/' + LoadConfig::varoFileService;
}

static Database &serverUrlTable()
{
    auto &database = Database::of<server_url>();
    database.loadClass<server_url>();
    return database;
}

static void selectFastestStoredUrl(const QString &hotelCode)
{
    constexpr bool storeSelection = true;
    if (const auto line = getFastUrl(hotelCode))
        setSelectedUrl(*line, storeSelection);
    else
        clearSelectedUrl(hotelCode);
}

// Adds missing parts to the URLs of the lines, measures their speed, and passes the lines to `done`.
static void normalizeAndMeasureUrls(QList<server_url> lines,
                                    const std::function<void(const QList<server_url> &lines)> &done)
{
    for (auto &line : lines) {
        line.url = normalizeUrl(line.url.trimmed());
        line.speed = 0;
    }
    measureUrlSpeeds(lines, {Service::dispatcher(), done});
}

QList<server_url> getAllUrlItems(const QString &hotelCode)
{
    return serverUrlTable().select<server_url>("WHERE code = ? ORDER BY speed DESC", {hotelCode});
}

// Compares the stored speeds. testUrls() measures and stores them again.
std::optional<server_url> getFastUrl(const QString &hotelCode)
{
    const auto lines = getAllUrlItems(hotelCode);
    QStringList addresses;
    for (const auto &line : lines)
        addresses << line.url;
    const auto selectable = autoSelectableUrls(addresses.join(u',')).split(u',');
    for (const auto &line : lines)
        if (selectable.contains(line.url) && line.speed.orZero() >= LoadConfig::defaultMinSpeed)
            return line;
    return {};
}

std::optional<server_url> getSelectedUrl(const QString &hotelCode)
{
    const auto lines =
        serverUrlTable().select<server_url>("WHERE code = ? AND isSelected = 'T' ORDER BY id", {hotelCode});
    return lines.isEmpty() ? std::nullopt : std::optional(lines.first());
}

// Unlike useUrlForRequests(), gets the training mode from the program's configuration.
void setSelectedUrl(const server_url &line, bool storeSelection)
{
    if (storeSelection)
        serverUrlTable().execute(
            "UPDATE server_url SET isSelected = CASE id WHEN ? THEN 'T' ELSE 'F' END WHERE code = ?",
            {line.id.toDouble(), line.code});
    useUrlForRequests(line.url, LoadConfig::isTrain);
}

void clearSelectedUrl(const QString &hotelCode)
{
    serverUrlTable().execute("UPDATE server_url SET isSelected = 'F' WHERE code = ?", {hotelCode});
    RemoteConn::url = RemoteConn::messageEndpoint = QString();
    RemoteConn::fileServiceURL = QString();
    RemoteConn::setEndpoint({});
}

void saveUrls(const QString &hotelCode, const QList<server_url> &lines, const Callback<> &done)
{
    normalizeAndMeasureUrls(lines, [hotelCode, done](const QList<server_url> &measuredLines) {
        for (auto line : measuredLines)
            if (line.id > 0) { // the line is already stored
                serverUrlTable().execute("UPDATE server_url SET urlName = ?, url = ?, speed = ? WHERE id = ?",
                                         {line.urlName, line.url, line.speed.toDouble(), line.id.toDouble()});
            } else {
                line.code = hotelCode;
                serverUrlTable().save(line);
            }
        selectFastestStoredUrl(hotelCode);
        done();
    });
}

void testUrls(const QList<server_url> &lines, const Callback<> &done)
{
    normalizeAndMeasureUrls(lines, [done](const QList<server_url> &measuredLines) {
        for (const auto &line : measuredLines)
            serverUrlTable().execute("UPDATE server_url SET speed = ? WHERE id = ?",
                                     {line.speed.toDouble(), line.id.toDouble()});
        done();
    });
}

void deleteUrl(const server_url &line)
{
    serverUrlTable().remove(line);
    if (line.isSelected == u"T")
        selectFastestStoredUrl(line.code);
}

// Deletes the lines that the user hasn't entered.
void deleteSysUrl(const QString &hotelCode)
{
    serverUrlTable().execute("DELETE FROM server_url WHERE code = ? AND isSys = 'T'", {hotelCode});
}

QStringList displayNamesOfServerUrls(const RegisterHotel &hotel)
{
    const auto count = hotel.url.isEmpty() ? 0 : hotel.url.count(u',') + 1;
    const auto savedText = EncryptedLocalStoreUtil::getItem(hotel.code + URL_NAMES_KEY_SUFFIX);
    const auto savedNames = savedText.trimmed().isEmpty() ? QStringList() : savedText.split(STORED_NAMES_SEPARATOR);
    const bool hasNameForEachUrl = savedNames.size() == count;
    if (hasNameForEachUrl)
        return savedNames;
    QStringList numberedNames;
    for (int i = 0; i < count; ++i)
        numberedNames << hotel.descript + (i > 0 ? QString::number(i) : QString());
    return numberedNames;
}

} // namespace ServerUrlUtil

void AppUrl::fetchAndStoreGroupUrl(const Callback<> &done)
{
    const auto handleReply = [done](const Http::Response &answer) {
        if (!answer)
            return; // the previous URL is kept, and `done` isn't called
        RemoteConn::GROUP_URL = groupUrlFromReply(answer.text());
        done();
    };
    Http::postForm(QUrl(StaticVar::serverUrl() + LoadConfig::varoContext + "/update/getDistributeUrls"),
                   {{"hotelCode", selectedHotelCode()}}, {Service::dispatcher(), handleReply});
}

QString AppUrl::groupUrlFromReply(const QString &answer)
{
    static constexpr QLatin1String groupServerKey{"rurudeder"}; // name of the web application on the group's server
    for (const auto &entry : answer.split(u',')) {
        const auto keyAndValue = entry.split(u'=');
        if (entry.startsWith(groupServerKey) && keyAndValue.size() == 2)
            return keyAndValue[1];
    }
    return QLatin1String("");
}
