#include "screens/stay/deposit_step.h"

#include "app/rights.h"
#include "base/date_utils.h"
#include "hotel/system/constants.h"
#include "hotel/system/event_types.h"
#include "local/code_lists.h"
#include "local/options.h"
#include "local/pay_ways.h"
#include "ui/codes/suggest_lists.h"
#include "ui/fields/amount_inputs.h"
#include "ui/forms/button_bar.h"
#include "ui/forms/form.h"
#include "ui/forms/layout.h"
#include "ui/panels/fault_message.h"
#include "ui/theme/theme.h"

#include <QLabel>
#include <QPushButton>

AdvanceReceipt::AdvanceReceipt(ShownStay &stay)
    : StayStep(stay)
    , kinds(new ButtonBar({"simple_m_prePay", "pre_auth"}))
    , monTI(new NumericTextinput)
    , codeTransactionInput(new SuggestDataInput(SuggestAdvancedPayMent))
    , bank(new CodeBaseInput("bank"))
    , cardNumText(new QLineEdit)
    , authNumText(new QLineEdit)
    , remarkText(new QLineEdit)
    , takeBtn(new QPushButton)
    , done(new QLabel)
{
    setLook(done, "muted");
    cardNumText->setInputMethodHints(Qt::ImhLatinOnly);
    Column{Row{kinds, stretch},
           WideForm{"payment_colon", codeTransactionInput, "money_colon", monTI, br, "card_no_colon", cardNumText,
                    "khh_colon", bank, br, "simple_m_creditNo", authNumText, br, "remark", remarkText},
           Row{done, stretch, takeBtn}, stretch}
        .attachTo(this);
    setDefaultButton(takeBtn);
    connect(kinds, &ButtonBar::changed, this, [this](int kind) { enter(kind == 1); });
    connect(&stay, &ShownStay::depositAsked, this, [this](bool inAuth) {
        if (inAuth != this->inAuth()) // the chosen way to pay stays
            enter(inAuth);
    });
    connect(codeTransactionInput, &SuggestDataInput::selectedItemChanged, this, &AdvanceReceipt::showWay);
    connect(takeBtn, &QPushButton::clicked, this, &AdvanceReceipt::take);
}

bool AdvanceReceipt::inAuth() const { return kinds->selectedIndex() == 1; }

void AdvanceReceipt::enter(bool inAuth)
{
    inAuth = inAuth && UserManager::checkAuthAndAlert("act!accredit");
    kinds->setSelectedIndex(inAuth);
    setText(takeBtn, inAuth ? "preauth_take" : "deposit_take");
    codeTransactionInput->setSuggestDatas(
        LocalDBUtil::getPayWay2({.preAuth = inAuth, .normal = !inAuth, .scanPay = false}));
    codeTransactionInput->setText(inAuth ? LocalDBUtil::getCreditWayItem() : LocalDBUtil::getRMBWayItem("In"));
    done->clear();
    showWay();
    if (openFlag())
        monTI->setFocus(Qt::TabFocusReason);
}

void AdvanceReceipt::setPageValues()
{
    // What is typed waits while the same stay is saved or loaded again.
    if (const auto id = stay->isNew() ? Num() : stay->masterBase.id; id != begunFor) {
        begunFor = id;
        clear();
    }
}

void AdvanceReceipt::clear()
{
    monTI->setValue(0);
    bank->setText({});
    for (auto *field : {cardNumText, authNumText, remarkText})
        field->clear();
    begun = {};
    enter(false);
}

QString AdvanceReceipt::unfinished() const
{
    const Money amount = monTI->value();
    return amount == Money(0) ? QString()
                              : LanguageUtil::getMessage(Language::text("deposit_not_taken"), amount.toString());
}

void AdvanceReceipt::opened()
{
    stay->selectedStepName = stepName;
    done->clear();
    const auto &sta = stay->masterBase.sta;
    const bool open = !stay->isNew() && !stay->isHistory() && sta != StaySta::CHECKED_OUT && sta != StaySta::CANCELLED;
    for (auto *field : findChildren<QWidget *>(QString(), Qt::FindDirectChildrenOnly))
        field->setEnabled(open);
    monTI->setFocus(Qt::TabFocusReason);
}

CodeTransaction AdvanceReceipt::code() const
{
    return toRecord<CodeTransaction>(value(codeTransactionInput->selectedItem(), inAuth() ? "preTa" : "inTa"));
}

// Only payments by card name a card and a bank.
void AdvanceReceipt::showWay()
{
    const auto way = code();
    const bool byCard = inAuth() || way.catDept == u"T";
    cardNumText->setVisible(byCard);
    bank->setVisible(byCard && !inAuth());
    authNumText->setVisible(inAuth());
    const auto link = CodeBankLinkUtil::getCodeBankLinkByTaCode(way.code);
    bank->setText(byCard && link ? link->bankCode : QString());
}

void AdvanceReceipt::take()
{
    const Deposits::Payment payment{
        .code = code(),
        .amount = monTI->value(),
        .cardNo = cardNumText->isHidden() ? QString() : cardNumText->text().trimmed(),
        .authNo = authNumText->isHidden() ? QString() : authNumText->text().trimmed(),
        .bank = bank->isHidden() ? QString() : bank->text(),
        .remark = remarkText->text().trimmed(),
        .begun = begun.isValid() ? begun : std::max(DateUtils::serverTime(), lastBegun.addSecs(1)),
    };
    if (!checkFields({{codeTransactionInput, !payment.code.code.isEmpty(), "select_pay_type"},
                      {monTI, payment.amount > Money(0), "enter_amount"}}))
        return;
    begun = lastBegun = payment.begun;
    if (takeBtn->hasFocus())
        monTI->setFocus(); // switched off, it would hand the focus on to the next step
    takeBtn->setEnabled(false);

    const auto account = stay->masterBase.id;
    const auto finish = [this, payment, account](const QList<Num> &lines) {
        takeBtn->setEnabled(true);
        if (stay->masterBase.id == account)
            taken(payment, lines);
    };
    const Reply<Fault> failed{this, [this](const Fault &fault) {
                                  takeBtn->setEnabled(true);
                                  if (fault.kind == Fault::Business)
                                      begun = {}; // what is sent next is another payment
                                  // Stays when another Enter has closed the message.
                                  done->setText(faultText(fault));
                                  MivoUtil::showFaultMessage(fault);
                                  Q_EMIT this->stay.folioChanged();
                              }};
    if (inAuth())
        Deposits::hold(Deposits::holdOf(*stay, payment), {this, [finish] { finish({}); }}, failed);
    else
        Deposits::post(Deposits::lineOf(*stay, payment), {this, [finish](Num line) { finish({line}); }}, failed);
}

void AdvanceReceipt::taken(const Deposits::Payment &payment, const QList<Num> &lines)
{
    const auto text = Language::text(inAuth() ? "preauth_taken" : "deposit_taken");
    clear();
    done->setText(LanguageUtil::getMessage(text, payment.amount.toString()));
    EventLocator::dispatchEvent(EventTypes::DATAGRID_REFRESH, lines);
    Q_EMIT stay.folioChanged();
}
