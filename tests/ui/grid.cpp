/*
 * Tests a grid widget from the outside: it builds columns, fills them with rows, sends clicks,
 * keys and input method events, and then compares the model, the selection, the geometry or the
 * recorded signals. Rows come from two helpers, one for flat guest records and one that turns a
 * short bracketed text into a tree of variant maps. Each test builds its own grids, so no rows or
 * selection pass from one test to the next. The widget keeps state between steps, such as the
 * current cell, an open editor or expanded branches, so the order of steps within a test matters.
 * Tests about focus wait until the window is active, because Qt reports focus only there.
 */
#include "ui/grids/grid.h"
#include "base/date_utils.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/forms/field_table.h"
#include "ui/forms/layout.h"
#include "ui/grids/file_export.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/oc_container.h"
#include "ui/theme/theme.h"

#include <QApplication>
#include <QLineEdit>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QSignalSpy>
#include <QTest>

// The vip field serves as a check box value, with "F" for unchecked, and in the editing tests also
// as a room number. A new guest therefore starts with "F" as its room, and a test that needs an
// empty room cell has to clear the field first.
struct Guest : Record
{
    Q_GADGET
    FIELD(Num, id)
    FIELD(QString, name)
    FIELD(Money, balance)
    FIELD(QString, vip, "F")
    FIELD(QDateTime, arr)
};

RECORDS(Guest)

namespace {

// The first letter of a name determines the id and the balance. Names with the same first letter
// are thus the same row to a grid that goes by id: "changed" takes the place of "c" after a
// reload. Tests that need different ids have to set them afterwards.
QList<Guest> createGuests(std::initializer_list<const char *> names)
{
    QList<Guest> rows;
    for (const auto *name : names) {
        Guest guest;
        // For an empty name, this reads the terminating zero of the string, so the id and the
        // balance are both 0.
        guest.id = name[0];
        guest.name = name;
        // The remainder gives small amounts of 0, 1 or 2. The code of "a" is 97, and 97 % 3 is 1,
        // so that guest shows "1.00".
        guest.balance = Money(name[0] % 3);
        rows.append(guest);
    }
    return rows;
}

// Parses a text such as "a(b c(d)) e": one row for each letter, with its children in brackets.
QVariantList parseTreeRows(const QString &text, int &position)
{
    QVariantList rows;
    // The loop stops at a closing bracket without consuming it. The caller's own loop then steps
    // over it, so each level consumes exactly one closing bracket. In "a(b) c", the inner call
    // returns at the ")", and the outer loop goes on with the space.
    for (; position < text.size() && text[position] != u')'; ++position) {
        if (text[position] == u'(') {
            // The bracket belongs to the row before it, so that row is taken out, given its
            // children and appended again. A text must not start with a bracket, because takeLast
            // needs a row in the list.
            auto row = rows.takeLast().toMap();
            // The position is shared by reference through the whole recursion. It is incremented
            // first, so that the inner call starts after the opening bracket.
            row["children"] = parseTreeRows(text, ++position);
            rows.append(row);
        } else if (text[position] != u' ') {
            // Each row starts as unchecked, so that the check box test finds a state in rows at
            // every level.
            rows.append(QVariantMap{{"id", QString(text[position])}, {"checked", "unchecked"}});
        }
    }
    return rows;
}

// Callers use this overload. The position has to be a variable because the recursive overload
// advances it.
QVariantList parseTreeRows(const QString &text)
{
    int position = 0;
    return parseTreeRows(text, position);
}

} // namespace

// Qt Test runs each private slot as a test, except that a slot ending in _data runs first and
// supplies the data rows for the slot of the same name. A failed QVERIFY or QCOMPARE returns from
// the function it is in, so the steps after it don't run.
class GridTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void recordsAreReadByFieldName()
    {
        Grid grid({{"name", "name", 80}, {"balance", "balance", 80}, {"arr", "arr", 80, GridColumn::Text, "MM-DD"}});
        auto rows = createGuests({"Li"});
        rows[0].arr = QDateTime({2024, 5, 1}, {13, 0});
        grid.setRows(rows);
        // Reads the first row through the model, as a view would, so the format of the column and
        // the alignment by type are included.
        const auto cellData = [&](int column, int role = Qt::DisplayRole) {
            return grid.model()->index(0, column).data(role);
        };
        QCOMPARE(cellData(0), "Li");
        // The code of "L" is 76, and 76 % 3 is 1. The amount is shown with two decimals and, as
        // checked below, aligned to the right like a number.
        QCOMPARE(cellData(1), "1.00");
        QCOMPARE(cellData(2), "05-01");
        QVERIFY(cellData(1, Qt::TextAlignmentRole).toInt() & Qt::AlignRight);
        QVERIFY(cellData(0, Qt::TextAlignmentRole).toInt() & Qt::AlignLeft);
    }

    // The texts of a column may need more space than its default width, for example in another language.
    void narrowColumnsTakeSpareWidth()
    {
        // The default widths add up to 290 in a grid that is 320 wide. The second column is far
        // too narrow for the long name, and the test expects it to grow without causing a
        // horizontal scroll bar.
        Grid grid({{"id", "", 200}, {"name", "", 30}, {"balance", "", 60}});
        grid.resize(320, 200);
        grid.setRows(createGuests({"Bo", "Bo", "Bo", "Bo", "Bo", "Bo", "Bo", "Anna Lindqvist"})); // Anna is out of view
        grid.show();
        // The widths are compared only after the window has been exposed, when the layout has its
        // real size.
        QVERIFY(QTest::qWaitForWindowExposed(&grid));
        QVERIFY(grid.columnWidth(1) >= grid.fontMetrics().horizontalAdvance("Anna Lindqvist"));
        QVERIFY(!grid.horizontalScrollBar()->isVisible());
        const int width = grid.columnWidth(1);
        grid.setRows(createGuests({"Bo"})); // the next page
        // The shorter name on the next page doesn't shrink the column, so columns don't jump while
        // the user turns pages.
        QCOMPARE(grid.columnWidth(1), width);

        // The cells of a check box column have no text to measure, so here the caption alone must
        // make the column wider than its default of 30.
        Grid gridWithCheckBox({{"name", "", 200}, {"vip", "Inactive", 30, GridColumn::CheckBox}});
        gridWithCheckBox.resize(320, 200);
        gridWithCheckBox.setRows(createGuests({"Bo"}));
        gridWithCheckBox.show();
        QVERIFY(QTest::qWaitForWindowExposed(&gridWithCheckBox));
        QVERIFY(gridWithCheckBox.columnWidth(1) > gridWithCheckBox.fontMetrics().horizontalAdvance("Inactive"));

        // The second column is wider than the whole grid, so scrolling is expected here. Even
        // without spare width, the first column must still grow when a longer text arrives.
        Grid gridWithLongCaption(
            {{"name", "", 80}, {"vip", "a long caption that has the rest of a narrow list, and more", 500}});
        gridWithLongCaption.resize(320, 200);
        gridWithLongCaption.setRows(createGuests({"Bo"}));
        gridWithLongCaption.show();
        QVERIFY(QTest::qWaitForWindowExposed(&gridWithLongCaption));
        QVERIFY(gridWithLongCaption.horizontalScrollBar()->isVisible());
        gridWithLongCaption.setRows(createGuests({"Accepted"})); // the text of the row has changed
        QVERIFY(gridWithLongCaption.columnWidth(0) > gridWithLongCaption.fontMetrics().horizontalAdvance("Accepted"));

        // The column has an editor but no text yet. It must keep its default width although the
        // long caption beside it could use the space, since the user is going to type there.
        GridColumn name{"name", "", 120};
        name.createEditor = [](QWidget *parent, const QVariant &) { return new QLineEdit(parent); };
        Grid emptyNames({name, {"vip", "a long caption that has the rest of a narrow list, and more", 60}});
        emptyNames.resize(320, 200);
        emptyNames.setRows(createGuests({""}));
        emptyNames.show();
        QVERIFY(QTest::qWaitForWindowExposed(&emptyNames));
        QVERIFY(emptyNames.columnWidth(0) >= Theme::size(120));
    }

    // An elided amount such as "48800…" could be mistaken for a smaller one.
    void amountsAreNeverElided()
    {
        // The defaults of 160 and 40 nearly fill the width of 210, and the amount needs more than
        // 40. As no scroll bar may appear, the long name has to give up some of its width.
        Grid grid({{"name", "", 160}, {"balance", "", 40}});
        grid.resize(210, 200);
        auto rows = createGuests({"Alexandra Lindqvist-Wiesengrund"});
        rows[0].balance = 15000000;
        grid.setRows(rows);
        grid.show();
        QVERIFY(QTest::qWaitForWindowExposed(&grid));
        QVERIFY(grid.columnWidth(1) > grid.fontMetrics().horizontalAdvance("15000000.00"));
        QVERIFY(!grid.horizontalScrollBar()->isVisible());
    }

    // A reload keeps the selection by id, not by position or name. The names are chosen so that
    // their first letters say which rows count as the same.
    void selectionSurvivesReload()
    {
        Grid grid({{"name", "name"}, {"balance", "balance"}});
        grid.setRows(createGuests({"a", "b", "c", "d"}));
        grid.sortByColumn(0, Qt::DescendingOrder);
        // In descending order the rows are d, c, b, a, so row 1 is c.
        grid.selectRow(1);
        QCOMPARE(grid.selectedItems<Guest>().value(0).name, "c");
        QSignalSpy changed(&grid, &Grid::rowSelectionChanged);
        grid.setRows(createGuests({"x", "a", "changed", "d"}));
        // The selected row moves from index 1 to index 2, behind x and d, and its name changes,
        // yet listeners get a single signal for the reload.
        QCOMPARE(changed.size(), 1);
        QCOMPARE(grid.selectedItems<Guest>().value(0).name, "changed");
        grid.setRows(createGuests({"a", "b"}));
        // The new list has no row with the id of c, so the selection becomes empty instead of
        // passing to a neighbour.
        QVERIFY(!grid.selectedItem().isValid());
        // Row 0 is b because the descending order is also applied to rows that arrive later.
        QCOMPARE(grid.model()->text(grid.model()->row(0), 0), "b");

        // The selected reservation b was replaced by the stay in its room. That row is selected instead.
        grid.replacesSelectedRowAfterReload = [](const QVariant &row, const QVariant &before) {
            // Gets a new row and the row selected before the reload, and returns true if the new
            // one should take over the selection.
            return value(row, "name").toString() == value(before, "name").toString() + " 201";
        };
        grid.selectRow(0);
        auto rows = createGuests({"x", "b", "c", "b 201"});
        // Both "b" and "b 201" would get the id of the letter b. With its own id, the new row can
        // be selected only because of the callback, although the old row b is still in the list.
        rows[3].id = 9;
        grid.setRows(rows);
        QCOMPARE(grid.selectedItems<Guest>().size(), 1);
        QCOMPARE(grid.selectedItems<Guest>().value(0).name, "b 201");
    }

    // Ids aren't unique: a wake-up call and a message can have the same one, and the grid's group rows may have none.
    void rowsAreIdentifiedByConfiguredKey()
    {
        Grid grid({{"kind", "kind"}});
        grid.setTreeMode(true);
        // The key joins both fields: "call7" and "message7" differ although their ids are equal.
        // With the id alone, the selection could move to the call after the reload.
        grid.setRowIdentity(
            [](const QVariant &row) { return value(row, "kind").toString() + value(row, "id").toString(); });
        const auto createTypedRow = [](const char *kind, int id) { return QVariantMap{{"kind", kind}, {"id", id}}; };
        const QVariantList rows{createTypedRow("call", 7), createTypedRow("message", 7),
                                createTypedRow("message", 100000)};
        grid.setRows(rows);
        grid.selectRow(1);
        grid.setRows(rows);
        QCOMPARE(grid.selectedItems(), QVariantList{rows[1]});

        // An empty identity returns the grid to its default key. The groups below have their ids
        // removed, so that key has nothing to tell them apart.
        grid.setRowIdentity({});
        auto groups = parseTreeRows("a(b) c(d)");
        for (auto &group : groups)
            setValue(group, "id", {});
        grid.setRows(groups);
        grid.expandItem(0);
        grid.setRows(groups);
        // Two rows mean that both groups are collapsed after the reload. If missing ids counted as
        // equal, expanding the first group could open the second one too.
        QCOMPARE(grid.model()->rowCount(), 2);
        // A number used in a key needs its plain digits. An exponent such as 1e+05 would not match
        // the same id arriving as a text.
        QCOMPARE(valueToText(100000.0), "100000");
    }

    void arrowsStartAtSelectedRow()
    {
        Grid grid({{"name", "name"}});
        grid.setSelectionMode(QAbstractItemView::ExtendedSelection);
        grid.setRows(createGuests({"a", "b", "c", "d"}));
        const auto selectedNames = [&] {
            QString names;
            for (const auto &guest : grid.selectedItems<Guest>())
                names += guest.name;
            return names;
        };
        // Selects c and d at once, so the next steps can show which of several selected rows an
        // arrow key starts from.
        grid.selectMatchingRows([](const QVariant &guest) { return value(guest, "name").toString() >= u"c"; });
        QCOMPARE(selectedNames(), "cd");
        grid.setRows(createGuests({"a", "b", "c", "d"}));
        QTest::keyClick(&grid, Qt::Key_Up);
        // The selection c and d survives the reload, and Up starts at its first row. From c, that
        // leads to b.
        QCOMPARE(selectedNames(), "b");
        grid.clearSelection();
        QTest::keyClick(&grid, Qt::Key_Down);
        // Without a selection, Down selects b again, where the user was before, instead of going
        // on to c.
        QCOMPARE(selectedNames(), "b");
    }

    void doubleClickOnTreeArrowOpensNoRecord()
    {
        Grid grid({{"id", "id", 200}});
        grid.setTreeMode(true);
        grid.setRows(parseTreeRows("a(b) c"));
        grid.resize(300, 200);
        grid.show();
        QSignalSpy picked(&grid, &Grid::rowActivated);
        // Only the x position varies: 12 is on the arrow of the tree, and 150 is on the rest of
        // the cell. A real double click also arrives as a normal click followed by the
        // double-click event, hence the two calls.
        const auto doubleClickAt = [&](int x) {
            const QPoint position(x, grid.visualRect(grid.model()->index(0, 0)).center().y());
            QTest::mouseClick(grid.viewport(), Qt::LeftButton, {}, position);
            QTest::mouseDClick(grid.viewport(), Qt::LeftButton, {}, position);
            return picked.size();
        };
        QCOMPARE(doubleClickAt(12), 0);
        // Row a has a child, so an expanded branch would give three rows. After both clicks on the
        // arrow it is collapsed again.
        QCOMPARE(grid.model()->rowCount(), 2);
        QCOMPARE(doubleClickAt(150), 1);
    }

    // Between the two clicks, a colleague's new guest is inserted above. The row of the first click is opened.
    void doubleClickOpensRowOfFirstClick()
    {
        Grid grid({{"id", "id", 200}});
        grid.setRowIdentity([](const QVariant &row) { return value(row, "id").toString(); });
        const auto showTreeRows = [&](const char *rows) { grid.setRows(parseTreeRows(rows)); };
        showTreeRows("a b");
        grid.resize(300, 200);
        grid.show();
        QString openedRowId;
        connect(&grid, &Grid::rowActivated, &grid,
                [&](const QVariant &row) { openedRowId += value(row, "id").toString(); });
        const auto position = grid.visualRect(grid.model()->index(1, 0)).center();
        // In the first case, b moves down and a is under the mouse at the second click, but b is
        // opened. In the second case, b is gone, so nothing is opened, not even x in its place.
        // Together, that gives a single "b".
        for (const auto *newRows : {"x a b", "a x"}) {
            showTreeRows("a b");
            QTest::mouseClick(grid.viewport(), Qt::LeftButton, {}, position);
            showTreeRows(newRows);
            QTest::mouseDClick(grid.viewport(), Qt::LeftButton, {}, position);
        }
        QCOMPARE(openedRowId, "b");
    }

    // The first click saves the open cell, so the list is reloaded before the second one.
    void doubleClickEditsCellAfterReload()
    {
        GridColumn name{"name", "name", 100};
        name.createEditor = [](QWidget *parent, const QVariant &) { return new QLineEdit(parent); };
        Grid grid({{"id", "id", 100}, name});
        // The identity can also be given as a field name instead of a function.
        grid.setRowIdentity("id");
        grid.setEditTriggers(QAbstractItemView::DoubleClicked);
        const auto rows = parseTreeRows("a b");
        grid.setRows(rows);
        grid.resize(300, 200);
        grid.show();
        QSignalSpy activated(&grid, &Grid::rowActivated);
        const auto position = grid.visualRect(grid.model()->index(1, 1)).center();
        QTest::mouseClick(grid.viewport(), Qt::LeftButton, {}, position);
        // The reload replaces the rows between the two clicks. The double click must still count
        // as one on the same cell, because the key of the row is unchanged.
        grid.setRows(rows);
        QTest::mouseDClick(grid.viewport(), Qt::LeftButton, {}, position);
        // The view returns the open editor of a cell as its index widget, so a null pointer here
        // would mean that editing hasn't started.
        QVERIFY(grid.indexWidget(grid.model()->index(1, 1)));
        // A double click that opens an editor must not also activate the row, or a record would
        // open over the cell being edited.
        QCOMPARE(activated.size(), 0);
    }

    // Each list is written in the expected ascending order, with the empty value first. The test
    // needs no second list of results.
    void sortingFollowsValueTypes_data()
    {
        QTest::addColumn<QVariantList>("values");
        QTest::addRow("numbers") << QVariantList{QVariant::fromValue(Num()), 9, 10.5, 100};
        // A plain text comparison would put "10" before "2". Here, digits within a text are
        // compared as numbers.
        QTest::addRow("room numbers") << QVariantList{"", "2", "10", "A2", "a10"};
        // The two days are on either side of New Year on purpose. Without the year, 12-31 would
        // come after 01-01.
        QTest::addRow("dates") << QVariantList{QDateTime(), QDateTime({2023, 12, 31}, {}), QDateTime({2024, 1, 1}, {})};
        QTest::addRow("dates as texts") << QVariantList{"", "2023-12-31 14:00:00", "2024-01-01 09:00:00"};
    }
    void sortingFollowsValueTypes()
    {
        QFETCH(QVariantList, values);
        // This column has no field, only a text function, so sorting has to rely on the value that
        // the function returns.
        GridColumn computed{{}, "v"};
        computed.text = [](const QVariant &row) { return value(row, "v"); };
        GridColumn brief{"v", "v"}; // shows dates without the year
        brief.text = [](const QVariant &row) {
            const auto dayWithoutYear = DateUtils::format(value(row, "v"), DateUtils::MM_DD);
            // Values that aren't dates give an empty text here, so the numbers and room numbers
            // fall back to their normal text.
            return dayWithoutYear.isEmpty() ? valueToText(value(row, "v")) : dayWithoutYear;
        };
        for (const auto &column : {GridColumn{"v", "v"}, computed, brief}) {
            Grid grid({column});
            QVariantList rows;
            // Prepending reverses the list, so the grid starts in descending order and a sort that
            // does nothing would fail.
            for (const auto &value : values)
                rows.prepend(QVariantMap{{"v", value}});
            grid.setRows(rows);
            grid.sortByColumn(0, Qt::AscendingOrder);
            for (int row = 0; row < values.size(); ++row)
                QCOMPARE(value(grid.model()->row(row), "v"), values[row]);
        }
    }

    void treeRowsExpandAndCollapse_data()
    {
        // "+a" expands row a, "-a" collapses it, "!a" removes it, and "*a" inserts row n before it.
        QTest::addColumn<QString>("steps");
        // The expected ids of the visible rows from top to bottom. All cases start with the tree
        // "a(b c(d)) e", in which only a and e are visible at first.
        QTest::addColumn<QString>("shown");
        QTest::addRow("collapsed at first") << ""
                                            << "ae";
        QTest::addRow("expanded") << "+a"
                                  << "abce";
        QTest::addRow("no children") << "+e"
                                     << "ae";
        QTest::addRow("two levels") << "+a+c"
                                    << "abcde";
        // Collapsing a also forgets that c was open. After a is expanded again, d stays hidden.
        QTest::addRow("children are collapsed with their parent") << "+a+c-a+a"
                                                                  << "abce";
        QTest::addRow("expanded twice") << "+a+a"
                                        << "abce";
        // Row b has no children, and x doesn't exist. Both steps must leave the rows as they are.
        QTest::addRow("rows without children") << "+a+b+x"
                                               << "abce";
        QTest::addRow("row removed with its children") << "+a+c!c"
                                                       << "abe";
        QTest::addRow("parent without children is collapsed") << "+a+c!d"
                                                              << "abce";
        // Row n is inserted at the index of c, between the children of a, so it appears below b.
        QTest::addRow("row added below an expanded parent") << "+a*c"
                                                            << "abnce";
        QTest::addRow("row added at the top level") << "+a*e"
                                                    << "abcne";
        QTest::addRow("stays expanded after a reload") << "+a+c="
                                                       << "abcde";
    }
    void treeRowsExpandAndCollapse()
    {
        QFETCH(QString, steps);
        Grid grid({{"id", "id"}});
        grid.setTreeMode(true);
        const auto rows = parseTreeRows("a(b c(d)) e");
        grid.setRows(rows);
        // A step is a sign and a letter, two characters in all. The reload sign "=" has no letter
        // and so can stand only at the end of the steps.
        for (int i = 0; i < steps.size(); i += 2) {
            // The search uses a map that has only an id, which is enough for the default key. A
            // letter that isn't among the visible rows gives a negative index, and its step is
            // skipped.
            const int row = grid.model()->findRowWithSameKey(QVariantMap{{"id", QString(steps.mid(i + 1, 1))}});
            // The reload is handled before the check for a missing row, because "=" names no row.
            if (steps[i] == u'=')
                grid.setRows(rows);
            else if (row < 0)
                continue;
            else if (steps[i] == u'!')
                grid.model()->removeRow(row);
            else if (steps[i] == u'*')
                grid.model()->addRow(QVariantMap{{"id", "n"}}, row);
            else
                grid.expandItem(row, steps[i] == u'+');
        }
        QString shownRowIds;
        for (int row = 0; row < grid.model()->rowCount(); ++row)
            shownRowIds += grid.model()->key(row);
        QTEST(shownRowIds, "shown");
    }

    void childRowsCanBeLoadedOrRefused()
    {
        Grid grid({{"id", "id"}});
        grid.setTreeMode(true);
        grid.setRows(parseTreeRows("a(b) c"));
        QSignalSpy opened(&grid, &Grid::branchOpened);
        // The callback captures this flag by reference, so the test can change the answer later
        // without setting the callback again.
        bool allowsExpanding = false;
        grid.canToggleBranch = [&](const QVariant &, bool) { return allowsExpanding; };
        grid.selectRow(0);
        QTest::keyClick(&grid, Qt::Key_Right);
        // The refused key press leaves a collapsed, with only a and c visible.
        QCOMPARE(grid.model()->rowCount(), 2);
        allowsExpanding = true;
        QTest::keyClick(&grid, Qt::Key_Right);
        QCOMPARE(opened.size(), 1);
        // The signal carries the opened row, which tells setChildren where the loaded rows belong.
        // Child b is replaced by x and y, so a, x, y and c are visible.
        grid.setChildren(opened[0][0].value<QVariant>(), parseTreeRows("x y"));
        QCOMPARE(grid.model()->rowCount(), 4);
        grid.selectRow(2);
        // The selected row is y, a child. Pressing Left twice ends with its parent collapsed, so
        // only a and c are left.
        QTest::keyClick(&grid, Qt::Key_Left);
        QTest::keyClick(&grid, Qt::Key_Left);
        QCOMPARE(grid.model()->rowCount(), 2);
    }

    void checkedParentChecksItsChildren()
    {
        Grid grid({{"id", "id"}, {"checked", "", 30, GridColumn::TriStateCheckBox}});
        grid.setTreeMode(true);
        grid.setRows(parseTreeRows("a(b c) d"));
        grid.expandItem(0);
        // Joins the first letter of each visible state: c for checked, u for unchecked and i for a
        // parent with only some of its children checked.
        const auto checkMarks = [&] {
            QString marks;
            for (int row = 0; row < grid.model()->rowCount(); ++row)
                marks += value(grid.model()->row(row), "checked").toString().at(0);
            return marks;
        };
        grid.selectRow(1);
        QTest::keyClick(&grid, Qt::Key_Space);
        // The rows are a, b, c and d. Checking b alone makes a partly checked and leaves c and d
        // as they were.
        QCOMPARE(checkMarks(), "icuu");
        grid.selectRow(0);
        QTest::keyClick(&grid, Qt::Key_Space);
        QCOMPARE(checkMarks(), "cccu");
        // The states must also reach the nested children in the data, not only the visible rows,
        // since other code reads the tree through rows().
        const auto children = value(grid.rows().at(0), "children").toList();
        QCOMPARE(value(children.value(1), "checked"), "checked");
    }

    void keysReachGridWithoutFocus()
    {
        Grid grid({{"name", "name"}, {"vip", "vip", 30, GridColumn::CheckBox}});
        grid.setRows(createGuests({"a", "b", "c"}));
        QSignalSpy picked(&grid, &Grid::rowActivated), edited(&grid, &Grid::edited);
        QString selectedNames;
        // The keys select a, b, c, c, b and a in turn. The second Down is pressed on the last row
        // and stays there, and the first one selects row a because nothing was selected before.
        for (const auto key : {Qt::Key_Down, Qt::Key_Down, Qt::Key_End, Qt::Key_Down, Qt::Key_Up, Qt::Key_Home}) {
            QTest::keyClick(&grid, key);
            selectedNames += grid.selectedItems<Guest>().value(0).name;
        }
        QCOMPARE(selectedNames, "abccba");
        QTest::keyClick(&grid, Qt::Key_Space);
        QTest::keyClick(&grid, Qt::Key_Return);
        QCOMPARE(edited.size(), 1);
        QCOMPARE(picked.size(), 1);
        // The activated row already has the "T" that Space has just set, so listeners get the
        // current data and not the row as it was loaded.
        QCOMPARE(toRecord<Guest>(picked[0][0].value<QVariant>()).vip, "T");
        // In a read-only list, Space changes nothing.
        grid.setEditTriggers(QAbstractItemView::NoEditTriggers);
        QTest::keyClick(&grid, Qt::Key_Space);
        QCOMPARE(edited.size(), 1);
    }

    // If Enter moved the focus to the next button, another Enter could undo the last action.
    void enterDoesNotLeaveGrid()
    {
        OCContainer screen;
        auto *grid = new Grid({{"name", "name"}});
        Column{grid, new QPushButton}.attachTo(&screen);
        const QSignalSpy picked(grid, &Grid::rowActivated);
        screen.show();
        // A widget has the focus only in an active window, so without this wait the check of
        // hasFocus could fail for reasons outside the grid.
        QVERIFY(QTest::qWaitForWindowActive(&screen));
        grid->setFocus();
        grid->setRows(createGuests({"a"}));
        QTest::keyClick(grid, Qt::Key_Return);
        QVERIFY(grid->hasFocus());
        QCOMPARE(picked.size(), 0); // the user hasn't selected the row
    }

    void checkBoxesSelectRows()
    {
        Grid grid({{{}, "", 30, GridColumn::SelectionCheckBox}, {"name", "name"}});
        grid.setRows(createGuests({"a", "b", "c"}));
        grid.resize(300, 300);
        grid.show();
        // Clicks the centre of a cell and returns the number of selected rows, so each comparison
        // below covers one click.
        const auto clickCell = [&](int row, int column, Qt::KeyboardModifiers keys = {}) {
            QTest::mouseClick(grid.viewport(), Qt::LeftButton, keys,
                              grid.visualRect(grid.model()->index(row, column)).center());
            return grid.selectedItems().size();
        };
        QSignalSpy clicked(&grid, &Grid::clicked);
        // A click on a check box toggles its own row and keeps the others: one row, then two, then
        // one again. The clicked signal must still be sent, as for any other cell.
        QCOMPARE(clickCell(0, 0), 1);
        QCOMPARE(clicked.size(), 1);
        QCOMPARE(clickCell(2, 0), 2);
        QCOMPARE(clickCell(0, 0), 1);
        // A click on the name replaces the selection, and with Ctrl it adds a row, as in a list
        // without check boxes.
        QCOMPARE(clickCell(1, 1), 1);
        QCOMPARE(clickCell(2, 1, Qt::ControlModifier), 2);
        // With this switched off, a click with Ctrl acts like a plain click, and only the clicked
        // row stays selected.
        grid.useCtrlKey = false;
        QCOMPARE(clickCell(0, 1, Qt::ControlModifier), 1);
        const auto clickSelectHeader = [&] {
            // The point lies in the header of the first column. The first click selects all three
            // rows, and the second clears the selection.
            QTest::mouseClick(grid.horizontalHeader()->viewport(), Qt::LeftButton, {}, {5, 5});
            return grid.selectedItems().size();
        };
        QCOMPARE(clickSelectHeader(), 3);
        QCOMPARE(clickSelectHeader(), 0);
    }

    void exportedDatesIncludeYear()
    {
        const auto dayWithoutYear = [](const QVariant &row) {
            return DateUtils::format(value(row, "arr"), "MM-DD JJ:NN") + "/18:00"; // the format of the arrivals list
        };
        Grid grid({{"arr", "Arrival", 80, GridColumn::Text, "MM-DD"}, {.field = "arr", .text = dayWithoutYear}});
        // The second row has no date at all, so the export and the text function also have to cope
        // with a missing value.
        grid.setRows({QVariantMap{{"arr", QDateTime({2026, 12, 24}, {14, 30})}}, QVariantMap()});
        const auto exportedTable = FileExportUtil::createSpreadsheetContent(grid.rows(), grid);
        // The first column exports the full date despite its short format. In the second, the
        // function returns "12-24 14:30/18:00", and the exported text has the year in front while
        // "/18:00" is kept.
        QVERIFY(exportedTable.contains(">2026-12-24</t>") && exportedTable.contains(">2026-12-24 14:30/18:00</t>"));
        QCOMPARE(grid.model()->index(0, 0).data().toString(), "12-24");
    }

    // Placeholders of rows that aren't loaded are left out.
    void exportIncludesCollapsedRows()
    {
        const auto createGroupRow = [](const QString &name, const QVariantMap &room) {
            return QVariantMap{{"id", name}, {"name", name}, {"children", QVariantList{room}}};
        };
        Grid grid({{"name", "Name"}});
        grid.model()->isTree = true;
        // Three groups with one room each: the first is expanded, the second stays collapsed, and
        // the room of the third is a placeholder, recognised by its id. The result has 501 and 502
        // but not 503.
        grid.setRows({createGroupRow("open", {{"id", "1"}, {"name", "501"}}),
                      createGroupRow("closed", {{"id", "2"}, {"name", "502"}}),
                      createGroupRow("unread", {{"id", "Loading"}, {"name", "503"}})});
        grid.expandItem(0, true);
        const auto exportedTable = FileExportUtil::createSpreadsheetContent(grid.rows(), grid);
        QByteArrayList names;
        // The marker has 10 characters, so a text starts at at + 10 and ends before the next "<".
        // With the marker at 100 and the "<" at 114, the 4 characters from 110 are taken, such as
        // "Name".
        for (auto at = exportedTable.indexOf("preserve\">"); at >= 0; at = exportedTable.indexOf("preserve\">", at + 1))
            names << exportedTable.mid(at + 10, exportedTable.indexOf('<', at) - at - 10);
        QCOMPARE(names, (QByteArrayList{"Name", "open", "501", "closed", "502", "unread"}));
    }

    void exportEscapesFormulas()
    {
        Grid grid({{"name", "Name"}, {"balance", "Balance"}});
        auto rows = createGuests({"a"});
        rows[0].name = "=1+1 & <b>";
        grid.setRows(rows);
        const auto exportedTable = FileExportUtil::createSpreadsheetContent(grid.rows(), grid);
        // The cell is declared as a text, so a spreadsheet program shows the leading "=" instead
        // of calculating a formula. The characters &, < and > are escaped, as otherwise the XML
        // would be broken.
        QVERIFY(exportedTable.contains(
            "<c t=\"inlineStr\"><is><t xml:space=\"preserve\">=1+1 &amp; &lt;b&gt;</t></is></c>"));
        // Amounts are written as plain number cells, so a spreadsheet can add them up.
        QVERIFY(exportedTable.contains("<c><v>1.00</v></c>"));
    }

    void cellsAreEdited()
    {
        GridColumn name{"name", "name"}, room{"vip", "room_no"};
        name.createEditor = [](QWidget *parent, const QVariant &) { return new QLineEdit(parent); };
        // The requests for rooms are collected here and answered only when the test decides, which
        // imitates a slow reply.
        QList<SuggestedRecordsCallback> pendingReplies;
        room.createEditor = [&](QWidget *parent, const QVariant &) {
            return new SuggestDataInput(
                SuggestRmno, [&](const SuggestedRecordsCallback &show) { pendingReplies << show; }, parent);
        };
        Grid grid({name, room});
        grid.setRows(createGuests({"a", "b"}));
        grid.show();
        QVERIFY(QTest::qWaitForWindowActive(&grid));
        grid.setFocus();
        grid.selectRow(1);
        QTest::keyClick(&grid, Qt::Key_F2);
        QTest::keyClicks(QApplication::focusWidget(), "Bo");
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
        // The value is polled because it may be saved only after control has returned to the event
        // loop.
        QTRY_COMPARE(grid.rows<Guest>()[1].name, "Bo");

        // The user leaves the cell before the list of rooms has arrived. When the list arrives, the room number is
        // validated and saved.
        QPushButton save(&grid);
        save.setDefault(true);
        save.move(0, grid.height() - save.height());
        save.show();
        QStringList submittedNumbers;
        // The button doesn't read the rows directly. It passes a callback to finishEdits, which
        // runs it only once the open cell has been saved, and not at all for an invalid number.
        connect(&save, &QPushButton::clicked, &grid, [&] {
            FieldTable::finishEdits(&grid, {&grid, [&] { submittedNumbers << grid.rows<Guest>()[0].vip; }});
        });
        const auto typeNumber = [&](const char *number) {
            grid.setCurrentIndex(grid.model()->index(0, 1));
            QTest::keyClick(&grid, Qt::Key_F2);
            QTest::keyClicks(QApplication::focusWidget(), number);
        };
        const auto clickSave = [&] {
            // The click goes to the window instead of the button, so Qt delivers it as it would a
            // real one, with the change of focus. The geometry of the button can be used as it is
            // because the grid is the window.
            QTest::mouseClick(grid.windowHandle(), Qt::LeftButton, {}, save.geometry().center());
        };
        const auto sendRooms = [&] {
            // Answers each waiting request with the same list, in which 305 and 306 are the only
            // valid numbers.
            while (!pendingReplies.isEmpty())
                pendingReplies.takeFirst()(QVariantList{QVariantMap{{"code", "305"}}, QVariantMap{{"code", "306"}}});
        };
        // The cases run in order on the same cell. An invalid "zz" leaves the default "F", then
        // 305 is saved by leaving the cell and 306 by clicking the button, and a last "zz" keeps
        // 306.
        for (const auto &[number, isSaveClicked, savedNumber] :
             {std::tuple("zz", false, "F"), {"305", false, "305"}, {"306", true, "306"}, {"zz", true, "306"}}) {
            const auto previousNumber = grid.rows<Guest>()[0].vip;
            typeNumber(number);
            if (isSaveClicked) {
                clickSave();
            } else {
                grid.setFocus();
                grid.setCurrentIndex(grid.model()->index(1, 0));
            }
            // Until the list arrives, the typed number can't be validated, so the row must still
            // have the old one.
            QCOMPARE(grid.rows<Guest>()[0].vip, previousNumber);
            sendRooms();
            QTRY_VERIFY(grid.findChildren<SuggestDataInput *>().isEmpty());
            QCOMPARE(grid.rows<Guest>()[0].vip, savedNumber);
        }
        // The button was clicked for 306 and for "zz". Only the first click submits something.
        QTRY_COMPARE(submittedNumbers, QStringList("306"));
        // If the user types the number that the cell already has, the cell closes before the list arrives.
        typeNumber("306");
        clickSave();
        // No reply is sent here on purpose. The number is unchanged, so submitting must not wait
        // for the list.
        QTRY_COMPARE(submittedNumbers.size(), 2);
        // An invalid number blocks only one click on the button, also if new rows have arrived while the cell was open.
        for (const bool haveRowsArrived : {false, true}) {
            typeNumber("zz");
            sendRooms();
            if (haveRowsArrived)
                grid.setRows(grid.rows());
            submittedNumbers.clear();
            // The first click is refused because of "zz". The second submits, so the user isn't
            // stuck with a cell that can't be saved.
            clickSave();
            QVERIFY(submittedNumbers.isEmpty());
            clickSave();
            QCOMPARE(submittedNumbers.size(), 1);
        }
        // The error ends when the user removes the row.
        typeNumber("zz");
        sendRooms();
        grid.setFocus();
        grid.model()->removeRow(0);
        clickSave();
        // The last pass of the loop left one entry. Removing the row drops its error, so this
        // click submits at once and adds the second.
        QCOMPARE(submittedNumbers.size(), 2);

        // The user is told why the cell is read-only.
        const QScopedValueRollback noTypingPause(TypeAhead::typingPause, std::chrono::milliseconds(0));
        grid.setEditTriggers(QAbstractItemView::NoEditTriggers);
        int refusalCount = 0;
        // Counts how often the grid asks. Even with editing switched off, a typed key must reach
        // this callback once, as it is the place where a screen can explain the refusal.
        grid.canEditRow = [&refusalCount](const QVariant &) {
            ++refusalCount;
            return false;
        };
        QTest::keyClick(&grid, '4');
        QCOMPARE(refusalCount, 1);
    }

    void tabMovesToNextEditableCell()
    {
        GridColumn name{"name", "name"}, room{"vip", "room_no"};
        name.createEditor = [](QWidget *parent, const QVariant &) { return new QLineEdit(parent); };
        // The list of rooms is answered immediately and is empty, so the delay of a real request
        // plays no part here.
        room.createEditor = [](QWidget *parent, const QVariant &) {
            return new SuggestDataInput(
                SuggestRmno, [](const SuggestedRecordsCallback &show) { show(QVariantList()); }, parent);
        };
        Grid grid({{"balance", "balance"}, name, {"balance", "balance"}, room, {"balance", "balance"}});
        grid.setRows(createGuests({"a", "b"}));
        grid.show();
        QVERIFY(QTest::qWaitForWindowActive(&grid));
        grid.setFocus();
        grid.selectRow(0);
        // The pause is a value shared by all grids. The rollback restores it at the end of the
        // test, also when a failed check returns early.
        const QScopedValueRollback noTypingPause(TypeAhead::typingPause, std::chrono::milliseconds(0));
        // The texts go to the name and room of the first row, then to those of the second. The
        // balance columns have no editor and are passed over. After the last cell, "3" must not
        // land in a name.
        for (const char *text : {"A", "1", "B", "2", "3"}) {
            QTest::keyClicks(QApplication::focusWidget(), text);
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
            QTRY_VERIFY(grid.hasFocus());
        }
        QCOMPARE(grid.rows<Guest>()[0].name + grid.rows<Guest>()[1].name, "AB");
    }

    // The grid has four editable cells. The fifth number must not overwrite any of them.
    void tabLeavesGridAtBothEnds()
    {
        const QScopedValueRollback noTypingPause(TypeAhead::typingPause, std::chrono::milliseconds(0));
        GridColumn name{"name", "name"}, vip{"vip", "vip"};
        name.createEditor = vip.createEditor = [](QWidget *parent, const QVariant &) { return new QLineEdit(parent); };
        // The typed figures are read back row by row. Tab starts at the first cell and gives 1234.
        // Shift+Tab starts at the last cell, which gets the 1, so reading from the top gives 4321.
        for (const auto &[key, row, column, typed] :
             {std::tuple(Qt::Key_Tab, 0, 0, "1234"), {Qt::Key_Backtab, 1, 2, "4321"}}) {
            Grid grid({name, {"balance", "balance"}, vip});
            grid.setRows(createGuests({"a", "b"}));
            grid.show();
            QVERIFY(QTest::qWaitForWindowActive(&grid));
            grid.setFocus();
            grid.setCurrentIndex(grid.model()->index(row, column));
            for (const char figure : {'1', '2', '3', '4', '5'}) {
                QTest::keyClick(QApplication::focusWidget(), figure);
                QTest::keyClick(QApplication::focusWidget(), key);
            }
            QString allCellTexts;
            for (const auto &guest : grid.rows<Guest>())
                allCellTexts += guest.name + guest.vip;
            QCOMPARE(allCellTexts, typed);
        }
    }

    // The grid accepts input methods whether it gets the focus before or after a row is selected, but not in a column
    // for numbers.
    void inputMethodTextReachesCell()
    {
        GridColumn name{"name", "name"}, balance{"balance", "balance"};
        // Both columns can be edited, but only the name column accepts input methods. This
        // separates the two properties in the checks below.
        for (auto *column : {&name, &balance})
            column->createEditor = [](QWidget *parent, const QVariant &) { return new QLineEdit(parent); };
        name.acceptsInputMethod = true;
        Grid grid({{"vip", "room_no"}, name, balance});
        grid.setRows(createGuests({"a", "b", "c"}));
        grid.show();
        QVERIFY(QTest::qWaitForWindowActive(&grid));
        for (const bool isFocusLast : {false, true}) {
            grid.clearFocus();
            if (!isFocusLast)
                grid.setFocus();
            grid.selectRow(0);
            if (isFocusLast)
                grid.setFocus();
            QVERIFY(grid.testAttribute(Qt::WA_InputMethodEnabled));
        }
        grid.setCurrentIndex(grid.model()->index(0, 2));
        QVERIFY(!grid.testAttribute(Qt::WA_InputMethodEnabled));

        // Imitates one event of an input method: the text still being composed, and the text that
        // is final. Either may be empty, and both empty means that composing was cancelled.
        const auto sendComposedText = [&](const QString &preedit, const QString &text) {
            QInputMethodEvent inputMethodEvent(preedit, {});
            inputMethodEvent.setCommitString(text);
            QApplication::sendEvent(&grid, &inputMethodEvent);
        };
        // The whole text may arrive at once, for example from the queue.
        grid.selectRow(0);
        sendComposedText({}, "민수");
        QVERIFY(grid.hasFocus()); // the user may already be composing the next syllable
        QTest::keyClick(grid.windowHandle(), Qt::Key_Return);
        // Usually, each syllable arrives while the user is already composing the next one.
        grid.selectRow(1);
        sendComposedText("미", {});
        sendComposedText({}, "민");
        QVERIFY(grid.hasFocus()); // otherwise, the input method would lose the next syllable
        sendComposedText("수", {});
        sendComposedText({}, "수");
        // The click on the third row ends the edit of the second one, whose two syllables must
        // have been joined, and makes the third row current.
        QTest::mouseClick(grid.viewport(), Qt::LeftButton, {}, grid.visualRect(grid.model()->index(2, 1)).center());
        TypeAhead::start();
        // After a syllable, Korean input methods send Enter directly to the focused widget.
        sendComposedText("민", {});
        sendComposedText({}, "민수");
        QCoreApplication::processEvents();
        // Qt sends a ShortcutOverride event before the key press itself. The grid gets both
        // directly, although its editor may be open at that moment.
        for (const auto type : {QEvent::ShortcutOverride, QEvent::KeyPress}) {
            QKeyEvent enter(type, Qt::Key_Return, {}, 36, 0xff0d, 0, "\r");
            QApplication::sendEvent(&grid, &enter);
        }
        // The user presses Esc while composing another name.
        grid.selectRow(0);
        sendComposedText("영", {});
        sendComposedText({}, {});
        // After the cancelled composition, Enter must not save an empty name. The first row keeps
        // the name from the first step.
        QTest::keyClick(grid.windowHandle(), Qt::Key_Return);
        for (const int row : {0, 1, 2})
            QCOMPARE(grid.rows<Guest>()[row].name, "민수");
    }

    // With Enter, the user fills a column from top to bottom; with Tab, a row from left to right. The third room
    // already has a number, so its cell is skipped.
    void typingContinuesInNextEmptyCell()
    {
        const QScopedValueRollback noTypingPause(TypeAhead::typingPause, std::chrono::milliseconds(0));
        GridColumn vip{"vip", "room_no"}, name{"name", "name"};
        name.createEditor = [](QWidget *parent, const QVariant &) { return new QLineEdit(parent); };
        vip.createEditor = [](QWidget *parent, const QVariant &) {
            const auto fetchRooms = [](const SuggestedRecordsCallback &show) {
                show(QVariantList{QVariantMap{{"code", "1"}}, QVariantMap{{"code", "2"}}});
            };
            return new SuggestDataInput(SuggestRmno, fetchRooms, parent);
        };
        // Plays one sequence in a fresh grid and returns room and name of each row. With Enter,
        // "12abc3" puts 1 and 2 into the first two rooms and a, b and c into the names, and 3
        // finds no empty cell. The y afterwards replaces b, which gives "1a 2y xc ".
        const auto typeInNewGrid = [&](Qt::Key key, const char *letters) {
            Grid grid({{"balance", "balance"}, vip, name});
            // Decides which cells count as still to be filled. The balance is excluded because it
            // can't be edited.
            grid.isCellToFillFunction = [](const QVariant &row, const QByteArray &field) {
                return field != "balance" && value(row, field).toString().isEmpty();
            };
            auto rows = createGuests({"", "", ""});
            // A new guest has "F" as its room, so without this no room cell would be empty.
            for (auto &row : rows)
                row.vip.clear();
            rows[2].vip = "x";
            grid.setRows(rows);
            grid.show();
            // QVERIFY can't be used here, because it returns without a value and this lambda has
            // to return a text.
            [[maybe_unused]] const bool isActive = QTest::qWaitForWindowActive(&grid);
            grid.setFocus();
            grid.selectRow(0);
            // Esc discards the typed number, although a drop-down list is open.
            QTest::keyClick(QApplication::focusWidget(), '2');
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Escape);
            for (; *letters; ++letters) {
                // The sign "<" presses Shift+Tab and ">" only the given key, both without typing.
                // In "1<2>1bc3", the 2 replaces the 1 in the first room, and ">" leaves the first
                // name empty.
                if (*letters != '<' && *letters != '>')
                    QTest::keyClick(QApplication::focusWidget(), *letters);
                QTest::keyClick(QApplication::focusWidget(), *letters == '<' ? Qt::Key_Backtab : key);
            }
            // The user corrects the name in the second row, and types on. The next letter must not change another row.
            grid.setCurrentIndex(grid.model()->index(1, 2));
            // Moving the current index is an action of the program. This call marks the row as the
            // user's own choice, which allows typing over the name it already has.
            grid.setCurrentRowSelectedByUser(true);
            for (const char letter : {'y', 'z'}) {
                QTest::keyClick(QApplication::focusWidget(), letter);
                QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
            }
            QString allCellTexts;
            for (const auto &guest : grid.rows<Guest>())
                allCellTexts += guest.vip + guest.name + u' ';
            return allCellTexts;
        };
        // Only five cells are empty. The sixth character must not overwrite any of them.
        QCOMPARE(typeInNewGrid(Qt::Key_Return, "12abc3"), "1a 2y xc ");
        // With Tab, the same five cells are filled row by row, so the sequence differs but the
        // result is the same.
        QCOMPARE(typeInNewGrid(Qt::Key_Tab, "1a2bc3"), "1a 2y xc ");
        // Shift+Tab goes back to a wrong number, and Tab skips the name of an unknown guest.
        QCOMPARE(typeInNewGrid(Qt::Key_Tab, "1<2>1bc3"), "2 1y xc ");
    }

    // The grid has three rooms. The user types a fourth name, or types the last name again.
    void typingAfterLastRowOverwritesNothing()
    {
        const QScopedValueRollback noTypingPause(TypeAhead::typingPause, std::chrono::milliseconds(0));
        GridColumn name{"name", "name"};
        name.createEditor = [](QWidget *parent, const QVariant &) { return new QLineEdit(parent); };
        Grid grid({name});
        grid.show();
        QVERIFY(QTest::qWaitForWindowActive(&grid));
        grid.setFocus();
        const auto typeTextAndEnter = [](const char *letters) {
            for (; *letters; ++letters)
                QTest::keyClick(QApplication::focusWidget(), *letters);
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
        };
        const auto namesInGrid = [&] {
            QString allNames;
            for (const auto &guest : grid.rows<Guest>())
                allNames += guest.name;
            return allNames;
        };
        grid.setRows(createGuests({"a", "b", "c"}));
        grid.selectRow(0);
        for (const auto *letters : {"u", "v", "w"})
            typeTextAndEnter(letters);
        // The reload with the same rows must not make the grid forget that its last row has been
        // filled.
        grid.setRows(grid.rows());
        // Sends "u" once as composing text and once as final text, because input methods take
        // another path than normal keys and must not overwrite the last name either.
        for (const bool isDone : {false, true}) {
            QInputMethodEvent inputMethodEvent(isDone ? "" : "u", {});
            inputMethodEvent.setCommitString(isDone ? "u" : "");
            QApplication::sendEvent(&grid, &inputMethodEvent);
        }
        typeTextAndEnter("u");
        QCOMPARE(namesInGrid(), "uvw");
        QCOMPARE(grid.currentIndex().row(), 2);
        // The program selects a row after a reload. The user hasn't chosen that row, so typing doesn't change it.
        grid.clearSelection();
        grid.selectRow(0);
        grid.selectRow(2);
        typeTextAndEnter("u");
        QCOMPARE(namesInGrid(), "uvw");
        // Now the user has chosen the row with an arrow key. From the last row, Up leads to the
        // second, so v becomes x.
        QTest::keyClick(&grid, Qt::Key_Up);
        typeTextAndEnter("x");
        QCOMPARE(namesInGrid(), "uxw");

        // A new row is added and selected. The user can type there.
        typeTextAndEnter("w");
        typeTextAndEnter("u");
        // The new row is appended at index 3. The program selects it, as it did above, but here
        // typing is accepted, and z replaces d.
        grid.model()->addRow(QVariant::fromValue(createGuests({"d"})[0]));
        grid.selectRow(3);
        typeTextAndEnter("z");
        QCOMPARE(namesInGrid(), "uxwz");

        grid.setRows({});
        grid.setRows(createGuests({"a"}));
        grid.selectRow(0);
        typeTextAndEnter("x");
        typeTextAndEnter("y");
        // In a list with a single row, the second text replaces the first, unlike after the last
        // of several rows.
        QCOMPARE(namesInGrid(), "y");
    }

    // The user types "600" while replies change other cells.
    void editingSurvivesDataChange()
    {
        GridColumn name{"name", "name"};
        name.createEditor = [](QWidget *parent, const QVariant &) { return new QLineEdit(parent); };
        Grid grid({name, {"balance", "balance"}});
        grid.setRows(createGuests({"a", "b"}));
        grid.show();
        QVERIFY(QTest::qWaitForWindowActive(&grid));
        grid.setFocus();
        grid.selectRow(0);
        const auto typeLetter = [](char letter) { QTest::keyClick(QApplication::focusWidget(), letter); };
        typeLetter('6');
        // The editor of the name is open in this same row. If the change closed or refilled it,
        // the 6 would be lost.
        grid.model()->setValue(0, "balance", 9);
        typeLetter('0');
        auto updatedGuests = createGuests({"a", "b"});
        updatedGuests[1].balance = 7;
        // The new rows still have the old name "a" in the edited row. The editor must keep "60"
        // and not take over the reloaded value.
        grid.setRows(updatedGuests);
        typeLetter('0');
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
        typeLetter('7'); // goes to the next row
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
        QCOMPARE(grid.rows<Guest>()[0].name, "600");
        QCOMPARE(grid.rows<Guest>()[1].name, "7");
        // The reply's balance is still there after the name in the same row has been edited, so
        // saving a cell doesn't write back an older copy of the row.
        QCOMPARE(grid.rows<Guest>()[1].balance, Money(7));
    }
};

// Creates the QApplication that widgets need and runs the test slots. The include after it is
// required because a class with Q_OBJECT is defined in a source file.
QTEST_MAIN(GridTest)
#include "grid.moc"
