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

// Whether another part of the program checks the result of the request.
bool isTrackedElsewhere(const PendingRequest &lost)
{
    using namespace SubjectPrefix;
    const QLatin1String tracked[] = {CheckIn, NewSharers, NightAudit, Meal};
    return std::ranges::any_of(tracked, [&](QLatin1String prefix) { return lost.subject.startsWith(prefix); });
}

// Whether this is a payment for which a card was already charged. CardPayments sends it again until the server has it.
bool isCardPayment(const PendingRequest &lost)
{
    const auto payment = value(lost.what, "payment");
    return payment.isValid() &&
           CardPayments::instance()->hasPendingPayment(value(payment, "accnt").toDouble(), lost.amount.toDouble());
}

void fetchAccountName(const PendingRequest &lost, const Callback<QString> &named)
{
    const auto *kind = RequestKind::find(lost);
    const Num number = lost.subject.section(u' ', -1).section(u',', 0, 0).toDouble();
    const Callback<Fault> unknown{named, [named](const Fault &) { named({}); }};
    const IgnoreFailures quiet;
    if (kind && kind->accountType == RequestKind::Guest)
        StayDesk::load(
            number, false,
            {named, [named](const std::optional<FMasterDto> &stay) { named(stay ? stay->displayName() : QString()); }},
            unknown);
    else if (kind && kind->accountType == RequestKind::Receivable)
        ArAccountFacade::findArByArid(
            number.toString(), "0",
            {named, [named](const QList<ArAccountDto> &accounts) { named(accounts.value(0).name); }}, unknown);
    else
        named({});
}

void checkOutcome(const PendingRequest &lost);

void checkOutcomeLater(const PendingRequest &lost)
{
    PendingTask::retryLater([lost] { checkOutcome(lost); });
}

void checkOutcome(const PendingRequest &lost)
{
    if (!lost.isStillPending() || isTrackedElsewhere(lost))
        return;
    if (lost.isClaimed() || isCardPayment(lost)) // the request is being sent again at this moment
        return checkOutcomeLater(lost);
    auto *login = UserManager::sessionContext();
    const auto handleResult = [lost, login](bool isProcessed) {
        auto current = PendingRequest::find(lost.subject);
        if (!lost.isStillPending())
            return;
        if (isProcessed) {
            current->foundAt = QDateTime::currentDateTime();
            return current->save();
        }
        if (current->mayBeInTransit())
            return checkOutcomeLater(lost);
        fetchAccountName(*current, {login, [current](const QString &accountName) {
                                        UnansweredRequests::showNotice(*current, accountName);
                                    }});
    };
    const auto *kind = RequestKind::find(lost);
    if (!kind)
        return handleResult(false);
    const IgnoreFailures quiet;
    kind->fetchIsProcessed(lost, {login, handleResult}, {login, [lost](const Fault &) { checkOutcomeLater(lost); }});
}

// Removes the form of a reservation that was sent again from the tray, unless the user has edited the form since.
void removeSentForm(const PendingRequest &sent)
{
    const auto stay = toRecord<FMasterDto>(sent.what);
    auto &tray = TrayManager::getInstance();
    if (const auto form = tray.retrieveTray(stay.serialVersionUID);
        form.isValid() && !StayDesk::isChanged(toRecord<FMasterDto>(form), stay))
        tray.removeTray(stay.serialVersionUID);
}

// Reloads the lists of the open screen, because they may contain the changed records.
void refreshOpenLists()
{
    EventLocator::dispatchEvent(EventTypes::DATAGRID_REFRESH, QList<Num>());
    EventLocator::dispatchEvent(EventTypes::ARMASTERREFRESH);
    EventLocator::dispatchEvent(EventTypes::CARD_REFRESH);
}

} // namespace

void UnansweredRequests::showNotice(const PendingRequest &lost, const QString &accountName)
{
    if (!lost.isStillPending())
        return;
    const auto name = "lost " + lost.subject;
    const auto prefix = accountName.isEmpty() ? QString() : accountName + ": ";
    auto *login = UserManager::sessionContext();
    const auto *kind = RequestKind::find(lost);
    const Callback<> drop{login, [lost] {
                              if (lost.isStillPending())
                                  lost.discard();
                          }};
    const Callback<> send{login, [=] {
                              const auto current = PendingRequest::find(lost.subject);
                              if (!lost.isStillPending())
                                  return;
                              const auto sent = [lost] {
                                  lost.markDoneUnreported(); // the program still detects if the user enters it again
                                  removeSentForm(lost);
                                  refreshOpenLists();
                                  showToast(lost.text + ": " + Language::text("comm_save_success"));
                              };
                              // If the server can't be reached or can't accept postings at the moment, the request is
                              // stored again and the notice reappears.
                              const auto failed = [=](const Fault &fault) {
                                  MivoUtil::showFaultMessage(fault);
                                  if (!PendingRequest::find(lost.subject)) {
                                      current->save();
                                      showNotice(*current, accountName);
                                  }
                              };
                              kind->resend(*current, {login, sent}, {login, failed});
                          }};
    QList<NoticeBar::Answer> answers;
    if (kind && lost.canResend())
        for (const auto &[label, way] : MivoUtil::lostRequestActions(lost, send, drop))
            answers << NoticeBar::Answer{label, way};
    else
        answers << NoticeBar::Answer{lost.onPhone ? "underway_unpaid" : "okLabel", drop};
    const bool isTracked = kind || isTrackedElsewhere(lost);
    NoticeBar::showNotice(
        name, prefix + (isTracked ? lost.fault().faultString : lost.text + ": " + Language::text("action_in_doubt")),
        answers, NoticeBar::MoneyOrBusinessDay);
    // Removes the notice when the request was handled elsewhere, for example by another user.
    auto *watch = new QTimer(login);
    QObject::connect(watch, &QTimer::timeout, watch, [=] {
        if (lost.isStillPending() && NoticeBar::hasNotice(name))
            return;
        if (!lost.isStillPending())
            NoticeBar::removeNotice(name);
        watch->deleteLater();
    });
    watch->start(1000);
}

void UnansweredRequests::start()
{
    PendingRequest::onUnanswered = checkOutcomeLater;
    PendingRequest::onUnknownCreator = [](const PendingRequest &sent) {
        NoticeBar::showNotice("unnamed " + sent.subject, sent.unknownCreatorText(), {}, NoticeBar::MoneyOrBusinessDay);
    };
    EventLocator::listen(EventTypes::SYNC_SUCCESS, qApp, [] {
        for (const auto &sent : PendingRequest::all())
            if (sent.sentAt < UserManager::getLoginTimeClient())
                checkOutcome(sent);
    });
}
