#include "hotel/cashier/card_payments.h"

#include "base/date_utils.h"
#include "base/rows.h"
#include "base/text/language.h"
#include "hotel/calls/pending_request.h"
#include "hotel/cashier/article_sale.h"
#include "hotel/cashier/card_slips_service.h"
#include "hotel/cashier/deposits.h"
#include "hotel/folio/folio_service.h"
#include "hotel/receivable/receivable_changes.h"
#include "hotel/staff/session.h"
#include "local/store/sealed_store.h"
#include "remote/call_context.h"
#include "remote/with_timeout.h"

#include <QCoreApplication>

#include "moc_card_payments.cpp"

namespace {

// Paths in the local store. They must not change, because data is stored there.
QString pendingPaymentStorePath() { return hotelStorePath("card payments"); }
QString slipWithoutSettlementStorePath() { return hotelStorePath("card slips"); }
QString slipAccountsStorePath() { return hotelStorePath("paid by card"); }
// Payments that have succeeded after their form had shown an error or was closed, so that the user may not know them.
QString unseenPaymentStorePath() { return hotelStorePath("unheard by card"); }

QStringList storedKeys(const QString &storePath) { return SealedStore::versionNumbersByKey(storePath).keys(); }

QList<CardPayment> pendingPayments()
{
    return toRecords<CardPayment>(SealedStore::loadValuesOfOwner(pendingPaymentStorePath()));
}

bool isPaymentBeingProcessed(const CardPayment &payment)
{
    return SealedStore::isValueLockedByAnyInstance(pendingPaymentStorePath(), payment.number());
}
std::shared_ptr<SealedStore::ValueLock> tryLockPayment(const CardPayment &payment)
{
    return SealedStore::tryAcquireValueLock(pendingPaymentStorePath(), payment.number());
}

void storePendingPayment(const CardPayment &payment)
{
    SealedStore::save(pendingPaymentStorePath(), payment.number(), QVariant::fromValue(payment));
}

QString createPaymentNumber()
{
    return QDateTime::currentDateTime().toString("yyyyMMddHHmmsszzz") + UserManager::getWorkStationId().toString();
}

// Stores the account that was paid with a card transaction. This prevents users from entering the same slip as a
// payment for another account.
void saveSlipAccountLocally(const CardPayment &payment)
{
    if (payment.st->referNo.isEmpty())
        return;
    SealedStore::save(slipAccountsStorePath(), payment.st->referNo, payment.accnt().toDouble());
    const auto slipsFromLatest = SealedStore::keys(slipAccountsStorePath());
    if (slipsFromLatest.size() > 500) // users no longer have such old slips, so the oldest one can be removed
        SealedStore::remove(slipAccountsStorePath(), slipsFromLatest.last());
}

bool isSlipOfOtherAccount(const CardPayment &payment)
{
    const auto account = SealedStore::load(slipAccountsStorePath(), payment.st->referNo);
    return account.isValid() && Num(account.toDouble()) != payment.accnt();
}

// Returns the amount that the user might charge a second time by mistake. Returns 0 if that can't happen, because a
// reserved amount was released, or because the payment was posted together with its sale.
Money amountUserMightChargeAgain(const CardPayment &payment)
{
    if (!payment.line)
        return payment.isNewHold() ? payment.hold->amount : Money(0);
    const bool isPostedWithSale = payment.isSale && payment.line->closeId.orZero() > 0;
    return isPostedWithSale ? Money(0) : payment.line->pay;
}

// Stores the ids of the payment's signed slip and pre-authorisation. As soon as the payment belongs to a settlement,
// sendSlipSettlementLinks() sends the ids to the server together with the settlement's number.
void storeSlipAndHoldIds(const CardPayment &payment, Num closeId = {})
{
    if (payment.line)
        saveSlipAccountLocally(payment);
    const bool wasHeld = payment.hold.has_value();
    if (wasHeld || !payment.st->signId.isEmpty())
        SealedStore::save(slipWithoutSettlementStorePath(), payment.number(),
                          QVariantMap{{"accnt", payment.accnt().toDouble()},
                                      {"line", payment.line ? payment.line->id.orZero() : 0},
                                      {"accredit", wasHeld ? payment.hold->id.toString() : QString()},
                                      {"sign", payment.st->signId},
                                      {"closeId", closeId.orZero()}});
}

// Returns the number of the settlement that the payment belongs to, if any. In a receivable account, the payment itself
// is the settlement.
Num settlementOfPayment(const CardPayment &payment)
{
    if (!payment.line) // it reverses a transaction of an earlier settlement
        return payment.undoneFrom;
    return payment.line->isReceivableLine() ? payment.line->id : payment.line->closeId;
}

CardPaymentError slipAlreadyUsedError() { return {Language::text("card_known"), CardPaymentError::ProgramError}; }

// Whether two account lines are the same payment. `genDate` is the time at which the user started it, so it is unique.
bool isSamePayment(const Account &a, const Account &b)
{
    return a.taCode == b.taCode && a.pay == b.pay && DateUtils::datetimeCompare(a.genDate, b.genDate) == 0;
}

// Adds a timeout to a request that posts a card payment. Otherwise, a lost reply would block the next payments until
// the connection is closed. Sending the request again after the timeout does no harm, even if the server has already
// processed it.
template <class... Answer>
std::pair<Callback<Answer...>, Callback<Fault>> wrapCallbacksWithTimeout(const Callback<Answer...> &done,
                                                                         const Callback<Fault> &failed)
{
    struct ReplyCallbacks
    {
        Callback<Answer...> done;
        Callback<Fault> failed;
        // Either the reply or the timeout comes first. It takes both callbacks, so that the other one has no effect.
        ReplyCallbacks take() { return std::exchange(*this, {}); }
    };
    auto *login = UserManager::sessionContext();
    const auto callbacks = std::make_shared<ReplyCallbacks>(ReplyCallbacks{done, failed});
    const auto timeout = 8 * connectionCheckDelay; // about a minute
    QTimer::singleShot(timeout, login, [waiting = std::weak_ptr(callbacks)] {
        Fault timeoutFault;
        timeoutFault.kind = Fault::TimedOut;
        timeoutFault.faultString = connectionFaultText("Client.Error.RequestTimeout");
        if (const auto unanswered = waiting.lock()) // they may already be deleted, because the reply has arrived
            unanswered->take().failed(timeoutFault);
    });
    return {{login, [callbacks](const Answer &...answer) { callbacks->take().done(answer...); }},
            {login, [callbacks](const Fault &fault) { callbacks->take().failed(fault); }}};
}

} // namespace

CardPayments *CardPayments::instance()
{
    static QPointer<CardPayments> payments;
    if (!payments)
        payments = new CardPayments;
    return payments;
}

CardPayments::CardPayments()
    : QObject(QCoreApplication::instance())
{
    retryTimer.setSingleShot(true);
    connect(&retryTimer, &QTimer::timeout, this, &CardPayments::retryNextPendingPayment);
}

int CardPayments::pendingCount() const { return int(pendingPayments().size()); }

bool CardPayments::hasPendingPayment(Num account, Money amount) const
{
    return std::ranges::any_of(pendingPayments(), [&](const CardPayment &open) {
        return open.accnt() == account && amount == Money(open.st->amount.toDouble());
    });
}

QString CardPayments::takeDuplicatePaymentWarning(Num account, Money amount)
{
    QString question; // one is enough, even if there are several such payments
    for (const auto &number : storedKeys(unseenPaymentStorePath())) {
        const auto earlierPayment = toRecord<CardPayment>(SealedStore::load(unseenPaymentStorePath(), number));
        const auto paidAmount = amountUserMightChargeAgain(earlierPayment);
        if (earlierPayment.accnt() != account)
            continue;
        const bool isSameAmount = paidAmount == amount, isRefund = paidAmount == -amount;
        if (isSameAmount || isRefund)
            markPaymentAsSeen(earlierPayment);
        if (!isSameAmount) // a user who refunds the payment knows it, so there is no question
            continue;
        // Only a new pre-authorisation has no line.
        const auto paidAt = earlierPayment.line ? earlierPayment.line->genDate : earlierPayment.hold->createDatetime;
        // "… has been posted. Is this another one?" For a sale, the text also says that the sale itself wasn't posted.
        question = Language::text(earlierPayment.isSale ? "card_unsold_alike" : "card_paid_alike",
                                  earlierPayment.description(), paidAt.toString(QStringLiteral("HH:mm")));
    }
    return question;
}

void CardPayments::markPaymentAsSeen(const CardPayment &payment)
{
    SealedStore::remove(unseenPaymentStorePath(), payment.number());
}

void CardPayments::executeAndPostPayment(const CardPayment &payment, const Callback<CardPayment> &done,
                                         const Callback<CardPaymentError> &failed, const CardPaymentEntryMethod &entry)
{
    if (activeTerminal)
        return failed({Language::text("card_terminal_busy"), CardPaymentError::ProgramError});
    // First checks earlier card payments for the account, then its other payments, and then starts this one.
    const Callback<> startPayment{this, [=, this] { beginPayment(payment, entry, {done, failed}); }};
    const auto checkOtherPayments = [=, this] { ensureNoPendingNonCardPayment(payment, startPayment, failed); };
    ensureNoPendingPayments({payment.accnt()}, {this, checkOtherPayments}, failed);
}

// Checks for other payments to the account of the `next` card payment, such as a cash deposit whose reply got lost.
void CardPayments::ensureNoPendingNonCardPayment(const CardPayment &next, const Callback<> &proceed,
                                                 const Callback<CardPaymentError> &failed)
{
    const auto reportPending = [failed](const Fault &why) {
        failed({.text = faultText(why), .mayHaveChangedAmountDue = true, .pendingNonCardPaymentFault = why});
    };
    const bool isForReceivableAccount = next.line && next.line->isReceivableLine();
    if (isForReceivableAccount)
        ReceivableChanges::ensureNoPendingEntry(next.accnt(), proceed, {this, reportPending});
    else
        Deposits::ensureNoPendingPayment({next.accnt()}, proceed, {this, reportPending});
}

// Whether the payment will be posted together with its sale, by this process or by another one.
bool CardPayments::isPostedWithItsSale(const CardPayment &pending) const
{
    const bool isInShownSale = interprocessLocksOfSalePayments.contains(pending.number());
    if (isInShownSale)
        return true;
    // If a terminal is active, this process itself may have locked the payment. Then the lock proves nothing,
    // and the caller reports that the terminal is busy.
    if (activeTerminal || !pending.isSale)
        return false;
    return isPaymentBeingProcessed(pending) || ArticleSale::hasSaleAwaitingReply();
}

void CardPayments::ensureNoPendingPayments(const QList<Num> &accounts, const Callback<> &proceed,
                                           const Callback<CardPaymentError> &failed)
{
    // Completes the first of these payments. checkRemainingPayments() then continues with the others.
    for (const auto &pending : pendingPayments()) {
        if (!accounts.contains(pending.accnt()) || isPostedWithItsSale(pending))
            continue;
        if (activeTerminal)
            return failed({Language::text("card_terminal_busy"), CardPaymentError::ProgramError});
        const auto lock = tryLockPayment(pending);
        if (!lock) { // another process is handling the payment; try again later, because that process may exit
            retryTimer.start(retryInterval);
            const auto stillBeingProcessed = Language::text("taking_open", pending.description());
            return failed({stillBeingProcessed, CardPaymentError::ProgramError});
        }
        const auto reportPosted = [=, this](const CardPayment &earlier) { reportEarlierPayment(earlier, failed); };
        const auto checkRemainingPayments = [=, this](const CardPaymentError &why) {
            if (why.mayHaveChangedAmountDue) // the earlier payment is still pending
                failed(why);
            else // it wasn't posted, so the amount due is the same
                ensureNoPendingPayments(accounts, proceed, failed);
        };
        return resumePayment(
            pending,
            {.done = {this, reportPosted}, .failed = {this, checkRemainingPayments}, .interprocessPaymentLock = lock});
    }
    proceed();
}

// Called if an earlier payment has succeeded, so that the amount due has changed.
void CardPayments::reportEarlierPayment(const CardPayment &earlier, const Callback<CardPaymentError> &failed)
{
    // The terminal has already processed the payment, even if it is only posted below.
    failed({.text = Language::text("earlier_arrived", earlier.description()), .mayHaveChangedAmountDue = true});
    // A payment of a sale isn't posted yet, because its caller usually posts it with the sale. This caller has no sale,
    // so the payment is posted on its own.
    const bool isUnpostedSalePayment = interprocessLocksOfSalePayments.contains(earlier.number());
    if (isUnpostedSalePayment) {
        interprocessLocksOfSalePayments.remove(earlier.number());
        const PaymentCallbacks noCaller;
        // The account was just searched for this payment, so it doesn't have to be searched again.
        postPaymentLine(earlier, FirstAttempt, noCaller);
    } else {
        constexpr bool isPosted = true;
        notifyResolved(earlier, isPosted);
    }
}

bool CardPayments::setOutcomeReportedByUser(const QString &paymentNumber, bool wasCharged)
{
    auto openPayments = pendingPayments();
    const auto found = std::find_if(openPayments.begin(), openPayments.end(), [&](const CardPayment &payment) {
        return payment.number() == paymentNumber && !payment.charged;
    });
    if (found == openPayments.end())
        return false;
    auto payment = *found;
    if (wasCharged) {
        const PosSt request = *payment.st;
        payment.applyTerminalResult(request); // the terminal hasn't replied, so the data of the request are used
        storePendingPayment(payment);
        if (const auto lock = tryLockPayment(payment)) // a locked payment is posted when the terminal replies
            sendTerminalResultToServer(payment, MayAlreadyBeProcessed, {.interprocessPaymentLock = lock});
    } else {
        const PaymentCallbacks noCaller;
        const CardPaymentError cardNotCharged; // needs no text, because nobody waits for it
        finishPayment(payment, noCaller, cardNotCharged);
    }
    return true;
}

void CardPayments::prepareForNewArticleSale(const Callback<CardPayment> &onLatePayment)
{
    onLateSalePayment = onLatePayment;
    currentSalePaymentNumbers.clear();
}

void CardPayments::beginPayment(CardPayment payment, const CardPaymentEntryMethod &entry, PaymentCallbacks caller)
{
    if (activeTerminal) // another payment has started while the server was checked for earlier ones
        return caller.failed({Language::text("card_terminal_busy"), CardPaymentError::ProgramError});
    const bool isStatusQuery = entry.mode == CardPaymentEntryMethod::QueryStatus;
    const auto number = isStatusQuery ? entry.terminalDataTypedByUser.creditNo : createPaymentNumber();
    payment.st->creditNo = number;
    // The number may already belong to another payment that isn't posted yet.
    if (SealedStore::load(pendingPaymentStorePath(), number).isValid())
        return caller.failed(slipAlreadyUsedError());
    // A query without a terminal would store this as a payment whose outcome is unknown.
    if (isStatusQuery && !IPosMisService::createCardTerminalForPaymentCode(payment.taCode))
        return caller.failed({Language::text("card_no_terminal"), CardPaymentError::ProgramError});
    caller.interprocessPaymentLock = tryLockPayment(payment);
    payment.user = UserManager::getUserCode();
    if (payment.isSale)
        currentSalePaymentNumbers.insert(number);
    if (entry.mode == CardPaymentEntryMethod::EnterAlreadyChargedPayment)
        recordAlreadyChargedPayment(payment, entry, caller);
    else
        runTerminalOperation(payment, isStatusQuery ? MayAlreadyBeProcessed : FirstAttempt, caller);
}

void CardPayments::recordAlreadyChargedPayment(CardPayment payment, const CardPaymentEntryMethod &entry,
                                               const PaymentCallbacks &caller)
{
    auto enteredResult = entry.terminalDataTypedByUser;
    enteredResult.creditNo = payment.number();
    enteredResult.amount = payment.st->amount;
    payment.applyTerminalResult(enteredResult);
    storePendingPayment(payment);
    const auto sendWithSlip = [=, this](const QString &signId) {
        auto signedPayment = payment;
        signedPayment.st->signId = signId;
        sendTerminalResultToServer(signedPayment, MayAlreadyBeProcessed, caller);
    };
    const QString noSlip;
    const bool isSlipSigned = !entry.slipNumber.isEmpty();
    if (!isSlipSigned)
        return sendWithSlip(noSlip);
    PosSt slipRequest;
    slipRequest.creditNo = payment.number();
    slipRequest.referNo = entry.slipNumber;
    const auto sendWithStoredSlip = [=](IPosMisService::CardTerminalOutcome, const PosSt &result, const QString &) {
        sendWithSlip(result.signId); // the id is empty if the slip couldn't be stored
    };
    const bool hasTerminal =
        sendToTerminal(payment.taCode, CardTerminalOperation::StoreSignedSlip, slipRequest, sendWithStoredSlip);
    if (!hasTerminal)
        sendWithSlip(noSlip);
}

void CardPayments::resumePayment(const CardPayment &payment, const PaymentCallbacks &caller)
{
    if (payment.charged)
        sendTerminalResultToServer(payment, MayAlreadyBeProcessed, caller);
    else
        runTerminalOperation(payment, MayAlreadyBeProcessed, caller);
}

bool CardPayments::sendToTerminal(const QString &taCode, const QString &operation, const PosSt &request,
                                  IPosMisService::CardTerminalOutcomeHandler answer)
{
    activeTerminal = IPosMisService::createCardTerminalForPaymentCode(taCode);
    if (!activeTerminal)
        return false;
    const QPointer<QObject> login(UserManager::sessionContext());
    const auto releaseTerminalAndAnswer = [=, this,
                                           answer = std::move(answer)](IPosMisService::CardTerminalOutcome outcome,
                                                                       const PosSt &result, const QString &why) {
        // The terminal object has called this function, so it must not be deleted yet. The timer keeps it until the
        // control returns to the event loop.
        auto keepAlive = [terminal = std::shared_ptr<IPosMisService>(std::move(activeTerminal))] {};
        QTimer::singleShot(0, this, std::move(keepAlive));
        if (login) // after a logout, the terminal is queried again at the next login to the same hotel
            answer(outcome, result, why);
    };
    if (operation == CardTerminalOperation::QueryOutcome)
        activeTerminal->queryOutcome(request, releaseTerminalAndAnswer);
    else
        activeTerminal->startCardTerminalOperation(operation, request, releaseTerminalAndAnswer);
    return true;
}

void CardPayments::runTerminalOperation(CardPayment payment, Attempt attempt, const PaymentCallbacks &caller)
{
    if (attempt == FirstAttempt)
        payment.sent = QDateTime::currentDateTime();
    storePendingPayment(payment);
    const auto handleOutcome = [=, this](IPosMisService::CardTerminalOutcome outcome, const PosSt &result,
                                         const QString &why) {
        handleTerminalOutcome(payment, attempt, caller, outcome, result, why);
    };
    const QString operation =
        attempt == MayAlreadyBeProcessed ? QString(CardTerminalOperation::QueryOutcome) : payment.operation;
    const bool hasTerminal = sendToTerminal(payment.taCode, operation, *payment.st, handleOutcome);
    if (hasTerminal)
        return;
    const bool mayCardBeCharged = attempt == MayAlreadyBeProcessed;
    PosSt noTerminalResult;
    noTerminalResult.returnCode = CardPaymentError::ProgramError;
    const auto outcome = mayCardBeCharged ? IPosMisService::Unknown : IPosMisService::Refused;
    handleOutcome(outcome, noTerminalResult, Language::text("card_no_terminal"));
}

void CardPayments::handleTerminalOutcome(CardPayment payment, Attempt attempt, const PaymentCallbacks &caller,
                                         IPosMisService::CardTerminalOutcome outcome, const PosSt &result, QString why)
{
    // The terminal may charge or reserve another amount than requested, so it has to return the real one.
    const bool needsAmount = payment.line || payment.isNewHold();
    constexpr int decimals = 2;
    const auto processedCents = parseScaledDecimal(result.amount, decimals).value_or(0);
    const bool isAmountMissing = needsAmount && processedCents <= 0;
    if (outcome == IPosMisService::Done && isAmountMissing) {
        outcome = IPosMisService::Unknown;
        why = Language::text("card_answer_unclear");
    }
    const auto stored = toRecord<CardPayment>(SealedStore::load(pendingPaymentStorePath(), payment.number()));
    // The user may have confirmed the payment meanwhile, see setOutcomeReportedByUser().
    if (stored.charged && outcome != IPosMisService::Done)
        return sendTerminalResultToServer(stored, MayAlreadyBeProcessed, caller);
    // While the guest is entering the PIN, the terminal doesn't know the payment yet and answers the query with a
    // refusal. If this program hasn't sent the payment, there is no deadline, and the refusal counts.
    const bool mayGuestEnterPin = payment.pinEntryDeadline() > QDateTime::currentDateTime();
    if (attempt == MayAlreadyBeProcessed && outcome == IPosMisService::Refused && mayGuestEnterPin) {
        outcome = IPosMisService::Unknown;
        why = Language::text("card_guest_pays", payment.pinEntryDeadline().toString(QStringLiteral("HH:mm:ss")));
    }
    if (outcome == IPosMisService::Refused)
        return finishPayment(payment, caller, CardPaymentError{why, result.returnCode});
    if (outcome == IPosMisService::Unknown) {
        if (attempt == FirstAttempt)
            return runTerminalOperation(payment, MayAlreadyBeProcessed, caller); // queries the outcome
        return reportUnknownOutcome(payment, why, caller);
    }
    payment.applyTerminalResult(result);
    storePendingPayment(payment);
    sendTerminalResultToServer(payment, attempt, caller);
}

void CardPayments::reportUnknownOutcome(const CardPayment &payment, const QString &why, const PaymentCallbacks &caller)
{
    const auto text = Language::text("card_unknown", payment.description(), why);
    const auto reportKey = payment.number() + u' ' + UserManager::getUserCode();
    const bool isInBackground = !caller.failed; // otherwise, the caller shows the error
    const bool isFirstReport = !reportedFailures.contains(reportKey);
    reportedFailures.insert(reportKey);
    if (isInBackground && isFirstReport)
        Q_EMIT paymentOutcomeUnknown(payment, text);
    reportErrorAndRetryLater(
        {.text = text, .mayHaveChangedAmountDue = true, .unresolvedPaymentNumber = payment.number()}, caller);
}

// Sends the result of the terminal to the hotel's server: first the reversed transaction or the pre-authorisation, then
// the payment itself. If the user logs in to another hotel meanwhile, the payment stays stored until the next login to
// this one.
void CardPayments::sendTerminalResultToServer(const CardPayment &payment, Attempt attempt,
                                              const PaymentCallbacks &caller)
{
    const IgnoreFailuresScope backgroundCalls; // createRetryHandler() handles their faults
    if (!payment.undone.isEmpty())
        markTransactionReversed(payment, caller);
    else if (payment.hold && !payment.holdTold)
        sendHoldAndPostPaymentLine(payment, attempt, caller);
    else
        postPaymentLine(payment, attempt, caller);
}

// Returns the fault handler for the requests of this payment.
Callback<Fault> CardPayments::createRetryHandler(const CardPayment &payment, const PaymentCallbacks &caller)
{
    return {UserManager::sessionContext(),
            [=, this](const Fault &fault) { retryAfterServerFault(payment, fault, caller); }};
}

void CardPayments::markTransactionReversed(const CardPayment &payment, const PaymentCallbacks &caller)
{
    const auto finish = [=, this] { finishPayment(payment, caller); };
    const auto &[marked, markingFailed] =
        wrapCallbacksWithTimeout({UserManager::sessionContext(), finish}, createRetryHandler(payment, caller));
    if (payment.operation == CardTerminalOperation::Refund)
        FyFacadeService::updateCancelAccount(payment.undone, marked, markingFailed);
    else // a captured pre-authorisation was refunded
        FyFacadeService::updateCancelAccredit(payment.undone, marked, markingFailed);
}

void CardPayments::sendHoldAndPostPaymentLine(const CardPayment &payment, Attempt attempt,
                                              const PaymentCallbacks &caller)
{
    auto *login = UserManager::sessionContext();
    const auto failed = createRetryHandler(payment, caller);
    const auto continueWithLine = [=, this] {
        auto paymentWithHold = payment;
        paymentWithHold.holdTold = true;
        storePendingPayment(paymentWithHold);
        postPaymentLine(paymentWithHold, attempt, caller);
    };
    const Callback<> holdSent{login, continueWithLine};
    if (payment.isNewHold())
        return Deposits::saveHoldOnServer(*payment.hold, holdSent, failed);
    const auto sendHoldUpdate = [=](const Accredit &hold) {
        const auto &[updated, updateFailed] = wrapCallbacksWithTimeout(holdSent, failed);
        const QString alwaysEmpty = "";
        AccreditFacadeService::updateAccredit(alwaysEmpty, hold, UserManager::getUserCode(),
                                              int(payment.accnt().toId()), updated, updateFailed);
    };
    if (attempt == FirstAttempt)
        return sendHoldUpdate(*payment.hold);
    // If the amount is no longer reserved, the server has already processed an earlier attempt.
    const auto updateIfHeld = [=, hold = *payment.hold](const QList<Accredit> &currentHolds) mutable {
        const auto current = std::ranges::find(currentHolds, hold.id, &Accredit::id);
        if (current == currentHolds.end())
            return holdSent();
        hold.modifyDatetime = current->modifyDatetime; // otherwise, the server refuses the record as outdated
        sendHoldUpdate(hold);
    };
    const auto &[listed, listingFailed] = wrapCallbacksWithTimeout<QList<Accredit>>({login, updateIfHeld}, failed);
    Deposits::fetchHolds({payment.hold->accnt}, listed, listingFailed, payment.hold->accntType);
}

// The card was already charged, so the payment has to be posted. Tries again until that succeeds.
void CardPayments::retryAfterServerFault(const CardPayment &payment, const Fault &fault, const PaymentCallbacks &caller)
{
    // If the request can't have reached the server, the next attempt may send it again. Without the stored request,
    // this happens without a question to the user.
    if (PendingRequest::isSafeToResend(fault))
        for (const auto &sent : PendingRequest::find(fault))
            sent.deleteFromStore();
    const auto reportKey = QStringList{payment.number(), UserManager::getUserCode(), faultText(fault)}.join(u' ');
    const bool isInBackground = !caller.failed; // otherwise, the caller shows the error
    const bool isRefused = fault.kind == Fault::Business;
    if (isInBackground && isRefused && !reportedFailures.contains(reportKey)) {
        reportedFailures.insert(reportKey);
        Q_EMIT postingRejected(payment, faultText(fault));
    }
    // If it is unknown whether the payment was posted, the fault's text asks the user to try again. This text is left
    // out, because the program itself tries again.
    const auto why = PendingRequest::isOutcomeUnknown(fault) ? QString() : faultText(fault);
    reportErrorAndRetryLater({.text = Language::text("card_not_posted", payment.description(), why).trimmed(),
                              .mayHaveChangedAmountDue = true},
                             caller);
}

void CardPayments::reportErrorAndRetryLater(const CardPaymentError &why, const PaymentCallbacks &caller)
{
    if (caller.interprocessPaymentLock)
        caller.interprocessPaymentLock->release();
    retryTimer.start(retryInterval);
    caller.failed(why);
}

void CardPayments::postPaymentLine(const CardPayment &payment, Attempt attempt, const PaymentCallbacks &caller)
{
    if (!payment.line) // an amount was only reserved or released, so there is nothing to post
        return finishPayment(payment, caller);
    const auto postWithSale = callbackPostingWithSale(payment, caller);
    const IgnoreFailuresScope backgroundCalls; // createRetryHandler() handles their faults
    // The user may have entered the slip or the number of a payment for another account.
    const bool isFormWaiting = bool(caller.done);
    const bool mayBeEnteredByUser = attempt == MayAlreadyBeProcessed && isFormWaiting;
    if (mayBeEnteredByUser && isSlipOfOtherAccount(payment))
        return finishPayment(payment, caller, slipAlreadyUsedError());
    // ReceivableChanges itself checks whether an earlier attempt has succeeded.
    if (attempt == FirstAttempt || payment.line->isReceivableLine())
        return sendPaymentLine(payment, postWithSale, caller);
    // An earlier attempt may have been posted, perhaps before a restart. Or the user has entered the data of a slip by
    // hand, and the slip already belongs to another payment. So the account's lines are checked first.
    auto *login = UserManager::sessionContext();
    const auto postUnlessFound = [=, this](const QList<Account> &folio) {
        postPaymentLineUnlessFound(payment, folio, postWithSale, caller);
    };
    AccountFacadeService::listOpenAndSettledLines(payment.line->accnt, {login, postUnlessFound},
                                                  createRetryHandler(payment, caller));
}

// Returns the callback that posts the payment together with its sale. It is empty if the payment is posted on its own.
Callback<CardPayment> CardPayments::callbackPostingWithSale(const CardPayment &payment,
                                                            const PaymentCallbacks &caller) const
{
    if (payment.isSale && caller.done)
        return caller.done;
    const bool isForCurrentSale = payment.isSale && currentSalePaymentNumbers.contains(payment.number());
    return isForCurrentSale ? onLateSalePayment : Callback<CardPayment>();
}

void CardPayments::postPaymentLineUnlessFound(const CardPayment &payment, const QList<Account> &folio,
                                              const Callback<CardPayment> &postWithSale, const PaymentCallbacks &caller)
{
    for (const auto &line : folio) {
        const bool isFromEarlierAttempt = isSamePayment(line, *payment.line);
        if (!isFromEarlierAttempt && !CardPayment::isSameTransaction(line, *payment.line))
            continue;
        // The user may have entered a card transaction that was already posted as another payment. A payment that is
        // settled, or that belongs to an account and not to this sale, can't be used again either.
        const bool isSettled = line.closeId.orZero() > 0;
        const bool isForNewSale = bool(postWithSale);
        const bool isAlreadyUsed = !isFromEarlierAttempt || isSettled || isForNewSale;
        const bool isFormWaiting = bool(caller.done); // otherwise, the line counts as this payment
        if (isAlreadyUsed && isFormWaiting)
            return finishPayment(payment, caller, slipAlreadyUsedError());
        const auto finish = [=, this] { finishPostedPayment(payment, line.id, line.closeId, caller); };
        return Deposits::markPaymentRequestDone(line, {UserManager::sessionContext(), finish});
    }
    sendPaymentLine(payment, postWithSale, caller);
}

void CardPayments::sendPaymentLine(const CardPayment &payment, const Callback<CardPayment> &postWithSale,
                                   const PaymentCallbacks &caller)
{
    auto *login = UserManager::sessionContext();
    const auto finish = [=, this](Num lineId) {
        const Num noSettlement;
        finishPostedPayment(payment, lineId, noSettlement, caller);
    };
    if (!postWithSale)
        return Deposits::postPaymentOrCharge(*payment.line, {login, finish}, createRetryHandler(payment, caller));
    interprocessLocksOfSalePayments.insert(payment.number(), caller.interprocessPaymentLock);
    // After a logout, the sale can't be posted any more. Without the lock, the payment is then posted on its own.
    connect(login, &QObject::destroyed, this,
            [this, number = payment.number()] { interprocessLocksOfSalePayments.remove(number); });
    postWithSale(payment);
}

void CardPayments::finishPostedPayment(CardPayment payment, Num lineId, Num settlement, const PaymentCallbacks &caller)
{
    payment.line->id = lineId;
    payment.line->closeId = settlement;
    finishPayment(payment, caller);
}

// Called if the payment was posted, or with an `error` if there is nothing to post: the card wasn't charged, or its
// slip already belongs to another payment.
void CardPayments::finishPayment(const CardPayment &payment, const PaymentCallbacks &caller,
                                 const std::optional<CardPaymentError> &error)
{
    const bool succeeded = !error;
    const bool isReversal = !payment.undone.isEmpty();
    const bool canBelongToSettlement = succeeded && (payment.line || isReversal); // unlike a mere pre-authorisation
    const auto closeId = canBelongToSettlement ? settlementOfPayment(payment) : Num();
    if (canBelongToSettlement)
        storeSlipAndHoldIds(payment, closeId);
    const bool isInBackground = !caller.done;
    if (isInBackground && succeeded && amountUserMightChargeAgain(payment) != Money(0)) {
        const auto expiryTime = QDateTime::currentDateTime().addDays(1);
        SealedStore::save(unseenPaymentStorePath(), payment.number(), QVariant::fromValue(payment), expiryTime);
    }
    SealedStore::remove(pendingPaymentStorePath(), payment.number());
    Q_EMIT paymentFinished(payment);
    if (closeId > 0)
        sendSlipSettlementLinks();
    const bool hasOtherPendingPayments = pendingCount() > 0;
    if (hasOtherPendingPayments && !retryTimer.isActive())
        retryTimer.start(retryInterval);
    // Asks again instead of using `isInBackground`, because paymentFinished() may have closed the form.
    if (!caller.done)
        notifyResolved(payment, succeeded);
    else if (succeeded)
        caller.done(payment);
    else
        caller.failed(*error);
}

void CardPayments::notifyResolved(const CardPayment &payment, bool isPosted)
{
    const auto &idsOfPaidLines = payment.settled;
    if (isPosted && payment.line)
        Deposits::storeLateCardPaymentLocally(idsOfPaidLines, *payment.line, payment.user);
    Q_EMIT pendingPaymentResolved(payment, isPosted);
}

void CardPayments::retryNextPendingPayment()
{
    if (!UserManager::getUser())
        return;
    if (activeTerminal) // still in use by a payment from the previous login
        return retryTimer.start(retryInterval);
    sendSlipSettlementLinks();
    auto openPayments = pendingPayments();
    // Payments of a sale are posted together with it. If the sale was cancelled, they are posted separately.
    const bool isSalePending = ArticleSale::hasSaleAwaitingReply();
    openPayments.removeIf([&](const CardPayment &payment) {
        const bool isInShownSale = interprocessLocksOfSalePayments.contains(payment.number());
        return isInShownSale || (payment.isSale && isSalePending);
    });
    if (openPayments.isEmpty()) {
        if (isSalePending) // if the sale is cancelled, its payments have to be posted later
            retryTimer.start(retryInterval);
        return;
    }
    const auto payment = openPayments[startedRetryCount % openPayments.size()];
    ++startedRetryCount;
    const auto lock = tryLockPayment(payment);
    if (!lock) // another process is handling it
        return retryTimer.start(retryInterval);
    resumePayment(payment, {.interprocessPaymentLock = lock});
}

void CardPayments::linkSlipsToSettlement(const QList<Num> &accounts, Num closeId, const QList<Num> &lines)
{
    const bool isWholeAccountSettled = lines.isEmpty();
    for (const auto &key : storedKeys(slipWithoutSettlementStorePath())) {
        auto storedIds = SealedStore::load(slipWithoutSettlementStorePath(), key).toMap();
        const bool isLinked = storedIds["closeId"].toDouble() > 0;
        const bool isInSettlement = accounts.contains(Num(storedIds["accnt"].toDouble())) &&
                                    (isWholeAccountSettled || lines.contains(Num(storedIds["line"].toDouble())));
        if (isLinked || !isInSettlement)
            continue;
        storedIds["closeId"] = closeId.toDouble();
        SealedStore::save(slipWithoutSettlementStorePath(), key, storedIds);
    }
    sendSlipSettlementLinks();
}

void CardPayments::linkPaymentsToSettlement(const QList<CardPayment> &payments, Num closeId)
{
    for (const auto &payment : payments)
        storeSlipAndHoldIds(payment, closeId);
    deleteStoredPayments(payments);
    sendSlipSettlementLinks();
}

void CardPayments::deleteStoredPayments(const QList<CardPayment> &payments)
{
    for (const auto &payment : payments) {
        SealedStore::remove(pendingPaymentStorePath(), payment.number());
        interprocessLocksOfSalePayments.remove(payment.number());
    }
}

void CardPayments::sendSlipSettlementLinks()
{
    // For each payment: links the pre-authorisation, then the signed slips, and then deletes the stored ids.
    const IgnoreFailuresScope ignoreFailures;
    auto *login = UserManager::sessionContext();
    for (const auto &key : storedKeys(slipWithoutSettlementStorePath())) {
        const auto storedIds = SealedStore::load(slipWithoutSettlementStorePath(), key).toMap();
        const Num closeId = storedIds["closeId"].toDouble();
        if (closeId.orZero() <= 0) // the payment isn't settled yet
            continue;
        // The list is empty if the payment has no such id.
        const auto idsInField = [&](const char *field) {
            return storedIds[field].toString().split(u',', Qt::SkipEmptyParts);
        };
        constexpr bool alwaysTrue = true; // required by the server
        const Callback<Fault> failed{login, [this](const Fault &) { retryTimer.start(retryInterval); }};
        const Callback<> done{login, [key] { SealedStore::remove(slipWithoutSettlementStorePath(), key); }};
        const auto linkSignedSlips = [=, signs = idsInField("sign")] {
            const IgnoreFailuresScope ignoreFailures; // runs later, when the outer one has ended
            FyFacadeService::updateSignCloseId(signs, closeId, alwaysTrue, done, failed);
        };
        FyFacadeService::updateAccreditCloseId(idsInField("accredit"), closeId, alwaysTrue, {login, linkSignedSlips},
                                               failed);
    }
}

void CardPayments::attachSignedSlip(const Account &line, const QString &slip, const Callback<> &done,
                                    const Callback<CardPaymentError> &failed)
{
    if (activeTerminal)
        return failed({Language::text("card_terminal_busy"), CardPaymentError::ProgramError});
    PosSt slipRequest;
    slipRequest.creditNo = line.id.toString(); // the line doesn't contain the number of its card payment
    slipRequest.referNo = slip;
    const auto linkStoredSlip = [=, this](IPosMisService::CardTerminalOutcome outcome, const PosSt &result,
                                          const QString &why) {
        if (outcome != IPosMisService::Done)
            return failed({why, result.returnCode});
        const QStringList noHolds;
        const bool isSettled = line.closeId.orZero() > 0;
        // Despite its name, this request links the slip to the account line.
        FyFacadeService::updateMisposConfig(noHolds, {result.signId}, line.id, isSettled, done,
                                            {this, [=](const Fault &fault) { failed({faultText(fault)}); }});
    };
    const bool hasTerminal =
        sendToTerminal(line.taCode, CardTerminalOperation::StoreSignedSlip, slipRequest, linkStoredSlip);
    if (!hasTerminal)
        failed({Language::text("card_no_terminal"), CardPaymentError::ProgramError});
}
