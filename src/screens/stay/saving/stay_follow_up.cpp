#include "screens/stay/saving/stay_follow_up.h"

#include "app/police_reporting.h"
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
#include "remote/call_context.h"
#include "screens/cashier/bills/stay_bills.h"
#include "screens/rooms/doorcard/door_card_make.h"
#include "screens/rooms/doorcard/outdated_cards.h"
#include "screens/stay/record/stay_step.h"
#include "screens/stay/saving/check_in_questions.h"
#include "screens/stay/saving/same_id_panel.h"
#include "screens/stay/saving/unregistered_guests.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/fault_message.h"

#include <QApplication>
#include <QTimer>

void StayFollowUp::run(const FMasterDto &before, const FMasterDto &now) const
{
    const auto flag = QString(QLatin1Char(RateKind::ofCategory(now.masterBase.ratecodeCategory).flag));
    const auto todo = StayDesk::followUps(before, now, flag, DateUtils::serverTime().date());
    const LookupScope background(UserManager::sessionContext());
    const auto &base = now.masterBase;
    if (!isKnownToPolice)
        for (const auto &guest : todo.policeReports)
            reportToPolice(guest);
    if (isOptionOn("interface", "send_to_police"))
        for (const auto &guest : todo.unreportedGuests)
            if (!idNosInOtherRooms.contains(guest.masterGuest.idNo))
                MasterUtil::sendDataToPolice(
                    guest, MasterUtil::CHECK_IN, true,
                    {UserManager::sessionContext(), [learned = onServerChange, id = guest.masterBase.id] {
                         learned(id, [](FMasterDto &guest) { guest.masterBase.isSend = "T"; });
                     }});
    saveDocumentImage(now);
    if (todo.needsDeposit)
        FMasterFacadeService::updateAbstractMasterBase({base.hotelGroupId, base.hotelId}, base, "F");
    notifyReception(before, now, todo);
    UnregisteredGuests::handleCheckIn(now);
    if (todo.checkedIn) {
        discardWalkInForm(now);
        for (const auto &guest : QList<FMasterDto>{now} + now.masterLiveList)
            MasterIdNoLiving::removeNotice(guest.masterGuest.idNo);
        MasterIdNoLiving::checkStaByIdNo(now.masterGuest.idNo);
        if (isOptionOn("walkin", "print_master_auto"))
            printRegistrationForm(now, true);
        if (!isBatch)
            offerDoorCard(now);
    }
}

// With the photo of the guest's document where there is one; without it the report leaves all the same.
void StayFollowUp::reportToPolice(const StayDesk::FollowUps::Report &report) const
{
    const auto id = report.guest.masterBase.id;
    const auto send = PoliceReporting::queueReport(report.point, id);
    const auto photo = documents.value(report.guest.masterGuest.idNo).pic;
    if (photo.isEmpty())
        return send();
    UploadFile file;
    file.serviceName = "MasterGuest";
    file.serviceId = id;
    file.realName = id.toString() + "_id.png";
    file.fileType = FileConstant::FILE_TYPE_PHOTO;
    auto *login = UserManager::sessionContext();
    const auto failed = [send](const QString &why) { // the next guest is being typed
        send();
        NoticeBar::showNotice("photo", LanguageUtil::getMessage(Language::text("photo_not_kept"), why));
    };
    FileUtil::saveUploadFileForSingleByteArray(
        photo, file,
        {.done = {login,
                  [=, learned = onServerChange](Num photo) {
                      learned(id, [photo](FMasterDto &guest) { guest.masterGuest.photoPic = photo; });
                      const LookupScope background(UserManager::sessionContext());
                      MasterGuestFacadeService::updateMasterGuestPicPhoto(
                          id.toString(), photo.toString(), {login, send},
                          {login, [failed](const Fault &fault) { failed(faultText(fault)); }});
                  }},
         .failed = {login, failed}});
}

void StayFollowUp::saveDocumentImage(const FMasterDto &now) const
{
    const auto document = documents.value(now.masterGuest.idNo);
    if (document.pic.isEmpty())
        return;
    auto picture = newHotelRecord<InterfacePicture>();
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
void StayFollowUp::notifyReception(const FMasterDto &before, const FMasterDto &now,
                                   const StayDesk::FollowUps &todo) const
{
    const auto &base = now.masterBase;
    auto *login = UserManager::sessionContext();
    const auto say = [who = now.displayName() + ": "](const char *name, const QString &text) {
        NoticeBar::showNotice(name + who, who + text);
    };
    if (todo.hasFreeNights && !isUserBusy)
        FCommonFacadeService::listBySyslistMeta(
            {}, "list_rsvrate_f", bindSqlValues(u"a.rsv_src_id = ?", {base.rsvSrcId.toDouble()}),
            {login, [say, days = StayTime{base.arr, base.dep}](const QVariantList &nights) {
                 const auto night = firstUnpricedNight(nights, days, DateUtils::bizDate.value().date());
                 if (night.isValid())
                     say("freeNight", DateUtils::format(night, DateUtils::MM_DD) + Language::text("day_price_0"));
             }});
    if (isOptionOn("reserve", "newMasterOpenWechatLink") && !todo.guestsWithNewDocument.isEmpty()) {
        QVariantList cardNos;
        for (const auto &guest : todo.guestsWithNewDocument)
            cardNos << (guest.masterBase.memberNo.isEmpty() ? QVariant() : guest.masterBase.memberNo);
        CardFacadeService::isExistMemberOpenByMemberIds(
            base.hotelGroupId, cardNos, "WEIXIN",
            {login, [say, guests = todo.guestsWithNewDocument](const QVariantList &linked) {
                 QStringList names;
                 for (int i = 0; i < std::min(linked.size(), guests.size()); ++i)
                     if (!linked[i].toBool())
                         names << guests[i].masterGuest.name;
                 if (!names.isEmpty())
                     say("messaging",
                         LanguageUtil::getMessage(Language::text("messaging_not_linked"), names.join(u", ")));
             }});
    }
    OutdatedCards::checkAfterChange(before, now);
    if (!todo.checkedIn || isBatch)
        return;
    if (isOptionOn("reserve", "master_check_in_alert_returned"))
        MasterFacadeService::findRepeatCustomersByMasterBaseId(
            base.id.toString(), {login, [say](const QString &answer) {
                                     if (answer.contains("YES"))
                                         say("returned", Language::text("guest_returned"));
                                 }});
    if (todo.isBirthday)
        say("birthday", Language::text("today_p_birthday"));
}

// An Enter that is meant for a deposit answers no question.
static bool isTakingDeposit()
{
    const auto *at = QApplication::focusWidget();
    while (at && !qobject_cast<const StayStep *>(at))
        at = at->parentWidget();
    return at && !static_cast<const StayStep *>(at)->unfinishedInputText().isEmpty();
}

// Not before the keys that were pressed meanwhile have gone on.
void StayFollowUp::offerDoorCard(const FMasterDto &now)
{
    if (!isOptionOn("reserve", "auto_make_doorcard"))
        return;
    auto *login = UserManager::sessionContext();
    QTimer::singleShot(500, login, [now, login] {
        const auto who = now.displayName();
        const auto question = who + u'\n' + Language::text("make_door_card_tip");
        const auto make = [now] { DoorCardMake::openForStay(now, true); };
        const auto wait = [=] {
            NoticeBar::showNotice("doorCard" + who, question, {{"yesLabel", {login, make}}, {"noLabel"}});
        };
        // Whoever types the next guest by now isn't stopped.
        const auto isBegun = [](const auto &shown) { return shown && shown->isNew(); };
        if (TypeAhead::isQueueing() || isTakingDeposit() || isBegun(StaticVar::masterClientData) ||
            isBegun(StaticVar::resrvDto))
            return wait();
        // With one key to the card. What was typed before the question showed answers nothing.
        TheAlert::show(question, Language::text("vuz_operation_tips"), TheAlert::YES | TheAlert::NO, nullptr,
                       {login,
                        [make](TheAlert::Button pressed) {
                            if (pressed == TheAlert::YES)
                                make();
                        }},
                       {.defaultButtonFlag = TheAlert::YES, .onDeferred = {login, wait}});
    });
}
