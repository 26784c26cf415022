#include "screens/cashier/payments/check_out_accredit_online_wnd.h"

#include "hotel/cashier/deposits.h"
#include "hotel/folio/folio_request.h"
#include "hotel/folio/folio_summary.h"
#include "hotel/shared/shared_state.h"
#include "local/options.h"
#include "screens/cashier/payments/card_entry.h"
#include "ui/fields/check_box.h"
#include "ui/grids/grid.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/theme.h"

#include <QCheckBox>
#include <QLabel>
#include <QPushButton>

namespace {

QVariant cardOf(const QVariant &held) { return maskedNumbers(value(held, "cardNo").toString()); }
QVariant restOf(const QVariant &held) { return QVariant::fromValue(toRecord<Accredit>(held).rest()); }

// Who may stand at the desk with the card.
QVariantList guests()
{
    const auto shown = StaticVar::masterClientData ? StaticVar::masterClientData : StaticVar::resrvDto;
    if (!shown)
        return {};
    QVariantList rows;
    const auto add = [&rows](const FMasterDto &stay) {
        const auto &guest = stay.masterGuest;
        rows.append(QVariantMap{{"id", rows.size()},
                                {"name", guest.name},
                                {"idno", guest.idCode == u"01" ? guest.idNo : QString()},
                                {"rmno", stay.masterBase.rmno}});
    };
    add(*shown);
    for (const auto *others : {&shown->masterLiveList, &shown->masterLinkList})
        for (const auto &other : *others)
            add(other);
    return rows;
}

} // namespace

void CheckOutAccreditOnlineWnd::take(const Bill &bill, const Reply<QList<CardPayment>> &taken,
                                     const Reply<QString> &failed)
{
    if (bill.line.pay == Money(0))
        taken({});
    else if (!bill.line.taCode.isEmpty())
        (new CheckOutAccreditOnlineWnd(bill, taken, failed))->AbstractWnd::open();
}

CheckOutAccreditOnlineWnd::CheckOutAccreditOnlineWnd(const Bill &bill, const Reply<QList<CardPayment>> &taken,
                                                     const Reply<QString> &failed)
    : AbstractWnd("bank_credit_card_pay")
    , bill(bill)
    , taken(taken)
    , failed(failed)
    , due(bill.line.pay)
    , dg(new Grid({{.field = "cardNo", .title = "card_no_gridColumn", .width = 110, .text = cardOf},
                   {"authNo", "simple_m_creditNo", 90},
                   {.field = "createDatetime", .title = "datetime", .width = 125, .format = "YY-MM-DD JJ:NN"},
                   {"amount", "amount", 80},
                   {.field = "amountUse", .title = "card_held_rest", .width = 80, .text = restOf}}))
    , dg1(new Grid({{"rmno", "room_no", 75}, {"name", "name", 170}, {"idno", "id_no_gridColumn", 190}}))
    , authAmountLB(new QLabel)
    , unDealAmount(new QLabel)
    , note(new QLabel)
    , useCreditFinishFirst(new QCheckBox)
    , offBtn(pushButton("card_offline", this, [this] { payOffline(); }))
    , oneKeyBtn(pushButton("settle_take", this, [this] { goOn(); }))
    , cancelBtn(pushButton("cancelLabel", this, [this] { closeRequested(); }))
{
    setText(useCreditFinishFirst, "card_held_first");
    setLook(unDealAmount, "title");
    setLook(note, "muted");
    setText(note, "settle_taking");
    auto place = note->sizePolicy();
    place.setRetainSizeWhenHidden(true);
    note->setSizePolicy(place);
    note->hide();
    useCreditFinishFirst->setChecked(bill.heldFirst);
    offBtn->setVisible(isOn("interface", "show_offpay"));
    dg->setNames("cardNo amount");
    const auto present = guests();
    dg1->setRows(present);
    dg1->setHidden(present.isEmpty());
    for (auto *list : {dg, dg1})
        list->setMinimumSize(Theme::size(520), Theme::size(90));
    connect(dg, &Grid::picked, this, [this](const QVariant &row) {
        const auto id = value(row, "id").value<Num>();
        const auto question = TheAlert::about(Language::text("ok_want_a_res_note"), dg->namesOf({row}));
        TheAlert::ask(question, {this, [this, id] {
                                     once = true;
                                     for (int i = 0; i < held.size(); ++i)
                                         if (held[i].id == id)
                                             return takeHeld(i);
                                 }});
    });
    oneKeyBtn->setDefault(true);
    setDefaultButton(oneKeyBtn);
    quitBtn = oneKeyBtn;
    Column{Form{"settle_owed", unDealAmount, br, "card_held", authAmountLB},
           dg,
           useCreditFinishFirst,
           dg1,
           note,
           Row{offBtn, stretch, oneKeyBtn, cancelBtn}}
        .attachTo(content());
    showHeld({});
    showDue();
    if (bill.accntType.trimmed() == u"M")
        return;
    oneKeyBtn->setEnabled(false);
    auto accounts = bill.heldFor;
    accounts.removeAll(bill.line.accnt);
    accounts.prepend(bill.line.accnt);
    Deposits::held(accounts,
                   {this,
                    [this](const QList<Accredit> &amounts) {
                        showHeld(amounts);
                        oneKeyBtn->setEnabled(true);
                        oneKeyBtn->setFocus(Qt::TabFocusReason);
                        // There is nothing to choose.
                        if (held.isEmpty() && offBtn->isHidden())
                            goOn();
                    }},
                   {this, [this](const Fault &fault) { end(faultText(fault)); }}, bill.line.isReceivable() ? "A" : "F");
}

void CheckOutAccreditOnlineWnd::showHeld(const QList<Accredit> &amounts)
{
    held.clear();
    Money sum = 0;
    for (const auto &amount : amounts) {
        if (amount.rest() <= Money(0))
            continue;
        held.append(amount);
        sum += amount.amount;
    }
    dg->setRows(held);
    authAmountLB->setText(sum.toString());
    for (auto *widget : std::initializer_list<QWidget *>{dg, authAmountLB, useCreditFinishFirst})
        widget->setVisible(!held.isEmpty());
}

void CheckOutAccreditOnlineWnd::showDue() { unDealAmount->setText(due.toString()); }

void CheckOutAccreditOnlineWnd::goOn()
{
    if (useCreditFinishFirst->isChecked() && !held.isEmpty())
        takeHeld(0);
    else
        charge();
}

void CheckOutAccreditOnlineWnd::takeHeld(int row)
{
    auto line = bill.line;
    line.pay = part(held[row], due);
    auto payment = CardPayment::from(held[row], line);
    operate(payment, row);
}

void CheckOutAccreditOnlineWnd::charge()
{
    auto line = bill.line;
    line.pay = due;
    operate(CardPayment::of(line));
}

void CheckOutAccreditOnlineWnd::operate(const CardPayment &asked, std::optional<int> row)
{
    if (isWorking || due == Money(0))
        return;
    setWorking(true);
    auto payment = asked;
    payment.isSale = bill.isSale;
    payment.room = bill.who;
    payment.settled = bill.settled;
    // Each one is a payment of its own.
    payment.line->genDate = bill.line.genDate.addSecs(payments.size());
    const Reply<CardPayment> done{this, [this, row](const CardPayment &payment) {
                                      if (row) {
                                          auto rest = held;
                                          rest.removeAt(*row);
                                          showHeld(rest);
                                      }
                                      arrived(payment);
                                  }};
    const Reply<CardFault> refused{this, [this](const CardFault &fault) { refuse(fault); }};
    CardEntry::take(payment, done, refused);
}

void CheckOutAccreditOnlineWnd::payOffline()
{
    if (isWorking || due == Money(0))
        return;
    setWorking(true);
    auto payment = CardPayment::of(bill.line);
    payment.line->pay = due;
    payment.line->taRemark = "OFFLINE";
    payment.line->genDate = bill.line.genDate.addSecs(payments.size());
    if (bill.isSale)
        return arrived(payment);
    Deposits::post(*payment.line,
                   {this,
                    [this, payment](Num line) mutable {
                        payment.line->id = line;
                        arrived(payment);
                    }},
                   {this,
                    [this](const Fault &fault) {
                        refuse({faultText(fault), {}, true});
                    }},
                   {}, FolioRequest::ids(bill.settled));
}

// The terminal may need minutes.
void CheckOutAccreditOnlineWnd::setWorking(bool on)
{
    isWorking = on;
    note->setVisible(on);
    for (auto *widget : std::initializer_list<QWidget *>{dg, useCreditFinishFirst, offBtn, oneKeyBtn, cancelBtn})
        widget->setEnabled(!on);
    if (!on)
        oneKeyBtn->setFocus(Qt::TabFocusReason);
}

void CheckOutAccreditOnlineWnd::arrived(const CardPayment &payment)
{
    setWorking(false);
    payments.append(payment);
    due -= payment.line->pay;
    showDue();
    if (due == Money(0))
        end();
    else if (!once)
        goOn();
}

void CheckOutAccreditOnlineWnd::refuse(const CardFault &fault)
{
    setWorking(false);
    if (fault.isOpen)
        return end(fault.text);
    TheAlert::show(fault.text, fault.titled(Language::text("wjb_exchangfault")));
}

// While the terminal works its answer is awaited here.
void CheckOutAccreditOnlineWnd::closeRequested()
{
    if (!isWorking)
        end();
}

void CheckOutAccreditOnlineWnd::end(const QString &why)
{
    const auto taken = this->taken;
    const auto failed = this->failed;
    const auto payments = this->payments;
    close(false);
    if (!payments.isEmpty())
        taken(payments);
    if (payments.isEmpty() || !why.isEmpty())
        failed(why);
}
