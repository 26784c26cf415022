#include "screens/home/main_data_grid.h"

#include "app/module_area.h"
#include "app/open_stay.h"
#include "base/date_utils.h"
#include "base/entity.h"
#include "base/language.h"
#include "hotel/constants.h"
#include "local/code_lists.h"
#include "remote/remote.h"
#include "ui/grid.h"
#include "ui/icon.h"
#include "ui/layout.h"

#include <QButtonGroup>
#include <QLabel>
#include <QPushButton>
#include <QStackedWidget>

using namespace FrontDesk;

namespace {

constexpr int secondsBetweenLoads = 301;

constexpr Remote<std::optional<QVariantMap>(HotelIds)> statReserve1{"fMasterFacadeService", "statReserve1", NoMask};
constexpr Remote<std::optional<Container>(HotelIds, QVariant query, int page, int pageSize, int kind, QString order)>
    listReserve1{"fMasterFacadeService", "listReserve1", NoMask};

QString kindOfStay(const QVariant &row)
{
    static const QHash<QString, QString> names{
        {"F", "simple_m_fit"}, {"G", "group"}, {"D", "hourroom"}, {"H", "exp_account"}};
    const auto code = value(row, "rsvClass").toString();
    return names.contains(code) ? Language::text(names[code]) : code;
}

QString roomType(const QVariant &row)
{
    const auto code = value(row, "rmtype").toString();
    for (const auto &type : LocalDBUtil::getRoomType())
        if (type.code == code)
            return value(type, LanguageUtil::descriptField()).toString();
    return code;
}

QString contact(const QVariant &row)
{
    QStringList parts{value(row, "mobile").toString(), value(row, "companyName").toString()};
    parts.removeAll({});
    return parts.join(" / ");
}

QString balance(const QVariant &row)
{
    return (Money(value(row, "charge").toDouble()) - Money(value(row, "pay").toDouble())).toString();
}

GridColumn computed(const QString &title, int width, QString (*text)(const QVariant &row), const QByteArray &field = {})
{
    GridColumn column{field, title, width};
    column.text = text;
    return column;
}

GridColumn moment(const QByteArray &field, const QString &title)
{
    return {field, title, 100, GridColumn::Text, "MM-DD JJ:NN"};
}

const struct
{
    const char *title, *icon;
    QList<GridColumn> columns;
} lists[listCount] = {
    {"today_no_arrive",
     "arrival",
     {{"username", "name_gridColumn_vy_today_no_arrive", 140},
      computed("rmtype_gridColumn_vy_today_no_arrive", 130, roomType),
      {"rmno", "rmno_gridColumn_vy_today_no_arrive", 70},
      {"rmnum", "roomNum_gridColumn_vy_today_no_arrive", 60},
      computed("arrive_leave", 100, arrivalAndDeparture, "arr"),
      moment("keepTime", "remain_datetime_vy_today_no_arrive"),
      {"realRate", "real_rate_gridColumn_vy_today_no_arrive", 90},
      computed("rsv_type2_gridColumn_vy_today_no_arrive", 80, kindOfStay),
      {"rsvNo", "res_mark_vy_today_no_arrive", 100},
      computed("contact_way_cmp_vy_today_no_arrive", 200, contact)}},
    {"today_no_leave",
     "luggage",
     {{"rmno", "rmno_gridColumn_vy_today_no_leave", 70},
      {"username", "name_gridColumn_vy_today_no_leave", 140},
      computed("rmtype_gridColumn_vy_today_no_leave", 130, roomType),
      moment("arr", "arr_time_gridColumn_vy_today_no_leave"),
      computed("balance_gridColumn_vy_today_no_leave", 100, balance),
      {"realRate", "real_rate_gridColumn_vy_today_no_leave", 90},
      computed("rsv_type2_gridColumn_vy_today_no_leave", 80, kindOfStay),
      computed("contact_way_cmp_vy_today_no_leave", 200, contact)}},
    {"today_arriving",
     "bed",
     {{"rmno", "rmno_gridColumn_vy_today_arriving", 70},
      {"username", "name_gridColumn_vy_today_arriving", 140},
      computed("rmtype_gridColumn_vy_today_arriving", 130, roomType),
      moment("arr", "arr_gridColumn_vy_today_arriving"),
      moment("dep", "dep_gridColumn_vy_today_arriving"),
      computed("balance_gridColumn_vy_today_arriving", 100, balance),
      {"realRate", "real_rate_gridColumn_vy_today_arriving", 90},
      computed("rsv_type2_gridColumn_vy_today_arriving", 80, kindOfStay),
      computed("contact_way_cmp_vy_today_arriving", 200, contact)}},
    {"today_leaved",
     "departure",
     {{"rmno", "rmno_gridColumn_vy_today_leaved", 70},
      {"username", "name_gridColumn_vy_today_leaved", 140},
      computed("rmtype_gridColumn_vy_today_leaved", 130, roomType),
      moment("arr", "arr_time_gridColumn_vy_today_leaved"),
      moment("dep", "dep_time_gridColumn_vy_today_leaved"),
      {"realRate", "real_rate_gridColumn_vy_today_leaved", 90},
      computed("rsv_type2_gridColumn_vy_today_leaved", 80, kindOfStay),
      computed("contact_way_cmp_vy_today_leaved", 200, contact)}},
};

// A tab with a large number.
class CountTab : public QPushButton
{
    Q_OBJECT

public:
    CountTab(const QString &caption, const char *iconName)
        : count(new QLabel)
    {
        auto *picture = new QLabel, *title = new QLabel;
        picture->setPixmap(icon(iconName, Theme::TextMuted).pixmap(Theme::size(24)));
        setText(title, caption);
        setLook(title, "muted");
        setLook(count, "figure");
        setLook(this, "count");
        setCheckable(true);
        setTextProperty(this, "accessibleName", caption);
        Column numbers{noMargin, stretch, count, title, stretch};
        numbers->setSpacing(0);
        Row{spacing(Theme::Gap), picture, spacing(Theme::Gap), {numbers, 1}}.attachTo(this);
        for (auto *part : findChildren<QWidget *>())
            part->setAttribute(Qt::WA_TransparentForMouseEvents);
    }
    void setCount(const QString &number) { count->setText(number); }

private:
    QLabel *count;
};

void setCount(QPushButton *tab, const QString &number) { static_cast<CountTab *>(tab)->setCount(number); }

} // namespace

MainDataGrid::MainDataGrid()
    : stack(new QStackedWidget)
    , allLists(new QPushButton)
    , lastDayTips(new QPushButton)
    , reload(secondsBetweenLoads, [this] { init(); })
{
    auto *tabs = new QButtonGroup(this);
    Row top{noMargin};
    for (int i = 0; i < listCount; ++i) {
        auto *grid = new Grid;
        grid->setColumns(lists[i].columns);
        grid->setIdentity("accnt");
        grid->setRowColour([](const QVariant &row, const QColor &plain) {
            return isOverdue(row, Days::now()) ? Theme::colour(Theme::Overdue) : plain;
        });
        connect(grid, &Grid::picked, this, [i](const QVariant &row) {
            openStay(value(row, "accnt").toDouble(), i == DueOut ? OpenStay::InHouse : OpenStay::Any);
        });
        auto *tab = new CountTab(lists[i].title, lists[i].icon);
        tabs->addButton(tab, i);
        top->addWidget(tab, 1);
        stack->addWidget(grid);
        pages[i] = {tab, grid};
    }
    connect(tabs, &QButtonGroup::idToggled, this, [this](int list, bool on) {
        if (on && list != currentList) {
            showList(list);
            init();
        }
    });

    setText(allLists, "home_all_lists");
    allLists->setIcon(icon("list"));
    connect(allLists, &QPushButton::clicked, this,
            [] { Views::openClient(StaticConst::CLIENT_MASTER_INFO, int(currentList)); });
    top->addWidget(allLists);

    setLook(lastDayTips, "link");
    connect(lastDayTips, &QPushButton::clicked, this, [this] {
        hasLastDay = !hasLastDay;
        fill();
    });
    lastDayTips->hide();
    followLanguage(this, [this] { fill(); });

    Column{noMargin, top, Row{noMargin, lastDayTips, stretch}, {stack, 1}}.attachTo(this);
}

void MainDataGrid::opened()
{
    reload.start();
    allLists->setVisible(Views::hasClient(StaticConst::CLIENT_MASTER_INFO));
    showList(currentList);
    statReserve1({}, {whileOpen(), [this](const std::optional<QVariantMap> &counts) {
                          for (int i = 0; counts && i < listCount; ++i)
                              if (!pages[i].rows)
                                  setCount(pages[i].tab, (*counts)[QStringLiteral("stat%1").arg(i + 1)].toString());
                      }});
}

void MainDataGrid::closed() { reload.stop(); }

void MainDataGrid::showList(int list)
{
    currentList = List(list);
    pages[list].tab->setChecked(true);
    stack->setCurrentIndex(list);
    fill();
}

void MainDataGrid::init()
{
    listReserve1({}, {}, 1, -1, currentList + 1, {},
                 {whileOpen(), pages[currentList].latest([this, list = currentList](const auto &answer) {
                      if (answer)
                          pages[list].rows = answer->results;
                      fill();
                  })});
}

void MainDataGrid::destroy()
{
    for (auto &page : pages) {
        page.rows.reset();
        page.grid->setRows({});
        setCount(page.tab, {});
    }
    lastDayTips->hide();
}

void MainDataGrid::fill()
{
    const auto days = Days::now();
    for (int i = 0; i < listCount; ++i) {
        const auto list = List(i);
        if (!pages[i].rows)
            continue;
        const auto rows = rowsOf(list, *pages[i].rows, days, hasLastDay);
        setCount(pages[i].tab, QString::number(countOf(list, rows)));
        if (list == currentList)
            pages[i].grid->setRows(rows);
    }
    const auto &arrivals = pages[DueIn].rows;
    lastDayTips->setVisible(currentList == DueIn && arrivals &&
                            lastDayRooms(rowsOf(DueIn, *arrivals, days), days) > 0);
    lastDayTips->setText(LanguageUtil::getMessage(
        Language::text(hasLastDay ? "home_last_day_shown" : "home_last_day_hidden"),
        DateUtils::formatDate(DateUtils::bizDate.value())));
}

#include "main_data_grid.moc"
