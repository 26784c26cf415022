#include "screens/stay/actions/linked_change.h"

#include "base/text/language.h"
#include "hotel/rate/stay_rates.h"
#include "hotel/room/rooms_sold.h"
#include "hotel/staff/rights_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_desk.h"
#include "local/codes/code_lists.h"
#include "screens/rooms/doorcard/outdated_cards.h"
#include "screens/stay/saving/for_each_stay.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_inputs.h"
#include "ui/fields/amount_inputs.h"
#include "ui/forms/form_dialog.h"
#include "ui/grids/grid.h"
#include "ui/panels/passing_note.h"
#include "ui/theme/theme.h"

namespace {

constexpr auto rateRight = "recept!chgrate";

void changeStay(const FMasterDto &stay, const PartyChange &change, const Done &done, const Reply<Fault> &failed)
{
    const auto refuse = [=](const QString &why) {
        failed(Fault::business(stay.called() + ": " + Language::text(why)));
    };
    if (const auto why = change.faultOf(stay); !why.isEmpty())
        return refuse(why);
    const auto save = [=] {
        auto changed = stay;
        change.applyTo(changed);
        auto *login = UserManager::whileLoggedIn();
        const Reply<Fault> unsaved{login, [=](const Fault &fault) { refuse(faultText(fault)); }};
        const auto saved = [=](const FMasterDto &now) {
            OutdatedCards::look(stay, now);
            done();
        };
        const auto sell = [=](const QString &full, bool) {
            full.isEmpty() ? StayDesk::save(changed, stay, {login, saved}, unsaved) : refuse(full);
        };
        findSoldOut(changed, stay, {login, sell});
    };
    if (!change.realRate.isSet() || change.realRate == stay.masterBase.realRate)
        return save();
    UserRatePrivilegeFacadeService::discounted(
        {}, pricedRmtype(stay), stay.masterBase.ratecode, {}, change.realRate,
        {UserManager::whileLoggedIn(), [=](bool may) { may ? save() : refuse("price_not_allow_beyond"); }}, failed);
}

bool followsMain(const FMasterDto &stay, const QStringList &ids)
{
    return !stay.isRoomMain() && ids.contains(stay.masterBase.masterId.toString());
}

// Side by side where the hotel has the nights of them all.
void chooseCourse(const QStringList &ids, const PartyChange &change, const Reply<Course> &chosen)
{
    auto *login = UserManager::whileLoggedIn();
    const auto party = std::make_shared<FMasterDto>();
    const auto count = [=](Num id, const Done &done, const Reply<Fault> &) {
        const auto add = [=](const std::optional<FMasterDto> &stay) {
            if (stay && !followsMain(*stay, ids)) {
                auto changed = *stay;
                change.applyTo(changed);
                for (const auto &sold : roomsSold(changed, *stay)) {
                    RsvSrc block;
                    block.rmtype = sold.rmtype;
                    block.rsvArrDate = sold.from.startOfDay();
                    block.rsvDepDate = sold.to.startOfDay();
                    block.rmnum = sold.rooms;
                    party->rsvSrcList.append(block);
                }
            }
            done();
        };
        StayDesk::load(id, false, {login, add}, {login, [done](const Fault &) { done(); }});
    };
    const auto choose = [chosen](const QString &full, bool) {
        chosen(full.isEmpty() ? Course::SideBySide : Course::OneByOne);
    };
    forEachStay(ids, count, {login, [=] { findSoldOut(*party, {}, {login, choose}); }});
}

// Who shares a room has its rate from the main guest, and gets the days once that one has them.
void changeEach(const QStringList &ids, const PartyChange &change, const Done &done)
{
    auto *login = UserManager::whileLoggedIn();
    const auto sharers = std::make_shared<QStringList>();
    const auto changeOne = [=](Num id, const Done &done, const Reply<Fault> &failed) {
        const auto take = [=](const std::optional<FMasterDto> &stay) {
            if (!stay)
                return done();
            if (!followsMain(*stay, ids))
                return changeStay(*stay, change, done, failed);
            sharers->append(id.toString());
            done();
        };
        StayDesk::load(id, false, {login, take}, failed);
    };
    const auto follow = [=] {
        sharers->isEmpty() || !change.dep.isValid() ? done() : changeEach(*sharers, {.dep = change.dep}, done);
    };
    chooseCourse(ids, change, {login, [=](Course course) { forEachStay(ids, changeOne, {login, follow}, course); }});
}

void changeAll(const QList<BatchModifyDto> &stays, const QVariantMap &typed, const Done &done)
{
    const auto text = [&](const char *name) { return typed.value(name).toString(); };
    const auto rate = text("realRate");
    const PartyChange change{.dep = typed["dep"].toDateTime().date(),
                             .realRate = rate.isEmpty() ? Money() : Money(rate.toDouble()),
                             .dscReason = text("dscReason"),
                             .market = text("market"),
                             .src = text("src")};
    if (stays.isEmpty() || change.isEmpty())
        return sayInPassing(Language::text("not_find_modify"));
    QStringList ids;
    for (const auto &stay : stays)
        ids << stay.accnt.toString();
    changeEach(ids, change, done);
}

} // namespace

void BatchModifyMasterView::open(const QList<BatchModifyDto> &stays, const Reply<> &closed)
{
    auto *list = new Grid({{.field = {}, .width = 34, .kind = GridColumn::Select},
                           {"rmno", "room_no", 75},
                           {"name", "guest_name", 170},
                           {"dep", "leaving_colon", 110, GridColumn::Text, "MM-DD JJ:NN"},
                           {"rateCode", "rate_code_gridColumn", 90},
                           {"realReat", "house_price", 75},
                           {"market", "market", 65},
                           {"src", "simple_m_src", 65}});
    list->setIdentity("accnt");
    list->setSelectionMode(QAbstractItemView::MultiSelection);
    list->setRows(stays);
    list->selectAll();
    list->setMinimumSize(Theme::size(705), Theme::size(220));
    const auto codes = [](const char *parent) {
        return new SuggestDataInput(SuggestCodeBase,
                                    [parent] { return LocalDBUtil::getCodeBaseByParentCodeAndFileSql(parent); });
    };
    const auto hasRate = [](const FieldTable &form) { return !form.text("realRate").isEmpty(); };
    auto *dialog = new FormDialog(
        "linked_change", QVariantMap(),
        {{"dep", "leaving_colon", new DateField},
         {"realRate", "house_price_colon", new AmountLimit({.fromZero = true}), {.right = rateRight}},
         {"dscReason",
          "preferential_reason",
          new SuggestDataInput(SuggestDescReason, serverList("descReason")),
          {.check = required("houseprice_modify_choice_reason"), .right = rateRight, .wide = true, .shows = hasRate}},
         {"market", "market", codes("market_code")},
         {"src", "simple_m_src", codes("src_code")}},
        [list](const QVariantMap &typed, const Done &done) {
            changeAll(list->selectedItems<BatchModifyDto>(), typed, done);
        },
        2);
    dialog->putAbove(list);
    dialog->open(closed);
}
