#include "screens/checkin/steps/check_in_screen.h"

#include "app/window/notice_bar.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/message/message_service.h"
#include "hotel/shared/event_types.h"
#include "hotel/stay/new_stay_defaults.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_query.h"
#include "screens/cashier/bills/stay_bills.h"
#include "screens/checkin/quick/master_check_in_by_police.h"
#include "screens/checkin/steps/stay_live_view.h"
#include "screens/stay/guests/room_guests.h"
#include "screens/stay/saving/check_in_questions.h"
#include "screens/stay/saving/stay_save.h"
#include "ui/forms/field_table.h"
#include "ui/input/shortcut.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"

#include <QPushButton>

CheckInScreen::CheckInScreen(const ScreenType &kind, Pricing::InputMode asks)
    : StayScreen(kind)
    , pricing([this]() -> FMasterDto & { return *stay; }, asks)
    , printBtn(pushButton("settings_scene_stay", this, [this] { print(); }))
    , policeCheckin(pushButton("board_police_check_in", this, [this] {
        FieldTable::submit(this, {openContext(), [this] { // the room may only have been typed
                                      getStepValues();
                                      (new MasterCheckInByPolice("roomItem", stay->masterBase.rmno))->open();
                                  }});
    }))
{
    showShortcutInToolTip(printBtn, Qt::ALT | Qt::Key_P);
    bindShortcut(this, Qt::ALT | Qt::Key_P,
                 [this] { printBtn->click(); }); // says so where there is nothing to print yet
    // Before the form shows the record.
    connect(&stay, &ShownStay::replaced, this, [this] {
        pricing.load(stay.loaded());
        quotedStay.reset();
    });
    connect(&stay, &ShownStay::roomChosen, this, [this] { isAutoSaveEnabled = true; });
    connect(&stay, &ShownStay::saveRequested, this, [this](const Callback<> &then) { save(false, then); });
    connect(&pricing, &Pricing::memberPaysMore, this, &CheckInScreen::offerMemberRate);
    // A co-guest's card changes no rate.
    connect(&stay, &ShownStay::memberAssigned, this, [this](const VipGuestInfoDto &member, bool isSelf) {
        getStepValues();
        if (!stay->isCoGuest())
            pricing.applyMember(member, isSelf);
    });
    connect(&stay, &ShownStay::memberRemoved, this, [this] {
        if (!stay->isCoGuest())
            pricing.removeMember();
    });
}

void CheckInScreen::setPageStatus()
{
    StayScreen::setPageStatus();
    printBtn->setVisible(!stay->isNew());
    policeCheckin->setEnabled(!StayDesk::isReadOnly(*stay));
}

void CheckInScreen::opened()
{
    EventLocator::listen(EventTypes::COMPANY_DELAY_CHECKOUT, openContext(), [this](const QString &late) {
        if (stay->isDayuse() || !stay->masterBase.dep.isValid())
            return;
        pricing.applyDepartureTime(late == u"T" ? QTime(14, 0) : MivoUtil::defaultDepartureTime({12, 0}));
    });
    isAutoSaveEnabled = true;
    if (stay->isTray && stay->isNew()) {
        if (!quotedStay) // the guest was told that, however often the form was left since
            quotedStay = stay->masterBase;
        pricing.setArrivalToNow(); // it may have been parked yesterday
    }
    StayScreen::opened();
    showAlerts();
}

// What the web channel of an order has to tell.
void CheckInScreen::showAlerts()
{
    const auto &order = stay->masterSub;
    if (order.webClass.isEmpty())
        return;
    AlertsFacadeService::showAlerts("MASTER", order.id.toString(), "MOP",
                                    {openContext(), [who = stay->displayName()](const QList<Alerts> &alerts) {
                                         QStringList remarks;
                                         for (const auto &alert : alerts)
                                             remarks.append(alert.remark);
                                         if (!remarks.isEmpty())
                                             NoticeBar::showNotice("order" + who, who + u'\n' + remarks.join(u'\n'));
                                     }});
}

void CheckInScreen::print()
{
    const auto &guest = guests->shownGuest();
    auto loaded = stay.loaded();
    const auto *before = StayDesk::findGuest(loaded, guest.masterBase.id);
    printRegistrationForm(guest, before ? *before : guest);
}

FMasterDto CheckInScreen::newRecord() { return DataUtil::generateInitFMasterDto(); }

// The agreed rate stays until somebody wants the other one. Who types on isn't stopped.
void CheckInScreen::offerMemberRate(const VipGuestInfoDto &member, bool isSelf, Money price)
{
    const auto who = stay->displayName();
    const Callback<> take{this, [=, this, serial = stay->serialVersionUID] {
                              if (stay->serialVersionUID != serial)
                                  return;
                              getStepValues();
                              pricing.applyMember(member, isSelf, true);
                          }};
    NoticeBar::showNotice("memberRate" + who,
                          who + u'\n' +
                              LanguageUtil::getMessage(Language::text("member_rate_dearer"), price.toString(),
                                                       stay->masterBase.realRate.toString()),
                          {{"member_rate_take", take}, {"member_rate_keep"}});
}

void CheckInScreen::save(bool goingOn, const Callback<> &then)
{
    if (isQuestionOpen())
        return;
    afterSave = then;
    const auto settled = [this, goingOn] {
        getStepValues();
        isAutoSave = goingOn;
        delete saveContext;
        saveContext = new QObject(openContext());
        runSaveCheck(0);
    };
    FieldTable::submit(this, {this, settled});
}

void CheckInScreen::runSaveCheck(size_t place)
{
    // What a save waits for, in this order. Whatever doesn't go on ends it.
    static constexpr void (CheckInScreen::*questions[])(const Callback<> &goOn) = {
        &CheckInScreen::confirmGuests,        // whose documents are still being looked at
        &CheckInScreen::confirmForm,          // is right, and has something new
        &CheckInScreen::confirmPrice,         // and the day, where the form was begun on another one
        &CheckInScreen::confirmExpectedGuest, // where a room is reserved for the guest
        &CheckInScreen::confirmDeposit,       // such as the deposit
        &CheckInScreen::confirmNights,        // that are added
    };
    if (place == std::size(questions))
        return send();
    const auto goOn = [this, place, keysWait = TypeAhead::pause(this)] { runSaveCheck(place + 1); };
    (this->*questions[place])({saveContext, goOn});
}

void CheckInScreen::confirmGuests(const Callback<> &goOn) { guests->confirm(goOn); }

void CheckInScreen::confirmForm(const Callback<> &goOn)
{
    if (!steps->validateAll())
        return;
    // Every stay that was looked at is parked; only a new one is still to be saved then.
    if (isAutoSave || stay.isChanged() || (stay->isTray && stay->isNew()))
        goOn();
    else if (afterSave) // nothing came of what was awaited
        std::exchange(afterSave, {})();
    else
        showSaveResult(Language::text("not_find_modify"));
}

void CheckInScreen::confirmPrice(const Callback<> &goOn)
{
    const auto quoted = quotedStay.value_or(stay->masterBase);
    pricing.setArrivalToNow();
    const auto sell = [this, quoted, goOn] {
        quotedStay.reset();
        confirmChangedQuote(quoted, stay->masterBase, goOn);
    };
    pricing.validatePrice({saveContext, [this, sell] {
                               if (steps->validateAll()) // also what has only come by now
                                   pricing.validateRatecode({saveContext, sell});
                           }});
}

void CheckInScreen::confirmExpectedGuest(const Callback<> &goOn)
{
    stay->isNew() ? confirmWalkInDespiteReservation(*stay, goOn) : goOn();
}

void CheckInScreen::confirmNights(const Callback<> &goOn)
{
    getStepValues();
    MasterUtil::prepareData(*stay);
    stay->stayRsvRate.clear(); // what was refused or cancelled doesn't travel with the next save
    const auto &before = stay.loaded();
    const auto &base = stay->masterBase;
    if (stay->isNew() || base.rsvClass == StayClass::HOUSE_ACCOUNT || base.dep.date() <= before.masterBase.dep.date())
        return goOn();
    const auto lengthen = [this, goOn](const StayExtension &longer) {
        stay->masterBase.dep = longer.dep;
        stay->stayRsvRate = longer.nights;
        goOn();
    };
    // A colleague may have changed the rate meanwhile, or added these nights.
    const auto offer = [this, lengthen, goOn](const FMasterDto &typed, const FMasterDto &now) {
        // Nor are nights sold again that somebody in the room has.
        const auto ask = [=, this](const FMasterDto &room) {
            const auto until = StayDesk::roomOccupancyPeriod(room).dep;
            if (typed.masterBase.dep.date() <= until.date())
                return goOn();
            auto longer = typed;
            if (now.isCoGuest())
                longer.masterBase.realRate = room.masterBase.realRate;
            (new StayLiveView(now, longer, until))->open(nullptr, {saveContext, lengthen});
        };
        StayDesk::loadMainStay(now, {saveContext, ask}, showFault(openContext()));
    };
    StayDesk::fetchCurrentStay(*stay, before, {saveContext, offer}, showFault(openContext()));
}

void CheckInScreen::send()
{
    if (stay->isNew()) {
        stay->masterBase.isSecret = "0";
        isAutoSaveEnabled = false;
        if (isAutoSave)
            showStatus(Language::text("system_auto_save"));
    }

    setSaving(true);
    auto *save = new StaySave(*stay, stay.loaded());
    save->followUp.isUserBusy = isAutoSave;
    save->followUp.documents = guests->documents();
    const auto isShown = stay.makeStillShownCheck(this);
    const auto stays = [this, isShown](bool needsRoom) {
        if (!isShown())
            return;
        showStatus({});
        setSaving(false);
        if (needsRoom)
            chooseOtherRoom();
    };
    connect(save, &StaySave::declined, this, [stays] { stays(true); });
    connect(save, &StaySave::failed, this, [this, isShown, stays, goingOn = isAutoSave](const Fault &fault) {
        const bool isRefused = fault.kind == Fault::Business;
        stays(goingOn && isRefused);
        if (isShown())
            reloadAfterFailure(fault);
        if (fault.extendedData.value("field") == "dep" && isShown())
            Q_EMIT stay.departureRejected();
        if (isRefused && !fault.isReported && !goingOn && isShown())
            Q_EMIT stay.roomRejected();
    });
    connect(save, &StaySave::saved, this, [this, isShown, goingOn = isAutoSave](const FMasterDto &answer) {
        guests->handleSaved(answer);
        if (!isShown())
            return;
        setSaving(false);
        showSaved(answer, goingOn);
        std::exchange(afterSave, {})();
    });
    save->followUp.onServerChange = {this,
                                     [this](Num guest, const auto &change) { stay.applyServerChange(guest, change); }};
    save->start();
}
