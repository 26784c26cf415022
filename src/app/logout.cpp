#include "app/logout.h"

#include "app/module_area.h"
#include "app/windows.h"
#include "hotel/constants.h"
#include "hotel/event_types.h"
#include "hotel/session.h"
#include "hotel/workstation_service.h"
#include "ui/the_alert.h"

namespace {

void leave()
{
    WorkStationStatusFacadeService::exitWorkStation();
    EventLocator::dispatchEvent(EventTypes::SWITCH_WINDOW, StaticConst::LOGOUT);
}

} // namespace

void logout(QWidget *trayButton)
{
    if (auto *area = Views::middleContent(); area && area->currentClient())
        guarded([&] { area->currentClient()->park(); });
    if (!windows.holdsUnsavedWork || !windows.holdsUnsavedWork())
        return leave();
    // Esc answers neither: the user stays.
    TheAlert::show(Language::text("tray_login_out_check"), Language::warningAlert(), TheAlert::OK | TheAlert::YES,
                   nullptr,
                   {UserManager::whileLoggedIn(),
                    [button = QPointer(trayButton)](TheAlert::Button pressed) {
                        if (pressed == TheAlert::YES)
                            leave();
                        else if (pressed == TheAlert::OK && windows.tray)
                            windows.tray(button);
                    }},
                   {.okLabel = Language::text("deal_with"), .yesLabel = Language::text("logout")});
}
