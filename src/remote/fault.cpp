#include "remote/fault.h"

#include "base/text/language.h"
#include "base/text/string_utils.h"

// The type of a fault whose text is written for the user.
static const QString noticeType = QStringLiteral("1");

Fault Fault::createLocalBusinessFault(const QString &reason)
{
    Fault fault;
    fault.kind = Fault::Business;
    fault.faultString = reason;
    fault.extendedData = {{"bizType", noticeType}};
    return fault;
}

bool Fault::isNotice() const { return extendedData.value("bizType").toString() == noticeType; }

bool Fault::isReplyLost() const
{
    return faultCode == u"Client.Error.DeliveryInDoubt" || faultCode == u"Client.Error.RequestTimeout";
}

QString connectionFaultText(const QString &faultCode)
{
    static const QHash<QString, QString> keys{
        {QStringLiteral("Client.Error.MessageSend"), QStringLiteral("fault_cannot_connect")},
        {QStringLiteral("Channel.Call.Failed"), QStringLiteral("fault_cannot_connect")},
        {QStringLiteral("Client.Error.RequestTimeout"), QStringLiteral("fault_timed_out")},
        {QStringLiteral("Client.Error.DeliveryInDoubt"), QStringLiteral("fault_in_doubt")},
        {QStringLiteral("Server.Acknowledge.Failed"), QStringLiteral("fault_no_acknowledge")},
        {QStringLiteral("Server.Processing.DuplicateSessionDetected"), QStringLiteral("fault_duplicate_session")}};
    const auto key = keys.value(faultCode);
    return key.isEmpty() ? QString() : Language::text(key);
}

QString faultText(const Fault &fault)
{
    QString text;
    // Unlike !isEmpty(), isNotEmpty() is also false for the text "null".
    if (StringUtils::isNotEmpty(fault.faultString))
        text = fault.faultString;
    const bool containsDetail = text.endsWith(fault.faultDetail); // the text often does
    if (StringUtils::isNotEmpty(fault.faultDetail) && !containsDetail) {
        if (!text.isEmpty())
            text += u'\n';
        text += fault.faultDetail;
    }
    // The text of a business fault is sufficient for the user.
    const bool needsCode = text.isEmpty() || fault.kind != Fault::Business;
    if (StringUtils::isNotEmpty(fault.faultCode) && needsCode)
        text += QLatin1String(" - ") + fault.faultCode;
    // The text only contains the address of another server if that server couldn't be reached.
    const bool isGroupServerUnreachable = text.indexOf(QLatin1String("rurudeder/messagebroker/amf")) > 0;
    const bool isMemberServerUnreachable = text.indexOf(QLatin1String("dodurozuzo/messagebroker/amf")) > 0;
    if (isGroupServerUnreachable)
        return Language::text(QStringLiteral("zuv_groupserver_unable_connect"));
    if (isMemberServerUnreachable)
        return Language::text(QStringLiteral("zuv_memberserver_unable_connect"));
    // If the reply was lost, the message only says that the user must check the result. Technical details would
    // distract from that.
    if (fault.isReplyLost())
        return connectionFaultText(fault.faultCode);
    return text.isEmpty() ? QStringLiteral("Fault Message") : text;
}
