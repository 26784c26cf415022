#include "app/desk_devices.h"

#include "app/window/notice_bar.h"
#include "base/language.h"
#include "hotel/bill/bill_service.h"
#include "hotel/staff/session.h"
#include "ui/panels/passing_note.h"

#include <QApplication>

namespace DeskDevices {

namespace {

// By then somebody types on.
void tellFault(const QString &text) { NoticeBar::say("printer", text); }

void printed(const DeviceReply &reply)
{
    if (!reply.isSuccess()) {
        tellFault(LanguageUtil::getMessage(Language::text("print_faild"), reply.field(2)));
        return;
    }
    sayInPassing(Language::text("print_success"));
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
    reply.isSuccess() ? sayInPassing(reply.field(2)) : tellFault(reply.field(2));
    EventLocator::dispatchEvent(IPAD_SIGNATURE, reply.isSuccess());
}

// Held for the whole run: what was asked for is done whichever screen is open by then.
DeviceChannel *held(const QString &channel, DeviceChannel::Answered answered)
{
    return new DeviceChannel(channel, qApp, std::move(answered), tellFault);
}

} // namespace

void start() { EventLocator::listen(IntSocketUtil::COMMAND_REFUSED, qApp, tellFault); }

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
        sayInPassing(Language::text("printing"));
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
