#include "app/open_stay.h"

#include "app/window/module_area.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/shared/constants.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_desk.h"
#include "ui/panels/the_alert.h"

static void showLoadedStay(FMasterDto &stay, StayScreenChoice screenChoice)
{
    const auto &checkInScreen = StaticConst::CLIENT_MASTER;
    const auto screen = screenChoice == StayScreenChoice::CheckIn ? checkInScreen : StayDesk::detailScreenName(stay);
    if (Views::hasScreen(screen))
        Views::openClient(screen, QVariant::fromValue(stay));
    else
        TheAlert::show(Language::text("home_no_reservations")); // "This version can't open reservations yet."
}

void openStay(Num id, StayScreenChoice screenChoice, const QString &step,
              const std::function<void(FMasterDto &)> &prepare)
{
    if (!Views::hasScreen(StaticConst::CLIENT_MASTER))
        return; // this version of the program can't show stays
    const auto handleStay = [=](std::optional<FMasterDto> stay) {
        if (!stay && screenChoice == StayScreenChoice::Automatic) // the stay may have been archived
            return openStay(id, StayScreenChoice::ArchivedStay, step, prepare);
        if (!stay) {
            TheAlert::show(Language::text("data_error"));
            return;
        }
        const auto nights = DateUtils::dayDifference(stay->masterBase.arr, stay->masterBase.dep);
        stay->liveDayNum = nights;
        if (!step.isEmpty())
            stay->selectedStepName = step;
        if (prepare)
            prepare(*stay);
        showLoadedStay(*stay, screenChoice);
    };
    const auto showLoadError = [](const Fault &fault) {
        if (fault.kind != Fault::NoSession) // the lock window already informs the user
            TheAlert::show(Language::text("query_error"));
    };
    auto *owner = UserManager::sessionContext();
    const bool isArchived = screenChoice == StayScreenChoice::ArchivedStay;
    StayDesk::load(id, isArchived, {owner, handleStay}, {owner, showLoadError});
}
