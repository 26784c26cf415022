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
    // Keeps the focus in this field. Otherwise a second room number could be typed into the reason.
    room->waitsForRecord = true;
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
    connect(&pricing, &Pricing::rejected, room, [this](const QString &reason) { rejectField(room, reason); });
    connect(&pricing, &Pricing::failed, this, [](const Fault &fault) { MivoUtil::showFaultMessage(fault); });
}

void ChangeRoomTile::opened()
{
    room->invalidateSuggestDatas();
    fields->show(MasterUpgradeDto());
}

void ChangeRoomTile::doOk()
{
    const auto checkRoom = [this](const FMasterDto &current) {
        currentStay = current;
        const auto room = current.masterBase.rmno;
        if (room == stay.loaded().masterBase.rmno)
            return confirmMovingGuests();
        confirmOverwrite(u'\n' + Language::text("room_no") + ": " + room, {this, [this] { confirmMovingGuests(); }},
                         {this, [this] {
                              stay.reload();
                              closeApp();
                          }});
    };
    FieldTable::submit({fields}, {this, [this, checkRoom] {
                                      StayDesk::fetchCurrentStay(stay.loaded(), {this, checkRoom}, showFault(this));
                                  }});
}

// All guests of the room move together, so the user is asked about the others.
void ChangeRoomTile::confirmMovingGuests()
{
    const auto askUser = [this, isMain = currentStay.isMainGuest()](const FMasterDto &main) {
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
    StayDesk::loadMainStay(currentStay, {this, askUser}, showFault(this));
}

// Uses the server's current version, because a colleague may have changed the rate.
void ChangeRoomTile::confirmPrice()
{
    movedStay = currentStay;
    pricing.load(movedStay);
    // After an upgrade, the guest pays for the room type that was booked first.
    const auto paid = pricing.pricedFields().paidRmtype();
    const StayRoom newRoom{value(room->selectedItem(), "rmtype").toString(), room->text()};
    const auto moveTo = [=, this](bool isFree) {
        auto &base = movedStay.masterBase;
        base.rmno = newRoom.rmno;
        if (!newRoom.rmtype.isEmpty())
            base.rmtype = newRoom.rmtype;
        base.upRmtype = isFree && base.rmtype != paid ? paid : QString();
        pricing.applySelection();
        pricing.validatePrice({this, [this] {
                                   if (movedStay.masterBase.realRate.isSet()) // guests are only moved at a known price
                                       saveRoomChange();
                               }});
    };
    if (newRoom.rmtype.isEmpty() || newRoom.rmtype == movedStay.masterBase.rmtype || newRoom.rmtype == paid)
        return moveTo(true);
    if (!isOptionOn("walkin", "rmno_upgrade_f") && !movedStay.isOnlineCredit())
        return moveTo(false);
    (new RmnoChangeUpgradeView({paid, movedStay.masterBase.rmno}, newRoom, pricing))->open(nullptr, {this, moveTo});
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
        // If the reply is lost, the stay's room number tells whether the guests have moved.
        auto *login = UserManager::sessionContext();
        const auto checkOutcome = [=](const Fault &lost) {
            if (PendingRequest::isNotProcessed(lost))
                return failed(lost);
            const auto handleStay = [=](const std::optional<FMasterDto> &current) {
                current && current->masterBase.rmno == rmno ? saved(*current) : failed(lost);
            };
            StayDesk::load(id, false, {login, handleStay}, failed);
        };
        send(saved, {login, checkOutcome});
    };
    connect(save, &StaySave::saved, this, [this](const FMasterDto &main) {
        const auto message =
            LanguageUtil::getMessage(Language::text("stay_moved"), movingGuests.join(", "), main.masterBase.rmno);
        finishSave([=, this](const Callback<> &proceed) {
            // Reloads the shown stay, because it may be that of a co-guest instead of `main`.
            stay.reload({&stay, [&stay = stay, message, proceed](const FMasterDto &) {
                             Q_EMIT stay.messageRequested(message);
                             proceed();
                         }});
            closeApp();
        });
    });
    connect(save, &StaySave::failed, this, [this](const Fault &fault) {
        if (!PendingRequest::isNotProcessed(fault))
            return stay.reload();
        // The room may have been taken since the list was loaded.
        room->invalidateSuggestDatas();
        room->setFocus(Qt::TabFocusReason);
    });
    save->start();
}
