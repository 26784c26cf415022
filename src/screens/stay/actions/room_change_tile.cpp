#include "screens/stay/actions/room_change_tile.h"

#include "base/date_utils.h"
#include "hotel/room/room_conflict.h"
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
    , pricing([this]() -> FMasterDto & { return movedStay; })
    , room(new SuggestDataInput(SuggestRmno,
                                [this](const SuggestCallback &rooms) {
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
    room->waitsForRecord = true; // the next number is no reason
    Column{fields->form(), stretch}.attachTo(content());
    trackUnsavedChanges([this] { return fields->isModified(); });
    connect(room, &SuggestDataInput::codeRejected, this, [this](const QString &rmno) {
        const auto explain = [=, this](const RoomToopTip &found) {
            const StayTime days{DateUtils::serverTime(), this->stay->masterBase.dep};
            if (const auto fault = roomConflict(rmno, found, days, {}); !fault.isEmpty())
                showFieldHint(room, fault);
        };
        const IgnoreFailures quiet;
        FRoomFacadeService::findRoomToopTipByRoomNo(rmno, {}, {this, explain});
    });
    connect(&pricing, &Pricing::rejected, room, [this](const QString &why) { rejectField(room, why); });
    connect(&pricing, &Pricing::failed, this, [](const Fault &fault) { MivoUtil::showFaultMessage(fault); });
}

void ChangeRoomTile::opened()
{
    room->invalidateSuggestDatas();
    fields->show(MasterUpgradeDto());
}

void ChangeRoomTile::doOk()
{
    const auto begin = [this](const FMasterDto &now) {
        currentStay = now;
        const auto room = now.masterBase.rmno;
        if (room == stay.loaded().masterBase.rmno)
            return confirmMovingGuests();
        confirmOverwrite(u'\n' + Language::text("room_no") + ": " + room, {this, [this] { confirmMovingGuests(); }},
                         {this, [this] {
                              stay.reload();
                              closeApp();
                          }});
    };
    FieldTable::submit({fields}, {this, [this, begin] {
                                      StayDesk::fetchCurrentStay(stay.loaded(), {this, begin}, showFault(this));
                                  }});
}

// The room is the main guest's, with whom everybody moves.
void ChangeRoomTile::confirmMovingGuests()
{
    const auto ask = [this, isMain = currentStay.isMainGuest()](const FMasterDto &main) {
        currentStay = main;
        movingGuests.clear();
        for (const auto &guest : QList{main} + main.masterLiveList)
            if (guest.masterBase.sta == StaySta::IN_HOUSE)
                movingGuests << guest.masterGuest.name;
        if (isMain || movingGuests.size() < 2)
            return confirmPrice();
        TheAlert::confirmDefaultNo(
            TheAlert::questionWithNames(LanguageUtil::getMessage(Language::text("room_change_all"), room->text()),
                                        movingGuests),
            {this, [this] { confirmPrice(); }});
    };
    StayDesk::loadMainStay(currentStay, {this, ask}, showFault(this));
}

// What the room costs, by what a colleague may have agreed meanwhile.
void ChangeRoomTile::confirmPrice()
{
    movedStay = currentStay;
    pricing.load(movedStay);
    // After an upgrade that's the room type first booked.
    const auto paid = pricing.pricedFields().paidRmtype();
    const StayRoom now{value(room->selectedItem(), "rmtype").toString(), room->text()};
    const auto moveTo = [=, this](bool isFree) {
        auto &base = movedStay.masterBase;
        base.rmno = now.rmno;
        if (!now.rmtype.isEmpty())
            base.rmtype = now.rmtype;
        base.upRmtype = isFree && base.rmtype != paid ? paid : QString();
        pricing.applySelection();
        pricing.validatePrice(
            {this, [this] {
                 if (movedStay.masterBase.realRate.isSet()) // what a room costs is known before anybody moves
                     saveRoomChange();
             }});
    };
    if (now.rmtype.isEmpty() || now.rmtype == movedStay.masterBase.rmtype || now.rmtype == paid)
        return moveTo(true);
    if (!isOptionOn("walkin", "rmno_upgrade_f") && !movedStay.isOnlineCredit())
        return moveTo(false);
    (new RmnoChangeUpgradeView({paid, movedStay.masterBase.rmno}, now, pricing))->open(nullptr, {this, moveTo});
}

void ChangeRoomTile::saveRoomChange()
{
    movedStay.masterBase.upReason = fields->text("reason");
    movedStay.masterBase.upRemark = fields->text("remark");
    movedStay.valueMap["rmnoChanged"] = true;
    movedStay.valueMap["masterUpGrade"] = movedStay.masterBase.upReason;
    auto *save = new StaySave(movedStay, currentStay);
    save->keepsTrayItem = true;
    save->sendRequest = [send = save->sendRequest, id = movedStay.masterBase.id, rmno = movedStay.masterBase.rmno](
                            const Callback<FMasterDto> &saved, const Callback<Fault> &failed) {
        // Without an answer the guest's room tells whether they have moved.
        auto *login = UserManager::sessionContext();
        const auto look = [=](const Fault &lost) {
            if (PendingRequest::isNotProcessed(lost))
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
            LanguageUtil::getMessage(Language::text("stay_moved"), movingGuests.join(", "), main.masterBase.rmno);
        finishSave([=, this](const Callback<> &goOn) {
            // It may be a co-guest who is shown.
            stay.reload({&stay, [&stay = stay, where, goOn](const FMasterDto &) {
                             Q_EMIT stay.messageRequested(where);
                             goOn();
                         }});
            closeApp();
        });
    });
    connect(save, &StaySave::failed, this, [this](const Fault &fault) {
        if (!PendingRequest::isNotProcessed(fault))
            return stay.reload();
        // Somebody else may have the room since it was listed.
        room->invalidateSuggestDatas();
        room->setFocus(Qt::TabFocusReason);
    });
    save->start();
}
