#include "hotel/cashier/card_payments.h"

#include "base/date_utils.h"
#include "base/rows.h"
#include "base/text/language.h"
#include "hotel/calls/underway.h"
#include "hotel/cashier/article_sale.h"
#include "hotel/cashier/card_slips_service.h"
#include "hotel/cashier/deposits.h"
#include "hotel/folio/folio_service.h"
#include "hotel/receivable/receivable_changes.h"
#include "hotel/staff/session.h"
#include "local/store/kept.h"
#include "remote/background.h"
#include "remote/patience.h"

#include <QCoreApplication>

#include "moc_card_payments.cpp"

namespace {

QString owner() { return keptHere("card payments"); }
QString slipOwner() { return keptHere("card slips"); }
QString paidOwner() { return keptHere("paid by card"); }
QString unheardOwner() { return keptHere("unheard by card"); }

QList<CardPayment> kept() { return asRecords<CardPayment>(Kept::all(owner())); }

bool isClaimed(const CardPayment &payment) { return Kept::isClaimed(owner(), payment.st->creditNo); }
std::shared_ptr<Kept::Claim> claim(const CardPayment &payment) { return Kept::claim(owner(), payment.st->creditNo); }

void keep(const CardPayment &payment) { Kept::keep(owner(), payment.st->creditNo, QVariant::fromValue(payment)); }

// Whoever has paid with a slip: nobody else does.
void keepPaid(const CardPayment &payment)
{
    if (payment.st->referNo.isEmpty())
        return;
    Kept::keep(paidOwner(), payment.st->referNo, payment.accnt().toDouble());
    const auto paid = Kept::versions(paidOwner());
    if (paid.size() > 500) // older slips aren't at hand
        Kept::forget(paidOwner(), paid.key(*std::min_element(paid.begin(), paid.end())));
}

bool isPaidElsewhere(const CardPayment &payment)
{
    const auto account = Kept::get(paidOwner(), payment.st->referNo);
    return account.isValid() && Num(account.toDouble()) != payment.accnt();
}

// What somebody may type again: neither a release nor what is in the books with its sale.
Money amountOf(const CardPayment &payment)
{
    if (!payment.line)
        return payment.hold && payment.hold->isNew() ? payment.hold->amount : Money(0);
    return payment.isSale && payment.line->closeId.orZero() > 0 ? Money(0) : payment.line->pay;
}

// What belongs to the settlement that the payment goes into, once there is one.
void keepSlips(const CardPayment &payment, Num closeId = {})
{
    if (payment.line)
        keepPaid(payment);
    const bool wasHeld = payment.hold.has_value();
    if (wasHeld || !payment.st->signId.isEmpty())
        Kept::keep(slipOwner(), payment.st->creditNo,
                   QVariantMap{{"accnt", payment.accnt().toDouble()},
                               {"line", payment.line ? payment.line->id.orZero() : 0},
                               {"accredit", wasHeld ? payment.hold->id.toString() : QString()},
                               {"sign", payment.st->signId},
                               {"closeId", closeId.orZero()}});
}

// By when it was begun.
bool isSame(const Account &a, const Account &b)
{
    return a.taCode == b.taCode && a.pay == b.pay && DateUtils::datetimeCompare(a.genDate, b.genDate) == 0;
}

// The hotel may hear twice what became of a payment. A lost answer would hold up whoever pays next until the connection
// ends; so it counts as a failure, and the hotel is told again later.
template <class... Answer>
std::pair<Reply<Answer...>, Reply<Fault>> inTime(const Reply<Answer...> &done, const Reply<Fault> &failed)
{
    auto *login = UserManager::whileLoggedIn();
    const auto open = std::make_shared<std::pair<Reply<Answer...>, Reply<Fault>>>(done, failed); // for the first word
    QTimer::singleShot(8 * silence, login, [waiting = std::weak_ptr(open)] {
        Fault lost;
        lost.kind = Fault::TimedOut;
        lost.faultString = standardText("Client.Error.RequestTimeout");
        if (const auto open = waiting.lock())
            std::exchange(*open, {}).second(lost);
    });
    return {{login, [open](const Answer &...answer) { std::exchange(*open, {}).first(answer...); }},
            {login, [open](const Fault &fault) { std::exchange(*open, {}).second(fault); }}};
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

bool CardPayments::mayTake(Num account, Money amount) const
{
    return std::ranges::any_of(kept(), [&](const CardPayment &open) {
        return open.accnt() == account && amount == Money(open.st->amount.toDouble());
    });
}

QString CardPayments::askOfLike(Num account, Money amount)
{
    QString question;
    for (const auto &number : Kept::versions(unheardOwner()).keys()) {
        const auto paid = toRecord<CardPayment>(Kept::get(unheardOwner(), number));
        const auto like = amountOf(paid);
        if (paid.accnt() != account || (like != amount && like != -amount))
            continue;
        heard(paid);
        const auto at = paid.line ? paid.line->genDate : paid.hold->createDatetime;
        if (like == amount)
            question = LanguageUtil::getMessage(Language::text(paid.isSale ? "card_unsold_alike" : "card_paid_alike"),
                                                paid.text(), at.toString(QStringLiteral("HH:mm")));
    }
    return question;
}

void CardPayments::heard(const CardPayment &payment) { Kept::forget(unheardOwner(), payment.st->creditNo); }

void CardPayments::take(const CardPayment &asked, const Reply<CardPayment> &done, const Reply<CardFault> &failed,
                        const CardEntered &entry)
{
    if (terminal)
        return failed({Language::text("card_terminal_busy"), "XX"});
    const Reply<> free{this, [=, this] { begin(asked, entry, {done, failed}); }};
    const Reply<Fault> unclear{this, [failed](const Fault &why) { failed({faultText(why), {}, true, {}, why}); }};
    const Reply<> others{this, [=] {
                             if (asked.line && asked.line->isReceivable())
                                 ReceivableChanges::afterEarlier(asked.accnt(), free, unclear);
                             else
                                 Deposits::afterEarlier({asked.accnt()}, free, unclear);
                         }};
    afterEarlier({asked.accnt()}, others, failed);
}

void CardPayments::afterEarlier(const QList<Num> &accounts, const Reply<> &free, const Reply<CardFault> &failed)
{
    for (const auto &open : kept()) {
        const bool isPosted = awaited.contains(open.st->creditNo) ||
                              (!terminal && open.isSale && (isClaimed(open) || ArticleSale::isUnderway()));
        if (!accounts.contains(open.accnt()) || isPosted) // with what is sold, or by another program
            continue;
        if (terminal)
            return failed({Language::text("card_terminal_busy"), "XX"});
        const auto claimed = claim(open);
        if (!claimed) { // the hotel is hearing of it, or another program asks, which may end
            later.start(retryAfter);
            return failed({LanguageUtil::getMessage(Language::text("taking_open"), open.text()), "XX"});
        }
        const Reply<CardPayment> arrived{
            this, [=, this](const CardPayment &earlier) {
                failed({LanguageUtil::getMessage(Language::text("earlier_arrived"), earlier.text()), {}, true});
                if (awaited.remove(earlier.st->creditNo)) // it is that sale's
                    post(earlier, false, {});
                else
                    tellSettled(earlier, true);
            }};
        const Reply<CardFault> gone{this, [=, this](const CardFault &why) {
                                        // Never charged: the way is free.
                                        why.isOpen ? failed(why) : afterEarlier(accounts, free, failed);
                                    }};
        const Caller caller{arrived, gone, claimed};
        return open.charged ? book(open, true, caller) : operate(open, true, caller);
    }
    free();
}

bool CardPayments::decide(const QString &unknown, bool wasCharged)
{
    auto open = kept();
    const auto found = std::find_if(open.begin(), open.end(), [&](const CardPayment &payment) {
        return payment.st->creditNo == unknown && !payment.charged;
    });
    if (found == open.end())
        return false;
    auto payment = *found;
    if (wasCharged) {
        payment.takeOver(PosSt(*payment.st));
        keep(payment);
        if (const auto claimed = claim(payment)) // else the terminal is being asked, and its answer goes on
            book(payment, true, {{}, {}, claimed});
    } else {
        finish(payment, CardFault{}, {});
    }
    return true;
}

void CardPayments::sell(const Reply<CardPayment> &late)
{
    this->late = late;
    ofSale.clear();
}

void CardPayments::begin(CardPayment payment, const CardEntered &entry, Caller caller)
{
    if (terminal) // since the hotel was asked
        return caller.failed({Language::text("card_terminal_busy"), "XX"});
    auto &trace = payment.st->creditNo;
    trace = entry.way == CardEntered::AskAgain ? entry.st.creditNo
                                               : QDateTime::currentDateTime().toString("yyyyMMddHHmmsszzz") +
                                                     UserManager::getWorkStationId().toString();
    if (Kept::get(owner(), trace).isValid()) // for somebody else
        return caller.failed({Language::text("card_known"), "XX"});
    if (entry.way == CardEntered::AskAgain && !IPosMisService::of(payment.taCode))
        return caller.failed({Language::text("card_no_terminal"), "XX"});
    caller.claim = claim(payment);
    payment.user = UserManager::getUserCode();
    if (payment.isSale)
        ofSale.insert(trace);
    if (entry.way != CardEntered::ByHand)
        return operate(payment, entry.way == CardEntered::AskAgain, caller);
    auto entered = entry.st;
    entered.creditNo = trace;
    entered.amount = payment.st->amount;
    payment.takeOver(entered);
    keep(payment);
    const auto goOn = [=, this](const QString &signId) {
        auto signedOne = payment;
        signedOne.st->signId = signId;
        book(signedOne, true, caller);
    };
    PosSt slip;
    slip.creditNo = trace;
    slip.referNo = entry.slip;
    if (entry.slip.isEmpty() ||
        !ask(payment.taCode, "saveSignRequisitions", slip,
             [=](IPosMisService::Outcome, const PosSt &result, const QString &) { goOn(result.signId); }))
        goOn({});
}

// Answers false where no terminal serves the payment code.
bool CardPayments::ask(const QString &taCode, const QString &operation, const PosSt &asked,
                       IPosMisService::Answer answer)
{
    terminal = IPosMisService::of(taCode);
    if (!terminal)
        return false;
    const QPointer<QObject> login(UserManager::whileLoggedIn());
    const auto answered = [=, this, answer = std::move(answer)](IPosMisService::Outcome outcome, const PosSt &result,
                                                                const QString &why) {
        // The terminal's own call is still under way there.
        QTimer::singleShot(0, this, [done = std::shared_ptr<IPosMisService>(std::move(terminal))] {});
        if (login) // else it is asked about again in its own hotel
            answer(outcome, result, why);
    };
    if (operation == u"retry")
        terminal->retry(asked, answered);
    else
        terminal->operate(operation, asked, answered);
    return true;
}

void CardPayments::operate(CardPayment payment, bool again, const Caller &caller)
{
    if (!again)
        payment.sent = QDateTime::currentDateTime();
    keep(payment);
    const IPosMisService::Answer answer = [=, this](IPosMisService::Outcome outcome, const PosSt &result,
                                                    QString why) mutable {
        const bool isBooked = payment.line || (payment.hold && payment.hold->isNew());
        if (outcome == IPosMisService::Done && isBooked && !(scaledDecimal(result.amount, 2) > 0)) {
            outcome = IPosMisService::Unknown;
            why = Language::text("card_answer_unclear");
        }
        const auto now = toRecord<CardPayment>(Kept::get(owner(), payment.st->creditNo));
        if (now.charged && outcome != IPosMisService::Done) // somebody has looked at the slips meanwhile
            return book(now, true, caller);
        if (again && outcome == IPosMisService::Refused && payment.openUntil() > QDateTime::currentDateTime()) {
            outcome = IPosMisService::Unknown;
            why = LanguageUtil::getMessage(Language::text("card_guest_pays"),
                                           payment.openUntil().toString(QStringLiteral("HH:mm:ss")));
        }
        if (outcome == IPosMisService::Refused)
            return finish(payment, CardFault{why, result.returnCode}, caller);
        if (outcome == IPosMisService::Unknown) {
            if (!again)
                return operate(payment, true, caller);
            why = LanguageUtil::getMessage(Language::text("card_unknown"), payment.text(), why);
            const auto hearing = payment.st->creditNo + u' ' + UserManager::getUserCode();
            const bool isNews = !caller.failed && !told.contains(hearing);
            told.insert(hearing);
            if (isNews)
                Q_EMIT unclear(payment, why);
            return wait({why, {}, true, payment.st->creditNo}, caller);
        }
        payment.takeOver(result);
        keep(payment);
        book(payment, again, caller);
    };
    if (ask(payment.taCode, again ? "retry" : payment.operation, *payment.st, answer))
        return;
    PosSt none;
    none.returnCode = "XX";
    answer(again ? IPosMisService::Unknown : IPosMisService::Refused, none, Language::text("card_no_terminal"));
}

// First what was taken back or held, then the payment. Whoever works for another hotel by then leaves it for later.
void CardPayments::book(const CardPayment &payment, bool again, const Caller &caller)
{
    const Unheard background;
    auto *login = UserManager::whileLoggedIn();
    const Reply<Fault> failed{login, [=, this](const Fault &fault) { tellLater(payment, fault, caller); }};
    if (!payment.undone.isEmpty()) {
        const auto &mark = payment.operation == u"consumeCancel" ? FyFacadeService::updateCancelAccount
                                                                 : FyFacadeService::updateCancelAccredit;
        const auto &[marked, unmarked] = inTime({login, [=, this] { finish(payment, {}, caller); }}, failed);
        return mark(payment.undone, marked, unmarked);
    }
    if (!payment.hold || payment.holdTold)
        return post(payment, again, caller);
    const Reply<> told{login, [=, this] {
                           auto next = payment;
                           next.holdTold = true;
                           keep(next);
                           post(next, again, caller);
                       }};
    if (!payment.line && payment.hold->isNew())
        return Deposits::hold(*payment.hold, told, failed);
    const auto update = [=](const Accredit &hold) {
        const auto &[updated, unknown] = inTime(told, failed);
        AccreditFacadeService::updateAccredit("", hold, UserManager::getUserCode(), int(payment.accnt().toId()),
                                              updated, unknown);
    };
    if (!again)
        return update(*payment.hold);
    // Once the hotel has heard of it, the amount isn't held any longer.
    const auto look = [=, hold = *payment.hold](const QList<Accredit> &held) mutable {
        const auto now = std::ranges::find(held, hold.id, &Accredit::id);
        if (now == held.end())
            return told();
        hold.modifyDatetime = now->modifyDatetime;
        update(hold);
    };
    const auto &[listed, unlisted] = inTime<QList<Accredit>>({login, look}, failed);
    Deposits::held({payment.hold->accnt}, listed, unlisted, payment.hold->accntType);
}

// The card is charged: the hotel is told until it knows.
void CardPayments::tellLater(const CardPayment &payment, const Fault &fault, const Caller &caller)
{
    for (const auto &sent : Underway::of(fault))
        if (Underway::mayResend(fault))
            sent.forget();
    const auto hearing = QStringList{payment.st->creditNo, UserManager::getUserCode(), faultText(fault)}.join(u' ');
    if (!caller.failed && fault.kind == Fault::Business && !told.contains(hearing)) {
        told.insert(hearing);
        Q_EMIT refused(payment, faultText(fault));
    }
    const auto why = Underway::isInDoubt(fault) ? QString() : faultText(fault); // which would say to try again
    wait({LanguageUtil::getMessage(Language::text("card_not_posted"), payment.text(), why).trimmed(), {}, true},
         caller);
}

void CardPayments::wait(const CardFault &why, const Caller &caller)
{
    if (caller.claim)
        caller.claim->release();
    later.start(retryAfter);
    caller.failed(why);
}

void CardPayments::post(const CardPayment &payment, bool again, const Caller &caller)
{
    if (!payment.line)
        return finish(payment, {}, caller);
    const auto &number = payment.st->creditNo;
    const auto sale = !payment.isSale           ? Reply<CardPayment>()
                      : caller.done             ? caller.done
                      : ofSale.contains(number) ? late
                                                : Reply<CardPayment>();
    const Unheard background;
    auto *login = UserManager::whileLoggedIn();
    const Reply<Fault> failed{login, [=, this](const Fault &fault) { tellLater(payment, fault, caller); }};
    const CardFault known{Language::text("card_known"), "XX"};
    const auto posted = [=, this](Num line, Num settlement = {}) {
        auto done = payment;
        done.line->id = line;
        done.line->closeId = settlement;
        finish(done, {}, caller);
    };
    const auto send = [=, this] {
        if (!sale)
            return Deposits::post(*payment.line, {login, posted}, failed);
        awaited.insert(payment.st->creditNo, caller.claim);
        connect(login, &QObject::destroyed, this, [this, number = payment.st->creditNo] { awaited.remove(number); });
        sale(payment);
    };
    if (again && caller.done && isPaidElsewhere(payment))
        return finish(payment, known, caller);
    if (!again || payment.line->isReceivable()) // which looks by itself
        return send();
    // An earlier attempt may have arrived, also that of a program that has ended since; and what is said to be paid may
    // have paid something else.
    const auto look = [=, this](const QList<Account> &lines) {
        for (const auto &line : lines) {
            const bool isThis = isSame(line, *payment.line);
            const bool isOther = sale || line.closeId.orZero() > 0 || !isThis;
            if (isThis || CardPayment::isOneTransaction(line, *payment.line))
                return isOther && caller.done ? finish(payment, known, caller)
                                              : Deposits::found(line, {login, [=] { posted(line.id, line.closeId); }});
        }
        send();
    };
    AccountFacadeService::listAccountByAccnt(payment.line->accnt, true, false, {login, look}, failed);
}

void CardPayments::finish(const CardPayment &payment, const std::optional<CardFault> &why, const Caller &caller)
{
    const bool succeeded = !why;
    const bool isBooked = succeeded && (payment.line || !payment.undone.isEmpty());
    const auto closeId = !isBooked                      ? Num()
                         : !payment.line                ? payment.undoneFrom
                         : payment.line->isReceivable() ? payment.line->id
                                                        : payment.line->closeId;
    if (isBooked) // an entry is a settlement of its own
        keepSlips(payment, closeId);
    if (!caller.done && succeeded && amountOf(payment) != Money(0))
        Kept::keep(unheardOwner(), payment.st->creditNo, QVariant::fromValue(payment),
                   QDateTime::currentDateTime().addDays(1));
    Kept::forget(owner(), payment.st->creditNo);
    Q_EMIT ended(payment);
    if (closeId > 0)
        tellClosed();
    if (waiting() > 0 && !later.isActive())
        later.start(retryAfter);
    if (!caller.done)
        tellSettled(payment, succeeded);
    else if (succeeded)
        caller.done(payment);
    else
        caller.failed(*why);
}

// Whoever asked for it waits no longer.
void CardPayments::tellSettled(const CardPayment &payment, bool isPosted)
{
    if (isPosted && payment.line)
        Deposits::keepFor(payment.settled, *payment.line, payment.user);
    Q_EMIT settled(payment, isPosted);
}

void CardPayments::goOn()
{
    if (!UserManager::getUser())
        return;
    if (terminal) // for who was logged in before
        return later.start(retryAfter);
    tellClosed();
    auto open = kept();
    const bool isSelling = ArticleSale::isUnderway(); // the payment goes with its sale, or alone once that is given up
    open.removeIf([&](const CardPayment &payment) {
        return awaited.contains(payment.st->creditNo) || (payment.isSale && isSelling);
    });
    if (open.isEmpty())
        return isSelling ? later.start(retryAfter) : void();
    const auto payment = open[turn++ % open.size()];
    const Caller nobody{{}, {}, claim(payment)};
    if (!nobody.claim) // somebody is at it
        return later.start(retryAfter);
    payment.charged ? book(payment, true, nobody) : operate(payment, true, nobody);
}

void CardPayments::closed(const QList<Num> &accounts, Num closeId, const QList<Num> &lines)
{
    for (const auto &key : Kept::versions(slipOwner()).keys()) {
        auto slips = Kept::get(slipOwner(), key).toMap();
        const bool isPaid = lines.isEmpty() || lines.contains(Num(slips["line"].toDouble()));
        if (!isPaid || !accounts.contains(Num(slips["accnt"].toDouble())) || slips["closeId"].toDouble() > 0)
            continue;
        slips["closeId"] = closeId.toDouble();
        Kept::keep(slipOwner(), key, slips);
    }
    tellClosed();
}

void CardPayments::sold(const QList<CardPayment> &payments, Num closeId)
{
    for (const auto &payment : payments)
        keepSlips(payment, closeId);
    dropped(payments);
    tellClosed();
}

void CardPayments::dropped(const QList<CardPayment> &payments)
{
    for (const auto &payment : payments) {
        Kept::forget(owner(), payment.st->creditNo);
        awaited.remove(payment.st->creditNo);
    }
}

void CardPayments::tellClosed()
{
    const Unheard background;
    auto *login = UserManager::whileLoggedIn();
    for (const auto &key : Kept::versions(slipOwner()).keys()) {
        const auto slips = Kept::get(slipOwner(), key).toMap();
        const Num closeId = slips["closeId"].toDouble();
        if (closeId.orZero() <= 0)
            continue;
        const auto listed = [&](const char *field) { return slips[field].toString().split(u',', Qt::SkipEmptyParts); };
        const Reply<Fault> failed{login, [this](const Fault &) { later.start(retryAfter); }};
        const Reply<> done{login, [key] { Kept::forget(slipOwner(), key); }};
        const Reply<> next{login, [=, signs = listed("sign")] {
                               const Unheard background;
                               FyFacadeService::updateSignCloseId(signs, closeId, true, done, failed);
                           }};
        FyFacadeService::updateAccreditCloseId(listed("accredit"), closeId, true, next, failed);
    }
}

void CardPayments::sign(const Account &line, const QString &slip, const Reply<> &done, const Reply<CardFault> &failed)
{
    if (terminal)
        return failed({Language::text("card_terminal_busy"), "XX"});
    PosSt asked;
    asked.creditNo = line.id.toString();
    asked.referNo = slip;
    const auto answer = [=, this](IPosMisService::Outcome outcome, const PosSt &result, const QString &why) {
        if (outcome != IPosMisService::Done)
            return failed({why, result.returnCode});
        FyFacadeService::updateMisposConfig({}, {result.signId}, line.id, line.closeId.orZero() > 0, done,
                                            {this, [=](const Fault &fault) { failed({faultText(fault)}); }});
    };
    if (!ask(line.taCode, "saveSignRequisitions", asked, answer))
        failed({Language::text("card_no_terminal"), "XX"});
}
