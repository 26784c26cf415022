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
void confirmNightAuditInterruption(const Callback<> &confirmed)
{
    if (DayClose::instance()->isInProgress())
        TheAlert::confirm(Language::text("night_audit_leave"), confirmed);
    else
        confirmed();
}

// Lets the screen ask about unsaved data, and then calls `confirmed`. First waits for requests that the last edit has
// triggered, because they would be lost at the logout. If the edit has opened a question or an error message, the user
// has to answer that first and stays logged in.
void waitForCallsThenConfirmLeave(HistroyClient *screen, const Callback<> &confirmed)
{
    if (Popup::isCoveredByModalPopup(screen))
        return;
    const bool hasPendingCalls = Service::num() > 0; // counts the calls that block the window
    if (!hasPendingCalls)
        return screen->checkInputThenConfirmLeave(confirmed);
    // The connection is queued, because the window is unblocked just before the reply is handled.
    QObject::connect(
        Service::dispatcher(), &Service::windowUnblocked, screen,
        [=] { waitForCallsThenConfirmLeave(screen, confirmed); },
        Qt::ConnectionType(Qt::QueuedConnection | Qt::SingleShotConnection));
}

// A sheet is a table that saves each value when the user leaves its cell. Blocks the window until all these values are
// saved, because they would be lost at the logout. Then calls `saved`. There are three other cases:
// - The user cancels the wait: asks whether to leave anyway.
// - A question opens, such as whether to overwrite a colleague's value: the user stays logged in.
// - A value can't be saved: the user stays logged in.
void runWhenSheetsSaved(HistroyClient *screen, int failedSaveCountBefore, const Callback<> &saved)
{
    auto *waitContext = new QObject(screen); // deleted when the wait ends
    const auto windowBlockingToken = std::make_shared<WindowBlockingToken>();
    const auto endWait = [=] {
        waitContext->deleteLater();
        windowBlockingToken->reset();
    };
    const auto endWaitAndAskWhetherToLeave = [=] {
        endWait();
        TheAlert::confirmDefaultNo(Language::text("typed_not_saved") + u'\n' + Language::text("leave_anyway"), saved);
    };
    const auto endWaitIfQuestionOpened = [=] {
        if (Popup::isCoveredByModalPopup(screen))
            endWait();
    };
    const auto continueIfNoSaveFailed = [=] {
        const bool wasStillWaiting = *windowBlockingToken != nullptr; // endWait() resets the token
        endWait();
        if (wasStillWaiting && CellStore::failedSaveCount() == failedSaveCountBefore)
            saved();
    };
    const Callback<> whenUserCancels{waitContext, endWaitAndAskWhetherToLeave};
    *windowBlockingToken = Service::createWindowBlockingToken(whenUserCancels);
    Popup::connectToPopupChanges(waitContext, endWaitIfQuestionOpened);
    CellStore::runWhenAllStoresSaved({waitContext, continueIfNoSaveFailed});
}

// Calls `confirmed` after these steps, unless the user decides to stay:
// 1. The values in sheets are saved.
// 2. The current screen asks about data that would be lost, such as a deposit that was entered but not posted.
// 3. The program asks whether to interrupt the user's night audit.
void confirmScreenLeave(const Callback<> &confirmed)
{
    const Callback<> askAboutNightAudit{UserManager::sessionContext(),
                                        [confirmed] { confirmNightAuditInterruption(confirmed); }};
    auto *area = Views::middleContent();
    auto *screen = area ? area->currentClient() : nullptr;
    if (!screen)
        return askAboutNightAudit();
    // If a question already covers the screen when the user closes the window, the screen doesn't ask another one.
    const bool wasCoveredByPopup = Popup::isCoveredByModalPopup(screen);
    const Callback<> askAboutScreenData{screen, [=] { waitForCallsThenConfirmLeave(screen, askAboutNightAudit); }};
    // Counted before commitFocusedField(), which may save another value.
    const int failedSaveCountBefore = CellStore::failedSaveCount();
    const auto saveSheetsThenAsk = [=] {
        if (wasCoveredByPopup)
            askAboutNightAudit(); // an unfinished stay is still stored in the tray
        else
            runWhenSheetsSaved(screen, failedSaveCountBefore, askAboutScreenData);
    };
    area->commitFocusedField({screen, saveSheetsThenAsk});
}

void storeOpenRecordInTray()
{
    const auto *area = Views::middleContent();
    auto *screen = area ? area->currentClient() : nullptr;
    if (screen)
        runCatchingErrors([&] { screen->updateTrayItem(); }); // an error doesn't prevent the logout
}

bool hasUnsavedWorkInTray() { return mainWindowDependencies.hasUnsavedWork && mainWindowDependencies.hasUnsavedWork(); }

// The user can't log out while a door card is being written, because the server records which user has written it.
bool refuseLogoutWhileWritingCard()
{
    if (!DoorCardManager::instance()->encoder.isBusy())
        return false;
    TheAlert::show(Language::text("encoder_busy"));
    return true;
}

void finishLogout(const QString &nextHotelCode)
{
    if (!nextHotelCode.isEmpty()) {
        EncryptedLocalStoreUtil::setItem(EncryptedLocalStoreUtil::HOTEL_OR_GROUP_CODE, nextHotelCode);
        EncryptedLocalStoreUtil::fetchAllCodeTablesAtNextSync(); // each hotel has its own
    }
    WorkStationStatusFacadeService::exitWorkStation();
    EventLocator::dispatchEvent(EventTypes::SWITCH_WINDOW, StaticConst::LOGOUT);
}

} // namespace

static void confirmAndLogOut(QWidget *trayButton, const QString &nextHotelCode)
{
    if (refuseLogoutWhileWritingCard())
        return;
    storeOpenRecordInTray();
    if (!hasUnsavedWorkInTray())
        return finishLogout(nextHotelCode);
    constexpr auto openTray = TheAlert::OK, logOutAnyway = TheAlert::YES;
    // If the user presses Esc instead of a button, nothing happens, and they stay logged in.
    const auto handleAnswer = [nextHotelCode, button = QPointer(trayButton)](TheAlert::Button pressed) {
        if (pressed == logOutAnyway)
            finishLogout(nextHotelCode);
        else if (pressed == openTray && mainWindowDependencies.openUnfinishedRecords)
            mainWindowDependencies.openUnfinishedRecords(button);
    };
    const auto question = Language::text("tray_login_out_check"); // "There is work that isn't saved. Finish it first?"
    QWidget *const noParent = nullptr;
    TheAlert::show(question, Language::warningAlert(), openTray | logOutAnyway, noParent,
                   {UserManager::sessionContext(), handleAnswer},
                   {.okLabel = Language::text("deal_with"), .yesLabel = Language::text("logout")});
}

void logout(QWidget *trayButton, const QString &nextHotelCode)
{
    confirmScreenLeave({UserManager::sessionContext(),
                        [nextHotelCode, button = QPointer(trayButton)] { confirmAndLogOut(button, nextHotelCode); }});
}

static void confirmAndExit()
{
    static QPointer<TheAlert> openQuestion; // the user may close the window again instead of answering
    if (openQuestion || refuseLogoutWhileWritingCard())
        return;
    auto question = Language::text("system_not_check_out_program");
    storeOpenRecordInTray();
    if (hasUnsavedWorkInTray())
        question += u'\n' + Language::text("tray_kept");
    const auto exitProgram = [] {
        WorkStationStatusFacadeService::exitWorkStation();
        // Gives the request above time to be sent. A logout needn't wait, because the program keeps running.
        QTimer::singleShot(200, [] { EventLocator::dispatchEvent(EventTypes::SWITCH_WINDOW, StaticConst::EXIT); });
    };
    openQuestion = TheAlert::confirm(question, {UserManager::sessionContext(), exitProgram});
}

void exitProgramAfterConfirmation() { confirmScreenLeave({UserManager::sessionContext(), confirmAndExit}); }
