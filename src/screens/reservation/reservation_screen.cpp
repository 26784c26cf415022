#include "screens/reservation/reservation_screen.h"

#include "app/rights.h"
#include "app/window/tray.h"
#include "base/text/language.h"
#include "hotel/company/company_search.h"
#include "hotel/member/member_service.h"
#include "hotel/reservation/blocks.h"
#include "hotel/reservation/confirmation.h"
#include "hotel/reservation/new_reservation.h"
#include "hotel/shared/shared_state.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_text.h"
#include "remote/service.h"
#include "screens/cashier/bills/print_bills.h"
#include "screens/reservation/booker_and_guest_names.h"
#include "screens/stay/saving/stay_merge.h"
#include "ui/forms/field_table.h"
#include "ui/input/shortcut.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/fault_message.h"

#include <QKeyEvent>
#include <QPushButton>

ReservationScreen::ReservationScreen(QLatin1String key)
    // Other parts of the program read the open reservation from `resrvDto`.
    : StayScreen({.key = key, .isResrv = true, .globalOpenStayRecord = StaticVar::resrvDto})
    , bookerAndGuestNameFields(new BookerAndGuestNameFields(stay))
    , detail(new QPushButton)
    , printBtn(new QPushButton)
    , hasOnePageLayout(key == StaticConst::CLIENT_SIMPLE_RESRV)
{
    setText(detail, "detail");
    setText(printBtn, "print_label");
    connect(printBtn, &QPushButton::clicked, this, &ReservationScreen::printCurrentReservation);
    showShortcutInToolTip(printBtn, Qt::ALT | Qt::Key_P);
    bindShortcut(this, Qt::ALT | Qt::Key_P, [this] { printCurrentReservation(); });
}

void ReservationScreen::dealWithData(const QVariant &data)
{
    const bool isReservation = data.metaType() == QMetaType::fromType<FMasterDto>();
    if (!isReservation) // for example, an unfinished reservation from the tray
        return StayScreen::dealWithData(data);
    auto record = data.value<FMasterDto>();
    if (record.isNew())
        setReservationDefaults(record, hasOnePageLayout); // the form on one page has other default values
    StayScreen::dealWithData(QVariant::fromValue(record));
}

void ReservationScreen::setPageStatus()
{
    StayScreen::setPageStatus();
    detail->setVisible(!stay->isNew());
    printBtn->setVisible(!stay->isNew() && !stay->isHistory());
}

void ReservationScreen::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Escape)
        closeBtn->click();
    else
        StayScreen::keyPressEvent(event);
}

FMasterDto ReservationScreen::createDefaultRecord()
{
    previousCardHolderMobile.clear(); // it belongs to the previous reservation
    return createDefaultReservation(hasOnePageLayout);
}

void ReservationScreen::excludePricesFromUnsavedChanges()
{
    if (!stay->isNew() || !stay.hasUnsavedEdits())
        return;
    auto reservationWithPreviousPrices = *stay; // `*stay` is the record with the user's edits
    copyPricesOfAllBlocks(reservationWithPreviousPrices, stay.loadedRecord());
    const bool hasUserEdits = StayDesk::isStayEdited(reservationWithPreviousPrices, stay.loadedRecord());
    if (hasUserEdits) // the reservation has unsaved changes anyway
        return;
    // Also copies the new prices into the loaded record, with which the reservation is compared.
    const auto reservationWithNewPrices = *stay;
    stay.applyServerChange([&](FMasterDto &record) { copyPricesOfAllBlocks(record, reservationWithNewPrices); });
}

void ReservationScreen::applyMemberCardHolder(const QVariant &card)
{
    const auto cardNo = value(card, "card_no").toString();
    const auto applyHolder = [this, cardNo, recordKey = stay->localId()](const VipGuestInfoDto &holder) {
        const bool isSameReservation = stay->localId() == recordKey; // a new reservation has no other id yet
        const bool isSameCard = stay->masterBase.memberNo == cardNo;
        if (!isSameReservation || !isSameCard)
            return;
        bookerAndGuestNameFields->clearFormerGuestDataIfReplaced(holder.name);
        copyMemberDataToGuest(*stay, holder, previousCardHolderMobile);
        previousCardHolderMobile = holder.mobile;
        stay.notifyRecordChanged();
        bookerAndGuestNameFields->handleGuestNameChanged();
    };
    const LookupScope background(this); // for the next call: the user can type on until its reply arrives
    FMemberFacadeService::fetchCardHolder(cardNo, {this, applyHolder});
}

void ReservationScreen::printCurrentReservation()
{
    if (stay->isNew())
        return;
    if (!UserManager::hasRights("bill!fo")) {
        TheAlert::show(Language::text("now_user_no_limit"), Language::infoAlert()); // "You don't have permission ..."
        return;
    }
    getStepValues(); // writes the fields into the record
    if (stay.hasUnsavedEdits()) {
        TheAlert::show(Language::text("resrv_save_first"));
        return;
    }
    // Another user may have changed the reservation. The server fills in a part of the printout with its current data,
    // so the program must use this data, too.
    stay.fetchAndMergeIfChanged(
        {contextWhileOpen(), [this](const FMasterDto &current) { printServerRecord(current); }});
}

void ReservationScreen::printServerRecord(const FMasterDto &current)
{
    auto reservation = withRoomDataIfSingleRoom(current);
    MivoUtil::translatePageValues(reservation); // adds the descriptions of codes, such as the market
    const auto printWithCompany = [reservation](const QString &company) mutable {
        reservation.companyDes = company;
        BillPrintWndPM::printBill({BillScene::Reservation, reservation.masterBase.id.toString(),
                                   confirmationBillTemplateValues(reservation)});
    };
    MivoUtil::fetchCompanyName(reservation, {contextWhileOpen(), printWithCompany});
}

void ReservationScreen::save(SaveTrigger trigger)
{
    if (isQuestionOpen())
        return;
    // When the required steps of a new reservation are completed, the program saves it by itself. This needs no
    // permission.
    const bool isAutomatic = trigger == RequiredStepsCompleted;
    const bool isPermitted = isAutomatic || UserManager::checkAuthAndAlert(requiredSavePermission());
    if (isPermitted) // first waits for replies that the last edit needs, such as a new price
        FieldTable::finishEdits(this, {this, [this, trigger] { validateAndSave(trigger); }});
}

void ReservationScreen::validateAndSave(SaveTrigger trigger)
{
    getStepValues(); // writes the fields into the record
    if (!stay->isNew() && !stay.hasUnsavedEdits()) {
        // The list of rooms saves each cell by itself, and may still be saving the last one. `num` is the number of
        // running requests.
        const bool isRequestRunning = Service::num() > 0;
        if (!isRequestRunning)
            showSaveResult(Language::text("no_find_any_modify")); // "Nothing was changed."
        return;
    }
    if (!stepContainer->validateAll())
        return;
    bookerAndGuestNameFields->askIfRenamedGuestIsAnotherPerson(
        {contextWhileOpen(), [this, trigger] { checkPricesAndSave(trigger); }});
}

void ReservationScreen::checkPricesAndSave(SaveTrigger trigger)
{
    // Keys wait until the prices are checked. But the user can click Save again; then only the last save is sent.
    const auto inputPause = TypeAhead::pauseInput(this);
    const auto sendIfLatest = latestSaveCheck([this, trigger] { sendReservation(trigger); });
    checkPricesBeforeSave({contextWhileOpen(), releaseAfter(inputPause, sendIfLatest)});
}

void ReservationScreen::sendReservation(SaveTrigger trigger)
{
    if (trigger == RequiredStepsCompleted)
        showStatusMessage(Language::text("system_auto_save"));
    setSaveButtonDisabled(true);
    // The user may leave the screen before the reply arrives. It is handled nevertheless, in order to remove the copy
    // of the unsaved reservation from the tray.
    auto *login = UserManager::sessionContext();
    const auto savedTrayItemId = trayItemId(*stay);
    const auto isShown = stay.makeStillShownCheck(this);
    const auto handleAnswer = [=, this](const FMasterDto &answer) {
        TrayManager::getInstance().removeTray(savedTrayItemId);
        if (!isShown())
            return;
        setSaveButtonDisabled(false);
        handleSaved(answer, trigger);
    };
    const auto handleFault = [=, this](const Fault &fault) {
        MivoUtil::showFaultMessage(fault);
        if (!isShown())
            return;
        showStatusMessage({});
        setSaveButtonDisabled(false);
        reloadAfterFailedSave(fault);
    };
    mergeAndSaveEdits(*stay, stay.loadedRecord(), {login, handleAnswer}, {login, handleFault});
}
