#include "screens/rooms/housekeeping/article_receipt_client.h"

#include "app/records/list_screen.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/article/article_receipt.h"
#include "hotel/article/article_receipt_service.h"
#include "hotel/bill/bill.h"
#include "hotel/message/notification_util.h"
#include "hotel/staff/session.h"
#include "local/codes/code_lists.h"
#include "local/codes/transaction_codes.h"
#include "screens/cashier/bills/print_bills.h"
#include "screens/rooms/housekeeping/stock_receipt.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_field.h"
#include "ui/fields/amount_inputs.h"
#include "ui/fields/check_box.h"
#include "ui/fields/inputs.h"
#include "ui/forms/form_dialog.h"

namespace {

// The error is "Select a record first."
QString noRowSelectedError(const QVariant &row) { return row.isValid() ? "" : "choise_a_note_do"; }

// For an action on the selected row, createRowAction() fetches the article first, because the row may be outdated.
const RecordStore<CodeArticle> articleRecordStore{
    .find = [](const CodeArticle &record,
               const auto &found) { CodeArticleFacadeService::findCodeArticleByCode(record.code, found); },
    .add = CodeArticleFacadeService::saveOrUpdateCodeArticle,
    .update = CodeArticleFacadeService::saveOrUpdateCodeArticle,
    .key = "code"};

struct ArticleCatalogueScreen : ListScreen<>
{
    ArticleCatalogueScreen()
        : ListScreen({.source = "article_list_f",
                      .columns = {{"code", "code", 100},
                                  {"descript|descript_en", "descript", 220},
                                  createAmountColumn("price", "price", 90),
                                  {"ta_code", "article_fee_code", 110},
                                  {"unit", "article_unit", 70},
                                  {"is_halt", "cm_halt_label", 80, GridColumn::CheckBox},
                                  {"is_group", "article_of_group", 110, GridColumn::CheckBox}},
                      .identity = "code",
                      .rowNameFields = "code descript|descript_en",
                      .search = {{.caption = "article_find", .field = new QLineEdit, .matches = matchesNameOrCode},
                                 {.caption = "status",
                                  // The values of `is_halt`, with the texts "All", "In use" and "Inactive".
                                  .field = new ChoiceBox({{"", "all"}, {"F", "article_sold"}, {"T", "cm_halt_label"}}),
                                  .matches =
                                      [](const QVariant &row, const QVariant &halted) {
                                          return halted.toString().isEmpty() || value(row, "is_halt") == halted;
                                      }}}},
                     {createAddAction(addArticle, "act!articleadd"),
                      {.caption = "modify_label",
                       .icon = "edit",
                       .permission = "act!articlemodify",
                       .refusalReason = noRowSelectedError,
                       .execute = articleRecordStore.createRowAction(openArticleForm)},
                      {.caption = "delete_label",
                       .icon = "delete",
                       .permission = "act!articledel",
                       .refusalReason = articleDeletionError,
                       .question = "del_true_info",
                       .execute = articleRecordStore.createRowAction(CodeArticleFacadeService::deleteCodeArticle)},
                      createReturnToHomeScreenAction()},
                     "modify_label") // the action for Enter and a double click
    {
        // Other screens use the workstation's copy of these articles. This poll makes the program update the copy.
        connect(actions, &ActionList::actionFinished, this, [] { NotificationUtil::getInstance().pollServer(); });
    }

private:
    static bool matchesNameOrCode(const QVariant &row, const QVariant &input)
    {
        const auto searchText = input.toString().trimmed();
        return std::ranges::any_of(std::array{"code", "descript", "descript_en"}, [&](const char *field) {
            return value(row, field).toString().contains(searchText, Qt::CaseInsensitive);
        });
    }

    static QString articleDeletionError(const QVariant &row)
    {
        const bool belongsToHotelGroup = value(row, "is_group") == QVariant("T");
        return belongsToHotelGroup ? "article_del_group" : noRowSelectedError(row);
    }

    static void addArticle(const CompletionHandler &done)
    {
        auto article = createRecordWithHotelIds<CodeArticle>();
        article.isHalt = "F";
        openArticleForm(article, done);
    }

    static void openArticleForm(const CodeArticle &article, const CompletionHandler &done)
    {
        auto *dialog = new FormDialog(
            article.isNew() ? "article_add" : "article_modify", article,
            {{"code", "code", new QLineEdit,
              FieldRules{.check = required("input_code"), .possibleLockReasons = {"saved"}}},
             {"descript", "descript", new QLineEdit, FieldRules{.check = required("input_descript")}},
             {"descriptEn", "descript_en", new QLineEdit},
             {"price", "price", new OptionalAmountInput({.isNonNegative = true})},
             {"taCode", "article_fee_code",
              new SuggestDataInput(transactionCodeListDefinition,
                                   [] { return LocalDBUtil::getCodeTransactionCharge(); }),
              FieldRules{.check = required("fixed_charge_code_missing"), .unknownCodeError = "catalogue_not_valid"}},
             {"unit", "article_unit", new QLineEdit},
             {"remark", "remark", new QLineEdit},
             {"isHalt", noCaption, new CheckBoxX("cm_halt_label")}},
            articleRecordStore);
        dialog->fields->lock("saved", !article.isNew()); // the code can't be changed after saving
        dialog->open(done);
    }
};

// A stock receipt is a delivery of articles. This store only finds receipts: openStockReceiptForm() saves them.
const RecordStore<ArticleReceiptDto> stockReceiptRecordStore{
    .find =
        [](const ArticleReceiptDto &record, const auto &found) {
            ArticleReceiptFacadeService::findArticleReceiptDtoByAccnt(record.articleReceiptMaster.id, found);
        },
    .key = "articleReceiptMaster.id"};

constexpr auto storedSinceCondition = "DATE(a.storage_date) >= DATE(?)"; // also identifies its search field

struct StockReceiptListScreen : ListScreen<>
{
    StockReceiptListScreen()
        : ListScreen({.source = "list_article_receipt_f",
                      .columns = {{"taNo", "article_receipt_ta_no", 110},
                                  {"descript|descriptEn", "descript", 190},
                                  {"num", "article_num", 80},
                                  {"lotNo", "article_receipt_lot_no", 90},
                                  {"storageDate", "article_receipt_storage_date", 110},
                                  {"remark", "remark", 150},
                                  {"bizDate", "biz_date_gridColumn", 110}},
                      .rowNameFields = "taNo descript|descriptEn",
                      // "a" is the table of receipts in the server's query.
                      .search = {{"article_receipt_ta_no", new QLineEdit, "a.ta_no = ?"},
                                 {"begin_date", new DateField, storedSinceCondition},
                                 {"end_date", new DateField, "DATE(a.storage_date) <= DATE(?)",
                                  FieldRules{.rangeStartField = {storedSinceCondition}}}}},
                     {{.caption = "add_label",
                       .icon = "add",
                       .permission = "act!articlereceiptadd",
                       .refusalReason = noHotelSelectedError,
                       .execute = addStockReceipt},
                      // Needs no permission. Receipts of earlier days are shown read-only.
                      {.caption = "modify_label",
                       .icon = "edit",
                       .refusalReason = noRowSelectedError,
                       .execute = stockReceiptRecordStore.createRowAction(openStockReceiptForm)},
                      {.caption = "delete_label",
                       .icon = "delete",
                       .permission = "act!articlereceiptdel",
                       .refusalReason = receiptDeletionError,
                       .question = "del_true_info",
                       .execute = stockReceiptRecordStore.createRowAction(deleteStockReceipt)},
                      {.caption = "print",
                       .icon = "print",
                       .refusalReason = noRowSelectedError,
                       .question = "article_receipt_print",
                       .execute = printReceipt},
                      createReturnToHomeScreenAction()},
                     "modify_label") // the action for Enter and a double click
    {
        list->setFocusProxy(list->grid); // the screen opens with the focus in the list, not in the search fields
    }

private:
    // The user can also be logged in to the hotel group, where receipts can't be added.
    static QString noHotelSelectedError(const QVariant &)
    {
        return UserManager::getHotelId() > 0 ? "" : "article_notAllowAdd";
    }

    static void addStockReceipt(const CompletionHandler &done)
    {
        ArticleReceiptDto receipt;
        receipt.articleReceiptMaster = createRecordWithHotelIds<ArticleReceiptMaster>();
        receipt.articleReceiptMaster.storageDate = DateUtils::bizDate;
        receipt.articleReceiptMaster.bizDate = DateUtils::bizDate;
        openStockReceiptForm(receipt, done);
    }

    static QString receiptDeletionError(const QVariant &row)
    {
        const bool isFromToday = DateUtils::dateEquals(value(row, "bizDate").toDateTime(), DateUtils::bizDate);
        if (row.isValid() && !isFromToday)
            return "article_receipt_del_info";
        return noRowSelectedError(row);
    }

    static void deleteStockReceipt(const ArticleReceiptDto &receipt, const CompletionHandler &done)
    {
        ArticleReceiptFacadeService::deleteArticleReceiptMasterAndDetail(receipt.articleReceiptMaster, done);
    }

    static void printReceipt(const QVariant &row)
    {
        const auto id = valueToText(value(row, "id"));
        const auto day = [&](const char *field) { return DateUtils::format(value(row, field), isoDateFormat); };
        BillUtil::print({.code = "ARTICLE_STORAGE_BILL",
                         .printedRecordId = id,
                         .parameters = {{"ArticleMasterDescript", value(row, "descript")},
                                        {"ArticleMasterDescriptEn", value(row, "descriptEn")},
                                        {"Num", value(row, "num")},
                                        {"TaNo", value(row, "taNo")},
                                        {"LotNo", value(row, "lotNo")},
                                        {"StorageDate", day("storageDate")},
                                        {"Remark", value(row, "remark")},
                                        {"BizDate", day("bizDate")},
                                        {"articleMasterId", id}},
                         .language = chineseBillLanguage});
    }
};

struct StockBalanceListScreen : ListScreen<>
{
    StockBalanceListScreen()
        : ListScreen({.source =
                          [](const ListQuery &query, const ListCallback &answer) {
                              auto filter = query.record<ArticleReceiptQueryDto>();
                              if (!filter.bizDate.isValid()) // the user has cleared the date
                                  filter.bizDate = DateUtils::bizDate;
                              ArticleReceiptFacadeService::findArticleReceiptBalanceByQueryDto(filter, answer);
                          },
                      .columns = {{"articleCode", "code", 70},
                                  {"descript|descriptEn", "goods", 150},
                                  {"unit", "article_unit", 55},
                                  {"dayLastBalance", "day_last_balance_gridColumn", 95},
                                  {"dayIn", "day_in_gridColumn", 75},
                                  {"dayOut", "day_out_gridColumn", 75},
                                  {"dayBalance", "day_balance_gridColumn", 95},
                                  {"montLastBalance", "mont_last_balance_gridColumn", 110},
                                  {"monthIn", "month_in", 80},
                                  {"monthOut", "month_out", 80}},
                      .identity = "articleCode",
                      .search = {{.caption = "biz_date_gridColumn",
                                  .field = new DateField,
                                  .conditionOrFieldName = "bizDate", // here, a field of ArticleReceiptQueryDto
                                  .initialValue = [] { return QVariant(DateUtils::bizDate.value()); }},
                                 {"article_fee_code",
                                  new SuggestDataInput(SuggestCodeDescript,
                                                       [] { return LocalDBUtil::getCodeTransactionCharge(); }),
                                  "feeCode"},
                                 {"goods", new SuggestDataInput(articleListDefinition, LocalDBUtil::getCodeArticle),
                                  "articleCode"},
                                 {"article_receipt_ta_no", new QLineEdit, "taNo"}}},
                     {createReturnToHomeScreenAction()})
    {
        list->setFocusProxy(list->grid); // the screen opens with the focus in the list, not in the search fields
    }
};

} // namespace

ArticleReceiptClient::ArticleReceiptClient()
    : TabbedScreen({{"article_manager", [] { return new ArticleCatalogueScreen; }},
                    {"article_storage", [] { return new StockReceiptListScreen; }},
                    {"article_balances", [] { return new StockBalanceListScreen; }}})
{}
