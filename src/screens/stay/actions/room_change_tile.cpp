#include "screens/stay/actions/room_change_tile.h"

#include "base/date_utils.h"
#include "hotel/room/room_fault.h"
#include "hotel/room/room_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_time.h"
#include "local/codes/code_lists.h"
#include "local/options.h"
#include "screens/stay/record/rmno_change_upgrade_view.h"
#include "screens/stay/saving/stay_save.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/forms/field_table.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"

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
    room->holdsKeys = true; // the next number is no reason
    Column{fields->form(), stretch}.attachTo(content());
    keep([this] { return fields->isTyped(); });
    connect(room, &SuggestDataInput::refused, this, [this](const QString &rmno) {
        const auto explain = [=, this](const RoomToopTip &found) {
            const StayTime days{DateUtils::serverTime(), this->stay->masterBase.dep};
            if (const auto fault = roomFault(rmno, found, days, {}); !fault.isEmpty())
                remark(room, fault);
        };
        const Unheard quiet;
        FRoomFacadeService::findRoomToopTipByRoomNo(rmno, {}, {this, explain});
    });
    connect(&pricing, &Pricing::refused, room, [this](const QString &why) { refuseField(room, why); });
    connect(&pricing, &Pricing::failed, this, [](const Fault &fault) { MivoUtil::showFaultMessage(fault); });
}

void ChangeRoomTile::opened()
{
    room->forgetSuggestDatas();
    fields->show(MasterUpgradeDto());
}

void ChangeRoomTile::doOk()
{
    const auto begin = [this](const FMasterDto &now) {
        before = now;
        const auto room = now.masterBase.rmno;
        if (room == stay.loaded().masterBase.rmno)
            return whoMoves();
        askOver(u'\n' + Language::text("room_no") + ": " + room, {this, [this] { whoMoves(); }}, {this, [this] {
                                                                                                      stay.reload();
                                                                                                      closeApp();
                                                                                                  }});
    };
    FieldTable::submit({fields}, {this, [this, begin] {
                                      StayDesk::asItIs(stay.loaded(), {this, begin}, tellFault(this));
                                  }});
}

// The room is the main guest's, with whom everybody moves.
void ChangeRoomTile::whoMoves()
{
    const auto ask = [this, isMain = before.isRoomMain()](const FMasterDto &main) {
        before = main;
        movers.clear();
        for (const auto &guest : QList{main} + main.masterLiveList)
            if (guest.masterBase.sta == StaySta::IN_HOUSE)
                movers << guest.masterGuest.name;
        if (isMain || movers.size() < 2)
            return choose();
        TheAlert::offer(
            TheAlert::about(LanguageUtil::getMessage(Language::text("room_change_all"), room->text()), movers),
            {this, [this] { choose(); }});
    };
    StayDesk::loadRoom(before, {this, ask}, tellFault(this));
}

// What the room costs, by what a colleague may have agreed meanwhile.
void ChangeRoomTile::choose()
{
    moved = before;
    pricing.load(moved);
    // After an upgrade that's the room type first booked.
    const auto paid = pricing.part().paidRmtype();
    const StayRoom now{value(room->selectedItem(), "rmtype").toString(), room->text()};
    const auto moveTo = [=, this](bool isFree) {
        auto &base = moved.masterBase;
        base.rmno = now.rmno;
        if (!now.rmtype.isEmpty())
            base.rmtype = now.rmtype;
        base.upRmtype = isFree && base.rmtype != paid ? paid : QString();
        pricing.chosen();
        pricing.confirm({this, [this] {
                             if (moved.masterBase.realRate.isSet()) // what a room costs is known before anybody moves
                                 move();
                         }});
    };
    if (now.rmtype.isEmpty() || now.rmtype == moved.masterBase.rmtype || now.rmtype == paid)
        return moveTo(true);
    if (!isOn("walkin", "rmno_upgrade_f") && !moved.isOnlineCredit())
        return moveTo(false);
    (new RmnoChangeUpgradeView({paid, moved.masterBase.rmno}, now, pricing))->open(nullptr, {this, moveTo});
}

void ChangeRoomTile::move()
{
    moved.masterBase.upReason = fields->text("reason");
    moved.masterBase.upRemark = fields->text("remark");
    moved.valueMap["rmnoChanged"] = true;
    moved.valueMap["masterUpGrade"] = moved.masterBase.upReason;
    auto *save = new StaySave(moved, before);
    save->isApart = true;
    save->send = [send = save->send, id = moved.masterBase.id,
                  rmno = moved.masterBase.rmno](const Reply<FMasterDto> &saved, const Reply<Fault> &failed) {
        // Without an answer the guest's room tells whether they have moved.
        auto *login = UserManager::whileLoggedIn();
        const auto look = [=](const Fault &lost) {
            if (Underway::isRefused(lost))
                return failed(lost);
            const auto take = [=](const std::optional<FMasterDto> &now) {
                now && now->masterBase.rmno == rmno ? saved(*now) : failed(lost);
            };
            StayDesk::load(id, false, {login, take}, failed);
        };
        send(saved, {login, look});
    };
    connect(save, &StaySave::saved, this, [this](const FMasterDto &main) {
        const auto where =
            LanguageUtil::getMessage(Language::text("stay_moved"), movers.join(", "), main.masterBase.rmno);
        stored([=, this](const Reply<> &goOn) {
            // It may be a co-guest who is shown.
            stay.reload({&stay, [&stay = stay, where, goOn](const FMasterDto &) {
                             Q_EMIT stay.told(where);
                             goOn();
                         }});
            closeApp();
        });
    });
    connect(save, &StaySave::failed, this, [this](const Fault &fault) {
        if (!Underway::isRefused(fault))
            return stay.reload();
        // Somebody else may have the room since it was listed.
        room->forgetSuggestDatas();
        room->setFocus(Qt::TabFocusReason);
    });
    save->begin();
}
