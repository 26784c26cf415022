#include "app/desk_devices.h"

#include "hotel/bill/bill_service.h"
#include "hotel/staff/session.h"
#include "ui/panels/the_alert.h"

#include <QApplication>

namespace DeskDevices {

namespace {

// One box tells of the printer: what it says now takes the place of what it said before.
QPointer<TheAlert> printAlert;

void tell(const QString &text, const QString &title = Language::infoAlert(), int seconds = 0)
{
    if (printAlert)
        printAlert->dismiss();
    printAlert = TheAlert::show(text, title, TheAlert::OK, nullptr, {}, {.secondForCancel = seconds});
}

void printed(const DeviceReply &reply)
{
    if (!reply.isSuccess()) {
        tell(LanguageUtil::getMessage(Language::text("print_faild"), reply.field(2)), {});
        return;
    }
    tell(Language::text("print_success"), Language::infoAlert(), 3);
    if (reply.text.count(u'|') < 5)
        return;
    BillPrintLog log;
    log.billCode = reply.field(3);
    log.billDataId = reply.field(4);
    log.printCount = reply.field(5);
    BillFacadeService::saveBillPrintLog(log);
}

void signedOnTablet(const DeviceReply &reply)
{
    tell(reply.field(2), {});
    EventLocator::dispatchEvent(IPAD_SIGNATURE, reply.isSuccess());
}

// Held for the whole run: what was asked for is done whichever screen is open by then.
DeviceChannel *held(const QString &channel, DeviceChannel::Answered answered)
{
    return new DeviceChannel(channel, qApp, std::move(answered), [](const QString &error) { tell(error); });
}

} // namespace

void start()
{
    EventLocator::listen(IntSocketUtil::COMMAND_REFUSED, qApp, [](const QString &text) { TheAlert::show(text); });
}

Workplace workplace()
{
    return {UserManager::getHotelGroupId(), UserManager::getHotelId(), UserManager::getWorkStationId(),
            UserManager::getWorkStationCode(), UserManager::getUserCode()};
}

void print(const DeviceCommand &command)
{
    static QPointer<DeviceChannel> printer;
    if (!printer)
        printer = held(IntSocketUtil::PRINT, printed);
    if (printer->send(command))
        tell(Language::text("printing"));
}

void handOverScreen()
{
    static QPointer<DeviceChannel> screen;
    if (!screen)
        screen = held(IntSocketUtil::FUZHU, [](const DeviceReply &) {});
    screen->send(IntSocketUtil::helper("10"));
}

void signOnTablet(const Document &bill)
{
    static QPointer<DeviceChannel> tablet;
    if (!tablet)
        tablet = held(IntSocketUtil::PADSIGN, signedOnTablet);
    tablet->send(IntSocketUtil::ipdaSignature(workplace(), bill));
}

} // namespace DeskDevices
