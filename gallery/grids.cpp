/*
 * Shows the grids with sample data: tables in two densities, one with checkboxes, a tree and a
 * sheet that saves its cells. Rows are maps, and a column finds its value by the name of its
 * field, so the names in columns and rows must agree. The tables and the tree take their rows from
 * one constant list of five guests, which the functions repeat, extend in a copy or split.
 */
#include "pages.h"
#include "ui/grids/auto_save_sheet.h"
#include "ui/grids/grid.h"

namespace {

// Stores the amount as Money, so that the grid receives this type and not a plain number.
QVariant toMoneyVariant(double amount) { return QVariant::fromValue(Money(amount)); }

// A field such as "c_0xFFE3B8" colours its row. `auditTag` marks an entry that isn't approved yet.
const QVariantList guests{
    QVariantMap{{"id", 1},
                {"rmno", "1208"},
                {"name", "Grace Lin 林晓雯"},
                {"arr", "05-17 14:20"},
                {"charge", toMoneyVariant(1280.0)}},
    QVariantMap{{"id", 2}, {"rmno", "0915"}, {"name", "Kim Ji-woo 김지우"}, {"arr", "05-17 15:05"}, {"vip", "T"}},
    QVariantMap{{"id", 3},
                {"rmno", "0311"},
                {"name", "Oliver Brandt"},
                {"charge", toMoneyVariant(11640.5)},
                {"c_0xFFE3B8", "T"}},
    QVariantMap{
        {"id", 4}, {"rmno", "1622"}, {"name", "Chen Wei 陳偉"}, {"charge", toMoneyVariant(72.8)}, {"auditTag", "0"}},
    QVariantMap{
        {"id", 5}, {"rmno", "0702"}, {"name", "Maria Santos"}, {"charge", toMoneyVariant(-150)}, {"c_0xCC6666", "T"}},
};

// Creates a table of `count` rows. The guests have no "remark", so that column stays without
// values.
Grid *makeGuestGrid(TableDensity density, int count)
{
    // For each column: the field, the key of the title's text, and the width.
    auto *grid = new Grid({{"rmno", "rmno_gridColumn_vy_now_inlive", 80},
                           {"name", "guest_name", 200},
                           {"arr", "arr_gridColumn_vy_now_inlive", 120},
                           {"charge", "advance_gridColumn", 100},
                           {"remark", "remark_gridColumn_vy_now_inlive"}},
                          density);
    QVariantList rows;
    // Starts again after the last guest: with five guests, row 5 shows guest 0 again. A count of 3
    // uses only the first three.
    for (int i = 0; i < count; ++i)
        rows.append(guests[i % guests.size()]);
    grid->setRows(rows);
    // Together, the grids show the selection on a plain row and on a coloured one.
    constexpr int plainRow = 1, colouredRow = 2;
    // Rows count from 0. With 40 rows, row 1 is selected, whose guest has no colour field; with 3
    // rows, it is row 2, which has "c_0xFFE3B8". A count below 3 would have no row 2.
    const bool isLong = count > 5;
    grid->selectRow(isLong ? plainRow : colouredRow);
    const bool isSheet = density == TableDensity::Sheet;
    const int headerHeight = isSheet ? Theme::SheetHeaderHeight : Theme::HeaderRowHeight,
              rowHeight = isSheet ? Theme::SheetRowHeight : Theme::RowHeight;
    const int visibleRows = std::min(count, 8);
    constexpr int frameHeight = 4;
    // Leaves room for the header and at most eight rows: 40 rows give 8, and 3 rows give 3. The
    // height of the frame is added after scaling, so it stays at 4 pixels.
    grid->setMinimumHeight(Theme::size(headerHeight + visibleRows * rowHeight) + frameHeight);
    return grid;
}

// Creates a grid with checkboxes that select rows, checkboxes for a value, and several names in one cell.
Grid *makeCheckBoxGrid()
{
    // The first column has no field, because its checkboxes stand for the selection and not for a
    // value of the row.
    auto *grid = new Grid({{{}, {}, 40, GridColumn::SelectionCheckBox},
                           {"rmno", "rmno_gridColumn_vy_now_inlive", 80},
                           {"vip", "VIP", 50, GridColumn::CheckBox},
                           {"names", "guest_name", 160, GridColumn::OneNamePerLine}});
    // A copy, because `guests` is constant and also supplies the other grids.
    auto rows = guests;
    // Adds the "names" field, with a semicolon between names. value() is invalid for a missing
    // "vip", so only guest 2 gets a second name: "Kim Ji-woo 김지우;Kim Min-jun".
    for (auto &row : rows)
        setValue(row, "names", value(row, "name").toString() + (value(row, "vip").isValid() ? ";Kim Min-jun" : ""));
    grid->setRows(rows);
    grid->setMinimumHeight(Theme::size(200));
    // Selects the second row, the one with the VIP value and two names.
    grid->selectRow(1);
    return grid;
}

// The rows of a tree hold their child rows in "children". Here, a room number takes the place of
// the name in each parent row. The first parent has guests 1 and 2, and mid(2) gives the other
// three to the second.
Grid *makeTree()
{
    auto *grid = new Grid({{"name", "guest_name", 200},
                           {"checked", {}, 30, GridColumn::TriStateCheckBox},
                           {"charge", "advance_gridColumn", 100}});
    grid->setTreeMode(true);
    grid->setRows({QVariantMap{{"name", "1208"}, {"checked", "indeterminate"}, {"children", guests.mid(0, 2)}},
                   QVariantMap{{"name", "0311"}, {"checked", "checked"}, {"children", guests.mid(2)}}});
    // Opens the first parent, so that its two guests can be seen.
    grid->expandItem(0);
    return grid;
}

// Creates a sheet that refuses negative numbers.
AutoSaveSheet *makeAutoSaveSheet()
{
    // Source and save both answer at once from memory. The source ignores its first argument, so
    // the same two room types appear whatever is loaded, and save() reports success without
    // storing the value. The fields "q1" to "q4" must match the keys of the rows.
    auto *sheet = new AutoSaveSheet({
        .source =
            [](const QString &, const ListCallback &show) {
                QVariantList rows;
                for (const auto *type : {"Standard King", "Lake View Suite"})
                    rows << QVariantMap{{"id", type}, {"q1", 120}, {"q2", 135}, {"q3", 160}, {"q4", 110}};
                show(rows);
            },
        .fixedColumns = {{"id", "room_type", 150}},
        .valueColumns = {{"q1", "Q1"}, {"q2", "Q2"}, {"q3", "Q3"}, {"q4", "Q4"}},
        .save = [](const CellValue &, const Callback<> &stored) { stored(); },
    });
    sheet->setMinimumHeight(Theme::size(120));
    sheet->load("2027");
    return sheet;
}

} // namespace

QWidget *createGridsPage()
{
    // Created before the layout, because it still has to be disabled.
    auto *disabledGrid = makeGuestGrid(TableDensity::Normal, 3);
    disabledGrid->setEnabled(false);
    auto *page = new QWidget;
    // The long table takes the spare height, and the checkboxes and the tree share their row
    // equally.
    Column{{makeGuestGrid(TableDensity::Normal, 40), 1},
           Row{{makeCheckBoxGrid(), 1}, {makeTree(), 1}},
           makeAutoSaveSheet(),
           disabledGrid,
           makeGuestGrid(TableDensity::Sheet, 3)}
        .attachTo(page);
    return page;
}
