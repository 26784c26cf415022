#include "screens/cashier/payments/card_entry.h"

#include "app/window/notice_bar.h"
#include "hotel/calls/underway.h"
#include "hotel/cashier/deposits.h"
#include "hotel/folio/cashier_shift.h"
#include "hotel/folio/folio_service.h"
#include "hotel/folio/folio_summary.h"
#include "hotel/shared/event_types.h"
#include "hotel/stay/stay_desk.h"
#include "ui/forms/form_dialog.h"
#include "ui/panels/the_alert.h"

#include <QLineEdit>

using Way = CardEntered::Way;

static void enter(Way way, const Reply<CardEntered> &chosen, const Reply<> &givenUp)
{
    const auto number = [](const char *name, const char *caption, const FieldRules &rules = {}) {
        auto *field = new QLineEdit;
        field->setInputMethodHints(Qt::ImhLatinOnly);
        return FormField{name, caption, field, rules};
    };
    const FieldRules needed{.check = required("card_number_missing")};
    const auto fields = way == Way::AskAgain ? QList<FormField>{number("creditNo", "card_trace", needed)}
                                             : QList<FormField>{number("cardNo", "card_no_colon"),
                                                                number("referNo", "card_reference", needed),
                                                                number("slip", "card_slip")};
    auto *dialog = new FormDialog(way == Way::AskAgain ? "card_find" : "card_by_hand", QVariantMap(), fields,
                                  [=](const QVariantMap &typed, const Done &done) {
                                      done();
                                      chosen({way, toRecord<PosSt>(typed), typed["slip"].toString()});
                                  });
    QObject::connect(dialog, &FormDialog::givenUp, dialog, [givenUp] { givenUp(); });
    dialog->open();
}

void CardEntry::ask(const CardPayment &payment, const Reply<CardEntered> &chosen, const Reply<> &givenUp)
{
    const bool givesBack = payment.operation.endsWith(u"Cancel");
    auto text = Language::text(givesBack ? "card_back" : "card_how");
    if (givesBack && !payment.st->cardNo.isEmpty())
        text += u'\n' + payment.st->amount + "  " + maskedNumbers(payment.st->cardNo);
    TheAlert::show(text, Language::text("card_how_title"),
                   TheAlert::YES | TheAlert::NO | TheAlert::OK | TheAlert::CANCEL, nullptr,
                   {CardPayments::desk(),
                    [=](TheAlert::Button pressed) {
                        if (pressed == TheAlert::OK)
                            chosen({});
                        else if (pressed == TheAlert::CANCEL)
                            givenUp();
                        else
                            enter(pressed == TheAlert::YES ? Way::AskAgain : Way::ByHand, chosen, givenUp);
                    }},
                   {.defaultButtonFlag = TheAlert::OK,
                    .okLabel = Language::text(givesBack ? "card_back_now" : "card_as_usual"),
                    .cancelLabel = Language::text("quit"),
                    .yesLabel = Language::text(givesBack ? "card_back_done" : "card_find"),
                    .noLabel = Language::text("card_by_hand")});
}

// An open payment in another way is settled first.
static void operate(const CardPayment &payment, const CardEntered &entry, const Reply<CardPayment> &done,
                    const Reply<CardFault> &failed)
{
    auto *desk = CardPayments::desk();
    const auto refused = [=](const CardFault &why) {
        if (!Underway::isOpen(why.earlier))
            return failed(why);
        MivoUtil::showFaultMessage(why.earlier, nullptr, {desk, [=](TheAlert::Button) { failed(why); }});
    };
    desk->take(payment, done, {desk, refused}, entry);
}

Reply<QString> CardEntry::tell()
{
    return {CardPayments::desk(), [](const QString &why) {
                if (!why.isEmpty())
                    TheAlert::show(why);
            }};
}

// A colleague may have checked the guest out: who owes nothing any more isn't charged.
static void whileThere(const CardPayment &payment, const Reply<> &there, const Reply<QString> &failed)
{
    const bool isTaken = payment.line ? payment.line->pay > Money(0) : payment.hold && payment.hold->isNew();
    if (!isTaken || payment.isSale || (payment.line && payment.line->isReceivable()))
        return there();
    const Reply<Fault> unknown{failed, [failed](const Fault &fault) { failed(faultText(fault)); }};
    const auto left = [=](const QList<Account> &open) {
        open.isEmpty() ? failed(Language::text("card_guest_left")) : there();
    };
    const auto look = [=](const std::optional<FMasterDto> &stay) {
        if (stay &&
            QStringList{StaySta::IN_HOUSE, StaySta::RESERVED, StaySta::SUSPENDED}.contains(stay->masterBase.sta))
            return there();
        AccountFacadeService::listAccountByAccnt(payment.accnt(), true, true, {there, left}, unknown);
    };
    StayDesk::load(payment.accnt(), false, {there, look}, unknown);
}

void CardEntry::take(const CardPayment &payment, const Reply<CardPayment> &done, const Reply<CardFault> &failed)
{
    auto *desk = CardPayments::desk();
    const Reply<> begin{
        desk, [=] {
            const auto go = [=](const CardEntered &entry) {
                const auto charge = [=] { operate(payment, entry, done, failed); };
                if (entry.way != Way::AtTerminal)
                    return charge();
                whileThere(payment, {desk, charge}, {desk, [=](const QString &why) { failed({why, "XX"}); }});
            };
            ask(payment, {desk, go}, {desk, [=] { failed({Language::text("card_given_up"), "XX"}); }});
        }};
    const Reply<> settle{
        desk, [=] {
            afterEarlier({payment.accnt()}, begin, {desk, [=](const QString &why) { failed({why, {}, true}); }});
        }};
    payment.line ? whileBooksAreOpen(settle, {desk, [=](const QString &why) { failed({why, "XX"}); }}) : settle();
}

void CardEntry::afterEarlier(const QList<Num> &accounts, const Reply<> &free, const Reply<QString> &failed)
{
    auto *desk = CardPayments::desk();
    const auto ask = [=](const CardFault &why) {
        if (why.unknown.isEmpty())
            return failed(why.text);
        TheAlert::show(why.text + u'\n' + Language::text("card_unknown_slip"), Language::text("card_how_title"),
                       TheAlert::YES | TheAlert::NO | TheAlert::CANCEL, nullptr,
                       {desk,
                        [=](TheAlert::Button pressed) {
                            if (pressed == TheAlert::CANCEL)
                                return failed({});
                            const bool wasOpen = desk->decide(why.unknown, pressed == TheAlert::YES);
                            if (wasOpen && pressed == TheAlert::NO)
                                afterEarlier(accounts, free, failed);
                            else // what arrived while this was asked has changed what is owed
                                failed({});
                        }},
                       {.defaultButtonFlag = TheAlert::CANCEL,
                        .cancelLabel = Language::text("card_unknown_wait"),
                        .yesLabel = Language::text("card_was_charged"),
                        .noLabel = Language::text("card_was_not_charged")});
    };
    desk->afterEarlier(accounts, free, {desk, ask});
}

void CardEntry::beforeLeaving(const QList<Num> &accounts, const Reply<> &free, const Reply<QString> &failed)
{
    auto *desk = CardPayments::desk();
    const auto isOpen = [=](const Fault &fault) {
        const auto stay = [=] { failed(faultText(fault)); };
        if (fault.again)
            MivoUtil::showFaultMessage(fault, nullptr, {desk, [=](TheAlert::Button) { stay(); }});
        else
            stay();
    };
    afterEarlier(accounts, {desk, [=] { Deposits::afterEarlier(accounts, free, {desk, isOpen}); }}, failed);
}

void connectCardPayments()
{
    auto *desk = CardPayments::desk();
    EventLocator::listen(EventTypes::SYNC_SUCCESS, desk, [desk] { desk->goOn(); });
    const auto name = [](const CardPayment &payment) { return "card " + payment.st->creditNo; };
    const auto whose = [](const CardPayment &payment) {
        const auto account = payment.accnt();
        return !account.isSet() || payment.isSale ? Language::text("now_pay_acc")
               : payment.room.isEmpty()           ? account.toString()
                                                  : payment.room;
    };
    const auto say = [=](const CardPayment &payment, const char *what, const QString &why = {},
                         const QList<NoticeBar::Answer> &answers = {}) {
        NoticeBar::say(name(payment),
                       LanguageUtil::getMessage(Language::text(what), payment.text(), whose(payment), why), answers,
                       NoticeBar::MoneyOrDay);
    };
    QObject::connect(desk, &CardPayments::unclear, desk, [=](const CardPayment &payment, const QString &why) {
        NoticeBar::say(name(payment), whose(payment) + ": " + why, {}, NoticeBar::MoneyOrDay);
    });
    QObject::connect(desk, &CardPayments::ended, desk,
                     [=](const CardPayment &payment) { NoticeBar::takeBack(name(payment)); });
    QObject::connect(desk, &CardPayments::settled, desk, [say, desk](const CardPayment &payment, bool posted) {
        NoticeBar::takeBack(CardEntry::depositNotice(payment.accnt()));
        // Nobody sold anything for it any more.
        const bool isUnsold = posted && payment.isSale && payment.line->pay > Money(0) && !(payment.line->closeId > 0);
        say(payment,
            !posted                     ? "card_never_charged"
            : !payment.undone.isEmpty() ? "card_sale_stands"
            : isUnsold                  ? "card_unsold"
                                        : "card_settled",
            {}, {{"okLabel", {desk, [=] { desk->heard(payment); }}}});
        EventLocator::dispatchEvent(EventTypes::DATAGRID_REFRESH, {});
    });
    QObject::connect(desk, &CardPayments::refused, desk, [say, desk](const CardPayment &payment, const QString &why) {
        const Reply<> undone{desk, [=] { desk->dropped({payment}); }};
        const Reply<> gone{desk, [=] { say(payment, "card_refused", why, {{"okLabel"}, {"card_undone", undone}}); }};
        whileBooksAreOpen(gone, {desk, [=](const QString &closed) { say(payment, "card_waits", closed); }});
    });
}
