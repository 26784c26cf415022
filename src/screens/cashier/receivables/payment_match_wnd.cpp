#include "screens/cashier/receivables/payment_match_wnd.h"

#include "app/records/selected_row_actions.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/calls/pending_request.h"
#include "hotel/folio/folio_summary.h"
#include "hotel/receivable/payment_match.h"
#include "hotel/receivable/receivable_changes.h"
#include "hotel/receivable/receivable_service.h"
#include "hotel/shared/event_types.h"
#include "screens/cashier/receivables/entry_wnd.h"
#include "ui/fields/amount_inputs.h"
#include "ui/grids/grid.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/dialog.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/label.h"
#include "ui/theme/theme.h"

// In the keys of texts, "hexiao", "hex" and "write_off" mean to match payments with charges.

namespace {

GridColumn coveredAmountColumn()
{
    auto column = createAmountColumn("part", "ar_write_off_part", 100);
    column.createEditor = NumericTextinputEditor;
    return column;
}

// Lets the user assign payments to the charges that they cover. Shows the amounts that remain.
class PaymentMatchWnd : public AbstractWnd
{
public:
    PaymentMatchWnd(const QList<ArAccount> &entries, const PaymentMatch &selection, const CompletionHandler &saved)
        : AbstractWnd("hexiao_lable")
        , paymentMatch(entries)
        , wereChargesPreselected(!selection.charges.isEmpty())
        , paymentsTotalLabel(new TextLabel("pay_label"))
        , coveredTotalLabel(new TextLabel("ar_write_off_part"))
        , remainingPaymentLabel(new TextLabel("ar_write_off_rest"))
        , paymentGrid(new Grid({{"used", "ar_write_off_use", 60, GridColumn::CheckBox},
                                {"bizDate", "biz_date", 95},
                                {"taDescript|taDescriptEn", "descript", 220},
                                {"taRemark", "remark", 260},
                                createAmountColumn("open", "amount", 100)}))
        , chargeGrid(new Grid({{"used", "ar_write_off_use", 60, GridColumn::CheckBox},
                               {"bizDate", "biz_date", 95},
                               {"rmno", "room_no", 70},
                               {"guestName", "guest_name", 130},
                               {"taDescript|taDescriptEn", "descript", 180},
                               createAmountColumn("open", "ar_owed", 100),
                               coveredAmountColumn()}))
    {
        paymentGrid->setRows(toGridRows(paymentMatch.payments));
        chargeGrid->setRows(toGridRows(paymentMatch.charges));
        connect(paymentGrid, &Grid::edited, this, &PaymentMatchWnd::handlePaymentEdited);
        connect(chargeGrid, &Grid::edited, this, &PaymentMatchWnd::handleChargeEdited);
        createLayout(saved);
        // If the user had selected payments, `entries` contains no others. So all of them are ticked. If there is only
        // one payment, it is always ticked.
        const bool arePaymentsPreselected = !selection.payments.isEmpty() || paymentMatch.payments.size() == 1;
        for (int payment = 0; payment < paymentMatch.payments.size(); ++payment)
            paymentMatch.setPaymentSelected(payment, arePaymentsPreselected);
        const bool isAnyPaymentSelected = paymentMatch.selectedPaymentTotal() > Money(0);
        auto *initialFocus = isAnyPaymentSelected ? chargeGrid : paymentGrid;
        focusWhenOpened(initialFocus);
        coverPreselectedCharges();
    }

private:
    void createLayout(const CompletionHandler &saved)
    {
        for (auto *sum : {paymentsTotalLabel, coveredTotalLabel, remainingPaymentLabel})
            sum->captionLabel->setMinimumWidth(0);
        setStyleClass(remainingPaymentLabel->value, "title");
        setText(noPaymentWarningLabel, "ar_write_off_choose");
        setStyleClass(noPaymentWarningLabel, "warning");
        // The user can only tick payments. With NoEditTriggers, not even that would be possible.
        paymentGrid->setEditTriggers(QAbstractItemView::AnyKeyPressed);
        paymentGrid->setMinimumSize(Theme::size(760), Theme::size(110));
        paymentGrid->setMaximumHeight(Theme::size(130));
        chargeGrid->setMinimumHeight(Theme::size(290));
        auto *coverOldestButton = createPushButton("ar_write_off_oldest", this, [this] {
            paymentMatch.coverOldestCharges();
            updateGrids();
        });
        Row totalsRow{paymentsTotalLabel,    coveredTotalLabel, remainingPaymentLabel,
                      noPaymentWarningLabel, stretch,           coverOldestButton};
        totalsRow->setSpacing(Theme::size(2 * Theme::Gap));
        Column{paymentGrid, chargeGrid, totalsRow, createOkCancelButtons([=, this] { sendPaymentMatch(saved); })}
            .attachTo(content());
    }

    static QVariantList toGridRows(const QList<ArAccount> &entries)
    {
        QVariantList rows;
        for (int index = 0; index < entries.size(); ++index) {
            const auto &entry = entries[index];
            rows << QVariantMap{{"id", entry.id.toString()},
                                {"index", index}, // in `paymentMatch`; the user may sort the grid differently
                                {"used", "F"},    // the check box
                                {"bizDate", entry.bizDate},
                                {"rmno", entry.rmno},
                                {"guestName", entry.guestName},
                                {"taDescript", entry.taDescript},
                                {"taDescriptEn", entry.taDescriptEn},
                                {"taRemark", lineReasonAndRemarkText(QVariant::fromValue(entry))},
                                {"open", std::abs(entry.entryOpenAmount().toDouble())}, // payments are negative amounts
                                {"part", QVariant::fromValue(Money())}}; // the amount that payments cover
        }
        return rows;
    }

    static bool isTicked(const QVariant &gridRow) { return value(gridRow, "used").toString() == u"T"; }
    static void setTicked(Grid *grid, int row, bool ticked)
    {
        if (isTicked(grid->model()->row(row)) != ticked)
            grid->model()->setValue(row, "used", ticked ? "T" : "F");
    }

    void handlePaymentEdited(int row)
    {
        const auto paymentRow = paymentGrid->model()->row(row);
        paymentMatch.setPaymentSelected(value(paymentRow, "index").toInt(), isTicked(paymentRow));
        coverPreselectedCharges();
    }

    // The user has either typed the covered amount, or ticked the charge to cover it completely.
    void handleChargeEdited(int row, const QByteArray &field)
    {
        const auto chargeRow = chargeGrid->model()->row(row);
        const int charge = value(chargeRow, "index").toInt();
        if (field == "part")
            paymentMatch.setCoveredAmount(charge, value(chargeRow, "part").toDouble());
        else if (isTicked(chargeRow))
            paymentMatch.setCoveredAmount(charge, paymentMatch.charges[charge].entryOpenAmount());
        else
            paymentMatch.setCoveredAmount(charge, 0);
        updateGrids();
    }

    // If the user had selected charges before opening this window, it lists no others. Then assigns the payments to
    // them automatically.
    void coverPreselectedCharges()
    {
        if (wereChargesPreselected)
            paymentMatch.coverOldestCharges();
        updateGrids();
    }

    void updateGrids()
    {
        for (int row = 0; row < paymentGrid->model()->rowCount(); ++row) {
            const int payment = value(paymentGrid->model()->row(row), "index").toInt();
            setTicked(paymentGrid, row, paymentMatch.isPaymentSelected(payment));
        }
        for (int row = 0; row < chargeGrid->model()->rowCount(); ++row) {
            const auto chargeRow = chargeGrid->model()->row(row);
            const auto coveredAmount = paymentMatch.coveredAmount(value(chargeRow, "index").toInt());
            const auto shownAmount = coveredAmount == Money(0) ? Money() : coveredAmount; // an empty cell instead of 0
            if (value(chargeRow, "part").value<Money>() != shownAmount)
                chargeGrid->model()->setValue(row, "part", QVariant::fromValue(shownAmount));
            setTicked(chargeGrid, row, coveredAmount > Money(0));
        }
        paymentsTotalLabel->setText(paymentMatch.selectedPaymentTotal().toString());
        coveredTotalLabel->setText(paymentMatch.coveredTotal().toString());
        remainingPaymentLabel->setText(paymentMatch.remainingPaymentTotal().toString());
        noPaymentWarningLabel->setVisible(paymentMatch.selectedPaymentTotal() == Money(0));
    }

    void sendPaymentMatch(const CompletionHandler &saved)
    {
        const auto assignments = paymentMatch.paymentAssignments();
        if (assignments.isEmpty()) {
            const bool isPaymentMissing = paymentMatch.selectedPaymentTotal() == Money(0);
            TheAlert::show(Language::text(isPaymentMissing ? "ar_write_off_choose" : "ar_write_off_none"));
            return;
        }
        // The timestamp lets the server recognise a repeated request. A retry after a lost reply keeps the timestamp,
        // unless the user has changed the selection.
        if (lastSentPaymentAssignments != assignments) {
            lastSentPaymentAssignments = assignments;
            uniqueTimestamp = createUniqueTimestamp();
        }
        defaultButton()->setEnabled(false);
        const auto handleSaved = [this, saved] {
            dismiss();
            saved();
        };
        const auto handleMatchError = [this, saved](const Fault &fault) {
            defaultButton()->setEnabled(true);
            saved.failureCallback()(fault);
            if (fault.kind != Fault::Business)
                return;
            dismiss(); // the server refuses outdated entries, so the user has to select them again
            EventLocator::dispatchEvent(EventTypes::ARMASTERREFRESH);
        };
        ReceivableChanges::postPaymentMatch(assignments, uniqueTimestamp, {this, handleSaved},
                                            {this, handleMatchError});
    }

    PaymentMatch paymentMatch;
    const bool wereChargesPreselected;
    TextLabel *const paymentsTotalLabel, *const coveredTotalLabel, *const remainingPaymentLabel;
    QLabel *const noPaymentWarningLabel = new QLabel; // tells the user to select a payment first
    Grid *const paymentGrid, *const chargeGrid;
    QDateTime uniqueTimestamp;
    QList<ArApplyDetailDto> lastSentPaymentAssignments;
};

void undoPaymentMatch(const QString &account, const QVariant &match, const Callback<> &changed,
                      const CompletionHandler &done)
{
    const auto handleUndone = done.withReplyHandler(changed); // calls `changed`, then `done`
    const auto handleUndoError = [=](const Fault &fault) {
        done.failureCallback()(fault);
        const bool mayColleagueHaveUndoneMatch = fault.kind == Fault::Business;
        if (mayColleagueHaveUndoneMatch)
            EventLocator::dispatchEvent(EventTypes::ARMASTERREFRESH);
    };
    const Num matchNumber = value(match, "closeId").toDouble();
    ReceivableChanges::undoPaymentMatch(account, matchNumber, createUniqueTimestamp(), handleUndone,
                                        {done.owner(), handleUndoError});
}

QString undoPaymentMatchQuestion(const QVariant &match)
{
    return Language::text("ar_write_off_back_sure", Money(value(match, "charge").toDouble()));
}

} // namespace

void openPaymentMatchWindow(const ShownReceivable &account, const CompletionHandler &done)
{
    // Offers the selected entries. If no payment is among them, also offers all open payments. If no charge is among
    // them, also offers all open charges. ShownReceivable::paymentMatchError() has already refused selected entries
    // that wait for an audit.
    const PaymentMatch selection(account.selectedEntries);
    auto entries = account.selectedEntries;
    for (const auto &entry : account.entries) {
        const bool isPayment = entry.entryOpenAmount() < Money(0);
        const auto &selectedOfSameKind = isPayment ? selection.payments : selection.charges;
        const bool canBeMatched = entry.isEntryAudited();
        if (canBeMatched && selectedOfSameKind.isEmpty())
            entries << entry;
    }
    if (PaymentMatch(entries).payments.isEmpty()) {
        TheAlert::show(Language::text("ar_write_off_no_payment"));
        EventLocator::dispatchEvent(EventTypes::ARMASTERREFRESH); // a colleague may have audited a payment meanwhile
        return;
    }
    auto *window = new PaymentMatchWnd(entries, selection, done);
    window->open();
    TypeAhead::requireReading(window); // otherwise, a second Enter would match the proposed entries at once
}

void showEarlierPaymentMatches(const QString &account, const Callback<> &changed)
{
    auto *window = new AbstractWnd("hexiao_history_lable");
    auto *matchList = new ListView(
        {.source = [account](const ListCallback &show) { ArAccountFacade::findArApplyByAccount(account, show); },
         .columns = {{"createDatetime", "datetime", 110, GridColumn::Text, DateUtils::shortDateAndTimeMask},
                     createAmountColumn("charge", "yihexiao_label", 90),
                     {"createUser", "user", 60}},
         .identity = "closeId",
         .emptyText = "no_hex_note"}); // "Nothing has been matched yet."
    // `query` contains the number of the match that is selected in the other list.
    const auto fetchPairsOfMatch = [account](const ListQuery &query, const ListCallback &show) {
        ArApplyDetailDto criteria;
        criteria.accnt = account.toDouble();
        criteria.closeId = query.fields["closeId"].toDouble();
        fetchChargePaymentPairs(criteria, show);
    };
    auto *pairList = new ListView({.source = fetchPairsOfMatch, .columns = chargePaymentPairColumns()});
    pairList->bindToOtherListSelection(matchList, "closeId", "closeId"); // calls fetchPairsOfMatch()
    const auto undoSelectedMatch = [account, changed](const QVariant &match, const CompletionHandler &done) {
        undoPaymentMatch(account, match, changed, done);
    };
    auto *actions = new SelectedRowActions(matchList, {{.caption = "cancel_hex",
                                                        .icon = "undo",
                                                        .isEnabled = &QVariant::isValid,
                                                        .permission = "ar!apply",
                                                        .question = undoPaymentMatchQuestion,
                                                        .execute = undoSelectedMatch}});
    matchList->setMinimumSize(Theme::size(290), Theme::size(400));
    pairList->setMinimumWidth(Theme::size(630));
    Column{Row{noMargin, {matchList, 2}, {pairList, 3}}, Row{noMargin, new ActionBar(actions), stretch}}.attachTo(
        window->content());
    window->showCloseButton(true);
    window->open();
    matchList->search();
}
