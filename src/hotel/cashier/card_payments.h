#pragma once

#include "base/callback.h"
#include "hotel/cashier/card_payment.h"
#include "local/store/sealed_store.h"
#include "remote/fault.h"

#include <QTimer>

struct CardPaymentError
{
    QString text;
    QString code{};              // of the terminal, or "XX"
    bool isPending = false;      // what is owed has to be asked for again
    QString unresolvedPayment{}; // the number of the payment that nobody knows of
    Fault pendingRequestFault{}; // of a payment in another way that may still arrive

    // "无法交易-XX", "Card payment failed XX"
    QString titleWithCode(const QString &title) const { return title + (title.endsWith(u'-') ? "" : " ") + code; }
};

// A terminal may have done its work without this program: then the payment is found by its number, or entered.
struct CardPaymentEntry
{
    enum Mode { AtTerminal, QueryStatus, Manual } mode = AtTerminal;
    PosSt st{};
    QString slipNumber{}; // the number of what the guest signed
};

// Payments by card belong to the program, not to a screen: closing the form, the lock, a lost session and the end of
// the program leave them alone. Each is written down before the terminal hears of it, and until it is in the books.
class CardPayments : public QObject
{
    Q_OBJECT

public:
    static CardPayments *instance();

    // The answer's line has its id. While it isn't known what became of an earlier payment of the account, that is
    // found out first, and nothing else is charged.
    void execute(const CardPayment &payment, const Callback<CardPayment> &done,
                 const Callback<CardPaymentError> &failed, const CardPaymentEntry &entry = {});
    // Before anything else is paid for these accounts, or their guests leave: `free` is called unless an earlier
    // payment by card has arrived just now, or still may.
    void ensureNonePending(const QList<Num> &accounts, const Callback<> &free,
                           const Callback<CardPaymentError> &failed);
    // Somebody has looked at the terminal's slips, as it doesn't answer itself. Answers false when it is known by now.
    bool resolveUnknownPayment(const QString &unknown, bool wasCharged);
    // Whoever sells now takes what arrives late for this sale. Nobody does without a reply.
    void beginSale(const Callback<CardPayment> &late);
    // What is still open, after a login and again later.
    void retryPending();
    int pendingCount() const;
    // Whether such a payment, or such an amount to hold, may still turn out to be taken.
    bool hasPendingPayment(Num account, Money amount) const;
    // What a card has paid when nobody waited for it any longer, such as before the program ended, may be taken once
    // more by who hasn't heard. Whoever begins the same for the account is asked once, with this question. Who gives as
    // much back knows of it.
    QString duplicateWarning(Num account, Money amount);
    void acknowledge(const CardPayment &payment);
    bool isBusy() const { return terminal != nullptr; }

    // The payments of these accounts went into a settlement, or only these lines: the hotel hears which held amounts
    // and slips belong to it.
    void linkToSettlement(const QList<Num> &accounts, Num closeId, const QList<Num> &lines = {});
    // The same for payments that were posted with a sale.
    void linkSaleToSettlement(const QList<CardPayment> &payments, Num closeId);
    // Those that were taken for a sale which doesn't come about, with what gave them back.
    void discardPayments(const QList<CardPayment> &payments);
    // A slip that was signed later for a payment by card.
    void attachSignedSlip(const Account &line, const QString &slip, const Callback<> &done,
                          const Callback<CardPaymentError> &failed);

    static inline std::chrono::milliseconds retryInterval{15000};

Q_SIGNALS:
    // What nobody awaited any longer is in the books, or the terminal never did it.
    void resolved(const CardPayment &payment, bool posted);
    // It isn't known whether the terminal did it, and whoever is at the desk now hasn't heard.
    void outcomeUnknown(const CardPayment &payment, const QString &why);
    // It is known now what became of it, whoever hears of that.
    void finished(const CardPayment &payment);
    // The terminal did it, and the hotel doesn't take it any more.
    void postingRejected(const CardPayment &payment, const QString &why);

private:
    struct Caller
    {
        Callback<CardPayment> done;
        Callback<CardPaymentError> failed;
        std::shared_ptr<SealedStore::Claim> claim{}; // the payment, until it is known or waits
    };
    CardPayments();
    void start(CardPayment payment, const CardPaymentEntry &entry, Caller caller);
    bool sendToTerminal(const QString &taCode, const QString &operation, const PosSt &asked,
                        IPosMisService::Answer answer);
    void runTerminalOperation(CardPayment payment, bool again, const Caller &caller);
    void recordAtHotel(const CardPayment &payment, bool again, const Caller &caller);
    void postPayment(const CardPayment &payment, bool again, const Caller &caller);
    void scheduleRetry(const CardPayment &payment, const Fault &fault, const Caller &caller);
    void leavePending(const CardPaymentError &why, const Caller &caller);
    void finish(const CardPayment &payment, const std::optional<CardPaymentError> &why, const Caller &caller);
    void notifyResolved(const CardPayment &payment, bool isPosted);
    void reportSettlements();

    std::unique_ptr<IPosMisService> terminal;                         // while it works
    QHash<QString, std::shared_ptr<SealedStore::Claim>> awaitingPost; // their callers are about to post them
    QSet<QString> currentSalePayments;                                // were taken for what is being sold
    Callback<CardPayment> lateSalePayment;
    QSet<QString> reportedFailures; // who has heard of which one that was refused, or is unclear
    int nextPending = 0;            // each has its own, so that none holds up the others
    QTimer retryTimer;
};
