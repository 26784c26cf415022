#include "screens/cashier/invoices/invoice_request.h"

#include "app/main_window_dependencies.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/pending_request.h"
#include "hotel/calls/sql.h"
#include "hotel/invoice/invoice.h"
#include "hotel/receivable/receivable_entry.h"
#include "hotel/receivable/receivable_service.h"
#include "hotel/staff/session.h"
#include "local/codes/payment_kind.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/forms/form_dialog.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/theme.h"

#include <QLineEdit>

namespace {

// An invoice is for one or more items: the settlements of a stay, the charges of a receivable account, or the bills of
// an outlet, such as a restaurant.
constexpr CodeListDefinition invoiceItemListDefinition{
    .columns = {{SuggestLists::code, SuggestLists::descript, {"charge", "amount", 80, SuggestLists::charge}}},
    .acceptsMultipleCodes = true};
QVariant outletBillAmount(const QVariant &bill) { return QVariant::fromValue(Money(value(bill, "fee").toDouble())); }
constexpr CodeListDefinition outletBillListDefinition{
    .key = "menu_no",
    .descript = "pos_descript|pos_descript_en",
    .columns = {{{"menu_no", "bill_nono_vy_bill_list" /* "Bill no." */, 110},
                 {"pos_descript|pos_descript_en", "sale_project" /* "Outlet" */, 150},
                 {"fee", "amount", 80, outletBillAmount}}},
    .acceptsMultipleCodes = true,
    .acceptsAnyText = true};

QString dateAndGuestOrCharge(const ArAccount &entry, const QString &chargeName)
{
    return entry.bizDate.toString("yyyy-MM-dd ") + (entry.guestName.isEmpty() ? chargeName : entry.guestName);
}

// Lists a company's charges and adjustments that have no invoice yet.
void fetchUninvoicedCharges(const QString &account, const SuggestedRecordsCallback &answer)
{
    const auto offerCharges = [answer](const QList<ArAccount> &entries) {
        QVariantList rows;
        for (const auto &entry : entries) {
            const bool isUninvoicedCharge = entry.entryChargeAmount() != Money(0) && entry.invoiceCode.isEmpty();
            if (isUninvoicedCharge)
                rows << QVariantMap{{"code", entry.id.toString()},
                                    {"descript", dateAndGuestOrCharge(entry, entry.taDescript)},
                                    {"descriptEn", dateAndGuestOrCharge(entry, entry.taDescriptEn)},
                                    {"charge", entry.entryChargeAmount().toDouble()}};
        }
        answer(rows);
    };
    ArAccountFacade::findArAccountByAccnt(account, {UserManager::sessionContext(), offerCharges});
}

bool isPaidByRoomOrCompany(const QVariant &outletBill)
{
    const auto kind = paymentKindOf(value(outletBill, "pay_code").toString());
    // This program doesn't offer all payment codes for companies, but the outlet may have used them.
    const bool isPaidByCompany = kind == PaymentKind::ReceivableAccount || kind == PaymentKind::UnsupportedReceivable;
    const bool isPaidByRoom = kind == PaymentKind::TransferToOtherFolio;
    return isPaidByCompany || isPaidByRoom;
}

// Lists the latest bills of the hotel's outlets, such as the restaurant. Omits bills that were charged to a room or a
// company, because they are invoiced with the account of that room or company.
void fetchInvoiceableOutletBills(const SuggestedRecordsCallback &answer)
{
    const auto offerBills = [answer](QVariantList bills) {
        bills.removeIf(isPaidByRoomOrCompany);
        answer(bills);
    };
    // The user can type the numbers of older bills.
    const auto yesterday = DateUtils::bizDate.value().addDays(-1).toString("yyyy-MM-dd");
    const auto latestBillsCondition =
        bindSqlValues(u"pm.biz_date >= ?", {yesterday}); // the server's list calls the bills `pm`
    FCommonFacadeService::listBySyslistMeta("posQueryList", latestBillsCondition,
                                            {UserManager::sessionContext(), offerBills});
}

// For an outlet, the field offers only the latest bills, but the user can also enter the number of an older one.
SuggestDataInput *createInvoiceItemsField(const AccountToInvoice &account)
{
    if (account.accntType == AccntType::Receivable)
        return new SuggestDataInput(
            invoiceItemListDefinition,
            [accnt = account.accnt](const SuggestedRecordsCallback &answer) { fetchUninvoicedCharges(accnt, answer); });
    if (account.accntType == AccntType::Outlet)
        return new SuggestDataInput(outletBillListDefinition, fetchInvoiceableOutletBills);
    const auto allSettlementsOfStay = bindSqlValues(u"a.accnt = ?", {account.accnt});
    const auto &someSettlementsOfStay = account.filterSql; // a complete condition, which also selects the accounts
    const auto condition = someSettlementsOfStay.isEmpty() ? allSettlementsOfStay : someSettlementsOfStay;
    return new SuggestDataInput(invoiceItemListDefinition, createServerListSource("list_close_id_f", condition));
}

const char *invoiceItemsCaption(const AccountToInvoice &account)
{
    if (account.accntType == AccntType::Receivable)
        return "ar_entries";
    if (account.accntType == AccntType::Outlet)
        return "bill_nono_vy_bill_list"; // "Bill no."
    return "j_acc_no_vy_bill_list";      // "Settlement no."
}

// `startedAt` identifies the request if it is sent again.
void sendInvoiceRequest(const AccountToInvoice &account, const QVariantMap &entry, const QDateTime &startedAt,
                        const CompletionHandler &done)
{
    const auto text = [&](const char *field) { return entry[field].toString(); };
    InvoceDto request;
    request.accntType = account.accntType;
    request.customerName = text("customerName");
    request.addressTel = text("addressTel");
    request.bankInfo = text("bankInfo");
    request.printUser = UserManager::getUserCode();
    const auto itemIds = text("closeIds").split(u',', Qt::SkipEmptyParts); // of settlements, charges or bills
    request.closeId = itemIds.value(0); // the server also expects the first one alone
    request.closeIds = QVariantList(itemIds.begin(), itemIds.end());
    const auto showRequestSent = [done] {
        done();
        TheAlert::show(Language::text("invoice_sent"));
    };
    InvoceDto::requestInvoice(request, account.accnt, startedAt, {UserManager::sessionContext(), showRequestSent},
                              done.failureCallback());
}

} // namespace

void openInvoiceRequestForm(const AccountToInvoice &account)
{
    const auto submitRequest = [account, startedAt = createUniqueTimestamp()](const QVariantMap &entry,
                                                                              const CompletionHandler &done) {
        sendInvoiceRequest(account, entry, startedAt, done);
    };
    auto *dialog = new FormDialog("open_invoice", QVariantMap(),
                                  {{"closeIds",
                                    invoiceItemsCaption(account),
                                    createInvoiceItemsField(account),
                                    {.check = required("invoice_no_settlement")}},
                                   {"customerName",
                                    "look_up_vy_bill_list", // "Invoice to"
                                    new QLineEdit,
                                    {.check = required("input_bill_un")}},
                                   {"addressTel", "invoice_address_phone", new QLineEdit},
                                   {"bankInfo", "invoice_bank", new QLineEdit}},
                                  submitRequest);
    dialog->content()->setMinimumWidth(Theme::size(460)); // so that a whole address is visible
    dialog->open();
}
