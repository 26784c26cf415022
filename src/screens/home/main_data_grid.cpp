#include "screens/home/main_data_grid.h"

#include "app/open_stay.h"
#include "app/window/module_area.h"
#include "base/date_utils.h"
#include "hotel/shared/constants.h"
#include "hotel/stay/stay_service.h"
#include "screens/stay/lists/include_yesterday_arrivals_toggle.h"
#include "ui/forms/layout.h"
#include "ui/lists/list_view.h"
#include "ui/theme/icon.h"
#include "ui/tiles/composite_button.h"

#include <QLabel>
#include <QPushButton>
#include <QStackedWidget>

using namespace FrontDesk;

namespace {

constexpr int dailyListRefreshInterval = 301; // seconds: about five minutes

// Creates a column that shows the result of a function. If it shows dates, `field` is the date by which it is sorted.
template <class Text>
GridColumn computedColumn(const QString &title, int width, Text (*text)(const QVariant &row),
                          const QByteArray &field = {})
{
    GridColumn column{field, title, width};
    column.text = [text](const QVariant &row) { return QVariant::fromValue(text(row)); };
    return column;
}

GridColumn dateTimeColumn(const QByteArray &field, const QString &title)
{
    return {field, title, 110, GridColumn::Text, DateUtils::dayAndTimeMask};
}

const struct
{
    const char *title, *icon;
    QList<GridColumn> columns;
} dailyListDefinitions[dailyListCount] = {
    // in the order of DailyList
    {"today_no_arrive" /* "Due in, not arrived" */,
     "arrival",
     {{"username", "name_gridColumn_vy_today_no_arrive", 114},
      computedColumn("rmtype_gridColumn_vy_today_no_arrive", 119, roomTypeText),
      {"rmno", "rmno_gridColumn_vy_today_no_arrive", 78},
      {"rmnum", "roomNum_gridColumn_vy_today_no_arrive", 64},
      computedColumn("arrive_leave", 100, stayPeriodText, "arr"),
      {"keepTime", "remain_datetime_vy_today_no_arrive" /* "Hold until" */, 85, GridColumn::Text, DateUtils::timeMask},
      {"realRate", "real_rate_gridColumn_vy_today_no_arrive", 88},
      computedColumn("rsv_type2_gridColumn_vy_today_no_arrive", 88, stayTypeText),
      {"rsvNo", "res_mark_vy_today_no_arrive", 118},
      computedColumn("contact_way_cmp_vy_today_no_arrive", 130, phoneAndCompanyText)}},
    {"today_no_leave" /* "Due out, not left" */,
     "luggage",
     {{"rmno", "rmno_gridColumn_vy_today_no_leave", 78},
      {"username", "name_gridColumn_vy_today_no_leave", 140},
      computedColumn("rmtype_gridColumn_vy_today_no_leave", 130, roomTypeText),
      dateTimeColumn("arr", "arr_time_gridColumn_vy_today_no_leave"),
      computedColumn("balance_gridColumn_vy_today_no_leave", 100, balance),
      {"realRate", "real_rate_gridColumn_vy_today_no_leave", 90},
      computedColumn("rsv_type2_gridColumn_vy_today_no_leave", 88, stayTypeText),
      computedColumn("contact_way_cmp_vy_today_no_leave", 130, phoneAndCompanyText)}},
    {"today_arriving" /* "Arrived today" */,
     "bed",
     {{"rmno", "rmno_gridColumn_vy_today_arriving", 78},
      {"username", "name_gridColumn_vy_today_arriving", 140},
      computedColumn("rmtype_gridColumn_vy_today_arriving", 130, roomTypeText),
      dateTimeColumn("arr", "arr_gridColumn_vy_today_arriving"),
      dateTimeColumn("dep", "dep_gridColumn_vy_today_arriving"),
      computedColumn("balance_gridColumn_vy_today_arriving", 100, balance),
      {"realRate", "real_rate_gridColumn_vy_today_arriving", 90},
      computedColumn("rsv_type2_gridColumn_vy_today_arriving", 88, stayTypeText),
      computedColumn("contact_way_cmp_vy_today_arriving", 130, phoneAndCompanyText)}},
    {"today_leaved" /* "Departed today" */,
     "departure",
     {{"rmno", "rmno_gridColumn_vy_today_leaved", 78},
      {"username", "name_gridColumn_vy_today_leaved", 140},
      computedColumn("rmtype_gridColumn_vy_today_leaved", 130, roomTypeText),
      dateTimeColumn("arr", "arr_time_gridColumn_vy_today_leaved"),
      dateTimeColumn("dep", "dep_time_gridColumn_vy_today_leaved"),
      {"realRate", "real_rate_gridColumn_vy_today_leaved", 90},
      computedColumn("rsv_type2_gridColumn_vy_today_leaved", 88, stayTypeText),
      computedColumn("contact_way_cmp_vy_today_leaved", 130, phoneAndCompanyText)}},
};

QLabel *addCaptionIconAndCountToTab(CompositeButton *tab, const char *caption, const char *iconName)
{
    auto *countLabel = new QLabel, *titleLabel = new QLabel, *iconLabel = new QLabel;
    iconLabel->setPixmap(icon(iconName, Theme::TextMuted).pixmap(Theme::size(24)));
    setText(titleLabel, caption);
    setTranslatedProperty(tab, "accessibleName", caption);
    setStyleClass(titleLabel, "muted");
    setStyleClass(countLabel, "figure");
    Column texts{noMargin, countLabel, titleLabel};
    texts->setSpacing(0);
    Row content{iconLabel, {texts, 1}};
    const int gap = Theme::size(Theme::Gap);
    content->setContentsMargins(2 * gap, gap / 2, gap, gap);
    content->setSpacing(2 * gap);
    tab->setContentLayout(content);
    tab->setCheckable(true);
    return countLabel;
}

} // namespace

ListView *MainDataGrid::createDailyList(DailyList list)
{
    const auto fetchRows = [list](const Callback<Container> &show) {
        const std::optional<MasterQueryDto> noConditions;
        constexpr int firstPage = 1, allRows = -1;
        const int serverListNumber = list + 1; // the server counts from 1
        const TextOrNull defaultOrder;
        FMasterFacadeService::listReserve1(noConditions, firstPage, allRows, serverListNumber, defaultOrder, show);
    };
    const auto filterRows = [this, list](const QVariantList &rows) {
        return selectRowsForDailyList(list, rows, CalendarAndBusinessDate::current(), lastDayTips->includesYesterday());
    };
    auto *listView = new ListView({.source = fetchRows,
                                   .columns = dailyListDefinitions[list].columns,
                                   .identity = "accnt", // the id of the stay
                                   .filterOrSortRows = filterRows});
    if (list == DueToArrive)
        listView->grid->setRowColourFunction([](const QVariant &row, const QColor &plain) {
            return isArrivalOverdue(row, CalendarAndBusinessDate::current()) ? Theme::colour(Theme::Overdue) : plain;
        });
    // Guests are also checked out in the check-in screen.
    const auto screenChoice = list == DueToLeave ? StayScreenChoice::CheckIn : StayScreenChoice::Automatic;
    connect(listView->grid, &Grid::rowActivated, this,
            [screenChoice](const QVariant &row) { openStay(value(row, "accnt").toDouble(), screenChoice); });
    return listView;
}

void MainDataGrid::addDailyListPage(DailyList list, QBoxLayout *tabLayout)
{
    auto *listView = createDailyList(list);
    constexpr auto styleClass = "count";
    auto *tab = new CompositeButton(styleClass);
    auto *countLabel =
        addCaptionIconAndCountToTab(tab, dailyListDefinitions[list].title, dailyListDefinitions[list].icon);
    // The tabs aren't in a QButtonGroup, because the Tab key would then reach only one of them.
    connect(tab, &QPushButton::clicked, this, [this, list] {
        const bool isOtherListSelected = list != dailyListShownOnHomeScreen;
        selectDailyListTab(list);
        if (isOtherListSelected)
            init(); // loads the list and the counts
    });
    connect(listView, &ListView::displayedRowsChanged, this, [this, list, countLabel, listView] {
        countLabel->setText(QString::number(countRoomsOrStaysInList(list, listView->grid->rows())));
        updateYesterdayArrivalsButton();
    });
    tabLayout->addWidget(tab, 1);
    dailyListStack->addWidget(listView);
    pages[list] = {tab, countLabel, listView};
}

MainDataGrid::MainDataGrid()
    : dailyListStack(new QStackedWidget)
    , allListsScreenButton(createOpenScreenButton("home_all_lists", icon("list", Theme::Accent)))
    , lastDayTips(new IncludeYesterdayArrivalsToggle) // a button; only visible if there are such arrivals
    , periodicRefresh(dailyListRefreshInterval, [this] { init(); })
{
    Row tabRow{noMargin};
    for (int list = 0; list < dailyListCount; ++list)
        addDailyListPage(DailyList(list), tabRow.get());
    connect(allListsScreenButton, &QPushButton::clicked, this, [] {
        const int listToShow = dailyListShownOnHomeScreen;
        Views::openClient(StaticConst::CLIENT_MASTER_INFO, listToShow);
    });
    tabRow->addWidget(allListsScreenButton);

    connect(lastDayTips, &IncludeYesterdayArrivalsToggle::includesYesterdayChanged, this,
            [this] { pages[DueToArrive].listView->refilterLoadedRows(); });

    Column{noMargin, tabRow, Row{noMargin, lastDayTips, stretch}, {dailyListStack, 1}}.attachTo(this);
}

void MainDataGrid::opened()
{
    periodicRefresh.start();
    allListsScreenButton->setVisible(Views::hasScreen(StaticConst::CLIENT_MASTER_INFO));
    selectDailyListTab(dailyListShownOnHomeScreen);
}

void MainDataGrid::closed() { periodicRefresh.stop(); }

void MainDataGrid::selectDailyListTab(DailyList list)
{
    dailyListShownOnHomeScreen = list; // global, because the screen with all lists also uses it
    for (int i = 0; i < dailyListCount; ++i)
        pages[i].tab->setChecked(i == list);
    dailyListStack->setCurrentIndex(list);
    setFocusProxy(pages[list].listView);
    // Filters the rows again, because the date may have changed since they were loaded.
    if (pages[list].listView->isLoaded())
        pages[list].listView->refilterLoadedRows();
    updateYesterdayArrivalsButton();
}

// Loads the rows of the shown list, and only the number of entries of the other lists.
void MainDataGrid::init()
{
    pages[dailyListShownOnHomeScreen].listView->reload();
    const auto showCounts = [this](const QVariantMap &counts) { // the keys are "stat1" to "stat4"
        if (counts.isEmpty())
            return;
        for (int i = 0; i < dailyListCount; ++i) {
            // The tab of the shown list already has the number of its rows.
            const bool showsOwnRowCount = i == dailyListShownOnHomeScreen && pages[i].listView->isLoaded();
            if (!showsOwnRowCount)
                pages[i].countLabel->setText(counts[QStringLiteral("stat%1").arg(i + 1)].toString());
        }
    };
    FMasterFacadeService::statReserve1({this, latestCountsRequest(showCounts)});
}

void MainDataGrid::updateYesterdayArrivalsButton()
{
    QVariantList arrivals; // empty if another list is shown, which hides the button
    constexpr bool includesYesterday = true;
    if (dailyListShownOnHomeScreen == DueToArrive)
        arrivals = selectRowsForDailyList(DueToArrive, pages[DueToArrive].listView->fetchedRows(),
                                          CalendarAndBusinessDate::current(), includesYesterday);
    lastDayTips->updateVisibilityFromArrivals(arrivals);
}
