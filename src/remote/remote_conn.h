#pragma once

#include <QHash>
#include <QProperty>

// Where the traffic to the hotel's server goes: addresses below the selected server line.
namespace RemoteConn {

extern QProperty<QString> url; // of the server line, ends in "/"
extern QString messageEndpoint;
inline constexpr QLatin1String messageServiceId{"my-polling-amf"};
extern QProperty<QString> fileServiceURL;
extern QString GROUP_URL; // of the group server; empty when there is none
inline constexpr QLatin1String LANGUAGE_HEADER{"flex.messaging.request.language"};

// The address of remote calls.
QString endpoint();
void setEndpoint(const QString &endpoint);
// What stands before "messagebroker" in it: plain HTTP services are found there.
QString context();

// The language header of plain HTTP requests.
std::pair<QByteArray, QByteArray> languageURLRequestHeader();

// Destinations that are served elsewhere: "destination,base address,seconds", one a line, "#" before remarks. The table
// is made from the text whenever the endpoint changes.
extern QString FACADE_TXT;
struct EndpointVO
{
    QString destination;
    QString endpoint;
    int requestTimeout = 30;
};
const QHash<QString, EndpointVO> &FACADES_DICTIONARY();

} // namespace RemoteConn
