#include "screens/stay/deposit_step.h"

#include "base/date_utils.h"
#include "hotel/constants.h"
#include "hotel/event_types.h"
#include "hotel/session.h"
#include "hotel/stay_desk.h"
#include "local/code_lists.h"
#include "local/pay_ways.h"
#include "ui/amount_inputs.h"
#include "ui/fault_message.h"
#include "ui/form.h"
#include "ui/layout.h"
#include "ui/suggest_lists.h"
#include "ui/theme.h"

#include <QLabel>
#include <QPushButton>

AdvanceReceipt::AdvanceReceipt(ShownStay &stay)
    : StayStep(stay, StaticConst::MASTER_STEP4, "advance_info_4")
    , monTI(new NumericTextinput)
    , codeTransactionInput(new SuggestDataInput(
          SuggestAdvancedPayMent, [] { return LocalDBUtil::getPayWay2({.preAuth = false, .scanPay = false}); }))
    , bank(new CodeBaseInput("bank"))
    , cardNumText(new QLineEdit)
    , remarkText(new QLineEdit)
    , takeBtn(new QPushButton)
    , taken(new QLabel)
{
    setText(takeBtn, "deposit_take");
    setLook(taken, "muted");
    cardNumText->setInputMethodHints(Qt::ImhLatinOnly);
    Column{WideForm{"payment_colon", codeTransactionInput, "money_colon", monTI, br, "card_no_colon", cardNumText,
                    "khh_colon", bank, br, "remark", remarkText},
           Row{taken, stretch, takeBtn}, stretch}
        .attachTo(this);
    setDefaultButton(takeBtn);
    connect(codeTransactionInput, &SuggestDataInput::selectedItemChanged, this, &AdvanceReceipt::showWay);
    connect(takeBtn, &QPushButton::clicked, this, &AdvanceReceipt::take);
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
    codeTransactionInput->setText(LocalDBUtil::getRMBWayItem("In"));
    bank->setText({});
    for (auto *field : {cardNumText, remarkText})
        field->clear();
    taken->clear();
    begun = {};
    showWay();
}

void AdvanceReceipt::opened()
{
    stay->selectedStepName = stepName;
    taken->clear();
    const auto &sta = stay->masterBase.sta;
    const bool open = !stay->isNew() && !stay->isHistory() && sta != StaySta::CHECKED_OUT && sta != StaySta::CANCELLED;
    for (QWidget *field : {static_cast<QWidget *>(monTI), static_cast<QWidget *>(codeTransactionInput),
                           static_cast<QWidget *>(cardNumText), static_cast<QWidget *>(bank),
                           static_cast<QWidget *>(remarkText), static_cast<QWidget *>(takeBtn)})
        field->setEnabled(open);
    monTI->setFocus(Qt::TabFocusReason);
}

QVariant AdvanceReceipt::way() const { return codeTransactionInput->selectedItem(); }

// Only payments by card name a card and a bank.
void AdvanceReceipt::showWay()
{
    const bool byCard = value(way(), "inTa.catDept").toString() == u"T";
    cardNumText->setVisible(byCard);
    bank->setVisible(byCard);
}

void AdvanceReceipt::take()
{
    const auto code = toRecord<CodeTransaction>(value(way(), "inTa"));
    const Money amount = monTI->value();
    if (!checkFields({{codeTransactionInput, !code.code.isEmpty(), "select_pay_type"},
                      {monTI, amount > Money(0), "enter_amount"}}))
        return;
    if (!begun.isValid())
        begun = DateUtils::localTime();
    Account line;
    line.accnt = stay->masterBase.id;
    line.taCode = code.code;
    line.arrangeCode = code.arrangeCode;
    line.taDescript = code.descript;
    line.taDescriptEn = code.descriptEn;
    line.pay = amount;
    line.rmno = stay->masterBase.rmno;
    line.bizDate = DateUtils::bizDate;
    line.genDate = begun;
    line.cashier = UserManager::getCashier();
    line.taRemark = remarkText->text();
    line.cardNo = cardNumText->isHidden() ? QString() : cardNumText->text();
    line.acceptBank = bank->isHidden() ? QString("") : bank->text();
    if (takeBtn->hasFocus())
        monTI->setFocus(); // switched off, it would hand the focus on to the next step
    takeBtn->setEnabled(false);
    StayDesk::post(line,
                   {this,
                    [this, line](Num id) {
                        takeBtn->setEnabled(true);
                        if (stay->masterBase.id != line.accnt)
                            return;
                        clear();
                        taken->setText(LanguageUtil::getMessage(Language::text("deposit_taken"), line.pay.toString()));
                        EventLocator::dispatchEvent(EventTypes::DATAGRID_REFRESH, {id});
                        Q_EMIT stay.folioChanged();
                    }},
                   {this, [this](const Fault &fault) {
                        takeBtn->setEnabled(true);
                        MivoUtil::showFaultMessage(fault);
                    }});
}
