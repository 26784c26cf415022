#include "remote/remote_conn.h"

#include "base/text/language.h"

namespace RemoteConn {

QProperty<QString> url, fileServiceURL;
QString messageEndpoint, GROUP_URL, FACADE_TXT;

namespace {

QString currentEndpoint;
QHash<QString, EndpointVO> endpointsByService;

void parseServiceEndpoints()
{
    endpointsByService.clear();
    if (currentEndpoint.isEmpty())
        return;
    // "messagebroker/amf" in "http://hotel/varomivo/messagebroker/amf"
    const auto endpointPath = currentEndpoint.section(QStringLiteral("://"), 1).section(u'/', 2);
    for (const auto &row : FACADE_TXT.split(u'\n')) {
        // "destination,base address,timeout in seconds". The address and the timeout may be missing.
        const auto line = row.trimmed();
        if (line.isEmpty() || line.startsWith(u'#'))
            continue;
        const auto fields = line.split(u',');
        EndpointVO service;
        service.destination = fields[0];
        const bool hasAddressField = fields.size() > 1; // otherwise, the service has the usual endpoint
        if (hasAddressField) {
            const auto baseAddress = fields[1];
            if (baseAddress.isEmpty())
                service.endpoint = url.value(); // the selected server line
            else
                service.endpoint = baseAddress + (baseAddress.endsWith(u'/') ? "" : "/") + endpointPath;
        }
        constexpr double maxSeconds = 1e6; // fits into an int
        const auto seconds = int(qBound(0.0, fields.value(2).trimmed().toDouble(), maxSeconds));
        if (seconds > 0)
            service.requestTimeout = seconds;
        endpointsByService.insert(service.destination, service);
    }
}

} // namespace

QString endpoint() { return currentEndpoint; }

void setEndpoint(const QString &endpoint)
{
    if (endpoint == currentEndpoint)
        return;
    currentEndpoint = endpoint;
    parseServiceEndpoints();
}

QString serverContextUrl()
{
    return currentEndpoint.first(qMax(0, currentEndpoint.indexOf(QLatin1String("messagebroker"))));
}

std::pair<QByteArray, QByteArray> languageURLRequestHeader()
{
    return {QByteArray(LANGUAGE_HEADER.data()), Language::locale().toLower().toLatin1()};
}

const QHash<QString, EndpointVO> &FACADES_DICTIONARY() { return endpointsByService; }

} // namespace RemoteConn
