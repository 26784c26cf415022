#include "screens/home/main_data_grid.h"

#include "app/open_stay.h"
#include "app/window/module_area.h"
#include "base/text/language.h"
#include "hotel/shared/constants.h"
#include "hotel/stay/stay_service.h"
#include "screens/stay/lists/last_day_tips.h"
#include "ui/forms/layout.h"
#include "ui/lists/list_view.h"
#include "ui/theme/icon.h"
#include "ui/tiles/card_button.h"

#include <QLabel>
#include <QPushButton>
#include <QStackedWidget>

using namespace FrontDesk;

namespace {

template <class Text>
GridColumn computed(const QString &title, int width, Text (*text)(const QVariant &row), const QByteArray &field = {})
{
    GridColumn column{field, title, width};
    column.text = [text](const QVariant &row) { return QVariant::fromValue(text(row)); };
    return column;
}

GridColumn moment(const QByteArray &field, const QString &title)
{
    return {field, title, 110, GridColumn::Text, "MM-DD JJ:NN"};
}

const struct
{
    const char *title, *icon;
    QList<GridColumn> columns;
} lists[listCount] = {
    {"today_no_arrive",
     "arrival",
     {{"username", "name_gridColumn_vy_today_no_arrive", 114},
      computed("rmtype_gridColumn_vy_today_no_arrive", 119, roomType),
      {"rmno", "rmno_gridColumn_vy_today_no_arrive", 78},
      {"rmnum", "roomNum_gridColumn_vy_today_no_arrive", 64},
      computed("arrive_leave", 100, arrivalAndDeparture, "arr"),
      {"keepTime", "remain_datetime_vy_today_no_arrive", 85, GridColumn::Text, "JJ:NN"},
      {"realRate", "real_rate_gridColumn_vy_today_no_arrive", 88},
      computed("rsv_type2_gridColumn_vy_today_no_arrive", 88, kindOfStay),
      {"rsvNo", "res_mark_vy_today_no_arrive", 118},
      computed("contact_way_cmp_vy_today_no_arrive", 130, contact)}},
    {"today_no_leave",
     "luggage",
     {{"rmno", "rmno_gridColumn_vy_today_no_leave", 78},
      {"username", "name_gridColumn_vy_today_no_leave", 140},
      computed("rmtype_gridColumn_vy_today_no_leave", 130, roomType),
      moment("arr", "arr_time_gridColumn_vy_today_no_leave"),
      computed("balance_gridColumn_vy_today_no_leave", 100, balance),
      {"realRate", "real_rate_gridColumn_vy_today_no_leave", 90},
      computed("rsv_type2_gridColumn_vy_today_no_leave", 88, kindOfStay),
      computed("contact_way_cmp_vy_today_no_leave", 130, contact)}},
    {"today_arriving",
     "bed",
     {{"rmno", "rmno_gridColumn_vy_today_arriving", 78},
      {"username", "name_gridColumn_vy_today_arriving", 140},
      computed("rmtype_gridColumn_vy_today_arriving", 130, roomType),
      moment("arr", "arr_gridColumn_vy_today_arriving"),
      moment("dep", "dep_gridColumn_vy_today_arriving"),
      computed("balance_gridColumn_vy_today_arriving", 100, balance),
      {"realRate", "real_rate_gridColumn_vy_today_arriving", 90},
      computed("rsv_type2_gridColumn_vy_today_arriving", 88, kindOfStay),
      computed("contact_way_cmp_vy_today_arriving", 130, contact)}},
    {"today_leaved",
     "departure",
     {{"rmno", "rmno_gridColumn_vy_today_leaved", 78},
      {"username", "name_gridColumn_vy_today_leaved", 140},
      computed("rmtype_gridColumn_vy_today_leaved", 130, roomType),
      moment("arr", "arr_time_gridColumn_vy_today_leaved"),
      moment("dep", "dep_time_gridColumn_vy_today_leaved"),
      {"realRate", "real_rate_gridColumn_vy_today_leaved", 90},
      computed("rsv_type2_gridColumn_vy_today_leaved", 88, kindOfStay),
      computed("contact_way_cmp_vy_today_leaved", 130, contact)}},
};

QLabel *addCount(CardButton *tab, const char *caption, const char *iconName)
{
    auto *count = new QLabel, *title = new QLabel, *picture = new QLabel;
    picture->setPixmap(icon(iconName, Theme::TextMuted).pixmap(Theme::size(24)));
    setText(title, caption);
    setTextProperty(tab, "accessibleName", caption);
    setLook(title, "muted");
    setLook(count, "figure");
    Column texts{noMargin, count, title};
    texts->setSpacing(0);
    Row content{picture, {texts, 1}};
    const int gap = Theme::size(Theme::Gap);
    content->setContentsMargins(2 * gap, gap / 2, gap, gap);
    content->setSpacing(2 * gap);
    tab->setContent(content);
    tab->setCheckable(true);
    return count;
}

} // namespace

MainDataGrid::MainDataGrid()
    : stack(new QStackedWidget)
    , allLists(menuEntry("home_all_lists", icon("list", Theme::Accent)))
    , lastDayTips(new LastDayTips)
    , reload(301, [this] { init(); })
{
    Row top{noMargin};
    for (int i = 0; i < listCount; ++i) {
        auto *list = new ListView({
            .source =
                [i](const ListQuery &, const Reply<Container> &show) {
                    FMasterFacadeService::listReserve1({}, {}, 1, -1, i + 1, {}, show);
                },
            .columns = lists[i].columns,
            .identity = "accnt",
            .show =
                [this, i](const QVariantList &rows) {
                    return rowsOf(List(i), rows, Days::now(), lastDayTips->included());
                },
        });
        if (i == DueIn)
            list->grid->setRowColour([](const QVariant &row, const QColor &plain) {
                return isOverdue(row, Days::now()) ? Theme::colour(Theme::Overdue) : plain;
            });
        connect(list->grid, &Grid::picked, this, [i](const QVariant &row) {
            openStay(value(row, "accnt").toDouble(), i == DueOut ? OpenStay::InHouse : OpenStay::Any);
        });
        auto *tab = new CardButton("count");
        auto *count = addCount(tab, lists[i].title, lists[i].icon);
        // No group of buttons: that would keep Tab from reaching all four.
        connect(tab, &QPushButton::clicked, this, [this, i] {
            const bool isOther = i != currentList;
            showList(i);
            if (isOther)
                init();
        });
        connect(list, &ListView::filled, this, [this, i, count, list] {
            count->setText(QString::number(countOf(List(i), list->grid->rows())));
            showLastDay();
        });
        top->addWidget(tab, 1);
        stack->addWidget(list);
        pages[i] = {tab, count, list};
    }
    connect(allLists, &QPushButton::clicked, this,
            [] { Views::openClient(StaticConst::CLIENT_MASTER_INFO, int(currentList)); });
    top->addWidget(allLists);

    connect(lastDayTips, &LastDayTips::changed, this, [this] { pages[DueIn].list->refill(); });

    Column{noMargin, top, Row{noMargin, lastDayTips, stretch}, {stack, 1}}.attachTo(this);
}

void MainDataGrid::opened()
{
    reload.start();
    allLists->setVisible(Views::hasClient(StaticConst::CLIENT_MASTER_INFO));
    showList(currentList);
}

void MainDataGrid::closed() { reload.stop(); }

void MainDataGrid::showList(int list)
{
    currentList = List(list);
    for (int i = 0; i < listCount; ++i)
        pages[i].tab->setChecked(i == list);
    stack->setCurrentIndex(list);
    setFocusProxy(pages[list].list);
    // What belongs on it changes with the day.
    if (pages[list].list->isLoaded())
        pages[list].list->refill();
    showLastDay();
}

void MainDataGrid::init()
{
    pages[currentList].list->reload();
    // The list that is shown counts its own rows. Those of the others may be hours old.
    const auto showCounts = [this](const QVariantMap &counts) {
        for (int i = 0; !counts.isEmpty() && i < listCount; ++i)
            if (i != currentList || !pages[i].list->isLoaded())
                pages[i].count->setText(counts[QStringLiteral("stat%1").arg(i + 1)].toString());
    };
    FMasterFacadeService::statReserve1({}, {this, latestCounts(showCounts)});
}

void MainDataGrid::showLastDay()
{
    lastDayTips->showFor(currentList == DueIn ? rowsOf(DueIn, pages[DueIn].list->rows(), Days::now()) : QVariantList());
}
