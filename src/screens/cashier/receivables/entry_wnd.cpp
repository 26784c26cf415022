#include "screens/cashier/receivables/entry_wnd.h"

#include "app/records/selected_row_actions.h"
#include "base/date_utils.h"
#include "base/rows.h"
#include "base/text/language.h"
#include "hotel/folio/folio_summary.h"
#include "hotel/receivable/receivable_service.h"
#include "hotel/staff/session.h"
#include "screens/cashier/bills/stay_bills.h"
#include "screens/cashier/receivables/receivable_field.h"
#include "ui/forms/form_dialog.h"
#include "ui/input/type_ahead.h"
#include "ui/theme/theme.h"

#include <QLineEdit>

namespace {

QString describeReceivableEntry(const ArAccount &entry)
{
    const auto amount = entry.entryChargeAmount() + entry.entryPaymentAmount(); // one of them is 0
    QStringList texts{entry.bizDate.toString("yyyy-MM-dd"),
                      entry.rmno,
                      entry.guestName,
                      localizedValue(QVariant::fromValue(entry), "taDescript|taDescriptEn").toString(),
                      amount.toString(),
                      lineReasonAndRemarkText(QVariant::fromValue(entry))};
    texts.removeAll(QString()); // omits empty texts
    return texts.join(QStringLiteral("  ·  "));
}

// Shows an entry with its details, such as a guest's folio or the dishes of a bill.
Column createEntryDetailsColumn(const ArAccount &entry)
{
    auto *summary = new QLabel(describeReceivableEntry(entry));
    setStyleClass(summary, "title");
    const auto fetchDetails = [id = entry.id.toString()](const ListCallback &show) {
        ArAccountFacade::findArDetailByAccount(id, show);
    };
    auto *lines = new ListView({.source = fetchDetails,
                                .columns = {{"genDate", "datetime", 130, GridColumn::Text, DateUtils::dateAndTimeMask},
                                            {"rmno", "room_no", 70},
                                            {"taDescript|taDescriptEn", "descript", 190},
                                            createAmountColumn("charge", "charge_label", 90),
                                            createAmountColumn("pay", "pay_label", 90),
                                            {"createUser", "user", 75}},
                                .loadsWhenOpened = true});
    lines->setMinimumSize(Theme::size(700), Theme::size(230));
    Column details{};
    details->addWidget(summary);
    details->addWidget(lines, 1);
    return details;
}

// Creates a button that prints the bill which the guest received at the check-out.
QPushButton *createPrintBillButton(const ArAccount &entry, QWidget *window)
{
    const Num stay = entry.transAccnt.toDouble(), settlement = entry.closeId.toDouble();
    return createPushButton("ar_guest_bill", window, [=] { printSettlementBill(stay, settlement); });
}

void fetchLinkedAccounts(const QString &account, const ListCallback &show)
{
    const auto fetchAccountsWithSameLink = [show](const QList<ArAccountDto> &found) {
        if (found.isEmpty() || !found.first().hasLinkedAccounts())
            show(QVariantList());
        else
            ArAccountFacade::findArByArid(ArAccountFacade::noAccount, found.first().linkId, show);
    };
    // Fetches the account again, because the user may have linked it since it was shown.
    ArAccountFacade::findArByArid(account, ArAccountFacade::noLink,
                                  {UserManager::sessionContext(), fetchAccountsWithSameLink});
}

// Asks the user for another account, and links it with `account`.
void openAccountLinkForm(const QString &account, const CompletionHandler &done)
{
    const auto addLink = [account](const QVariantMap &typed, const CompletionHandler &added) {
        ArAccountFacade::addParty(account, typed["account"].toString(), added); // links the two accounts
    };
    auto *dialog = new FormDialog("ar_link", QVariantMap(),
                                  {{"account", "ar_account", createReceivableAccountField(account),
                                    FieldRules{.check = required("ar_no_account")}}},
                                  addLink);
    dialog->open(done);
}

QVariant findEntryByNumber(const QList<ArAccount> &entries, const QVariant &number)
{
    const auto hasNumber = [&](const ArAccount &entry) { return entry.number.toDouble() == number.toDouble(); };
    return filterRows(entries, hasNumber).value(0);
}

// The pairs contain only the numbers of a charge and a payment. Adds the entries that have these numbers.
QVariantList addEntriesToPairs(const QVariantList &pairs, const QList<ArAccount> &entries)
{
    QVariantList rows;
    for (const auto &pair : pairs) {
        auto row = toMap(pair);
        const auto chargeNumber = row["number"], paymentNumber = row["inumber"];
        row.insert({{"entry", findEntryByNumber(entries, chargeNumber)},
                    {"payment", findEntryByNumber(entries, paymentNumber)}});
        rows << row;
    }
    return rows;
}

} // namespace

void fetchChargePaymentPairs(const ArApplyDetailDto &criteria, const ListCallback &show)
{
    const auto fetchPairs = [=](const QList<ArAccount> &entries) {
        const auto showPairs = [=](const QVariantList &pairs) { show(addEntriesToPairs(pairs, entries)); };
        ArAccountFacade::listArApplyDetail(criteria, {show.owner(), showPairs});
    };
    ArAccountFacade::findArAccountByAccnt(criteria.accnt.toString(), {show.owner(), fetchPairs});
}

QList<GridColumn> chargePaymentPairColumns()
{
    return {{"entry.bizDate", "date", 85},
            {"entry.rmno", "room_no", 65},
            {"entry.guestName", "guest_name", 90},
            {"entry.taDescript|entry.taDescriptEn", "descript", 95},
            createAmountColumn("charge", "amount", 80),
            {.title = "ar_covered_by", .width = 185, .text = [](const QVariant &pair) -> QVariant {
                 return localizedValue(pair, "payment.taDescript|payment.taDescriptEn").toString() +
                        value(pair, "payment.bizDate").toDateTime().toString(" yyyy-MM-dd");
             }}};
}

void showReceivableEntryDetails(const ArAccount &entry)
{
    auto *window = new AbstractWnd("ar_behind_entry");
    const auto content = createEntryDetailsColumn(entry);
    const auto fetchPaymentMatches = [entry](const ListCallback &show) {
        ArApplyDetailDto criteria;
        criteria.accnt = entry.accnt.toDouble();
        criteria.number = entry.number.toDouble(); // finds the pairs in which the entry is the charge or the payment
        fetchChargePaymentPairs(criteria, show);
    };
    auto *paymentMatchList = new ListView({.source = fetchPaymentMatches,
                                           .columns = chargePaymentPairColumns(),
                                           .loadsWhenOpened = true,
                                           .emptyText = "no_hex_note"}); // "Nothing has been matched yet."
    paymentMatchList->setMinimumHeight(Theme::size(150));
    content->addWidget(paymentMatchList, 1);
    Row buttons{};
    const bool wasBillPrintedAtCheckOut = entry.isEntryFromFolio() && entry.closeId.toDouble() > 0;
    if (wasBillPrintedAtCheckOut)
        buttons->addWidget(createPrintBillButton(entry, window));
    buttons->addStretch();
    buttons->addWidget(createPushButton("close_label", window, [window] { window->dismiss(); }));
    content->addLayout(buttons);
    content.attachTo(window->content());
    window->open();
}

void promptToAuditReceivableEntry(const ArAccount &entry, const CompletionHandler &audited)
{
    auto *window = new AbstractWnd("shenhe_lable"); // "Approve"
    const auto content = createEntryDetailsColumn(entry);
    const auto originalRemark = LineRemark::parse(entry.taRemark);
    auto *remark = new QLineEdit(originalRemark.maskedText()); // hides card numbers
    content->addLayout(FullWidthForm{"remark", remark});
    const auto handleAudited = [=] {
        window->dismiss();
        audited();
    };
    const auto handleAuditError = [=](const Fault &fault) {
        window->defaultButton()->setEnabled(true); // the user can try again
        audited.failureCallback()(fault);
    };
    const auto auditEntry = [=] {
        window->defaultButton()->setEnabled(false);
        const auto shift = QString::number(UserManager::getCashier());
        ArAccountFacade::auditArAccount(
            entry.id.toString(), entry.transAccnt, entry.closeId, UserManager::getUserCode(), shift,
            originalRemark.fullTextAfterEdit(remark->text()), {window, handleAudited}, {window, handleAuditError});
    };
    const auto buttons = window->createOkCancelButtons(auditEntry);
    content->addLayout(buttons.layout);
    content.attachTo(window->content());
    window->open();
    window->defaultButton()->setFocus();
    TypeAhead::requireReading(window); // otherwise, a second Enter would approve the entry at once
}

void openLinkedAccountsEditor(const ArAccountDto &account, const Callback<> &changed)
{
    auto *window = new AbstractWnd("ar_link");
    auto *list = new ListView({.source = [id = account.id](const ListCallback &show) { fetchLinkedAccounts(id, show); },
                               .columns = {{"id", "accounts", 70},
                                           {"name", "ar_client_name", 230},
                                           createAmountColumn("balance", "ar_owed", 110)},
                               .loadsWhenOpened = true});
    const auto openLinkForm = [id = account.id](const CompletionHandler &done) { openAccountLinkForm(id, done); };
    const auto removeLinks = [](const QVariant &row, const CompletionHandler &done) {
        ArAccountFacade::removeParty(value(row, "id").toString(), done); // removes all links of the selected account
    };
    auto *actions = new SelectedRowActions(
        list, {createAddAction(openLinkForm),
               {.caption = "delete_label", .icon = "delete", .isEnabled = &QVariant::isValid, .execute = removeLinks}});
    QObject::connect(actions, &ActionList::actionFinished, window, [changed] { changed(); });
    list->setMinimumSize(Theme::size(460), Theme::size(240));
    Column{list, Row{noMargin, new ActionBar(actions), stretch}}.attachTo(window->content());
    window->showCloseButton(true);
    window->open();
}
