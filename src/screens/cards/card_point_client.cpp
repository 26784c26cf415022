#include "screens/cards/card_point_client.h"

#include "base/text/language.h"
#include "hotel/calls/sql.h"
#include "hotel/staff/session.h"
#include "screens/cards/card_forms.h"
#include "screens/cards/card_points.h"
#include "ui/panels/the_alert.h"

namespace {

constexpr auto earnedPointsTextKey = "prod_jifen", usedPointsTextKey = "card_point_comsume";
constexpr auto voidedPointsSource = "IN"; // the value of `src` for points that have become invalid

// Defines the total of a field below the list. It includes all entries, or only those with this `source`.
ListSummaryDefinition createPointSummaryDefinition(const char *caption, const char *field, const char *source = nullptr)
{
    return createSumSummary(caption, [=](const QVariant &entry) {
        const bool isCounted = !source || value(entry, "src").toString() == QLatin1String(source);
        return Money(isCounted ? value(entry, field).toDouble() : 0);
    });
}

// If points were exchanged for an article, offers to print the receipt.
void confirmAndPrintExchange(const QVariant &entry)
{
    const auto exchangeNumber = value(entry, "exchange_no").toString();
    if (exchangeNumber.isEmpty())
        return;
    const auto printExchange = [exchangeNumber] { printCardBill("MC_EXCHANGED_BILL", exchangeNumber); };
    TheAlert::confirm(Language::text("card_exchange_print"), {UserManager::sessionContext(), printExchange});
}

} // namespace

CardPointClient::CardPointClient()
    : CardScreen({{"card_point_balance_gridColumn",
                   [](const CardInfoDto &card) { return card.cardBase.points().toString(); }}},
                 cardPointActions())
{
    const auto createCardCondition = [this] {
        if (!shownCard.isLoaded())
            return QString();
        const auto innerCardNo = shownCard.card.cardBase.innerCardNo.toLongLong(); // the server's list calls it card_no
        return bindSqlValues(u" cp.card_no = ?", {innerCardNo});
    };
    createEntryList({.serverList = "ListCardPoint_f",
                     .hotelField = "cp.hotel_id",
                     .createCardCondition = createCardCondition,
                     .columns = {{"biz_date", "biz_date", 95},
                                 {"descript|descript_en", "descript", 150},
                                 createAmountColumn("produce", earnedPointsTextKey, 100),
                                 createAmountColumn("apply", usedPointsTextKey, 100),
                                 {"exchange_no", "card_exchange_no", 100},
                                 {"remark", "remark", 200},
                                 {"create_user", "user", 80}},
                     .summaries = {createPointSummaryDefinition(earnedPointsTextKey, "produce"),
                                   createPointSummaryDefinition(usedPointsTextKey, "apply"), // includes invalid points
                                   createPointSummaryDefinition("card_points_invalid", "apply", voidedPointsSource)}});
    connect(entryListView->grid, &Grid::rowActivated, this, confirmAndPrintExchange);
    Column{header, new ActionBar(actions), {entryListView, 1}}.attachTo(this);
}

void CardPointClient::reloadOrClearCardLists()
{
    if (shownCard.isLoaded())
        entryListView->search();
    else
        entryListView->clear();
}
