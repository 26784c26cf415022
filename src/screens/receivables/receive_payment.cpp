#include "screens/receivables/receive_payment.h"

#include "base/text/language.h"
#include "hotel/stay/stay.h"
#include "hotel/system/event_types.h"
#include "local/options.h"
#include "screens/cashier/payment_form.h"
#include "ui/forms/layout.h"
#include "ui/forms/typed_ahead.h"
#include "ui/panels/dialog.h"
#include "ui/theme/label.h"
#include "ui/theme/theme.h"

static void receive(const ReceivableView &account, const Done &done, const QString &way)
{
    auto *window = new AbstractWnd("ar_pay");
    auto *payment = new PaymentForm;
    auto *owed = new TextLabel("ar_owed");
    auto *note = new QLabel;
    owed->setText(account.account.owed().toString());
    setLook(owed->value, "title");
    setLook(note, "muted");
    note->setWordWrap(true);
    payment->setMinimumWidth(Theme::size(480));
    FMasterDto payer;
    payer.masterBase.id = account.account.id.toDouble();
    const auto take = [=] {
        const auto setTaking = [=](bool taking) {
            payment->setEnabled(!taking);
            window->defaultButton()->setEnabled(!taking);
        };
        const PaymentForm::Answers answers{{window,
                                            [=](const QList<Num> &) {
                                                window->close(false);
                                                done();
                                            }},
                                           {window, [=](const QString &why) {
                                                setTaking(false);
                                                note->setText(why);
                                                payment->focusRest();
                                                TypedAhead::takesMoney(window); // keys of before pay nothing again
                                                // It may have arrived all the same.
                                                EventLocator::dispatchEvent(EventTypes::ARMASTERREFRESH);
                                            }}};
        setTaking(payment->take(payer, answers));
    };
    Column{owed, payment, note, window->okCancel(take)}.attachTo(window->content());
    payment->begin(PaymentForm::Receivable, std::max(Money(0), account.account.owed()), way);
    TypedAhead::takesMoney(window);
    window->open();
    payment->focusAmount(); // or the code that a phone shows
}

void receivePayment(const ReceivableView &account, const Done &done)
{
    receive(account, done, account.account.payCode);
}

void receiveByPhone(const ReceivableView &account, const Done &done)
{
    receive(account, done, ScanPayUtils::getScanPayCodes().value(0));
}
