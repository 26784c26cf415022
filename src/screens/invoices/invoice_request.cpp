#include "screens/invoices/invoice_request.h"

#include "app/windows.h"
#include "base/language.h"
#include "hotel/folio/folio_service.h"
#include "hotel/invoice/invoice.h"
#include "hotel/staff/session.h"
#include "hotel/system/sql.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/forms/form_dialog.h"
#include "ui/panels/the_alert.h"

#include <QLineEdit>

namespace {

constexpr CodeList SuggestSettlements{
    .columns = {{SuggestLists::code, SuggestLists::descript, {"charge", "amount", 80}}}, .multiple = true};

} // namespace

void requestInvoice(const InvoiceFor &account)
{
    auto *settlements = new SuggestDataInput(SuggestSettlements,
                                             serverList("list_close_id_f", sqlText(u"a.accnt = ?", {account.accnt})));
    const auto send = [account](const QVariantMap &entry, const FormDialog::Done &done) {
        const auto text = [&](const char *field) { return entry[field].toString(); };
        InvoceDto request;
        request.accntType = account.accntType;
        request.customerName = text("customerName");
        request.addressTel = text("addressTel");
        request.bankInfo = text("bankInfo");
        request.printUser = UserManager::getUserCode();
        const auto numbers = text("closeIds").split(u',', Qt::SkipEmptyParts);
        request.closeId = numbers.value(0);
        for (const auto &number : numbers)
            request.closeIds.append(number);
        AccountSubFacadeService::saveInvoceInterface(UserManager::getHotelGroupId(), UserManager::getHotelId(), request,
                                                     {UserManager::whileLoggedIn(), [done](const QVariant &) {
                                                          done();
                                                          TheAlert::show(Language::text("invoice_sent"));
                                                      }});
    };
    (new FormDialog("open_invoice", QVariantMap(),
                    {{"closeIds", "j_acc_no_vy_bill_list", settlements, {.check = required("invoice_no_settlement")}},
                     {"customerName", "look_up_vy_bill_list", new QLineEdit, {.check = required("input_bill_un")}},
                     {"addressTel", "invoice_address", new QLineEdit},
                     {"bankInfo", "khh_colon", new QLineEdit}},
                    send))
        ->open();
}
