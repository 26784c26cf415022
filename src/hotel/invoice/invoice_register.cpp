#include "hotel/invoice/invoice_register.h"

#include "base/language.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_service.h"
#include "hotel/system/common_service.h"
#include "hotel/system/sql.h"
#include "local/options.h"

namespace {

// The hotel knows what can be invoiced of one account at a time.
void addUp(QList<Num> accounts, Money sum, const Reply<Money> &done, const Reply<Fault> &failed)
{
    if (accounts.isEmpty())
        return done(sum);
    FMasterFacadeService::findInvoiceSumCharge(
        {}, accounts.takeLast(),
        {UserManager::whileLoggedIn(), [=](double one) { addUp(accounts, sum + Money(one), done, failed); }}, failed);
}

Money amountOf(const QVariant &row) { return value(row, "amount").toDouble(); }

} // namespace

void InvoiceRegister::load(const FMasterDto &stay, const Reply<InvoiceRegister> &loaded, const Reply<Fault> &failed)
{
    QList<Num> accounts{stay.masterBase.id};
    for (const auto &linked : stay.masterLinkList)
        if (!accounts.contains(linked.masterBase.id))
            accounts.append(linked.masterBase.id);
    QVariantList ids;
    for (const auto account : accounts)
        ids.append(account.toId());
    const auto condition = sqlText(u"t1.accnt_type = 'FO' AND t1.accnt IN (?)", {QVariant(ids)});
    const Reply<Money> summed{
        UserManager::whileLoggedIn(), [=, accnt = stay.masterBase.id](Money sum) {
            FCommonFacadeService::listBySyslistMeta(
                {}, "invoice_list_f", condition,
                {UserManager::whileLoggedIn(),
                 [=](const QVariantList &rows) { loaded({.accnt = accnt, .rows = rows, .invoiceable = sum}); }},
                failed);
        }};
    addUp(accounts, 0, summed, failed);
}

QVariantList InvoiceRegister::own() const
{
    auto own = rows;
    own.removeIf([this](const QVariant &row) { return value(row, "accnt").toDouble() != accnt.toDouble(); });
    return own;
}

Money InvoiceRegister::invoiced(const QVariant &besides) const
{
    Money sum = 0;
    for (const auto &row : rows)
        if (!besides.isValid() || value(row, "recepitDetailId") != value(besides, "recepitDetailId"))
            sum += amountOf(row);
    return sum;
}

Money InvoiceRegister::rest() const { return std::max(Money(0), invoiceable - invoiced()); }

bool InvoiceRegister::allows(Money amount, const QVariant &earlier) const
{
    return LocalDBUtil::getSysOptionByCatalogItem("account", "invoice_limit") != u"F" ||
           invoiced(earlier) + amount <= invoiceable;
}

bool InvoiceRegister::has(const QVariantMap &entry) const
{
    return std::any_of(rows.begin(), rows.end(), [&](const QVariant &row) {
        return value(row, "receipt_no").toString() == entry["receipt_no"].toString() &&
               amountOf(row) == amountOf(entry) && value(row, "company_name") == entry["company_name"];
    });
}

Receipt InvoiceRegister::receiptOf(Num accnt, const QVariantMap &entry)
{
    const auto text = [&](const char *field) { return entry[field].toString(); };
    Receipt receipt;
    if (!text("recepitId").isEmpty())
        receipt.id = text("recepitId").toDouble();
    receipt.accntType = "FO";
    receipt.accnt = accnt.toString();
    receipt.companyName = text("company_name");
    receipt.sta = text("receipt_type");
    receipt.flag = "1";
    receipt.closeId = text("close_id");
    receipt.amount = amountOf(entry).toString();
    receipt.orgAmount = Money(entry["org_amount"].toDouble()).toString();
    receipt.pcId = text("pc_id");
    receipt.remark = text("remark");
    return receipt;
}

ReceiptDto InvoiceRegister::lineOf(const QVariantMap &entry)
{
    ReceiptDto line;
    const auto id = entry["recepitDetailId"].toString();
    line.id = id.isEmpty() ? "-1" : id;
    line.receiptNo = entry["receipt_no"].toString();
    line.amount = amountOf(entry).toString();
    line.remark = entry["remark"].toString();
    return line;
}

QVariantList InvoiceRegister::types()
{
    auto types = Language::list("desc_acc_code_2271_arr");
    if (types.isEmpty())
        types = {QVariantMap{{"code", "1"}, {"descript", "结账"}, {"descriptEn", "Checkout"}},
                 QVariantMap{{"code", "2"}, {"descript", "预开"}, {"descriptEn", "Pre Open"}},
                 QVariantMap{{"code", "3"}, {"descript", "作废"}, {"descriptEn", "Invalid"}}};
    return types;
}
