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
#include "remote/background.h"
#include "screens/cashier/bills/print_bills.h"
#include "screens/reservation/booker_names.h"
#include "screens/stay/saving/typed_over.h"
#include "ui/forms/field_table.h"
#include "ui/hands/shortcut.h"
#include "ui/hands/typed_ahead.h"
#include "ui/panels/fault_message.h"

#include <QKeyEvent>
#include <QPushButton>

ReservationScreen::ReservationScreen(QLatin1String key)
    : StayScreen({key, true, StaticVar::resrvDto})
    , names(new BookerNames(stay))
    , detail(new QPushButton)
    , printBtn(new QPushButton)
    , onOnePage(key == StaticConst::CLIENT_SIMPLE_RESRV)
{
    setText(detail, "detail");
    setText(printBtn, "print_label");
    connect(printBtn, &QPushButton::clicked, this, &ReservationScreen::print);
    showKey(printBtn, Qt::ALT | Qt::Key_P);
    shortcut(this, Qt::ALT | Qt::Key_P, [this] { print(); });
}

void ReservationScreen::dealWithData(const QVariant &data)
{
    if (data.metaType() != QMetaType::fromType<FMasterDto>())
        return StayScreen::dealWithData(data);
    auto record = data.value<FMasterDto>();
    if (record.isNew())
        setReservationDefaults(record, onOnePage);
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

FMasterDto ReservationScreen::newRecord()
{
    holdersNumber.clear();
    return newReservation(onOnePage);
}

void ReservationScreen::learnPrices()
{
    auto typed = *stay;
    takePrices(typed, stay.loaded());
    if (stay->isNew() && stay.isChanged() && !StayDesk::isChanged(typed, stay.loaded()))
        stay.learn([now = *stay](FMasterDto &reservation) { takePrices(reservation, now); });
}

void ReservationScreen::takeHolder(const QVariant &card)
{
    const auto cardNo = value(card, "card_no").toString();
    const auto take = [this, cardNo, serial = stay->serialVersionUID](const VipGuestInfoDto &holder) {
        // Another payer may have been chosen meanwhile.
        if (stay->serialVersionUID != serial || stay->masterBase.memberNo != cardNo)
            return;
        names->forgetFormer(holder.name);
        reserveFor(*stay, holder, std::exchange(holdersNumber, holder.mobile));
        stay.edited();
        names->splitName();
    };
    const LookUp background(this);
    FMemberFacadeService::findHolder(cardNo, {this, take});
}

void ReservationScreen::print()
{
    if (stay->isNew())
        return;
    if (UserManager::checkAuth("bill!fo") != u"1")
        return void(TheAlert::show(Language::text("now_user_no_limit"), Language::infoAlert()));
    getStepValues();
    if (stay.isChanged())
        return void(TheAlert::show(Language::text("resrv_save_first")));
    // A colleague may have changed it, and the paper's lower half is as the hotel has it now.
    const auto print = [this](const FMasterDto &known) {
        auto reservation = asItComes(known);
        MivoUtil::translatePageValues(reservation);
        const auto name = [reservation](const QString &company) mutable {
            reservation.companyDes = company;
            BillPrintWndPM::printBill({"RESRV", reservation.masterBase.id.toString(), confirmation(reservation)});
        };
        MivoUtil::companyName(reservation, {whileOpen(), name});
    };
    stay.whenRead({whileOpen(), print});
}

void ReservationScreen::save(bool goingOn)
{
    if (!isAsked() && (goingOn || UserManager::checkAuthAndAlert(saveRight())))
        FieldTable::submit(this, {this, [this, goingOn] { saveKnown(goingOn); }});
}

void ReservationScreen::saveKnown(bool goingOn)
{
    getStepValues();
    if (!stay->isNew() && !stay.isChanged())
        return tellSaved(Language::text("no_find_any_modify"));
    if (!steps->validateAll())
        return;
    // Whoever asks again while the prices are being looked at saves once.
    names->whenNamed({whileOpen(), [this, goingOn] {
                          const Reply<> allowed{
                              whileOpen(),
                              confirmed([this, goingOn, keysWait = TypedAhead::pause(this)] { send(goingOn); })};
                          confirmPrices(allowed);
                      }});
}

void ReservationScreen::send(bool goingOn)
{
    if (goingOn)
        tell(Language::text("system_auto_save"));
    setSaving(true);
    // The tray forgets what was parked also when the screen shows something else by then.
    auto *login = UserManager::whileLoggedIn();
    const auto parked = trayId(*stay);
    const auto isShown = stay.stillOn(this);
    saveTyped(*stay, stay.loaded(),
              {login,
               [=, this](const FMasterDto &answer) {
                   TrayManager::getInstance().removeTray(parked);
                   if (!isShown())
                       return;
                   setSaving(false);
                   showSaved(answer, goingOn);
               }},
              {login, [=, this](const Fault &fault) {
                   MivoUtil::showFaultMessage(fault);
                   if (!isShown())
                       return;
                   tell({});
                   setSaving(false);
                   lookAgain(fault);
               }});
}
