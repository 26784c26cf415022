#include "screens/stay/rmno_change_upgrade_view.h"

#include "local/codes/code_lists.h"
#include "ui/theme/texts.h"

#include <QLabel>

RmnoChangeUpgradeView::RmnoChangeUpgradeView(const StayRoom &before, const QString &rate, const StayRoom &after)
    : ResultPanel("master_upgrade")
{
    const auto shown = [](const StayRoom &room, const QString &rate = {}) {
        return new QLabel(QStringList{room.rmno, room.rmtype, rate}.join("   ").trimmed());
    };
    auto *free = pushButton("master_upgrade_free", this, [this, paidType = before.rmtype] { finish(paidType); });
    setDefaultButton(free);
    Column{Form{"master_upgrade_before_info", shown(before, rate), br, "master_upgrade_after_info", shown(after)},
           Row{stretch, free, pushButton("master_upgrade_paid", this, [this] { finish({}); })}}
        .attachTo(content());
}
