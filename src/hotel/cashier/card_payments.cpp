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

QString pendingPaymentStorePath() { return hotelStorePath("card payments"); }
QString slipWithoutSettlementStorePath() { return hotelStorePath("card slips"); }
QString slipAccountsStorePath() { return hotelStorePath("paid by card"); }
QString unseenPaymentStorePath() { return hotelStorePath("unheard by card"); }

QList<CardPayment> pendingPayments()
{
    return toRecords<CardPayment>(SealedStore::loadValuesOfOwner(pendingPaymentStorePath()));
}

bool isPaymentBeingProcessed(const CardPayment &payment)
{
    return SealedStore::isValueLockedByAnyInstance(pendingPaymentStorePath(), payment.st->creditNo);
}
std::shared_ptr<SealedStore::ValueLock> tryLockPayment(const CardPayment &payment)
{
    return SealedStore::tryAcquireValueLock(pendingPaymentStorePath(), payment.st->creditNo);
}

void storePendingPayment(const CardPayment &payment)
{
    SealedStore::save(pendingPaymentStorePath(), payment.st->creditNo, QVariant::fromValue(payment));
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
    const auto accountsBySlip = SealedStore::versionNumbersByKey(slipAccountsStorePath());
    if (accountsBySlip.size() > 500) // users no longer have such old slips, so the oldest one can be removed
        SealedStore::remove(slipAccountsStorePath(),
                            accountsBySlip.key(*std::min_element(accountsBySlip.begin(), accountsBySlip.end())));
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
        return payment.hold && payment.hold->isNew() ? payment.hold->amount : Money(0);
    return payment.isSale && payment.line->closeId.orZero() > 0 ? Money(0) : payment.line->pay;
}

// Stores the ids of the payment's signed slip and pre-authorisation. As soon as the payment belongs to a settlement,
// sendSlipSettlementLinks() sends the ids to the server together with the settlement's number.
void storeSlipAndHoldIds(const CardPayment &payment, Num closeId = {})
{
    if (payment.line)
        saveSlipAccountLocally(payment);
    const bool wasHeld = payment.hold.has_value();
    if (wasHeld || !payment.st->signId.isEmpty())
        SealedStore::save(slipWithoutSettlementStorePath(), payment.st->creditNo,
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
    if (!payment.line)
        return payment.undoneFrom;
    return payment.line->isReceivableLine() ? payment.line->id : payment.line->closeId;
}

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
    auto *login = UserManager::sessionContext();
    // Either the reply or the timeout comes first. It empties both callbacks, so that the other one has no effect.
    const auto callbacks = std::make_shared<std::pair<Callback<Answer...>, Callback<Fault>>>(done, failed);
    QTimer::singleShot(8 * connectionCheckDelay, login, [waiting = std::weak_ptr(callbacks)] {
        Fault timeoutFault;
        timeoutFault.kind = Fault::TimedOut;
        timeoutFault.faultString = connectionFaultText("Client.Error.RequestTimeout");
        if (const auto unanswered = waiting.lock())
            std::exchange(*unanswered, {}).second(timeoutFault);
    });
    return {{login, [callbacks](const Answer &...answer) { std::exchange(*callbacks, {}).first(answer...); }},
            {login, [callbacks](const Fault &fault) { std::exchange(*callbacks, {}).second(fault); }}};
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
    QString question;
    for (const auto &number : SealedStore::versionNumbersByKey(unseenPaymentStorePath()).keys()) {
        const auto earlierPayment = toRecord<CardPayment>(SealedStore::load(unseenPaymentStorePath(), number));
        const auto paidAmount = amountUserMightChargeAgain(earlierPayment);
        if (earlierPayment.accnt() != account || (paidAmount != amount && paidAmount != -amount))
            continue;
        markPaymentAsSeen(earlierPayment);
        const auto paidAt = earlierPayment.line ? earlierPayment.line->genDate : earlierPayment.hold->createDatetime;
        if (paidAmount == amount)
            question = Language::text(earlierPayment.isSale ? "card_unsold_alike" : "card_paid_alike",
                                      earlierPayment.description(), paidAt.toString(QStringLiteral("HH:mm")));
    }
    return question;
}

void CardPayments::markPaymentAsSeen(const CardPayment &payment)
{
    SealedStore::remove(unseenPaymentStorePath(), payment.st->creditNo);
}

void CardPayments::executeAndPostPayment(const CardPayment &asked, const Callback<CardPayment> &done,
                                         const Callback<CardPaymentError> &failed, const CardPaymentEntryMethod &entry)
{
    if (activeTerminal)
        return failed({Language::text("card_terminal_busy"), CardPaymentError::ProgramError});
    const Callback<> startPayment{this, [=, this] { beginPayment(asked, entry, {done, failed}); }};
    const Callback<Fault> reportOtherPending{
        this, [failed](const Fault &why) {
            failed({.text = faultText(why), .isPending = true, .otherPendingPaymentFault = why});
        }};
    const Callback<> checkOtherPayments{
        this, [=] {
            if (asked.line && asked.line->isReceivableLine())
                ReceivableChanges::ensureNoPendingEntry(asked.accnt(), startPayment, reportOtherPending);
            else
                Deposits::ensureNoPendingPayment({asked.accnt()}, startPayment, reportOtherPending);
        }};
    ensureNoPendingPayments({asked.accnt()}, checkOtherPayments, failed);
}

void CardPayments::ensureNoPendingPayments(const QList<Num> &accounts, const Callback<> &proceed,
                                           const Callback<CardPaymentError> &failed)
{
    for (const auto &open : pendingPayments()) {
        // The payment will be posted together with its sale, or by another process.
        const bool isPostedElsewhere =
            interprocessLocksOfSalePayments.contains(open.st->creditNo) ||
            (!activeTerminal && open.isSale && (isPaymentBeingProcessed(open) || ArticleSale::hasSaleAwaitingReply()));
        if (!accounts.contains(open.accnt()) || isPostedElsewhere)
            continue;
        if (activeTerminal)
            return failed({Language::text("card_terminal_busy"), CardPaymentError::ProgramError});
        const auto claimed = tryLockPayment(open);
        if (!claimed) { // another process is handling the payment; try again later, because that process may exit
            retryTimer.start(retryInterval);
            return failed({Language::text("taking_open", open.description()), CardPaymentError::ProgramError});
        }
        const Callback<CardPayment> onSuccess{
            this, [=, this](const CardPayment &earlier) {
                failed({.text = Language::text("earlier_arrived", earlier.description()), .isPending = true});
                const bool isUnpostedSalePayment = interprocessLocksOfSalePayments.remove(earlier.st->creditNo);
                if (isUnpostedSalePayment)
                    postPaymentLine(earlier, FirstAttempt, {});
                else
                    notifyResolved(earlier, true);
            }};
        const Callback<CardPaymentError> onFailure{this, [=, this](const CardPaymentError &why) {
                                                       // If the payment isn't pending any more, the card wasn't
                                                       // charged. Then the other payments are checked.
                                                       if (why.isPending)
                                                           failed(why);
                                                       else
                                                           ensureNoPendingPayments(accounts, proceed, failed);
                                                   }};
        return resumePayment(open, {onSuccess, onFailure, claimed});
    }
    proceed();
}

bool CardPayments::setOutcomeReportedByUser(const QString &unknown, bool wasCharged)
{
    auto openPayments = pendingPayments();
    const auto found = std::find_if(openPayments.begin(), openPayments.end(), [&](const CardPayment &payment) {
        return payment.st->creditNo == unknown && !payment.charged;
    });
    if (found == openPayments.end())
        return false;
    auto payment = *found;
    if (wasCharged) {
        payment.applyTerminalResult(PosSt(*payment.st));
        storePendingPayment(payment);
        if (const auto claimed = tryLockPayment(payment)) // a locked payment is posted when the terminal replies
            sendTerminalResultToServer(payment, Retry, {.interprocessPaymentLock = claimed});
    } else {
        finishPayment(payment, CardPaymentError{}, {});
    }
    return true;
}

void CardPayments::prepareForNewArticleSale(const Callback<CardPayment> &late)
{
    onLateSalePayment = late;
    currentSalePaymentNumbers.clear();
}

void CardPayments::beginPayment(CardPayment payment, const CardPaymentEntryMethod &entry, PaymentCallbacks caller)
{
    if (activeTerminal) // another payment has started while the server was checked for earlier ones
        return caller.failed({Language::text("card_terminal_busy"), CardPaymentError::ProgramError});
    const bool isStatusQuery = entry.mode == CardPaymentEntryMethod::QueryStatus;
    auto &number = payment.st->creditNo;
    number = isStatusQuery ? entry.terminalDataTypedByUser.creditNo : createPaymentNumber();
    // The number may already belong to another payment that isn't posted yet.
    if (SealedStore::load(pendingPaymentStorePath(), number).isValid())
        return caller.failed({Language::text("card_known"), CardPaymentError::ProgramError});
    if (isStatusQuery && !IPosMisService::createCardTerminalForPaymentCode(payment.taCode))
        return caller.failed({Language::text("card_no_terminal"), CardPaymentError::ProgramError});
    caller.interprocessPaymentLock = tryLockPayment(payment);
    payment.user = UserManager::getUserCode();
    if (payment.isSale)
        currentSalePaymentNumbers.insert(number);
    if (entry.mode != CardPaymentEntryMethod::EnterAlreadyChargedPayment)
        return runTerminalOperation(payment, isStatusQuery ? Retry : FirstAttempt, caller);
    auto enteredResult = entry.terminalDataTypedByUser;
    enteredResult.creditNo = number;
    enteredResult.amount = payment.st->amount;
    payment.applyTerminalResult(enteredResult);
    storePendingPayment(payment);
    const auto recordWithSlip = [=, this](const QString &signId) {
        auto signedPayment = payment;
        signedPayment.st->signId = signId;
        sendTerminalResultToServer(signedPayment, Retry, caller);
    };
    PosSt slipRequest;
    slipRequest.creditNo = number;
    slipRequest.referNo = entry.slipNumber;
    const auto recordWithStoredSlip = [=](IPosMisService::CardTerminalOutcome, const PosSt &result, const QString &) {
        recordWithSlip(result.signId);
    };
    const bool isStoringSlip =
        !entry.slipNumber.isEmpty() &&
        sendToTerminal(payment.taCode, CardTerminalOperation::StoreSignedSlip, slipRequest, recordWithStoredSlip);
    if (!isStoringSlip)
        recordWithSlip({});
}

void CardPayments::resumePayment(const CardPayment &payment, const PaymentCallbacks &caller)
{
    if (payment.charged)
        sendTerminalResultToServer(payment, Retry, caller);
    else
        runTerminalOperation(payment, Retry, caller);
}

// Returns false if there is no terminal for the payment code.
bool CardPayments::sendToTerminal(const QString &taCode, const QString &operation, const PosSt &asked,
                                  IPosMisService::CardTerminalOutcomeHandler answer)
{
    activeTerminal = IPosMisService::createCardTerminalForPaymentCode(taCode);
    if (!activeTerminal)
        return false;
    const QPointer<QObject> login(UserManager::sessionContext());
    const auto answered = [=, this, answer = std::move(answer)](IPosMisService::CardTerminalOutcome outcome,
                                                                const PosSt &result, const QString &why) {
        // This function is called by the terminal object, so the object can't be deleted immediately.
        QTimer::singleShot(0, this, [done = std::shared_ptr<IPosMisService>(std::move(activeTerminal))] {});
        if (login) // after a logout, the terminal is queried again at the next login to the same hotel
            answer(outcome, result, why);
    };
    if (operation == CardTerminalOperation::QueryOutcome)
        activeTerminal->queryOutcome(asked, answered);
    else
        activeTerminal->startCardTerminalOperation(operation, asked, answered);
    return true;
}

void CardPayments::runTerminalOperation(CardPayment payment, Attempt attempt, const PaymentCallbacks &caller)
{
    if (attempt == FirstAttempt)
        payment.sent = QDateTime::currentDateTime();
    storePendingPayment(payment);
    const IPosMisService::CardTerminalOutcomeHandler answer = [=, this](IPosMisService::CardTerminalOutcome outcome,
                                                                        const PosSt &result, QString why) mutable {
        const bool needsAmount = payment.line || (payment.hold && payment.hold->isNew());
        const bool isAmountMissing = needsAmount && !(parseScaledDecimal(result.amount, 2) > 0);
        if (outcome == IPosMisService::Done && isAmountMissing) {
            outcome = IPosMisService::Unknown;
            why = Language::text("card_answer_unclear");
        }
        const auto stored = toRecord<CardPayment>(SealedStore::load(pendingPaymentStorePath(), payment.st->creditNo));
        // The user may have confirmed the payment meanwhile, see setOutcomeReportedByUser().
        if (stored.charged && outcome != IPosMisService::Done)
            return sendTerminalResultToServer(stored, Retry, caller);
        const bool mayGuestEnterPin = payment.pinEntryDeadline() > QDateTime::currentDateTime();
        if (attempt == Retry && outcome == IPosMisService::Refused && mayGuestEnterPin) {
            outcome = IPosMisService::Unknown;
            why = Language::text("card_guest_pays", payment.pinEntryDeadline().toString(QStringLiteral("HH:mm:ss")));
        }
        if (outcome == IPosMisService::Refused)
            return finishPayment(payment, CardPaymentError{why, result.returnCode}, caller);
        if (outcome == IPosMisService::Unknown) {
            if (attempt == FirstAttempt)
                return runTerminalOperation(payment, Retry, caller);
            why = Language::text("card_unknown", payment.description(), why);
            const auto reportKey = payment.st->creditNo + u' ' + UserManager::getUserCode();
            const bool isUnreported = !caller.failed && !reportedFailures.contains(reportKey);
            reportedFailures.insert(reportKey);
            if (isUnreported)
                Q_EMIT paymentOutcomeUnknown(payment, why);
            return reportErrorAndRetryLater(
                {.text = why, .isPending = true, .unresolvedPaymentNumber = payment.st->creditNo}, caller);
        }
        payment.applyTerminalResult(result);
        storePendingPayment(payment);
        sendTerminalResultToServer(payment, attempt, caller);
    };
    const QString operation = attempt == Retry ? QString(CardTerminalOperation::QueryOutcome) : payment.operation;
    if (sendToTerminal(payment.taCode, operation, *payment.st, answer))
        return;
    PosSt noTerminalResult;
    noTerminalResult.returnCode = CardPaymentError::ProgramError;
    answer(attempt == Retry ? IPosMisService::Unknown : IPosMisService::Refused, noTerminalResult,
           Language::text("card_no_terminal"));
}

// Sends the result of the terminal to the hotel's server: first the reversed transaction and the pre-authorisation,
// then the payment itself. If the user logs in to another hotel meanwhile, the payment stays stored until the next
// login to this one.
void CardPayments::sendTerminalResultToServer(const CardPayment &payment, Attempt attempt,
                                              const PaymentCallbacks &caller)
{
    const IgnoreFailuresScope backgroundCallScope;
    auto *login = UserManager::sessionContext();
    const Callback<Fault> failed{login, [=, this](const Fault &fault) { scheduleRetry(payment, fault, caller); }};
    if (!payment.undone.isEmpty()) {
        const auto &markReversed = payment.operation == CardTerminalOperation::Refund
                                       ? FyFacadeService::updateCancelAccount
                                       : FyFacadeService::updateCancelAccredit;
        const auto &[marked, markingFailed] =
            wrapCallbacksWithTimeout({login, [=, this] { finishPayment(payment, {}, caller); }}, failed);
        return markReversed(payment.undone, marked, markingFailed);
    }
    if (!payment.hold || payment.holdTold)
        return postPaymentLine(payment, attempt, caller);
    const Callback<> holdPosted{login, [=, this] {
                                    auto paymentWithHold = payment;
                                    paymentWithHold.holdTold = true;
                                    storePendingPayment(paymentWithHold);
                                    postPaymentLine(paymentWithHold, attempt, caller);
                                }};
    if (!payment.line && payment.hold->isNew())
        return Deposits::saveHoldOnServer(*payment.hold, holdPosted, failed);
    const auto sendHoldUpdate = [=](const Accredit &hold) {
        const auto &[updated, updateFailed] = wrapCallbacksWithTimeout(holdPosted, failed);
        AccreditFacadeService::updateAccredit("", hold, UserManager::getUserCode(), int(payment.accnt().toId()),
                                              updated, updateFailed);
    };
    if (attempt == FirstAttempt)
        return sendHoldUpdate(*payment.hold);
    // If the amount is no longer reserved, the server has already processed an earlier attempt.
    const auto updateIfHeld = [=, hold = *payment.hold](const QList<Accredit> &held) mutable {
        const auto current = std::ranges::find(held, hold.id, &Accredit::id);
        if (current == held.end())
            return holdPosted();
        hold.modifyDatetime = current->modifyDatetime;
        sendHoldUpdate(hold);
    };
    const auto &[listed, listingFailed] = wrapCallbacksWithTimeout<QList<Accredit>>({login, updateIfHeld}, failed);
    Deposits::fetchHolds({payment.hold->accnt}, listed, listingFailed, payment.hold->accntType);
}

// The card was already charged, so the payment has to be posted. Tries again until that succeeds.
void CardPayments::scheduleRetry(const CardPayment &payment, const Fault &fault, const PaymentCallbacks &caller)
{
    for (const auto &sent : PendingRequest::find(fault))
        if (PendingRequest::isSafeToResend(fault))
            sent.deleteFromStore();
    const auto reportKey = QStringList{payment.st->creditNo, UserManager::getUserCode(), faultText(fault)}.join(u' ');
    if (!caller.failed && fault.kind == Fault::Business && !reportedFailures.contains(reportKey)) {
        reportedFailures.insert(reportKey);
        Q_EMIT postingRejected(payment, faultText(fault));
    }
    // If it is unknown whether the payment was posted, the fault's text asks the user to try again. This text is left
    // out, because the program itself tries again.
    const auto why = PendingRequest::isOutcomeUnknown(fault) ? QString() : faultText(fault);
    reportErrorAndRetryLater(
        {.text = Language::text("card_not_posted", payment.description(), why).trimmed(), .isPending = true}, caller);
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
    if (!payment.line)
        return finishPayment(payment, {}, caller);
    Callback<CardPayment> postWithSale;
    if (payment.isSale && caller.done)
        postWithSale = caller.done;
    else if (payment.isSale && currentSalePaymentNumbers.contains(payment.st->creditNo))
        postWithSale = onLateSalePayment;
    const IgnoreFailuresScope backgroundCallScope;
    auto *login = UserManager::sessionContext();
    const Callback<Fault> failed{login, [=, this](const Fault &fault) { scheduleRetry(payment, fault, caller); }};
    const CardPaymentError alreadyUsed{Language::text("card_known"), CardPaymentError::ProgramError};
    const auto finishPostedPayment = [=, this](Num line, Num settlement = {}) {
        auto postedPayment = payment;
        postedPayment.line->id = line;
        postedPayment.line->closeId = settlement;
        finishPayment(postedPayment, {}, caller);
    };
    const auto sendRequest = [=, this] {
        if (!postWithSale)
            return Deposits::postPaymentOrCharge(*payment.line, {login, finishPostedPayment}, failed);
        interprocessLocksOfSalePayments.insert(payment.st->creditNo, caller.interprocessPaymentLock);
        connect(login, &QObject::destroyed, this,
                [this, number = payment.st->creditNo] { interprocessLocksOfSalePayments.remove(number); });
        postWithSale(payment);
    };
    if (attempt == Retry && caller.done && isSlipOfOtherAccount(payment))
        return finishPayment(payment, alreadyUsed, caller);
    // ReceivableChanges itself checks whether an earlier attempt has succeeded.
    if (attempt == FirstAttempt || payment.line->isReceivableLine())
        return sendRequest();
    // An earlier attempt may have been posted, perhaps before a restart. Or the user has entered the data of a slip by
    // hand, and the slip already belongs to another payment. So the account's lines are checked first.
    const auto sendUnlessPosted = [=, this](const QList<Account> &lines) {
        for (const auto &line : lines) {
            const bool isSameLine = isSamePayment(line, *payment.line);
            if (!isSameLine && !CardPayment::isSameTransaction(line, *payment.line))
                continue;
            const bool isUsedElsewhere = postWithSale || line.closeId.orZero() > 0 || !isSameLine;
            if (isUsedElsewhere && caller.done)
                return finishPayment(payment, alreadyUsed, caller);
            return Deposits::markPaymentRequestDone(line, {login, [=] { finishPostedPayment(line.id, line.closeId); }});
        }
        sendRequest();
    };
    AccountFacadeService::listOpenAndSettledLines(payment.line->accnt, {login, sendUnlessPosted}, failed);
}

void CardPayments::finishPayment(const CardPayment &payment, const std::optional<CardPaymentError> &why,
                                 const PaymentCallbacks &caller)
{
    const bool succeeded = !why;
    const bool isBooked = succeeded && (payment.line || !payment.undone.isEmpty());
    const auto closeId = isBooked ? settlementOfPayment(payment) : Num();
    if (isBooked)
        storeSlipAndHoldIds(payment, closeId);
    if (!caller.done && succeeded && amountUserMightChargeAgain(payment) != Money(0))
        SealedStore::save(unseenPaymentStorePath(), payment.st->creditNo, QVariant::fromValue(payment),
                          QDateTime::currentDateTime().addDays(1));
    SealedStore::remove(pendingPaymentStorePath(), payment.st->creditNo);
    Q_EMIT paymentFinished(payment);
    if (closeId > 0)
        sendSlipSettlementLinks();
    if (pendingCount() > 0 && !retryTimer.isActive())
        retryTimer.start(retryInterval);
    if (!caller.done)
        notifyResolved(payment, succeeded);
    else if (succeeded)
        caller.done(payment);
    else
        caller.failed(*why);
}

void CardPayments::notifyResolved(const CardPayment &payment, bool isPosted)
{
    if (isPosted && payment.line)
        Deposits::storeLateCardPaymentLocally(payment.settled, *payment.line, payment.user);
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
        return interprocessLocksOfSalePayments.contains(payment.st->creditNo) || (payment.isSale && isSalePending);
    });
    if (openPayments.isEmpty()) {
        if (isSalePending)
            retryTimer.start(retryInterval);
        return;
    }
    const auto payment = openPayments[nextRetriedPaymentIndex++ % openPayments.size()];
    const PaymentCallbacks noCaller{.interprocessPaymentLock = tryLockPayment(payment)};
    if (!noCaller.interprocessPaymentLock) // another process is handling it
        return retryTimer.start(retryInterval);
    resumePayment(payment, noCaller);
}

void CardPayments::linkSlipsToSettlement(const QList<Num> &accounts, Num closeId, const QList<Num> &lines)
{
    for (const auto &key : SealedStore::versionNumbersByKey(slipWithoutSettlementStorePath()).keys()) {
        auto slips = SealedStore::load(slipWithoutSettlementStorePath(), key).toMap();
        const bool isPaid = lines.isEmpty() || lines.contains(Num(slips["line"].toDouble()));
        if (!isPaid || !accounts.contains(Num(slips["accnt"].toDouble())) || slips["closeId"].toDouble() > 0)
            continue;
        slips["closeId"] = closeId.toDouble();
        SealedStore::save(slipWithoutSettlementStorePath(), key, slips);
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
        SealedStore::remove(pendingPaymentStorePath(), payment.st->creditNo);
        interprocessLocksOfSalePayments.remove(payment.st->creditNo);
    }
}

void CardPayments::sendSlipSettlementLinks()
{
    const IgnoreFailuresScope backgroundCallScope;
    auto *login = UserManager::sessionContext();
    for (const auto &key : SealedStore::versionNumbersByKey(slipWithoutSettlementStorePath()).keys()) {
        const auto slips = SealedStore::load(slipWithoutSettlementStorePath(), key).toMap();
        const Num closeId = slips["closeId"].toDouble();
        if (closeId.orZero() <= 0)
            continue;
        const auto idsInField = [&](const char *field) {
            return slips[field].toString().split(u',', Qt::SkipEmptyParts);
        };
        const Callback<Fault> failed{login, [this](const Fault &) { retryTimer.start(retryInterval); }};
        const Callback<> done{login, [key] { SealedStore::remove(slipWithoutSettlementStorePath(), key); }};
        const Callback<> linkSignedSlips{login, [=, signs = idsInField("sign")] {
                                             const IgnoreFailuresScope backgroundCallScope;
                                             FyFacadeService::updateSignCloseId(signs, closeId, true, done, failed);
                                         }};
        FyFacadeService::updateAccreditCloseId(idsInField("accredit"), closeId, true, linkSignedSlips, failed);
    }
}

void CardPayments::attachSignedSlip(const Account &line, const QString &slip, const Callback<> &done,
                                    const Callback<CardPaymentError> &failed)
{
    if (activeTerminal)
        return failed({Language::text("card_terminal_busy"), CardPaymentError::ProgramError});
    PosSt slipRequest;
    slipRequest.creditNo = line.id.toString();
    slipRequest.referNo = slip;
    const auto answer = [=, this](IPosMisService::CardTerminalOutcome outcome, const PosSt &result,
                                  const QString &why) {
        if (outcome != IPosMisService::Done)
            return failed({why, result.returnCode});
        FyFacadeService::updateMisposConfig({}, {result.signId}, line.id, line.closeId.orZero() > 0, done,
                                            {this, [=](const Fault &fault) { failed({faultText(fault)}); }});
    };
    if (!sendToTerminal(line.taCode, CardTerminalOperation::StoreSignedSlip, slipRequest, answer))
        failed({Language::text("card_no_terminal"), CardPaymentError::ProgramError});
}
