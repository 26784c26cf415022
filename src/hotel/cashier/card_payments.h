#pragma once

#include "base/reply.h"
#include "hotel/cashier/accredit.h"
#include "hotel/cashier/card_terminal.h"
#include "hotel/folio/folio.h"
#include "local/store/kept.h"
#include "remote/fault.h"

#include <QTimer>

// What a card terminal does for an account, on its way from the terminal to the hotel's books.
struct CardPayment : Record
{
    Q_GADGET
    FIELD(QString, operation) // see IPosMisService
    FIELD(QString, taCode)    // the payment code whose terminal works
    PART(PosSt, st)
    PART(Account, line)    // the payment; none while an amount is only held
    PART(Accredit, hold)   // what the card holds, or held until it was paid from there
    FIELD(bool, isSale)    // the caller posts it with what was sold, and calls sold()
    FIELD(bool, charged)   // the terminal has said so
    FIELD(bool, holdTold)  // and the hotel knows what became of the held amount
    FIELD(QString, undone) // a transaction of an earlier settlement that is taken back
    FIELD(QString, room)   // of who pays, for the notices
    FIELD(QDateTime, sent) // to the terminal

    // A line with a negative payment gives the amount back.
    static CardPayment of(const Account &line);
    // As much of a held amount as the line says. Where it was held without a terminal, that of the line's code takes
    // it.
    static CardPayment from(const Accredit &hold, Account line);
    static CardPayment holding(const Accredit &amount);
    // Gives back what a card paid on this folio, where it did: the terminal wants to know which. Chosen lines come
    // first. No payment gives back more than it has left; the rest is another refund.
    static CardPayment refund(const Account &line, const QList<Account> &folio, const QList<Num> &chosen = {});
    // Whether a terminal took it, under whichever code it stands in the books.
    static bool isAtTerminal(const Account &line);
    // Gives the amount back before it was posted.
    static CardPayment returning(const CardPayment &taken);
    // The card holds it no longer.
    static CardPayment releasing(const Accredit &hold);
    // Takes back what a card paid, as a row of CardReversal has it.
    static CardPayment undoing(const QVariant &transaction);

    // What the terminal did counts, not what it was asked for.
    void takeOver(const PosSt &result);
    // By what the terminal calls it, whoever has written down the rest. The slip of a refund may bear the number of its
    // payment.
    static bool isOneTransaction(const Account &a, const Account &b);

    // Until then the guest may still confirm it there, and the terminal knows of nothing yet.
    QDateTime openUntil() const { return sent.addMSecs(IPosMisService::patience.count()); }
    Num accnt() const { return line ? line->accnt : hold ? hold->accnt : Num(); }
    QString text() const; // "The refund of 80.00"
};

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
    // The terminal did it, and the hotel doesn't take it any more.
    void refused(const CardPayment &payment, const QString &why);

private:
    struct Caller
    {
        Reply<CardPayment> done;
        Reply<CardFault> failed;
        std::shared_ptr<Kept::Hold> held{}; // the payment, until it is known or waits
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
    void tellClosed();

    std::unique_ptr<IPosMisService> terminal;            // while it works
    QHash<QString, std::shared_ptr<Kept::Hold>> awaited; // their callers are about to post them
    QSet<QString> ofSale;                                // were taken for what is being sold
    Reply<CardPayment> late;
    QSet<QString> told; // who has heard of which one that was refused
    int turn = 0;       // each has its own, so that none holds up the others
    QTimer later;
};
