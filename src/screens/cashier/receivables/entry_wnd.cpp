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
    const auto amount = entry.entryChargeAmount() + entry.entryPaymentAmount();
    return QStringList{entry.bizDate.toString("yyyy-MM-dd"),
                       entry.rmno,
                       entry.guestName,
                       localizedValue(QVariant::fromValue(entry), "taDescript|taDescriptEn").toString(),
                       amount.toString(),
                       lineReasonAndRemarkText(QVariant::fromValue(entry))}
        .filter(QRegularExpression(QStringLiteral("."))) // omits empty texts
        .join(QStringLiteral("  ·  "));
}

// Shows an entry with its details, such as a guest's folio or the dishes of a bill.
AbstractWnd *createEntryDetailsWindow(const ArAccount &entry, const char *title, Column &content)
{
    auto *window = new AbstractWnd(title);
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
    content->addWidget(summary);
    content->addWidget(lines, 1);
    return window;
}

QPushButton *createPrintBillButton(const ArAccount &entry, QWidget *window)
{
    return createPushButton("ar_guest_bill", window,
                            [entry] { printSettlementBill(entry.transAccnt.toDouble(), entry.closeId.toDouble()); });
}

} // namespace

// The server's pairs contain only the numbers of a charge and a payment. Adds the entries that have these numbers.
void fetchChargePaymentPairs(const ArApplyDetailDto &example, const ListCallback &show)
{
    const auto fetchPairsOfEntries = [=](const QList<ArAccount> &entries) {
        const auto findEntryByNumber = [entries](const QVariant &number) {
            const auto hasNumber = [&](const ArAccount &entry) { return entry.number.toDouble() == number.toDouble(); };
            return filterRows(entries, hasNumber).value(0);
        };
        const auto addEntriesToPairs = [=](const QVariantList &pairs) {
            QVariantList rows;
            for (const auto &pair : pairs) {
                auto row = toMap(pair);
                row.insert(
                    {{"entry", findEntryByNumber(row["number"])}, {"payment", findEntryByNumber(row["inumber"])}});
                rows << row;
            }
            show(rows);
        };
        ArAccountFacade::listArApplyDetail(example, {show, addEntriesToPairs});
    };
    ArAccountFacade::findArAccountByAccnt(example.accnt.toString(), {show, fetchPairsOfEntries});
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
    Column content{};
    auto *window = createEntryDetailsWindow(entry, "ar_behind_entry", content);
    auto *paymentMatchList = new ListView({.source =
                                               [entry](const ListCallback &show) {
                                                   ArApplyDetailDto example;
                                                   example.accnt = entry.accnt.toDouble();
                                                   example.number = entry.number.toDouble();
                                                   fetchChargePaymentPairs(example, show);
                                               },
                                           .columns = chargePaymentPairColumns(),
                                           .loadsWhenOpened = true,
                                           .emptyText = "no_hex_note"});
    paymentMatchList->setMinimumHeight(Theme::size(150));
    content->addWidget(paymentMatchList, 1);
    Row buttons{};
    if (entry.isEntryFromFolio() && entry.closeId.toDouble() > 0)
        buttons->addWidget(createPrintBillButton(entry, window));
    buttons->addStretch();
    buttons->addWidget(createPushButton("close_label", window, [window] { window->dismiss(); }));
    content->addLayout(buttons);
    content.attachTo(window->content());
    window->open();
}

void promptToAuditReceivableEntry(const ArAccount &entry, const CompletionHandler &audited)
{
    Column content{};
    auto *window = createEntryDetailsWindow(entry, "shenhe_lable", content);
    const auto originalRemark = LineRemark::parse(entry.taRemark);
    auto *remark = new QLineEdit(originalRemark.maskedText());
    content->addLayout(FullWidthForm{"remark", remark});
    const auto buttons = window->createOkCancelButtons([=] {
        window->defaultButton()->setEnabled(false);
        const auto handleAuditError = [=](const Fault &fault) {
            window->defaultButton()->setEnabled(true);
            audited.failureCallback()(fault);
        };
        ArAccountFacade::auditArAccount(entry.id.toString(), entry.transAccnt, entry.closeId,
                                        UserManager::getUserCode(), QString::number(UserManager::getCashier()),
                                        originalRemark.fullTextAfterEdit(remark->text()),
                                        {window,
                                         [=] {
                                             window->dismiss();
                                             audited();
                                         }},
                                        {window, handleAuditError});
    });
    content->addLayout(buttons.layout);
    content.attachTo(window->content());
    window->open();
    window->defaultButton()->setFocus();
    TypeAhead::requireReading(window); // a second Enter would approve the entry
}

void openLinkedAccountsEditor(const ArAccountDto &account, const Callback<> &changed)
{
    auto *window = new AbstractWnd("ar_link");
    // An account without a link has no linked accounts to fetch.
    const auto fetchLinkedAccounts = [id = account.id](const ListCallback &show) {
        ArAccountFacade::findArByArid(id, ArAccountFacade::noLink,
                                      {UserManager::sessionContext(), [show](const QList<ArAccountDto> &found) {
                                           if (found.isEmpty() || !found.first().hasLinkedAccounts())
                                               return show(QVariantList());
                                           ArAccountFacade::findArByArid(ArAccountFacade::noAccount,
                                                                         found.first().linkId, show);
                                       }});
    };
    auto *list = new ListView({.source = fetchLinkedAccounts,
                               .columns = {{"id", "accounts", 70},
                                           {"name", "ar_client_name", 230},
                                           createAmountColumn("balance", "ar_owed", 110)},
                               .loadsWhenOpened = true});
    const auto openLinkForm = [id = account.id](const CompletionHandler &done) {
        auto *accountField = createReceivableAccountField(id);
        (new FormDialog("ar_link", QVariantMap(),
                        {{"account", "ar_account", accountField, FieldRules{.check = required("ar_no_account")}}},
                        [id](const QVariantMap &typed, const CompletionHandler &added) {
                            ArAccountFacade::addParty(id, typed["account"].toString(), added);
                        }))
            ->open(done);
    };
    auto *actions = new SelectedRowActions(list, {createAddAction(openLinkForm),
                                                  {.caption = "delete_label",
                                                   .icon = "delete",
                                                   .isEnabled = &QVariant::isValid,
                                                   .execute = [](const QVariant &row, const CompletionHandler &done) {
                                                       ArAccountFacade::removeParty(value(row, "id").toString(), done);
                                                   }}});
    QObject::connect(actions, &ActionList::actionFinished, window, [changed] { changed(); });
    list->setMinimumSize(Theme::size(460), Theme::size(240));
    Column{list, Row{noMargin, new ActionBar(actions), stretch}}.attachTo(window->content());
    window->showCloseButton(true);
    window->open();
}
