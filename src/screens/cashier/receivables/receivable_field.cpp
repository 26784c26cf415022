#include "screens/cashier/receivables/receivable_field.h"

#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "hotel/company/company_search.h"
#include "ui/codes/suggest_lists.h"

static QVariant rowFieldAsMoney(const QVariant &row, const char *field)
{
    return QVariant::fromValue(Money(value(row, field).toDouble()));
}
static QVariant receivableBalance(const QVariant &row) { return rowFieldAsMoney(row, "balance"); }
static QVariant receivableCreditLimit(const QVariant &row) { return rowFieldAsMoney(row, "credit"); }

static constexpr CodeListDefinition receivableAccountListDefinition{
    .key = "id",
    .descript = "name|descriptEn",
    .searchedFields = {"name", "descriptEn"},
    .columns = {{{"id", "accounts", 80},
                 {"name|descriptEn", "ar_client_name", 200},
                 {"balance", "ar_owed", 90, receivableBalance},
                 {"credit", "credit_label", 90, receivableCreditLimit}}},
    .acceptsNamesWithoutNameColumn = true, // "name|descriptEn" isn't recognized as a column with names
    .isServerSearch = true,
    .inputHidesCode = true,
    .isForMoneyPosting = true}; // after an invalid input, the field becomes empty instead of restoring the old account

SuggestDataInput *createReceivableAccountField(const QString &excludedAccount)
{
    auto *field = new SuggestDataInput(
        receivableAccountListDefinition,
        [excludedAccount](const QString &typed, const SuggestedRecordsCallback &answer) {
            // The state 'I' means that the account is in use. The last bracket stays open for the English name.
            const auto condition =
                bindSqlValues(u"t.sta = 'I' AND t.id <> ? AND (t.id = ? OR t.arno = ? OR b.name LIKE ?",
                              {excludedAccount, typed, typed, '%' + typed + '%'}) +
                MivoUtil::englishCompanyNameCondition(typed) + ')';
            FCommonFacadeService::listBySyslistMeta("findMasterAr_f", condition, answer);
        });
    field->acceptsSingleMatch = true; // when the user leaves the field, even without Enter
    return field;
}

SuggestDataInput *createActiveSalespersonField()
{
    return new SuggestDataInput(SuggestSalesMan, createServerListSource("list_salesman_f", "b.sta = 'I'"));
}
