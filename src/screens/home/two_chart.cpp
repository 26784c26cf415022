#include "screens/home/two_chart.h"

#include "app/rights.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/room/room_board.h"
#include "hotel/room/room_service.h"
#include "local/codes/code_lists.h"
#include "local/options.h"
#include "remote/call_context.h"
#include "screens/home/charts.h"
#include "ui/dates/date_field.h"
#include "ui/forms/layout.h"
#include "ui/forms/single_choice_button_bar.h"
#include "ui/grids/grid.h"
#include "ui/theme/icon.h"

#include <QStackedWidget>
#include <QToolButton>

namespace {

constexpr int defaultRefreshInterval = 600; // seconds
constexpr int maxRoomTypeBars = 8, maxRoomTypeBarsPerRate = 10, maxRateCategories = 9, maxLegendRows = 5;
constexpr auto rateCategoryParentCode = "ratecode_categroy"; // misspelled by the server

// Returns the seconds from the hotel's option.
int configuredRefreshInterval()
{
    bool isNumber = false;
    const int seconds = int(optionValue("house", "rmmap_interval").toDouble(&isNumber));
    return isNumber ? std::max(0, seconds) : defaultRefreshInterval;
}

// The charts are updated a second later than the hotel's option says.
constexpr int actualRefreshInterval(int configuredSeconds) { return configuredSeconds + 1; }

QList<QColor> rateCategoryColours() { return {std::begin(Theme::pieChartColours), std::end(Theme::pieChartColours)}; }

// The server sends the numbers as texts.
GridColumn numberColumn(const QByteArray &field, const char *title)
{
    GridColumn column{field, title, 100};
    column.text = [field](const QVariant &row) {
        const auto text = value(row, field).toString();
        return text.isEmpty() ? QVariant() : QVariant(text.toDouble());
    };
    return column;
}

QString roomTypeChartTitle(const DrawPieGraph *pie, const char *allTypesTitle)
{
    const auto selectedName = pie->selectedSliceName();
    return Language::text("home_by_type", selectedName.isEmpty() ? Language::text(allTypesTitle) : selectedName);
}

} // namespace

// Named after its main view with two charts: a pie chart, and the room types of the slice that is selected there.
TwoChart::TwoChart()
    : body(new QWidget)
    , viewStack(new QStackedWidget)
    , tab(new SingleChoiceButtonBar({"home_rooms", "home_rates", "home_house"})) // in the order of View
    , pie(new DrawPieGraph(maxLegendRows))                                       // the rooms by status
    , ratecodecategory(new DrawPieGraph(maxLegendRows))                          // the rooms by rate category
    , pand(new BarChart)         // the room types of the status that is selected in `pie`
    , ratecodepand(new BarChart) // the room types of the selected rate category
    , detailView(new Grid({{"descript|descriptEn", "item_gridColumn", 200},
                           numberColumn("value1", "room_count"),
                           numberColumn("value2", "people_count"),
                           numberColumn("value3", "room_charge")}))
    , selDate(new DateField)
    , periodicRefresh(actualRefreshInterval(defaultRefreshInterval), [this] {
        if (tab->selectedIndex() != RoomsByRate) // the charts by rate are only fetched when the user opens them
            scheduleChartRequest();
    })
{
    detailView->setRowIdentity("rsvIndex");
    detailView->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Ignored); // the list is as high as the charts
    auto *houseStatusButton = new QToolButton;
    houseStatusButton->setIcon(icon("move"));
    houseStatusButton->setAutoRaise(true);
    setTip(houseStatusButton, "home_toggle" /* "Switch between charts and house status" */);
    const auto createPage = [](DrawPieGraph *pie, BarChart *bars) {
        auto *page = new QWidget;
        Row row{noMargin, {pie, 2}, {bars, 1}};
        row->setSpacing(Theme::size(2 * Theme::Gap));
        row.attachTo(page);
        return page;
    };
    viewStack->addWidget(createPage(pie, pand));
    viewStack->addWidget(createPage(ratecodecategory, ratecodepand));
    viewStack->addWidget(detailView);
    Column{noMargin, Row{noMargin, tab, houseStatusButton, stretch, selDate}, {viewStack, 1}}.attachTo(body);
    Column{noMargin, body}.attachTo(this);
    body->hide();

    chartRequestTimer.setSingleShot(true);
    connect(&chartRequestTimer, &QTimer::timeout, this, &TwoChart::fetchDisplayedView);
    connect(tab, &SingleChoiceButtonBar::changedByUser, this, [this](int view) { showView(View(view)); });
    connect(houseStatusButton, &QToolButton::clicked, this, [this] {
        // Shows a message if the user lacks this right. The tab for the house status doesn't require it.
        if (UserManager::checkAuthAndAlert("rsv!map"))
            showView(tab->selectedIndex() == HouseStatus ? RoomsByStatus : HouseStatus);
    });
    connect(selDate, &DateField::selectedDateChanged, this, &TwoChart::scheduleChartRequest);
    connect(pie, &DrawPieGraph::selectionChanged, this, &TwoChart::fetchRoomTypeChartForStatus);
    connect(ratecodecategory, &DrawPieGraph::selectionChanged, this, &TwoChart::fetchRoomTypeChartForRateCategory);
    connect(Language::instance(), &Language::textsChanged, this, &TwoChart::scheduleChartRequest);
}

void TwoChart::opened()
{
    const auto businessDate = DateUtils::bizDate.value();
    selDate->selectableRange.rangeStart = businessDate.date();
    selDate->setSelectedDate(businessDate);
    const bool prefersCharts = optionValue("house", "list_or_pie").toInt() == 1;
    showView(prefersCharts ? RoomsByStatus : HouseStatus);
    periodicRefresh.setInterval(actualRefreshInterval(configuredRefreshInterval()));
    periodicRefresh.start();
}

void TwoChart::closed() { periodicRefresh.stop(); }

// Called whenever the home screen is opened or refreshed.
void TwoChart::init()
{
    const auto colourOption = LocalDBUtil::getSysOption("house", "rmmap_box_mode");
    if (!colourOption) // then the charts aren't updated at once, but by the next periodic refresh
        return;
    if (colourOption != roomStaClassLast) {
        roomStaClassLast = colourOption;
        fetchRoomStateColours(colourOption->setValue);
    }
    const bool isHouseStatusShown = tab->selectedIndex() == HouseStatus;
    showView(isHouseStatusShown ? HouseStatus : RoomsByStatus); // also leaves the charts by rate
}

void TwoChart::fetchRoomStateColours(const QString &colourSet)
{
    const IgnoreFailuresScope backgroundCallScope;
    const auto useColours = [this](const std::optional<RoomStaClass> &found) {
        if (found) // otherwise, the chart keeps its colours
            roomStateColours = *found;
        showRoomStatusChart();
    };
    FRoomFacadeService::selectIsTrue(colourSet, {this, useColours}); // despite its name, returns the colours
}

void TwoChart::showView(View view)
{
    tab->setSelectedIndex(view);
    viewStack->setCurrentIndex(view);
    selDate->setVisible(view == HouseStatus);
    scheduleChartRequest();
}

// If this is called several times while an event is handled, only one request is sent.
void TwoChart::scheduleChartRequest() { chartRequestTimer.start(0); }

void TwoChart::fetchDisplayedView()
{
    if (!openFlag()) // the user has left the screen meanwhile
        return;
    // The user isn't waiting for this, so failures are ignored. The next reload tries again.
    const IgnoreFailuresScope backgroundCallScope;
    const int view = tab->selectedIndex();
    if (view == RoomsByStatus)
        getHousePre(); // the charts by status
    else if (view == RoomsByRate)
        fetchRateCategoryChart();
    else
        getHouseStatus();
}

// The charts are hidden until the first data arrives.
void TwoChart::showBody() { body->show(); }

// Fetches the charts of the rooms by status.
void TwoChart::getHousePre()
{
    const auto showCounts = [this](const QVariantList &counts) {
        const bool isComplete = counts.size() >= RoomChart::chartedStates().size();
        if (!isComplete)
            return;
        roomStatusCounts = counts;
        showRoomStatusChart();
        showBody();
    };
    FRoomFacadeService::selectRoomIndex({contextWhileOpen(), latestRoomsRequest(showCounts)});
    fetchRoomTypeChartForStatus();
}

void TwoChart::showRoomStatusChart()
{
    QList<RoomChart::NamedRoomCount> slices;
    QList<QColor> colours;
    for (qsizetype i = 0; i < roomStatusCounts.size() && i < RoomChart::chartedStates().size(); ++i) {
        const auto &[name, state] = RoomChart::chartedStates()[i];
        const auto numberOfRooms = value(roomStatusCounts[i], "rmno").toDouble(); // here, not a room number
        slices.append({Language::text(name), numberOfRooms});
        const auto stateColour = RoomBoard::stateColour(roomStateColours, RoomBoard::RoomState(state));
        colours << QColor(stateColour.value_or(Theme::pieChartColours[i]));
    }
    pie->setSlices(slices, colours);
}

// Called with the other chart, and when the user selects or deselects a status there.
void TwoChart::fetchRoomTypeChartForStatus()
{
    const auto showBars = [this](const QVariantList &rows) {
        auto *roomTypeChart = pand;
        roomTypeChart->setBars(
            roomTypeChartTitle(pie, "home_rooms"),
            RoomChart::createRoomCountBarsByType(rows, maxRoomTypeBars, Language::text("other_lable")));
    };
    const IgnoreFailuresScope backgroundCallScope;
    const int selectedStatus = pie->selectedIndex(); // -1: all
    FRoomFacadeService::selectRoomTypeIndex(selectedStatus, {contextWhileOpen(), latestRoomTypesRequest(showBars)});
}

void TwoChart::fetchRateCategoryChart()
{
    const auto categoryName = [](const QString &code) {
        const auto category = LocalDBUtil::getCodeBaseByKeyCode(rateCategoryParentCode, code);
        return category ? localizedValue(QVariant::fromValue(*category), "descript|descriptEn").toString() : code;
    };
    const auto showSlices = [this, categoryName](const QVariantList &rows) {
        const auto slices =
            RoomChart::createPieChartSlices(rows, maxRateCategories, categoryName, Language::text("other_lable"));
        ratecodecategory->setSlices(slices, rateCategoryColours());
    };
    FRoomFacadeService::selectCodeRateCodeCategoryIndex({contextWhileOpen(), latestRatesRequest(showSlices)});
    fetchRoomTypeChartForRateCategory();
}

void TwoChart::fetchRoomTypeChartForRateCategory()
{
    const auto showBars = [this](const QVariantList &rows) {
        auto *roomTypeChart = ratecodepand;
        roomTypeChart->setBars(
            roomTypeChartTitle(ratecodecategory, "home_rates"),
            RoomChart::createRoomCountBarsByType(rows, maxRoomTypeBarsPerRate, Language::text("other_lable")));
    };
    const IgnoreFailuresScope backgroundCallScope;
    const int selectedCategory = ratecodecategory->selectedIndex(); // -1: all
    FRoomFacadeService::selectCodeRateRmtypeIndex(selectedCategory,
                                                  {contextWhileOpen(), latestRateRoomTypesRequest(showBars)});
}

void TwoChart::getHouseStatus()
{
    const auto showRows = [this](QList<HouseStatusDto> rows) {
        const auto position = [](const HouseStatusDto &row) { return row.rsvIndex.toDouble(); };
        std::ranges::stable_sort(rows, {}, position);
        detailView->setRows(rows);
        periodicRefresh.reset(); // waits a whole interval before the next request
        showBody();
    };
    const auto day = selDate->selectedDate().date().toString(Qt::ISODate);
    const TextOrNull noFilter;
    FRoomFacadeService::findHouseStatus(noFilter, day, {contextWhileOpen(), latestHouseStatusRequest(showRows)});
}
