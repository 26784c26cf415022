#include "screens/profiles/profile_stays_widget.h"

#include "app/open_stay.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "hotel/shared/constants.h"
#include "hotel/staff/session.h"
#include "ui/dates/date_field.h"
#include "ui/forms/layout.h"
#include "ui/lists/list_search_bar.h"

namespace {

double sumOfField(const QVariantList &rows, const char *field)
{
    double total = 0;
    for (const auto &row : rows)
        total += value(row, field).toDouble();
    return total;
}

constexpr QLatin1String currentStay{"D"}, archivedStay{"H"}; // values of `masterBaseType`

void openFoundStay(const QVariantList &found)
{
    const auto stay = found.value(0);
    const auto stayType = value(stay, "masterBaseType").toString();
    const bool isStayFound = stayType == currentStay || stayType == archivedStay;
    if (!isStayFound)
        return;
    constexpr auto folioStep = StaticConst::MASTER_STEP6; // the page with the guest's charges and payments
    const auto screen = stayType == archivedStay ? StayScreenChoice::ArchivedStay : StayScreenChoice::Automatic;
    openStay(Num(value(stay, "masterId").toDouble()), screen, folioStep);
}

// Fetches the stay first, because the list doesn't say whether it is archived.
void openStayOfRow(const QVariant &row)
{
    const auto stayId = value(row, "accnt");
    constexpr auto serverListOfStays = "findMasterBase_f";
    if (!valueToText(stayId).isEmpty())
        FCommonFacadeService::listBySyslistMeta(serverListOfStays, bindSqlValues(u"id = ?", {stayId}),
                                                {UserManager::sessionContext(), openFoundStay});
}

} // namespace

ProfileStaysWidget::ProfileStaysWidget(const char *fromCondition, const char *untilCondition)
    : list(new ListView(
          {.source = [this](const ListQuery &query, const ListCallback &answer) { fetchStays(query, answer); },
           .columns = {{"rmno", "rmno_gridColumn_vy_now_inlive" /* "Room" */, 55},
                       {"name", "name", 82},
                       {"arr", "arriving", 90},
                       {"dep", "leaving", 90},
                       {"nights", "check_in_nights", 55},
                       {"ratecode", "room_rate_code", 70},
                       createAmountColumn("production_rm", "profile_room_revenue", 95),
                       createAmountColumn("production_ttl", "profile_revenue", 70)},
           .identity = "accnt",
           .search = {{"begin_date", new DateField, fromCondition},
                      {"end_date",
                       new DateField,
                       untilCondition,
                       // `fromCondition` identifies the first field.
                       {.rangeStartField = {.field = fromCondition, .disablesDaysAfterEnd = true}}}},
           .loadsWhenOpened = true,
           .summaries = {
               {"profile_room_revenue",
                [](const QVariantList &rows) { return QVariant::fromValue(Money(sumOfField(rows, "production_rm"))); }},
               {"check_in_nights", [](const QVariantList &rows) { return qRound(sumOfField(rows, "nights")); }},
               {"check_in_times" /* "Stays" */, [](const QVariantList &rows) { return int(rows.size()); }},
               {"profile_revenue", [](const QVariantList &rows) {
                    return QVariant::fromValue(Money(sumOfField(rows, "production_ttl")));
                }}}}))
{
    Column{noMargin, {list, 1}}.attachTo(this);
    connect(list->grid, &Grid::rowActivated, this, openStayOfRow);
}

void ProfileStaysWidget::fetchStays(const ListQuery &query, const ListCallback &answer) const
{
    if (staysCondition.isEmpty())
        return answer(QVariantList());
    const auto searchCondition = query.condition.isEmpty() ? QString() : " AND " + query.condition;
    FCommonFacadeService::listBySyslistMeta("ListStatisticDetail", staysCondition + searchCondition, answer);
}

void ProfileStaysWidget::setStaysCondition(const QString &condition)
{
    if (staysCondition == condition)
        return;
    staysCondition = condition;
    clearSearchAndList();
    if (isVisible()) // a hidden list loads its rows when it is shown
        list->search();
}

void ProfileStaysWidget::reload() { list->reload(); }

void ProfileStaysWidget::clearSearchAndList()
{
    list->searchBar->reset();
    list->clear();
}
