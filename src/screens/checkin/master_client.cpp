#include "screens/checkin/master_client.h"

#include "app/actions.h"
#include "app/police_desk.h"
#include "app/tray.h"
#include "base/date_utils.h"
#include "device/scan.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/message/message_service.h"
#include "hotel/rate/rate_kind.h"
#include "hotel/rate/stay_rates.h"
#include "hotel/room/room_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/new_stay_defaults.h"
#include "hotel/stay/stay_query.h"
#include "hotel/stay/stay_service.h"
#include "hotel/stay/stay_time.h"
#include "hotel/system/common_service.h"
#include "hotel/system/constants.h"
#include "hotel/system/event_types.h"
#include "hotel/system/file_service.h"
#include "hotel/system/interface_service.h"
#include "hotel/system/shared_state.h"
#include "hotel/system/sql.h"
#include "local/options.h"
#include "remote/background.h"
#include "screens/checkin/guest_step.h"
#include "screens/checkin/rate_step.h"
#include "screens/checkin/room_step.h"
#include "screens/checkin/same_id_panel.h"
#include "screens/stay/deposit_step.h"
#include "screens/stay/folio_step.h"
#include "screens/stay/summaries.h"
#include "ui/codes/code_list.h"
#include "ui/forms/shortcut.h"
#include "ui/panels/fault_message.h"

#include <QLabel>
#include <QPushButton>
#include <QTimer>

namespace {

bool isOn(const char *catalog, const char *item)
{
    return LocalDBUtil::getSysOptionByCatalogItem(catalog, item) == u"T";
}

// For calls that nobody waits for: keys that are typed meanwhile count.
Background quietly()
{
    return Background({UserManager::whileLoggedIn(), [](const Fault &fault) { MivoUtil::showFaultMessage(fault); }});
}

} // namespace

FMasterClient::FMasterClient()
    : StayScreen({StaticConst::CLIENT_MASTER, false, StaticVar::masterClientData})
    , guestStep(new MasterStepContainer2(stay))
    , pricing([this]() -> FMasterDto & { return *stay; })
    , rateStep(new MasterStepContainer3(stay, pricing))
{
    // Before the steps show the record.
    connect(&stay, &ShownStay::replaced, this, [this] { pricing.load(stay.loaded()); });
    auto *folio = new CheckinInfo(stay);
    setPages(
        {{StaticConst::MASTER_STEP1, "live_info_1", '1', new MasterStepContainer1(stay, pricing), roomSummary(stay)},
         {StaticConst::MASTER_STEP2, "live_user_info_2", '2', guestStep, guestSummary(stay)},
         {StaticConst::MASTER_STEP3, "market_sale_3", '3', rateStep, rateSummary(stay)},
         {StaticConst::MASTER_STEP4, "advance_info_4", '4', new AdvanceReceipt(stay), new StepReciveMoney(stay)},
         {StaticConst::MASTER_STEP5, "other_info_5", '5', nullptr, otherSummary(stay)},
         {StaticConst::MASTER_STEP6, "account_info_6", '6', folio}},
        {closeBtn, saveBtn});
    connect(rateStep, &MasterStepContainer3::completed, this, [this] {
        if (!stay->isNew())
            return;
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
    shortcut(this, Qt::ALT | Qt::Key_E, [this, folio] {
        steps->setSelected(StaticConst::MASTER_STEP6);
        if (folio->openFlag()) // a new stay has none yet
            folio->actions->run("folio_post");
    });
}

void FMasterClient::opened()
{
    EventLocator::listen(EventTypes::MASTER_REFRESH, whileOpen(), [this](const QString &step) {
        steps->setSelected(step);
        refresh();
    });
    EventLocator::listen(EventTypes::VIP_WALKIN, whileOpen(), [this](const VipGuestInfoDto &member, bool isSelf) {
        getStepValues();
        pricing.memberCame(member, isSelf);
    });
    EventLocator::listen(EventTypes::VIP_WALKOUT, whileOpen(), [this] { pricing.memberLeft(); });
    EventLocator::listen(EventTypes::COMPANY_DELAY_CHECKOUT, whileOpen(), [this](const QString &late) {
        if (stay->isDayuse() || !stay->masterBase.dep.isValid())
            return;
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

void FMasterClient::save(bool goingOn)
{
    getStepValues();
    if (!steps->validateAll())
        return;
    if (!goingOn && !stay.isChanged() && !stay->isTray) {
        TheAlert::show(Language::text("not_find_modify"));
        return;
    }
    rateStep->confirm({whileOpen(), [this, goingOn] {
                           getStepValues();
                           MasterUtil::prepareData(*stay);
                           stay->isNew() ? askForRoom(goingOn) : send(goingOn);
                       }});
}

void FMasterClient::askForRoom(bool goingOn)
{
    stay->masterBase.isSecret = "0";
    if (goingOn)
        notice->setText(Language::text("system_auto_save"));
    const auto answered = [this, goingOn](const QString &dirty) {
        savesByItself = false;
        if (dirty.isEmpty())
            return send(goingOn);
        TheAlert::show(dirty + Language::text("dirty_room_live"), Language::infoAlert(),
                       TheAlert::YES | TheAlert::CANCEL, nullptr,
                       {whileOpen(), [this, goingOn](TheAlert::Button pressed) {
                            if (pressed == TheAlert::YES)
                                send(goingOn);
                            else
                                steps->setSelected(StaticConst::MASTER_STEP1);
                        }});
    };
    FRoomFacadeService::checkDirtyRooms({}, stay->masterBase.rmno, {whileOpen(), answered},
                                        {whileOpen(), [this](const Fault &fault) {
                                             notice->clear();
                                             MivoUtil::showFaultMessage(fault);
                                         }});
}

void FMasterClient::send(bool goingOn)
{
    const auto before = stay.loaded();
    const auto &base = stay->masterBase;
    const auto oldDeparture = before.masterBase.dep;
    const bool extended =
        !stay->isNew() && base.rsvClass != StayClass::HOUSE_ACCOUNT && base.dep.date() > oldDeparture.date();
    stay->stayRsvRate = extended ? addedNights(oldDeparture, base.dep, base.realRate) : QList<RsvRate>();

    // The answer may come when the screen shows something else: the parked copy must not be checked in again, and the
    // police wait for their report.
    auto *login = UserManager::whileLoggedIn();
    const auto serial = stay->serialVersionUID;
    const auto parked = trayId(*stay);
    const QPointer<FMasterClient> self(this);
    const auto isShown = [self, serial] { return self && self->openFlag() && self->stay->serialVersionUID == serial; };
    StayDesk::save(*stay, before,
                   {login,
                    [=](const FMasterDto &answer) {
                        TrayManager::getInstance().removeTray(parked);
                        StaticVar::updatedByMe.insert(answer.masterBase.id.toId());
                        if (self)
                            self->saved(before, answer, goingOn, isShown());
                    }},
                   {login, [=](const Fault &fault) {
                        MivoUtil::showFaultMessage(fault);
                        if (self)
                            self->notice->clear();
                        // Another room may do.
                        if (goingOn && fault.kind == Fault::Business && isShown())
                            self->steps->setSelected(StaticConst::MASTER_STEP1);
                    }});
}

void FMasterClient::saved(const FMasterDto &before, const FMasterDto &answer, bool goingOn, bool isShown)
{
    const auto flag = QString(QLatin1Char(RateKind::ofCategory(answer.masterBase.ratecodeCategory).flag));
    auto todo = StayDesk::followUps(before, answer, flag, DateUtils::serverTime().date());
    todo.freeNights &= !goingOn; // told to who pressed Save
    if (isShown) {
        auto record = answer;
        if (todo.checkedIn || todo.deposit || goingOn)
            record.selectedStepName = StaticConst::MASTER_STEP4;
        else if (record.selectedStepName.isEmpty())
            record.selectedStepName = steps->selectedStepName();
        show(record);
        notice->setText(Language::text("comm_save_success"));
    }
    followUp(todo, answer);
    guestStep->forgetDocuments(answer);
}

void FMasterClient::followUp(const StayDesk::FollowUps &todo, const FMasterDto &answer)
{
    // The deposit is being typed already.
    const auto background = quietly();
    const auto &base = answer.masterBase;
    auto *login = UserManager::whileLoggedIn();
    for (const auto &guest : todo.police)
        report(guest);
    if (isOn("interface", "send_to_police"))
        for (const auto &guest : todo.newcomers)
            MasterUtil::sendDataToPolice(guest, MasterUtil::CHECK_IN, true,
                                         {this, [this, id = guest.masterBase.id] {
                                              stay.learn(id, [](FMasterDto &guest) { guest.masterBase.isSend = "T"; });
                                          }});
    keepDocument(answer);
    if (todo.deposit)
        FMasterFacadeService::updateAbstractMasterBase({base.hotelGroupId, base.hotelId}, base, "F");
    if (todo.freeNights)
        FCommonFacadeService::listBySyslistMeta(
            {}, "list_rsvrate_f", sqlText(u"a.rsv_src_id = ?", {base.rsvSrcId.toDouble()}),
            {login, [](const QVariantList &nights) {
                 const auto night = freeNight(nights, DateUtils::bizDate);
                 if (night.isValid())
                     TheAlert::show(DateUtils::format(night, DateUtils::MM_DD) + Language::text("day_price_0"));
             }});
    if (!todo.checkedIn)
        return;
    if (todo.birthday)
        TheAlert::show(Language::text("today_p_birthday"));
    MasterIdNoLiving::checkStaByIdNo(answer.masterGuest.idNo);
    if (isOn("reserve", "master_check_in_alert_returned"))
        MasterFacadeService::findRepeatCustomersByMasterBaseId(
            base.id.toString(), {login, [](const QString &answer) {
                                     if (answer.contains("YES"))
                                         TheAlert::show(Language::text("guest_returned"));
                                 }});
}

// With the photo of the guest's document where there is one; without it the report leaves all the same.
void FMasterClient::report(const StayDesk::FollowUps::Report &report)
{
    const auto id = report.guest.masterBase.id;
    const auto send = PoliceDesk::report(report.point, id);
    const auto *document = guestStep->documentOf(report.guest.masterGuest.idNo);
    if (!document || document->pic.isEmpty())
        return send();
    UploadFile file;
    file.serviceName = "MasterGuest";
    file.serviceId = id;
    file.realName = id.toString() + "_id.png";
    file.fileType = "PHOTO";
    auto *login = UserManager::whileLoggedIn();
    FileUtil::saveUploadFileForSingleByteArray(
        document->pic, file,
        {.done = {login,
                  [=, self = QPointer(this)](Num photo) {
                      // The next save would take it away again.
                      if (self)
                          self->stay.learn(id, [photo](FMasterDto &guest) { guest.masterGuest.photoPic = photo; });
                      const auto background = quietly();
                      MasterGuestFacadeService::updateMasterGuestPicPhoto(
                          id.toString(), photo.toString(), {login, send}, {login, [send](const Fault &fault) {
                                                                               send();
                                                                               MivoUtil::showFaultMessage(fault);
                                                                           }});
                  }},
         .failed = {login, [send](const QString &why) {
                        send();
                        TheAlert::show(LanguageUtil::getMessage(Language::text("photo_not_kept"), why));
                    }}});
}

void FMasterClient::keepDocument(const FMasterDto &answer)
{
    const auto *document = guestStep->documentOf(answer.masterGuest.idNo);
    if (!document || document->pic.isEmpty())
        return;
    InterfacePicture picture;
    picture.hotelGroupId = UserManager::getHotelGroupId();
    picture.hotelId = UserManager::getHotelId();
    picture.picType = "ID";
    picture.name = document->name;
    picture.remark = 'M' + answer.masterBase.id.toString();
    picture.masterType = "MASTERGUEST";
    picture.masterId = answer.masterBase.id.toString();
    picture.scanText = document->scanText;
    picture.scanPic = document->pic;
    picture.stationId = UserManager::getWorkStationId().toString();
    picture.createUser = picture.linkUser = UserManager::getUserCode();
    InterfacePictureFacadeService::saveOrUpdateInterfacePicture({}, picture);
}
