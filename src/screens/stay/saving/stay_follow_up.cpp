#include "screens/stay/saving/stay_follow_up.h"

#include "app/police_desk.h"
#include "app/window/notice_bar.h"
#include "base/date_utils.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "hotel/file/file_service.h"
#include "hotel/file/interface_service.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/member/member_service.h"
#include "hotel/rate/rate_kind.h"
#include "hotel/rate/stay_rates.h"
#include "hotel/shared/constants.h"
#include "hotel/shared/shared_state.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_service.h"
#include "local/options.h"
#include "remote/background.h"
#include "screens/cashier/bills/stay_bills.h"
#include "screens/rooms/doorcard/door_card_make.h"
#include "screens/rooms/doorcard/outdated_cards.h"
#include "screens/stay/record/stay_step.h"
#include "screens/stay/saving/check_in_questions.h"
#include "screens/stay/saving/same_id_panel.h"
#include "screens/stay/saving/unread_guests.h"
#include "ui/hands/typed_ahead.h"
#include "ui/panels/fault_message.h"

#include <QApplication>
#include <QTimer>

void StayFollowUp::begin(const FMasterDto &before, const FMasterDto &now) const
{
    const auto flag = QString(QLatin1Char(RateKind::ofCategory(now.masterBase.ratecodeCategory).flag));
    const auto todo = StayDesk::followUps(before, now, flag, DateUtils::serverTime().date());
    const LookUp background(UserManager::whileLoggedIn());
    const auto &base = now.masterBase;
    if (!isRegistered)
        for (const auto &guest : todo.police)
            report(guest);
    if (isOn("interface", "send_to_police"))
        for (const auto &guest : todo.newcomers)
            if (!elsewhere.contains(guest.masterGuest.idNo))
                MasterUtil::sendDataToPolice(
                    guest, MasterUtil::CHECK_IN, true,
                    {UserManager::whileLoggedIn(), [learned = learned, id = guest.masterBase.id] {
                         learned(id, [](FMasterDto &guest) { guest.masterBase.isSend = "T"; });
                     }});
    keepDocument(now);
    if (todo.deposit)
        FMasterFacadeService::updateAbstractMasterBase({base.hotelGroupId, base.hotelId}, base, "F");
    tellDesk(before, now, todo);
    UnreadGuests::areIn(now);
    if (todo.checkedIn) {
        giveUpWalkIn(now);
        for (const auto &guest : QList<FMasterDto>{now} + now.masterLiveList)
            MasterIdNoLiving::takeBack(guest.masterGuest.idNo);
        MasterIdNoLiving::checkStaByIdNo(now.masterGuest.idNo);
        if (isOn("walkin", "print_master_auto"))
            printRegistration(now, true);
        if (!isOneOfMany)
            offerDoorCard(now);
    }
}

// With the photo of the guest's document where there is one; without it the report leaves all the same.
void StayFollowUp::report(const StayDesk::FollowUps::Report &report) const
{
    const auto id = report.guest.masterBase.id;
    const auto send = PoliceDesk::report(report.point, id);
    const auto photo = documents.value(report.guest.masterGuest.idNo).pic;
    if (photo.isEmpty())
        return send();
    UploadFile file;
    file.serviceName = "MasterGuest";
    file.serviceId = id;
    file.realName = id.toString() + "_id.png";
    file.fileType = FileConstant::FILE_TYPE_PHOTO;
    auto *login = UserManager::whileLoggedIn();
    const auto failed = [send](const QString &why) { // the next guest is being typed
        send();
        NoticeBar::say("photo", LanguageUtil::getMessage(Language::text("photo_not_kept"), why));
    };
    FileUtil::saveUploadFileForSingleByteArray(
        photo, file,
        {.done = {login,
                  [=, learned = learned](Num photo) {
                      learned(id, [photo](FMasterDto &guest) { guest.masterGuest.photoPic = photo; });
                      const LookUp background(UserManager::whileLoggedIn());
                      MasterGuestFacadeService::updateMasterGuestPicPhoto(
                          id.toString(), photo.toString(), {login, send},
                          {login, [failed](const Fault &fault) { failed(faultText(fault)); }});
                  }},
         .failed = {login, failed}});
}

void StayFollowUp::keepDocument(const FMasterDto &now) const
{
    const auto document = documents.value(now.masterGuest.idNo);
    if (document.pic.isEmpty())
        return;
    auto picture = ofThisHotel<InterfacePicture>();
    picture.picType = InterfacePictureConstant::ID;
    picture.name = document.name;
    picture.remark = 'M' + now.masterBase.id.toString();
    picture.masterType = InterfacePictureConstant::MASTER_GUEST;
    picture.masterId = now.masterBase.id.toString();
    picture.scanText = document.scanText;
    picture.scanPic = document.pic;
    picture.stationId = UserManager::getWorkStationId().toString();
    picture.createUser = picture.linkUser = UserManager::getUserCode();
    InterfacePictureFacadeService::saveOrUpdateInterfacePicture({}, picture);
}

// What the desk should know of the guest, in passing: by then the next one's name is typed.
void StayFollowUp::tellDesk(const FMasterDto &before, const FMasterDto &now, const StayDesk::FollowUps &todo) const
{
    const auto &base = now.masterBase;
    auto *login = UserManager::whileLoggedIn();
    const auto say = [who = now.called() + ": "](const char *name, const QString &text) {
        NoticeBar::say(name + who, who + text);
    };
    if (todo.freeNights && !goesOn)
        FCommonFacadeService::listBySyslistMeta(
            {}, "list_rsvrate_f", sqlText(u"a.rsv_src_id = ?", {base.rsvSrcId.toDouble()}),
            {login, [say, days = StayTime{base.arr, base.dep}](const QVariantList &nights) {
                 const auto night = freeNight(nights, days, DateUtils::bizDate.value().date());
                 if (night.isValid())
                     say("freeNight", DateUtils::format(night, DateUtils::MM_DD) + Language::text("day_price_0"));
             }});
    if (isOn("reserve", "newMasterOpenWechatLink") && !todo.cards.isEmpty()) {
        QVariantList cardNos;
        for (const auto &guest : todo.cards)
            cardNos << (guest.masterBase.memberNo.isEmpty() ? QVariant() : guest.masterBase.memberNo);
        CardFacadeService::isExistMemberOpenByMemberIds(
            base.hotelGroupId, cardNos, "WEIXIN",
            {login, [say, guests = todo.cards](const QVariantList &linked) {
                 QStringList names;
                 for (int i = 0; i < std::min(linked.size(), guests.size()); ++i)
                     if (!linked[i].toBool())
                         names << guests[i].masterGuest.name;
                 if (!names.isEmpty())
                     say("messaging",
                         LanguageUtil::getMessage(Language::text("messaging_not_linked"), names.join(u", ")));
             }});
    }
    OutdatedCards::look(before, now);
    if (!todo.checkedIn || isOneOfMany)
        return;
    if (isOn("reserve", "master_check_in_alert_returned"))
        MasterFacadeService::findRepeatCustomersByMasterBaseId(
            base.id.toString(), {login, [say](const QString &answer) {
                                     if (answer.contains("YES"))
                                         say("returned", Language::text("guest_returned"));
                                 }});
    if (todo.birthday)
        say("birthday", Language::text("today_p_birthday"));
}

// An Enter that is meant for a deposit answers no question.
static bool isTakingDeposit()
{
    const auto *at = QApplication::focusWidget();
    while (at && !qobject_cast<const StayStep *>(at))
        at = at->parentWidget();
    return at && !static_cast<const StayStep *>(at)->unfinished().isEmpty();
}

// Not before the keys that were pressed meanwhile have gone on.
void StayFollowUp::offerDoorCard(const FMasterDto &now)
{
    if (!isOn("reserve", "auto_make_doorcard"))
        return;
    auto *login = UserManager::whileLoggedIn();
    QTimer::singleShot(500, login, [now, login] {
        const auto who = now.called();
        const auto question = who + u'\n' + Language::text("make_door_card_tip");
        const auto make = [now] { DoorCardMake::make(now, true); };
        const auto wait = [=] {
            NoticeBar::say("doorCard" + who, question, {{"yesLabel", {login, make}}, {"noLabel"}});
        };
        // Whoever types the next guest by now isn't stopped.
        const auto isBegun = [](const auto &shown) { return shown && shown->isNew(); };
        if (TypedAhead::waits() || isTakingDeposit() || isBegun(StaticVar::masterClientData) ||
            isBegun(StaticVar::resrvDto))
            return wait();
        // With one key to the card. What was typed before the question showed answers nothing.
        TheAlert::show(question, Language::text("vuz_operation_tips"), TheAlert::YES | TheAlert::NO, nullptr,
                       {login,
                        [make](TheAlert::Button pressed) {
                            if (pressed == TheAlert::YES)
                                make();
                        }},
                       {.defaultButtonFlag = TheAlert::YES, .waits = {login, wait}});
    });
}
