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
    const auto code = " - " + Language::text("fault_code") + fault.faultCode;
    const auto detail = fault.faultDetail.isEmpty() ? fault.faultString : fault.faultDetail;
    if (fault.kind == Fault::Business && fault.isNotice())
        return {true, fault.faultString, fault.faultDetail};
    if (fault.kind == Fault::Business)
        return {false, fault.faultString, detail + code};
    const QString request =
        fault.destination.isEmpty()
            ? QString()
            : "messageId:" + fault.messageId + " destination:" + fault.destination + '.' + fault.operation + "  ";
    if (const auto standard = connectionFaultText(fault.faultCode); !standard.isEmpty())
        return {false, fault.isReplyLost() ? standard : Language::text("fault_send_failed") + '\n' + standard,
                (request + fault.faultDetail).trimmed() + code};
    return {false, fault.faultString, request + detail + code};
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
    EventLocator::dispatchEvent(text.isBusinessError ? EventTypes::CLIENT_ERROR_BIZ_MSG : EventTypes::CLIENT_ERROR_MSG,
                                Language::infoAlert(), text.faultString, text.faultDetail);
}

void startHandlingRemoteFaults()
{
    static const auto once = QObject::connect(Service::dispatcher(), &Service::remoteCallFailed, Service::dispatcher(),
                                              &errorMessageHandler);
    Q_UNUSED(once)
}

} // namespace ExceptUtil
