#include "ui/lists/list_view.h"

#include "ui/grids/page_bar.h"

#include <QCheckBox>
#include <QLineEdit>
#include <QPushButton>
#include <QTest>

class ListsTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void searchesBecomeConditions_data()
    {
        QTest::addColumn<QString>("condition");
        QTest::addColumn<QVariant>("value");
        QTest::addColumn<QString>("expected");
        QTest::addRow("text") << "a = ?" << QVariant(" O'Hara ") << "(a = 'O''Hara')";
        QTest::addRow("beginning") << "a LIKE ?%" << QVariant("Li") << "(a LIKE 'Li%')";
        QTest::addRow("several") << "a LIKE %?% OR b = ?" << QVariant("Li") << "(a LIKE '%Li%' OR b = 'Li')";
        QTest::addRow("question mark") << "a = ? AND b = ?" << QVariant("?") << "(a = '?' AND b = '?')";
        QTest::addRow("number") << "a = ?" << QVariant(7) << "(a = 7)";
        QTest::addRow("nothing") << "a = ?" << QVariant("  ") << "";
        QTest::addRow("no date") << "a = ?" << QVariant(QDateTime()) << "";
        QTest::addRow("field of a record") << "gname" << QVariant("Li") << "";
    }
    void searchesBecomeConditions()
    {
        QFETCH(QString, condition);
        QFETCH(QVariant, value);
        ListQuery query;
        addCondition(query, condition, value);
        QTEST(query.condition, "expected");
        QCOMPARE(query.fields.value("gname"), condition == "gname" ? value : QVariant());
    }

    void theSearchThatWasMadeStays()
    {
        QList<std::pair<ListQuery, Reply<Container>>> asked;
        auto *name = new QLineEdit;
        auto *open = new QCheckBox;
        ListView list(
            {.source =
                 [&](const ListQuery &query, const Reply<Container> &show) {
                     asked.append({query, show});
                 },
             .columns = {{"id", "id"}, {"pay", "pay"}},
             .search = {{"name", name, "name LIKE ?%"}, {"open", open, "sta = 'S'"}},
             .pageSize = 2,
             .sortedByServer = true,
             .figures = {sumOf("sum", [](const QVariant &row) { return Money(value(row, "pay").toDouble()); })}});
        const auto answer = [&](int question, const QList<int> &ids) {
            Container page;
            page.totalRows = 5;
            for (const int id : ids)
                page.results << QVariantMap{{"id", id}, {"pay", id / 2.0}};
            asked[question].second(page);
        };
        list.resize(500, 300);
        list.show();
        QVERIFY(QTest::qWaitForWindowActive(&list));
        name->setFocus();
        QTest::keyClicks(name, "Li");
        QTest::keyClick(name, Qt::Key_Return);
        answer(0, {1, 2});
        QCOMPARE(asked[0].first.condition, "(name LIKE 'Li%')");
        QVERIFY2(list.grid->hasFocus(), "who searched goes on in the list");
        QCOMPARE(value(list.selected().value(0), "id"), 1);

        name->setText("Wang");
        open->setChecked(true);
        QTest::keyClick(list.grid, Qt::Key_Down);
        list.reload();
        answer(1, {3, 2});
        QCOMPARE(asked[1].first.condition, "(name LIKE 'Li%')");
        QCOMPARE(value(list.selected().value(0), "id"), 2);
        list.reload();
        answer(2, {3, 4});
        QVERIFY2(list.selected().isEmpty(), "no other row takes the place of one that is gone");

        list.grid->sortByColumn(1, Qt::DescendingOrder);
        QCOMPARE(asked[3].first.sortedBy, "pay");
        QVERIFY(asked[3].first.descending);
        QCOMPARE(asked[3].first.condition, "(name LIKE 'Li%')");
        list.search();
        QCOMPARE(asked[4].first.condition, "(name LIKE 'Wang%') AND (sta = 'S')");
        answer(4, {5});
        answer(3, {1, 2});
        QCOMPARE(list.rows().size(), 1);

        list.exportAll();
        QCOMPARE(asked[5].first.size, 5000);
        QCOMPARE(asked[5].first.condition, asked[4].first.condition);
    }
};

QTEST_MAIN(ListsTest)
#include "lists.moc"
