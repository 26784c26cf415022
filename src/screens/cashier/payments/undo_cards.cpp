#include "screens/cashier/payments/undo_cards.h"

#include "base/text/language.h"
#include "hotel/cashier/card_slips.h"
#include "hotel/cashier/card_slips_service.h"
#include "hotel/staff/session.h"
#include "screens/cashier/payments/card_entry.h"
#include "ui/panels/the_alert.h"

namespace {

Reply<CardFault> refused()
{
    return {CardPayments::desk(), [](const CardFault &fault) {
                if (!fault.text.isEmpty())
                    TheAlert::show(fault.text, fault.isOpen ? Language::infoAlert()
                                                            : fault.titled(Language::text("vuz_trade_failure")));
            }};
}

void undoNext(QVariantList rows, Num closeId, const Reply<> &done)
{
    if (rows.isEmpty())
        return done();
    const auto payment = CardPayment::undoing(rows.takeFirst(), closeId);
    const auto next = [=](const CardPayment &) { undoNext(rows, closeId, done); };
    CardEntry::take(payment, {CardPayments::desk(), next}, refused());
}

} // namespace

void undoCards(const QString &closeId, const Reply<> &done)
{
    auto *login = UserManager::whileLoggedIn();
    const auto ask = [=](const QVariantList &transactions) {
        const auto cards = CardReversal::of(transactions);
        if (cards.refused)
            return void(TheAlert::show(Language::text("cant_done_code")));
        const Reply<> undo{login, [=] { undoNext(cards.rows, closeId.toDouble(), done); }};
        const Reply<> ask{login, [=] {
                              const auto question = cards.question();
                              question.isEmpty() ? undo() : void(TheAlert::ask(question, undo));
                          }};
        if (!cards.byHand)
            return ask();
        TheAlert::show(Language::text("cant_cancel_pos"), Language::warningAlert(), TheAlert::OK, nullptr,
                       {login, [ask](TheAlert::Button) { ask(); }});
    };
    // What was given back already isn't listed any more.
    CardEntry::afterEarlier({CardPayment().accnt()},
                            {login, [=] {
                                 FyFacadeService::listAcountPayByCloseId(closeId, {login, ask});
                             }});
}

void returnCards(const QList<CardPayment> &payments, const Reply<CardPayment> &returned, const Reply<> &done)
{
    if (payments.isEmpty())
        return done();
    const auto payment = payments.first();
    CardEntry::take(CardPayment::returning(payment),
                    {CardPayments::desk(),
                     [=](const CardPayment &back) {
                         CardPayments::desk()->dropped({payment, back});
                         returned(payment);
                         returnCards(payments.mid(1), returned, done);
                     }},
                    refused());
}
