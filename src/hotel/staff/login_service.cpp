#include "hotel/staff/login_service.h"

#include "base/text/language.h"
#include "remote/http.h"
#include "remote/remote_conn.h"

namespace {

// A refusal reads "faultCode=1;faultDetail=...". A token never holds either sign.
std::optional<Fault> parseLoginFault(const QString &answer)
{
    if (!answer.isEmpty() && !answer.contains(u';') && !answer.startsWith("faultCode="))
        return {};
    QHash<QString, QString> fields;
    for (const auto &piece : answer.split(u';'))
        if (piece.contains(u'='))
            fields.insert(piece.section(u'=', 0, 0).trimmed(), piece.section(u'=', 1));
    Fault fault;
    fault.kind = Fault::Business;
    fault.faultCode = fields.value("faultCode");
    fault.faultString = fields.value("faultString");
    fault.faultDetail = fields.value("faultDetail");
    fault.extendedData = {{"from", "VY"}};
    return fault;
}

} // namespace

void LoginFacadeService::loginCenter(const QString &userName, const QString &password, const QString &typeCode,
                                     const QString &type, const QString &passwordMode, Callback<QString> success,
                                     Callback<Fault> failure)
{
    const QString service = type == "LOGIN_YUN_HOTEL" ? "loginCenterInn" : "loginCenter";
    Http::postForm(QUrl(RemoteConn::context() + service),
                   {{"userName", userName},
                    {"password", password},
                    {"typeCode", typeCode},
                    {"type", type},
                    {"pwdMod", passwordMode},
                    {RemoteConn::LANGUAGE_HEADER, Language::locale()}},
                   {Service::dispatcher(),
                    [success, failure](const Http::Response &answer) {
                        if (!answer) {
                            Fault fault;
                            fault.kind = answer.timedOut ? Fault::TimedOut : Fault::Transport;
                            fault.faultCode = answer.timedOut ? "Client.Error.RequestTimeout" : "Channel.Call.Failed";
                            fault.faultString = answer.networkError == QNetworkReply::SslHandshakeFailedError
                                                    ? Language::text("fault_certificate")
                                                    : connectionFaultText(fault.faultCode);
                            fault.faultDetail = answer.error;
                            failure(fault);
                        } else if (const auto refusal = parseLoginFault(answer.text())) {
                            failure(*refusal);
                        } else {
                            success(answer.text());
                        }
                    }},
                   {.timeout = std::chrono::seconds(30), .headers = {RemoteConn::languageURLRequestHeader()}});
}
