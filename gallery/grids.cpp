#include "pages.h"
#include "ui/grid_delegate.h"
#include "ui/texts.h"

#include <QStandardItemModel>
#include <QTableView>

namespace {
QTableView *grid(Density density, int rows)
{
    auto *table = new QTableView;
    auto *model = new QStandardItemModel(table);
    const QVariantList guests{
        QVariantMap{{"rmno", "1208"}, {"name", "Grace Lin 林晓雯"}, {"arr", "05-17 14:20"}, {"charge", "1,280.00"}},
        QVariantMap{{"rmno", "0915"}, {"name", "Kim Ji-woo 김지우"}, {"arr", "05-17 15:05"}, {"charge", "860.00"}},
        QVariantMap{{"rmno", "0311"},
                    {"name", "Oliver Brandt"},
                    {"arr", "05-17 18:30"},
                    {"charge", "11,640.50"},
                    {"c_0xFFE3B8", "T"}},
        QVariantMap{{"rmno", "1622"}, {"name", "Chen Wei 陳偉"}, {"arr", "05-18 00:10"}, {"charge", "72.80"}},
        QVariantMap{{"rmno", "0702"},
                    {"name", "Maria Santos"},
                    {"arr", "05-18 01:45"},
                    {"charge", "-150.00"},
                    {"c_0xCC6666", "T"}},
    };
    setHeads(model, {"rmno_gridColumn_vy_now_inlive", "guest_name", "arr_gridColumn_vy_now_inlive",
                     "advance_gridColumn", "remark_gridColumn_vy_now_inlive"});
    for (int row = 0; row < rows; ++row) {
        const QVariantMap guest = guests[row % guests.size()].toMap();
        QList<QStandardItem *> cells;
        for (const char *field : {"rmno", "name", "arr", "charge", "remark"}) {
            auto *cell = new QStandardItem(guest.value(field).toString());
            cell->setBackground(rowColour(guest, row));
            cell->setEditable(false);
            if (qstrcmp(field, "charge") == 0)
                cell->setTextAlignment(Qt::AlignRight | Qt::AlignVCenter);
            cells << cell;
        }
        model->appendRow(cells);
    }
    table->setModel(model);
    dressGrid(table, density);
    table->horizontalHeader()->resizeSection(0, Theme::size(80));
    table->horizontalHeader()->resizeSection(1, Theme::size(200));
    table->setSortingEnabled(true);
    table->sortByColumn(2, Qt::AscendingOrder);
    return table;
}
} // namespace

QWidget *grids()
{
    auto *normal = grid(Density::Normal, 40);
    normal->selectRow(1);
    auto *marked = grid(Density::Normal, 6);
    marked->selectRow(2);
    auto *off = grid(Density::Normal, 4);
    off->setEnabled(false);
    auto *page = new QWidget;
    auto *layout = new QVBoxLayout(page);
    layout->addWidget(normal, 3);
    layout->addWidget(marked, 2);
    layout->addWidget(off, 2);
    layout->addWidget(grid(Density::Board, 4), 2);
    return page;
}
