#include "screens/cashier/payments/card_holds.h"

#include "app/rights.h"
#include "app/window/notice_bar.h"
#include "base/text/language.h"
#include "hotel/cashier/deposits.h"
#include "hotel/staff/session.h"
#include "local/codes/payment_kind.h"
#include "local/codes/pos_util.h"
#include "remote/call_context.h"
#include "screens/cashier/payments/card_entry.h"
#include "ui/panels/the_alert.h"
#include "ui/panels/toast.h"

using CardHolds::isPhonePaymentHold;

namespace {

QString holdNoticeId(Num accnt) { return "held " + accnt.toString(); }

// Shows a notice about the amounts that are still held for this account. If there are none, removes the notice.
void updateHoldNotice(const ShownFolio &view, Num accnt, const QList<Accredit> &held)
{
    if (held.isEmpty())
        return NoticeBar::removeNotice(holdNoticeId(accnt));
    QStringList texts;
    for (const auto &hold : held)
        texts.append(hold.description());
    QList<NoticeBar::Answer> answers{{"okLabel"}};
    const bool hasReleasableHold = !std::all_of(held.begin(), held.end(), isPhonePaymentHold);
    if (hasReleasableHold && UserManager::hasRights("act!accredit")) {
        const auto release = [=] {
            updateHoldNotice(view, accnt, held); // shows the notice again, because the click has closed it
            CardHolds::confirmAndReleaseHolds(view, {accnt});
        };
        answers.prepend({"card_release", {UserManager::sessionContext(), release}});
    }
    const auto text = Language::text("card_still_held", view.guestName(accnt), texts.join(", "));
    NoticeBar::showNotice(holdNoticeId(accnt), text, answers, NoticeBar::WaitingGuest);
}

// Removes released amounts from the guest's notice, if there is one. `remaining` may include holds of other guests.
void updateNoticeAfterRelease(const ShownFolio &view, Num accnt, QList<Accredit> remaining)
{
    remaining.removeIf([accnt](const Accredit &hold) { return hold.accnt != accnt; });
    if (NoticeBar::hasNotice(holdNoticeId(accnt)))
        updateHoldNotice(view, accnt, remaining);
}

// If a release fails, the user sees the error, and the next amounts remain held. `phonePaymentHolds` aren't released.
void releaseHoldsOneByOne(const ShownFolio &view, QList<Accredit> held, const QList<Accredit> &phonePaymentHolds,
                          const Callback<> &done)
{
    if (held.isEmpty())
        return done();
    const auto hold = held.takeFirst();
    const Callback<> releaseNextHold(UserManager::sessionContext(), [=] {
        updateNoticeAfterRelease(view, hold.accnt, held + phonePaymentHolds);
        releaseHoldsOneByOne(view, held, phonePaymentHolds, done);
    });
    const Callback<Fault> noFaultHandler; // the user sees the error automatically
    CardHolds::releaseHold(hold, view.guestName(hold.accnt), releaseNextHold, noFaultHandler);
}

// Asks the user whether to release these amounts.
void confirmRelease(const ShownFolio &view, const QList<Num> &accounts, const QList<Accredit> &held,
                    const Callback<> &release)
{
    const auto isForFirstAccount = [&](const Accredit &hold) { return hold.accnt == accounts[0]; };
    const bool includesOtherGuests = !std::ranges::all_of(held, isForFirstAccount);
    QStringList texts{Language::text("card_release_sure")};
    for (const auto &hold : held) {
        const auto guestPrefix = includesOtherGuests ? view.guestName(hold.accnt) + ": " : QString();
        texts.append(guestPrefix + hold.description());
    }
    if (includesOtherGuests) // they may still be staying
        TheAlert::confirmDefaultNo(texts.join(u'\n'), release);
    else
        TheAlert::confirm(texts.join(u'\n'), release);
}

} // namespace

bool CardHolds::isPhonePaymentHold(const Accredit &hold) { return ScanPayUtils::isScanPay(hold.taCode); }

void CardHolds::releaseHold(Accredit hold, const QString &payer, const Callback<> &done,
                            const Callback<Fault> &serverFailed)
{
    auto *login = UserManager::sessionContext();
    // The terminal doesn't know amounts held for receivable accounts.
    const bool isKnownToTerminal =
        hold.accntType != Accredit::ReceivableAccount && PosUtil::posCodeTransaction(hold.taCode);
    if (!isKnownToTerminal) {
        hold.tag = Accredit::Released;
        const QString unusedParameter = "";
        AccreditFacadeService::updateAccredit(unusedParameter, hold, UserManager::getUserCode(), int(hold.accnt.toId()),
                                              done, serverFailed);
        return;
    }
    auto payment = CardPayment::makeHoldRelease(hold);
    payment.room = payer; // names the payer in notices
    const auto handleReleased = [done](const CardPayment &) { done(); };
    const auto showErrorAndStop = [](const CardPaymentError &fault) { TheAlert::show(fault.text); };
    const auto releaseAtTerminal = [=](const CardPaymentEntryMethod &entry) {
        CardPayments::instance()->executeAndPostPayment(payment, {login, handleReleased}, {login, showErrorAndStop},
                                                        entry);
    };
    const Callback<> doNothingIfCancelled;
    CardEntry::promptEntryMode(payment, {login, releaseAtTerminal}, doNothingIfCancelled);
}

void CardHolds::confirmAndReleaseHolds(const ShownFolio &view, const QList<Num> &accounts, const Callback<> &done)
{
    auto *login = UserManager::sessionContext();
    const auto finish = [done] {
        showToast(Language::text("card_released"));
        done();
    };
    const auto confirmAndRelease = [=](QList<Accredit> held) {
        auto phonePaymentHolds = held;
        phonePaymentHolds.removeIf(std::not_fn(isPhonePaymentHold));
        held.removeIf(isPhonePaymentHold);
        if (held.isEmpty()) { // for example, because a colleague has released them
            for (const auto accnt : accounts)
                updateNoticeAfterRelease(view, accnt, phonePaymentHolds);
            TheAlert::show(Language::text("card_held_none"));
            return;
        }
        const auto releaseAll = [=] { releaseHoldsOneByOne(view, held, phonePaymentHolds, {login, finish}); };
        confirmRelease(view, accounts, held, {login, releaseAll});
    };
    const auto fetchHolds = [=] { Deposits::fetchHolds(accounts, {login, confirmAndRelease}); };
    CardEntry::ensureNoCardPaymentPending(accounts, {login, fetchHolds});
}

void CardHolds::showOpenHoldNotices(const ShownFolio &view, const QList<Num> &accounts)
{
    const IgnoreFailuresScope backgroundCallScope;
    for (const auto accnt : accounts) {
        const auto updateNotice = [=](const QList<Accredit> &held) { updateHoldNotice(view, accnt, held); };
        Deposits::fetchHolds({accnt}, {UserManager::sessionContext(), updateNotice});
    }
}

// Returns the accounts of the guests who have the same status as the stay, such as cancelled. Other guests of a
// reservation may already have arrived or left.
static QList<Num> findStayAccountsWithSameStatus(const FMasterDto &stay)
{
    const ShownFolio view{stay};
    QList<Num> stayIds{stay.masterBase.id};
    if (stay.isWholeReservation())
        for (const auto &room : stay.masterLinkList)
            stayIds << room.masterBase.id;
    auto accounts = view.accountsInRooms(stayIds);
    const auto hasOtherStatus = [&](Num accnt) {
        const auto guest = view.findGuestByAccount(accnt); // exists: the accounts come from the same view
        return guest->masterBase.sta != stay.masterBase.sta;
    };
    accounts.removeIf(hasOtherStatus);
    return accounts;
}

void CardHolds::showCancelledStayHoldNotices(const FMasterDto &stay)
{
    showOpenHoldNotices({stay}, findStayAccountsWithSameStatus(stay));
}

void CardHolds::dismissNotices(const FMasterDto &stay)
{
    for (const auto accnt : findStayAccountsWithSameStatus(stay))
        NoticeBar::removeNotice(holdNoticeId(accnt));
}
