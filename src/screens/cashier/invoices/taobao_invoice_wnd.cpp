/*
 * Lists requests for invoices, filtered by whether they are issued, and lets the user issue one or
 * open its stay. One list of columns feeds both the grid and the detail panel, so the position of
 * an entry decides where it appears. Activating a row fills the panel from that row at once and
 * then asks the server for the stay, whose guests replace the booker's name when the answer
 * arrives. The button in the panel runs the same action as the one above the list.
 */
#include "screens/cashier/invoices/taobao_invoice_wnd.h"

#include "app/open_stay.h"
#include "app/records/selected_row_actions.h"
#include "base/text/language.h"
#include "hotel/invoice/invoice.h"
#include "hotel/invoice/invoice_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay.h"
#include "hotel/stay/stay_service.h"
#include "ui/fields/check_box.h"
#include "ui/fields/inputs.h"
#include "ui/forms/field_table.h"
#include "ui/panels/callout_panel.h"
#include "ui/panels/fault_message.h"
#include "ui/theme/label.h"
#include "ui/theme/theme.h"

#include <QCheckBox>
#include <QLineEdit>

namespace {

// Creates a column that shows a code as a text, such as "invoice_kind_1" for code 1. Unknown codes are shown as empty.
GridColumn createCodeTextColumn(const char *field, const char *title, int width, const char *textKeyPrefix)
{
    // The lambda copies just the pointers `field` and `textKeyPrefix`, not their characters. Pass
    // string literals or other text that lives as long as the column.
    return {.field = field, .title = title, .width = width, .text = [=](const QVariant &row) -> QVariant {
                const Num code = value(row, field).toDouble();
                const auto textKey = textKeyPrefix + code.toString();
                // Checks that the text exists before fetching it. If `invoiceType` is 7 and there
                // is no text `invoice_kind_7`, the cell stays empty.
                return code.hasValue() && Language::hasText(textKey) ? Language::text(textKey) : QString();
            }};
}

// The fields of an invoice. The list shows the first `invoiceListColumnCount` of them as columns. The others have no
// column width, because they are only shown in the details.
const QList<GridColumn> &invoiceColumnsAndDetailFields()
{
    // The order has a meaning. The first entry must remain the booker, because createDetailPanel()
    // skips it, and a new list column must stand before `regAddress`, the first entry without a
    // width.
    static const QList<GridColumn> columns{
        {"rsvMan", "res_person" /* "Booker" */, 125},
        createCodeTextColumn("invoiceType", "invoice_kind", 125, "invoice_kind_"),
        {"invoiceTitle", "look_up_vy_bill_list" /* "Invoice to" */, 150},
        {"taxpayerID", "invoice_tax_number", 160},
        createCodeTextColumn("postType", "invoice_delivery", 95, "invoice_delivery_"),
        createCodeTextColumn("status", "invoice_issued", 60, "invoice_issued_"),
        createCodeTextColumn("provider", "invoice_provider", 80, "invoice_party_"),
        createCodeTextColumn("payer", "invoice_payer", 80, "invoice_party_"),
        {"wantTime", "invoice_wanted", 110},
        {"regAddress", "invoice_address", 0},
        {"companyTel", "invoice_phone", 0},
        {"bankName", "khh_colon" /* "Bank" */, 0},
        {"bankAccount", "invoice_bank_account", 0},
        {"receiverName", "invoice_receiver", 0},
        {"receiverMobile", "cellphone", 0},
        {"receiverAddress", "invoice_receiver_address", 0},
        {"comment", "remark", 0}};
    return columns;
}
// Counts the entries from `rsvMan` to `wantTime`. Adjust it when a column is added to or removed
// from that part; otherwise a field without width gets into the list or a column drops out.
constexpr int invoiceListColumnCount = 9;

// Uses clicked and not toggled, because Qt emits clicked for the user's clicks but not for
// setChecked(). The constructor can thus tick a box without starting a request.
QCheckBox *createStatusCheckBox(const char *caption, TaobaoInvoiceWnd *owner)
{
    auto *box = new QCheckBox;
    setText(box, caption);
    QObject::connect(box, &QCheckBox::clicked, owner, &TaobaoInvoiceWnd::refresh);
    return box;
}

} // namespace

// Creates the widgets and actions but requests no data; that begins with opened().
TaobaoInvoiceWnd::TaobaoInvoiceWnd()
    : invoicedCB(createStatusCheckBox("invoice_done", this))
    , notInvoicedCB(createStatusCheckBox("invoice_open", this))
    , list(new ListView({.source = [this](const ListCallback &show) { fetchInvoices(show); },
                         .columns = invoiceColumnsAndDetailFields().mid(0, invoiceListColumnCount),
                         .rowCountTextKey = "invoices_counted"}))
    , detailPanel(new CalloutPanel("invoice_detail", this))
{
    // At first, the list shows the requests that still have to be dealt with.
    notInvoicedCB->setChecked(true);
    const auto noRequestSelectedError = [](const QVariant &row) { return row.isValid() ? "" : "invoice_choose"; };
    // Tests the status first. A row that isn't issued, or no row at all, falls through to the
    // check for a selection, which returns an empty string if the action may run.
    const auto issueError = [noRequestSelectedError](const QVariant &row) {
        const bool isIssued = value(row, "status").toString() == TaobaoInvoice::Issued;
        return isIssued ? "invoice_never_twice" : noRequestSelectedError(row);
    };
    actions = new SelectedRowActions(
        list, {{.caption = "make_invoice",
                .icon = "bill",
                .refusalReason = issueError,
                .execute = [this](const QVariant &row, const CompletionHandler &done) { issueInvoice(row, done); }},
               {.caption = "front_query_open",
                .icon = "guest",
                .refusalReason = noRequestSelectedError,
                .execute = [](const QVariant &row) { openStay(value(row, "accnt").toDouble()); }},
               createReturnToHomeScreenAction()});
    // Activating a row just opens the details. No action is set for Enter here, unlike in lists
    // that pass one to SelectedRowActions, so issuing takes a deliberate second step.
    connect(list->grid, &Grid::rowActivated, this, &TaobaoInvoiceWnd::showInvoiceDetails);
    createDetailPanel();
    Column{noMargin, Row{noMargin, notInvoicedCB, invoicedCB, stretch, new ActionBar(actions)}, {list, 1}}.attachTo(
        this);
}

// Derives the panel's fields from the shared columns: `guest` comes first, then one field for each
// entry after the booker. A new entry in the shared list appears here without further code.
void TaobaoInvoiceWnd::createDetailPanel()
{
    // The field "guest" replaces the first column, the name of the person who booked.
    QList<FormField> detailFields{{"guest", "guest_name", new QLineEdit}};
    for (const auto &column : invoiceColumnsAndDetailFields().mid(1)) {
        const bool isMultilineField = column.field == "comment";
        QWidget *fieldWidget = nullptr;
        if (isMultilineField)
            fieldWidget = new TextAreaCanEnter;
        else
            fieldWidget = new QLineEdit;
        auto *captionLabel = new ElidedLabel; // because `FormField::caption` can't hold a QString
        setCaption(captionLabel, column.title);
        detailFields.append(
            {column.field, nullptr, fieldWidget, {.takesWholeRow = isMultilineField, .captionWidget = captionLabel}});
    }
    constexpr auto reasonForLock = "readOnly";
    // The panel is for reading only, so each field is locked, including `guest`, whose text
    // showGuests() sets later.
    for (const auto &field : detailFields)
        setLocked(field.control, reasonForLock);
    detailForm = new FieldTable(this, detailFields);
    // The name passed to run() must equal the caption of the action in the constructor. `actions`
    // is looked up on the click, not now.
    auto *issueInvoiceButton = createPushButton("make_invoice", this, [this] { actions->run("make_invoice"); });
    setStyleClass(issueInvoiceButton, "primary");
    // Kept as a member because showInvoiceDetails() moves the focus to it.
    quitBtn = createPushButton("quit", this, [this] { detailPanel->dismiss(); });
    Column{detailForm->form(TwoFieldsPerLine), Row{stretch, issueInvoiceButton, quitBtn}}.attachTo(
        detailPanel->content());
    detailPanel->content()->setMinimumWidth(Theme::size(780));
    detailPanel->showTopCloseButton(true);
}

void TaobaoInvoiceWnd::opened()
{
    list->clear(); // prevents clicks on outdated rows
    list->setFocus();
    // Must be created before refresh() and live until the function ends, since it applies to
    // requests that start during its lifetime.
    const LookupScope lookupScope(contextWhileOpen()); // the request of refresh() then doesn't block the user's input
    refresh();
}

// Starts a new search, which calls fetchInvoices(). Both checkboxes are connected to it, so a
// click on either reloads the list.
void TaobaoInvoiceWnd::refresh() { list->search(); }

// The two boxes become one status. If exactly one is ticked, the request asks for that status. If
// both or neither are ticked, the status keeps its initial value, so two empty boxes give the same
// request as two ticked ones.
void TaobaoInvoiceWnd::fetchInvoices(const ListCallback &show)
{
    auto criteria = createRecordWithHotelIds<TaobaoInvoice>();
    const bool isOnlyOneBoxTicked = invoicedCB->isChecked() != notInvoicedCB->isChecked();
    if (isOnlyOneBoxTicked)
        criteria.status = invoicedCB->isChecked() ? TaobaoInvoice::Issued : TaobaoInvoice::NotIssued;
    TaobaoInvoiceFacade::list(criteria, show);
}

// Closes the detail panel only after success, before `done` reports the end of the action. After a
// fault the panel stays open with the invoice's data.
void TaobaoInvoiceWnd::issueInvoice(const QVariant &row, const CompletionHandler &done)
{
    const auto handleInvoiceIssued = [this, done] {
        detailPanel->dismiss();
        done();
    };
    // Splits the faults: a business fault is shown with its own text under the title
    // `invoice_failed`, and the others go to the failure handling of the action.
    const auto handleIssueError = [done](const Fault &fault) {
        if (fault.kind == Fault::Business) // nothing has changed, so `done` needn't reload the list
            TheAlert::show(fault.faultString, Language::text("invoice_failed"));
        else
            done.failureCallback()(fault);
    };
    TaobaoInvoice::issue(toRecord<TaobaoInvoice>(row), {this, handleInvoiceIssued}, {this, handleIssueError});
}

// Shows what the row already contains without waiting for the server, then looks up the guests by
// the stay's number in `accnt`.
void TaobaoInvoiceWnd::showInvoiceDetails(const QVariant &row)
{
    // The booker's name stands in the field `guest` until the stay arrives, and remains there if
    // the request fails.
    QVariantMap texts{{"guest", value(row, "rsvMan")}};
    // Columns with a text function, such as the codes, are shown translated as in the list; the
    // others show the raw value.
    for (const auto &column : invoiceColumnsAndDetailFields())
        texts[column.field] = column.text ? column.text(row) : value(row, column.field);
    detailForm->show(texts);
    detailPanel->open();
    quitBtn->setFocus(); // a second Enter must not issue the invoice
    const auto showGuestsOfStay = [this](const std::optional<FMasterDto> &stay) { showGuests(stay); };
    // The user may open another row before the answer arrives. The callback is wrapped as the
    // latest request so that the names of an earlier row don't replace those of the present one.
    FMasterFacadeService::findByMasterId(value(row, "accnt").toDouble(), {this, latestGuestRequest(showGuestsOfStay)},
                                         createFaultMessageCallback(this));
}

// Replaces the name of the person who booked by the names and rooms of the guests, if there are any.
void TaobaoInvoiceWnd::showGuests(const std::optional<FMasterDto> &stay)
{
    // Without a stay, the booker's name simply remains.
    if (!stay)
        return;
    QString guests; // such as "Zhou Min(101)Wang Wei(102)"
    // The entries follow each other without a separator; the brackets keep them apart. A guest
    // without a room number appears as "Zhou Min()".
    for (const auto &guest : stay->masterLinkList)
        guests += guest.masterGuest.name + u'(' + guest.masterBase.rmno + u')';
    if (!guests.isEmpty())
        detailForm->set("guest", guests);
}
