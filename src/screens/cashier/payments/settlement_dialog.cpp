#include "screens/cashier/payments/settlement_dialog.h"

#include "base/date_utils.h"
#include "hotel/calls/pending_request.h"
#include "hotel/cashier/card_payments.h"
#include "hotel/folio/folio_changes.h"
#include "hotel/folio/folio_service.h"
#include "hotel/folio/shown_folio.h"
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

static const QString printBillSettingKey = QStringLiteral("print_settlement");

// Returns the guest to whom all selected lines belong, or nothing if they belong to several guests.
static std::optional<FMasterDto> findSingleOwnerOfLines(const SettlementDialog::Bill &bill)
{
    const auto accnt = bill.selectedLines.value(0).accnt;
    const bool isSingleAccount =
        std::ranges::all_of(bill.selectedLines, [&](const Account &line) { return line.accnt == accnt; });
    return isSingleAccount && !bill.selectedLines.isEmpty() ? ShownFolio{bill.stay}.findGuestByAccount(accnt)
                                                            : std::nullopt;
}

static bool hasArrived(const MasterBase &stay)
{
    return doesStayStatusOccupyRoom(stay.sta) && stay.sta != StaySta::RESERVED;
}

bool SettlementDialog::Bill::isCheckOut() const
{
    return selectedLines.isEmpty() && hasArrived(stay.masterBase) && !stay.isWholeReservation() &&
           stay.masterBase.rsvClass != StayClass::HOUSE_ACCOUNT;
}

SettlementDialog::SettlementDialog(const Bill &bill, const Callback<QList<Num>> &settled,
                                   const Callback<QList<Num>> &paid)
    : AbstractWnd(bill.title)
    , bill(bill)
    , onSettled(settled)
    , onEachPayment(paid)
    , guestOwningAllLines(findSingleOwnerOfLines(bill))
    , roomSelectionWidget(new QWidget)
    , charge(new TextLabel("charge_label"))
    , pay(new TextLabel("pay_label"))
    , owedLabel(new TextLabel("settle_owed"))
    , noteLabel(new QLabel)
    , payment(new PaymentForm)
    , printBillCheckBox(new QCheckBox)
    , okBtn(new QPushButton)
    , cancelBtn(createPushButton("cancelLabel", this, [this] { handleCloseRequest(); }))
{
    for (const auto &line : bill.selectedLines)
        lineIdsToSettle += line.id;
    auto *column = new QVBoxLayout(roomSelectionWidget);
    column->setContentsMargins(0, 0, 0, 0);
    if (guestOwningAllLines)
        column->addWidget(new QLabel(guestOwningAllLines->roomAndGuestName()));
    else
        addRooms(column);
    // Reserves the space of the payment fields while they are hidden, so that the check boxes for the rooms don't move.
    if (bill.canSelectRooms) {
        auto paymentSizePolicy = payment->sizePolicy();
        paymentSizePolicy.setRetainSizeWhenHidden(true);
        payment->setSizePolicy(paymentSizePolicy);
    }
    setStyleClass(owedLabel->value, "title");
    setStyleClass(noteLabel, "muted");
    noteLabel->setWordWrap(true);
    payment->setMinimumWidth(Theme::size(680));
    const auto &stay = bill.stay.masterBase;
    for (const auto possiblePayingCompanyId : {stay.sourceId, stay.agentId, stay.companyId})
        if (possiblePayingCompanyId > 0)
            payment->company = possiblePayingCompanyId; // the last one that is set takes precedence
    payment->isCheckOut = bill.isCheckOut();
    setText(printBillCheckBox, "settle_print");
    printBillCheckBox->setChecked(EncryptedLocalStoreUtil::getItem(printBillSettingKey) == u"T");
    connect(printBillCheckBox, &QCheckBox::clicked, this,
            [](bool prints) { EncryptedLocalStoreUtil::setItem(printBillSettingKey, prints ? "T" : "F"); });
    okBtn->setDefault(true);
    setDefaultButton(okBtn);
    connect(okBtn, &QPushButton::clicked, this, &SettlementDialog::submitPaymentOrSettle);
    Row totalsRow{charge, pay, owedLabel, stretch, printBillCheckBox};
    totalsRow->setSpacing(Theme::size(2 * Theme::Gap));
    for (auto *sum : {charge, pay, owedLabel}) {
        sum->captionLabel->setMinimumWidth(0);
        auto paymentSizePolicy = sum->sizePolicy();
        paymentSizePolicy.setRetainSizeWhenHidden(true);
        sum->setSizePolicy(paymentSizePolicy);
        sum->hide(); // until the server has returned the totals
    }
    // This order makes Enter move from the payment to the button.
    Column{roomSelectionWidget, totalsRow, payment, noteLabel, Row{stretch, okBtn, cancelBtn}}.attachTo(content());
    printBillCheckBox->setVisible(UserManager::checkAuth("act!bill") == u"1");
    quitBtn = okBtn;
    okBtn->setEnabled(false);
    connect(CardPayments::instance(), &CardPayments::pendingPaymentResolved, this,
            &SettlementDialog::handleLatePayment);
    setText(okBtn, "settle_take");
    payment->setEnabled(false);
    showNote(Language::text("settle_asking"));
    fetchBalance();
}

// Lists the rooms of the bill, with check boxes if the user can select them.
void SettlementDialog::addRooms(QVBoxLayout *column)
{
    for (const auto &roomToSettle : bill.rooms) {
        if (!bill.canSelectRooms) {
            column->addWidget(new QLabel(roomToSettle.name));
            continue;
        }
        auto *roomCheckBox = new QCheckBox(roomToSettle.name);
        roomCheckBox->setChecked(true);
        connect(roomCheckBox, &QCheckBox::toggled, this, [this] {
            lastPaidAmount = {}; // the last payment belongs to another bill
            showNote({});
            fetchBalance();
        });
        column->addWidget(roomCheckBox);
        roomCheckBoxes.append(roomCheckBox);
    }
}

void SettlementDialog::handleLatePayment(const CardPayment &late)
{
    if (!cancelBtn->isEnabled())
        return;
    if (selectedGuestAccounts().contains(late.accnt()))
        showNote({}); // removes the note about the unknown outcome
    fetchBalance();
}

FolioOperationParameters SettlementDialog::createSettlementParameters() const
{
    FolioOperationParameters request;
    request.lineIds = lineIdsToSettle;
    for (int i = 0; i < bill.rooms.size(); ++i)
        if (roomCheckBoxes.isEmpty() || roomCheckBoxes[i]->isChecked())
            request.accounts.append(bill.rooms[i].accnt);
    for (const auto &line : bill.selectedLines) // the selected lines may belong to a linked room
        if (!request.accounts.contains(line.accnt))
            request.accounts.append(line.accnt);
    return request;
}

// Returns the guest to whose account the payment is posted. This must be a guest of a settled room, because other
// payments don't reduce the balance.
FMasterDto SettlementDialog::payer() const
{
    if (guestOwningAllLines)
        return *guestOwningAllLines;
    const auto settled = createSettlementParameters().accounts;
    if (!settled.contains(bill.stay.masterBase.id))
        for (const auto &other : bill.stay.masterLinkList)
            if (settled.contains(other.masterBase.id))
                return other;
    return bill.stay;
}

// Fetches the balance from the server, because a colleague may have posted charges or payments meanwhile. Calls
// `proceed` if the balance hasn't changed.
void SettlementDialog::fetchBalance(const std::function<void()> &proceed)
{
    okBtn->setEnabled(false);
    if (createSettlementParameters().accounts.isEmpty())
        return;
    const auto showFailure = [this](const QString &error) {
        showNote(error);
        balance = {};
        payment->setEnabled(false);
        setText(okBtn, "underway_look");
        okBtn->setEnabled(true);
        if (!roomSelectionWidget->isAncestorOf(window()->focusWidget())) // the previously focused widget is disabled
            okBtn->setFocus(Qt::TabFocusReason);
    };
    const auto failed = [=, this](const Fault &fault) {
        if (!proceed)
            return showFailure(faultText(fault));
        showNote(faultText(fault)); // nothing was paid, and the next press tries again
        okBtn->setEnabled(true);
    };
    const auto fetchTotals = [=, this] {
        AccountSubFacadeService::getChargeAndPay(
            createSettlementParameters().toAccountDto(),
            {this, latestBalanceRequest([=, this](const QString &sums) { showBalanceOrSettle(sums, proceed); })},
            {this, failed});
    };
    if (lineIdsToSettle.isEmpty())
        return fetchTotals();
    // The server's total also includes lines that a colleague has settled meanwhile. So first checks that all lines are
    // still open.
    const auto checkLines = [=, this](const QList<Account> &open) {
        if (const auto lostPayments = Deposits::findLinesOfLostPayments(lineIdsToSettle, open);
            !lostPayments.isEmpty()) {
            lineIdsToSettle += lostPayments;
            onEachPayment(lineIdsToSettle);
        }
        const auto isOpen = [&](Num id) { return std::ranges::find(open, id, &Account::id) != open.end(); };
        if (std::ranges::all_of(lineIdsToSettle, isOpen))
            return fetchTotals();
        const auto handleSettlement = [=, this](const std::optional<Num> &number) {
            if (number)
                return closeAfterSettlement(*number);
            isOutcomeUnknown = true; // so that the folio is loaded again when the window closes
            showFailure(Language::text("settle_lines_gone"));
        };
        if (isSettleReplyLost)
            FolioChanges::fetchSettlementContainingAllLines(
                createSettlementParameters(), {this, latestBalanceRequest(handleSettlement)}, {this, failed});
        else
            handleSettlement({});
    };
    const bool openOnly = true;
    FolioChanges::fetchLinesOfAccounts(createSettlementParameters().accounts, openOnly,
                                       {this, latestBalanceRequest(checkLines)}, {this, failed});
}

void SettlementDialog::showBalanceOrSettle(const QString &sums, const std::function<void()> &proceed)
{
    const Money charged = sums.section(u',', 0, 0).toDouble(), received = sums.section(u',', 1, 1).toDouble();
    const auto due = charged - received;
    if (proceed && balance == due)
        return proceed();
    for (auto *sum : {charge, pay, owedLabel})
        sum->show();
    charge->setText(charged.toString());
    pay->setText(received.toString());
    owedLabel->setText(due.toString());
    const bool isAmountDue = due != Money(0);
    const auto partialPaymentText = [&](const char *toTake, const char *toReturn) {
        return Language::text(due > Money(0) ? toTake : toReturn, PendingRequest::describePayment(lastPaidAmount),
                              std::max(due, -due));
    };
    if (proceed || !balance) {
        QString note;
        if (isAmountDue && proceed)
            note = partialPaymentText("settle_changed", "settle_changed_back");
        else if (isAmountDue && lastPaidAmount.hasValue())
            note = partialPaymentText("settle_part", "settle_part_back");
        showNote(note);
    }
    payment->setVisible(isAmountDue);
    payment->setEnabled(true);
    const auto previousBalance = std::exchange(balance, due);
    // If the guest still has to pay, or still gets money back, the form keeps the payment method. If it is unknown
    // whether the last payment has succeeded, the form is cleared, because that payment may have changed the balance.
    const bool hasSameSign = previousBalance && (*previousBalance <=> Money(0)) == (due <=> Money(0));
    const bool keepsPayWay = hasSameSign && !payment->isOutcomeUnknown();
    const bool hasChanged = previousBalance != due; // with the same balance, the next submit retries the same payment
    if (hasChanged && !keepsPayWay)
        payment->resetForNewPayment(PaymentForm::Settlement, due, bill.defaultPayWay);
    else if (hasChanged && hasPaymentFailed && !proceed)
        payment->resetForRetry(due);
    else if (hasChanged)
        payment->setDueAmount(due);
    if (isAmountDue)
        setText(okBtn, due > Money(0) ? "settle_take" : "settle_return");
    else
        setText(okBtn, lineIdsToSettle.isEmpty() ? "settle_leave" : "settle_close");
    okBtn->setEnabled(true);
    if (!isAmountDue && lastPaidAmount.hasValue())
        return settleOrCheckOut();
    TypeAhead::requireReading(this);
    if (isAmountDue)
        payment->focusAmountOrPhoneCode();
    else
        okBtn->setFocus(Qt::TabFocusReason);
}

// Whether the guests have booked further nights, which aren't charged yet: a night is only charged when its business
// day is closed. A guest who pays the evening before the departure would leave without paying for the last night.
static bool hasUnchargedNights(const ShownFolio &view, const QList<Num> &rooms)
{
    return std::ranges::any_of(view.accountsInRooms(rooms), [&](Num accnt) {
        const auto guest = view.findGuestByAccount(accnt);
        return guest && guest->masterBase.rsvClass != StayClass::HOUSE_ACCOUNT && !guest->isDayuse() &&
               guest->masterBase.dep.date() > DateUtils::serverTime().date();
    });
}

void SettlementDialog::confirmCheckOut(const ShownFolio &view, const QList<Num> &rooms,
                                       const CompletionHandler &proceed, const QString &notice)
{
    auto *login = UserManager::sessionContext();
    const auto showQuestions = [=, isOneGuest = view.hasOnlyOneGuest(rooms),
                                hasNights = hasUnchargedNights(view, rooms)](QStringList questions) {
        if (!notice.isEmpty())
            questions.prepend(notice);
        if (questions.isEmpty())
            return proceed();
        // Enter confirms only if a single guest leaves as planned and there is a single question. With several guests,
        // the user may not know that all of them are checked out.
        const bool isRoutine = isOneGuest && questions.size() == 1 && !hasNights && notice.isEmpty();
        if (hasNights)
            questions << Language::text("settle_nights_left");
        const auto question = questions.join(u'\n') + u'\n' + Language::text("settle_anyway");
        const Callback<> proceedAfterConfirmation{login, [proceed] { proceed(); }};
        if (isRoutine)
            TheAlert::confirm(question, proceedAfterConfirmation);
        else
            TheAlert::confirmDefaultNo(question, proceedAfterConfirmation);
    };
    const auto fetchQuestions = [=] {
        AccountSubFacadeService::getCheckOutPromp(FolioOperationParameters{rooms}.toAccountDto(),
                                                  {login, showQuestions});
    };
    FolioChanges::ensureNoPendingAccountChanges(view.accountsInRooms(rooms), {login, fetchQuestions},
                                                createFaultMessageCallback(login));
}

void SettlementDialog::submitPaymentOrSettle()
{
    if (!balance)
        return fetchBalance();
    if (const auto accounts = createSettlementParameters().accounts;
        bill.canSelectRooms && confirmedCheckOutAccounts != accounts) {
        const CompletionHandler confirmed{this, [=, this] {
                                              confirmedCheckOutAccounts = accounts;
                                              submitPaymentOrSettle();
                                          }};
        return confirmCheckOut({bill.stay}, accounts, confirmed, paidButDeselectedRoomsText());
    }
    if (balance == Money(0))
        return settleOrCheckOut();
    const PaymentForm::ResultCallbacks answers{
        {this,
         [this](const QList<Num> &posted) {
             lastPaidAmount = payment->lastSentAmount();
             paidAmountsByAccount[payer().masterBase.id] += lastPaidAmount;
             balance = {}; // so that the fields are cleared for the next payment
             setPaymentInProgress(false);
             if (!lineIdsToSettle.isEmpty())
                 for (const auto line : posted)
                     if (!lineIdsToSettle.contains(line)) // the line may have been added by a late payment
                         lineIdsToSettle += line;
             showNote({});
             onEachPayment(lineIdsToSettle.isEmpty() ? posted : lineIdsToSettle);
             fetchBalance();
         }},
        {this, [this](const QString &error) {
             hasPaymentFailed = true;
             showNote(error);
             setPaymentInProgress(false);
             fetchBalance();
         }}};
    payment->cardsForPointRefunds = payer().memberCardNumbers();
    payment->holdAccounts = selectedGuestAccounts();
    payment->lineIdsToSettle = lineIdsToSettle;
    const auto submitPayment = [=, this] {
        okBtn->setEnabled(true);
        if (!payment->submitPayment(payer(), answers))
            return;
        showNote(Language::text("settle_taking"));
        setPaymentInProgress(true);
        okBtn->setEnabled(false);
    };
    payment->validateAndConfirm(bill.stay, {this, [=, this, confirmedBalance = balance] {
                                                // A late payment may have changed the balance meanwhile.
                                                if (balance != confirmedBalance)
                                                    return;
                                                // Disabling the focused button would move the focus to Cancel.
                                                payment->focusAmountOrPhoneCode();
                                                fetchBalance(submitPayment);
                                            }});
}

QList<Num> SettlementDialog::selectedGuestAccounts() const
{
    return ShownFolio{bill.stay}.accountsInRooms(createSettlementParameters().accounts);
}

QList<Num> SettlementDialog::departingAccounts() const
{
    return lineIdsToSettle.isEmpty() ? selectedGuestAccounts() : QList<Num>();
}

// Disables the selection of rooms during a payment. If the user selected other rooms, the balance would change and a
// second payment would be requested.
void SettlementDialog::setPaymentInProgress(bool isInProgress)
{
    for (auto *widget : std::initializer_list<QWidget *>{roomSelectionWidget, payment, cancelBtn})
        widget->setEnabled(!isInProgress);
}

void SettlementDialog::handleCloseRequest()
{
    if (!cancelBtn->isEnabled())
        return;
    AbstractWnd::handleCloseRequest();
    if (isOutcomeUnknown) // the guests may have been checked out
        onSettled(departingAccounts());
    else if (lineIdsToSettle.isEmpty() || hasPaymentFailed)
        onEachPayment({}); // the server may have charged the last night or hours, or received the failed payment
}

// Returns a message with the rooms that were checked out. Reservations and no-shows are only settled.
static QString checkedOutOrSettledRoomsText(const SettlementDialog::Bill &bill, const QList<Num> &accounts)
{
    const auto &stay = bill.stay.masterBase;
    QStringList checkedOut, settled;
    for (const auto &room : bill.rooms)
        if (accounts.contains(room.accnt) && stay.rsvClass != StayClass::HOUSE_ACCOUNT) {
            const bool isOnlySettled = room.accnt == stay.id && !hasArrived(stay);
            (isOnlySettled ? settled : checkedOut) << room.name;
        }
    const auto &names = checkedOut.isEmpty() ? settled : checkedOut;
    return names.isEmpty() ? QString()
                           : Language::text(checkedOut.isEmpty() ? "stay_settled" : "stay_checked_out",
                                            names.join(QStringLiteral(", ")));
}

void SettlementDialog::settleOrCheckOut()
{
    okBtn->setEnabled(false);
    setPaymentInProgress(true); // prevents another payment and a second settlement
    const Callback<Num> done{this, [this](Num number) { closeAfterSettlement(number); }};
    const Callback<Fault> failed{this, [this](const Fault &fault) {
                                     lastPaidAmount = {}; // prevents an automatic retry
                                     isSettleReplyLost = !PendingRequest::isCertainlyNotProcessed(fault);
                                     isOutcomeUnknown |= isSettleReplyLost;
                                     setPaymentInProgress(false);
                                     // If the session was lost, the lock window already tells the user.
                                     showNote(fault.kind == Fault::NoSession ? QString() : faultText(fault));
                                     fetchBalance();
                                 }};
    const auto sendSettlement = [=, this] {
        if (!lineIdsToSettle.isEmpty())
            return FolioChanges::settleLines(createSettlementParameters(), done, failed);
        Account account;
        account.accnt = payer().masterBase.id;
        AccountSubFacadeService::checkOut(
            account, FolioOperationParameters::joinIds(createSettlementParameters().accounts), done, failed);
    };
    if (!lineIdsToSettle.isEmpty())
        return sendSettlement();
    const Callback<QString> handlePending{this, [this](const QString &error) {
                                              lastPaidAmount = {};
                                              setPaymentInProgress(false);
                                              showNote(error);
                                              fetchBalance();
                                          }};
    CardEntry::ensureNoPaymentOfAnyKindPending(selectedGuestAccounts(), {this, sendSettlement}, handlePending);
}

void SettlementDialog::closeAfterSettlement(Num number)
{
    CardPayments::instance()->linkSlipsToSettlement(selectedGuestAccounts(), number, lineIdsToSettle);
    const auto settled = this->onSettled;
    const auto stay = payer().masterBase.id;
    const auto departed = departingAccounts();
    const auto outcome = checkedOutOrSettledRoomsText(bill, departed);
    const bool mustPrint = !printBillCheckBox->isHidden() && printBillCheckBox->isChecked();
    dismiss();
    settled(departed);
    if (!outcome.isEmpty())
        showToast(outcome);
    const bool isAutomatic = true;
    if (mustPrint)
        printSettlementBill(stay, number, isAutomatic);
}

// After a partial payment, the user may deselect rooms that have already paid. This text warns the user not to charge
// the same amount to the other rooms.
QString SettlementDialog::paidButDeselectedRoomsText() const
{
    QStringList texts;
    const auto selected = selectedGuestAccounts();
    for (const auto &room : bill.rooms)
        if (const auto sum = paidAmountsByAccount.value(room.accnt); sum.cents() && !selected.contains(room.accnt))
            texts << Language::text("settle_elsewhere", PendingRequest::describePayment(sum), room.name);
    return texts.join(u'\n');
}

void SettlementDialog::showNote(const QString &text)
{
    noteLabel->setText((text + u'\n' + paidButDeselectedRoomsText()).trimmed());
    noteLabel->setVisible(!noteLabel->text().isEmpty());
}
