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
    const auto &base = after.masterBase;
    const auto &rateKind = RateKind::forCategoryCode(base.ratecodeCategory);
    // Tells whether a night may have no price, as for groups.
    const QString rateCategoryFlag(QLatin1Char(rateKind.categoryFlag));
    const auto todo = StayDesk::findFollowUpTasks(before, after, rateCategoryFlag, DateUtils::serverTime().date());
    // While this object exists, requests are sent in the background, and the user can type on.
    const LookupScope backgroundCallScope(UserManager::sessionContext());
    // Guests are reported in two independent ways: by the hotel's server, and by the local police system.
    if (!isGuestDataFromPolice)
        for (const auto &report : todo.serverPoliceReports)
            sendReportToServerPoliceQueue(report);
    if (isOptionOn("interface", "send_to_police"))
        reportGuestsToLocalPoliceSystem(todo.guestsForLocalPoliceReport);
    saveDocumentImageOfMainGuest(after);
    if (todo.needsDeposit) {
        // The server gets such a stay once more, just as it has sent it. What it does with the "F" isn't known.
        const QString alwaysF("F");
        FMasterFacadeService::updateAbstractMasterBase.forHotel({base.hotelGroupId, base.hotelId})(base, alwaysF);
    }
    showFollowUpNotices(before, after, todo);
    UnregisteredGuests::updateNoticesAfterCheckIn(after);
    if (todo.hasCheckedIn)
        finishCheckIn(after);
}

void StaySaveFollowUp::finishCheckIn(const FMasterDto &after) const
{
    discardWalkInFormOfArrivedGuest(after);
    for (const auto &guest : QList<FMasterDto>{after} + after.masterLiveList)
        MasterIdNoLiving::removeDuplicateIdNoNotice(guest.masterGuest.idNo);
    MasterIdNoLiving::checkStaByIdNo(after.masterGuest.idNo); // warns of earlier stays that aren't paid
    if (isOptionOn("walkin", "print_master_auto")) {
        const bool isAutomatic = true;
        printRegistrationForm(after, isAutomatic);
    }
    if (!isPartOfBatch)
        offerDoorCard(after);
}

void StaySaveFollowUp::reportGuestsToLocalPoliceSystem(const QList<FMasterDto> &guests) const
{
    for (const auto &guest : guests) {
        if (idNosAlreadyReportedToPolice.contains(guest.masterGuest.idNo))
            continue;
        const auto markAsReported = [applyToForm = applyGuestChangeToForm, id = guest.masterBase.id] {
            applyToForm(id, [](FMasterDto &guestInForm) { guestInForm.masterBase.isSend = "T"; });
        };
        MasterUtil::sendDataToPolice(guest, MasterUtil::CHECK_IN, MasterUtil::ReportedFlag::SaveOnServer,
                                     {UserManager::sessionContext(), markAsReported});
    }
}

static void sendReportWithoutPhoto(const std::function<void()> &sendReport, const QString &reason)
{
    sendReport();
    NoticeBar::showNotice("photo", Language::text("photo_not_kept", reason));
}

// Assigns an uploaded photo to the guest, then sends the report.
static void linkPhotoAndSendReport(Num stayId, Num photoId, const std::function<void()> &sendReport)
{
    auto *login = UserManager::sessionContext();
    const auto handleFault = [sendReport](const Fault &fault) { sendReportWithoutPhoto(sendReport, faultText(fault)); };
    const LookupScope backgroundCallScope(login);
    MasterGuestFacadeService::updateMasterGuestPicPhoto(stayId.toString(), photoId.toString(), {login, sendReport},
                                                        {login, handleFault});
}

// The report contains the photo from the guest's scanned document, so the photo is uploaded first. If that fails, sends
// the report without the photo.
void StaySaveFollowUp::sendReportToServerPoliceQueue(const StayDesk::FollowUpTasks::GuestReport &report) const
{
    const auto id = report.guest.masterBase.id;
    // Stored before the upload, so that the report is sent even if the program ends.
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
    const auto handleUploaded = [=, applyToForm = applyGuestChangeToForm](Num photoId) {
        applyToForm(id, [photoId](FMasterDto &guestInForm) { guestInForm.masterGuest.photoPic = photoId; });
        linkPhotoAndSendReport(id, photoId, sendReport);
    };
    const auto handleFailed = [sendReport](const QString &reason) { sendReportWithoutPhoto(sendReport, reason); };
    FileUtil::saveUploadFileForSingleByteArray(photo, file,
                                               {.done = {login, handleUploaded}, .failed = {login, handleFailed}});
}

void StaySaveFollowUp::saveDocumentImageOfMainGuest(const FMasterDto &after) const
{
    const auto document = scannedGuestsByIdNo.value(after.masterGuest.idNo);
    if (document.pic.isEmpty())
        return;
    auto picture = createRecordWithHotelIds<InterfacePicture>();
    picture.picType = InterfacePictureConstant::ID;
    picture.name = document.name;
    picture.remark = 'M' + after.masterBase.id.toString(); // "M" for the guest of a stay
    picture.masterType = InterfacePictureConstant::MASTER_GUEST;
    picture.masterId = after.masterBase.id.toString();
    picture.scanText = document.scanText;
    picture.scanPic = document.pic;
    picture.stationId = UserManager::getWorkStationId().toString();
    picture.createUser = picture.linkUser = UserManager::getUserCode();
    InterfacePictureFacadeService::saveOrUpdateInterfacePicture(picture);
}

// Shows a notice instead of a dialog, because the user may already be typing the next guest's name. `kind`
// distinguishes the notices about the same guest.
static void showNoticeAboutGuest(const FMasterDto &stay, const char *kind, const QString &text)
{
    const auto guestPrefix = stay.roomAndGuestName() + ": ";
    NoticeBar::showNotice(kind + guestPrefix, guestPrefix + text);
}

static void warnAboutNightWithoutPrice(const FMasterDto &stay)
{
    const auto showNoticeIfFound = [stay](const QVariantList &nights) {
        const StayPeriod days{stay.masterBase.arr, stay.masterBase.dep};
        const auto night = firstUnpricedNight(nights, days, DateUtils::bizDate.value().date());
        if (!night.isValid())
            return;
        const auto hasNoPrice = Language::text("day_price_0"); // " has a rate of 0. Check it."
        showNoticeAboutGuest(stay, "freeNight", DateUtils::format(night, DateUtils::MM_DD) + hasNoPrice);
    };
    constexpr auto pricesOfNights = "list_rsvrate_f";
    const auto ofThisStay = bindSqlValues(u"a.rsv_src_id = ?", {stay.masterBase.rsvSrcId.toDouble()});
    FCommonFacadeService::listBySyslistMeta(pricesOfNights, ofThisStay,
                                            {UserManager::sessionContext(), showNoticeIfFound});
}

// Shows which of the guests have no messaging account that is linked with their member card.
static void checkMessagingAccounts(const FMasterDto &stay, const QList<FMasterDto> &guests)
{
    QVariantList cardNos;
    for (const auto &guest : guests) {
        const auto &cardNo = guest.masterBase.memberNo;
        cardNos << (cardNo.isEmpty() ? QVariant() : cardNo); // each guest has an entry, without a card a null one
    }
    // `areLinked` tells for each card number whether the member has a messaging account.
    const auto showUnlinkedGuests = [stay, guests](const QVariantList &areLinked) {
        QStringList names;
        for (int i = 0; i < std::min(areLinked.size(), guests.size()); ++i)
            if (!areLinked[i].toBool())
                names << guests[i].masterGuest.name;
        if (!names.isEmpty())
            showNoticeAboutGuest(stay, "messaging", Language::text("messaging_not_linked", names.join(u", ")));
    };
    constexpr auto messagingService = "WEIXIN";
    CardFacadeService::isExistMemberOpenByMemberIds(stay.masterBase.hotelGroupId, cardNos, messagingService,
                                                    {UserManager::sessionContext(), showUnlinkedGuests});
}

static void checkIfGuestHasReturned(const FMasterDto &stay)
{
    const auto showIfReturned = [stay](const QString &answer) {
        if (answer.contains("YES"))
            showNoticeAboutGuest(stay, "returned", Language::text("guest_returned"));
    };
    MasterFacadeService::findRepeatCustomersByMasterBaseId(stay.masterBase.id.toString(),
                                                           {UserManager::sessionContext(), showIfReturned});
}

void StaySaveFollowUp::showFollowUpNotices(const FMasterDto &before, const FMasterDto &after,
                                           const StayDesk::FollowUpTasks &todo) const
{
    if (todo.needsNightPriceCheck && !omitsNightPriceWarning)
        warnAboutNightWithoutPrice(after);
    if (isOptionOn("reserve", "newMasterOpenWechatLink") && !todo.guestsWithNewDocument.isEmpty())
        checkMessagingAccounts(after, todo.guestsWithNewDocument);
    OutdatedCards::updateNoticesAfterStayChange(before, after);
    const bool needsGreeting = todo.hasCheckedIn && !isPartOfBatch;
    if (!needsGreeting)
        return;
    if (isOptionOn("reserve", "master_check_in_alert_returned"))
        checkIfGuestHasReturned(after);
    if (todo.isBirthday)
        showNoticeAboutGuest(after, "birthday", Language::text("today_p_birthday"));
}

// Whether the user is entering a deposit. The next press of Enter is then meant to post the deposit, and must not
// answer a question.
static bool isEnteringDeposit()
{
    const auto *widget = QApplication::focusWidget();
    while (widget) {
        if (const auto *step = qobject_cast<const StayScreenStep *>(widget)) {
            const bool hasEnteredDeposit = !step->enteredDepositNotTakenWarning().isEmpty();
            return hasEnteredDeposit;
        }
        widget = widget->parentWidget();
    }
    return false;
}

static void askToMakeDoorCard(const FMasterDto &stay)
{
    auto *login = UserManager::sessionContext();
    const auto name = stay.roomAndGuestName();
    const auto question = name + u'\n' + Language::text("make_door_card_tip");
    const auto makeDoorCard = [stay] { DoorCardMake::openForStay(stay, DoorCardMake::MakeRoomCardAtOnce); };
    const auto askInNotice = [=] {
        NoticeBar::showNotice("doorCard" + name, question, {{"yesLabel", {login, makeDoorCard}}, {"noLabel"}});
    };
    const auto isNewRecord = [](const auto &shown) { return shown && shown->isNew(); }; // null if no form is open
    const auto &shownStay = StaticVar::masterClientData, &shownReservation = StaticVar::resrvDto;
    const bool isEnteringNextGuest = isNewRecord(shownStay) || isNewRecord(shownReservation);
    const bool wouldDialogInterruptUser = TypeAhead::queuesNewInput() || isEnteringDeposit() || isEnteringNextGuest;
    if (wouldDialogInterruptUser)
        return askInNotice();
    // The user can answer a dialog with a single key. The dialog ignores keys that were pressed before it appeared.
    const auto handleAnswer = [makeDoorCard](TheAlert::Button pressed) {
        if (pressed == TheAlert::YES)
            makeDoorCard();
    };
    const auto title = Language::text("vuz_operation_tips"); // "Notice"
    QWidget *const wholeWindow = nullptr;
    // If the user types a text instead of answering, the dialog closes, and a notice asks the question.
    TheAlert::show(question, title, TheAlert::YES | TheAlert::NO, wholeWindow, {login, handleAnswer},
                   {.defaultButtonFlag = TheAlert::YES, .onClosedByTyping = {login, askInNotice}});
}

void StaySaveFollowUp::offerDoorCard(const FMasterDto &after)
{
    if (!isOptionOn("reserve", "auto_make_doorcard"))
        return;
    // The delay lets the program process queued key presses first.
    QTimer::singleShot(500, UserManager::sessionContext(), [after] { askToMakeDoorCard(after); });
}
