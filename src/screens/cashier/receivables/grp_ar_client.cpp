#include "screens/cashier/receivables/grp_ar_client.h"

#include "app/records/selected_row_actions.h"
#include "base/text/language.h"
#include "hotel/folio/folio_summary.h"
#include "hotel/receivable/receivable_account.h"
#include "hotel/system/system_service.h"
#include "ui/panels/dialog.h"
#include "ui/theme/theme.h"

#include <QLineEdit>

namespace {

void fetchReceivablesOfHotelGroup(const ListCallback &show)
{
    constexpr auto alwaysEmpty = "";
    SystemFacadeService::getGrpAr(alwaysEmpty, show);
}

// Finds accounts by their complete number or by a part of their name.
bool matchesAccountSearch(const QVariant &account, const QVariant &typed)
{
    const auto text = typed.toString();
    return text.isEmpty() || valueToText(value(account, "accnt")) == text ||
           value(account, "descript").toString().contains(text);
}

QVariant accountStateText(const QVariant &account)
{
    const bool isAccountActive = value(account, "sta").toString() == ArAccountDto::InUse;
    return Language::text(isAccountActive ? "now_using" : "stop_use");
}

QVariant entryRemarkText(const QVariant &entry)
{
    const QVariantMap entryWithUsualFieldName{{"taRemark", value(entry, "ta_remark")}};
    return lineReasonAndRemarkText(entryWithUsualFieldName);
}

void openAccountEntriesWindow(const QVariant &account)
{
    auto *window = new AbstractWnd("details");
    const auto fetchEntries = [id = Num(value(account, "accnt").toDouble())](const ListCallback &show) {
        SystemFacadeService::getGrpAccount(id, show);
    };
    auto *list =
        new ListView({.source = fetchEntries,
                      .columns = {{"gen_date", "date", 85, GridColumn::Text, "YY-MM-DD"},
                                  {"ta_code", "code", 55},
                                  {"ta_descript", "descript", 95},
                                  {"rmno", "room_no", 70},
                                  {"guest_name", "guest_name", 90},
                                  // `charge9` and `pay9` are the parts that were matched with payments or charges, and
                                  // `balance9` is what is still open.
                                  createAmountColumn("charge", "charge_label", 75),
                                  createAmountColumn("charge9", "hexiao_gridColumn", 75),
                                  createAmountColumn("pay", "pay_label", 75),
                                  createAmountColumn("pay9", "hexiao_gridColumn", 75),
                                  createAmountColumn("balance9", "balance", 75),
                                  {"ta_no", "taNo" /* "Voucher no." */, 85},
                                  {.field = "ta_remark", .title = "remark", .width = 80, .text = entryRemarkText},
                                  {"create_user", "user", 55}},
                      .loadsWhenOpened = true});
    list->setMinimumSize(Theme::size(975), Theme::size(470));
    Column{list}.attachTo(window->content());
    window->showCloseButton(true);
    window->open();
}

} // namespace

GrpArClient::GrpArClient()
    : list(new ListView({.source = fetchReceivablesOfHotelGroup,
                         .columns = {{"accnt", "account_id_gridColumn_vy_ar_manage", 80},
                                     {"coding", "ar_client_bianhao" /* "AR no." */, 80},
                                     {"descript", "ar_step_1_name", 220},
                                     {.title = "status", .width = 75, .text = accountStateText},
                                     {"arr", "ar_client_date_begin", 95},
                                     {"dep", "ar_client_date_end", 95},
                                     createAmountColumn("credit", "credit_label", 100),
                                     createAmountColumn("amount", "balance", 100),
                                     {"remark", "remark", 180}},
                         .identity = "accnt",
                         .search = {{.caption = "ar_account", .field = new QLineEdit, .matches = matchesAccountSearch}},
                         .rowCountTextKey = "ar_accounts_counted"}))
{
    setRefreshButtonEnabled(true);
    constexpr auto actionOnEnter = "details"; // also run by a double click
    auto *actions = new SelectedRowActions(
        list,
        {{.caption = "details", .icon = "bill", .isEnabled = &QVariant::isValid, .execute = openAccountEntriesWindow},
         createReturnToHomeScreenAction()},
        actionOnEnter);
    Column{new ActionBar(actions), {list, 1}}.attachTo(this);
}

void GrpArClient::opened()
{
    refresh();
    list->setFocus();
}

void GrpArClient::refresh() { list->reload(); }
