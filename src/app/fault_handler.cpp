#include "app/fault_handler.h"

#include "base/text/language.h"
#include "hotel/shared/event_types.h"
#include "hotel/staff/session.h"
#include "remote/service.h"

namespace ExceptUtil {

namespace {

void lockAfterSessionLoss()
{
    const bool isLoggedIn = !UserManager::getUserCode().isEmpty();
    const bool isAlreadyLocked = Service::session_invalid; // by another call that has failed for the same reason
    if (!isLoggedIn || isAlreadyLocked)
        return;
    Service::handleSessionLost();
    EventLocator::dispatchEvent(EventTypes::CLIENT_SESSION_INVALID);
}

} // namespace

ErrorText errorText(const Fault &fault)
{
    if (fault.kind == Fault::Business && fault.isNotice())
        return {.faultString = fault.faultString, .faultDetail = fault.faultDetail, .isNotice = true};
    const auto codeSuffix = " - " + Language::text("fault_code") + fault.faultCode;
    const auto detail = fault.faultDetail.isEmpty() ? fault.faultString : fault.faultDetail;
    if (fault.kind == Fault::Business)
        return {fault.faultString, detail + codeSuffix};
    const QString failedCall =
        fault.destination.isEmpty()
            ? QString()
            : "messageId:" + fault.messageId + " destination:" + fault.destination + '.' + fault.operation + "  ";
    const auto connectionText = connectionFaultText(fault.faultCode);
    const bool isConnectionFault = !connectionText.isEmpty();
    if (!isConnectionFault)
        return {fault.faultString, failedCall + detail + codeSuffix};
    // Leaves out `faultString`, which repeats `connectionText`.
    const auto connectionDetail = (failedCall + fault.faultDetail).trimmed() + codeSuffix;
    if (fault.isReplyLost())
        return {connectionText, connectionDetail};
    const auto notDone = Language::text("fault_send_failed"); // "This couldn't be done"
    return {notDone + '\n' + connectionText, connectionDetail};
}

void errorMessageHandler(const Fault &fault, bool showAlert)
{
    if (fault.isSessionLost()) {
        lockAfterSessionLoss();
        return;
    }
    // Calls that follow the loss of the session aren't sent, and fail for this reason.
    const bool isShownByLockWindow = fault.kind == Fault::NoSession;
    if (!showAlert || isShownByLockWindow)
        return;
    const auto text = errorText(fault);
    const auto &messageEvent = text.isNotice ? EventTypes::CLIENT_ERROR_BIZ_MSG : EventTypes::CLIENT_ERROR_MSG;
    EventLocator::dispatchEvent(messageEvent, Language::infoAlert(), text.faultString, text.faultDetail);
}

void startHandlingRemoteFaults()
{
    // Static, so that only the first call connects the handler.
    [[maybe_unused]] static const auto connection = QObject::connect(Service::dispatcher(), &Service::remoteCallFailed,
                                                                     Service::dispatcher(), &errorMessageHandler);
}

} // namespace ExceptUtil
