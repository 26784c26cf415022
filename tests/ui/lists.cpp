/*
 * Checks how search input turns into queries and how a ListView shows, keeps or discards what
 * comes back. A lambda given as source stands in for the server: it can record the ListQuery it
 * receives, and it either calls the callback at once or stores it. Stored callbacks let a test
 * choose when replies arrive, in which order, or whether they arrive at all. Recorded queries are
 * often read by index, so an additional search inside a test shifts the indexes that follow it.
 * Tests about dates also drive the global DateUtils::bizDate, which the lists react to.
 */
#include "ui/lists/list_view.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "remote/call_context.h"
#include "ui/dates/date_field.h"
#include "ui/fields/choice_box.h"
#include "ui/grids/page_bar.h"
#include "ui/lists/list_search_bar.h"

#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QShortcut>
#include <QTest>

// Qt Test runs the private slots one after another in one process, so DateUtils::bizDate keeps its
// value from one test to the next. A test that depends on it has to assign it before creating its
// list.
class ListsTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void searchValuesBecomeConditions_data()
    {
        QTest::addColumn<QString>("condition");
        QTest::addColumn<QVariant>("value");
        QTest::addColumn<QString>("expected");
        // The surrounding spaces are trimmed and the quote inside the name is doubled, because a
        // single one would end the SQL text too early.
        QTest::addRow("text") << "a = ?" << QVariant(" O'Hara ") << "(a = 'O''Hara')";
        QTest::addRow("beginning") << "a LIKE ?%" << QVariant("Li") << "(a LIKE 'Li%')";
        QTest::addRow("several columns") << "a LIKE %?% OR b = ?" << QVariant("Li") << "(a LIKE '%Li%' OR b = 'Li')";
        // Only the exact comparison gets the half-width form V80. The LIKE pattern keeps the
        // characters as they were typed.
        QTest::addRow("full-width characters")
            << "a LIKE ?% OR b = ?" << QVariant("Ｖ８０") << "(a LIKE 'Ｖ８０%' OR b = 'V80')";
        // The inserted value contains the placeholder character itself. Replacing one placeholder
        // after another in the growing text would hit the inserted question mark instead of the
        // second placeholder.
        QTest::addRow("question mark") << "a = ? AND b = ?" << QVariant("?") << "(a = '?' AND b = '?')";
        QTest::addRow("number") << "a = ?" << QVariant(7) << "(a = 7)";
        // A value that is blank after trimming adds no condition at all, so an empty search field
        // doesn't restrict the result. An invalid date counts as blank too.
        QTest::addRow("blank text") << "a = ?" << QVariant("  ") << "";
        QTest::addRow("invalid date") << "a = ?" << QVariant(QDateTime()) << "";
        // Without a placeholder the text is taken as a field name: the value goes to query.fields
        // and the condition stays empty.
        QTest::addRow("field of a record") << "gname" << QVariant("Li") << "";
    }
    void searchValuesBecomeConditions()
    {
        QFETCH(QString, condition);
        QFETCH(QVariant, value);
        ListQuery query;
        addCondition(query, condition, value);
        QTEST(query.condition, "expected");
        // For the rows with a placeholder, the lookup of a missing key returns an invalid
        // QVariant, which proves that nothing was added to the fields as well.
        QCOMPARE(query.fields.value("gname"), condition == "gname" ? value : QVariant());
    }

    void searchIsValidatedAndReset()
    {
        QList<ListQuery> sentQueries;
        QList<SearchFieldDefinition> searchFields;
        QList<QLineEdit *> fields;
        // emplaceBack returns a reference to the new element, so the same line edit goes into the
        // definition and stays reachable through fields.
        for (const auto *name : {"f0", "f1", "f2", "f3", "f4", "f5", "f6"})
            searchFields.append({name, fields.emplaceBack(new QLineEdit), name});
        searchFields[0].rules.check = required("name_not_null");
        searchFields[1].initialValue = [] { return "today"; };
        searchFields[6].isAdvanced = true;
        auto *state = new ChoiceBox({{"", "all"}, {"S", "open"}});
        // This definition has a matches function and no condition or field name, so it filters
        // rows that were already fetched and adds nothing to the query.
        searchFields.append(
            {.caption = "state", .field = state, .matches = [](const QVariant &row, const QVariant &chosen) {
                 return chosen.toString().isEmpty() || value(row, "sta") == chosen;
             }});
        ListView list(
            {.source =
                 [&](const ListQuery &query, const ListCallback &show) {
                     sentQueries << query;
                     show(QVariantList{QVariantMap{{"id", 1}, {"sta", "O"}}, QVariantMap{{"id", 2}, {"sta", "S"}}});
                 },
             .columns = {{"id", "id"}},
             .search = searchFields});
        list.show();
        list.submitSearch();
        QVERIFY2(sentQueries.isEmpty(), "a search without the required name must not be sent");
        fields[0]->setText("Li");
        fields[1]->setText("tomorrow");
        list.submitSearch();
        // The text typed into f1 replaces its initial value "today". Fields left empty don't
        // appear in the map, and neither does the state filter.
        QCOMPARE(sentQueries.value(0).fields, (QVariantMap{{"f0", "Li"}, {"f1", "tomorrow"}}));
        state->setCurrentIndex(1);
        // QComboBox emits activated only for a choice by the user, not for setCurrentIndex, so the
        // test has to emit it.
        Q_EMIT state->activated(1);
        QCOMPARE(list.grid->rows().size(), 1);
        QCOMPARE(value(list.grid->selectedItem(), "id"), 2); // the first remaining row
        // Still one query: choosing a state filtered the two fetched rows locally, leaving the one
        // with "S".
        QCOMPARE(sentQueries.size(), 1);
        // Clears the rows and returns the text fields to their initial values, but the state
        // filter keeps "S". Resetting the search bar itself, further down, clears the filter too.
        list.resetSearchAndRows();
        QCOMPARE(fields[0]->text() + '/' + fields[1]->text() + '/' + state->value(), "/today/S");
        QVERIFY(list.grid->rows().isEmpty());
        list.searchBar->reset();
        QCOMPARE(fields[0]->text() + '/' + fields[1]->text() + '/' + state->value(), "/today/");
        // Hidden advanced fields aren't part of the search.
        const auto buttons = list.searchBar->findChildren<QPushButton *>();
        // The button that shows and hides the advanced fields is recognized by being checkable.
        // Another checkable button placed before it in the search bar would be picked instead.
        auto *more = *std::ranges::find_if(buttons, &QPushButton::isCheckable);
        fields[0]->setText("Li");
        more->click();
        fields[6]->setText("Berg");
        list.submitSearch();
        QCOMPARE(sentQueries.last().fields.value("f6"), "Berg");
        // The second click hides f6 again. Nothing here empties the field, so it's the hiding that
        // must keep "Berg" out of the next query.
        more->click();
        list.submitSearch();
        QVERIFY(!sentQueries.last().fields.contains("f6"));
    }

    // The list of kiosk requests stays open during the night.
    void openListFollowsNewBusinessDate()
    {
        const QDateTime today = QDate(2026, 3, 1).startOfDay(), tomorrow = today.addDays(1);
        DateUtils::bizDate = today;
        auto *day = new DateField;
        QList<QVariant> searchedDays;
        // The callback is answered at once, so searchedDays is complete as soon as an assignment
        // to bizDate returns. The check inside the source runs before the append: the list is
        // still empty for the first search and filled for the later ones.
        ListView list({.source =
                           [&](const ListQuery &query, const ListCallback &show) {
                               // Only the first search runs in the foreground.
                               QCOMPARE(bool(BackgroundCallScope::current()), !searchedDays.isEmpty());
                               searchedDays << query.fields["day"];
                               show(QVariantList());
                           },
                       .columns = {{"id", "id"}},
                       .search = {{.caption = "date_colon",
                                   .field = day,
                                   .conditionOrFieldName = "day",
                                   .initialValue = [] { return QVariant(DateUtils::bizDate.value()); },
                                   .searchesOnEdit = true}},
                       .loadsWhenOpened = true});
        list.show();
        DateUtils::bizDate = tomorrow;
        QCOMPARE(searchedDays, (QList<QVariant>{today, tomorrow}));
        // The field now shows another day than the current business date, as if the user had
        // picked it. The next change of bizDate must leave that choice alone, so the count stays
        // at 2. It also shows that setSelectedDate doesn't start a search by itself.
        day->setSelectedDate(today);
        DateUtils::bizDate = tomorrow.addDays(1);
        QCOMPARE(searchedDays.size(), 2);
    }

    void defaultSearchFollowsBusinessDate()
    {
        const QDateTime today = QDate(2026, 3, 1).startOfDay(), tomorrow = today.addDays(1);
        for (const bool opensWithAll : {false, true}) {
            DateUtils::bizDate = today;
            QList<QVariant> searchedDays;
            ListView list(
                {.source =
                     [&](const ListQuery &query, const ListCallback &show) {
                         // The query is const, so a missing "day" gives an invalid QVariant and
                         // inserts nothing. The checks below use this to recognize a search
                         // without conditions.
                         searchedDays << query.fields["day"];
                         show(QVariantList());
                     },
                 .columns = {{"id", "id"}},
                 .search = {{"date_colon", new DateField, "day", {}, [] { return DateUtils::bizDate.value(); }}},
                 .loadsWhenOpened = true,
                 .firstLoadIgnoresSearch = opensWithAll});
            // The list hasn't been shown before the first call, so hide() has no effect then and
            // that call is the first opening. Later calls are real reopenings.
            const auto reopenList = [&] {
                list.hide();
                list.show();
                return searchedDays.last();
            };
            QCOMPARE(reopenList(), opensWithAll ? QVariant() : today);
            DateUtils::bizDate = tomorrow;
            // With firstLoadIgnoresSearch, reopening still loads everything as long as the user
            // hasn't searched. Without it, the untouched date field moves on to the new business
            // date.
            QCOMPARE(reopenList(), opensWithAll ? QVariant() : tomorrow);
            list.submitSearch();
            QCOMPARE(searchedDays.last(), tomorrow);
            // Once a search was submitted, reopening repeats it in both variants.
            QCOMPARE(reopenList(), tomorrow);
        }
    }

    void resetSearchFollowsBusinessDate()
    {
        const QDateTime today = QDate(2026, 3, 1).startOfDay(), tomorrow = today.addDays(1);
        DateUtils::bizDate = today;
        ListView list(
            {.source = [](const ListQuery &, const ListCallback &show) { show(QVariantList()); },
             .columns = {{"id", "id"}},
             .search = {{"date_colon", new DateField, "day", {}, [] { return DateUtils::bizDate.value(); }}}});
        // Reads the query straight from the search bar, so the date can be checked without running
        // a search.
        const auto searchedDay = [&] { return list.searchBar->query().fields["day"].toDateTime(); };
        list.show();
        DateUtils::bizDate = tomorrow; // while the list is open
        // The initial value must be computed again at each reset. A value remembered from the
        // opening would still give the first date.
        list.searchBar->reset();
        QCOMPARE(searchedDay(), tomorrow);
        list.hide();
        DateUtils::bizDate = tomorrow.addDays(1);
        list.show();
        QCOMPARE(searchedDay(), tomorrow.addDays(1));
    }

    void detailsBelongToSelectedRow()
    {
        // Keeps each requested condition with its callback, so that a reply can be delivered late
        // or twice.
        QList<std::pair<QString, ListCallback>> requestedDetails;
        const QVariantList rows{QVariantMap{{"id", 1}}, QVariantMap{{"id", 2}}};
        ListView bills(
            {.source = [&](const ListQuery &, const ListCallback &show) { show(rows); }, .columns = {{"id", "id"}}});
        auto *lines = new ListView({.source =
                                        [&](const ListQuery &query, const ListCallback &show) {
                                            requestedDetails.append({query.condition, show});
                                        },
                                    .columns = {{"id", "id"}}});
        bills.addDetailsPane(lines, "bill = ?");
        // The first row gets selected as soon as the rows arrive, and this selection requests the
        // details. The placeholder is filled with the id of the row, here 1.
        bills.search();
        QCOMPARE(requestedDetails[0].first, "(bill = 1)");
        requestedDetails[0].second(rows);
        QCOMPARE(lines->fetchedRows().size(), 2);
        bills.grid->selectRow(1);
        QVERIFY2(lines->fetchedRows().isEmpty(), "details of the previous row must be cleared");
        // Answers the request for row 1 again while row 2 is selected. The outdated reply must be
        // dropped, or the lines of one bill would appear under another.
        requestedDetails[0].second(rows);
        QVERIFY(lines->fetchedRows().isEmpty());
        bills.grid->clearSelection();
        // Without a selected row there is nothing to ask for. The count stays at 2, one request
        // for each of the two rows selected before.
        lines->reload();
        QCOMPARE(requestedDetails.size(), 2);
    }

    // The user presses keys while a search is running, and then searches again. The keys only wait for the reply to the
    // last search, because an earlier one may never get a reply.
    void keysAreQueuedUntilRowsLoad()
    {
        // Answers are taken from the end, so the callback of the first search stays in the list:
        // it is neither called nor destroyed while the keys wait.
        QList<Callback<Container>> pendingAnswers;
        ListView list({.source = [&](const ListQuery &, const Callback<Container> &show) { pendingAnswers << show; },
                       .columns = {{"id", "id"}},
                       .allowsMultiSelection = true});
        QVariantList openedRows;
        connect(list.grid, &Grid::rowActivated, [&](const QVariant &row) { openedRows << value(row, "id"); });
        list.show();
        // Key events reach the focused widget only in an active window. They are sent to the
        // window rather than to the grid, so they take the same way as real input.
        QVERIFY(QTest::qWaitForWindowActive(&list));
        QLineEdit other(&list);
        other.show();
        list.grid->setFocus();
        list.search();
        QTest::keyClick(list.windowHandle(), Qt::Key_Down);
        const auto clickAt = [&](QPoint place) { QTest::mouseClick(list.windowHandle(), Qt::LeftButton, {}, place); };
        clickAt(other.geometry().center());
        // A click into another field ends the waiting for that input: the letter must arrive
        // although the search is still unanswered.
        QTest::keyClick(list.windowHandle(), 'a');
        QCOMPARE(other.text(), "a");
        clickAt(list.grid->geometry().center());
        QTest::keyClick(list.windowHandle(), Qt::Key_Down);
        QTest::keyClick(list.windowHandle(), Qt::Key_Return);
        list.search();
        Container rows;
        rows.results = {QVariantMap{{"id", 1}}, QVariantMap{{"id", 2}}};
        pendingAnswers.takeLast()(rows);
        // The first row is selected on arrival, Down moves to id 2 and Return opens it. The
        // comparison is retried while events are processed, since the held keys may be delivered
        // after the callback has returned.
        QTRY_COMPARE(openedRows, QVariantList{2});
        list.clear();
        list.search();
        QTest::keyClick(list.windowHandle(), Qt::Key_Return);
        pendingAnswers.takeLast()(rows);
        // Only Return was pressed this time, so it opens the first row, id 1, which is appended to
        // the earlier 2.
        QTRY_COMPARE(openedRows, QVariantList({2, 1}));
        list.clear();
        list.search();
        QTest::keyClick(list.windowHandle(), Qt::Key_A, Qt::ControlModifier);
        pendingAnswers.takeLast()(rows);
        QTRY_COMPARE(list.selected().size(), 2);

        // Keys after a search apply to its results, unless the user clicks another field.
        QString changedRowIds;
        QShortcut change(QKeySequence("Alt+U"), &list);
        connect(&change, &QShortcut::activated,
                [&] { changedRowIds += value(list.selected().value(0), "id").toString(); });
        list.submitSearch();
        QTest::keyClick(list.windowHandle(), Qt::Key_U, Qt::AltModifier);
        rows.results = {QVariantMap{{"id", 3}}};
        pendingAnswers.takeLast()(rows);
        // Shortcuts have to wait like other keys. Run too early, the handler would have added the
        // id of an old row, as id 3 exists only in the new reply.
        QTRY_COMPARE(changedRowIds, "3");
        list.submitSearch();
        clickAt(other.geometry().center());
        QTest::keyClick(list.windowHandle(), 'b');
        QTRY_VERIFY(other.text().contains('b'));
    }

    void selectedRowsShowTheirSum()
    {
        QVariantList rows;
        for (const int id : {1, 2, 4})
            rows << QVariantMap{{"id", id}};
        ListView list({.source = [&](const ListQuery &, const ListCallback &show) { show(rows); },
                       .columns = {{"id", "id"}},
                       .allowsMultiSelection = true,
                       .startsUnselected = true,
                       .rowCountTextKey = "1 line|{0} lines",
                       .summaries = {createSumSummary(
                           "Sum", [](const QVariant &row) { return Money(value(row, "id").toDouble()); })}});
        list.search();
        QVERIFY(list.selected().isEmpty());
        // Only the end of a label is compared, so text in front of the sum doesn't matter.
        const auto isTextShown = [&](const QString &text) {
            const auto labels = list.findChildren<QLabel *>();
            return std::any_of(labels.begin(), labels.end(), [&](auto *label) { return label->text().endsWith(text); });
        };
        // With nothing selected, the sum covers all rows: 1 + 2 + 4 = 7.
        QVERIFY(isTextShown("Sum 7.00"));
        // Row indexes start at 0, so this selects the row with id 4, and the sum shrinks to the
        // selection.
        list.grid->selectRow(2);
        QVERIFY(isTextShown("Sum 4.00"));
    }

    // The user has typed another name, so the old rows would look like the result for it.
    void failedSearchMarksPreviousResult()
    {
        Callback<Container> pendingReply;
        auto *name = new QLineEdit;
        ListView list({.source = [&](const ListQuery &, const Callback<Container> &show) { pendingReply = show; },
                       .columns = {{"id", "id"}},
                       .search = {{"name", name, "name"}}});
        const auto isResultMarked = [&] {
            const auto mark = Language::text("list_previous_result");
            const auto labels = list.findChildren<QLabel *>();
            return std::ranges::any_of(labels, [&](auto *label) { return label->text().contains(mark); });
        };
        Container oneRow;
        oneRow.results = {QVariantMap{{"id", 1}}};
        list.search();
        // Moves the callback out of the variable before calling it, so pendingReply is already
        // empty when the reply is handled.
        std::exchange(pendingReply, {})(oneRow);
        name->setText("Li");
        list.search();
        // The mark must not appear while the search is still running, only after it has failed.
        QVERIFY(!isResultMarked());
        pendingReply = {}; // a failed request only destroys its callback
        QVERIFY(isResultMarked());
        QCOMPARE(list.grid->rows().size(), 1);
        list.reload(); // repeats the failed search
        std::exchange(pendingReply, {})(oneRow);
        QVERIFY(!isResultMarked());
    }

    void searchSurvivesReopening()
    {
        QList<std::pair<ListQuery, Callback<Container>>> pendingSearches;
        auto *name = new QLineEdit;
        auto *open = new QCheckBox;
        ListView list({.source =
                           [&](const ListQuery &query, const Callback<Container> &show) {
                               pendingSearches.append({query, show});
                           },
                       .columns = {{"id", "id"}, {"pay", "pay"}},
                       .search = {{"name", name, "name LIKE ?%"}, {"open", open, "sta = 'S'"}},
                       .pageSize = 2,
                       .sortsOnServer = true,
                       .summaries = {createSumSummary(
                           "sum", [](const QVariant &row) { return Money(value(row, "pay").toDouble()); })}});
        // Answers the search with the given index in order of sending. The total of 5 rows with a
        // page size of 2 makes three pages, whatever number of ids is passed.
        const auto answerSearch = [&](int searchIndex, const QList<int> &ids) {
            Container page;
            page.totalRows = 5;
            for (const int id : ids)
                page.results << QVariantMap{{"id", id}, {"pay", id / 2.0}};
            pendingSearches[searchIndex].second(page);
        };
        list.resize(500, 300);
        list.show();
        QVERIFY(QTest::qWaitForWindowActive(&list));
        name->setFocus();
        QTest::keyClicks(name, "Li");
        QTest::keyClick(name, Qt::Key_Return);
        answerSearch(0, {1, 2});
        QCOMPARE(pendingSearches[0].first.condition, "(name LIKE 'Li%')");
        QVERIFY2(list.grid->hasFocus(), "the list must have the focus after a search");
        // Focusing the list passes the focus to the name field and selects its text, so that
        // typing replaces the old name.
        list.setFocus(); // as when the screen is opened again
        QCOMPARE(name->selectedText(), "Li");
        list.grid->setFocus();
        QCOMPARE(value(list.selected().value(0), "id"), 1);

        name->setText("Wang");
        open->setChecked(true);
        QTest::keyClick(list.grid, Qt::Key_Down);
        // The changed fields haven't been submitted. Reloading must repeat the last search with
        // "Li", not pick up "Wang" halfway.
        list.reload();
        answerSearch(1, {3, 2});
        QCOMPARE(pendingSearches[1].first.condition, "(name LIKE 'Li%')");
        QCOMPARE(value(list.selected().value(0), "id"), 2);
        list.reload();
        // The selected id 2 is missing from this reply. Its old position now holds id 4, so
        // keeping the selection by position would silently select a different record.
        answerSearch(2, {3, 4});
        QVERIFY2(list.selected().isEmpty(), "no other row may be selected if the selected one is gone");

        // With sortsOnServer, sorting sends a new query for the column "pay". Like a reload, it
        // uses the last submitted conditions.
        list.grid->sortByColumn(1, Qt::DescendingOrder);
        QCOMPARE(pendingSearches[3].first.sortedBy, "pay");
        QVERIFY(pendingSearches[3].first.descending);
        QCOMPARE(pendingSearches[3].first.condition, "(name LIKE 'Li%')");
        list.search();
        QCOMPARE(pendingSearches[4].first.condition, "(name LIKE 'Wang%') AND (sta = 'S')");
        answerSearch(4, {5});
        // The replies arrive in the wrong order. The late one belongs to the replaced sort query,
        // so the single row of the newer search must remain.
        answerSearch(3, {1, 2});
        QCOMPARE(list.fetchedRows().size(), 1);

        // A search without a reply has no pages, so paging continues the previous search.
        name->setText("Zhao");
        list.search();
        auto *next = list.findChild<PageBar *>();
        // The search for "Zhao" is number 5 and stays unanswered. Page 2 therefore has to use the
        // conditions of number 4, whose rows are on the screen.
        next->goToPage(2);
        QCOMPARE(pendingSearches[6].first.condition, pendingSearches[4].first.condition);
        QCOMPARE(pendingSearches[6].first.page, 2);
        answerSearch(6, {3, 4});
        QCOMPARE(list.selected().size(), 1);
        list.exportAll();
        QCOMPARE(pendingSearches[7].first.pageSize, 5000);
        QCOMPARE(pendingSearches[7].first.condition, pendingSearches[4].first.condition);
        // The export asked for 5000 rows but gets 2 of 5, so it can't treat a short page as the
        // last one. It continues until the total is reached: 2 rows, then 4, and page 3 is
        // requested for the fifth.
        answerSearch(7, {1, 2}); // this server limits the page size to 2
        answerSearch(8, {3, 4});
        // Reading with value() gives a default query if the third request is missing, so the test
        // fails with a comparison instead of an index out of range.
        QCOMPARE(pendingSearches.value(9).first.page, 3);
    }
};

// Supplies main() with the application object that widgets need. The class with Q_OBJECT is
// defined in a .cpp file, so the code generated by moc has to be included after it, or the meta
// object would be missing when linking.
QTEST_MAIN(ListsTest)
#include "lists.moc"
