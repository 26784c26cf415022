#include "screens/cashier/receivables/receive_payment.h"

#include "base/text/language.h"
#include "hotel/cashier/card_payments.h"
#include "hotel/receivable/receivable_service.h"
#include "hotel/shared/event_types.h"
#include "hotel/staff/session.h"
#include "local/codes/pay_kind.h"
#include "screens/cashier/payments/payment_form.h"
#include "ui/forms/layout.h"
#include "ui/hands/typed_ahead.h"
#include "ui/panels/dialog.h"
#include "ui/theme/label.h"
#include "ui/theme/theme.h"

namespace {

// A colleague may take the same payment meanwhile, and an earlier one by card may still arrive: what is owed is read
// again then, and before anything is taken.
class ReceiveWnd : public AbstractWnd
{
public:
    // What some chosen entries come to is paid, or all that is owed.
    ReceiveWnd(const ArAccountDto &account, Money chosen, bool byPhone, const Done &done)
        : AbstractWnd("ar_pay")
        , way(byPhone ? ScanPayUtils::getScanPayCodes().value(0) : account.payCode)
        , done(done)
        , payment(new PaymentForm)
        , owed(account.owed())
        , chosen(chosen)
        , later(chosen > Money(0) ? std::max(Money(0), owed - chosen) : Money(0))
        , sum(new TextLabel("ar_owed"))
        , note(new QLabel)
    {
        payer.masterBase.id = account.id.toDouble();
        setLook(sum->value, "title");
        setLook(note, "muted");
        note->setWordWrap(true);
        payment->setMinimumWidth(Theme::size(680));
        payment->byPhoneAlone = byPhone;
        Column{sum, payment, note, okCancel([this] {
                   payment->confirm(payer, {this, [this] { ask([this] { take(); }); }});
               })}
            .attachTo(content());
        sum->setText(owed.toString());
        payment->begin(PaymentForm::Receivable, offered(), way);
        TypedAhead::takesMoney(this);
        connect(CardPayments::desk(), &CardPayments::settled, this, [this](const CardPayment &late, bool isPosted) {
            if (late.accnt() != payer.masterBase.id || !payment->isEnabled())
                return;
            note->clear(); // that it wasn't known
            if (isPosted)  // what is paid next is another payment
                payment->begin(PaymentForm::Receivable, offered(), way);
            ask();
        });
    }
    void focusStart() override { payment->focusAmount(); } // or the code that a phone shows

private:
    // A payment that came meanwhile may be for what is chosen, a new charge is not.
    Money offered() const
    {
        const auto rest = std::max(Money(0), owed - later);
        return chosen > Money(0) ? std::min(chosen, rest) : rest;
    }

    void ask(const std::function<void()> &goOn = {})
    {
        const auto answered = [=, this](const QList<ArAccountDto> &found) {
            const auto now = found.value(0).owed();
            if (std::exchange(owed, now) == now)
                return goOn ? goOn() : void();
            sum->setText(owed.toString());
            EventLocator::dispatchEvent(EventTypes::ARMASTERREFRESH); // what stands behind it, too
            payment->setDue(offered());
            if (goOn)
                note->setText(offered() > Money(0) ? Language::text("settle_changed") : QString());
            TypedAhead::takesMoney(this); // nobody has seen yet what is owed now
            payment->focusRest();
        };
        ArAccountFacade::findArByArid(payer.masterBase.id.toString(), "0", {this, latest(answered)},
                                      {this, [this](const Fault &fault) { note->setText(faultText(fault)); }});
    }

    void take()
    {
        const PaymentForm::Answers answers{{this,
                                            [this](const QList<Num> &) {
                                                close(false);
                                                done();
                                            }},
                                           {this, [this](const QString &why) {
                                                setTaking(false);
                                                note->setText(why);
                                                payment->focusRest();
                                                TypedAhead::takesMoney(this); // keys of before pay nothing again
                                                ask();                        // it may have arrived all the same
                                            }}};
        setTaking(payment->take(payer, answers));
    }

    void setTaking(bool taking)
    {
        payment->setEnabled(!taking);
        defaultButton()->setEnabled(!taking);
    }

    const QString way;
    const Done done;
    PaymentForm *const payment;
    Money owed;
    const Money chosen, later; // of it, if anything is chosen
    TextLabel *const sum;
    QLabel *const note;
    FMasterDto payer;
    Latest latest;
};

void receive(const ReceivableView &view, bool byPhone, const Done &done)
{
    const auto chosen = ReceivableTotals::of(view.chosen).owed;
    ArAccountFacade::findArByArid(view.account.id, "0",
                                  {UserManager::whileLoggedIn(),
                                   [=](const QList<ArAccountDto> &found) {
                                       (new ReceiveWnd(found.value(0, view.account), chosen, byPhone, done))->open();
                                   }},
                                  done.failed());
}

} // namespace

void receivePayment(const ReceivableView &account, const Done &done) { receive(account, false, done); }

void receiveByPhone(const ReceivableView &account, const Done &done) { receive(account, true, done); }
