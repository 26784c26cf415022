#include "hotel/staff/login_service.h"

#include "base/text/language.h"
#include "remote/http.h"
#include "remote/remote_conn.h"

namespace {

// Returns the error in the reply, or nothing if the login was successful. An error has the format
// "faultCode=1;faultDetail=...". Any other text without ";" is a token.
std::optional<Fault> parseLoginFault(const QString &response)
{
    const bool isToken = !response.isEmpty() && !response.contains(u';') && !response.startsWith("faultCode=");
    if (isToken)
        return {};
    QHash<QString, QString> fields;
    for (const auto &piece : response.split(u';'))
        if (piece.contains(u'='))
            fields.insert(piece.section(u'=', 0, 0).trimmed(), piece.section(u'=', 1));
    Fault fault;
    fault.kind = Fault::Business;
    fault.faultCode = fields.value("faultCode");
    fault.faultString = fields.value("faultString");
    fault.faultDetail = fields.value("faultDetail");
    fault.extendedData = {{"from", "VY"}}; // from the hotel's server, not from the connection
    return fault;
}

Fault createConnectionFault(const Http::Response &response)
{
    Fault fault;
    fault.kind = response.hasTimedOut ? Fault::TimedOut : Fault::Transport;
    fault.faultCode = response.hasTimedOut ? "Client.Error.RequestTimeout" : "Channel.Call.Failed";
    const bool isCertificateRefused = response.networkError == QNetworkReply::SslHandshakeFailedError;
    fault.faultString =
        isCertificateRefused ? Language::text("fault_certificate") : connectionFaultText(fault.faultCode);
    fault.faultDetail = response.error;
    return fault;
}

} // namespace

void LoginFacadeService::loginCenter(const QString &userName, const QString &password, const QString &hotelCode,
                                     const QString &loginType, const QString &authenticationMode,
                                     Callback<QString> success, Callback<Fault> failure)
{
    const bool hasOwnLoginService = loginType == "LOGIN_YUN_HOTEL"; // this program never passes this type
    const QString service = hasOwnLoginService ? "loginCenterInn" : "loginCenter";
    const auto handleReply = [success, failure](const Http::Response &response) {
        if (!response)
            failure(createConnectionFault(response));
        else if (const auto refusal = parseLoginFault(response.text()))
            failure(*refusal);
        else
            success(response.text());
    };
    Http::postForm(QUrl(RemoteConn::serverContextUrl() + service),
                   {{"userName", userName},
                    {"password", password},
                    {"typeCode", hotelCode},
                    {"type", loginType},
                    {"pwdMod", authenticationMode},
                    {RemoteConn::LANGUAGE_HEADER, Language::locale()}},
                   {Service::dispatcher(), handleReply},
                   {.timeout = std::chrono::seconds(30), .headers = {RemoteConn::languageURLRequestHeader()}});
}
