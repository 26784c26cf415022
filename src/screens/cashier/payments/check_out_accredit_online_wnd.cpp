/*
 * Collects the amount due for a bill in a dialog, by capturing amounts held on cards, by new card
 * payments, or by recording an offline payment. Each success lowers `remainingDue` and is added to
 * `collectedPayments`. The next payment then starts by itself until nothing is due, unless the
 * user has picked a held amount by hand. `isBusy` ensures that one payment runs at a time, and it
 * blocks closing meanwhile. However the dialog ends, closeAndReportResult() hands over the
 * payments made so far, an error, or both.
 */
#include "screens/cashier/payments/check_out_accredit_online_wnd.h"

#include "base/date_utils.h"
#include "hotel/cashier/deposits.h"
#include "hotel/folio/folio_operation_parameters.h"
#include "hotel/folio/folio_summary.h"
#include "hotel/shared/shared_state.h"
#include "local/options.h"
#include "screens/cashier/payments/card_entry.h"
#include "ui/fields/check_box.h"
#include "ui/grids/grid.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/theme.h"

#include <QCheckBox>
#include <QLabel>
#include <QPushButton>

namespace {

QVariant maskedCardNumber(const QVariant &held) { return maskCardAndIdNumbers(value(held, "cardNo").toString()); }
QVariant remainingHoldAmount(const QVariant &held)
{
    // Computed from the whole record with the same function by which showHolds() filters, so that
    // the list and the filter agree.
    return QVariant::fromValue(toRecord<Accredit>(held).uncapturedAmount());
}

// Lists the guests of the open stay or reservation. The card may belong to any of them.
QVariantList createDisplayedStayGuestRows()
{
    const auto &stayOnScreen = StaticVar::masterClientData, &reservationOnScreen = StaticVar::resrvDto;
    // An open stay takes precedence. The reservation is used only if there is no stay.
    const auto openStay = stayOnScreen ? stayOnScreen : reservationOnScreen;
    if (!openStay)
        return {};
    QVariantList rows;
    const auto addGuestRow = [&rows](const FMasterDto &stay) {
        const auto &guest = stay.masterGuest;
        constexpr auto chineseIdCard = u"01";
        // The number of any other kind of document isn't shown as an ID card number; its cell
        // stays empty.
        const bool hasIdCard = guest.idCode == chineseIdCard;
        rows.append(QVariantMap{{"id", rows.size()},
                                {"name", guest.name},
                                {"idno", hasIdCard ? guest.idNo : QString()},
                                {"rmno", stay.masterBase.rmno}});
    };
    addGuestRow(*openStay);
    for (const auto *others : {&openStay->masterLiveList, &openStay->masterLinkList})
        for (const auto &other : *others)
            addGuestRow(other);
    return rows;
}

} // namespace

void CheckOutAccreditOnlineWnd::collectFromHoldsAndCards(const CardPaymentRequest &bill,
                                                         const Callback<QList<CardPayment>> &paid,
                                                         const Callback<QString> &failed)
{
    const QList<CardPayment> noPayments;
    // If nothing is due, this succeeds at once with an empty list and opens no window, so `paid`
    // has to cope with an empty list.
    if (bill.line.pay == Money(0))
        return paid(noPayments);
    const bool isPaymentMethodMissing = bill.line.taCode.isEmpty();
    if (isPaymentMethodMissing) // doesn't happen: the payment form has checked it
        return;
    auto *dialog = new CheckOutAccreditOnlineWnd(bill, paid, failed);
    dialog->open();
}

CheckOutAccreditOnlineWnd::CheckOutAccreditOnlineWnd(const CardPaymentRequest &bill,
                                                     const Callback<QList<CardPayment>> &paid,
                                                     const Callback<QString> &failed)
    : AbstractWnd("bank_credit_card_pay")
    , bill(bill)
    , onPaid(paid)
    , onPaymentFailed(failed)
    , remainingDue(bill.line.pay)
    , dg(new Grid( // the held amounts
          {{.field = "cardNo", .title = "card_no_gridColumn", .width = 110, .text = maskedCardNumber},
           {"authNo", "simple_m_creditNo", 90},
           {.field = "createDatetime", .title = "datetime", .width = 125, .format = DateUtils::shortDateAndTimeMask},
           {"amount", "amount", 80},
           {.field = "amountUse", .title = "card_held_rest" /* "Left" */, .width = 80, .text = remainingHoldAmount}}))
    , dg1(new Grid( // the guests who may own the card
          {{"rmno", "room_no", 75}, {"name", "name", 170}, {"idno", "id_no_gridColumn", 190}}))
    , authAmountLB(new QLabel) // the sum of the held amounts
    , unDealAmount(new QLabel) // the amount that is still due
    , busyLabel(new QLabel)
    , useCreditFinishFirst(new QCheckBox) // "first use the held amounts"
    , offBtn(createPushButton("card_offline", this, [this] { recordOfflinePayment(); }))
    , oneKeyBtn(createPushButton("settle_take", this, [this] { payWithNextHoldOrCard(); }))
    , cancelBtn(createPushButton("cancelLabel", this, [this] { handleCloseRequest(); }))
{
    setText(useCreditFinishFirst, "card_held_first");
    useCreditFinishFirst->setChecked(bill.usesHoldsFirst);
    offBtn->setVisible(isOptionOn("interface", "show_offpay"));
    dg->setRowNameFields("cardNo amount"); // names the held amount in the question before it is charged
    connect(dg, &Grid::rowActivated, this, &CheckOutAccreditOnlineWnd::confirmAndCaptureHold);
    oneKeyBtn->setDefault(true);
    setDefaultButton(oneKeyBtn);
    focusWhenOpened(oneKeyBtn);
    createLayout();
    // Hides the list, its sum and the check box until held amounts arrive. For a member card, they
    // stay hidden, because nothing is fetched.
    showHolds({});
    showRemainingDue();
    const bool isMemberCard = bill.accntType.trimmed() == CardPaymentRequest::MemberCard;
    if (!isMemberCard) // no amounts are held for a member card, and the user starts its payment with the button
        fetchHoldsAndStart();
}

void CheckOutAccreditOnlineWnd::createLayout()
{
    setStyleClass(unDealAmount, "title");
    setStyleClass(busyLabel, "muted");
    setText(busyLabel, "settle_taking");
    auto busyLabelSizePolicy = busyLabel->sizePolicy();
    // The hidden label keeps its space, so the layout doesn't jump when a payment starts or ends.
    busyLabelSizePolicy.setRetainSizeWhenHidden(true);
    busyLabel->setSizePolicy(busyLabelSizePolicy);
    busyLabel->hide();
    const auto guests = createDisplayedStayGuestRows();
    auto *holdGrid = dg, *guestGrid = dg1;
    guestGrid->setRows(guests);
    guestGrid->setHidden(guests.isEmpty());
    for (auto *list : {holdGrid, guestGrid})
        list->setMinimumSize(Theme::size(520), Theme::size(90));
    auto *remainingDueLabel = unDealAmount, *sumOfHoldsLabel = authAmountLB;
    auto *payButton = oneKeyBtn;
    Column{Form{"settle_owed", remainingDueLabel, lineBreak, "card_held", sumOfHoldsLabel},
           holdGrid,
           useCreditFinishFirst,
           guestGrid,
           busyLabel,
           Row{offBtn, stretch, payButton, cancelBtn}}
        .attachTo(content());
}

void CheckOutAccreditOnlineWnd::fetchHoldsAndStart()
{
    // Until the held amounts are known, the user can't start a payment with this button.
    // Otherwise, a new card payment could be made although a held amount would have covered it.
    oneKeyBtn->setEnabled(false);
    const auto ownAccount = bill.line.accnt;
    auto accounts = bill.holdAccounts;
    // The bill's own account comes first and is queried once. For example, account 7 with hold
    // accounts 5 and 7 results in 7, 5.
    accounts.removeAll(ownAccount); // it may be included already
    accounts.prepend(ownAccount);
    const auto showHoldsAndStart = [this](const QList<Accredit> &fetchedHolds) {
        showHolds(fetchedHolds);
        oneKeyBtn->setEnabled(true);
        oneKeyBtn->setFocus(Qt::TabFocusReason);
        // isHidden() reflects the option that the constructor has applied to the button.
        // isVisible() would also be false while the window itself isn't on the screen.
        const bool canRecordOfflinePayment = !offBtn->isHidden();
        // Without held amounts and without the offline button, a new card payment is the only way
        // left, so it starts without a click.
        const bool canUserChoose = !holds.isEmpty() || canRecordOfflinePayment;
        if (canUserChoose)
            TypeAhead::requireReading(this); // ignores keys that were pressed before
        else
            payWithNextHoldOrCard();
    };
    const auto closeWithFault = [this](const Fault &fault) { closeAndReportResult(faultText(fault)); };
    const auto accountType = bill.line.isReceivableLine() ? Accredit::ReceivableAccount : Accredit::StayAccount;
    Deposits::fetchHolds(accounts, {this, showHoldsAndStart}, {this, closeWithFault}, accountType);
}

void CheckOutAccreditOnlineWnd::confirmAndCaptureHold(const QVariant &row)
{
    // Remembers the id instead of the position, because the list may change while the question is
    // open. If the amount is no longer listed, nothing is captured.
    const auto id = value(row, "id").value<Num>();
    const auto capture = [this, id] {
        // Never reset: from now on, the rest isn't collected automatically, and the user starts
        // each further payment.
        hasUserPickedHold = true;
        for (int i = 0; i < holds.size(); ++i)
            if (holds[i].id == id)
                return captureHold(i);
    };
    const auto captureQuestion = Language::text("ok_want_a_res_note"); // "Complete this pre-authorization?"
    const auto question = TheAlert::formatQuestionWithNames(captureQuestion, dg->rowNamesForMessages({row}));
    TheAlert::confirm(question, {this, capture});
}

void CheckOutAccreditOnlineWnd::showHolds(const QList<Accredit> &newHolds)
{
    holds.clear();
    Money sum = 0;
    for (const auto &hold : newHolds) {
        // Amounts that are used up are left out. Positions passed to captureHold() therefore refer
        // to `holds`, not to the fetched list.
        if (hold.uncapturedAmount() <= Money(0))
            continue;
        holds.append(hold);
        // For example, a hold of 500 with 300 left adds 500 to the sum, while the column for the
        // rest shows 300.
        sum += hold.amount; // the whole amount, like in the list
    }
    dg->setRows(holds);
    authAmountLB->setText(sum.toString());
    for (auto *widget : std::initializer_list<QWidget *>{dg, authAmountLB, useCreditFinishFirst})
        widget->setVisible(!holds.isEmpty());
}

void CheckOutAccreditOnlineWnd::showRemainingDue() { unDealAmount->setText(remainingDue.toString()); }

void CheckOutAccreditOnlineWnd::payWithNextHoldOrCard()
{
    // Runs for the button, at the start and after each success. With 800 due and two holds that
    // yield 500 and 200, three successive calls capture 500, capture 200 and request the last 100
    // as a new card payment. Without the check mark, the first call requests all 800.
    if (useCreditFinishFirst->isChecked() && !holds.isEmpty())
        captureHold(0);
    else
        chargeRemainingDueAsNewCardPayment();
}

void CheckOutAccreditOnlineWnd::captureHold(int row)
{
    // Changes a copy, because later payments still need the bill's original line.
    auto line = bill.line;
    line.pay = capturableAmount(holds[row], remainingDue);
    auto payment = CardPayment::makeCapture(holds[row], line);
    executeCardPayment(payment, row);
}

void CheckOutAccreditOnlineWnd::chargeRemainingDueAsNewCardPayment()
{
    auto line = bill.line;
    line.pay = remainingDue;
    executeCardPayment(CardPayment::fromUnpostedFolioLine(line));
}

void CheckOutAccreditOnlineWnd::executeCardPayment(const CardPayment &request, std::optional<int> capturedHoldRow)
{
    // Also needed although the buttons are disabled during a payment: a capture can arrive late,
    // from a question that was opened before.
    if (isBusy || remainingDue == Money(0))
        return;
    setBusy(true);
    auto payment = request;
    payment.isSale = bill.isForArticleSale;
    payment.room = bill.roomAndGuest; // names the payer in notices
    payment.settled = bill.lineIdsToSettle;
    payment.line->genDate = timestampOfNextPayment();
    const auto handleSuccess = [this, capturedHoldRow](const CardPayment &completedPayment) {
        // The captured hold has to be removed before handlePaymentSuccess(), which may start the
        // next payment at once with the first hold and would capture the same one again. The
        // position is still valid, because no other capture can run while the window is busy.
        if (capturedHoldRow) {
            auto otherHolds = holds;
            otherHolds.removeAt(*capturedHoldRow);
            showHolds(otherHolds);
        }
        handlePaymentSuccess(completedPayment);
    };
    CardEntry::makePayment(payment, {this, handleSuccess}, {this, &CheckOutAccreditOnlineWnd::handlePaymentFailure});
}

void CheckOutAccreditOnlineWnd::recordOfflinePayment()
{
    if (isBusy || remainingDue == Money(0))
        return;
    setBusy(true);
    // Takes the whole rest without contacting the terminal.
    auto payment = CardPayment::fromUnpostedFolioLine(bill.line);
    payment.line->pay = remainingDue;
    payment.line->taRemark = "OFFLINE"; // marks the payment in the folio
    payment.line->genDate = timestampOfNextPayment();
    if (bill.isForArticleSale) // the payment is posted later, together with the sale
        return handlePaymentSuccess(payment);
    const auto handlePosted = [this, payment](Num lineId) {
        auto postedPayment = payment;
        // The caller receives the payment with the id of its posted line. In an article sale,
        // which returns above, the line isn't posted yet.
        postedPayment.line->id = lineId;
        handlePaymentSuccess(postedPayment);
    };
    // Each fault here closes the window instead of allowing another try, because a second posting
    // could enter the same payment twice.
    const auto handleFault = [this](const Fault &fault) {
        const bool mayBePosted = true; // the server's reply may be lost
        handlePaymentFailure({.text = faultText(fault), .mayHaveChangedAmountDue = mayBePosted});
    };
    const QString noPhoneCode;
    Deposits::postPaymentOrCharge(*payment.line, {this, handlePosted}, {this, handleFault}, noPhoneCode,
                                  FolioOperationParameters::parseIds(bill.lineIdsToSettle));
}

// Payments of the same bill need different timestamps. Otherwise, the second one would count as a repetition.
QDateTime CheckOutAccreditOnlineWnd::timestampOfNextPayment() const
{
    // With a bill from 12:00:00, the first payment gets 12:00:00 and the second 12:00:01. Only
    // successes are counted, so a new try after a failure gets the same time again.
    return bill.line.genDate.addSecs(collectedPayments.size());
}

// Disables the window while the terminal is working, which may take minutes.
void CheckOutAccreditOnlineWnd::setBusy(bool on)
{
    isBusy = on;
    busyLabel->setVisible(on);
    for (auto *widget : std::initializer_list<QWidget *>{dg, useCreditFinishFirst, offBtn, oneKeyBtn, cancelBtn})
        widget->setEnabled(!on);
    // Comes after enabling, because a disabled button can't take the focus. Enter then works on
    // the pay button again.
    if (!on)
        oneKeyBtn->setFocus(Qt::TabFocusReason);
}

void CheckOutAccreditOnlineWnd::handlePaymentSuccess(const CardPayment &payment)
{
    // Has to come first: the next payment, which may start below, is ignored while the window is
    // busy.
    setBusy(false);
    collectedPayments.append(payment);
    // Subtracts the amount of the completed payment, not the whole amount due, so a smaller
    // capture leaves a rest to collect.
    remainingDue -= payment.line->pay;
    showRemainingDue();
    if (remainingDue == Money(0))
        closeAndReportResult();
    else if (!hasUserPickedHold)
        payWithNextHoldOrCard();
    else
        TypeAhead::requireReading(this); // the user may have pressed Enter for the whole amount
}

void CheckOutAccreditOnlineWnd::handlePaymentFailure(const CardPaymentError &fault)
{
    setBusy(false);
    // The amount still due is uncertain now, and another try could charge the guest twice. The
    // window closes and reports the error together with any earlier payments.
    if (fault.mayHaveChangedAmountDue)
        return closeAndReportResult(fault.text);
    // The window stays open, so that the user can try again.
    TheAlert::show(fault.text, fault.titleWithCode(Language::text("wjb_exchangfault")));
}

// The window can't be closed while the terminal is working, because it still has to receive the result.
void CheckOutAccreditOnlineWnd::handleCloseRequest()
{
    if (!isBusy)
        closeAndReportResult();
}

void CheckOutAccreditOnlineWnd::closeAndReportResult(const QString &error)
{
    dismiss();
    // `paid` doesn't mean that the bill is covered. If 500 of 800 are paid and the user closes the
    // window, only `paid` is called, with 500. If a payment with an uncertain outcome follows
    // instead, `failed` is called as well, after `paid`. The members are still read here, so
    // dismiss() must not destroy the window immediately.
    const bool hasPayments = !collectedPayments.isEmpty();
    if (hasPayments)
        onPaid(collectedPayments);
    // After a part of the amount was paid, an error is reported in addition to the payments.
    if (!hasPayments || !error.isEmpty())
        onPaymentFailed(error); // an empty text if the user has closed the window
}
