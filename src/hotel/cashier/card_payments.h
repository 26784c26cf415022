#pragma once

#include "base/reply.h"
#include "hotel/cashier/card_terminal.h"
#include "hotel/folio/folio.h"
#include "remote/fault.h"

#include <QTimer>

// A payment by card on its way from the terminal to the folio.
struct CardPayment : Record
{
    Q_GADGET
    PART(PosSt, st)
    PART(Account, line)
    FIELD(bool, charged) // the terminal has said so
};

// A terminal may have done its work without this program: then the payment is found by its number, or entered.
struct CardEntered
{
    enum Way { AtTerminal, AskAgain, ByHand } way = AtTerminal;
    PosSt st{};
};

// Payments by card belong to the program, not to a screen: closing the form, the lock, a lost session and the end of
// the program leave them alone. Each is written down before the terminal hears of it, and until it is on the folio.
class CardPayments : public QObject
{
    Q_OBJECT

public:
    static CardPayments *desk();

    using Entry = CardEntered;

    // Charges the card and posts the line; a line with a negative payment gives the amount back. While it isn't known
    // what became of an earlier payment of the account, that is found out first, and nothing else is charged.
    void take(const Account &line, const Reply<Num> &posted, const Reply<QString> &failed, const Entry &entry = {});
    // What is still open, after a login and again later.
    void goOn();
    int waiting() const;

    static inline std::chrono::milliseconds retryAfter{15000};

Q_SIGNALS:
    // A payment that nobody awaited any longer is on the folio, or was never charged.
    void settled(const Account &line, bool posted);

private:
    struct Caller
    {
        Reply<Num> posted;
        Reply<QString> failed;
    };
    CardPayments();
    void operate(CardPayment payment, bool again, const Caller &caller);
    void post(const CardPayment &payment, bool again, const Caller &caller);
    void finish(const CardPayment &payment, Num line, const QString &why, const Caller &caller);

    std::unique_ptr<IPosMisService> terminal; // while it works
    QTimer later;
};
