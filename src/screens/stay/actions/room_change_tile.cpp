#include "screens/stay/actions/room_change_tile.h"

#include "base/date_utils.h"
#include "hotel/room/room_conflict.h"
#include "hotel/room/room_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_period.h"
#include "local/codes/code_lists.h"
#include "local/options.h"
#include "remote/service.h"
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
    , pricing([this]() -> FMasterDto & { return stayWithNewRoom; })
    , newRoomInput(new SuggestDataInput(SuggestRmno,
                                        [this](const SuggestedRecordsCallback &rooms) {
                                            RoomQueryDto query;
                                            query.staOcc = RoomOccupancy::VACANT;
                                            query.arr = DateUtils::serverTime();
                                            query.dep = this->stay->masterBase.dep;
                                            FRoomFacadeService::listByRoomQuery({}, {}, query, rooms);
                                        }))
    , fields(new FieldTable(
          this, {{"rmno", "room_change_to", newRoomInput, {.check = required("house_no_not_null")}},
                 {"reason",
                  "change_house_reason_colon",
                  new SuggestDataInput(SuggestCodeBase,
                                       [] { return LocalDBUtil::getCodeBaseByParentCodeAndFileSql("rmchg_reason"); }),
                  {.check = required("change_house_reason_not_null")}},
                 {"remark", "remark", new QLineEdit}}))
{
    // Keeps the focus in this field until the entered number is checked. Otherwise, a user who corrects the number
    // could type it into the field for the reason.
    newRoomInput->holdsFocusUntilLoaded = true;
    Column{fields->form(), stretch}.attachTo(content());
    enableUnsavedInputQuestion([this] { return fields->isModified(); });
    connect(newRoomInput, &SuggestDataInput::codeRejected, this, [this](const QString &rmno) {
        const auto showConflict = [=, this](const RoomToopTip &roomInfo) {
            const StayPeriod days{DateUtils::serverTime(), this->stay->masterBase.dep};
            if (const auto fault = roomConflictError(rmno, roomInfo, days, {}); !fault.isEmpty())
                showFieldHint(newRoomInput, fault);
        };
        const IgnoreFailuresScope backgroundCallScope;
        FRoomFacadeService::findRoomToopTipByRoomNo(rmno, {this, showConflict});
    });
    connect(&pricing, &Pricing::rateSelectionRejected, newRoomInput,
            [this](const QString &reason) { rejectField(newRoomInput, reason); });
    connect(&pricing, &Pricing::queryFailed, this, [](const Fault &fault) { MivoUtil::showFaultMessage(fault); });
}

void ChangeRoomTile::opened()
{
    newRoomInput->invalidateSuggestedRecords();
    fields->show(MasterUpgradeDto());
}

void ChangeRoomTile::doOk()
{
    const auto checkRoom = [this](const FMasterDto &current) {
        currentStay = current;
        const auto room = current.masterBase.rmno;
        if (room == stay.loadedRecord().masterBase.rmno)
            return confirmAndMoveAllGuests();
        confirmOverwritingServerChanges(u'\n' + Language::text("room_no") + ": " + room,
                                        {this, [this] { confirmAndMoveAllGuests(); }}, {this, [this] {
                                                                                            stay.fetchAndMerge();
                                                                                            closeApp();
                                                                                        }});
    };
    FieldTable::submit(
        {fields},
        {this, [this, checkRoom] {
             StayDesk::fetchAndMergeStay(stay.loadedRecord(), {this, checkRoom}, createFaultMessageCallback(this));
         }});
}

// All guests of a room move together. If the shown stay is that of a co-guest, asks whether the others may move, too.
void ChangeRoomTile::confirmAndMoveAllGuests()
{
    const auto askUser = [this, isMain = currentStay.isMainGuest()](const FMasterDto &main) {
        currentStay = main;
        movingGuestNames.clear();
        for (const auto &guest : QList{main} + main.masterLiveList)
            if (guest.masterBase.sta == StaySta::IN_HOUSE)
                movingGuestNames << guest.masterGuest.name;
        if (isMain || movingGuestNames.size() < 2)
            return askIfUpgradeIsFreeAndMoveGuests();
        TheAlert::confirmDefaultNo(TheAlert::formatQuestionWithNames(
                                       Language::text("room_change_all", newRoomInput->text()), movingGuestNames),
                                   {this, [this] { askIfUpgradeIsFreeAndMoveGuests(); }});
    };
    StayDesk::fetchMainGuestStay(currentStay, {this, askUser}, createFaultMessageCallback(this));
}

// Asks whether the move is a free upgrade, unless the hotel's options or the room types decide that. Uses the
// server's current version of the stay, because a colleague may have changed the rate.
void ChangeRoomTile::askIfUpgradeIsFreeAndMoveGuests()
{
    stayWithNewRoom = currentStay;
    pricing.resetForLoadedStay(stayWithNewRoom);
    // After a free upgrade, the guest still pays for the room type that was booked first.
    const auto paidRmtype = pricing.pricedFields().paidRmtype();
    const RoomTypeAndNumber newRoom{value(newRoomInput->selectedItem(), "rmtype").toString(), newRoomInput->text()};
    const auto moveGuests = [=, this](bool isFreeUpgrade) {
        auto &base = stayWithNewRoom.masterBase;
        base.rmno = newRoom.rmno;
        if (!newRoom.rmtype.isEmpty())
            base.rmtype = newRoom.rmtype;
        base.upRmtype = isFreeUpgrade && base.rmtype != paidRmtype ? paidRmtype : QString();
        pricing.handleEditedRateFields();
        // The window is busy until the price is known. If the user stops waiting, the guests aren't moved.
        const auto stopWaiting = [this] { pricing.resetForLoadedStay(stayWithNewRoom); };
        pricing.checkPricePermission(
            {this, releaseAfter(Service::createWindowBlockingToken({this, stopWaiting}), [this] {
                 if (stayWithNewRoom.masterBase.realRate.hasValue()) // guests are only moved at a known price
                     saveRoomChange();
             })});
    };
    if (newRoom.rmtype.isEmpty() || newRoom.rmtype == stayWithNewRoom.masterBase.rmtype || newRoom.rmtype == paidRmtype)
        return moveGuests(true); // the guest pays for the same room type as before
    if (!isOptionOn("walkin", "rmno_upgrade_f") && !stayWithNewRoom.isOnlineCredit())
        return moveGuests(false); // the guest pays for the new room type
    (new RmnoChangeUpgradeView({paidRmtype, stayWithNewRoom.masterBase.rmno}, newRoom, pricing))
        ->open(nullptr, {this, moveGuests});
}

void ChangeRoomTile::saveRoomChange()
{
    stayWithNewRoom.masterBase.upReason = fields->text("reason");
    stayWithNewRoom.masterBase.upRemark = fields->text("remark");
    stayWithNewRoom.valueMap["rmnoChanged"] = true;
    stayWithNewRoom.valueMap["masterUpGrade"] = stayWithNewRoom.masterBase.upReason;
    auto *save = new StaySave(stayWithNewRoom, currentStay);
    save->keepsTrayItem = true;
    save->sendRequest = [send = save->sendRequest, id = stayWithNewRoom.masterBase.id,
                         rmno = stayWithNewRoom.masterBase.rmno](const Callback<FMasterDto> &saved,
                                                                 const Callback<Fault> &failed) {
        // If the reply is lost, the stay's room number tells whether the guests have moved.
        auto *login = UserManager::sessionContext();
        const auto checkOutcome = [=](const Fault &fault) {
            if (PendingRequest::isCertainlyNotProcessed(fault))
                return failed(fault);
            const auto handleStay = [=](const std::optional<FMasterDto> &current) {
                const bool haveGuestsMoved = current && current->masterBase.rmno == rmno;
                if (haveGuestsMoved)
                    saved(*current);
                else
                    failed(fault);
            };
            StayDesk::load(id, {login, handleStay}, failed);
        };
        send(saved, {login, checkOutcome});
    };
    connect(save, &StaySave::saved, this, [this](const FMasterDto &main) {
        const auto message = Language::text("stay_moved", movingGuestNames.join(", "), main.masterBase.rmno);
        closeFormAndContinueScreenSave([=, this](const Callback<> &proceed) {
            // Reloads the shown stay, because the reply only contains that of the main guest.
            stay.fetchAndMerge({&stay, [&stay = stay, message, proceed](const FMasterDto &) {
                                    Q_EMIT stay.statusMessageRequested(message);
                                    proceed();
                                }});
            closeApp();
        });
    });
    connect(save, &StaySave::failed, this, [this](const Fault &fault) {
        if (!PendingRequest::isCertainlyNotProcessed(fault))
            return stay.fetchAndMerge();
        // The room may have been taken since the list was loaded.
        newRoomInput->invalidateSuggestedRecords();
        newRoomInput->setFocus(Qt::TabFocusReason);
    });
    save->start();
}
