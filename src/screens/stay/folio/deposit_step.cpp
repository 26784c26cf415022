#include "screens/stay/folio/deposit_step.h"

#include "hotel/cashier/card_payments.h"
#include "hotel/shared/event_types.h"
#include "screens/cashier/bills/stay_bills.h"
#include "screens/cashier/payments/payment_form.h"
#include "ui/forms/button_bar.h"
#include "ui/forms/field_table.h"
#include "ui/hands/typed_ahead.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/theme.h"

#include <QLabel>
#include <QPushButton>

AdvanceReceipt::AdvanceReceipt(ShownStay &stay)
    : StayStep(stay)
    , payment(new PaymentForm)
    , takeBtn(new QPushButton)
    , failure(new QLabel)
{
    setLook(failure, "error");
    failure->setWordWrap(true);
    Column{Row{payment->offerKinds(), stretch}, payment, Row{{failure, 1}, takeBtn}, stretch}.attachTo(this);
    setDefaultButton(takeBtn);
    connect(payment, &PaymentForm::entered, this, [this](bool inAuth) {
        setText(takeBtn, inAuth ? "preauth_take" : "deposit_take");
        failure->clear();
        if (openFlag())
            payment->focusAmount();
    });
    connect(&stay, &ShownStay::depositAsked, this, [this](bool inAuth) {
        if (inAuth != payment->inAuth()) // the chosen way to pay stays
            payment->enter(inAuth);
    });
    connect(takeBtn, &QPushButton::clicked, this, &AdvanceReceipt::take);
    connect(CardPayments::desk(), &CardPayments::settled, this, &AdvanceReceipt::paidLate);
}

// What arrived after all isn't offered once more.
void AdvanceReceipt::paidLate(const CardPayment &late, bool isPosted)
{
    if (!isPosted || late.accnt() != stay->masterBase.id || payment->amount() != Money(late.st->amount.toDouble()))
        return;
    failure->clear();
    payment->begin(payment->inAuth() ? PaymentForm::Hold
                                     : PaymentForm::Deposit); // the focus stays where somebody types
}

void AdvanceReceipt::setPageValues()
{
    payment->setReserved(stay->masterBase.sta == StaySta::RESERVED);
    // What is typed waits while the same stay is saved or loaded again.
    if (const auto id = stay->isNew() ? Num() : stay->masterBase.id; id != begunFor) {
        begunFor = id;
        clear();
    }
    if (const auto again = value(stay->value, "deposit").toMap(); !again.isEmpty()) {
        stay.learn([](FMasterDto &stay) { stay.value = {}; });
        payment->askAgain(again);
        refused = payment->amount();
    }
}

void AdvanceReceipt::clear()
{
    refused = 0;
    underWay.clear();
    payment->begin(PaymentForm::Deposit);
    payment->enter(false);
}

QString AdvanceReceipt::unfinished() const
{
    const auto amount = payment->amount();
    const bool mayArrive =
        payment->isUnknown() || !underWay.isEmpty() || CardPayments::desk()->mayTake(stay->masterBase.id, amount);
    return !amount.isSet() || amount == Money(0) || amount == refused
               ? QString()
               : LanguageUtil::getMessage(Language::text(mayArrive ? "deposit_unknown" : "deposit_not_taken"),
                                          amount.toString());
}

void AdvanceReceipt::opened()
{
    stay->selectedStepName = stepName;
    failure->clear();
    const auto &sta = stay->masterBase.sta;
    const bool open = !stay->isNew() && !stay->isHistory() && sta != StaySta::CHECKED_OUT && sta != StaySta::CANCELLED;
    for (auto *field : findChildren<QWidget *>(QString(), Qt::FindDirectChildrenOnly))
        setLocked(field, "closed", !open);
    focusStart();
}

bool AdvanceReceipt::focusStart()
{
    endRest(); // who comes here means what they press
    payment->focusAmount();
    return true;
}

void AdvanceReceipt::take()
{
    if (!underWay.isEmpty())
        return TypedAhead::refuse(LanguageUtil::getMessage(Language::text("taking_open"), underWay));
    payment->confirm(*stay, {whileOpen(), [this] { send(); }});
}

void AdvanceReceipt::send()
{
    const auto account = stay->masterBase.id;
    const PaymentForm::Answers answers{{this,
                                        [this, account](const QList<Num> &lines) {
                                            if (stay->masterBase.id == account)
                                                taken(lines);
                                        }},
                                       {this, [this, account](const QString &why) {
                                            if (stay->masterBase.id == account) {
                                                underWay.clear();
                                                failure->setText(why); // stays when another Enter closed the message
                                                Q_EMIT this->stay.told({});
                                            }
                                            if (!why.isEmpty())
                                                TheAlert::show(why);
                                            Q_EMIT this->stay.folioChanged();
                                        }}};
    if (!payment->take(*stay, answers))
        return;
    payment->focusRest(); // another Enter neither takes the next one nor goes on to where its amount isn't typed
    underWay = LanguageUtil::getMessage(Language::text(payment->inAuth() ? "hold_of" : "payment_of"),
                                        payment->taken().toString());
    Q_EMIT stay.told(Language::text("settle_taking")); // the hotel or a card terminal may need long
}

void AdvanceReceipt::taken(const QList<Num> &lines)
{
    const bool isHeld = payment->inAuth();
    if (!isHeld && !lines.isEmpty())
        printDepositReceipt(stay->masterBase.id, lines.last());
    clear();
    if (openFlag() && Occasion::now().isLast())
        payment->focusRest();
    Q_EMIT stay.told(LanguageUtil::getMessage(Language::text(isHeld ? "preauth_taken" : "deposit_taken"),
                                              payment->taken().toString()));
    Q_EMIT stay.paid(payment->taken(), isHeld);
    EventLocator::dispatchEvent(EventTypes::DATAGRID_REFRESH, lines);
}
