#include "screens/cashier/payments/settlement_panel.h"

#include "base/date_utils.h"
#include "hotel/calls/pending_request.h"
#include "hotel/cashier/card_payments.h"
#include "hotel/folio/folio_changes.h"
#include "hotel/folio/folio_service.h"
#include "hotel/folio/folio_view.h"
#include "hotel/reservation/blocks.h"
#include "hotel/staff/session.h"
#include "local/store/key_value_store.h"
#include "screens/cashier/bills/stay_bills.h"
#include "screens/cashier/payments/card_entry.h"
#include "screens/cashier/payments/payment_form.h"
#include "ui/fields/check_box.h"
#include "ui/forms/layout.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/label.h"
#include "ui/theme/theme.h"

#include <QCheckBox>
#include <QLabel>
#include <QPushButton>

static const QString printsBillKey = QStringLiteral("print_settlement");

// Whose chosen lines these are, if they are one guest's.
static std::optional<FMasterDto> findLineOwner(const SettlementPanel::Bill &bill)
{
    const auto accnt = bill.lines.value(0).accnt;
    const bool areOne = std::ranges::all_of(bill.lines, [&](const Account &line) { return line.accnt == accnt; });
    return areOne && !bill.lines.isEmpty() ? FolioView{bill.stay}.findGuest(accnt) : std::nullopt;
}

static bool hasArrived(const MasterBase &stay) { return occupiesRoom(stay.sta) && stay.sta != StaySta::RESERVED; }

bool SettlementPanel::Bill::isCheckOut() const
{
    return lines.isEmpty() && hasArrived(stay.masterBase) && !stay.isReservation() &&
           stay.masterBase.rsvClass != StayClass::HOUSE_ACCOUNT;
}

SettlementPanel::SettlementPanel(const Bill &bill, const Callback<QList<Num>> &settled,
                                 const Callback<QList<Num>> &paid)
    : AbstractWnd(bill.title)
    , bill(bill)
    , onSettled(settled)
    , onPaid(paid)
    , lineOwner(findLineOwner(bill))
    , rooms(new QWidget)
    , charge(new TextLabel("charge_label"))
    , pay(new TextLabel("pay_label"))
    , owed(new TextLabel("settle_owed"))
    , note(new QLabel)
    , payment(new PaymentForm)
    , printsBill(new QCheckBox)
    , okBtn(new QPushButton)
    , cancelBtn(pushButton("cancelLabel", this, [this] { closeRequested(); }))
{
    for (const auto &line : bill.lines)
        lines += line.id;
    auto *column = new QVBoxLayout(rooms);
    column->setContentsMargins(0, 0, 0, 0);
    if (lineOwner)
        column->addWidget(new QLabel(lineOwner->displayName()));
    for (const auto &room : lineOwner ? QList<Room>() : bill.rooms) {
        if (!bill.canSelectRooms) {
            column->addWidget(new QLabel(room.name));
            continue;
        }
        auto *box = new QCheckBox(room.name);
        box->setChecked(true);
        connect(box, &QCheckBox::toggled, this, [this] {
            lastPayment = {}; // for another bill
            showNote({});
            fetchBalance();
        });
        column->addWidget(box);
        roomBoxes.append(box);
    }
    // The next box that is pressed stands where it stood.
    if (bill.canSelectRooms) {
        auto place = payment->sizePolicy();
        place.setRetainSizeWhenHidden(true);
        payment->setSizePolicy(place);
    }
    setLook(owed->value, "title");
    setLook(note, "muted");
    note->setWordWrap(true);
    payment->setMinimumWidth(Theme::size(680));
    const auto &stay = bill.stay.masterBase;
    for (const auto partner : {stay.sourceId, stay.agentId, stay.companyId})
        if (partner > 0)
            payment->company = partner;
    payment->isCheckOut = bill.isCheckOut();
    setText(printsBill, "settle_print");
    printsBill->setChecked(EncryptedLocalStoreUtil::getItem(printsBillKey) == u"T");
    connect(printsBill, &QCheckBox::clicked, this,
            [](bool prints) { EncryptedLocalStoreUtil::setItem(printsBillKey, prints ? "T" : "F"); });
    okBtn->setDefault(true);
    setDefaultButton(okBtn);
    connect(okBtn, &QPushButton::clicked, this, &SettlementPanel::submit);
    Row sums{charge, pay, owed, stretch, printsBill};
    sums->setSpacing(Theme::size(2 * Theme::Gap));
    for (auto *sum : {charge, pay, owed}) {
        sum->caption->setMinimumWidth(0);
        auto place = sum->sizePolicy();
        place.setRetainSizeWhenHidden(true);
        sum->setSizePolicy(place);
        sum->hide(); // until the hotel has added up
    }
    // Enter goes from the payment to the button.
    Column{rooms, sums, payment, note, Row{stretch, okBtn, cancelBtn}}.attachTo(content());
    printsBill->setVisible(UserManager::checkAuth("act!bill") == u"1");
    quitBtn = okBtn;
    okBtn->setEnabled(false);
    connect(CardPayments::instance(), &CardPayments::resolved, this, &SettlementPanel::handleLatePayment);
    setText(okBtn, "settle_take");
    payment->setEnabled(false);
    showNote(Language::text("settle_asking"));
    TypeAhead::protectPaymentForm(this);
    fetchBalance();
}

void SettlementPanel::handleLatePayment(const CardPayment &late)
{
    if (!cancelBtn->isEnabled())
        return;
    if (guestAccounts().contains(late.accnt()))
        showNote({}); // that it wasn't known
    fetchBalance();
}

FolioRequest SettlementPanel::folioRequest() const
{
    FolioRequest request;
    request.lines = lines;
    for (int i = 0; i < bill.rooms.size(); ++i)
        if (roomBoxes.isEmpty() || roomBoxes[i]->isChecked())
            request.accounts.append(bill.rooms[i].accnt);
    for (const auto &line : bill.lines) // may be those of a linked room
        if (!request.accounts.contains(line.accnt))
            request.accounts.append(line.accnt);
    return request;
}

// What is paid elsewhere would still be owed here.
FMasterDto SettlementPanel::payer() const
{
    if (lineOwner)
        return *lineOwner;
    const auto settled = folioRequest().accounts;
    if (!settled.contains(bill.stay.masterBase.id))
        for (const auto &other : bill.stay.masterLinkList)
            if (settled.contains(other.masterBase.id))
                return other;
    return bill.stay;
}

// The hotel adds up: a colleague may post meanwhile. Who is about to pay the same as before goes on.
void SettlementPanel::fetchBalance(const std::function<void()> &goOn)
{
    okBtn->setEnabled(false);
    if (folioRequest().accounts.isEmpty())
        return;
    const auto stop = [this](const QString &why) {
        showNote(why);
        balance = {};
        payment->setEnabled(false);
        setText(okBtn, "underway_look");
        okBtn->setEnabled(true);
        if (!rooms->isAncestorOf(window()->focusWidget())) // what else had it is switched off
            okBtn->setFocus(Qt::TabFocusReason);
    };
    const auto failed = [=, this](const Fault &fault) {
        if (!goOn)
            return stop(faultText(fault));
        showNote(faultText(fault)); // nothing was taken, and the next press asks again
        okBtn->setEnabled(true);
    };
    const auto add = [=, this] {
        AccountSubFacadeService::getChargeAndPay(
            folioRequest().toDto(), {this, latest([=, this](const QString &sums) { showBalance(sums, goOn); })},
            {this, failed});
    };
    if (lines.isEmpty())
        return add();
    // The hotel adds up what a colleague has closed, too.
    const auto look = [=, this](const QList<Account> &open) {
        if (const auto unheard = Deposits::acceptUnreportedPayments(lines, open); !unheard.isEmpty()) {
            lines += unheard;
            onPaid(lines);
        }
        const auto isOpen = [&](Num id) { return std::ranges::find(open, id, &Account::id) != open.end(); };
        if (std::ranges::all_of(lines, isOpen))
            return add();
        const auto judge = [=, this](const std::optional<Num> &number) {
            if (number)
                return finishSettlement(*number);
            isOutcomeUnknown = true; // the folio is read again
            stop(Language::text("settle_lines_gone"));
        };
        isSettleReplyLost ? FolioChanges::findSettlement(folioRequest(), {this, latest(judge)}, {this, failed})
                          : judge({});
    };
    FolioChanges::listLines(folioRequest().accounts, true, {this, latest(look)}, {this, failed});
}

void SettlementPanel::showBalance(const QString &sums, const std::function<void()> &goOn)
{
    const Money charged = sums.section(u',', 0, 0).toDouble(), received = sums.section(u',', 1, 1).toDouble();
    const auto owes = charged - received;
    if (goOn && balance == owes)
        return goOn();
    for (auto *sum : {charge, pay, owed})
        sum->show();
    charge->setText(charged.toString());
    pay->setText(received.toString());
    owed->setText(owes.toString());
    const bool open = owes != Money(0);
    const auto left = [&](const char *toTake, const char *toReturn) {
        return LanguageUtil::getMessage(Language::text(owes > Money(0) ? toTake : toReturn),
                                        PendingRequest::paymentText(lastPayment), std::max(owes, -owes).toString());
    };
    if (goOn || !balance)
        showNote(!open                 ? QString()
                 : goOn                ? left("settle_changed", "settle_changed_back")
                 : lastPayment.isSet() ? left("settle_part", "settle_part_back")
                                       : QString());
    payment->setVisible(open);
    payment->setEnabled(true);
    const auto before = std::exchange(balance, owes);
    // Another sum is still paid in the way that was chosen, unless what was sent so may be the part that is paid now.
    const bool isSameWay = before && (*before <=> Money(0)) == (owes <=> Money(0)) && !payment->isOutcomeUnknown();
    if (before != owes && isSameWay)
        hasPaymentFailed && !goOn ? payment->resetForRetry(owes) : payment->setDue(owes);
    else if (before != owes) // else what is typed stays, and is the same payment once more
        payment->startPayment(PaymentForm::Settlement, owes, bill.defaultPayWay);
    setText(okBtn, !open             ? (lines.isEmpty() ? "settle_leave" : "settle_close")
                   : owes > Money(0) ? "settle_take"
                                     : "settle_return");
    okBtn->setEnabled(true);
    TypeAhead::protectPaymentForm(this); // nobody has seen yet what is owed now
    if (!open && lastPayment.isSet())
        settle();
    else if (open)
        lastPayment.isSet() || hasPaymentFailed ? payment->focusAmountIgnoringEnter() : payment->focusAmount();
    else
        okBtn->setFocus(Qt::TabFocusReason);
}

// They are charged as each day is closed: who only wants to pay the evening before would leave without the last one.
static bool hasUnchargedNights(const FolioView &view, const QList<Num> &rooms)
{
    return std::ranges::any_of(view.accountsInRooms(rooms), [&](Num accnt) {
        const auto guest = view.findGuest(accnt);
        return guest && guest->masterBase.rsvClass != StayClass::HOUSE_ACCOUNT && !guest->isDayuse() &&
               guest->masterBase.dep.date() > DateUtils::serverTime().date();
    });
}

void SettlementPanel::confirmCheckOut(const FolioView &view, const QList<Num> &rooms, const CompletionHandler &goOn,
                                      const QString &notice)
{
    auto *login = UserManager::sessionContext();
    const auto ask = [=, isOneGuest = view.isSingleGuest(rooms),
                      hasNights = hasUnchargedNights(view, rooms)](QStringList questions) {
        if (!notice.isEmpty())
            questions.prepend(notice);
        if (questions.isEmpty())
            return goOn();
        // Enter goes on only where one guest leaves as planned and there is one thing to know: who came for one of
        // several may not know of the others.
        const bool isPlain = isOneGuest && questions.size() == 1 && !hasNights && notice.isEmpty();
        if (hasNights)
            questions << Language::text("settle_nights_left");
        const auto question = questions.join(u'\n') + u'\n' + Language::text("settle_anyway");
        const Callback<> yes{login, [goOn] { goOn(); }};
        isPlain ? TheAlert::confirm(question, yes) : TheAlert::confirmDefaultNo(question, yes);
    };
    const auto begin = [=] { AccountSubFacadeService::getCheckOutPromp(FolioRequest{rooms}.toDto(), {login, ask}); };
    FolioChanges::ensureNonePending(view.accountsInRooms(rooms), {login, begin}, showFault(login));
}

void SettlementPanel::submit()
{
    if (!balance)
        return fetchBalance();
    if (const auto chosen = folioRequest().accounts; bill.canSelectRooms && confirmedAccounts != chosen) {
        const CompletionHandler sure{this, [=, this] {
                                         confirmedAccounts = chosen;
                                         submit();
                                     }};
        return confirmCheckOut({bill.stay}, chosen, sure, otherRoomPaymentsText());
    }
    if (balance == Money(0))
        return settle();
    const PaymentForm::Callbacks answers{{this,
                                          [this](const QList<Num> &posted) {
                                              lastPayment = payment->lastSentAmount();
                                              paidByAccount[payer().masterBase.id] += lastPayment;
                                              balance = {}; // what is paid next is another payment
                                              setPaymentInProgress(false);
                                              for (const auto line : lines.isEmpty() ? QList<Num>() : posted)
                                                  if (!lines.contains(line)) // it may have come late
                                                      lines += line;
                                              showNote({});
                                              onPaid(lines.isEmpty() ? posted : lines);
                                              fetchBalance();
                                          }},
                                         {this, [this](const QString &why) {
                                              hasPaymentFailed = true;
                                              showNote(why);
                                              setPaymentInProgress(false);
                                              fetchBalance();
                                          }}};
    payment->payerCards = payer().memberCards();
    payment->holdAccounts = guestAccounts();
    payment->settledLines = lines;
    const auto take = [=, this] {
        okBtn->setEnabled(true);
        if (!payment->submitPayment(payer(), answers))
            return;
        showNote(Language::text("settle_taking"));
        setPaymentInProgress(true);
        okBtn->setEnabled(false);
    };
    payment->confirm(bill.stay,
                     {this, [=, this, asked = balance] {
                          // A late payment may have changed it meanwhile.
                          if (balance != asked)
                              return;
                          payment->focusAmountIgnoringEnter(); // the button, switched off, would hand it on to Cancel
                          fetchBalance(take);
                      }});
}

QList<Num> SettlementPanel::guestAccounts() const
{
    return FolioView{bill.stay}.accountsInRooms(folioRequest().accounts);
}

QList<Num> SettlementPanel::departingAccounts() const { return lines.isEmpty() ? guestAccounts() : QList<Num>(); }

// With other rooms, or after a new start, another sum would be asked for meanwhile, and paid as well.
void SettlementPanel::setPaymentInProgress(bool taking)
{
    for (auto *widget : std::initializer_list<QWidget *>{rooms, payment, cancelBtn})
        widget->setEnabled(!taking);
}

void SettlementPanel::closeRequested()
{
    if (!cancelBtn->isEnabled())
        return;
    AbstractWnd::closeRequested();
    if (isOutcomeUnknown) // they may have left
        onSettled(departingAccounts());
    else if (lines.isEmpty() || hasPaymentFailed)
        onPaid({}); // the hotel may have charged the last night or hours, or have what failed
}

// Who has left, if anybody: a reservation, or who never came, has only been paid back.
static QString outcomeText(const SettlementPanel::Bill &bill, const QList<Num> &accounts)
{
    const auto &own = bill.stay.masterBase;
    const bool came = hasArrived(own);
    QStringList gone, settled;
    for (const auto &room : bill.rooms)
        if (accounts.contains(room.accnt) && own.rsvClass != StayClass::HOUSE_ACCOUNT)
            (came || room.accnt != own.id ? gone : settled) << room.name;
    const auto &names = gone.isEmpty() ? settled : gone;
    return names.isEmpty()
               ? QString()
               : LanguageUtil::getMessage(Language::text(gone.isEmpty() ? "stay_settled" : "stay_checked_out"),
                                          names.join(QStringLiteral(", ")));
}

void SettlementPanel::settle()
{
    okBtn->setEnabled(false);
    setPaymentInProgress(true); // what else is paid meanwhile doesn't settle it twice
    const Callback<Num> done{this, [this](Num number) { finishSettlement(number); }};
    const Callback<Fault> failed{this, [this](const Fault &fault) {
                                     lastPayment = {}; // the next press asks for it
                                     isSettleReplyLost = !PendingRequest::isNotProcessed(fault);
                                     isOutcomeUnknown |= isSettleReplyLost;
                                     setPaymentInProgress(false);
                                     // The lock window asks for the password.
                                     showNote(fault.kind == Fault::NoSession ? QString() : faultText(fault));
                                     fetchBalance();
                                 }};
    const auto send = [=, this] {
        if (!lines.isEmpty())
            return FolioChanges::settleLines(folioRequest(), done, failed);
        Account account;
        account.accnt = payer().masterBase.id;
        AccountSubFacadeService::checkOut(account, FolioRequest::joinIds(folioRequest().accounts), done, failed);
    };
    if (!lines.isEmpty())
        return send();
    const Callback<QString> stay{this, [this](const QString &why) {
                                     lastPayment = {};
                                     setPaymentInProgress(false);
                                     showNote(why);
                                     fetchBalance();
                                 }};
    CardEntry::beforeCheckOut(guestAccounts(), {this, send}, stay);
}

void SettlementPanel::finishSettlement(Num number)
{
    CardPayments::instance()->linkToSettlement(guestAccounts(), number, lines);
    const auto settled = this->onSettled;
    const auto stay = payer().masterBase.id;
    const auto left = departingAccounts();
    const auto outcome = outcomeText(bill, left);
    const bool prints = !printsBill->isHidden() && printsBill->isChecked();
    close(false);
    settled(left);
    if (!outcome.isEmpty())
        showToast(outcome);
    if (prints)
        printSettlementBill(stay, number, true);
}

// A room may turn out to stay after a part was paid for all, and the others would be asked for the same money again.
QString SettlementPanel::otherRoomPaymentsText() const
{
    QStringList texts;
    const auto chosen = guestAccounts();
    for (const auto &room : bill.rooms)
        if (const auto sum = paidByAccount.value(room.accnt); sum.cents() && !chosen.contains(room.accnt))
            texts << LanguageUtil::getMessage(Language::text("settle_elsewhere"), PendingRequest::paymentText(sum),
                                              room.name);
    return texts.join(u'\n');
}

void SettlementPanel::showNote(const QString &text)
{
    note->setText((text + u'\n' + otherRoomPaymentsText()).trimmed());
    note->setVisible(!note->text().isEmpty());
}
