#include "screens/stayactions/linked_change.h"

#include "base/language.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_desk.h"
#include "local/codes/code_lists.h"
#include "screens/stay/for_each_stay.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_inputs.h"
#include "ui/fields/amount_inputs.h"
#include "ui/forms/field_table.h"
#include "ui/grids/grid.h"
#include "ui/panels/passing_note.h"
#include "ui/theme/theme.h"

void BatchModifyMasterView::open(const QList<BatchModifyDto> &stays, const Reply<> &closed)
{
    (new BatchModifyMasterView(stays))->AbstractWnd::open(closed);
}

BatchModifyMasterView::BatchModifyMasterView(const QList<BatchModifyDto> &stays)
    : AbstractWnd("linked_change")
    , list(new Grid({{.field = {}, .width = 34, .kind = GridColumn::Select},
                     {"rmno", "room_no", 75},
                     {"name", "guest_name", 170},
                     {"dep", "leaving_colon", 110, GridColumn::Text, "MM-DD JJ:NN"},
                     {"rateCode", "rate_code_gridColumn", 90},
                     {"realReat", "house_price", 75},
                     {"market", "market", 65},
                     {"src", "simple_m_src", 65}}))
{
    const auto codes = [](const char *parent) {
        return new SuggestDataInput(SuggestCodeBase,
                                    [parent] { return LocalDBUtil::getCodeBaseByParentCodeAndFileSql(parent); });
    };
    fields = new FieldTable(this, {{"dep", "leaving_colon", new DateTimeField},
                                   {"realRate", "house_price_colon", new NumericTextinput},
                                   {"market", "market", codes("market_code")},
                                   {"src", "simple_m_src", codes("src_code")}});
    list->setIdentity("accnt");
    list->setSelectionMode(QAbstractItemView::MultiSelection);
    list->setRows(stays);
    list->selectAll();
    list->setMinimumSize(Theme::size(705), Theme::size(220));
    Column{{list, 1}, fields->dialogForm(2), okCancel([this] { change(); })}.attachTo(content());
}

void BatchModifyMasterView::change()
{
    QStringList ids;
    for (const auto &row : list->selectedItems<BatchModifyDto>())
        ids << row.accnt.toString();
    const QVariantMap filled{{"dep", fields->value("dep")},
                             {"realRate", fields->value("realRate")},
                             {"market", fields->value("market")},
                             {"src", fields->value("src")}};
    const auto isFilled = [](const QVariant &value) {
        return value.typeId() == QMetaType::Double ? value.toDouble() > 0 : !value.toString().isEmpty();
    };
    if (ids.isEmpty() || std::none_of(filled.begin(), filled.end(), isFilled))
        return sayInPassing(Language::text("not_find_modify"));
    forEachStay(ids,
                [=](Num id, const Done &done, const Reply<Fault> &failed) {
                    StayDesk::load(id, false,
                                   {UserManager::whileLoggedIn(),
                                    [=](const std::optional<FMasterDto> &stay) {
                                        if (!stay)
                                            return done();
                                        auto row = QVariant::fromValue(stay->masterBase);
                                        for (auto field = filled.begin(); field != filled.end(); ++field)
                                            if (isFilled(*field))
                                                setValue(row, field.key().toLatin1(), *field);
                                        auto changed = *stay;
                                        changed.masterBase = toRecord<MasterBase>(row);
                                        StayDesk::leaveTogether(changed, *stay);
                                        StayDesk::save(changed, *stay, done, failed);
                                    }},
                                   failed);
                },
                {this, [this] { close(); }});
}
