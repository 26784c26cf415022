#include "app/lost_work.h"

#include "app/window/notice_bar.h"
#include "hotel/calls/send_once.h"
#include "hotel/calls/unfinished.h"
#include "hotel/cashier/card_payments.h"
#include "hotel/receivable/receivable_account.h"
#include "hotel/receivable/receivable_service.h"
#include "hotel/shared/event_types.h"
#include "hotel/stay/stay_desk.h"
#include "ui/panels/fault_message.h"

#include <QTimer>

namespace {

// What its own screen looks after.
bool isElsewhere(const Underway &lost)
{
    const char *const own[] = {"stay ", "sharers ", "night_audit ", "meal of "};
    return std::ranges::any_of(own, [&](const char *subject) { return lost.subject.startsWith(subject); });
}

// What a card was charged is sent until the hotel has it.
bool isByCard(const Underway &lost)
{
    const auto payment = value(lost.what, "payment");
    return payment.isValid() &&
           CardPayments::desk()->mayTake(value(payment, "accnt").toDouble(), lost.amount.toDouble());
}

void nameWhose(const Underway &lost, const Reply<QString> &named)
{
    const auto *kind = LostKind::of(lost);
    const Num number = lost.subject.section(u' ', -1).section(u',', 0, 0).toDouble();
    const Reply<Fault> unknown{named, [named](const Fault &) { named({}); }};
    const Unheard quiet;
    if (kind && kind->whose == LostKind::Guest)
        StayDesk::load(
            number, false,
            {named, [named](const std::optional<FMasterDto> &stay) { named(stay ? stay->called() : QString()); }},
            unknown);
    else if (kind && kind->whose == LostKind::Receivable)
        ArAccountFacade::findArByArid(
            number.toString(), "0",
            {named, [named](const QList<ArAccountDto> &accounts) { named(accounts.value(0).name); }}, unknown);
    else
        named({});
}

void lookInto(const Underway &lost);

void lookIntoLater(const Underway &lost)
{
    Unfinished::later([lost] { lookInto(lost); });
}

void lookInto(const Underway &lost)
{
    if (!lost.isStill() || isElsewhere(lost))
        return;
    if (lost.isClaimed() || isByCard(lost)) // somebody sends it just now
        return lookIntoLater(lost);
    auto *login = UserManager::whileLoggedIn();
    const auto judge = [lost, login](bool isThere) {
        auto now = Underway::of(lost.subject);
        if (!lost.isStill())
            return;
        if (isThere) {
            now->foundAt = QDateTime::currentDateTime();
            return now->keep();
        }
        if (now->mayArrive())
            return lookIntoLater(lost);
        nameWhose(*now, {login, [now](const QString &whose) { LostWork::tell(*now, whose); }});
    };
    const auto *kind = LostKind::of(lost);
    if (!kind)
        return judge(false);
    const Unheard quiet;
    kind->lookFor(lost, {login, judge}, {login, [lost](const Fault &) { lookIntoLater(lost); }});
}

// It may be what somebody looks at.
void readShown()
{
    EventLocator::dispatchEvent(EventTypes::DATAGRID_REFRESH, QList<Num>());
    EventLocator::dispatchEvent(EventTypes::ARMASTERREFRESH);
    EventLocator::dispatchEvent(EventTypes::CARD_REFRESH);
}

} // namespace

void LostWork::tell(const Underway &lost, const QString &whose)
{
    if (!lost.isStill())
        return;
    const auto name = "lost " + lost.subject;
    const auto before = whose.isEmpty() ? QString() : whose + ": ";
    auto *login = UserManager::whileLoggedIn();
    const auto *kind = LostKind::of(lost);
    const Reply<> drop{login, [lost] {
                           if (lost.isStill())
                               lost.forget();
                       }};
    const Reply<> send{login, [=] {
                           const auto now = Underway::of(lost.subject);
                           if (!lost.isStill())
                               return;
                           const auto sent = [lost] {
                               lost.closeUnheard(); // somebody may type it again
                               readShown();
                               sayInPassing(lost.text + ": " + Language::text("comm_save_success"));
                           };
                           // While the books are closed, or the hotel is away, it stays to be done.
                           const auto failed = [=](const Fault &fault) {
                               MivoUtil::showFaultMessage(fault);
                               if (!Underway::of(lost.subject)) {
                                   now->keep();
                                   tell(*now, whose);
                               }
                           };
                           kind->sendKept(*now, {login, sent}, {login, failed});
                       }};
    QList<NoticeBar::Answer> answers;
    if (kind && lost.isWhole())
        for (const auto &[label, way] : MivoUtil::waysOf(lost, send, drop))
            answers << NoticeBar::Answer{label, way};
    else
        answers << NoticeBar::Answer{lost.onPhone ? "underway_unpaid" : "okLabel", drop};
    const bool isSought = kind || isElsewhere(lost);
    NoticeBar::say(
        name, before + (isSought ? lost.fault().faultString : lost.text + ": " + Language::text("action_in_doubt")),
        answers, NoticeBar::MoneyOrDay);
    // Somebody else may send it, or have it in a form.
    auto *watch = new QTimer(login);
    QObject::connect(watch, &QTimer::timeout, watch, [=] {
        if (lost.isStill() && NoticeBar::says(name))
            return;
        if (!lost.isStill())
            NoticeBar::takeBack(name);
        watch->deleteLater();
    });
    watch->start(1000);
}

void LostWork::start()
{
    Underway::lost = lookIntoLater;
    Underway::unnamed = [](const Underway &sent) {
        NoticeBar::say("unnamed " + sent.subject, sent.unnamedText(), {}, NoticeBar::MoneyOrDay);
    };
    EventLocator::listen(EventTypes::SYNC_SUCCESS, qApp, [] {
        for (const auto &sent : Underway::all())
            if (sent.sentAt < UserManager::getLoginTimeClient())
                lookInto(sent);
    });
}
