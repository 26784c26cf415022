/*
 * Runs the screen of one stay, from the choice of the room to the account, and saves it. The steps
 * share the same stay, and pricing works on it as well, so typed values are collected with
 * getStepValues before anything reads the record. A save passes through several stages that may
 * each wait: the identity check, the validation, the price, the question about a longer stay and
 * finally StaySave. As the answer can come when another stay is open, the serialVersionUID taken
 * at sending decides whether the screen still reacts.
 */
#include "screens/checkin/master_client.h"

#include "app/actions.h"
#include "base/date_utils.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/message/message_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/new_stay_defaults.h"
#include "hotel/stay/stay_service.h"
#include "hotel/stay/stay_time.h"
#include "hotel/system/constants.h"
#include "hotel/system/event_types.h"
#include "hotel/system/shared_state.h"
#include "local/options.h"
#include "screens/bills/stay_bills.h"
#include "screens/checkin/guest_step.h"
#include "screens/checkin/rate_step.h"
#include "screens/checkin/room_step.h"
#include "screens/folio/deposit_step.h"
#include "screens/folio/folio_step.h"
#include "screens/stay/master_detail_client.h"
#include "screens/stay/stay_live_view.h"
#include "screens/stay/stay_save.h"
#include "screens/stay/summaries.h"
#include "screens/stayactions/action_step.h"
#include "ui/codes/code_list.h"
#include "ui/forms/shortcut.h"
#include "ui/forms/typed_ahead.h"
#include "ui/panels/the_alert.h"

#include <QPushButton>

// pricing gets a function and not a reference, so it looks up the current record at each use, also
// after the stay was replaced.
FMasterClient::FMasterClient()
    : StayScreen({StaticConst::CLIENT_MASTER, false, StaticVar::masterClientData})
    , printBtn(new QPushButton)
    , guestStep(new MasterStepContainer2(stay))
    , pricing([this]() -> FMasterDto & { return *stay; })
    , rateStep(new MasterStepContainer3(stay, pricing))
{
    auto *detailBtn = new QPushButton;
    setText(detailBtn, "detail");
    auto *money = new StepReciveMoney(stay);
    connect(detailBtn, &QPushButton::clicked, this, [this, money] {
        // The other screen gets a copy of the record, so what is typed in the steps has to be in
        // it before. The simple page needs both the option and the client; otherwise the detail
        // screen opens.
        getStepValues();
        const bool onOnePage = LocalDBUtil::getSysOptionByCatalogItem("reserve", "resrveSimple") == u"T" &&
                               Views::hasClient(StaticConst::CLIENT_SIMPLE_MASTER);
        if (onOnePage)
            Views::openClient(StaticConst::CLIENT_SIMPLE_MASTER, QVariant::fromValue(*stay));
        else
            Views::openClient(StaticConst::CLIENT_MASTER_DETAIL,
                              QVariant::fromValue(StayDetail{*stay, money->singleAccount, money->linkPreAccount}));
    });
    setText(printBtn, "print_label");
    showKey(printBtn, Qt::ALT | Qt::Key_P);
    // Prints whoever is shown in the guest step, so a sharer gets a form too once turned to.
    const auto print = [this] { printRegistration(guestStep->shownGuest()); };
    connect(printBtn, &QPushButton::clicked, this, print);
    shortcut(this, Qt::ALT | Qt::Key_P, print);

    // Before the steps show the record.
    connect(&stay, &ShownStay::replaced, this, [this] { pricing.load(stay.loaded()); });
    auto *folio = new CheckinInfo(stay);
    auto *actionStep = new MasterStepContainer5(stay);
    setPages(
        {{StaticConst::MASTER_STEP1, "live_info_1", '1', new MasterStepContainer1(stay, pricing), roomSummary(stay)},
         {StaticConst::MASTER_STEP2, "live_user_info_2", '2', guestStep, guestSummary(stay)},
         {StaticConst::MASTER_STEP3, "market_sale_3", '3', rateStep, rateSummary(stay)},
         {StaticConst::MASTER_STEP4, "advance_info_4", '4', new AdvanceReceipt(stay), money},
         {StaticConst::MASTER_STEP5, "other_info_5", '5', actionStep, otherSummary(stay)},
         {StaticConst::MASTER_STEP6, "account_info_6", '6', folio}},
        {detailBtn, printBtn, closeBtn, saveBtn});
    connect(rateStep, &MasterStepContainer3::completed, this, [this] {
        if (!stay->isNew())
            return;
        // savesByItself allows one save without a click. Opening the screen and choosing a room
        // set it, and sending a new stay clears it, so after a refusal the completed price leads
        // to the save button and not to another attempt.
        if (savesByItself)
            save(true);
        else
            saveBtn->setFocus(Qt::TabFocusReason);
    });
    connect(&stay, &ShownStay::roomChosen, this, [this] { savesByItself = true; });
    shortcut(this, Qt::ALT | Qt::Key_A, [this] {
        steps->setSelected(StaticConst::MASTER_STEP2);
        if (steps->selectedStepName() == StaticConst::MASTER_STEP2) // a new stay needs its room first
            guestStep->addGuest();
    });
    shortcut(this, Qt::ALT | Qt::Key_B, [this] { steps->setSelected(StaticConst::MASTER_STEP6); });
    // Selecting the step may not succeed, so the action runs only if the step is really open
    // afterwards.
    const auto act = [this, actionStep](const char *action) {
        steps->setSelected(StaticConst::MASTER_STEP5);
        if (actionStep->openFlag()) // a new stay has none yet
            actionStep->actions->run(QString::fromLatin1(action));
    };
    // The pair is unpacked into structured bindings, which a lambda can't capture by name before
    // C++20; action = action makes a copy of its own.
    for (const auto &[key, action] : {std::pair{Qt::Key_I, "in_live"},
                                      {Qt::Key_L, "join_house"},
                                      {Qt::Key_C, "remark"},
                                      {Qt::Key_F2, "log"},
                                      {Qt::Key_F12, "door_card"}})
        shortcut(this, Qt::ALT | key, [act, action = action] { act(action); });
    connect(&stay, &ShownStay::linksAsked, this, [act] { act("join_house"); });
    shortcut(this, Qt::ALT | Qt::Key_E, [this, folio] {
        steps->setSelected(StaticConst::MASTER_STEP6);
        if (folio->openFlag()) // a new stay has none yet
            folio->actions->run("folio_post");
    });
}

void FMasterClient::setPageStatus()
{
    StayScreen::setPageStatus();
    printBtn->setVisible(!stay->isNew());
}

void FMasterClient::opened()
{
    EventLocator::listen(EventTypes::MASTER_REFRESH, whileOpen(), [this](const QString &step) {
        steps->setSelected(step);
        refresh();
    });
    EventLocator::listen(EventTypes::VIP_WALKIN, whileOpen(), [this](const VipGuestInfoDto &member, bool isSelf) {
        // The price for a member is worked out on the record, so the typed values go in first.
        getStepValues();
        pricing.memberCame(member, isSelf);
    });
    EventLocator::listen(EventTypes::VIP_WALKOUT, whileOpen(), [this] { pricing.memberLeft(); });
    EventLocator::listen(EventTypes::COMPANY_DELAY_CHECKOUT, whileOpen(), [this](const QString &late) {
        if (stay->isDayuse() || !stay->masterBase.dep.isValid())
            return;
        // A late checkout gives 14:00. Otherwise the time from the options counts, and 12:00 if
        // that can't be read as a time. Day use and stays without a departure were left out above.
        const auto usual = checkOutTime(LocalDBUtil::getSysOptionByCatalogItem("reserve", "default_dep_time"));
        pricing.grantDeparture(late == u"T" ? QTime(14, 0) : usual.isValid() ? usual : QTime(12, 0));
    });
    savesByItself = true;
    StayScreen::opened();
    showAlerts();
}

// What the web channel of an order has to tell.
void FMasterClient::showAlerts()
{
    // Only orders with a webClass are asked about. Several alerts are joined into one message, a
    // line for each, and an empty answer shows nothing.
    const auto &order = stay->masterSub;
    if (order.webClass.isEmpty())
        return;
    AlertsFacadeService::showAlerts("MASTER", order.id.toString(), "MOP",
                                    {whileOpen(), [](const QList<Alerts> &alerts) {
                                         QStringList remarks;
                                         for (const auto &alert : alerts)
                                             remarks.append(alert.remark);
                                         if (!remarks.isEmpty())
                                             TheAlert::show(remarks.join(u'\n'));
                                     }});
}

FMasterDto FMasterClient::newRecord() { return DataUtil::generateInitFMasterDto(); }

QString FMasterClient::firstStep() const
{
    return stay.shared()->isNew() ? StaticConst::MASTER_STEP1 : StaticConst::MASTER_STEP6;
}

void FMasterClient::save() { save(false); }

// goingOn is true when the screen saves by itself after the price step. keysWait is never read:
// the lambda holds it, so the pause of the keys ends when the lambda is destroyed, whether it ran
// or not.
void FMasterClient::save(bool goingOn)
{
    getStepValues();
    // Whoever asks again while a document or the price is being looked at saves once.
    guestStep->confirm(
        {whileOpen(), confirmed([this, goingOn, keysWait = TypedAhead::pause(this)] { saveKnown(goingOn); })});
}

void FMasterClient::saveKnown(bool goingOn)
{
    if (!steps->validateAll())
        return;
    // A save asked for by hand without any change is answered with a message, except for a tray,
    // which may be saved as it is. A save that goes on by itself skips this check.
    if (!goingOn && !stay.isChanged() && !stay->isTray) {
        TheAlert::show(Language::text("not_find_modify"));
        return;
    }
    rateStep->confirm({whileOpen(), confirmed([this, goingOn, keysWait = TypedAhead::pause(this)] {
                           // Taken once more, because the fields may have changed while the price
                           // was awaited. prepareData then works on the final values.
                           getStepValues();
                           MasterUtil::prepareData(*stay);
                           send(goingOn);
                       })});
}

void FMasterClient::send(bool goingOn)
{
    const auto &before = stay.loaded();
    const auto &base = stay->masterBase;
    const auto leaves = before.masterBase.dep;
    // These go out without a question: new stays, house accounts, and departures no later than the
    // loaded date. With the 5th loaded, the 4th or another hour on the 5th is sent at once, and
    // the sharers' departure is adjusted too; the 7th opens StayLiveView for the added nights.
    if (stay->isNew() || base.rsvClass == StayClass::HOUSE_ACCOUNT || base.dep.date() <= leaves.date()) {
        if (!stay->isNew() && base.dep != leaves)
            StayDesk::leaveTogether(*stay, before);
        return send(goingOn, {});
    }
    (new StayLiveView(before, *stay))->open(nullptr, {whileOpen(), [this, goingOn](const StayExtension &longer) {
                                                          // The view has the last word on the departure. The
                                                          // sharers move along only if that was chosen there.
                                                          stay->masterBase.dep = longer.dep;
                                                          if (longer.sharersToo)
                                                              StayDesk::leaveTogether(*stay, stay.loaded());
                                                          send(goingOn, longer.nights);
                                                      }});
}

void FMasterClient::send(bool goingOn, const QList<RsvRate> &addedNights)
{
    const auto &before = stay.loaded();
    // What was refused or cancelled doesn't travel with the next save.
    stay->stayRsvRate = addedNights;
    if (stay->isNew()) {
        stay->masterBase.isSecret = "0";
        savesByItself = false;
        if (goingOn)
            tell(Language::text("system_auto_save"));
    }

    // Stays on until an answer comes: stays ends it after a refusal or failure, the saved handler
    // after success.
    setSaving(true);
    auto *save = new StaySave(*stay, before);
    save->goesOn = goingOn;
    save->documents = guestStep->documents();
    // The answer may come when the screen shows something else.
    const auto isShown = [this, serial = stay->serialVersionUID] {
        // The serial was copied when the stay was sent, so a record loaded since then doesn't pass
        // for it.
        return openFlag() && stay->serialVersionUID == serial;
    };
    // Ends a save that didn't succeed and leaves the typed values in place. A declined save leads
    // back to the room step; a failed one does so only for a business fault during an automatic
    // save.
    const auto stays = [this, isShown](bool needsRoom) {
        if (!isShown())
            return;
        tell({});
        setSaving(false);
        if (needsRoom)
            steps->setSelected(StaticConst::MASTER_STEP1);
    };
    connect(save, &StaySave::declined, this, [stays] { stays(true); });
    connect(save, &StaySave::failed, this,
            [stays, goingOn](const Fault &fault) { stays(goingOn && fault.kind == Fault::Business); });
    // wasNew and deposits are worked out now, since the record and its loaded state may be
    // different ones when the answer arrives.
    connect(save, &StaySave::saved, this,
            [this, isShown, goingOn, wasNew = stay->isNew(),
             deposits = !before.masterBase.extraFlag.startsWith(u'1')](const FMasterDto &answer) {
                guestStep->saved(answer);
                if (!isShown())
                    return;
                setSaving(false);
                auto record = answer;
                // The deposit step follows for a new stay, an automatic save, or when extraFlag
                // begins with 1 now and didn't before. Otherwise the step named in the answer is
                // kept, or the present one if it names none.
                if (wasNew || goingOn || (deposits && answer.masterBase.extraFlag.startsWith(u'1')))
                    record.selectedStepName = StaticConst::MASTER_STEP4;
                else if (record.selectedStepName.isEmpty())
                    record.selectedStepName = steps->selectedStepName();
                show(record);
                tell(wasNew ? LanguageUtil::getMessage(Language::text("stay_checked_in"), nameOf(answer))
                            : Language::text("comm_save_success"));
            });
    connect(save, &StaySave::learned, this,
            [this](Num guest, const std::function<void(FMasterDto &)> &change) { stay.learn(guest, change); });
    // Comes last, so the connections and the settings above are in place before the first signal.
    save->begin();
}
