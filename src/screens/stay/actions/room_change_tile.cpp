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
#include "screens/stay/saving/stay_merge.h"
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
    , newRoomInput(new SuggestDataInput(SuggestRmno, std::bind_front(&ChangeRoomTile::fetchVacantRooms, this)))
    , fields(new FieldTable(
          this,
          {{"rmno", "room_change_to", newRoomInput, {.check = required("house_no_not_null")}},
           {"reason",
            "change_house_reason_colon",
            new SuggestDataInput(SuggestCodeBase, [] { return LocalDBUtil::getCodeBaseByParentCode("rmchg_reason"); }),
            {.check = required("change_house_reason_not_null")}},
           {"remark", "remark", new QLineEdit}}))
{
    // Keeps the focus in this field until the entered number is checked. Otherwise, a user who corrects the number
    // could type it into the field for the reason.
    newRoomInput->holdsFocusUntilLoaded = true;
    Column{fields->form(), stretch}.attachTo(content());
    enableUnsavedInputQuestion([this] { return fields->isModified(); });
    connect(newRoomInput, &SuggestDataInput::codeRejected, this, &ChangeRoomTile::showRoomConflict);
    connect(&pricing, &Pricing::rateSelectionRejected, newRoomInput,
            [this](const QString &reason) { rejectField(newRoomInput, reason); });
    connect(&pricing, &Pricing::queryFailed, this, [](const Fault &fault) { MivoUtil::showFaultMessage(fault); });
}

void ChangeRoomTile::fetchVacantRooms(const SuggestedRecordsCallback &found) const
{
    RoomQueryDto query;
    query.staOcc = RoomOccupancy::VACANT;
    query.arr = DateUtils::serverTime();
    query.dep = stay->masterBase.dep;
    FRoomFacadeService::listByRoomQuery(query, found);
}

void ChangeRoomTile::showRoomConflict(const QString &rmno)
{
    const auto showConflict = [=, this](const RoomToopTip &roomDetails) {
        const StayPeriod days{DateUtils::serverTime(), stay->masterBase.dep};
        const FMasterDto noStayInRoom; // the shown stay is in another room
        const auto conflict = roomConflictError(rmno, roomDetails, days, noStayInRoom);
        if (!conflict.isEmpty())
            showFieldHint(newRoomInput, conflict);
    };
    const IgnoreFailuresScope backgroundCallScope;
    FRoomFacadeService::findRoomToopTipByRoomNo(rmno, {this, showConflict});
}

void ChangeRoomTile::opened()
{
    newRoomInput->invalidateSuggestedRecords();
    const MasterUpgradeDto emptyForm;
    fields->show(emptyForm);
}

void ChangeRoomTile::doOk()
{
    const auto handleFault = [this](const Fault &fault) {
        showFaultOfChange(fault, {&stay, [this] { stay.fetchAndMerge(); }});
    };
    const auto fetchCurrentStay = [this, handleFault] {
        StayDesk::fetchCurrentStay(stay.loadedRecord(), {this, &ChangeRoomTile::confirmOverwritingColleaguesMove},
                                   {this, handleFault});
    };
    FieldTable::submit({fields}, {this, fetchCurrentStay});
}

// If a colleague has already moved the guests, asks whether to move them again.
void ChangeRoomTile::confirmOverwritingColleaguesMove(const FMasterDto &current)
{
    currentStay = current;
    const auto room = current.masterBase.rmno;
    if (room == stay.loadedRecord().masterBase.rmno)
        return confirmAndMoveAllGuests();
    const auto keepColleaguesMove = [this] {
        stay.fetchAndMerge();
        closeApp(); // closes this form
    };
    confirmOverwritingServerChanges(u'\n' + Language::text("room_no") + ": " + room,
                                    {this, &ChangeRoomTile::confirmAndMoveAllGuests}, {this, keepColleaguesMove});
}

// All guests of a room move together. If the shown stay is that of a co-guest, asks whether the others may move, too.
void ChangeRoomTile::confirmAndMoveAllGuests()
{
    const auto confirmAndMove = [this, isMainGuestShown = currentStay.isMainGuest()](const FMasterDto &mainGuestStay) {
        currentStay = mainGuestStay;
        movingGuestNames.clear();
        for (const auto &guest : QList{mainGuestStay} + mainGuestStay.masterLiveList)
            if (guest.masterBase.sta == StaySta::IN_HOUSE)
                movingGuestNames << guest.masterGuest.name;
        const bool movesOtherGuests = !isMainGuestShown && movingGuestNames.size() > 1;
        if (!movesOtherGuests)
            return askIfUpgradeIsFreeAndMoveGuests();
        const auto question = Language::text("room_change_all", newRoomInput->text());
        TheAlert::confirmDefaultNo(TheAlert::formatQuestionWithNames(question, movingGuestNames),
                                   {this, &ChangeRoomTile::askIfUpgradeIsFreeAndMoveGuests});
    };
    StayDesk::fetchMainGuestStay(currentStay, {this, confirmAndMove}, createFaultMessageCallback(this));
}

// Asks whether the move is a free upgrade, unless the hotel's options or the room types decide that. Uses the
// server's current version of the stay, because a colleague may have changed the rate.
void ChangeRoomTile::askIfUpgradeIsFreeAndMoveGuests()
{
    stayWithNewRoom = currentStay;
    pricing.resetForLoadedStay(stayWithNewRoom);
    // After a free upgrade, the guest still pays for the room type that was booked first.
    const auto paidRmtype = pricing.pricedFields().paidRmtype();
    // If the list of vacant rooms couldn't be fetched, any number is accepted. The type of the room is then unknown,
    // and stays empty here.
    const RoomTypeAndNumber newRoom{value(newRoomInput->selectedItem(), "rmtype").toString(), newRoomInput->text()};
    const auto moveGuests = [=, this](bool keepsPrice) {
        setNewRoom(newRoom, paidRmtype, keepsPrice);
        saveWhenPriceIsKnown();
    };
    const bool keepsPaidRoomType =
        newRoom.rmtype.isEmpty() || newRoom.rmtype == stayWithNewRoom.masterBase.rmtype || newRoom.rmtype == paidRmtype;
    // An order that a marketplace pays after the departure can always be upgraded for free.
    const bool canUpgradeBeFree = isOptionOn("walkin", "rmno_upgrade_f") || stayWithNewRoom.isOnlineCredit();
    constexpr bool withPresentPrice = true, withNewPrice = false;
    if (keepsPaidRoomType)
        return moveGuests(withPresentPrice);
    if (!canUpgradeBeFree)
        return moveGuests(withNewPrice);
    // The present room, with the type that the guest pays for.
    const RoomTypeAndNumber paidRoom{paidRmtype, stayWithNewRoom.masterBase.rmno};
    QWidget *const noAnchor = nullptr;
    auto *question = new RmnoChangeUpgradeView(paidRoom, newRoom, pricing);
    question->open(noAnchor, {this, moveGuests});
}

void ChangeRoomTile::setNewRoom(const RoomTypeAndNumber &newRoom, const QString &paidRmtype, bool keepsPrice)
{
    auto &base = stayWithNewRoom.masterBase;
    base.rmno = newRoom.rmno;
    if (!newRoom.rmtype.isEmpty())
        base.rmtype = newRoom.rmtype;
    const bool isFreeUpgrade = keepsPrice && base.rmtype != paidRmtype;
    base.upRmtype = isFreeUpgrade ? paidRmtype : QString();
    pricing.handleEditedRateFields();
}

// The window is busy until the price is known. If the user stops waiting, the guests aren't moved.
void ChangeRoomTile::saveWhenPriceIsKnown()
{
    const auto saveIfPriceIsKnown = [this] {
        if (stayWithNewRoom.masterBase.realRate.hasValue())
            saveRoomChange();
    };
    const auto stopWaiting = [this] { pricing.resetForLoadedStay(stayWithNewRoom); }; // cancels the check below, too
    const auto busy = Service::createWindowBlockingToken({this, stopWaiting});
    // Waits for the price before the check.
    pricing.checkPricePermission({this, releaseAfter(busy, saveIfPriceIsKnown)});
}

// Sends the room change with `send`. If the reply is lost, the stay's room number tells whether the guests have moved.
static void sendRoomChange(const std::function<void(const Callback<FMasterDto> &, const Callback<Fault> &)> &send,
                           const MasterBase &movedStay, const Callback<FMasterDto> &saved,
                           const Callback<Fault> &failed)
{
    auto *login = UserManager::sessionContext(); // the outcome matters even if the user has left the screen
    const auto checkOutcome = [=](const Fault &fault) {
        if (PendingRequest::isCertainlyNotProcessed(fault))
            return failed(fault);
        const auto handleStay = [=](const std::optional<FMasterDto> &current) {
            const bool haveGuestsMoved = current && current->masterBase.rmno == movedStay.rmno;
            if (haveGuestsMoved)
                saved(*current);
            else
                failed(fault);
        };
        StayDesk::load(movedStay.id, {login, handleStay}, failed);
    };
    send(saved, {login, checkOutcome});
}

void ChangeRoomTile::saveRoomChange()
{
    auto &base = stayWithNewRoom.masterBase;
    base.upReason = fields->text("reason");
    base.upRemark = fields->text("remark");
    stayWithNewRoom.valueMap["rmnoChanged"] = true;
    stayWithNewRoom.valueMap["masterUpGrade"] = base.upReason; // the server expects the reason under this name
    auto *save = new StaySave(stayWithNewRoom, currentStay);
    save->keepsTrayItem = true; // keeps the user's other edits in the list of unfinished stays
    const auto sendSave = save->sendRequest;
    save->sendRequest = [sendSave, movedStay = base](const Callback<FMasterDto> &saved, const Callback<Fault> &failed) {
        sendRoomChange(sendSave, movedStay, saved, failed);
    };
    connect(save, &StaySave::saved, this, &ChangeRoomTile::closeAndShowMovedGuests);
    connect(save, &StaySave::failed, this, [this](const Fault &fault) {
        if (needsReloadAfterFault(fault))
            stay.fetchAndMerge();
        const bool mayGuestsHaveMoved = !PendingRequest::isCertainlyNotProcessed(fault);
        if (mayGuestsHaveMoved)
            return;
        const bool keepsColleaguesValues = mergePreferenceAfterFailedSave(fault) == MergePreference::Theirs;
        if (keepsColleaguesValues)
            return closeApp(); // closes this form
        // The room may have been taken since the list was loaded.
        newRoomInput->invalidateSuggestedRecords();
        newRoomInput->setFocus(Qt::TabFocusReason);
    });
    save->start();
}

void ChangeRoomTile::closeAndShowMovedGuests(const FMasterDto &mainGuestStay)
{
    const auto message = Language::text("stay_moved", movingGuestNames.join(", "), mainGuestStay.masterBase.rmno);
    // If the user is saving the whole screen, `continueSave` continues this save.
    const auto reloadAndClose = [=, this](const Callback<> &continueSave) {
        reloadStayAndShowMessage(message, continueSave);
        closeApp(); // at once, while the stay is being reloaded
    };
    closeFormAndContinueScreenSave(reloadAndClose);
}

// Reloads the shown stay, because the reply to the room change only contains that of the main guest.
void ChangeRoomTile::reloadStayAndShowMessage(const QString &message, const Callback<> &proceed)
{
    const auto showMessage = [&stay = stay, message, proceed](const FMasterDto &) {
        Q_EMIT stay.statusMessageRequested(message);
        proceed();
    };
    stay.fetchAndMerge({&stay, showMessage});
}
