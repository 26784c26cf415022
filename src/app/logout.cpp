#include "app/logout.h"

#include "app/main_window_dependencies.h"
#include "app/window/module_area.h"
#include "hotel/audit/day_close.h"
#include "hotel/doorcard/door_card_manager.h"
#include "hotel/shared/constants.h"
#include "hotel/shared/event_types.h"
#include "hotel/staff/session.h"
#include "hotel/workstation/workstation_service.h"
#include "local/store/key_value_store.h"
#include "remote/service.h"
#include "ui/grids/cell_store.h"
#include "ui/panels/popup.h"
#include "ui/panels/the_alert.h"

#include <QTimer>

namespace {

// Asks the user before their night audit is interrupted. It only continues at their next login.
void confirmNightAuditInterruption(const Callback<> &go)
{
    if (DayClose::instance()->isInProgress())
        TheAlert::confirm(Language::text("night_audit_leave"), go);
    else
        go();
}

// Lets the screen ask about unsaved data, and then calls `leave`. First waits for requests that the last edit has
// triggered, because they would be lost at the logout. If the edit has opened a question or an error message, the user
// has to answer that first and stays logged in.
void waitForCallsThenConfirmLeave(HistroyClient *screen, const Callback<> &leave)
{
    if (Popup::isCoveredByModalPopup(screen))
        return;
    if (Service::num() == 0)
        return screen->requestLeave(leave);
    QObject::connect(
        Service::dispatcher(), &Service::windowUnblocked, screen, [=] { waitForCallsThenConfirmLeave(screen, leave); },
        Qt::ConnectionType(Qt::QueuedConnection | Qt::SingleShotConnection));
}

// Calls `then` when the values that the user has typed in sheets are saved, because they would be lost at the logout.
// Until then, the window is blocked. If the user cancels the wait, asks whether to leave anyway. If they have to answer
// whether to overwrite a colleague's value, or a value can't be saved, they stay logged in.
void runWhenSheetsSaved(HistroyClient *screen, int failedSaveCountBefore, const Callback<> &then)
{
    auto *wait = new QObject(screen);
    const auto windowBlockingToken = std::make_shared<WindowBlockingToken>();
    // Returns false if the wait has already ended.
    const auto endWait = [=] {
        wait->deleteLater();
        return std::exchange(*windowBlockingToken, {}) != nullptr;
    };
    *windowBlockingToken = Service::createWindowBlockingToken(
        {wait, [=] {
             endWait();
             TheAlert::confirmDefaultNo(Language::text("typed_not_saved") + u'\n' + Language::text("leave_anyway"),
                                        then);
         }});
    Popup::connectToPopupChanges(wait, [=] {
        if (Popup::isCoveredByModalPopup(screen))
            endWait();
    });
    CellStore::runWhenAllStoresSaved({wait, [=] {
                                          if (endWait() && CellStore::failedSaveCount() == failedSaveCountBefore)
                                              then();
                                      }});
}

// Before the user leaves, the current screen asks about data that would be lost, such as a deposit that was entered but
// not posted.
void confirmScreenLeave(const Callback<> &leave)
{
    const Callback<> go{UserManager::sessionContext(), [leave] { confirmNightAuditInterruption(leave); }};
    auto *area = Views::middleContent();
    auto *screen = area ? area->currentClient() : nullptr;
    if (!screen)
        return go();
    // If a popup covers the screen, the user already has a question to answer. The screen doesn't ask another one.
    const bool hasPopupAsked = Popup::isCoveredByModalPopup(screen);
    const Callback<> confirmLeave{screen, [=] { waitForCallsThenConfirmLeave(screen, go); }};
    const int failedSaveCountBefore = CellStore::failedSaveCount();
    area->commitFocusedField({screen, [=] {
                                  if (hasPopupAsked)
                                      go();
                                  else
                                      runWhenSheetsSaved(screen, failedSaveCountBefore, confirmLeave);
                              }});
}

// Stores the open record in the tray, and returns whether the tray contains unsaved work.
bool storeAndCheckForUnsavedWork()
{
    if (auto *area = Views::middleContent(); area && area->currentClient())
        runCatchingErrors([&] { area->currentClient()->saveUnfinishedRecordToTray(); });
    return mainWindowDependencies.hasUnsavedWork && mainWindowDependencies.hasUnsavedWork();
}

// The user can't log out while a door card is being written, because the server records which user has written it.
bool refuseLogoutWhileWritingCard()
{
    if (!DoorCardManager::instance()->encoder.isBusy())
        return false;
    TheAlert::show(Language::text("encoder_busy"));
    return true;
}

void finishLogout(const QString &hotelCode)
{
    if (!hotelCode.isEmpty()) {
        EncryptedLocalStoreUtil::setItem(EncryptedLocalStoreUtil::HOTEL_OR_GROUP_CODE, hotelCode);
        EncryptedLocalStoreUtil::requestAllCodeTables();
    }
    WorkStationStatusFacadeService::exitWorkStation();
    EventLocator::dispatchEvent(EventTypes::SWITCH_WINDOW, StaticConst::LOGOUT);
}

} // namespace

static void confirmAndLogOut(QWidget *trayButton, const QString &hotelCode)
{
    if (refuseLogoutWhileWritingCard())
        return;
    if (!storeAndCheckForUnsavedWork())
        return finishLogout(hotelCode);
    // If the user presses Esc instead of a button, nothing happens, and they stay logged in.
    TheAlert::show(Language::text("tray_login_out_check"), Language::warningAlert(), TheAlert::OK | TheAlert::YES,
                   nullptr,
                   {UserManager::sessionContext(),
                    [hotelCode, button = QPointer(trayButton)](TheAlert::Button pressed) {
                        if (pressed == TheAlert::YES)
                            finishLogout(hotelCode);
                        else if (pressed == TheAlert::OK && mainWindowDependencies.openUnfinishedRecords)
                            mainWindowDependencies.openUnfinishedRecords(button);
                    }},
                   {.okLabel = Language::text("deal_with"), .yesLabel = Language::text("logout")});
}

void logout(QWidget *trayButton, const QString &nextHotelCode)
{
    confirmScreenLeave({UserManager::sessionContext(),
                        [nextHotelCode, button = QPointer(trayButton)] { confirmAndLogOut(button, nextHotelCode); }});
}

static void confirmAndExit()
{
    static QPointer<TheAlert> question;
    if (question || refuseLogoutWhileWritingCard())
        return;
    auto text = Language::text("system_not_check_out_program");
    if (storeAndCheckForUnsavedWork())
        text += u'\n' + Language::text("tray_kept");
    const auto exitProgram = [] {
        WorkStationStatusFacadeService::exitWorkStation();
        // Waits until the request above has been sent.
        QTimer::singleShot(200, [] { EventLocator::dispatchEvent(EventTypes::SWITCH_WINDOW, StaticConst::EXIT); });
    };
    question = TheAlert::confirm(text, {UserManager::sessionContext(), exitProgram});
}

void exitProgramAfterConfirmation() { confirmScreenLeave({UserManager::sessionContext(), confirmAndExit}); }
