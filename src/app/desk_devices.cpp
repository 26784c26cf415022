#include "app/desk_devices.h"

#include "app/window/notice_bar.h"
#include "base/text/language.h"
#include "device/device_request.h"
#include "hotel/bill/bill_service.h"
#include "hotel/staff/session.h"
#include "remote/call_context.h"
#include "ui/panels/the_alert.h"
#include "ui/panels/toast.h"

#include <QApplication>

namespace DeskDevices {

namespace {

// The fields of a reply, separated by "|". The first two are the channel and the status.
enum DeskReplyField { MessageField = 2, BillCodeField, BillDataIdField, PrintCountField };

QString printerNoticeName(const QString &documentName) { return "printer" + documentName; }

// The documents for which the printer hasn't replied yet, the newest last.
QStringList &pendingPrintJobs()
{
    static QStringList documents;
    return documents;
}

QString messageWithDocumentName(const QString &documentName, const QString &text)
{
    return documentName.isEmpty() ? text : documentName + QStringLiteral(": ") + text;
}

void showPrintingToast()
{
    if (!pendingPrintJobs().isEmpty())
        showToast(messageWithDocumentName(pendingPrintJobs().last(), Language::text("printing")),
                  ToastKind::InProgress);
}

void removePrintJobAndUpdateToast(const QString &documentName)
{
    pendingPrintJobs().removeOne(documentName);
    hideToast();
    showPrintingToast(); // if another document is still being printed
}

// Shows the error in a dialog. A notice could be overlooked, and the user would believe that the document was printed.
void showPrintError(const QString &documentName, const QString &text)
{
    removePrintJobAndUpdateToast(documentName);
    TheAlert::show(messageWithDocumentName(documentName, text));
}

// Informs the user that the printer hasn't replied. If it prints the document later, the notice is removed.
void showPrinterTimeout(const QString &documentName)
{
    removePrintJobAndUpdateToast(documentName);
    NoticeBar::showNotice(printerNoticeName(documentName),
                          messageWithDocumentName(documentName, Language::text("printer_silent")));
}

void handlePrintReply(const QString &documentName, const DeviceReply &reply)
{
    const auto printerMessage = reply.field(MessageField);
    if (!reply.isSuccess())
        return showPrintError(documentName, Language::text("print_faild", printerMessage));
    removePrintJobAndUpdateToast(documentName);
    NoticeBar::removeNotice(printerNoticeName(documentName)); // shown by showPrinterTimeout()
    if (pendingPrintJobs().isEmpty())
        showToast(Language::text("print_success"));
    const auto lastFieldIndex = reply.text.count(u'|');
    const bool containsPrintedBill = lastFieldIndex >= PrintCountField;
    if (!containsPrintedBill)
        return;
    BillPrintLog log;
    log.billCode = reply.field(BillCodeField);
    log.billDataId = reply.field(BillDataIdField);
    log.printCount = reply.field(PrintCountField);
    // If the log entry can't be saved, the user needn't know, because the document is printed.
    const IgnoreFailuresScope background;
    BillFacadeService::saveBillPrintLog(log);
}

void handleSignatureReply(const DeviceReply &reply)
{
    const auto tabletMessage = reply.field(MessageField);
    if (reply.isSuccess())
        showToast(tabletMessage);
    else
        TheAlert::show(tabletMessage);
    EventLocator::dispatchEvent(SIGNATURE_TABLET_REPLIED, reply.isSuccess());
}

// The channel stays open until the program ends, so that commands are completed even if the screen is closed.
DeviceChannel *openPermanentChannel(const QString &channel, DeviceChannel::ReplyHandler answered)
{
    // A notice, because a dialog would interrupt a user who is typing.
    const auto showError = [channel](const QString &error) { NoticeBar::showNotice("device " + channel, error); };
    return new DeviceChannel(channel, qApp, std::move(answered), showError);
}

} // namespace

void showNoticeOnRejectedCommands()
{
    EventLocator::listen(IntSocketUtil::COMMAND_REJECTED_BEFORE_SENDING, qApp,
                         [](const QString &error) { NoticeBar::showNotice("rejected command", error); });
}

WorkstationAndUser currentWorkstationAndUser()
{
    return {UserManager::getHotelGroupId(), UserManager::getHotelId(), UserManager::getWorkStationId(),
            UserManager::getWorkStationCode(), UserManager::getUserCode()};
}

void print(const DeviceCommand &command, const QString &documentName)
{
    const DeviceRequest request{
        .command = command,
        .replyHandler = [=](const DeviceReply &reply) { handlePrintReply(documentName, reply); },
        .connectionFailureHandler = [=](const QString &error) { showPrintError(documentName, error); },
        .timeout = std::chrono::minutes(2),
        .timeoutHandler = [=] { showPrinterTimeout(documentName); },
    };
    const bool isAccepted = request.send(qApp); // the reply is also handled if the screen is closed meanwhile
    if (!isAccepted)
        return; // showNoticeOnRejectedCommands() has informed the user
    pendingPrintJobs() << documentName;
    showPrintingToast();
}

void showProgramOnGuestScreen()
{
    static QPointer<DeviceChannel> guestScreenChannel;
    const auto ignoreReply = [](const DeviceReply &) {};
    const auto &guestScreen = IntSocketUtil::FUZHU; // "auxiliary" in Chinese
    if (!guestScreenChannel)
        guestScreenChannel = openPermanentChannel(guestScreen, ignoreReply);
    const QString showProgram = "10";
    guestScreenChannel->send(IntSocketUtil::helper(showProgram));
}

void requestTabletSignature(const BillOrReportRequest &bill)
{
    static QPointer<DeviceChannel> tabletChannel;
    if (!tabletChannel)
        tabletChannel = openPermanentChannel(IntSocketUtil::PADSIGN, handleSignatureReply);
    const auto signatureCommand = IntSocketUtil::ipdaSignature(currentWorkstationAndUser(), bill);
    tabletChannel->send(signatureCommand);
}

} // namespace DeskDevices
