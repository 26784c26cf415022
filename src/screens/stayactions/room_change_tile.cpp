#include "screens/stayactions/room_change_tile.h"

#include "base/date_utils.h"
#include "hotel/room/room_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_service.h"
#include "local/codes/code_lists.h"
#include "local/options.h"
#include "screens/stay/rmno_change_upgrade_view.h"
#include "screens/stay/stay_save.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/forms/field_table.h"

#include <QLineEdit>

ChangeRoomTile::ChangeRoomTile(ShownStay &stay)
    : stay(stay)
    , pricing([this]() -> FMasterDto & { return moved; })
    , room(new SuggestDataInput(SuggestRmno,
                                [this](const SuggestAnswer &rooms) {
                                    RoomQueryDto query;
                                    query.staOcc = "V";
                                    query.arr = DateUtils::serverTime();
                                    query.dep = this->stay->masterBase.dep;
                                    FRoomFacadeService::listByRoomQuery({}, {}, query, rooms);
                                }))
    , fields(new FieldTable(
          this, {{"rmno", "room_change_to", room, {.check = required("house_no_not_null")}},
                 {"reason",
                  "change_house_reason_colon",
                  new SuggestDataInput(SuggestCodeBase,
                                       [] { return LocalDBUtil::getCodeBaseByParentCodeAndFileSql("rmchg_reason"); }),
                  {.check = required("change_house_reason_not_null")}},
                 {"remark", "remark", new QLineEdit}}))
{
    Column{fields->form(), stretch}.attachTo(content());
}

void ChangeRoomTile::opened()
{
    room->forgetSuggestDatas();
    fields->show(MasterUpgradeDto());
}

void ChangeRoomTile::doOk()
{
    if (!fields->check())
        return;
    moved = stay.loaded();
    pricing.load(moved);
    moved.masterBase.rmno = room->text();
    const auto type = value(room->selectedItem(), "rmtype").toString();
    if (type.isEmpty() || type == moved.masterBase.rmtype)
        return move();
    const auto before = stay.loaded().masterBase;
    const auto price = [this] {
        pricing.chosen();
        pricing.confirm({this, [this] { move(); }});
    };
    moved.masterBase.rmtype = type;
    moved.masterBase.upRmtype.clear();
    if (!isOn("walkin", "rmno_upgrade_f") && !moved.isOnlineCredit())
        return price();
    (new RmnoChangeUpgradeView({before.rmtype, before.rmno}, before.realRate.toString(), {type, room->text()}))
        ->open(nullptr, {this, [this, price](const QString &paidRmtype) {
                             moved.masterBase.upRmtype = paidRmtype;
                             price();
                         }});
}

void ChangeRoomTile::move()
{
    const auto &base = moved.masterBase;
    MasterUpgradeDto change;
    copyFields(base, change);
    change.negoRate = base.negoRate.toDouble();
    change.realRate = base.realRate.toDouble();
    change.cmsCode = base.cmscode;
    change.userCode = UserManager::getUserCode();
    fields->take(change);
    auto *save = new StaySave(moved, stay.loaded());
    save->send = [change, id = base.id](const Reply<FMasterDto> &saved, const Reply<Fault> &failed) {
        FMasterFacadeService::changeRoom({}, id, change,
                                         {UserManager::whileLoggedIn(),
                                          [=](const QVariant &) {
                                              StayDesk::load(id, false,
                                                             {UserManager::whileLoggedIn(),
                                                              [saved](const std::optional<FMasterDto> &now) {
                                                                  if (now)
                                                                      saved(*now);
                                                              }},
                                                             failed);
                                          }},
                                         failed);
    };
    connect(save, &StaySave::saved, this, [this](const FMasterDto &now) {
        stay.follow(now);
        closeApp();
    });
    save->begin();
}
