/*
 * Shows the main data of one receivable account on a card and lets the user switch to an account
 * linked with it. One table of fields drives both halves of the work: the constructor builds a
 * caption and an empty value label for each entry, and showAccount later fills these labels by the
 * same index. Linked accounts take a separate path: fetchLinkedAccounts requests them, and the
 * answer decides whether the button for choosing one appears. The two calls are independent, so
 * showing another account needs both. The panel doesn't load the chosen account itself, but passes
 * its id on through linkedAccountSelected.
 */
#include "screens/cashier/receivables/receivable_account_summary_panel.h"

#include "base/rows.h"
#include "base/text/language.h"
#include "hotel/receivable/receivable_service.h"
#include "local/codes/code_texts.h"
#include "remote/call_context.h"
#include "ui/forms/layout.h"
#include "ui/grids/grid.h"
#include "ui/lists/list_view.h"
#include "ui/panels/callout_panel.h"
#include "ui/theme/label.h"
#include "ui/theme/theme.h"

namespace {

QString formatDay(const QDate &date) { return date.toString("yyyy-MM-dd"); }

// Returns an empty string unless the excess is above zero, so an account that has used exactly its
// limit gets no warning.
QString creditLimitWarning(const ShownReceivable &shown)
{
    const auto excessAmount =
        ArAccountDto::amountOverLimit(shown.account.amountOwed(), shown.account.credit.toDouble());
    return excessAmount > Money(0) ? Language::text("ar_beyond", excessAmount) : QString();
}

// One entry of the table below. The text function is a plain function pointer, so the lambdas in
// the table can't capture anything and must take all they need from the account passed in.
struct SummaryField
{
    const char *caption;
    QString (*text)(const ShownReceivable &);
};
// The fields of the summary. The first `fieldsPerColumn` are in the first column, from top to bottom, and so on.
constexpr SummaryField summaryFields[] = {
    {"ar_owed", [](const ShownReceivable &shown) { return shown.account.amountOwed().toString(); }},
    {"credit_label", [](const ShownReceivable &shown) { return Money(shown.account.credit.toDouble()).toString(); }},
    {"ar_owed_since", [](const ShownReceivable &shown) { return formatDay(shown.oldestDebtDate()); }},
    {"ar_client_type",
     [](const ShownReceivable &shown) {
         return MivoUtil::codeBaseCodeToDescript("ar_category", shown.account.arCategory);
     }},
    {"ar_level",
     [](const ShownReceivable &shown) {
         return MivoUtil::codeBaseCodeToDescript("ar_limit_type", shown.account.limitType);
     }},
    {"ar_cycle",
     [](const ShownReceivable &shown) {
         return MivoUtil::codeBaseCodeToDescript("ar_cycle_type", shown.account.arCycle);
     }},
    {"ar_client_date_end",
     [](const ShownReceivable &shown) {
         // A permanent account shows a fixed text here, whatever end date it has stored.
         return shown.account.isPermanent == u'T' ? Language::text("ar_forver_accnt")
                                                  : formatDay(shown.account.dep.date());
     }},
    {"ar_client_bianhao" /* "AR no." */, [](const ShownReceivable &shown) { return shown.account.manualNo; }},
    {"link_man", [](const ShownReceivable &shown) { return shown.account.linkman; }},
    {"phone_no", [](const ShownReceivable &shown) { return shown.account.phone; }},
    {"email", [](const ShownReceivable &shown) { return shown.account.email; }},
    {"address", [](const ShownReceivable &shown) { return shown.account.addess; }},
    {"sales_man",
     [](const ShownReceivable &shown) {
         // Returns the name of the salesperson with this code.
         return MivoUtil::translateToLocalLanguage("sales_man", shown.account.salesman);
     }},
    {"remark", [](const ShownReceivable &shown) { return shown.account.remark; }}};
// With 14 fields, this gives three full columns and a fourth with two fields.
constexpr int fieldsPerColumn = 4;

// Activating a row closes the dialog with the id of that account as its result.
struct LinkedAccountSelectionDialog : DialogWithResult<QString>
{
    LinkedAccountSelectionDialog(const QVariantList &accounts, const QVariant &selectedAccount)
        : DialogWithResult("ar_link")
    {
        arrowStyle = "top"; // the arrow points up to the button that opens this dialog
        auto *list = new Grid({{"id", "account_id_gridColumn_vy_ar_manage", 70},
                               {"name", "descript_name_gridColumn_vy_ar_manage", 280},
                               createAmountColumn("balance", "balance_gridColumn_vy_ar_manage", 100)});
        list->setFixedSize(Theme::size(480), Theme::size(200));
        list->setRows(accounts);
        list->select(selectedAccount);
        connect(list, &Grid::rowActivated, this,
                [this](const QVariant &account) { closeWithResult(value(account, "id").toString()); });
        Column{list}.attachTo(content());
    }
};

} // namespace

ReceivableAccountSummaryPanel::ReceivableAccountSummaryPanel()
    : name(new ElidedLabel)
    , state(new ElidedLabel)
    , linkedAccountsButton(new QPushButton)
{
    setStyleClass(this, "card");
    setStyleClass(name, "title");
    auto *grid = new QGridLayout;
    grid->setHorizontalSpacing(Theme::size(Theme::Gap));
    grid->setVerticalSpacing(Theme::size(2));
    for (int i = 0; i < int(std::size(summaryFields)); ++i) {
        auto *captionLabel = new ElidedLabel;
        setText(captionLabel, summaryFields[i].caption);
        setStyleClass(captionLabel, "muted");
        // The labels must stay in the order of summaryFields, because showAccount matches them by
        // index.
        valueLabels << new ElidedLabel;
        // Each column of fields consists of two columns of the grid.
        const int row = i % fieldsPerColumn;
        // The division comes first and drops the remainder. For example, field 6 is in row 2, with
        // its caption in column 6 / 4 * 2 = 2 and its value in column 3.
        const int captionColumn = i / fieldsPerColumn * 2, valueColumn = captionColumn + 1;
        grid->addWidget(captionLabel, row, captionColumn);
        grid->addWidget(valueLabels.last(), row, valueColumn);
        // Only the value columns stretch, so spare width goes to the values and not to the
        // captions.
        grid->setColumnStretch(valueColumn, 1);
    }
    // This relies on "ar_owed" being the first entry of summaryFields.
    setStyleClass(valueLabels[0], "title"); // the amount owed
    setStyleClass(linkedAccountsButton, "link");
    linkedAccountsButton->hide();
    // The text includes a count, so it is rebuilt when the language changes. The first call runs
    // while the list is still empty, but the button is hidden then.
    callNowAndOnLanguageChange(linkedAccountsButton, [this] { showLinkedAccountCount(); });
    connect(linkedAccountsButton, &QPushButton::clicked, this, [this] {
        const QVariantMap shownAccount{{"id", shownAccountId}}; // the id is enough to find its row
        auto *dialog = new LinkedAccountSelectionDialog(linkedAccounts, shownAccount);
        dialog->open(linkedAccountsButton, {this, &ReceivableAccountSummaryPanel::linkedAccountSelected});
    });
    auto *closeButton = createPushButton("close_label", this, [this] { Q_EMIT closePressed(); });
    Column{Row{noMargin, name, state, stretch, linkedAccountsButton, closeButton}, grid}.attachTo(this);
}

void ReceivableAccountSummaryPanel::showAccount(const ShownReceivable &shown)
{
    name->setText(shown.account.id + u' ' + shown.account.name);
    const auto stoppedNote = shown.account.isClosed() ? Language::text("stop_use") : QString();
    // Trimming removes the separating space if the note, the warning or both are empty.
    state->setText((stoppedNote + u' ' + creditLimitWarning(shown)).trimmed());
    setStyleClass(state, "error");
    for (int i = 0; i < valueLabels.size(); ++i)
        valueLabels[i]->setText(summaryFields[i].text(shown));
}

void ReceivableAccountSummaryPanel::fetchLinkedAccounts(const ArAccountDto &account)
{
    // This comes before the early return, so that a late answer for the previous account can't
    // fill the list of an account without links.
    latestLinkedAccountsRequest.discardPending();
    // Hides the button until the answer arrives. If the call fails, it stays hidden.
    setLinkedAccounts({});
    if (!account.hasLinkedAccounts())
        return;
    shownAccountId = account.id; // only needed if there are linked accounts
    const IgnoreFailuresScope backgroundCallScope;
    // Searches by the link that the accounts share, not by the id of an account.
    ArAccountFacade::findArByArid(ArAccountFacade::noAccount, account.linkId,
                                  {this, latestLinkedAccountsRequest([this](const QList<ArAccountDto> &accounts) {
                                       setLinkedAccounts(accounts);
                                   })});
}

// The list must be filtered and stored before the count is shown, as the button's text and
// visibility both depend on it. If three accounts arrive and one has no id, the button shows 2. If
// only one is left, the button is hidden.
void ReceivableAccountSummaryPanel::setLinkedAccounts(QList<ArAccountDto> accounts)
{
    accounts.removeIf(std::mem_fn(&ArAccountDto::isNew)); // without an id, an account couldn't be opened
    linkedAccounts = toVariantRows(accounts);
    showLinkedAccountCount();
    const bool hasOtherAccounts = linkedAccounts.size() > 1; // the list contains the shown account, too
    linkedAccountsButton->setVisible(hasOtherAccounts);
}

void ReceivableAccountSummaryPanel::showLinkedAccountCount()
{
    linkedAccountsButton->setText(Language::text("ar_link_xing") + QString::number(linkedAccounts.size()));
}
