#include "screens/stay/saving/nameless_rooms.h"

#include "app/window/notice_bar.h"
#include "hotel/calls/pending_task.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_desk.h"
#include "local/language_util.h"
#include "remote/call_context.h"

#include <QCoreApplication>

static const char *const missingGuestNameTaskCategory = "nameless";

void NamelessRooms::trackMissingGuestName(const FMasterDto &stay)
{
    if (!stay.masterGuest.name.isEmpty())
        return;
    const PendingTask task(missingGuestNameTaskCategory, stay.masterBase.id.toString());
    task.save(stay.masterBase.id.toDouble());
    // Until the program ends, no other running copy of it shows the notice.
    task.claim();
    // The stored task only serves to show the notice if the program ends unexpectedly, and not after a logout.
    QObject::connect(UserManager::sessionContext(), &QObject::destroyed, qApp, [task] { task.markDone(); });
}

void NamelessRooms::showMissingGuestNameNotice(const FMasterDto &stay)
{
    const auto &base = stay.masterBase;
    const QList<NoticeBar::Answer> onlyOkButton;
    constexpr auto mediumPriority = NoticeBar::MoneyOrBusinessDay; // this notice counts as equally important
    if (stay.masterGuest.name.isEmpty() && base.sta == StaySta::IN_HOUSE)
        NoticeBar::showNotice("nameless " + base.rmno, Language::text("stay_nameless", base.rmno), onlyOkButton,
                              mediumPriority);
}

void NamelessRooms::resumeMissingGuestNameNotices()
{
    for (const auto &task : PendingTask::all(missingGuestNameTaskCategory))
        task.runAfterClaiming([task] {
            const auto handleStay = [task](const std::optional<FMasterDto> &current) {
                if (current)
                    showMissingGuestNameNotice(*current);
                task.markDone();
            };
            const IgnoreFailuresScope backgroundCallScope;
            const Num stayId = task.data().toDouble();
            StayDesk::load(stayId, {UserManager::sessionContext(), handleStay});
        });
}
