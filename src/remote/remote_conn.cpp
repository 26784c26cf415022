#include "remote/remote_conn.h"

#include "base/text/language.h"

namespace RemoteConn {

QProperty<QString> url, fileServiceURL;
QString messageEndpoint, GROUP_URL, FACADE_TXT;

namespace {

QString current;
QHash<QString, EndpointVO> facades;

void readFacades()
{
    facades.clear();
    if (current.isEmpty())
        return;
    const auto tail = current.section(QStringLiteral("://"), 1).section(u'/', 2);
    for (const auto &row : FACADE_TXT.split(u'\n')) {
        const auto line = row.trimmed();
        if (line.isEmpty() || line.startsWith(u'#'))
            continue;
        const auto fields = line.split(u',');
        EndpointVO facade;
        facade.destination = fields[0];
        if (fields.size() > 1)
            facade.endpoint =
                fields[1].isEmpty() ? url.value() : fields[1] + (fields[1].endsWith(u'/') ? "" : "/") + tail;
        const auto seconds = int(qBound(0.0, fields.value(2).trimmed().toDouble(), 1e6));
        if (seconds > 0)
            facade.requestTimeout = seconds;
        facades.insert(facade.destination, facade);
    }
}

} // namespace

QString endpoint() { return current; }

void setEndpoint(const QString &endpoint)
{
    if (endpoint == current)
        return;
    current = endpoint;
    readFacades();
}

QString context() { return current.first(qMax(0, current.indexOf(QLatin1String("messagebroker")))); }

std::pair<QByteArray, QByteArray> languageURLRequestHeader()
{
    return {QByteArray(LANGUAGE_HEADER.data()), Language::locale().toLower().toLatin1()};
}

const QHash<QString, EndpointVO> &FACADES_DICTIONARY() { return facades; }

} // namespace RemoteConn
