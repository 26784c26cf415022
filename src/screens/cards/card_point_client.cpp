#include "screens/cards/card_point_client.h"

#include "base/text/language.h"
#include "hotel/calls/sql.h"
#include "hotel/staff/session.h"
#include "screens/cards/card_points.h"
#include "screens/cashier/bills/print_bills.h"
#include "ui/panels/the_alert.h"

static ListSummaryDefinition createPointSummaryDefinition(const char *caption, const char *field,
                                                          const char *source = nullptr)
{
    return createSumSummary(caption, [=](const QVariant &entry) {
        const bool isFromSource = !source || value(entry, "src").toString() == QLatin1String(source);
        return Money(isFromSource ? value(entry, field).toDouble() : 0);
    });
}

CardPointClient::CardPointClient()
    : CardScreen({{"card_point_balance_gridColumn",
                   [](const CardInfoDto &card) { return card.cardBase.points().toString(); }}},
                 cardPointActions())
{
    createEntryList("cp.hotel_id", "ListCardPoint_f",
                    [this] {
                        const auto &card = shownCard.card.cardBase;
                        return shownCard.isLoaded() ? bindSqlValues(u" cp.card_no = ?", {card.innerCardNo.toLongLong()})
                                                    : QString();
                    },
                    {{"biz_date", "biz_date", 95},
                     {"descript|descript_en", "descript", 150},
                     createAmountColumn("produce", "prod_jifen", 100),
                     createAmountColumn("apply", "card_point_comsume", 100),
                     {"exchange_no", "card_exchange_no", 100},
                     {"remark", "remark", 200},
                     {"create_user", "user", 80}},
                    {createPointSummaryDefinition("prod_jifen", "produce"),
                     createPointSummaryDefinition("card_point_comsume", "apply"),
                     createPointSummaryDefinition("card_points_invalid", "apply", "IN")});
    connect(entryListView->grid, &Grid::rowActivated, this, [](const QVariant &entry) {
        const auto exchangeNumber = value(entry, "exchange_no").toString();
        if (!exchangeNumber.isEmpty())
            TheAlert::confirm(Language::text("card_exchange_print"),
                              {UserManager::sessionContext(), [exchangeNumber] {
                                   BillUtil::print({.code = "MC_EXCHANGED_BILL",
                                                    .printedRecordId = "-1",
                                                    .parameters = {{"id", exchangeNumber}}});
                               }});
    });
    Column{header, new ActionBar(actions), {entryListView, 1}}.attachTo(this);
}

void CardPointClient::reloadOrClearCardLists()
{
    if (shownCard.isLoaded())
        entryListView->search();
    else
        entryListView->clear();
}
