#pragma once

#include "base/reply.h"
#include "hotel/cashier/card_payment.h"
#include "local/store/kept.h"
#include "remote/fault.h"

#include <QTimer>

struct CardFault
{
    QString text;
    QString code{};      // of the terminal, or "XX"
    bool isOpen = false; // what is owed has to be asked for again
    QString unknown{};   // the number of the payment that nobody knows of
    Fault earlier{};     // of a payment in another way that may still arrive

    // "无法交易-XX", "Card payment failed XX"
    QString titled(const QString &title) const { return title + (title.endsWith(u'-') ? "" : " ") + code; }
};

// A terminal may have done its work without this program: then the payment is found by its number, or entered.
struct CardEntered
{
    enum Way { AtTerminal, AskAgain, ByHand } way = AtTerminal;
    PosSt st{};
    QString slip{}; // the number of what the guest signed
};

// Payments by card belong to the program, not to a screen: closing the form, the lock, a lost session and the end of
// the program leave them alone. Each is written down before the terminal hears of it, and until it is in the books.
class CardPayments : public QObject
{
    Q_OBJECT

public:
    static CardPayments *desk();

    // The answer's line has its id. While it isn't known what became of an earlier payment of the account, that is
    // found out first, and nothing else is charged.
    void take(const CardPayment &payment, const Reply<CardPayment> &done, const Reply<CardFault> &failed,
              const CardEntered &entry = {});
    // Before anything else is paid for these accounts, or their guests leave: `free` is called unless an earlier
    // payment by card has arrived just now, or still may.
    void afterEarlier(const QList<Num> &accounts, const Reply<> &free, const Reply<CardFault> &failed);
    // Somebody has looked at the terminal's slips, as it doesn't answer itself. Answers false when it is known by now.
    bool decide(const QString &unknown, bool wasCharged);
    // Whoever sells now takes what arrives late for this sale. Nobody does without a reply.
    void sell(const Reply<CardPayment> &late);
    // What is still open, after a login and again later.
    void goOn();
    int waiting() const;
    // Whether such a payment, or such an amount to hold, may still turn out to be taken.
    bool mayTake(Num account, Money amount) const;
    // What a card has paid when nobody waited for it any longer, such as before the program ended, may be taken once
    // more by who hasn't heard. Whoever begins the same for the account is asked once, with this question. Who gives as
    // much back knows of it.
    QString askOfLike(Num account, Money amount);
    void heard(const CardPayment &payment);
    bool isBusy() const { return terminal != nullptr; }

    // The payments of these accounts went into a settlement, or only these lines: the hotel hears which held amounts
    // and slips belong to it.
    void closed(const QList<Num> &accounts, Num closeId, const QList<Num> &lines = {});
    // The same for payments that were posted with a sale.
    void sold(const QList<CardPayment> &payments, Num closeId);
    // Those that were taken for a sale which doesn't come about, with what gave them back.
    void dropped(const QList<CardPayment> &payments);
    // A slip that was signed later for a payment by card.
    void sign(const Account &line, const QString &slip, const Reply<> &done, const Reply<CardFault> &failed);

    static inline std::chrono::milliseconds retryAfter{15000};

Q_SIGNALS:
    // What nobody awaited any longer is in the books, or the terminal never did it.
    void settled(const CardPayment &payment, bool posted);
    // It isn't known whether the terminal did it, and whoever is at the desk now hasn't heard.
    void unclear(const CardPayment &payment, const QString &why);
    // It is known now what became of it, whoever hears of that.
    void ended(const CardPayment &payment);
    // The terminal did it, and the hotel doesn't take it any more.
    void refused(const CardPayment &payment, const QString &why);

private:
    struct Caller
    {
        Reply<CardPayment> done;
        Reply<CardFault> failed;
        std::shared_ptr<Kept::Claim> claim{}; // the payment, until it is known or waits
    };
    CardPayments();
    void begin(CardPayment payment, const CardEntered &entry, Caller caller);
    bool ask(const QString &taCode, const QString &operation, const PosSt &asked, IPosMisService::Answer answer);
    void operate(CardPayment payment, bool again, const Caller &caller);
    void book(const CardPayment &payment, bool again, const Caller &caller);
    void post(const CardPayment &payment, bool again, const Caller &caller);
    void tellLater(const CardPayment &payment, const Fault &fault, const Caller &caller);
    void wait(const CardFault &why, const Caller &caller);
    void finish(const CardPayment &payment, const std::optional<CardFault> &why, const Caller &caller);
    void tellSettled(const CardPayment &payment, bool isPosted);
    void tellClosed();

    std::unique_ptr<IPosMisService> terminal;             // while it works
    QHash<QString, std::shared_ptr<Kept::Claim>> awaited; // their callers are about to post them
    QSet<QString> ofSale;                                 // were taken for what is being sold
    Reply<CardPayment> late;
    QSet<QString> told; // who has heard of which one that was refused, or is unclear
    int turn = 0;       // each has its own, so that none holds up the others
    QTimer later;
};
