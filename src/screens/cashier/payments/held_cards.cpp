#include "screens/cashier/payments/held_cards.h"

#include "app/window/notice_bar.h"
#include "base/text/language.h"
#include "hotel/cashier/deposits.h"
#include "hotel/staff/session.h"
#include "local/codes/pay_kind.h"
#include "local/codes/pos_util.h"
#include "screens/cashier/payments/card_entry.h"
#include "ui/panels/done.h"
#include "ui/panels/passing_note.h"

using HeldCards::isOnPhone;

namespace {

QString noticeOf(Num accnt) { return "held " + accnt.toString(); }

// As long as somebody's cards hold something.
void say(const FolioView &view, Num accnt, const QList<Accredit> &held)
{
    if (held.isEmpty())
        return NoticeBar::takeBack(noticeOf(accnt));
    QStringList texts;
    for (const auto &hold : held)
        texts.append(hold.text());
    QList<NoticeBar::Answer> answers{{"okLabel"}};
    const auto release = [=] {
        say(view, accnt, held); // until it is done
        HeldCards::release(view, {accnt});
    };
    if (!std::all_of(held.begin(), held.end(), isOnPhone) && UserManager::checkAuth("act!accredit") == u"1")
        answers.prepend({"card_release", {UserManager::whileLoggedIn(), release}});
    const auto text = LanguageUtil::getMessage(Language::text("card_still_held"), view.nameOf(accnt), texts.join(", "));
    NoticeBar::say(noticeOf(accnt), text, answers, NoticeBar::WaitingGuest);
}

void releaseAll(const FolioView &view, QList<Accredit> held, const Reply<> &released)
{
    if (held.isEmpty())
        return released();
    const auto hold = held.takeFirst();
    const Done next(UserManager::whileLoggedIn(), [=] {
        auto others = held;
        others.removeIf([&](const Accredit &other) { return other.accnt != hold.accnt; });
        if (NoticeBar::says(noticeOf(hold.accnt)))
            say(view, hold.accnt, others);
        releaseAll(view, held, released);
    });
    HeldCards::release(hold, view.nameOf(hold.accnt), next, next);
}

} // namespace

bool HeldCards::isOnPhone(const Accredit &hold) { return ScanPayUtils::isScanPay(hold.taCode); }

void HeldCards::release(Accredit hold, const QString &payer, const Reply<> &released, const Reply<Fault> &failed)
{
    auto *login = UserManager::whileLoggedIn();
    const bool isTyped = hold.accntType == u"A"; // no terminal knows what is held for receivable accounts
    if (!isTyped && PosUtil::posCodeTransaction(hold.taCode)) {
        auto payment = CardPayment::releasing(hold);
        payment.room = payer;
        const auto chosen = [=](const CardEntered &entry) {
            CardPayments::desk()->take(payment, {login, [released](const CardPayment &) { released(); }},
                                       {login, [](const CardFault &fault) { TheAlert::show(fault.text); }}, entry);
        };
        return CardEntry::ask(payment, {login, chosen}, {});
    }
    hold.tag = "X";
    AccreditFacadeService::updateAccredit("", hold, UserManager::getUserCode(), int(hold.accnt.toId()), released,
                                          failed);
}

void HeldCards::release(const FolioView &view, const QList<Num> &accounts, const Reply<> &done)
{
    const Reply<> released{UserManager::whileLoggedIn(), [done] {
                               sayInPassing(Language::text("card_released"));
                               done();
                           }};
    const auto ask = [=](QList<Accredit> held) {
        held.removeIf(isOnPhone);
        if (held.isEmpty()) { // a colleague was quicker
            for (const auto accnt : accounts)
                NoticeBar::takeBack(noticeOf(accnt));
            return void(TheAlert::show(Language::text("card_held_none")));
        }
        // Who came for this guest's may not know of the others, who may stay.
        const bool areOwn = std::ranges::all_of(held, [&](const auto &hold) { return hold.accnt == accounts[0]; });
        QStringList texts{Language::text("card_release_sure")};
        for (const auto &hold : held)
            texts.append(areOwn ? hold.text() : view.nameOf(hold.accnt) + QStringLiteral(": ") + hold.text());
        const Reply<> yes{UserManager::whileLoggedIn(), [=] { releaseAll(view, held, released); }};
        areOwn ? TheAlert::ask(texts.join(u'\n'), yes) : TheAlert::offer(texts.join(u'\n'), yes);
    };
    CardEntry::afterEarlier(accounts, {UserManager::whileLoggedIn(), [=] {
                                           Deposits::held(accounts, {UserManager::whileLoggedIn(), ask});
                                       }});
}

void HeldCards::tell(const FolioView &view, const QList<Num> &leaving)
{
    const Unheard background;
    for (const auto accnt : leaving)
        Deposits::held({accnt},
                       {UserManager::whileLoggedIn(), [=](const QList<Accredit> &held) { say(view, accnt, held); }});
}

// Those of a stay, or of a reservation's rooms whose guests are where it is: others may be in the house, or have left.
static QList<Num> accountsOf(const FMasterDto &stay)
{
    const FolioView view{stay};
    QList<Num> rooms{stay.masterBase.id};
    for (const auto &room : stay.isReservation() ? stay.masterLinkList : QList<FMasterDto>())
        rooms << room.masterBase.id;
    auto accounts = view.sharedBy(rooms);
    accounts.removeIf([&](Num accnt) { return view.guest(accnt)->masterBase.sta != stay.masterBase.sta; });
    return accounts;
}

void HeldCards::tellCancelled(const FMasterDto &stay) { tell({stay}, accountsOf(stay)); }

void HeldCards::keep(const FMasterDto &stay)
{
    for (const auto accnt : accountsOf(stay))
        NoticeBar::takeBack(noticeOf(accnt));
}
