#include "screens/stay/saving/stay_save_follow_up.h"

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
#include "screens/cashier/bills/stay_bills.h"
#include "screens/rooms/doorcard/door_card_make.h"
#include "screens/rooms/doorcard/outdated_cards.h"
#include "screens/stay/record/stay_screen_step.h"
#include "screens/stay/saving/check_in_questions.h"
#include "screens/stay/saving/duplicate_id_no_panel.h"
#include "screens/stay/saving/unregistered_guests.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/fault_message.h"

#include <QApplication>
#include <QTimer>

void StaySaveFollowUp::run(const FMasterDto &before, const FMasterDto &after) const
{
    const auto flag = QString(QLatin1Char(RateKind::forCategoryCode(after.masterBase.ratecodeCategory).categoryFlag));
    const auto todo = StayDesk::findFollowUpTasks(before, after, flag, DateUtils::serverTime().date());
    const LookupScope background(UserManager::sessionContext());
    const auto &base = after.masterBase;
    if (!isGuestDataFromPolice)
        for (const auto &guest : todo.serverPoliceReports)
            reportGuestToPolice(guest);
    if (isOptionOn("interface", "send_to_police"))
        for (const auto &guest : todo.guestsForLocalPoliceReport)
            if (!idNosAlreadyReportedToPolice.contains(guest.masterGuest.idNo))
                MasterUtil::sendDataToPolice(
                    guest, MasterUtil::CHECK_IN, true,
                    {UserManager::sessionContext(), [applyToForm = applyGuestChangeToForm, id = guest.masterBase.id] {
                         applyToForm(id, [](FMasterDto &guest) { guest.masterBase.isSend = "T"; });
                     }});
    saveDocumentImage(after);
    if (todo.needsDeposit)
        FMasterFacadeService::updateAbstractMasterBase.forHotel({base.hotelGroupId, base.hotelId})(base, "F");
    showFollowUpNotices(before, after, todo);
    UnregisteredGuests::removeNoticesOfCheckedInGuests(after);
    if (todo.hasCheckedIn) {
        discardWalkInFormOfArrivedGuest(after);
        for (const auto &guest : QList<FMasterDto>{after} + after.masterLiveList)
            MasterIdNoLiving::removeDuplicateIdNoNotice(guest.masterGuest.idNo);
        MasterIdNoLiving::checkStaByIdNo(after.masterGuest.idNo);
        if (isOptionOn("walkin", "print_master_auto"))
            printRegistrationForm(after, true);
        if (!isPartOfBatch)
            offerDoorCard(after);
    }
}

// Reports the guest to the police. First uploads the photo from the scanned document, which is part of the report. If
// the upload fails, sends the report without the photo.
void StaySaveFollowUp::reportGuestToPolice(const StayDesk::FollowUpTasks::GuestReport &report) const
{
    const auto id = report.guest.masterBase.id;
    const auto sendReport = PoliceReporting::storeReportAndReturnSender(report.eventCode, id);
    const auto photo = scannedGuestsByIdNo.value(report.guest.masterGuest.idNo).pic;
    if (photo.isEmpty())
        return sendReport();
    UploadFile file;
    file.serviceName = "MasterGuest";
    file.serviceId = id;
    file.realName = id.toString() + "_id.png";
    file.fileType = FileConstant::FILE_TYPE_PHOTO;
    auto *login = UserManager::sessionContext();
    const auto sendWithoutPhoto = [sendReport](const QString &reason) {
        sendReport();
        NoticeBar::showNotice("photo", Language::text("photo_not_kept", reason));
    };
    FileUtil::saveUploadFileForSingleByteArray(
        photo, file,
        {.done = {login,
                  [=, applyToForm = applyGuestChangeToForm](Num photo) {
                      applyToForm(id, [photo](FMasterDto &guest) { guest.masterGuest.photoPic = photo; });
                      const LookupScope background(UserManager::sessionContext());
                      MasterGuestFacadeService::updateMasterGuestPicPhoto(
                          id.toString(), photo.toString(), {login, sendReport},
                          {login, [sendWithoutPhoto](const Fault &fault) { sendWithoutPhoto(faultText(fault)); }});
                  }},
         .failed = {login, sendWithoutPhoto}});
}

void StaySaveFollowUp::saveDocumentImage(const FMasterDto &after) const
{
    const auto document = scannedGuestsByIdNo.value(after.masterGuest.idNo);
    if (document.pic.isEmpty())
        return;
    auto picture = createRecordWithHotelIds<InterfacePicture>();
    picture.picType = InterfacePictureConstant::ID;
    picture.name = document.name;
    picture.remark = 'M' + after.masterBase.id.toString();
    picture.masterType = InterfacePictureConstant::MASTER_GUEST;
    picture.masterId = after.masterBase.id.toString();
    picture.scanText = document.scanText;
    picture.scanPic = document.pic;
    picture.stationId = UserManager::getWorkStationId().toString();
    picture.createUser = picture.linkUser = UserManager::getUserCode();
    InterfacePictureFacadeService::saveOrUpdateInterfacePicture(picture);
}

// Shows notices instead of dialogs, because the user may already be typing the next guest's name.
void StaySaveFollowUp::showFollowUpNotices(const FMasterDto &before, const FMasterDto &after,
                                           const StayDesk::FollowUpTasks &todo) const
{
    const auto &base = after.masterBase;
    auto *login = UserManager::sessionContext();
    const auto notify = [guestNamePrefix = after.roomAndGuestName() + ": "](const char *name, const QString &text) {
        NoticeBar::showNotice(name + guestNamePrefix, guestNamePrefix + text);
    };
    if (todo.needsNightPriceCheck && !omitsMinorNotices)
        FCommonFacadeService::listBySyslistMeta(
            "list_rsvrate_f", bindSqlValues(u"a.rsv_src_id = ?", {base.rsvSrcId.toDouble()}),
            {login, [notify, days = StayPeriod{base.arr, base.dep}](const QVariantList &nights) {
                 const auto night = firstUnpricedNight(nights, days, DateUtils::bizDate.value().date());
                 if (night.isValid())
                     notify("freeNight", DateUtils::format(night, DateUtils::MM_DD) + Language::text("day_price_0"));
             }});
    if (isOptionOn("reserve", "newMasterOpenWechatLink") && !todo.guestsWithNewDocument.isEmpty()) {
        QVariantList cardNos;
        for (const auto &guest : todo.guestsWithNewDocument)
            cardNos << (guest.masterBase.memberNo.isEmpty() ? QVariant() : guest.masterBase.memberNo);
        CardFacadeService::isExistMemberOpenByMemberIds(
            base.hotelGroupId, cardNos, "WEIXIN",
            {login, [notify, guests = todo.guestsWithNewDocument](const QVariantList &linked) {
                 QStringList names;
                 for (int i = 0; i < std::min(linked.size(), guests.size()); ++i)
                     if (!linked[i].toBool())
                         names << guests[i].masterGuest.name;
                 if (!names.isEmpty())
                     notify("messaging", Language::text("messaging_not_linked", names.join(u", ")));
             }});
    }
    OutdatedCards::updateNoticesAfterStayChange(before, after);
    if (!todo.hasCheckedIn || isPartOfBatch)
        return;
    if (isOptionOn("reserve", "master_check_in_alert_returned"))
        MasterFacadeService::findRepeatCustomersByMasterBaseId(
            base.id.toString(), {login, [notify](const QString &answer) {
                                     if (answer.contains("YES"))
                                         notify("returned", Language::text("guest_returned"));
                                 }});
    if (todo.isBirthday)
        notify("birthday", Language::text("today_p_birthday"));
}

// Whether the user is entering a deposit. The next press of Enter is then meant to post the deposit, and must not
// answer a question.
static bool isEnteringDeposit()
{
    const auto *widget = QApplication::focusWidget();
    while (widget && !qobject_cast<const StayScreenStep *>(widget))
        widget = widget->parentWidget();
    return widget && !static_cast<const StayScreenStep *>(widget)->enteredDepositNotTakenWarning().isEmpty();
}

// Asks whether to make a door card. The question is delayed, so that queued key presses are processed first.
void StaySaveFollowUp::offerDoorCard(const FMasterDto &after)
{
    if (!isOptionOn("reserve", "auto_make_doorcard"))
        return;
    auto *login = UserManager::sessionContext();
    QTimer::singleShot(500, login, [after, login] {
        const auto name = after.roomAndGuestName();
        const auto question = name + u'\n' + Language::text("make_door_card_tip");
        const auto openDoorCardWindow = [after] { DoorCardMake::openForStay(after, true); };
        const auto askInNotice = [=] {
            NoticeBar::showNotice("doorCard" + name, question,
                                  {{"yesLabel", {login, openDoorCardWindow}}, {"noLabel"}});
        };
        // If the user is already typing the next guest, a dialog would interrupt that.
        const auto isNewRecord = [](const auto &shown) { return shown && shown->isNew(); };
        if (TypeAhead::queuesNewInput() || isEnteringDeposit() || isNewRecord(StaticVar::masterClientData) ||
            isNewRecord(StaticVar::resrvDto))
            return askInNotice();
        // Otherwise asks in a dialog, which the user can answer with a single key. The dialog ignores keys that were
        // pressed before it appeared.
        TheAlert::show(question, Language::text("vuz_operation_tips"), TheAlert::YES | TheAlert::NO, nullptr,
                       {login,
                        [openDoorCardWindow](TheAlert::Button pressed) {
                            if (pressed == TheAlert::YES)
                                openDoorCardWindow();
                        }},
                       {.defaultButtonFlag = TheAlert::YES, .onClosedByTyping = {login, askInNotice}});
    });
}
