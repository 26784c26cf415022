#include "hotel/cashier/card_payments.h"

#include "base/date_utils.h"
#include "base/language.h"
#include "hotel/folio/deposits.h"
#include "hotel/folio/folio_service.h"
#include "hotel/staff/session.h"
#include "hotel/system/underway.h"
#include "local/kept.h"
#include "remote/background.h"

#include <QCoreApplication>

#include "moc_card_payments.cpp"

RECORDS(CardPayment)

namespace {

QString owner() { return keptHere("card payments"); }

QList<CardPayment> kept()
{
    QList<CardPayment> all;
    for (const auto &row : Kept::all(owner()))
        all.append(toRecord<CardPayment>(row));
    return all;
}

void keep(const CardPayment &payment) { Kept::keep(owner(), payment.st->creditNo, QVariant::fromValue(payment)); }

// The hotel's computer reads these fields; screens hide the card's number.
QString remarkOf(const PosSt &st)
{
    return "A:" + QStringList{st.cardNo,  st.transDate.mid(4, 4), st.referNo, st.name,   st.idno,
                              st.channel, st.validDate,           "",         st.amount, st.transDate}
                      .join(u';');
}

bool isSame(const Account &a, const Account &b)
{
    return a.taCode == b.taCode && a.pay == b.pay && DateUtils::datetimeCompare(a.genDate, b.genDate) == 0;
}

} // namespace

CardPayments *CardPayments::desk()
{
    static QPointer<CardPayments> desk;
    if (!desk)
        desk = new CardPayments;
    return desk;
}

CardPayments::CardPayments()
    : QObject(QCoreApplication::instance())
{
    later.setSingleShot(true);
    connect(&later, &QTimer::timeout, this, &CardPayments::goOn);
}

int CardPayments::waiting() const { return int(kept().size()); }

void CardPayments::take(const Account &line, const Reply<Num> &posted, const Reply<QString> &failed, const Entry &entry)
{
    if (terminal)
        return failed(Language::text("card_terminal_busy"));
    for (const auto &open : kept())
        if (open.line->accnt == line.accnt) {
            const auto amount = open.line->pay.toString();
            const Reply<Num> arrived{
                this, [=](Num) { failed(LanguageUtil::getMessage(Language::text("deposit_arrived"), amount)); }};
            const Reply<QString> gone{this, [=, this](const QString &why) {
                                          // Never charged: the way is free.
                                          if (waiting() == 0)
                                              take(line, posted, failed, entry);
                                          else
                                              failed(why);
                                      }};
            return open.charged ? post(open, true, {arrived, gone}) : operate(open, true, {arrived, gone});
        }
    CardPayment payment;
    payment.line = line;
    payment.st = entry.st;
    payment.st->amount = Money::ofCents(std::abs(line.pay.cents())).toString();
    payment.st->channel = "G";
    payment.st->creditNo =
        QDateTime::currentDateTime().toString("yyyyMMddHHmmsszzz") + UserManager::getWorkStationId().toString();
    if (entry.way != Entry::ByHand)
        return operate(payment, entry.way == Entry::AskAgain, {posted, failed});
    payment.charged = true;
    payment.line->taRemark = remarkOf(*payment.st);
    keep(payment);
    post(payment, false, {posted, failed});
}

void CardPayments::operate(CardPayment payment, bool again, const Caller &caller)
{
    terminal = IPosMisService::of(payment.line->taCode);
    if (!terminal)
        return caller.failed(Language::text("card_no_terminal"));
    keep(payment);
    const auto answer = [=, this](IPosMisService::Outcome outcome, const PosSt &result, const QString &why) mutable {
        // Its own call is still under way there.
        QTimer::singleShot(0, this, [done = std::shared_ptr<IPosMisService>(std::move(terminal))] {});
        if (outcome == IPosMisService::Refused)
            return finish(payment, {}, why, caller);
        if (outcome == IPosMisService::Unknown) {
            if (!again)
                return operate(payment, true, caller);
            later.start(retryAfter);
            return caller.failed(LanguageUtil::getMessage(Language::text("card_unknown"), payment.st->amount, why));
        }
        payment.st = result;
        payment.charged = true;
        // The terminal's word counts.
        const Money done = result.amount.toDouble();
        payment.line->pay = payment.line->pay < Money(0) ? Money(0) - done : done;
        payment.line->taRemark = remarkOf(result);
        keep(payment);
        post(payment, again, caller);
    };
    if (again)
        terminal->retry(*payment.st, answer);
    else
        terminal->operate(payment.line->pay < Money(0) ? "consumeCancel" : "consumeLow", *payment.st, answer);
}

void CardPayments::post(const CardPayment &payment, bool again, const Caller &caller)
{
    const Unheard background;
    const Reply<Fault> failed{this, [=, this](const Fault &fault) {
                                  // The card is charged: the line is sent until it is there.
                                  if (const auto sent = Underway::of(Underway::subjectOf(fault));
                                      sent && !sent->mayArrive())
                                      sent->forget();
                                  later.start(retryAfter);
                                  caller.failed(LanguageUtil::getMessage(Language::text("card_not_posted"),
                                                                         payment.st->amount, faultText(fault)));
                              }};
    const auto send = [=, this] {
        Deposits::post(*payment.line, {this, [=, this](Num line) { finish(payment, line, {}, caller); }}, failed);
    };
    if (!again)
        return send();
    // An earlier attempt may have arrived, also that of a program that has ended since.
    AccountFacadeService::listAccountByAccnt(payment.line->accnt, true, false,
                                             {this,
                                              [=, this](const QList<Account> &lines) {
                                                  for (const auto &line : lines)
                                                      if (isSame(line, *payment.line))
                                                          return finish(payment, line.id, {}, caller);
                                                  send();
                                              }},
                                             failed);
}

void CardPayments::finish(const CardPayment &payment, Num line, const QString &why, const Caller &caller)
{
    Kept::forget(owner(), payment.st->creditNo);
    if (waiting() > 0 && !later.isActive())
        later.start(retryAfter);
    if (!caller.posted)
        Q_EMIT settled(*payment.line, line.isSet());
    else if (line.isSet())
        caller.posted(line);
    else
        caller.failed(why);
}

void CardPayments::goOn()
{
    const auto open = kept();
    if (terminal || open.isEmpty() || !UserManager::getUser())
        return;
    const auto payment = open.last();
    const Caller nobody{};
    payment.charged ? post(payment, true, nobody) : operate(payment, true, nobody);
}
