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

// Whether another part of the program searches the server for the result of the request.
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
    const auto payment = value(lostRequest.what, "payment");
    return payment.isValid() && CardPayments::instance()->hasPendingPayment(value(payment, "accnt").toDouble(),
                                                                            lostRequest.amount.toDouble());
}

// Fetches the name of the account that the request changes. The name is empty if the request has no account.
void fetchAccountName(const PendingRequest &lostRequest, const Callback<QString> &answer)
{
    const auto *kind = LostRequestHandler::find(lostRequest);
    // The subject ends with the account's number. If there are several, as in "room charge 12,13", uses the first.
    const Num number = lostRequest.subject.section(u' ', -1).section(u',', 0, 0).toDouble();
    const Callback<Fault> failed{answer, [answer](const Fault &) { answer({}); }};
    const IgnoreFailuresScope background;
    if (kind && kind->accountType == LostRequestHandler::Guest)
        StayDesk::load(
            number,
            {answer,
             [answer](const std::optional<FMasterDto> &stay) { answer(stay ? stay->roomAndGuestName() : QString()); }},
            failed);
    else if (kind && kind->accountType == LostRequestHandler::Receivable)
        ArAccountFacade::findArByArid(
            number.toString(), "0",
            {answer, [answer](const QList<ArAccountDto> &accounts) { answer(accounts.value(0).name); }}, failed);
    else
        answer({});
}

// Searches the server for the result of the request until it is found. If the request can't arrive any more, shows a
// notice.
void checkRequestOutcome(const PendingRequest &lostRequest);

void checkRequestOutcomeLater(const PendingRequest &lostRequest)
{
    PendingTask::retryLater([lostRequest] { checkRequestOutcome(lostRequest); });
}

void checkRequestOutcome(const PendingRequest &lostRequest)
{
    if (!lostRequest.isStillPending() || isOutcomeTrackedElsewhere(lostRequest))
        return;
    if (lostRequest.isClaimed() ||
        isRetriedByCardPayments(lostRequest)) // the request is being sent again at this moment
        return checkRequestOutcomeLater(lostRequest);
    auto *session = UserManager::sessionContext();
    const auto handleResult = [lostRequest, session](bool isProcessed) {
        auto current = PendingRequest::find(lostRequest.subject);
        if (!lostRequest.isStillPending())
            return;
        if (isProcessed) {
            current->foundAt = QDateTime::currentDateTime();
            return current->save();
        }
        if (current->mayBeInTransit())
            return checkRequestOutcomeLater(lostRequest);
        fetchAccountName(*current, {session, [current](const QString &accountName) {
                                        UnansweredRequests::showLostRequestNotice(*current, accountName);
                                    }});
    };
    const auto *kind = LostRequestHandler::find(lostRequest);
    if (!kind)
        return handleResult(false);
    const IgnoreFailuresScope background;
    kind->fetchIsProcessed(lostRequest, {session, handleResult},
                           {session, [lostRequest](const Fault &) { checkRequestOutcomeLater(lostRequest); }});
}

// After a reservation was sent again, removes its form from the tray. Keeps the form if the user has edited it since.
void removeSentStayFromTray(const PendingRequest &sentRequest)
{
    const auto stay = toRecord<FMasterDto>(sentRequest.what);
    auto &tray = TrayManager::getInstance();
    if (const auto form = tray.retrieveTray(trayItemId(stay));
        form.isValid() && !StayDesk::isStayEdited(toRecord<FMasterDto>(form), stay))
        tray.removeTray(trayItemId(stay));
}

// Reloads the lists of the open screen, because they may contain the changed records.
void refreshOpenLists()
{
    EventLocator::dispatchEvent(EventTypes::DATAGRID_REFRESH, QList<Num>());
    EventLocator::dispatchEvent(EventTypes::ARMASTERREFRESH);
    EventLocator::dispatchEvent(EventTypes::CARD_REFRESH);
}

} // namespace

void UnansweredRequests::showLostRequestNotice(const PendingRequest &lostRequest, const QString &accountName)
{
    if (!lostRequest.isStillPending())
        return;
    const auto name = "lost " + lostRequest.subject;
    const auto prefix = accountName.isEmpty() ? QString() : accountName + ": ";
    auto *session = UserManager::sessionContext();
    const auto *kind = LostRequestHandler::find(lostRequest);
    const Callback<> discard{session, [lostRequest] {
                                 if (lostRequest.isStillPending())
                                     lostRequest.deleteFromStore();
                             }};
    const Callback<> sendAgain{session, [=] {
                                   const auto current = PendingRequest::find(lostRequest.subject);
                                   if (!lostRequest.isStillPending())
                                       return;
                                   const auto sent = [lostRequest] {
                                       // After this call, the same content still counts as a duplicate if the user
                                       // enters it again.
                                       lostRequest.markDoneWithoutReply();
                                       removeSentStayFromTray(lostRequest);
                                       refreshOpenLists();
                                       showToast(lostRequest.text + ": " + Language::text("comm_save_success"));
                                   };
                                   // If the server can't be reached or can't accept postings at the moment, the request
                                   // is stored again and the notice reappears.
                                   const auto failed = [=](const Fault &fault) {
                                       MivoUtil::showFaultMessage(fault);
                                       if (!PendingRequest::find(lostRequest.subject)) {
                                           current->save();
                                           showLostRequestNotice(*current, accountName);
                                       }
                                   };
                                   kind->resend(*current, {session, sent}, {session, failed});
                               }};
    QList<NoticeBar::Answer> answers;
    if (kind && lostRequest.hasRepeatableCall())
        for (const auto &[label, action] : MivoUtil::recoveryActionsForLostRequest(lostRequest, sendAgain, discard))
            answers << NoticeBar::Answer{label, action};
    else
        answers << NoticeBar::Answer{lostRequest.onPhone ? "underway_unpaid" : "okLabel", discard};
    const bool isOutcomeKnown = kind || isOutcomeTrackedElsewhere(lostRequest);
    NoticeBar::showNotice(name,
                          prefix + (isOutcomeKnown ? lostRequest.createPendingFault().faultString
                                                   : lostRequest.text + ": " + Language::text("action_in_doubt")),
                          answers, NoticeBar::MoneyOrBusinessDay);
    // Removes the notice when the request was sent or discarded in another window, or by another process.
    auto *statusTimer = new QTimer(session);
    QObject::connect(statusTimer, &QTimer::timeout, statusTimer, [=] {
        if (lostRequest.isStillPending() && NoticeBar::hasNotice(name))
            return;
        if (!lostRequest.isStillPending())
            NoticeBar::removeNotice(name);
        statusTimer->deleteLater();
    });
    statusTimer->start(1000);
}

void UnansweredRequests::start()
{
    PendingRequest::onUnanswered = checkRequestOutcomeLater;
    PendingRequest::onFoundRowWithoutCreator = [](const PendingRequest &request) {
        NoticeBar::showNotice("unnamed " + request.subject, request.warningAboutFoundRowWithoutCreator(), {},
                              NoticeBar::MoneyOrBusinessDay);
    };
    EventLocator::listen(EventTypes::SYNC_SUCCESS, qApp, [] {
        for (const auto &request : PendingRequest::all())
            if (request.sentAt < UserManager::getLoginTimeClient())
                checkRequestOutcome(request);
    });
}
