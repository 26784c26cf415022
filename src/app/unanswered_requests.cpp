#include "app/unanswered_requests.h"

#include "app/window/notice_bar.h"
#include "app/window/tray.h"
#include "hotel/calls/pending_task.h"
#include "hotel/calls/send_once.h"
#include "hotel/cashier/card_payments.h"
#include "hotel/receivable/receivable_account.h"
#include "hotel/receivable/receivable_service.h"
#include "hotel/shared/event_types.h"
#include "hotel/stay/stay_desk.h"
#include "ui/panels/fault_message.h"

#include <QTimer>

namespace {

// Whether the part of the program that has sent the request, such as the night audit, also searches the server for its
// result.
bool isOutcomeTrackedElsewhere(const PendingRequest &lostRequest)
{
    using namespace SubjectPrefix;
    const QLatin1String tracked[] = {CheckInRequests, NewSharerRequests, NightAuditRequests, MealRequests};
    return std::ranges::any_of(tracked, [&](QLatin1String prefix) { return lostRequest.subject.startsWith(prefix); });
}

// Whether this is a card payment that the terminal has already charged. CardPayments sends it again until the server
// has it.
bool isRetriedByCardPayments(const PendingRequest &lostRequest)
{
    const auto &sentData = lostRequest.what;
    const auto payment = value(sentData, "payment");
    return payment.isValid() && CardPayments::instance()->hasPendingPayment(value(payment, "accnt").toDouble(),
                                                                            lostRequest.amount.toDouble());
}

// Fetches the name of the account that the request changes. The name is empty if the request has no account.
void fetchAccountName(const PendingRequest &lostRequest, const Callback<QString> &fetched)
{
    const auto *handler = LostRequestHandler::find(lostRequest);
    // The subject ends with the account's number. If there are several, as in "room charge 12,13", uses the first.
    const Num accountNumber = lostRequest.subject.section(u' ', -1).section(u',', 0, 0).toDouble();
    const auto useStay = [fetched](const std::optional<FMasterDto> &stay) {
        fetched(stay ? stay->roomAndGuestName() : QString());
    };
    const auto useReceivables = [fetched](const QList<ArAccountDto> &accounts) { fetched(accounts.value(0).name); };
    const Callback<Fault> failed{fetched, [fetched](const Fault &) { fetched({}); }};
    const IgnoreFailuresScope background;
    if (handler && handler->accountType == LostRequestHandler::Guest)
        StayDesk::load(accountNumber, {fetched, useStay}, failed);
    else if (handler && handler->accountType == LostRequestHandler::Receivable)
        ArAccountFacade::findArByArid(accountNumber.toString(), ArAccountFacade::noLink, {fetched, useReceivables},
                                      failed);
    else
        fetched({});
}

void checkRequestOutcomeLater(const PendingRequest &lostRequest);

void handleRequestOutcome(const PendingRequest &lostRequest, bool isKnownToBeProcessed)
{
    // Says how long the request may still arrive on the server. Loaded before the check, so that it exists after it.
    auto storedRequest = PendingRequest::find(lostRequest.subject);
    if (!lostRequest.isStillPending())
        return;
    if (isKnownToBeProcessed) {
        storedRequest->foundAt = QDateTime::currentDateTime(); // stops the search for the result
        return storedRequest->save();
    }
    if (storedRequest->mayBeInTransit())
        return checkRequestOutcomeLater(lostRequest);
    const auto showNotice = [storedRequest](const QString &accountName) {
        UnansweredRequests::showLostRequestNotice(*storedRequest, accountName);
    };
    fetchAccountName(*storedRequest, {UserManager::sessionContext(), showNotice});
}

// Searches the server for the result of the request until it is found. If the request can't arrive any more, shows a
// notice.
void checkRequestOutcome(const PendingRequest &lostRequest)
{
    if (!lostRequest.isStillPending() || isOutcomeTrackedElsewhere(lostRequest))
        return;
    const bool isBeingSentAgain = lostRequest.isClaimed() || isRetriedByCardPayments(lostRequest);
    if (isBeingSentAgain)
        return checkRequestOutcomeLater(lostRequest);
    const auto *handler = LostRequestHandler::find(lostRequest);
    if (!handler) { // there is no way to search the server for it
        constexpr bool isKnownToBeProcessed = false;
        return handleRequestOutcome(lostRequest, isKnownToBeProcessed);
    }
    auto *session = UserManager::sessionContext();
    const IgnoreFailuresScope background;
    handler->fetchIsProcessed(
        lostRequest, {session, [lostRequest](bool isProcessed) { handleRequestOutcome(lostRequest, isProcessed); }},
        {session, [lostRequest](const Fault &) { checkRequestOutcomeLater(lostRequest); }});
}

void checkRequestOutcomeLater(const PendingRequest &lostRequest)
{
    PendingTask::retryLater([lostRequest] { checkRequestOutcome(lostRequest); });
}

// After a reservation was sent again, removes its form from the tray. Keeps the form if the user has edited it since.
void removeSentStayFromTray(const PendingRequest &sentRequest)
{
    const auto sentStay = toRecord<FMasterDto>(sentRequest.what);
    auto &tray = TrayManager::getInstance();
    const auto stayInTray = tray.retrieveTray(trayItemId(sentStay));
    if (stayInTray.isValid() && !StayDesk::isStayEdited(toRecord<FMasterDto>(stayInTray), sentStay))
        tray.removeTray(trayItemId(sentStay));
}

// Reloads the lists of the open screen, because they may contain the changed records.
void refreshOpenLists()
{
    const QList<Num> noLinesToSelect;
    EventLocator::dispatchEvent(EventTypes::DATAGRID_REFRESH, noLinesToSelect);
    EventLocator::dispatchEvent(EventTypes::ARMASTERREFRESH); // the receivable account
    EventLocator::dispatchEvent(EventTypes::CARD_REFRESH);    // the account of a member card
}

void discardLostRequest(const PendingRequest &lostRequest)
{
    if (lostRequest.isStillPending())
        lostRequest.deleteFromStore();
}

void handleLostRequestResent(const PendingRequest &lostRequest)
{
    // The first reply was lost. If the user enters the same content again, it counts as a duplicate.
    lostRequest.markDoneWithoutReply();
    removeSentStayFromTray(lostRequest);
    refreshOpenLists();
    showToast(lostRequest.text + ": " + Language::text("comm_save_success"));
}

void resendLostRequest(const PendingRequest &lostRequest, const QString &accountName)
{
    const auto storedRequest = PendingRequest::find(lostRequest.subject); // before the check, so that it exists
    if (!lostRequest.isStillPending())
        return;
    const auto handleSuccess = [lostRequest] { handleLostRequestResent(lostRequest); };
    // If the server certainly hasn't processed the request, for example because it can't be reached, the request was
    // deleted from the store. It is stored again, and the notice reappears.
    const auto handleFailure = [=](const Fault &fault) {
        MivoUtil::showFaultMessage(fault);
        const bool isStored = PendingRequest::find(lostRequest.subject).has_value();
        if (!isStored) {
            storedRequest->save();
            UnansweredRequests::showLostRequestNotice(*storedRequest, accountName);
        }
    };
    auto *session = UserManager::sessionContext();
    // There is a handler. Otherwise, the notice doesn't offer to send the request again.
    LostRequestHandler::find(lostRequest)->resend(*storedRequest, {session, handleSuccess}, {session, handleFailure});
}

// The request may be sent or discarded in another window, or by another process.
void removeNoticeWhenRequestIsDone(const QString &noticeName, const PendingRequest &lostRequest)
{
    auto *statusTimer = new QTimer(UserManager::sessionContext());
    QObject::connect(statusTimer, &QTimer::timeout, statusTimer, [=] {
        if (!lostRequest.isStillPending())
            NoticeBar::removeNotice(noticeName);
        if (!NoticeBar::hasNotice(noticeName))
            statusTimer->deleteLater();
    });
    statusTimer->start(1000);
}

} // namespace

void UnansweredRequests::showLostRequestNotice(const PendingRequest &lostRequest, const QString &accountName)
{
    if (!lostRequest.isStillPending())
        return;
    auto *session = UserManager::sessionContext();
    const Callback<> discard{session, [lostRequest] { discardLostRequest(lostRequest); }};
    const Callback<> resend{session, [=] { resendLostRequest(lostRequest, accountName); }};
    const bool hasHandler = LostRequestHandler::find(lostRequest) != nullptr;
    const bool isPhonePayment = lostRequest.onPhone;
    QList<NoticeBar::Answer> answers;
    if (hasHandler && lostRequest.hasRepeatableCall()) {
        for (const auto &[label, action] : MivoUtil::recoveryActionsForLostRequest(lostRequest, resend, discard))
            answers << NoticeBar::Answer{label, action};
    } else if (isPhonePayment) {
        answers << NoticeBar::Answer{"underway_unpaid", discard}; // "Nothing was paid"
    } else {
        answers << NoticeBar::Answer{"okLabel", discard}; // the program can't send it again
    }

    // The check-in searches for the result of its own requests, and also shows this notice for them.
    const bool canProgramFindOutcome = hasHandler || isOutcomeTrackedElsewhere(lostRequest);
    const auto text = canProgramFindOutcome ? lostRequest.createPendingFault().faultString
                                            : lostRequest.text + ": " + Language::text("action_in_doubt");
    const auto accountPrefix = accountName.isEmpty() ? QString() : accountName + ": ";
    const auto noticeName = "lost " + lostRequest.subject;
    NoticeBar::showNotice(noticeName, accountPrefix + text, answers, NoticeBar::MoneyOrBusinessDay);
    removeNoticeWhenRequestIsDone(noticeName, lostRequest);
}

void UnansweredRequests::start()
{
    PendingRequest::onUnanswered = checkRequestOutcomeLater;
    // The server has a record that fits the lost request, but doesn't say who has created it. The user has to check.
    PendingRequest::onFoundRowWithoutCreator = [](const PendingRequest &request) {
        NoticeBar::showNotice("unnamed " + request.subject, request.warningAboutFoundRowWithoutCreator(), {},
                              NoticeBar::MoneyOrBusinessDay);
    };
    EventLocator::listen(EventTypes::SYNC_SUCCESS /* after each login */, qApp, [] {
        for (const auto &request : PendingRequest::all()) {
            // The other requests are checked as soon as their reply is lost.
            const bool wasSentBeforeLogin = request.sentAt < UserManager::getLoginTimeClient();
            if (wasSentBeforeLogin)
                checkRequestOutcome(request);
        }
    });
}
