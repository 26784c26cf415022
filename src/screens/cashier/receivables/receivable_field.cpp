#include "screens/cashier/receivables/receivable_field.h"

#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "hotel/company/company_search.h"

static QVariant moneyValue(const QVariant &row, const char *field)
{
    return QVariant::fromValue(Money(value(row, field).toDouble()));
}
static QVariant balanceValue(const QVariant &row) { return moneyValue(row, "balance"); }
static QVariant creditValue(const QVariant &row) { return moneyValue(row, "credit"); }

static constexpr CodeList receivableAccounts{.key = "id",
                                             .descript = "name|descriptEn",
                                             .match = {"name", "descriptEn"},
                                             .columns = {{{"id", "accounts", 80},
                                                          {"name|descriptEn", "ar_client_name", 200},
                                                          {"balance", "ar_owed", 90, balanceValue},
                                                          {"credit", "credit_label", 90, creditValue}}},
                                             .hasNames = true,
                                             .isServerSearch = true,
                                             .hidesCode = true,
                                             .isForPosting = true};

SuggestDataInput *createReceivableField(const QString &excludedAccount)
{
    auto *field = new SuggestDataInput(
        receivableAccounts, [excludedAccount](const QString &typed, const SuggestCallback &answer) {
            FCommonFacadeService::listBySyslistMeta(
                {}, "findMasterAr_f",
                bindSqlValues(u"t.sta = 'I' AND t.id <> ? AND (t.id = ? OR t.arno = ? OR b.name LIKE ?",
                              {excludedAccount, typed, typed, '%' + typed + '%'}) +
                    MivoUtil::englishNameCondition(typed) + ')',
                answer);
        });
    field->acceptsSingleMatch = true;
    return field;
}
