/*
 * Shows the invoices of one stay and lets the user add, change and delete them. dealWithData()
 * only stores the stay, then opened() resets the widgets and starts a search. The list's source,
 * fetchInvoices(), loads the invoices and keeps them in `issuedInvoices`, from which the edit form
 * takes the amount that is left to invoice. So the form's figure is as recent as the last load
 * that finished. The form saves through a record store, which passes entries to StayInvoices and
 * sends faults either to the amount field or to a message.
 */
#include "screens/cashier/invoices/invoice_client.h"

#include "app/records/selected_row_actions.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "hotel/folio/folio_service.h"
#include "hotel/invoice/receipt.h"
#include "hotel/staff/session.h"
#include "local/options.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/fields/amount_inputs.h"
#include "ui/forms/form_dialog.h"
#include "ui/panels/fault_message.h"

#include <QLabel>

namespace {

// The columns read `code`, the description and `charge`. A row that is built in this program, such
// as the total, must fill the same fields to be shown like the server's rows.
constexpr CodeListDefinition settlementListDefinition{
    .columns = {{{"code", "bill_close_no_gridColumn_vy_front_query_label" /* "Settlement no." */, 110},
                 SuggestLists::descript,
                 {"charge", "amount", 80, SuggestLists::charge}}}};

// Returns a row that the user can select to invoice all settlements together.
QVariantMap createSettlementTotalRow(const QVariantList &settlements)
{
    // Stays 0 for a stay without settlements, and the row is created all the same. For charges of
    // 100 and 50.5, the text ends with 150.5 and `charge` is 150.5.
    Money total = 0;
    for (const auto &settlement : settlements)
        total += value(settlement, "charge").toDouble();
    const auto totalWithoutTrailingZeros = Num(total.toDouble()).toString();
    const auto text = Language::text("dax_sum_bill_amount") + totalWithoutTrailingZeros;
    constexpr auto allSettlements = "sum"; // stands for them in an invoice
    // The text is already in the user's language, so both description fields get the same one,
    // whichever of them the list reads.
    return {{"code", allSettlements}, {"descript", text}, {"descriptEn", text}, {"charge", total.toDouble()}};
}

// Asks the server for the settlements of the stay and appends the total as the last row before
// passing them on. Two settlements give three rows, and none give just the total row.
void fetchSettlementsAndTotal(Num stay, const SuggestedRecordsCallback &answer)
{
    // Takes the list by value because it adds a row to it, and holds its own copy of `answer`,
    // which is needed until the reply arrives.
    const auto addTotal = [answer](QVariantList settlements) {
        settlements.append(createSettlementTotalRow(settlements));
        answer(settlements);
    };
    // The alias `a` in the condition belongs to the query behind `list_close_id_f`, so the two
    // must be changed together.
    FCommonFacadeService::listBySyslistMeta("list_close_id_f", bindSqlValues(u"a.accnt = ?", {stay.toString()}),
                                            {UserManager::sessionContext(), addTotal});
}

// In some hotels, invoices can be added, but not changed or deleted.
bool canChangeInvoices(const QVariant & /*row*/)
{
    // Just the value 1 locks the invoices; with another value they can be changed. The row plays
    // no part, so the answer is the same for the whole list.
    const bool areInvoicesFinal = optionValue("member", "receipt_type") == u'1';
    return !areInvoicesFinal;
}

// Returns a text key, or an empty string if the action may run. The row is invalid while nothing
// is selected.
const char *noInvoiceSelectedError(const QVariant &row)
{
    return row.isValid() ? "" : "choise_a_note_goto_do"; // "Select a record first."
}

// Deletes by `recepitId`, whereas the list and the record store identify an invoice by
// `recepitDetailId`. The two ids must not be swapped. `done` goes straight to the service as its
// callback.
void deleteInvoice(const QVariant &row, const CompletionHandler &done)
{
    const Num receiptId = value(row, "recepitId").toDouble(); // the receipt contains the invoice, see ReceiptDto
    FAccountSubFacadeService::deleteReceiptById(receiptId.toString(), done);
}

// Translates the type code for the list. A type other than these three gives an empty cell.
QVariant invoiceKindText(const QVariant &row)
{
    const auto type = value(row, "receipt_type").toString();
    if (type == Receipt::IssuedAtCheckOut)
        return Language::text("setl_acc"); // "Checkout"
    if (type == Receipt::IssuedInAdvance)
        return Language::text("yk"); // "Pre Open"
    return type == Receipt::Voided ? Language::text("cancel_us" /* "Invalid" */) : QString();
}

} // namespace

// Builds the list, its actions and the layout, but loads nothing: the source runs when the list is
// searched or reloaded, and opened() starts the first search.
InvoiceClient::InvoiceClient()
    : guestAndRoomLabel(new QLabel)
    , totalsLabel(new QLabel)
    , invoiceList(
          new ListView({.source =
                            [this](const ListQuery &query, const ListCallback &show) {
                                // The key must be the one given in `.search` below, where the
                                // input captioned `invoice_no` delivers its text as `receipt_no`.
                                fetchInvoices(query.fields.value("receipt_no").toString(), show);
                            },
                        .columns = {{"receipt_no", "invoice_no", 110},
                                    {"company_name", "look_up_vy_bill_list" /* "Invoice to" */, 160},
                                    {.title = "type_gridColumn_vy_bill_list", .width = 80, .text = invoiceKindText},
                                    createAmountColumn("amount", "amount", 90),
                                    createAmountColumn("org_amount", "invoice_base", 110),
                                    {"close_id", "j_acc_no_vy_bill_list" /* "Settlement no." */, 110},
                                    {"remark", "remark", 110},
                                    {"create_user", "user_gridColumn_vy_bill_list", 70},
                                    {"create_datetime", "datetime", 132, GridColumn::Text, DateUtils::dateAndTimeMask}},
                        .identity = "recepitDetailId", // the id of the invoice
                        .search = {{"invoice_no", new QLineEdit, "receipt_no"}},
                        .rowCountTextKey = "invoices_counted"}))
{
    setRefreshButtonEnabled(true);
    setStyleClass(guestAndRoomLabel, "title");
    // Must equal the caption of one of the actions below, because that is how the action is found.
    constexpr auto actionOnEnter = "modify_label"; // also run by a double click
    actions = new SelectedRowActions(
        invoiceList,
        {{.caption = "invoice_new",
          .icon = "add",
          .shortcut = Qt::ALT | Qt::Key_N,
          .execute = [this](const CompletionHandler &done) { openInvoiceEditForm({}, done); }},
         {.caption = "modify_label",
          .icon = "edit",
          .isEnabled = canChangeInvoices,
          .refusalReason = noInvoiceSelectedError,
          .execute = [this](const QVariant &row, const CompletionHandler &done) { openInvoiceEditForm(row, done); }},
         {.caption = "delete_label",
          .icon = "delete",
          .isEnabled = canChangeInvoices,
          .refusalReason = noInvoiceSelectedError,
          .question = [](const QVariant &row) { return Language::text("invoice_delete", value(row, "receipt_no")); },
          .execute = deleteInvoice},
         createReturnToHomeScreenAction()},
        actionOnEnter);
    // Lets the user go on with the keyboard in the list after an action. qOverload picks the
    // setFocus() without arguments, since QWidget has a second one that takes a focus reason.
    connect(actions, &ActionList::actionFinished, invoiceList, qOverload<>(&QWidget::setFocus));
    Column{Row{noMargin, guestAndRoomLabel, stretch, totalsLabel}, new ActionBar(actions), {invoiceList, 1}}.attachTo(
        this);
}

// Stores the stay without touching the widgets, which opened() fills. Data that holds no
// FMasterDto, such as an invalid QVariant, leaves both the stay and its invoices as they were.
void InvoiceClient::dealWithData(const QVariant &newStay)
{
    if (!newStay.canConvert<FMasterDto>())
        return; // shows the previous stay again
    stay = newStay.value<FMasterDto>();
    issuedInvoices = {}; // those of the previous stay must not remain if loading fails
}

// Empties the totals and the list before the search, so that figures of the previous stay aren't
// shown under the new guest's name while the request runs. The actions are refreshed after the
// list is cleared, when no row is selected any more.
void InvoiceClient::opened()
{
    guestAndRoomLabel->setText(stay.masterGuest.name + "  " + stay.masterBase.rmno);
    totalsLabel->clear();
    invoiceList->clear();
    actions->refresh();
    invoiceList->setFocus();
    const bool isStayGiven = !stay.isNew(); // false until the screen is opened for a stay
    if (isStayGiven)
        invoiceList->search();
}

// Has the same condition as opened(): without a stay, there is nothing to load.
void InvoiceClient::refresh()
{
    if (!stay.isNew())
        invoiceList->reload();
}

// Loads all invoices of the stay and filters them by number here, not on the server. The totals
// therefore cover the whole stay even during a search: with the numbers A12, B12 and C7, a search
// for 12 shows two rows, but the sums include all three.
void InvoiceClient::fetchInvoices(const QString &number, const ListCallback &show)
{
    const auto showInvoicesWithNumber = [=, this](const StayInvoices &loadedInvoices) {
        // Stored before the rows are shown, because openInvoiceEditForm() computes the remaining
        // amount from it.
        issuedInvoices = loadedInvoices;
        totalsLabel->setText(Language::text("invoice_sums", loadedInvoices.maxSumOfInvoices,
                                            loadedInvoices.invoicedAmount(), loadedInvoices.remainingAmount()));
        auto rows = loadedInvoices.invoicesOfStay();
        // Matches any part of the number. An empty search text is contained in every string, so it
        // keeps all rows.
        rows.removeIf([&](const QVariant &row) { return !value(row, "receipt_no").toString().contains(number); });
        show(rows);
    };
    StayInvoices::load(stay, {contextWhileOpen(), showInvoicesWithNumber},
                       createFaultMessageCallback(contextWhileOpen()));
}

// Supplies the start values for a new invoice. There is no number among them, so the form's check
// makes the user enter one. openInvoiceEditForm() adds the field `rest`.
QVariantMap InvoiceClient::createDefaultInvoice() const
{
    return {{"receipt_type", Receipt::IssuedAtCheckOut},
            {"company_name", stay.masterGuest.name},
            {"amount", 0},
            {"org_amount", 0}};
}

// Builds the form for both cases from one map, whose keys must match the names of the form's
// fields. Choosing a settlement or typing a remaining amount overwrites the amount, so the input
// that was edited last decides.
void InvoiceClient::openInvoiceEditForm(const QVariant &row, const CompletionHandler &saved)
{
    const bool isNew = !row.isValid();
    auto entry = isNew ? createDefaultInvoice() : row.toMap();
    entry["rest"] = issuedInvoices.remainingAmount().toDouble(); // what can still be invoiced
    // Captures the id by value, so the form keeps offering the settlements of its own stay even if
    // `stay` is replaced.
    auto *settlementInput = new SuggestDataInput(
        settlementListDefinition,
        [id = stay.masterBase.id](const SuggestedRecordsCallback &answer) { fetchSettlementsAndTotal(id, answer); });
    // Saving waits for the data of the selected settlement, which fills in the amounts.
    settlementInput->holdsFocusUntilLoaded = true;
    auto *buyerNameInput = new QLineEdit;
    auto *amountInput = new NumericTextinput, *baseAmountInput = new NumericTextinput,
         *remainingAmountInput = new NumericTextinput;
    for (auto *input : {amountInput, baseAmountInput, remainingAmountInput})
        input->setValue(0); // shows 0 instead of an empty field
    // Choosing a settlement of 80 sets both the amount and the base amount to 80. The total row
    // also has a `charge`, so choosing it enters the sum of all settlements.
    const auto copySettlementAmount = [=] {
        const double charge = value(settlementInput->selectedItem(), "charge").toDouble();
        amountInput->setValue(charge);
        baseAmountInput->setValue(charge);
    };
    // The user can type the amount into the field "rest" instead.
    const auto copyRemainingAmount = [=] { amountInput->setValue(remainingAmountInput->value()); };
    auto *dialog =
        new FormDialog(isNew ? "invoice_new" : "modify_label", entry,
                       {{"receipt_type",
                         "type_gridColumn_vy_bill_list",
                         new SuggestDataInput(SuggestCodeDescript, [] { return StayInvoices::invoiceTypes(); }),
                         {.check = required("choise_bill_type")}},
                        {"company_name",
                         "look_up_vy_bill_list", // "Invoice to"
                         buyerNameInput,
                         {.check = required("input_bill_un")}},
                        {"receipt_no", "invoice_no", new QLineEdit, {.check = required("input_bill_no")}},
                        {"close_id",
                         "j_acc_no_vy_bill_list", // "Settlement no."
                         settlementInput,
                         {.onEdited = copySettlementAmount}},
                        {"amount", "amount", amountInput, {.check = required("enter_amount")}},
                        {"org_amount", "invoice_base", baseAmountInput, {.emptyError = "input_orig_money"}},
                        {"rest", "invoice_rest", remainingAmountInput, {.onEdited = copyRemainingAmount}},
                        {"remark", "remark", new TextAreaCanEnter, {.takesWholeRow = true}}},
                       createInvoiceStore(amountInput), TwoFieldsPerLine);
    dialog->open(saved);
    // A new invoice starts at the buyer, where typing replaces the suggested guest name; an
    // existing one starts at its amount.
    auto *firstField = isNew ? buyerNameInput : amountInput;
    firstField->setFocus(Qt::TabFocusReason); // also selects the text
}

// Bundles the functions with which the form looks up and saves an invoice. Adding and updating
// share one function, because StayInvoices::save() gets the complete entry in both cases.
RecordStore<QVariantMap> InvoiceClient::createInvoiceStore(QWidget *amountField)
{
    const Callback<QString> showError{amountField,
                                      [amountField](const QString &error) { rejectField(amountField, error); }};
    // Together with its number, identifies a new invoice if it is sent again.
    const auto startedAt = QDateTime::currentDateTime();
    // Copies `startedAt`, which is taken once per form. If the user presses save twice in the same
    // form, both requests carry the same time.
    const auto save = [=, this](const QVariantMap &entry, const Callback<> &saved) {
        saveInvoice(entry, startedAt, saved, showError);
    };
    return {.find = [this](const QVariantMap &shownInvoice,
                           const auto &current) { findCurrentInvoice(shownInvoice, current); },
            .add = save,
            .update = save,
            .key = "recepitDetailId"}; // the id of the invoice
}

// Loads the stay's invoices afresh and picks the one with the id of the shown invoice, so the form
// gets the server's present record and not the row from the list.
void InvoiceClient::findCurrentInvoice(const QVariantMap &shownInvoice,
                                       const Callback<std::optional<QVariantMap>> &current)
{
    const auto returnCurrentInvoice = [=](const StayInvoices &loadedInvoices) {
        for (const auto &invoice : loadedInvoices.invoicesOfStay()) {
            auto currentInvoice = invoice.toMap();
            if (currentInvoice["recepitDetailId"] == shownInvoice["recepitDetailId"]) {
                currentInvoice["rest"] = shownInvoice["rest"]; // the server's record doesn't contain this field
                current(currentInvoice);
                return;
            }
        }
        // Reached if no loaded invoice has this id, for example because it was deleted after the
        // form was opened.
        current(std::nullopt);
    };
    const CallContext contextOfCaller; // stores the current context; the caller is the form
    const auto reportFailureToForm = contextOfCaller.failureCallback();
    StayInvoices::load(stay, {this, returnCurrentInvoice}, reportFailureToForm);
}

// Passes the entry on and sorts the faults. `saved` runs on success.
void InvoiceClient::saveInvoice(const QVariantMap &entry, const QDateTime &startedAt, const Callback<> &saved,
                                const Callback<QString> &showError)
{
    // The order matters: a fault that can be retried gets the message, whatever its kind. Of the
    // others, a lost session is passed over here and the rest appear at the amount field, where
    // the form stays open for a correction.
    const auto handleSaveError = [showError](const Fault &fault) {
        if (fault.retry) // the message offers to send the invoice again
            MivoUtil::showFaultMessage(fault);
        else if (fault.kind != Fault::NoSession) // the lock window already shows this error
            showError(faultText(fault));
    };
    StayInvoices::save(stay, entry, startedAt, saved, {this, handleSaveError});
}
