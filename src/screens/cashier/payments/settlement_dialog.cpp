#include "screens/cashier/payments/settlement_dialog.h"

#include "app/rights.h"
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
    if (bill.selectedLines.isEmpty())
        return {};
    const auto accnt = bill.selectedLines.first().accnt;
    const auto isSameAccount = [&](const Account &line) { return line.accnt == accnt; };
    if (!std::ranges::all_of(bill.selectedLines, isSameAccount))
        return {};
    return ShownFolio{bill.stay}.findGuestByAccount(accnt);
}

// Returns the company that probably pays the bill, or nothing if the stay has none.
static Num findPayingCompany(const MasterBase &stay)
{
    for (const auto companyId : {stay.companyId, stay.agentId, stay.sourceId})
        if (companyId > 0)
            return companyId;
    return {};
}

// Keeps the space of a hidden widget free, so that the others don't move.
static void reserveSpaceWhenHidden(QWidget *widget)
{
    auto policy = widget->sizePolicy();
    policy.setRetainSizeWhenHidden(true);
    widget->setSizePolicy(policy);
}

static bool hasArrived(const MasterBase &stay)
{
    return isUncancelledStayStatus(stay.sta) && stay.sta != StaySta::RESERVED;
}

bool SettlementDialog::Bill::isCheckOut() const
{
    return selectedLines.isEmpty() && hasArrived(stay.masterBase) && !stay.isWholeReservation() &&
           stay.masterBase.rsvClass != StayClass::HOUSE_ACCOUNT;
}

SettlementDialog::SettlementDialog(const Bill &bill, const Callback<QList<Num>> &settledOrUnknown,
                                   const Callback<QList<Num>> &refreshFolio)
    : AbstractWnd(bill.title)
    , bill(bill)
    , onSettledOrUnknown(settledOrUnknown)
    , refreshFolio(refreshFolio)
    , guestOwningAllLines(findSingleOwnerOfLines(bill))
    , roomSelectionWidget(new QWidget)
    , charge(new TextLabel("charge_label")) // the total of the charges
    , pay(new TextLabel("pay_label"))       // the total of the payments
    , owedLabel(new TextLabel("settle_owed"))
    , noteLabel(new QLabel)
    , payment(new PaymentForm)
    , printBillCheckBox(new QCheckBox)
    , okBtn(new QPushButton)
    , cancelBtn(createPushButton("cancelLabel", this, [this] { handleCloseRequest(); }))
{
    for (const auto &line : bill.selectedLines)
        lineIdsToSettle += line.id;
    payment->company = findPayingCompany(bill.stay.masterBase);
    payment->isCheckOut = bill.isCheckOut();
    setText(printBillCheckBox, "settle_print");
    printBillCheckBox->setChecked(EncryptedLocalStoreUtil::getItem(printBillSettingKey) == u"T");
    connect(printBillCheckBox, &QCheckBox::clicked, this,
            [](bool prints) { EncryptedLocalStoreUtil::setItem(printBillSettingKey, prints ? "T" : "F"); });
    okBtn->setDefault(true);
    setDefaultButton(okBtn);
    focusWhenOpened(okBtn);
    connect(okBtn, &QPushButton::clicked, this, &SettlementDialog::submitPaymentOrSettle);
    createLayout();
    printBillCheckBox->setVisible(UserManager::hasRights("act!bill"));
    connect(CardPayments::instance(), &CardPayments::pendingPaymentResolved, this,
            &SettlementDialog::handleLatePayment);
    setText(okBtn, "settle_take");
    okBtn->setEnabled(false); // until the server has returned the balance, like the payment fields
    payment->setEnabled(false);
    showNote(Language::text("settle_asking"));
    fetchBalance();
}

void SettlementDialog::createLayout()
{
    auto *column = new QVBoxLayout(roomSelectionWidget);
    column->setContentsMargins(0, 0, 0, 0);
    if (guestOwningAllLines)
        column->addWidget(new QLabel(guestOwningAllLines->roomAndGuestName()));
    else
        addRooms(column);
    if (bill.canSelectRooms)
        reserveSpaceWhenHidden(payment); // otherwise, the check boxes for the rooms would move
    payment->setMinimumWidth(Theme::size(680));
    setStyleClass(owedLabel->value, "title");
    setStyleClass(noteLabel, "muted");
    noteLabel->setWordWrap(true);
    Row totalsRow{charge, pay, owedLabel, stretch, printBillCheckBox};
    totalsRow->setSpacing(Theme::size(2 * Theme::Gap));
    for (auto *sum : {charge, pay, owedLabel}) {
        sum->captionLabel->setMinimumWidth(0);
        reserveSpaceWhenHidden(sum);
        sum->hide(); // until the server has returned the totals
    }
    // This order makes Enter move from the payment to the button.
    Column{roomSelectionWidget, totalsRow, payment, noteLabel, Row{stretch, okBtn, cancelBtn}}.attachTo(content());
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
    if (isPayingOrSettling()) // the balance is fetched afterwards
        return;
    if (selectedGuestAccounts().contains(late.accnt())) { // removes the note about the unknown outcome
        errorAfterPartialPayment.clear();
        showNote({});
    }
    fetchBalance();
}

FolioOperationParameters SettlementDialog::createSettlementParameters() const
{
    FolioOperationParameters request;
    request.lineIds = lineIdsToSettle;
    for (int i = 0; i < bill.rooms.size(); ++i) {
        const bool isSelected = roomCheckBoxes.isEmpty() || roomCheckBoxes[i]->isChecked();
        if (isSelected)
            request.accounts.append(bill.rooms[i].accnt);
    }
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
    const auto settledAccounts = createSettlementParameters().accounts;
    if (settledAccounts.contains(bill.stay.masterBase.id))
        return bill.stay;
    for (const auto &linkedStay : bill.stay.masterLinkList)
        if (settledAccounts.contains(linkedStay.masterBase.id))
            return linkedStay;
    return bill.stay; // no room is selected
}

// Fetches and shows the balance. If the last payment has covered the rest, then settles the bill. Also called before a
// payment, because a colleague may have posted charges or payments meanwhile: if nothing has changed, only calls
// `payIfUnchanged`.
void SettlementDialog::fetchBalance(const std::function<void()> &payIfUnchanged)
{
    okBtn->setEnabled(false);
    const auto accounts = createSettlementParameters().accounts;
    if (accounts.isEmpty()) // no room is selected, so the button stays disabled
        return;
    if (settlesWholeBill())
        return fetchTotals(payIfUnchanged);
    // The server's total also includes lines that a colleague has settled meanwhile. So first checks that all lines are
    // still open.
    const auto checkLines = [=, this](const QList<Account> &openLines) {
        fetchTotalsIfLinesAreOpen(openLines, payIfUnchanged);
    };
    const bool openOnly = true;
    FolioChanges::fetchLinesOfAccounts(accounts, openOnly, {this, latestBalanceRequest(checkLines)},
                                       createBalanceFaultHandler(payIfUnchanged));
}

void SettlementDialog::fetchTotalsIfLinesAreOpen(const QList<Account> &openLines,
                                                 const std::function<void()> &payIfUnchanged)
{
    // Payments that were posted for these lines, although their reply got lost.
    const auto lostPayments = Deposits::recoverLinesOfLostPayments(lineIdsToSettle, openLines);
    if (!lostPayments.isEmpty()) {
        lineIdsToSettle += lostPayments;
        refreshFolio(lineIdsToSettle);
    }
    const auto isOpen = [&](Num id) { return std::ranges::find(openLines, id, &Account::id) != openLines.end(); };
    if (std::ranges::all_of(lineIdsToSettle, isOpen))
        return fetchTotals(payIfUnchanged);
    const auto showLinesAreSettled = [this] {
        mayAlreadyBeSettled = true; // so that the folio is loaded again when the window closes
        showBalanceError(Language::text("settle_lines_gone"));
    };
    if (!isSettleReplyLost)
        return showLinesAreSettled();
    // The request whose reply was lost may have settled the lines.
    const auto closeIfSettled = [=, this](const std::optional<Num> &settlement) {
        if (settlement)
            closeAfterSettlement(*settlement);
        else
            showLinesAreSettled();
    };
    FolioChanges::fetchSettlementContainingAllLines(createSettlementParameters(),
                                                    {this, latestBalanceRequest(closeIfSettled)},
                                                    createBalanceFaultHandler(payIfUnchanged));
}

void SettlementDialog::fetchTotals(const std::function<void()> &payIfUnchanged)
{
    const auto handleSums = [=, this](const QString &sums) { showBalanceAndContinue(sums, payIfUnchanged); };
    AccountSubFacadeService::getChargeAndPay(createSettlementParameters().toAccountDto(),
                                             {this, latestBalanceRequest(handleSums)},
                                             createBalanceFaultHandler(payIfUnchanged));
}

Callback<Fault> SettlementDialog::createBalanceFaultHandler(const std::function<void()> &payIfUnchanged)
{
    const bool isBeforePayment = bool(payIfUnchanged);
    return {this, [=, this](const Fault &fault) {
                if (!isBeforePayment)
                    return showBalanceError(faultText(fault));
                showNote(faultText(fault)); // nothing was paid, and the next press tries again
                okBtn->setEnabled(true);
            }};
}

// Shows that the balance is unknown. The button then fetches it again.
void SettlementDialog::showBalanceError(const QString &error)
{
    showNote(error);
    balance = {};
    payment->setEnabled(false);
    setText(okBtn, "underway_look"); // "Check again"
    okBtn->setEnabled(true);
    if (!roomSelectionWidget->isAncestorOf(window()->focusWidget())) // the previously focused widget is disabled
        okBtn->setFocus(Qt::TabFocusReason);
}

// Returns the language key for what the button does next.
static const char *settlementButtonCaption(Money due, bool settlesWholeBill)
{
    if (due == Money(0))
        return settlesWholeBill ? "settle_leave" : "settle_close"; // "Check out" or "Settle"
    return due > Money(0) ? "settle_take" : "settle_return";
}

void SettlementDialog::showTotals(Money charged, Money received)
{
    for (auto *sum : {charge, pay, owedLabel})
        sum->show();
    charge->setText(charged.toString());
    pay->setText(received.toString());
    owedLabel->setText((charged - received).toString());
}

// `sums` contains the charges and the payments, such as "480.00,200.00".
void SettlementDialog::showBalanceAndContinue(const QString &sums, const std::function<void()> &payIfUnchanged)
{
    const Money charged = sums.section(u',', 0, 0).toDouble();
    const Money received = sums.section(u',', 1, 1).toDouble();
    const auto due = charged - received;
    const bool isBeforePayment = bool(payIfUnchanged);
    const bool hasChangedBeforePayment = isBeforePayment && balance != due;
    if (isBeforePayment && !hasChangedBeforePayment)
        return payIfUnchanged();
    showTotals(charged, received);
    showAmountDue(due, hasChangedBeforePayment);
    const bool isAmountDue = due != Money(0);
    const bool hasLastPaymentCoveredRest = !isAmountDue && lastPaidAmount.hasValue();
    if (hasLastPaymentCoveredRest)
        return settleOrCheckOut();
    TypeAhead::requireReading(this); // ignores keys that were pressed before the user could see the amount
    if (isAmountDue)
        payment->focusAmountOrPhoneCode();
    else
        okBtn->setFocus(Qt::TabFocusReason);
}

void SettlementDialog::showAmountDue(Money due, bool hasChangedBeforePayment)
{
    const bool isFirstBalanceSincePayment = !balance; // or since the window was opened
    if (hasChangedBeforePayment || isFirstBalanceSincePayment) {
        QStringList notes{amountDueNote(due, hasChangedBeforePayment), std::exchange(errorAfterPartialPayment, {})};
        notes.removeAll(QString());
        showNote(notes.join(u'\n'));
    }
    updatePaymentFields(due, hasChangedBeforePayment);
    setText(okBtn, settlementButtonCaption(due, settlesWholeBill()));
    okBtn->setEnabled(true);
}

// Returns a note that explains why another amount is due than before.
QString SettlementDialog::amountDueNote(Money due, bool hasChangedBeforePayment) const
{
    if (due == Money(0))
        return {};
    const bool isGuestOwing = due > Money(0); // otherwise, the hotel owes the guest money
    const char *text = nullptr;
    if (hasChangedBeforePayment)
        text = isGuestOwing ? "settle_changed" : "settle_changed_back";
    else if (lastPaidAmount.hasValue())
        text = isGuestOwing ? "settle_part" : "settle_part_back";
    if (!text)
        return {};
    const auto dueWithoutSign = std::max(due, -due);
    return Language::text(text, PendingRequest::describePayment(lastPaidAmount), dueWithoutSign);
}

// Whether the guest owes both balances, or the hotel owes both.
static bool hasSameDebtor(Money balance, Money otherBalance)
{
    return (balance <=> Money(0)) == (otherBalance <=> Money(0));
}

void SettlementDialog::updatePaymentFields(Money due, bool hasChangedBeforePayment)
{
    payment->setVisible(due != Money(0));
    payment->setEnabled(true);
    const auto previousBalance = balance;
    balance = due;
    if (previousBalance == due) // the next submit retries the same payment
        return;
    // A payment with an unknown outcome may have changed the balance. The fields are then cleared for the next one.
    const bool keepsPayWay = previousBalance && hasSameDebtor(*previousBalance, due) && !payment->isOutcomeUnknown();
    if (!keepsPayWay)
        payment->resetForNewPayment(PaymentForm::Settlement, due, bill.defaultPayWay);
    else if (hasPaymentFailed && !hasChangedBeforePayment)
        payment->resetForRetry(due);
    else
        payment->setDueAmount(due); // also keeps the guest's phone code if it wasn't used yet
}

// Whether the guests have booked further nights, which aren't charged yet: a night is only charged when its business
// day is closed. A guest who pays the evening before the departure would leave without paying for the last night.
static bool hasUnchargedNights(const ShownFolio &view, const QList<Num> &rooms)
{
    const auto staysLonger = [&](Num accnt) {
        const auto guest = view.findGuestByAccount(accnt);
        if (!guest || guest->masterBase.rsvClass == StayClass::HOUSE_ACCOUNT || guest->isDayuse())
            return false;
        return guest->masterBase.dep.date() > DateUtils::serverTime().date();
    };
    return std::ranges::any_of(view.accountsInRooms(rooms), staysLonger);
}

void SettlementDialog::confirmCheckOut(const ShownFolio &view, const QList<Num> &rooms,
                                       const CompletionHandler &proceed, const QString &notice)
{
    auto *login = UserManager::sessionContext();
    const bool isOneGuest = view.hasOnlyOneGuest(rooms);
    const bool hasNightsLeft = hasUnchargedNights(view, rooms);
    const auto showQuestions = [=](QStringList questions) {
        if (!notice.isEmpty())
            questions.prepend(notice);
        // The server also asks about guests who leave early. So without a question, no nights are left.
        if (questions.isEmpty())
            return proceed();
        // Enter confirms only the routine case. With several guests, the user may not know that all of them leave.
        const bool isRoutine = isOneGuest && !hasNightsLeft && questions.size() == 1 && notice.isEmpty();
        if (hasNightsLeft)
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
    if (!balance) // the button says "Check again"
        return fetchBalance();
    const auto selectedAccounts = createSettlementParameters().accounts;
    const bool hasSelectionChanged = confirmedCheckOutAccounts != selectedAccounts;
    if (bill.canSelectRooms && hasSelectionChanged)
        return confirmCheckOutOfSelectedRooms();
    if (balance == Money(0))
        return settleOrCheckOut();
    payment->cardsForPointRefunds = payer().memberCardNumbers();
    payment->holdAccounts = selectedGuestAccounts();
    payment->lineIdsToSettle = lineIdsToSettle;
    const auto payConfirmedBalance = [this, confirmedBalance = balance] {
        // A late payment may have changed the balance meanwhile. The user then has to confirm the new one.
        if (balance != confirmedBalance)
            return;
        payment->focusAmountOrPhoneCode(); // otherwise, Cancel gets the focus when the next line disables the button
        fetchBalance([this] { submitPayment(); });
    };
    payment->validateAndConfirm(bill.stay, {this, payConfirmedBalance});
}

// Continues with the payment after the confirmation.
void SettlementDialog::confirmCheckOutOfSelectedRooms()
{
    const auto accounts = createSettlementParameters().accounts;
    const auto continueAfterConfirmation = [=, this] {
        confirmedCheckOutAccounts = accounts;
        submitPaymentOrSettle();
    };
    confirmCheckOut({bill.stay}, accounts, {this, continueAfterConfirmation}, paidButDeselectedRoomsText());
}

void SettlementDialog::submitPayment()
{
    okBtn->setEnabled(true); // was disabled by fetchBalance(), but the payment may be invalid
    const PaymentForm::ResultCallbacks answers{{this, &SettlementDialog::handlePaid},
                                               {this, &SettlementDialog::handlePaymentFailure}};
    if (!payment->submitPayment(payer(), answers)) // a field is invalid and shows the error
        return;
    showNote(Language::text("settle_taking"));
    setPayingOrSettling(true);
    okBtn->setEnabled(false);
}

void SettlementDialog::handlePaid(const QList<Num> &postedLineIds)
{
    lastPaidAmount = payment->lastSubmittedAmountWithSign();
    paidAmountsByAccount[payer().masterBase.id] += lastPaidAmount;
    balance = {}; // so that the fields are cleared for the next payment
    setPayingOrSettling(false);
    for (const auto id : postedLineIds) {
        const bool isAlreadyAdded = lineIdsToSettle.contains(id); // when a lost payment was found
        if (!settlesWholeBill() && !isAlreadyAdded)
            lineIdsToSettle += id;
    }
    showNote({});
    refreshFolio(settlesWholeBill() ? postedLineIds : lineIdsToSettle);
    fetchBalance();
}

void SettlementDialog::handlePaymentFailure(const QString &error)
{
    hasPaymentFailed = true;
    const bool isPartPaid = !balance; // handlePaid() was called just before, and has cleared the balance
    if (isPartPaid)
        errorAfterPartialPayment = error;
    showNote(error);
    setPayingOrSettling(false);
    fetchBalance();
}

QList<Num> SettlementDialog::selectedGuestAccounts() const
{
    return ShownFolio{bill.stay}.accountsInRooms(createSettlementParameters().accounts);
}

QList<Num> SettlementDialog::departingAccounts() const
{
    return settlesWholeBill() ? selectedGuestAccounts() : QList<Num>();
}

// Disables the selection of rooms during a payment. If the user selected other rooms, the balance would change and a
// second payment would be requested.
void SettlementDialog::setPayingOrSettling(bool isInProgress)
{
    for (auto *widget : std::initializer_list<QWidget *>{roomSelectionWidget, payment, cancelBtn})
        widget->setEnabled(!isInProgress);
}

// Only setPayingOrSettling() disables this button.
bool SettlementDialog::isPayingOrSettling() const { return !cancelBtn->isEnabled(); }

void SettlementDialog::handleCloseRequest()
{
    if (isPayingOrSettling())
        return;
    AbstractWnd::handleCloseRequest(); // this object is deleted later
    // When the server adds up a whole bill, it also posts the charges that are due on departure.
    const bool mayNewChargesBePosted = settlesWholeBill();
    const bool mayFailedPaymentBePosted = hasPaymentFailed;
    const QList<Num> noLinesToSelect;
    if (mayAlreadyBeSettled) // the guests may have been checked out
        onSettledOrUnknown(departingAccounts());
    else if (mayNewChargesBePosted || mayFailedPaymentBePosted)
        refreshFolio(noLinesToSelect);
}

// Returns a message with the rooms that were checked out. Reservations and no-shows are only settled.
static QString checkedOutOrSettledRoomsText(const SettlementDialog::Bill &bill, const QList<Num> &accounts)
{
    const auto &stay = bill.stay.masterBase;
    if (stay.rsvClass == StayClass::HOUSE_ACCOUNT)
        return {};
    QStringList checkedOut, settled;
    for (const auto &room : bill.rooms) {
        if (!accounts.contains(room.accnt))
            continue;
        // Linked rooms are only in `bill.rooms` if their guests have arrived.
        const bool isOnlySettled = room.accnt == stay.id && !hasArrived(stay);
        if (isOnlySettled)
            settled << room.name;
        else
            checkedOut << room.name;
    }
    const QString separator = ", ";
    if (!checkedOut.isEmpty())
        return Language::text("stay_checked_out", checkedOut.join(separator));
    if (!settled.isEmpty())
        return Language::text("stay_settled", settled.join(separator));
    return {};
}

void SettlementDialog::settleOrCheckOut()
{
    okBtn->setEnabled(false);
    setPayingOrSettling(true); // prevents another payment and a second settlement
    if (!settlesWholeBill())
        return FolioChanges::settleLines(createSettlementParameters(), {this, &SettlementDialog::closeAfterSettlement},
                                         {this, &SettlementDialog::handleSettlementFault});
    const auto checkOut = [this] {
        Account account;
        account.accnt = payer().masterBase.id;
        AccountSubFacadeService::checkOut(
            account, FolioOperationParameters::joinIds(createSettlementParameters().accounts),
            {this, &SettlementDialog::closeAfterSettlement}, {this, &SettlementDialog::handleSettlementFault});
    };
    CardEntry::ensureNoPaymentOfAnyKindPending(selectedGuestAccounts(), {this, checkOut},
                                               {this, &SettlementDialog::allowPaymentAfterFailure});
}

void SettlementDialog::handleSettlementFault(const Fault &fault)
{
    isSettleReplyLost = !PendingRequest::isCertainlyNotProcessed(fault);
    mayAlreadyBeSettled |= isSettleReplyLost;
    // If the session was lost, the lock window already tells the user.
    allowPaymentAfterFailure(fault.kind == Fault::NoSession ? QString() : faultText(fault));
}

void SettlementDialog::allowPaymentAfterFailure(const QString &error)
{
    lastPaidAmount = {}; // otherwise, the bill would be settled again automatically
    setPayingOrSettling(false);
    showNote(error);
    fetchBalance();
}

void SettlementDialog::closeAfterSettlement(Num settlement)
{
    CardPayments::instance()->linkSlipsToSettlement(selectedGuestAccounts(), settlement, lineIdsToSettle);
    const auto payingStay = payer().masterBase.id;
    const auto departed = departingAccounts();
    const auto outcome = checkedOutOrSettledRoomsText(bill, departed);
    const bool printsBill = !printBillCheckBox->isHidden() && printBillCheckBox->isChecked();
    dismiss();
    onSettledOrUnknown(departed);
    if (!outcome.isEmpty())
        showToast(outcome);
    const bool isAutomatic = true; // prints without a dialog
    if (printsBill)
        printSettlementBill(payingStay, settlement, isAutomatic);
}

// After a partial payment, the user may deselect rooms that have already paid. This text warns the user not to charge
// the same amount to the other rooms.
QString SettlementDialog::paidButDeselectedRoomsText() const
{
    QStringList texts;
    const auto selected = selectedGuestAccounts();
    for (const auto &room : bill.rooms) {
        const auto paidAmount = paidAmountsByAccount.value(room.accnt);
        if (paidAmount.cents() != 0 && !selected.contains(room.accnt))
            texts << Language::text("settle_elsewhere", PendingRequest::describePayment(paidAmount), room.name);
    }
    return texts.join(u'\n');
}

void SettlementDialog::showNote(const QString &text)
{
    noteLabel->setText((text + u'\n' + paidButDeselectedRoomsText()).trimmed());
    noteLabel->setVisible(!noteLabel->text().isEmpty());
}
