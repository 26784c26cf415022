#include "app/desk_devices.h"

#include "app/window/notice_bar.h"
#include "base/text/language.h"
#include "device/errand.h"
#include "hotel/bill/bill_service.h"
#include "hotel/staff/session.h"
#include "remote/background.h"
#include "ui/panels/passing_note.h"
#include "ui/panels/the_alert.h"

#include <QApplication>

namespace DeskDevices {

namespace {

// By then somebody types on.
void tellFault(const QString &text) { NoticeBar::say("printer", text); }

// What the printer has still to answer for, the newest last.
QStringList &atPrinter()
{
    static QStringList documents;
    return documents;
}

QString about(const QString &document, const QString &text)
{
    return document.isEmpty() ? text : document + QStringLiteral(": ") + text;
}

void sayPrinting()
{
    if (!atPrinter().isEmpty())
        sayInPassing(about(atPrinter().last(), Language::text("printing")), Passing::Underway);
}

void endPrinting(const QString &document)
{
    atPrinter().removeOne(document);
    endPassing();
    sayPrinting();
}

// Nobody takes it for printed.
void tellNotPrinted(const QString &document, const QString &text)
{
    endPrinting(document);
    TheAlert::show(about(document, text));
}

// A silent printer may still print, and then this is taken back. One notice doesn't hide another.
void tellSilent(const QString &document)
{
    endPrinting(document);
    NoticeBar::say("printer" + document, about(document, Language::text("printer_silent")));
}

void printed(const QString &document, const DeviceReply &reply)
{
    if (!reply.isSuccess())
        return tellNotPrinted(document, LanguageUtil::getMessage(Language::text("print_faild"), reply.field(2)));
    endPrinting(document);
    NoticeBar::takeBack("printer" + document); // it was only late
    if (atPrinter().isEmpty())
        sayInPassing(Language::text("print_success"));
    if (reply.text.count(u'|') < 5)
        return;
    BillPrintLog log;
    log.billCode = reply.field(3);
    log.billDataId = reply.field(4);
    log.printCount = reply.field(5);
    const Unheard background; // the paper lies there already
    BillFacadeService::saveBillPrintLog(log);
}

void signedOnTablet(const DeviceReply &reply)
{
    if (reply.isSuccess())
        sayInPassing(reply.field(2));
    else
        TheAlert::show(reply.field(2));
    EventLocator::dispatchEvent(IPAD_SIGNATURE, reply.isSuccess());
}

// Held for the whole run: what was asked for is done whichever screen is open by then.
DeviceChannel *held(const QString &channel, DeviceChannel::Answered answered, DeviceChannel::Failed failed = tellFault)
{
    return new DeviceChannel(channel, qApp, std::move(answered), std::move(failed));
}

} // namespace

void start() { EventLocator::listen(IntSocketUtil::COMMAND_REFUSED, qApp, tellFault); }

Workplace workplace()
{
    return {UserManager::getHotelGroupId(), UserManager::getHotelId(), UserManager::getWorkStationId(),
            UserManager::getWorkStationCode(), UserManager::getUserCode()};
}

void print(const DeviceCommand &command, const QString &document)
{
    const DeviceErrand errand{
        .command = command,
        .answered = [=](const DeviceReply &reply) { printed(document, reply); },
        .failed = [=](const QString &error) { tellNotPrinted(document, error); },
        .patience = std::chrono::minutes(2),
        .silent = [=] { tellSilent(document); },
    };
    if (!errand.begin(qApp))
        return;
    atPrinter() << document;
    sayPrinting();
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
