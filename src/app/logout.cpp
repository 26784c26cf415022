#include "app/logout.h"

#include "app/window/module_area.h"
#include "app/windows.h"
#include "hotel/audit/day_close.h"
#include "hotel/doorcard/card_desk.h"
#include "hotel/shared/constants.h"
#include "hotel/shared/event_types.h"
#include "hotel/staff/session.h"
#include "hotel/workstation/workstation_service.h"
#include "local/store/key_value_store.h"
#include "ui/panels/popup.h"
#include "ui/panels/the_alert.h"

#include <QTimer>

namespace {

// Whoever closes the day knows that it waits for him then.
void afterDay(const Reply<> &go)
{
    if (DayClose::ofThisLogin()->isUnderway())
        TheAlert::ask(Language::text("night_audit_leave"), go);
    else
        go();
}

// Once the shown screen has asked about what would be lost, such as a deposit that is typed and not taken.
void afterScreen(const Reply<> &leave)
{
    const Reply<> go{UserManager::whileLoggedIn(), [leave] { afterDay(leave); }};
    auto *area = Views::middleContent();
    auto *screen = area ? area->currentClient() : nullptr;
    if (!screen)
        return go();
    area->readField({screen, [screen, go] {
                         // What lies over it is a question already.
                         Popup::covers(screen) ? go() : screen->askToLeave(go);
                     }});
}

// Answers whether anything in the tray isn't saved.
bool parkWork()
{
    if (auto *area = Views::middleContent(); area && area->currentClient())
        guarded([&] { area->currentClient()->park(); });
    return windows.holdsUnsavedWork && windows.holdsUnsavedWork();
}

// A door card that is written after the user has left would be in nobody's books.
bool isEncoderWorking()
{
    if (!CardDesk::desk()->encoder.isWorking())
        return false;
    TheAlert::show(Language::text("encoder_busy"));
    return true;
}

void leave(const QString &hotelCode)
{
    if (!hotelCode.isEmpty()) {
        EncryptedLocalStoreUtil::setItem(EncryptedLocalStoreUtil::HOTEL_OR_GROUP_CODE, hotelCode);
        EncryptedLocalStoreUtil::setItem(EncryptedLocalStoreUtil::DB_BUILD_FLAG, "true");
    }
    WorkStationStatusFacadeService::exitWorkStation();
    EventLocator::dispatchEvent(EventTypes::SWITCH_WINDOW, StaticConst::LOGOUT);
}

} // namespace

static void askAndLeave(QWidget *trayButton, const QString &hotelCode)
{
    if (isEncoderWorking())
        return;
    if (!parkWork())
        return leave(hotelCode);
    // Esc answers neither: the user stays.
    TheAlert::show(Language::text("tray_login_out_check"), Language::warningAlert(), TheAlert::OK | TheAlert::YES,
                   nullptr,
                   {UserManager::whileLoggedIn(),
                    [hotelCode, button = QPointer(trayButton)](TheAlert::Button pressed) {
                        if (pressed == TheAlert::YES)
                            leave(hotelCode);
                        else if (pressed == TheAlert::OK && windows.tray)
                            windows.tray(button);
                    }},
                   {.okLabel = Language::text("deal_with"), .yesLabel = Language::text("logout")});
}

void logout(QWidget *trayButton, const QString &hotelCode)
{
    afterScreen(
        {UserManager::whileLoggedIn(), [hotelCode, button = QPointer(trayButton)] { askAndLeave(button, hotelCode); }});
}

static void askAndEnd()
{
    static QPointer<TheAlert> question;
    if (question || isEncoderWorking())
        return;
    auto text = Language::text("system_not_check_out_program");
    if (parkWork())
        text += u'\n' + Language::text("tray_kept");
    const auto end = [] {
        WorkStationStatusFacadeService::exitWorkStation();
        // Time for the news to leave.
        QTimer::singleShot(200, [] { EventLocator::dispatchEvent(EventTypes::SWITCH_WINDOW, StaticConst::EXIT); });
    };
    question = TheAlert::ask(text, {UserManager::whileLoggedIn(), end});
}

void closeProgram() { afterScreen({UserManager::whileLoggedIn(), askAndEnd}); }
