#include "app/fault_handler.h"

#include "base/text/language.h"
#include "hotel/shared/event_types.h"
#include "hotel/staff/session.h"
#include "remote/service.h"

namespace ExceptUtil {

namespace {

void lockAfterSessionLoss()
{
    // If several calls are pending when the session is lost, they all fail with this fault. Only the first one must
    // lock the program.
    if (UserManager::getUserCode().isEmpty() || Service::session_invalid)
        return;
    Service::handleSessionLost();
    EventLocator::dispatchEvent(EventTypes::CLIENT_SESSION_INVALID);
}

} // namespace

ErrorText errorText(const Fault &fault)
{
    const auto codeSuffix = " - " + Language::text("fault_code") + fault.faultCode;
    const auto detail = fault.faultDetail.isEmpty() ? fault.faultString : fault.faultDetail;
    if (fault.kind == Fault::Business && fault.isNotice())
        return {.faultString = fault.faultString, .faultDetail = fault.faultDetail, .isNotice = true};
    if (fault.kind == Fault::Business)
        return {fault.faultString, detail + codeSuffix};
    const QString failedCall =
        fault.destination.isEmpty()
            ? QString()
            : "messageId:" + fault.messageId + " destination:" + fault.destination + '.' + fault.operation + "  ";
    const auto connectionText = connectionFaultText(fault.faultCode);
    if (connectionText.isEmpty())
        return {fault.faultString, failedCall + detail + codeSuffix};
    return {fault.isReplyLost() ? connectionText : Language::text("fault_send_failed") + '\n' + connectionText,
            (failedCall + fault.faultDetail).trimmed() + codeSuffix};
}

void errorMessageHandler(const Fault &fault, bool showAlert)
{
    if (fault.isSessionLost()) {
        lockAfterSessionLoss();
        return;
    }
    if (!showAlert || fault.kind == Fault::NoSession)
        return;
    const auto text = errorText(fault);
    EventLocator::dispatchEvent(text.isNotice ? EventTypes::CLIENT_ERROR_BIZ_MSG : EventTypes::CLIENT_ERROR_MSG,
                                Language::infoAlert(), text.faultString, text.faultDetail);
}

void startHandlingRemoteFaults()
{
    // Static, so that only the first call connects the handler.
    static const auto connection = QObject::connect(Service::dispatcher(), &Service::remoteCallFailed,
                                                    Service::dispatcher(), &errorMessageHandler);
    Q_UNUSED(connection)
}

} // namespace ExceptUtil
