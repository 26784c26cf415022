#include "screens/stay/record/rmno_change_upgrade_view.h"

#include "base/text/language.h"
#include "hotel/rate/pricing.h"

#include <QLabel>

RmnoChangeUpgradeView::RmnoChangeUpgradeView(const StayRoom &before, const StayRoom &after, Pricing &pricing)
    : ResultPanel("master_upgrade")
{
    const auto text = [](const StayRoom &room, Money rate) {
        return QStringList{room.rmno, room.rmtype, rate.isSet() ? rate.toString() : QString()}.join("   ").trimmed();
    };
    auto *now = new QLabel(text(after, Money()));
    auto *free = pushButton("master_upgrade_free", this, [this] { finish(true); });
    auto *paid = pushButton("master_upgrade_paid", this, [this] { finish(false); });
    paid->setEnabled(false);
    setDefaultButton(free);
    Column{Form{"master_upgrade_before_info", new QLabel(text(before, pricing.part().realRate)), br,
                "master_upgrade_after_info", now},
           Row{stretch, free, paid}}
        .attachTo(content());
    pricing.findPrice(after.rmtype, {this, [=](Money rate) {
                                         now->setText(rate.isSet() ? text(after, rate)
                                                                   : text(after, rate) + "   " +
                                                                         Language::text("house_price_no_define"));
                                         paid->setEnabled(rate.isSet());
                                     }});
}
