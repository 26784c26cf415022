#include "screens/cashier/receivables/receivable_field.h"

#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "hotel/company/company_search.h"

static QVariant money(const QVariant &row, const char *field)
{
    return QVariant::fromValue(Money(value(row, field).toDouble()));
}
static QVariant owed(const QVariant &row) { return money(row, "balance"); }
static QVariant credit(const QVariant &row) { return money(row, "credit"); }

static constexpr CodeList receivableAccounts{.key = "id",
                                             .descript = "name|descriptEn",
                                             .match = {"name", "descriptEn"},
                                             .columns = {{{"id", "accounts", 80},
                                                          {"name|descriptEn", "ar_client_name", 200},
                                                          {"balance", "ar_owed", 90, owed},
                                                          {"credit", "credit_label", 90, credit}}},
                                             .hasNames = true,
                                             .isServerSearch = true,
                                             .hidesCode = true};

SuggestDataInput *receivableField(const QString &from)
{
    auto *field = new SuggestDataInput(receivableAccounts, [from](const QString &typed, const SuggestCallback &answer) {
        FCommonFacadeService::listBySyslistMeta(
            {}, "findMasterAr_f",
            bindSqlValues(u"t.sta = 'I' AND t.id <> ? AND (t.id = ? OR t.arno = ? OR b.name LIKE ?",
                          {from, typed, typed, '%' + typed + '%'}) +
                MivoUtil::orEnglishName(typed) + ')',
            answer);
    });
    field->acceptsSingleMatch = true;
    return field;
}
