#pragma once

#include "base/callback.h"
#include "hotel/cashier/card_payment.h"
#include "local/store/sealed_store.h"
#include "remote/fault.h"

#include <QTimer>

struct CardPaymentError
{
    static constexpr QLatin1String ProgramError{"XX"}; // `code` of an error that isn't from the terminal
    QString text;
    QString code{}; // the terminal's return code, or ProgramError; may be empty
    // A payment was posted meanwhile, or still may be. The caller has to fetch the amount due again.
    bool mayHaveChangedAmountDue = false;
    // Set if it is unknown whether the terminal has charged the card. The user can look at its printed slips, and then
    // report the outcome with this number: see CardPayments::setOutcomeReportedByUser().
    QString unresolvedPaymentNumber{};
    // The fault of an earlier payment without a card, such as a cash deposit whose reply got lost. No card is charged
    // until the outcome of that payment is known.
    Fault pendingNonCardPaymentFault{};

    // Returns a title such as "Card payment failed XX". The Chinese title already ends with a separator: "无法交易-XX".
    QString titleWithCode(const QString &title) const { return title + (title.endsWith(u'-') ? "" : " ") + code; }
};

// How a card payment is entered. Usually, this program sends the amount to the terminal. If the card was already
// charged at the terminal alone, the user either enters the payment's number to query the terminal, or enters all of
// its data.
struct CardPaymentEntryMethod
{
    enum Mode { ChargeAtTerminal, QueryStatus, EnterAlreadyChargedPayment } mode = ChargeAtTerminal;
    PosSt terminalDataTypedByUser{}; // not for ChargeAtTerminal
    // Number of the slip that the guest has signed.
    QString slipNumber{};
};

// Executes card payments and posts them to the guest's account. A payment continues if its form is closed, if the
// session is lost, and even after a restart of the program, because it is stored on this workstation until it is
// posted.
class CardPayments : public QObject
{
    Q_OBJECT

public:
    static CardPayments *instance();

    // Charges the card and posts the payment. Passes the payment to `done`, with the id of its account line. If it is
    // still unknown whether an earlier payment for the account has succeeded, that one is clarified first, and no card
    // is charged until then.
    void executeAndPostPayment(const CardPayment &payment, const Callback<CardPayment> &done,
                               const Callback<CardPaymentError> &failed, const CardPaymentEntryMethod &entry = {});
    // To be called before these accounts are paid in another way, or checked out. Earlier card payments for them may be
    // unfinished, so they are completed first. If one of these payments was posted, or may still be, the amount due
    // changes, and `failed` is called. Otherwise calls `proceed`.
    void ensureNoPendingPayments(const QList<Num> &accounts, const Callback<> &proceed,
                                 const Callback<CardPaymentError> &failed);
    // To be called if the terminal doesn't reply, and the user has looked at its printed slips to find out whether the
    // card was charged. Returns false if the outcome of the payment is already known.
    bool setOutcomeReportedByUser(const QString &paymentNumber, bool wasCharged);
    // Starts a new ArticleSale. A payment for it may still succeed after executeAndPostPayment() has reported an error.
    // Such a payment is passed to `onLatePayment`, which can post it with the sale. Without this callback, it is posted
    // separately.
    void prepareForNewArticleSale(const Callback<CardPayment> &onLatePayment);
    // Continues with payments that aren't posted yet. Called after each login, and then by a timer.
    void retryNextPendingPayment();
    int pendingCount() const; // of payments that aren't posted yet
    bool hasPendingPayment(Num account, Money amount) const;
    // Returns a question for the user if the guest may be about to pay twice: a card was already charged with the same
    // amount, but only after the form had shown an error or was closed. Returns an empty string if there is no such
    // payment, or if the user was already asked about it.
    QString takeDuplicatePaymentWarning(Num account, Money amount);
    // To be called if the user has seen that the payment has succeeded. takeDuplicatePaymentWarning() no longer
    // mentions it then.
    void markPaymentAsSeen(const CardPayment &payment);

    // To be called after a settlement of these accounts, or of only some of their lines. Links the signed slips and the
    // pre-authorisations of their card payments with the settlement.
    void linkSlipsToSettlement(const QList<Num> &accounts, Num closeId, const QList<Num> &lines = {});
    void linkPaymentsToSettlement(const QList<CardPayment> &payments, Num closeId);
    // To be called if the user cancels a sale: deletes its stored payments and their refunds.
    void deleteStoredPayments(const QList<CardPayment> &payments);
    // Links the signed slip with the number `slip` to its card payment. Needed if the guest has signed it after the
    // payment was posted.
    void attachSignedSlip(const Account &line, const QString &slip, const Callback<> &done,
                          const Callback<CardPaymentError> &failed);

    static inline std::chrono::milliseconds retryInterval{15000};

Q_SIGNALS:
    // The outcome of a payment has become known after executeAndPostPayment() had reported an error, or after a
    // restart. If it wasn't posted, the card wasn't charged.
    void pendingPaymentResolved(const CardPayment &payment, bool isPosted);
    // It is unknown whether the card was charged. Emitted once for each payment and user.
    void paymentOutcomeUnknown(const CardPayment &payment, const QString &why);
    // Emitted for every payment as soon as its outcome is known, even if the card wasn't charged. Used to remove the
    // notices about it.
    void paymentFinished(const CardPayment &payment);
    // The terminal has charged the card, but the server refuses to post the payment to the account.
    void postingRejected(const CardPayment &payment, const QString &why);

private:
    // The callbacks of the form that has started the payment. They are empty if nobody waits for the result, because
    // the payment is continued in the background.
    struct PaymentCallbacks
    {
        Callback<CardPayment> done;
        Callback<CardPaymentError> failed;
        // Prevents other processes from handling the payment at the same time.
        std::shared_ptr<SealedStore::ValueLock> interprocessPaymentLock{};
    };
    // MayAlreadyBeProcessed: before the payment is sent, the terminal or the server is asked whether it already has it.
    // Used for retries, and for payments that the user has made at the terminal without this program.
    enum Attempt { FirstAttempt, MayAlreadyBeProcessed };
    CardPayments();
    void ensureNoPendingNonCardPayment(const CardPayment &next, const Callback<> &proceed,
                                       const Callback<CardPaymentError> &failed);
    bool isPostedWithItsSale(const CardPayment &pending) const;
    void reportEarlierPayment(const CardPayment &earlier, const Callback<CardPaymentError> &failed);
    // The steps of a payment: the terminal charges the card, the server stores the new state of the pre-authorisation,
    // and then the payment is posted.
    void beginPayment(CardPayment payment, const CardPaymentEntryMethod &entry, PaymentCallbacks caller);
    void recordAlreadyChargedPayment(CardPayment payment, const CardPaymentEntryMethod &entry,
                                     const PaymentCallbacks &caller);
    void resumePayment(const CardPayment &payment, const PaymentCallbacks &caller);
    // Returns false if there is no terminal for the payment code.
    bool sendToTerminal(const QString &taCode, const QString &operation, const PosSt &request,
                        IPosMisService::CardTerminalOutcomeHandler answer);
    void runTerminalOperation(CardPayment payment, Attempt attempt, const PaymentCallbacks &caller);
    void handleTerminalOutcome(CardPayment payment, Attempt attempt, const PaymentCallbacks &caller,
                               IPosMisService::CardTerminalOutcome outcome, const PosSt &result, QString why);
    void reportUnknownOutcome(const CardPayment &payment, const QString &why, const PaymentCallbacks &caller);
    void sendTerminalResultToServer(const CardPayment &payment, Attempt attempt, const PaymentCallbacks &caller);
    Callback<Fault> createRetryHandler(const CardPayment &payment, const PaymentCallbacks &caller);
    void markTransactionReversed(const CardPayment &payment, const PaymentCallbacks &caller);
    void sendHoldAndPostPaymentLine(const CardPayment &payment, Attempt attempt, const PaymentCallbacks &caller);
    void postPaymentLine(const CardPayment &payment, Attempt attempt, const PaymentCallbacks &caller);
    Callback<CardPayment> callbackPostingWithSale(const CardPayment &payment, const PaymentCallbacks &caller) const;
    void postPaymentLineUnlessFound(const CardPayment &payment, const QList<Account> &folio,
                                    const Callback<CardPayment> &postWithSale, const PaymentCallbacks &caller);
    void sendPaymentLine(const CardPayment &payment, const Callback<CardPayment> &postWithSale,
                         const PaymentCallbacks &caller);
    void finishPostedPayment(CardPayment payment, Num lineId, Num settlement, const PaymentCallbacks &caller);
    void retryAfterServerFault(const CardPayment &payment, const Fault &fault, const PaymentCallbacks &caller);
    void reportErrorAndRetryLater(const CardPaymentError &why, const PaymentCallbacks &caller);
    void finishPayment(const CardPayment &payment, const PaymentCallbacks &caller,
                       const std::optional<CardPaymentError> &error = {});
    void notifyResolved(const CardPayment &payment, bool isPosted);
    void sendSlipSettlementLinks();

    std::unique_ptr<IPosMisService> activeTerminal; // set while an operation is in progress
    // Locks of the payments that their callers are going to post together with a sale, by payment number.
    QHash<QString, std::shared_ptr<SealedStore::ValueLock>> interprocessLocksOfSalePayments;
    QSet<QString> currentSalePaymentNumbers; // all payments that were started for the current sale
    Callback<CardPayment> onLateSalePayment;
    // Errors that were already shown. Each text contains the payment's number and the user, because each user is
    // notified once.
    QSet<QString> reportedFailures;
    int startedRetryCount = 0; // selects the payment that is retried next, so that all of them get their turn
    QTimer retryTimer;         // until retryNextPendingPayment()
};
