#include "screens/stay/same_id_panel.h"

#include "base/language.h"
#include "hotel/stay/stay_parts.h"
#include "hotel/system/common_service.h"
#include "hotel/system/sql.h"
#include "local/options.h"
#include "ui/grids/grid.h"
#include "ui/panels/callout_panel.h"
#include "ui/theme/theme.h"

#include <QApplication>
#include <QPushButton>

namespace {

QString state(const QVariant &stay)
{
    const auto sta = value(stay, "sta").toString();
    return Language::text(sta == StaySta::RESERVED ? "res" : sta == StaySta::IN_HOUSE ? "on_live" : "now_sta_in_S");
}

struct SameIdPanel : CalloutPanel
{
    SameIdPanel(const char *title, const QVariantList &stays, std::function<void(bool)> answer)
        : CalloutPanel(title)
        , answer(std::move(answer))
    {
        auto *list = new Grid({{"rmno", "room_no", 90},
                               {"rmtype", "room_type", 100},
                               {"name", "name", 140},
                               {.title = "status", .width = 100, .text = state},
                               {"arr", "arr_date", 110},
                               {"dep", "dep_date", 130},
                               {"idNo", "id_card_no", 170}});
        list->setRows(stays);
        list->setMinimumSize(Theme::size(850), Theme::size(160));
        auto *stop = pushButton("cancelLabel", this, [this] { finish(false); });
        setDefaultButton(stop);
        Column{list, Row{stretch, pushButton("go_on_do", this, [this] { finish(true); }), stop}}.attachTo(content());
    }

    void closeRequested() override { finish(false); }
    void finish(bool goOn)
    {
        const auto once = std::exchange(answer, {});
        close(false);
        if (once)
            once(goOn);
    }

    std::function<void(bool)> answer;
};

QString withNumber(const QString &condition, const QString &idNo)
{
    return condition + sqlText(u" AND b.id_no = ?", {idNo.trimmed()});
}

} // namespace

namespace MasterIdNoLiving {

void check(Num exceptStay, const QString &idNo, const std::function<bool()> &isWanted,
           const Reply<bool, QVariantList> &answer)
{
    if (idNo.trimmed().isEmpty() || !isOn("walkin", "check_same_idno"))
        return answer(true, {});
    auto condition = withNumber("a.sta IN ('R', 'I')", idNo);
    if (exceptStay.isSet())
        condition += sqlText(u" AND a.id <> ?", {exceptStay.toDouble()});
    FCommonFacadeService::listBySyslistMeta(
        {}, "list_master_cur_f", condition,
        {qApp, [answer, isWanted](const QVariantList &stays) {
             if (answer && !isWanted())
                 return;
             if (stays.isEmpty() || !answer)
                 return answer(true, {});
             (new SameIdPanel("note_produce_rema", stays, [answer, stays](bool goOn) {
                 answer(goOn, stays);
             }))->open(nullptr, true);
         }});
}

void checkStaByIdNo(const QString &idNo)
{
    if (idNo.trimmed().isEmpty() || !isOn("walkin", "isShowStaInS"))
        return;
    FCommonFacadeService::listBySyslistMeta(
        {}, "list_master_cur_f", withNumber("a.sta = 'S'", idNo),
        {qApp, [](const QVariantList &stays) {
             if (!stays.isEmpty())
                 (new SameIdPanel("note_exists_no_rema", stays, {}))->open(nullptr, true);
         }});
}

} // namespace MasterIdNoLiving
