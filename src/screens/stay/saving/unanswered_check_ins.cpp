#include "screens/stay/saving/unanswered_check_ins.h"

#include "app/unanswered_requests.h"
#include "app/window/notice_bar.h"
#include "app/window/tray.h"
#include "base/text/language.h"
#include "hotel/calls/pending_task.h"
#include "hotel/guest/face_match.h"
#include "hotel/staff/session.h"
#include "hotel/stay/registered_guests.h"
#include "hotel/stay/stay_desk.h"
#include "remote/call_context.h"
#include "screens/cashier/payments/card_entry.h"
#include "screens/stay/saving/nameless_rooms.h"
#include "screens/stay/saving/stay_save_follow_up.h"
#include "ui/panels/fault_message.h"

#include <QCoreApplication>
#include <QTimer>

// Whether the request checks in all guests of a room, and not only new co-guests.
static bool isWholeRoomCheckIn(const PendingRequest &sent)
{
    return sent.subject.startsWith(SubjectPrefix::CheckInRequests);
}
static bool isCheckInRequest(const PendingRequest &sent)
{
    return isWholeRoomCheckIn(sent) || sent.subject.startsWith(SubjectPrefix::NewSharerRequests);
}
static bool isCheckedIn(const std::optional<FMasterDto> &serverStay)
{
    // Other statuses count, too, because the guest may already have left again.
    return serverStay && serverStay->masterBase.sta != StaySta::RESERVED;
}
static bool wasProgramRestartedSince(const PendingRequest &sent)
{
    return sent.program != QCoreApplication::applicationPid();
}
static bool isOlderThanYesterday(const PendingRequest &sent)
{
    return sent.sentAt.daysTo(QDateTime::currentDateTime()) > 1;
}

// Whether the outcome of the request is still unknown. False if it was sent again after `sent` was loaded.
static bool isAwaitingOutcome(const PendingRequest &sent)
{
    const auto request = PendingRequest::find(sent.subject);
    return request && !request->isDone && request->sentAt == sent.sentAt;
}

// Asks the server whether the check-in has succeeded. If so, runs the tasks that follow. If not, asks again as long as
// the request may still arrive at the server, and then shows a notice.
static void checkCheckInOutcome(const PendingRequest &sent);

namespace {

// A scheduled check. While this object exists, `latestAttempts` has an entry for the request, and no second check is
// scheduled.
struct ScheduledOutcomeCheck
{
    explicit ScheduledOutcomeCheck(const QString &subject)
        : subject(subject)
    {}
    ~ScheduledOutcomeCheck() { latestAttempts.remove(subject); }
    Q_DISABLE_COPY(ScheduledOutcomeCheck)

    // By subject. The user may send a request again before the check, which then applies to the latest attempt.
    static inline QHash<QString, PendingRequest> latestAttempts;
    const QString subject;
};

} // namespace

static void scheduleOutcomeCheck(const Fault &fault)
{
    for (const auto &sent : PendingRequest::find(fault)) {
        const bool isCheckScheduled = ScheduledOutcomeCheck::latestAttempts.contains(sent.subject);
        ScheduledOutcomeCheck::latestAttempts[sent.subject] = sent;
        if (isCheckScheduled)
            continue;
        // Only the function below keeps this object. On logout, both are deleted, and the entry in `latestAttempts` is
        // removed.
        auto scheduledCheck = std::make_shared<ScheduledOutcomeCheck>(sent.subject);
        PendingTask::retryLater([scheduledCheck]() mutable {
            const auto latestAttempt = ScheduledOutcomeCheck::latestAttempts.value(scheduledCheck->subject);
            scheduledCheck.reset(); // removes the entry, so that the next check can be scheduled
            checkCheckInOutcome(latestAttempt);
        });
    }
}

static void scheduleNextOutcomeCheck(const PendingRequest &sent)
{
    // The user may have sent the request again since. With a fault, scheduleOutcomeCheck() finds the latest attempt.
    scheduleOutcomeCheck(sent.createPendingFault());
}

// Puts the form of the check-in back into the tray if the program was closed after it was sent, so that the user can
// try again.
static void restoreUnsavedStayToTray(const PendingRequest &sent)
{
    auto stay = toRecord<FMasterDto>(sent.what);
    // Only check-ins from the list of guests who are registered with the police contain the name of a booker. They have
    // no form that could be restored.
    const bool wasStartedInPoliceList = StayDesk::readStoredBookerName(stay).has_value();
    if (wasStartedInPoliceList)
        return;
    if (!isWholeRoomCheckIn(sent) || !wasProgramRestartedSince(sent))
        return;
    auto &tray = TrayManager::getInstance();
    const bool isAlreadyInTray = tray.retrieveTray(stay.localId()).isValid();
    if (isAlreadyInTray)
        return;
    stay.isTray = true;
    tray.addTray({.id = stay.localId(),
                  .data = QVariant::fromValue(stay),
                  .currentStep = stay.selectedStepName,
                  .label = stay.masterBase.rmno,
                  .isSaved = false});
}

// If another person has booked the room, the server's stay still has the data of this booker. Replaces it by the
// guest's data. Then calls `proceed`.
static void replaceBookerDataInBackground(const FMasterDto &guest, const FMasterDto &serverStay,
                                          const Callback<FMasterDto> &proceed, const Callback<> &retryLater)
{
    const auto booker = StayDesk::readStoredBookerName(guest);
    if (!booker)
        return proceed(serverStay);
    const auto handleFault = [=](const Fault &fault) {
        const bool hasServerReplied = fault.kind == Fault::Business || fault.kind == Fault::UnexpectedServerError;
        if (!hasServerReplied)
            return retryLater();
        // The notice tells the user to check the stay. A later attempt could overwrite their corrections.
        const auto text = Language::text("police_guest_not_saved", serverStay.masterBase.rmno, guest.masterGuest.name);
        NoticeBar::showNotice("guest not saved " + serverStay.masterBase.rmno, text + u'\n' + faultText(fault));
        proceed(RegisteredGuests::markReportedToPolice(serverStay)); // so that the booker isn't reported
    };
    const IgnoreFailuresScope backgroundCallScope; // handleFault is called nevertheless
    RegisteredGuests::saveGuestData(serverStay, guest, *booker, proceed, {UserManager::sessionContext(), handleFault});
}

// If the program was closed after it had sent the check-in, the form is gone that would have posted the deposit. Tells
// the user that the deposit wasn't taken.
static void showLostDepositNotice(const PendingRequest &sent, const FMasterDto &serverStay)
{
    const auto stay = toRecord<FMasterDto>(sent.what);
    const Money deposit = stay.valueMap.value(UnansweredCheckIns::enteredDepositKey).toDouble();
    if (!wasProgramRestartedSince(sent) || deposit <= Money(0))
        return;
    const auto text = serverStay.roomAndGuestName() + u'\n' + Language::text("deposit_not_taken", deposit);
    const QList<NoticeBar::Answer> noAnswers;
    NoticeBar::showNotice(CardEntry::failedDepositNoticeId(serverStay.masterBase.id), text, noAnswers,
                          NoticeBar::MoneyOrBusinessDay);
}

// Runs the tasks that follow a check-in without a reply that was found on the server.
static void finishFoundCheckIn(const PendingRequest &sent, const FMasterDto &serverStay)
{
    NamelessRooms::showMissingGuestNameNotice(serverStay);
    const auto stay = toRecord<FMasterDto>(sent.what);
    const bool isWholeRoom = isWholeRoomCheckIn(sent);
    if (isWholeRoom) {
        TrayManager::getInstance().removeTray(stay.localId());
        showLostDepositNotice(sent, serverStay);
    }
    // The follow-up reports new guests to the police. If co-guests were added to a stay in house, only these are new.
    const bool areAllGuestsNew = isWholeRoom || stay.masterBase.sta == StaySta::RESERVED;
    FMasterDto stayBeforeCheckIn; // an empty record if all guests are new
    if (!areAllGuestsNew) {
        stayBeforeCheckIn = stay;
        stayBeforeCheckIn.masterLiveList.removeIf([](const FMasterDto &sharer) { return sharer.isNew(); });
    }
    FaceMatch::linkFaceScanToStay(stay, serverStay.masterBase.id);
    constexpr auto policeListIdsKey = "pglIdStr"; // only set if the guests were selected in the police's list
    const bool isGuestDataFromPolice = stay.valueMap.contains(policeListIdsKey);
    const StaySaveFollowUp followUp{.omitsNightPriceWarning = true, .isGuestDataFromPolice = isGuestDataFromPolice};
    followUp.run(stayBeforeCheckIn, serverStay);
    sent.markDoneWithoutReply();
}

static void handleCheckInOutcome(const PendingRequest &sent, const std::optional<FMasterDto> &serverStay)
{
    if (!isAwaitingOutcome(sent))
        return;
    const auto checkAgain = [sent] { scheduleNextOutcomeCheck(sent); };
    const bool isBeingSentAgain = sent.isClaimed();
    const bool mayStillArrive = !isCheckedIn(serverStay) && sent.mayBeInTransit();
    if (isBeingSentAgain || mayStillArrive)
        return checkAgain();
    if (!isCheckedIn(serverStay)) {
        restoreUnsavedStayToTray(sent);
        return UnansweredRequests::showLostRequestNotice(sent);
    }
    auto *login = UserManager::sessionContext();
    const auto finish = [sent](const FMasterDto &stayWithGuestData) { finishFoundCheckIn(sent, stayWithGuestData); };
    replaceBookerDataInBackground(toRecord<FMasterDto>(sent.what), *serverStay, {login, finish}, {login, checkAgain});
}

static void checkCheckInOutcome(const PendingRequest &sent)
{
    if (!isAwaitingOutcome(sent) || !isCheckInRequest(sent))
        return;
    auto *login = UserManager::sessionContext();
    const IgnoreFailuresScope backgroundCallScope;
    StayDesk::fetchStayAfterLostReply(sent, {login, std::bind_front(handleCheckInOutcome, sent)},
                                      {login, [sent](const Fault &) { scheduleNextOutcomeCheck(sent); }});
}

void UnansweredCheckIns::showFaultAndCheckOutcome(const Fault &fault)
{
    const auto checkAfterMessage = [fault](TheAlert::Button) { scheduleOutcomeCheck(fault); };
    QWidget *const wholeWindow = nullptr;
    auto *message = MivoUtil::showFaultMessage(fault, wholeWindow, {UserManager::sessionContext(), checkAfterMessage});
    if (!fault.retry) // the message doesn't offer to try again
        return;
    const auto continueIfCheckedIn = [=](const std::optional<FMasterDto> &serverStay) {
        if (!isCheckedIn(serverStay) || !message->isOpen())
            return;
        message->closeWithoutAnswer();
        fault.retry(); // sends nothing, but finds the check-in on the server and continues as after a reply
    };
    const auto waitForNextCheck = [](const Fault &) {};
    const auto checkServer = [=] {
        const IgnoreFailuresScope backgroundCallScope;
        for (const auto &sent : PendingRequest::find(fault))
            if (isCheckInRequest(sent))
                StayDesk::fetchStayAfterLostReply(sent, {message, continueIfCheckedIn}, {message, waitForNextCheck});
    };
    auto *checkTimer = new QTimer(message);
    QObject::connect(checkTimer, &QTimer::timeout, message, checkServer);
    checkTimer->start(PendingTask::retryDelay);
}

// Removes the tray items of check-ins that another user has completed meanwhile.
static void removeCompletedCheckInsFromTray()
{
    auto &tray = TrayManager::getInstance();
    const auto trayItems = tray.trayStack();
    for (const auto &item : trayItems) {
        // If the request was sent again from another form, it contains the stay of that form.
        const auto sent = PendingRequest::find(SubjectPrefix::CheckInRequests + item.id.toString());
        const bool isCheckInDone = sent && sent->isDone && toRecord<FMasterDto>(sent->what).localId() == item.id;
        if (isCheckInDone)
            tray.removeTray(item.id);
    }
}

void UnansweredCheckIns::resumeCheckInQueries()
{
    removeCompletedCheckInsFromTray();
    for (const auto &sent : PendingRequest::all()) {
        // Check-ins that were sent since this login are already being checked.
        const bool wasSentBeforeLogin = sent.sentAt < UserManager::getLoginTimeClient();
        const bool isUnansweredCheckIn = isCheckInRequest(sent) && !sent.isDone;
        // isProcessed() is also true for requests without a reply that were found on the server.
        const bool isObsolete = isOlderThanYesterday(sent) && sent.isProcessed();
        if (isUnansweredCheckIn && wasSentBeforeLogin)
            checkCheckInOutcome(sent);
        else if (isObsolete)
            sent.deleteFromStore();
    }
}
