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
    for (auto *answer : {free, paid})
        answer->setEnabled(false);
    const auto pays = pricing.part().realRate;
    Column{Form{"log_before", new QLabel(text(before, pays)), br, "log_after", now}, Row{stretch, free, paid}}.attachTo(
        content());
    pricing.findPrice(after.rmtype, {this, [=, this](Money rate) {
                                         now->setText(rate.isSet() ? text(after, rate)
                                                                   : text(after, rate) + "   " +
                                                                         Language::text("house_price_no_define"));
                                         free->setEnabled(true);
                                         paid->setEnabled(rate.isSet());
                                         // Both are everyday answers, so Enter gives neither.
                                         if (rate.isSet() && pays.isSet() && rate > pays)
                                             return rest();
                                         // Who moves to a room that costs no more needs no gift.
                                         const bool isCheaper = rate.isSet() && rate <= pays;
                                         if (isCheaper) {
                                             setTitleText(Language::text("change_house_title"));
                                             setText(free, "master_upgrade_keep");
                                         }
                                         auto *usual = isCheaper ? paid : free;
                                         setDefaultButton(usual);
                                         usual->setFocus(Qt::OtherFocusReason);
                                     }});
}
