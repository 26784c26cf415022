// Measures how long a grid takes to open, to scroll and to expand a branch.
#include "ui/grids/grid.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QScrollBar>
#include <cstdio>

// Times a flat grid of 100,000 rows first, then a tree of 20 branches with 1000 children each.
// Both get their rows from makeStays(); in the tree, the children list nests stays within a stay.
// Every timed step changes the grid and then calls repaintNow(), so that the drawing falls inside
// the measurement. The steps build on each other: scrolling and sorting use the rows that were
// loaded before.
struct Stay : Record
{
    Q_GADGET
    FIELD(Num, id)
    FIELD(QString, rmno)
    FIELD(QString, name)
    FIELD(QDateTime, arr)
    FIELD(QDateTime, dep)
    FIELD(Money, charge)
    FIELD(QString, company)
    FIELD(QString, remark)
    FIELD(QList<Stay>, children)
};

RECORDS(Stay)

namespace {

// The values follow from the index, so each run gets the same rows. Multiplying by the prime 7919
// shuffles the names without repeating one, as long as the count isn't a multiple of it: of
// 100,000 rows, row 1 is Guest 7919 and row 13 is Guest 2947. A count above about 271,000 would
// overflow the int product.
QList<Stay> makeStays(int count)
{
    const QDateTime day({2024, 5, 1}, {14, 0});
    QList<Stay> rows(count);
    for (int i = 0; i < count; ++i) {
        rows[i].id = i + 1;
        rows[i].rmno = QString::number(101 + i * 7 % 900);
        rows[i].name = QStringLiteral("Guest %1").arg(i * 7919 % count); // unsorted
        rows[i].arr = day.addDays(i % 30);
        rows[i].dep = day.addDays(i % 30 + 2);
        rows[i].charge = Money(i * 1.25);
    }
    return rows;
}

template <class F>
double measureMilliseconds(F function)
{
    QElapsedTimer timer;
    timer.start();
    function();
    return double(timer.nsecsElapsed()) / 1e6;
}

// repaint() draws at once instead of queuing an update. The events that are still pending are
// handled after it.
void repaintNow(QWidget &widget)
{
    widget.repaint();
    QApplication::processEvents();
}

} // namespace

int main(int argc, char **argv)
{
    QApplication app(argc, argv);
    Theme::apply(app);
    Grid grid({{"rmno", "Room", 60},
               {"name", "Name", 160},
               {"arr", "Arrival"},
               {"dep", "Departure"},
               {"charge", "Charge"},
               {"company", "Company"},
               {"remark", "Remark"}});
    grid.resize(1024, 768);
    grid.show();
    repaintNow(grid);

    const auto rows = makeStays(100000);
    std::printf("open 100000 rows      %7.1f ms\n", measureMilliseconds([&] {
                    grid.setRows(rows);
                    repaintNow(grid);
                }));
    grid.selectRow(5000);
    std::printf("load them again       %7.1f ms\n", measureMilliseconds([&] {
                    grid.setRows(rows);
                    repaintNow(grid);
                }));

    double slowest = 0, total = 0;
    const int steps = 500;
    for (int i = 0; i < steps; ++i) {
        const double frameDuration = measureMilliseconds([&] {
            const bool isSlowScrolling = i < steps / 2;
            // The slow half ends at 249 * 3 = 747; the fast half starts at 250 * 190 = 47,500 and
            // ends at 94,810.
            const int distancePerStep = isSlowScrolling ? 3 : 190;
            grid.verticalScrollBar()->setValue(i * distancePerStep);
            repaintNow(grid);
        });
        slowest = std::max(slowest, frameDuration);
        total += frameDuration;
    }
    std::printf("scroll, a frame       %7.1f ms, slowest %.1f ms\n", total / steps, slowest);
    std::printf("sort by name          %7.1f ms\n", measureMilliseconds([&] {
                    grid.sortByColumn(1, Qt::AscendingOrder);
                    repaintNow(grid);
                }));

    auto groups = makeStays(20);
    for (auto &group : groups)
        group.children = makeStays(1000);
    Grid tree({{"rmno", "Room", 90}, {"name", "Name", 160}, {"charge", "Charge"}});
    tree.setTreeMode(true);
    tree.resize(1024, 768);
    tree.show();
    tree.setRows(groups);
    // Goes upwards, because an expanded branch would shift the numbers of the rows below it.
    for (int row = 19; row > 0; --row) // all branches except the first, which is measured below
        tree.expandItem(row);
    repaintNow(tree);
    for (const bool open : {true, false, true})
        std::printf("%s a branch of 1000 %7.1f ms\n", open ? "open " : "close", measureMilliseconds([&] {
                        tree.expandItem(0, open);
                        repaintNow(tree);
                    }));
}

#include "grid.moc"
