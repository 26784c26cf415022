#include "screens/cashier/bills/stay_bills.h"

#include "app/window/notice_bar.h"
#include "base/rows.h"
#include "base/text/language.h"
#include "base/text/string_utils.h"
#include "hotel/calls/sql.h"
#include "hotel/cashier/article_sale.h"
#include "hotel/folio/folio_changes.h"
#include "hotel/folio/folio_service.h"
#include "hotel/folio/folio_summary.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_desk.h"
#include "local/options.h"
#include "screens/cashier/bills/print_bills.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/forms/form_dialog.h"
#include "ui/panels/the_alert.h"

namespace {

QString ofHotel(QStringView condition, const QVariantList &values)
{
    return sqlText(u"a.hotel_group_id = ? AND a.hotel_id = ? AND ",
                   {UserManager::getHotelGroupId().toId(), UserManager::getHotelId().toId()}) +
           sqlText(condition, values);
}

void withHead(Num stay, Num line, const std::function<void(const QVariantMap &head)> &print)
{
    AccountDto request;
    request.accnt = stay.toString();
    if (line.isSet()) {
        request.fixedCharge.emplace();
        request.fixedCharge->id = line;
    }
    findBillHead(request, {UserManager::whileLoggedIn(), print});
}

void printFolio(Num stay, const QString &list, const QString &condition, const QString &key = {}, bool byItself = false)
{
    withHead(stay, {}, [=](QVariantMap head) {
        head.insert({{"VARO_FO_BILL_TYPE", "0"},
                     {"VARO_FO_BILL_SORT", "0"},
                     {"VARO_FO_BILL_CLASS", "0"},
                     {"VARO_FO_BILL_KEY", key}});
        if (byItself)
            head["isAutoPrint"] = "T";
        BillPrintWndPM::printBill({"FO_BILL", stay.toString(), head, list, condition});
    });
}

// The user picks one of a few rows, by their first column.
void choose(const char *title, const QVariantList &rows, std::function<void(const QString &code)> chosen)
{
    auto *field = new SuggestDataInput(SuggestCodeDescript, [rows] { return SuggestDatas(rows); });
    auto *dialog = new FormDialog(title, QVariantMap{{"code", value(rows.first(), "code")}},
                                  {{"code", title, field, {.check = required(title)}}},
                                  [chosen = std::move(chosen)](const QVariantMap &choice, const Done &done) {
                                      done();
                                      chosen(choice["code"].toString());
                                  });
    dialog->open();
}

// Named as the folio marks their lines, "B77"; the latest comes first.
void listSettlements(Num stay, std::function<void(const QVariantList &rows)> listed)
{
    const auto list = [listed = std::move(listed)](const QVariantList &settlements) {
        QVariantList rows;
        for (const auto &settlement : settlements) {
            const auto text = settlementText(settlement);
            rows << QVariantMap{{"code", u'B' + Num(value(settlement, "closeId").toDouble()).toString()},
                                {"descript", text},
                                {"descriptEn", text}};
        }
        listed(rows);
    };
    FolioChanges::listSettlements(stay, {UserManager::whileLoggedIn(), list});
}

} // namespace

void findBillHead(const AccountDto &bill, const Reply<QVariantMap> &found)
{
    AccountSubFacadeService::getMasterObj(
        bill,
        {UserManager::whileLoggedIn(), [found](QVariantMap head) {
             // On paper a missing text would read "null".
             for (const auto *text : {"masterName", "masterName2", "guestAddress", "groupName", "groupName2", "rmno"})
                 head[text] = plainText(head[text]);
             found(head);
         }});
}

void printRegistration(const FMasterDto &guest, bool byItself)
{
    const bool mayPrint = UserManager::checkAuth("bill!fo") == u"1";
    if (!mayPrint || guest.isNew()) {
        const auto why = Language::text(mayPrint ? "add_reg_form" : "now_user_no_limit");
        return byItself ? NoticeBar::say("print", why) : void(TheAlert::show(why));
    }
    QVariantMap parameters{{"M_NAME", guest.masterGuest.name}, {"M_RMNO", guest.masterBase.rmno}};
    if (byItself)
        parameters["isAutoPrint"] = "T";
    BillPrintWndPM::printBill({"RECEPT", guest.masterBase.id.toString(), parameters});
}

void printRegistration(const FMasterDto &guest, const FMasterDto &loaded)
{
    if (guest.isNew())
        return printRegistration(guest);
    const auto print = [=](const std::optional<FMasterDto> &now) {
        now ? printRegistration(StayDesk::withTyped(*now, guest, loaded))
            : void(TheAlert::show(Language::text("stay_gone")));
    };
    StayDesk::load(guest.masterBase.id, guest.isHistory(), {UserManager::whileLoggedIn(), print});
}

void printDepositReceipt(Num stay, Num line, std::optional<int> wanted)
{
    const int usual = option("account", "deposit_print_num").toInt();
    const int copies = wanted.value_or(isOn("account", "print_deposit_in") ? qMax(1, usual) : usual);
    if (copies == 0)
        return;
    const bool isDeposit = option("system", "sys_deposit_type") == u"RM";
    withHead(stay, line, [=](QVariantMap head) {
        AccountFacadeService::findAccountById(
            line, {UserManager::whileLoggedIn(), [=](const Account &posted) mutable {
                       const auto user = UserManager::getUserCode();
                       head.insert({{"serilNum", line.toString()},
                                    {"accnt", stay.toString()},
                                    {"taNo", posted.taNo},
                                    {"taCode", posted.taDescript},
                                    {"pay", posted.pay.toString()},
                                    {"payUpper", ChineseNumberLowerToUpper::conver(posted.pay.toDouble())},
                                    {"cashierUser", user},
                                    {"CheckUserCode", user},
                                    {"DepositUserCode", user},
                                    {"CheckUser", UserManager::getUserName()},
                                    {"DepositUserName", UserManager::getUserName()},
                                    {"ksCardNo", head["cardNo"]},
                                    {"remark", head["masterRemark"]},
                                    {"genDatetime", head["genDate"]}});
                       BillUtil::print({isDeposit ? "209" : "210", stay.toString(), {}, {}, head}, copies);
                   }});
    });
}

void printAccount(Num stay, const QString &linked, const QString &sharers, BillOf guests)
{
    const auto id = stay.toString();
    QVariantList rooms{QVariantMap{{"code", id}, {"descript", Language::text("print_this_guest")}}};
    if (!sharers.isEmpty())
        rooms << QVariantMap{{"code", id + ',' + sharers}, {"descript", Language::text("print_this_room")}};
    if (!linked.isEmpty())
        rooms << QVariantMap{{"code", linked}, {"descript", Language::text("print_linked_rooms")}};
    for (auto &room : rooms)
        setValue(room, "descriptEn", value(room, "descript"));
    const auto print = [stay](const QString &accounts) {
        if (accounts.startsWith(u'B'))
            return printSettlement(stay, accounts.mid(1).toDouble());
        // Both halves of a reversal or a transfer are marked, and come to nothing.
        printFolio(stay, "checkoutBill",
                   ofHotel(u"a.accnt IN (?) AND (a.close_flag IS NULL OR a.close_flag <> 'C')",
                           {QVariant(accounts.split(u','))}));
    };
    const auto offer = [=](const QVariantList &settlements) {
        const bool isWhole = guests == BillOf::LeftAlone && settlements.size() == 1;
        const auto all = isWhole ? rooms : guests == BillOf::LeftTogether ? settlements + rooms : rooms + settlements;
        all.size() == 1 ? print(id) : choose("print_account", all, print);
    };
    // Each article sale is one; they are listed, and printed, where they are sold.
    stay == ArticleSale::businessAccount() ? offer({}) : listSettlements(stay, offer);
}

void printSettlement(Num stay, Num closeId, bool byItself)
{
    printFolio(stay, "checkoutBill", ofHotel(u"a.close_id = ?", {closeId.toId()}), closeId.toString(), byItself);
}

void printBillHistory(Num stay)
{
    listSettlements(stay, [stay](const QVariantList &settlements) {
        if (settlements.isEmpty())
            return void(TheAlert::show(Language::text("print_account_not_exists")));
        choose("print_check_bill", settlements, [stay](const QString &settlement) {
            const auto number = settlement.mid(1);
            printFolio(stay, "checkOutBillHis", ofHotel(u"a.close_id = ?", {number.toLongLong()}), number);
        });
    });
}
