#include "screens/cashier/payments/card_entry.h"

#include "app/window/notice_bar.h"
#include "hotel/calls/pending_request.h"
#include "hotel/cashier/deposits.h"
#include "hotel/folio/cashier_shift.h"
#include "hotel/folio/folio_service.h"
#include "hotel/folio/folio_summary.h"
#include "hotel/shared/event_types.h"
#include "hotel/stay/stay_desk.h"
#include "ui/forms/form_dialog.h"
#include "ui/panels/the_alert.h"

#include <QLineEdit>

using EntryMode = CardPaymentEntryMethod::Mode;

// Asks the user for the data of a payment that was already made at the terminal.
static void openCardPaymentDataEntryForm(EntryMode mode, const Callback<CardPaymentEntryMethod> &proceed,
                                         const Callback<> &cancelled)
{
    const auto numberField = [](const char *name, const char *caption, const FieldRules &rules = {}) {
        auto *field = new QLineEdit;
        field->setInputMethodHints(Qt::ImhLatinOnly);
        return FormField{name, caption, field, rules};
    };
    const FieldRules requiredRule{.check = required("card_number_missing")};
    const auto *title = "card_by_hand";
    QList<FormField> fields;
    if (mode == EntryMode::QueryStatus) { // the terminal finds the other data by this number
        title = "card_find";              // "Already paid"
        fields << numberField("creditNo", "card_trace", requiredRule);
    } else
        fields << numberField("cardNo", "card_no_colon") << numberField("referNo", "card_reference", requiredRule)
               << numberField("slip", "card_slip");
    const auto passOnValues = [=](const QVariantMap &values, const CompletionHandler &done) {
        done(); // closes the form
        proceed({mode, toRecord<PosSt>(values), values["slip"].toString()});
    };
    auto *dialog = new FormDialog(title, QVariantMap(), fields, passOnValues);
    QObject::connect(dialog, &FormDialog::cancelled, dialog, [cancelled] { cancelled(); });
    dialog->open();
}

void CardEntry::promptEntryMode(const CardPayment &payment, const Callback<CardPaymentEntryMethod> &proceed,
                                const Callback<> &cancelled)
{
    const QStringList refundOperations{CardTerminalOperation::Refund, CardTerminalOperation::ReleaseHold,
                                       CardTerminalOperation::RefundCapturedHold};
    const bool isRefund = refundOperations.contains(payment.operation);
    auto text = Language::text(isRefund ? "card_back" : "card_how");
    if (isRefund && !payment.st->cardNo.isEmpty())
        text += u'\n' + payment.st->amount + "  " + maskCardAndIdNumbers(payment.st->cardNo);
    constexpr auto payNow = TheAlert::OK, alreadyPaid = TheAlert::YES, enterByHand = TheAlert::NO;
    const auto handleAnswer = [=](TheAlert::Button pressed) {
        if (pressed == payNow)
            proceed({.mode = EntryMode::ChargeAtTerminal});
        else if (pressed == alreadyPaid)
            openCardPaymentDataEntryForm(EntryMode::QueryStatus, proceed, cancelled);
        else if (pressed == enterByHand)
            openCardPaymentDataEntryForm(EntryMode::EnterAlreadyChargedPayment, proceed, cancelled);
        else
            cancelled();
    };
    QWidget *const noParent = nullptr;
    TheAlert::show(text, Language::text("card_how_title"), payNow | alreadyPaid | enterByHand | TheAlert::CANCEL,
                   noParent, {CardPayments::instance(), handleAnswer},
                   {.defaultButtonFlag = payNow,
                    .okLabel = Language::text(isRefund ? "card_back_now" : "card_as_usual"),
                    .cancelLabel = Language::text("quit"),
                    .yesLabel = Language::text(isRefund ? "card_back_done" : "card_find"),
                    .noLabel = Language::text("card_by_hand")});
}

// Starts the payment at the terminal. If an earlier payment without a card is still pending, tells the user instead.
static void startTerminalPayment(const CardPayment &payment, const CardPaymentEntryMethod &entry,
                                 const Callback<CardPayment> &done, const Callback<CardPaymentError> &failed)
{
    auto *cardPayments = CardPayments::instance();
    const auto handleError = [=](const CardPaymentError &error) {
        const auto &earlierPaymentFault = error.pendingNonCardPaymentFault;
        const bool isEarlierPaymentPending = PendingRequest::isPendingFault(earlierPaymentFault);
        if (!isEarlierPaymentPending)
            return failed(error);
        const auto handleMessageClosed = [=](TheAlert::Button) { failed(error); };
        QWidget *const noParent = nullptr;
        MivoUtil::showFaultMessage(earlierPaymentFault, noParent, {cardPayments, handleMessageClosed});
    };
    cardPayments->executeAndPostPayment(payment, done, {cardPayments, handleError}, entry);
}

Callback<QString> CardEntry::createErrorAlertHandler()
{
    return {CardPayments::instance(), [](const QString &error) {
                if (!error.isEmpty())
                    TheAlert::show(error);
            }};
}

// Whether the payment takes money from a guest's card, or holds an amount on it, for the guest's folio.
static bool chargesGuestOfStay(const CardPayment &payment)
{
    const bool isForReceivableAccount = payment.line && payment.line->isReceivableLine();
    if (payment.isSale || isForReceivableAccount)
        return false;
    const bool isPayment = payment.line && payment.line->pay > Money(0); // otherwise a refund
    return isPayment || payment.isNewHold();
}

// Calls `proceed` only if the guest hasn't checked out or still has open charges. A colleague may have checked the
// guest out meanwhile, and then the card must not be charged.
static void ensureGuestCanStillPay(const CardPayment &payment, const Callback<> &proceed,
                                   const Callback<QString> &failed)
{
    if (!chargesGuestOfStay(payment))
        return proceed();
    // A callback that is created from another one, such as `failed`, has the same owner.
    const Callback<Fault> reportFault{failed, [failed](const Fault &fault) { failed(faultText(fault)); }};
    const auto checkFolio = [=](const QList<Account> &openLines) {
        const bool hasChargesAfterCheckOut = !openLines.isEmpty();
        if (hasChargesAfterCheckOut) // the guest can still pay them
            proceed();
        else
            failed(Language::text("card_guest_left"));
    };
    const auto checkStay = [=](const std::optional<FMasterDto> &stay) {
        const QStringList payingStatuses{StaySta::IN_HOUSE, StaySta::RESERVED, StaySta::LEFT_ACCOUNT_OPEN};
        if (stay && payingStatuses.contains(stay->masterBase.sta))
            return proceed();
        const bool onlyThisRoom = true, onlyOpenLines = true;
        AccountFacadeService::listAccountByAccnt(payment.accnt(), onlyThisRoom, onlyOpenLines, {proceed, checkFolio},
                                                 reportFault);
    };
    StayDesk::load(payment.accnt(), {proceed, checkStay}, reportFault);
}

static CardPaymentError createErrorBeforePayment(const QString &text)
{
    return {.text = text, .code = CardPaymentError::ProgramError};
}

static void payWithEntryMethod(const CardPayment &payment, const CardPaymentEntryMethod &entry,
                               const Callback<CardPayment> &done, const Callback<CardPaymentError> &failed)
{
    const auto pay = [=] { startTerminalPayment(payment, entry, done, failed); };
    const bool isAlreadyCharged = entry.mode != EntryMode::ChargeAtTerminal;
    if (isAlreadyCharged)
        return pay();
    auto *cardPayments = CardPayments::instance();
    const auto reportError = [failed](const QString &error) { failed(createErrorBeforePayment(error)); };
    ensureGuestCanStillPay(payment, {cardPayments, pay}, {cardPayments, reportError});
}

static void promptEntryModeAndPay(const CardPayment &payment, const Callback<CardPayment> &done,
                                  const Callback<CardPaymentError> &failed)
{
    auto *cardPayments = CardPayments::instance();
    const auto pay = [=](const CardPaymentEntryMethod &entry) { payWithEntryMethod(payment, entry, done, failed); };
    const auto handleCancelled = [failed] { failed(createErrorBeforePayment(Language::text("card_given_up"))); };
    CardEntry::promptEntryMode(payment, {cardPayments, pay}, {cardPayments, handleCancelled});
}

static void resolvePendingPaymentsAndPay(const CardPayment &payment, const Callback<CardPayment> &done,
                                         const Callback<CardPaymentError> &failed)
{
    auto *cardPayments = CardPayments::instance();
    const auto pay = [=] { promptEntryModeAndPay(payment, done, failed); };
    const auto reportPending = [failed](const QString &error) {
        failed({.text = error, .mayHaveChangedAmountDue = true}); // the pending payment may have been posted
    };
    CardEntry::ensureNoCardPaymentPending({payment.accnt()}, {cardPayments, pay}, {cardPayments, reportPending});
}

void CardEntry::makePayment(const CardPayment &payment, const Callback<CardPayment> &done,
                            const Callback<CardPaymentError> &failed)
{
    const auto pay = [=] { resolvePendingPaymentsAndPay(payment, done, failed); };
    // The cashier's books only have to be open if a folio line is posted. Held amounts have no line, and neither have
    // the refunds of a reversed settlement.
    if (!payment.line)
        return pay();
    auto *cardPayments = CardPayments::instance();
    const auto reportBooksClosed = [failed](const QString &error) { failed(createErrorBeforePayment(error)); };
    checkCashierBooksAreOpen({cardPayments, pay}, {cardPayments, reportBooksClosed});
}

// Asks the user to find out from the terminal's receipts whether the card was charged. Passes the answer to `answered`,
// or calls `postponed` if the user can't tell yet.
static void askIfCardWasCharged(const QString &error, const std::function<void(bool wasCharged)> &answered,
                                const std::function<void()> &postponed)
{
    constexpr auto wait = TheAlert::CANCEL, itWentThrough = TheAlert::YES, itDidNot = TheAlert::NO;
    const auto handleAnswer = [=](TheAlert::Button pressed) {
        if (pressed == wait)
            postponed();
        else
            answered(pressed == itWentThrough);
    };
    QWidget *const noParent = nullptr;
    TheAlert::show(error + u'\n' + Language::text("card_unknown_slip"), Language::text("card_how_title"),
                   itWentThrough | itDidNot | wait, noParent, {CardPayments::instance(), handleAnswer},
                   {.defaultButtonFlag = wait,
                    .cancelLabel = Language::text("card_unknown_wait"),
                    .yesLabel = Language::text("card_was_charged"),
                    .noLabel = Language::text("card_was_not_charged")});
}

void CardEntry::ensureNoCardPaymentPending(const QList<Num> &accounts, const Callback<> &proceed,
                                           const Callback<QString> &failed)
{
    auto *cardPayments = CardPayments::instance();
    const auto handlePending = [=](const CardPaymentError &error) {
        const auto paymentNumber = error.unresolvedPaymentNumber;
        const bool canUserResolvePayment = !paymentNumber.isEmpty();
        if (!canUserResolvePayment)
            return failed(error.text);
        const auto stop = [failed] {
            const QString errorAlreadyShown;
            failed(errorAlreadyShown);
        };
        const auto storeOutcome = [=](bool wasCharged) {
            // The answer isn't accepted if the outcome has become known during the question.
            const bool isAnswerAccepted = cardPayments->setOutcomeReportedByUser(paymentNumber, wasCharged);
            const bool mayBalanceHaveChanged = wasCharged || !isAnswerAccepted;
            if (mayBalanceHaveChanged)
                stop(); // the caller has to fetch the balance first
            else
                ensureNoCardPaymentPending(accounts, proceed, failed); // another payment may be pending
        };
        askIfCardWasCharged(error.text, storeOutcome, stop);
    };
    cardPayments->ensureNoPendingPayments(accounts, proceed, {cardPayments, handlePending});
}

void CardEntry::ensureNoPaymentOfAnyKindPending(const QList<Num> &accounts, const Callback<> &proceed,
                                                const Callback<QString> &failed)
{
    auto *cardPayments = CardPayments::instance();
    const auto handlePending = [=](const Fault &fault) {
        const auto reportError = [=] { failed(faultText(fault)); };
        const bool canUserRetry = bool(fault.retry);
        QWidget *const noParent = nullptr;
        if (canUserRetry) // this message has a button for it
            MivoUtil::showFaultMessage(fault, noParent, {cardPayments, [=](TheAlert::Button) { reportError(); }});
        else
            reportError();
    };
    const auto checkOtherPayments = [=] {
        Deposits::ensureNoPendingPayment(accounts, proceed, {cardPayments, handlePending});
    };
    ensureNoCardPaymentPending(accounts, {cardPayments, checkOtherPayments}, failed);
}

static QString payerName(const CardPayment &payment)
{
    const auto account = payment.accnt();
    const bool isRefundOfPostedSale = !account.hasValue(); // it is stored without an account
    if (isRefundOfPostedSale || payment.isSale)
        return Language::text("now_pay_acc"); // "Shop sale"
    const auto &roomAndGuest = payment.room;
    return roomAndGuest.isEmpty() ? account.toString() : roomAndGuest;
}

// Returns the key of the text that tells the user how an interrupted payment has ended.
static const char *resolvedPaymentTextKey(const CardPayment &payment, bool isPosted)
{
    if (!isPosted)
        return "card_never_charged";
    const bool isReversal = !payment.undone.isEmpty(); // the id of the reversed payment
    if (isReversal)
        return "card_sale_stands"; // the card has its money back, but the sale still has to be reversed
    const bool isSalePayment = payment.isSale && payment.line->pay > Money(0);
    if (!isSalePayment)
        return "card_settled";
    const bool isSalePosted = payment.line->closeId > 0;  // posting a sale also settles it
    return isSalePosted ? "card_settled" : "card_unsold"; // the second one says that only the payment was posted
}

static QString cardNoticeId(const CardPayment &payment) { return "card " + payment.number(); }

static void showCardPaymentNotice(const CardPayment &payment, const char *text, const QString &error = {},
                                  const QList<NoticeBar::Answer> &answers = {})
{
    NoticeBar::showNotice(cardNoticeId(payment), Language::text(text, payment.description(), payerName(payment), error),
                          answers, NoticeBar::MoneyOrBusinessDay);
}

static void showResolvedCardPayment(const CardPayment &payment, bool isPosted)
{
    auto *cardPayments = CardPayments::instance();
    NoticeBar::removeNotice(CardEntry::failedDepositNoticeId(payment.accnt())); // the new notice replaces it
    // After that, the user isn't warned about a second payment of the same amount.
    const Callback<> markAsSeen{cardPayments, [=] { cardPayments->markPaymentAsSeen(payment); }};
    const QString noError;
    showCardPaymentNotice(payment, resolvedPaymentTextKey(payment, isPosted), noError, {{"okLabel", markAsSeen}});
    const QList<Num> noLinesToSelect;
    EventLocator::dispatchEvent(EventTypes::DATAGRID_REFRESH, noLinesToSelect); // reloads the open folio
}

// The server also rejects payments while the cashier's books are closed. The payment then only has to wait.
static void showRejectedPosting(const CardPayment &payment, const QString &error)
{
    auto *cardPayments = CardPayments::instance();
    const Callback<> discardPayment{cardPayments, [=] { cardPayments->deleteStoredPayments({payment}); }};
    const auto showRejection = [=] {
        showCardPaymentNotice(payment, "card_refused", error,
                              {{"okLabel"}, {"card_undone" /* "Undone at the terminal" */, discardPayment}});
    };
    const auto showWaiting = [=](const QString &closed) { showCardPaymentNotice(payment, "card_waits", closed); };
    checkCashierBooksAreOpen({cardPayments, showRejection}, {cardPayments, showWaiting});
}

void resolveInterruptedCardPayments()
{
    auto *cardPayments = CardPayments::instance();
    const auto &loginCompleted = EventTypes::SYNC_SUCCESS; // the code tables are up to date
    EventLocator::listen(loginCompleted, cardPayments, [cardPayments] { cardPayments->retryNextPendingPayment(); });
    QObject::connect(cardPayments, &CardPayments::paymentOutcomeUnknown, cardPayments,
                     [](const CardPayment &payment, const QString &error) {
                         const QList<NoticeBar::Answer> noAnswers;
                         NoticeBar::showNotice(cardNoticeId(payment), payerName(payment) + ": " + error, noAnswers,
                                               NoticeBar::MoneyOrBusinessDay);
                     });
    QObject::connect(cardPayments, &CardPayments::paymentFinished, cardPayments,
                     [](const CardPayment &payment) { NoticeBar::removeNotice(cardNoticeId(payment)); });
    QObject::connect(cardPayments, &CardPayments::pendingPaymentResolved, cardPayments, showResolvedCardPayment);
    QObject::connect(cardPayments, &CardPayments::postingRejected, cardPayments, showRejectedPosting);
}
