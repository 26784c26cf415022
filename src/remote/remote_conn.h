#pragma once

#include <QHash>
#include <QProperty>

// The addresses of the hotel's server. They depend on the server line, which is one of several URLs for the same
// server.
namespace RemoteConn {

extern QProperty<QString> url;  // the URL of the selected server line; ends in "/"
extern QString messageEndpoint; // URL where messages for this workstation are fetched
inline constexpr QLatin1String messageServiceId{"my-polling-amf"};
extern QProperty<QString> fileServiceURL;
extern QString GROUP_URL; // URL of the group server; empty if there is none
inline constexpr QLatin1String LANGUAGE_HEADER{"flex.messaging.request.language"};

// The URL of remote calls.
QString endpoint();
void setEndpoint(const QString &endpoint);
// Returns the part of the endpoint before "messagebroker". This is the base URL of services that are called by plain
// HTTP.
QString serverContextUrl();

std::pair<QByteArray, QByteArray> languageURLRequestHeader();

// Lists the services ("destinations") that run on other servers, one per line: "destination,base address,timeout in
// seconds". "#" begins a comment. The table is rebuilt when the endpoint changes.
extern QString FACADE_TXT;
struct EndpointVO
{
    QString destination;
    QString endpoint;
    int requestTimeout = 30;
};
const QHash<QString, EndpointVO> &FACADES_DICTIONARY();

} // namespace RemoteConn
