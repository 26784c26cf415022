/*
 * Tests an editable sheet by sending key presses to whichever widget has the focus, and comparing
 * the values it shows and the save requests it makes. No server is involved: loads and saves only
 * store their callbacks, so each test decides when, in which order and with what result the calls
 * end. The recorded requests and the colleague's value are globals, because plain functions are
 * passed to the sheet for saving and fetching. They must be cleared between tests, as the tests
 * address requests by their position.
 */
#include "ui/grids/auto_save_sheet.h"

#include "base/text/language.h"
#include "remote/call_context.h"
#include "ui/panels/the_alert.h"
#include "ui/panels/toast.h"

#include <QApplication>
#include <QPushButton>
#include <QTest>

namespace {

// One save that the sheet has started. It stays open until a test calls onSaved or onFailed, and
// it keeps its position in the list even after that.
struct CellSaveRequest
{
    CellValue editedCell;
    Callback<> onSaved;
    Callback<Fault> onFailed;
};
QList<CellSaveRequest> sentRequests;

// The failure callback isn't a parameter. It is taken from the call scope that is current during
// this call, so the sheet must have opened one before it saves.
void recordSaveRequest(const CellValue &cellValue, const Callback<> &saved)
{
    sentRequests += {cellValue, saved, BackgroundCallScope::current()->onFailure};
}

// While this is an invalid QVariant, as after cleanup(), values are sent without a question.
QVariant colleaguesValue; // the value that a colleague has saved in the same cell meanwhile

// Answers before it returns, so a save request or a conflict question exists as soon as type() is
// done.
void returnColleaguesValue(const CellValue &, const Callback<QVariant> &current) { current(colleaguesValue); }

QVariantMap createBudgetRow(const QString &code, const QString &january, const QString &february)
{
    return {{"code", code}, {"value1", january}, {"value2", february}};
}

} // namespace

// The user types values faster than the server saves them.
class AutoSaveSheetTest : public QObject
{
    Q_OBJECT

    std::unique_ptr<AutoSaveSheet> sheet;
    QStringList loadedYears;
    int openedExternalEditors = 0;
    // Holds the callback of the latest load only. A further load replaces it, and tests call it to
    // let the rows arrive.
    std::optional<ListCallback> pendingLoadCallback;

    // Line breaks and tabs become the Return and Tab keys. The focus widget is looked up again for
    // each key, since the focus can move between the sheet and a cell's editor while typing.
    // Letters must be Latin-1.
    static void type(const QString &text)
    {
        for (const auto letter : text)
            if (letter == u'\n' || letter == u'\t')
                QTest::keyClick(QApplication::focusWidget(), letter == u'\n' ? Qt::Key_Return : Qt::Key_Tab);
            else
                QTest::keyClick(QApplication::focusWidget(), letter.toLatin1());
    }
    // Gives texts such as "2026 ROOMS Jan 11.00". The value is read from the row in the request,
    // which therefore must already contain the new value in its final format.
    static QString formatSaveRequest(const CellSaveRequest &request)
    {
        return request.editedCell.sheetName + ' ' + request.editedCell.name + ' ' +
               value(request.editedCell.row, request.editedCell.field).toString();
    }
    // Rows are separated by ", " and the two values of a row by a space. The empty SUM row adds a
    // lone space, which is why many expected texts end in a comma and two spaces.
    QString shownValues() const
    {
        QStringList texts;
        for (const auto &row : sheet->rows())
            texts += value(row, "value1").toString() + ' ' + value(row, "value2").toString();
        return texts.join(", ");
    }
    static Fault createFault(Fault::Kind kind)
    {
        Fault fault;
        fault.kind = kind;
        return fault;
    }

    // With RecordPerCell, requests for two cells of the same row can be open at once. With
    // RecordPerRow, the second waits for the first.
    enum RecordOnServer { RecordPerCell, RecordPerRow };
    // Leaves the sheet loaded and focused, with the first value cell ready for typing. The source
    // must be called within load(), because the stored callback is used right after it.
    void openSheet(RecordOnServer record)
    {
        const auto loadYear = [this](const QString &year, const ListCallback &show) {
            loadedYears += year;
            pendingLoadCallback = show;
        };
        // Only the February cell of the SUM row can't be edited in place.
        const auto canEditInCell = [](const QVariant &row, const QByteArray &field) {
            return value(row, "code") != "SUM" || field != "value2";
        };
        const auto openExternalEditor = [this](const QVariant &, const QByteArray &) { ++openedExternalEditors; };
        sheet =
            std::make_unique<AutoSaveSheet>(AutoSaveSheet::Table{.source = loadYear,
                                                                 .identity = "code",
                                                                 .fixedColumns = {{"code", "code", 80}},
                                                                 .valueColumns = {{"value1", "Jan"}, {"value2", "Feb"}},
                                                                 .save = recordSaveRequest,
                                                                 .fetchCurrentValue = returnColleaguesValue,
                                                                 .isRecordPerRow = record == RecordPerRow,
                                                                 .canEditInCell = canEditInCell,
                                                                 .openExternalEditor = openExternalEditor});
        sheet->resize(400, 300);
        sheet->show();
        // Without an active window there would be no focus widget for type() to send keys to.
        QVERIFY(QTest::qWaitForWindowActive(sheet.get()));
        sheet->load("2026");
        (*pendingLoadCallback)({createBudgetRow("ROOMS", "10.00", "20.00"), createBudgetRow("FOOD", "1.00", "2.00"),
                                createBudgetRow("SUM", "", "")});
        sheet->setFocus();
    }

private Q_SLOTS:
    void init() { openSheet(RecordPerCell); }
    // Qt uses one test object for all test methods, so state would leak into the next one. The
    // year list and the editor counter aren't reset here; the tests that read them do so
    // themselves.
    void cleanup()
    {
        sheet.reset();
        pendingLoadCallback.reset();
        sentRequests.clear();
        colleaguesValue.clear();
    }

    void valuesAreSavedOneByOne()
    {
        type("11\n20\n12.5\t-1\n");
        QCOMPARE(shownValues(), "11.00 20.00, 12.50 2.00,  ");
        QCOMPARE(sentRequests.size(), 2); // the unchanged 20 and the negative -1 aren't sent
        QCOMPARE(formatSaveRequest(sentRequests[0]), "2026 ROOMS Jan 11.00");
        QCOMPARE(formatSaveRequest(sentRequests[1]), "2026 FOOD Jan 12.50");
    }

    // While a request for a cell is open, a newer value for it waits. It is sent even if the first
    // one fails, and 12 is never replaced by the old 10.00.
    void lastTypedValueWins()
    {
        type("11\n");
        QTest::keyClick(sheet.get(), Qt::Key_Left);
        type("12\n");
        QCOMPARE(sentRequests.size(), 1);
        sentRequests[0].onFailed(createFault(Fault::Business));
        QCOMPARE(sentRequests.size(), 2);
        QCOMPARE(formatSaveRequest(sentRequests[1]), "2026 ROOMS Jan 12.00");
        sentRequests[1].onSaved();
        QCOMPARE(shownValues(), "12.00 20.00, 1.00 2.00,  ");
    }

    void conflictingValueNeedsConfirmation()
    {
        // Finds the button by its translated text, so the test works in any language. It waits
        // until the question is visible before the click, and until it is gone afterwards, so that
        // the second conflict can't find the first question.
        const auto answerConflict = [this](const char *key) {
            const auto *question = sheet->findChild<TheAlert *>();
            QVERIFY(question);
            QTRY_VERIFY(!question->visibleRegion().isEmpty());
            for (auto *button : question->findChildren<QPushButton *>())
                if (button->text() == Language::text(key))
                    button->click();
            QTRY_VERIFY(!sheet->findChild<TheAlert *>());
        };
        colleaguesValue = "15.00";
        type("11\n");
        answerConflict("noLabel");
        QVERIFY(sentRequests.isEmpty());
        QCOMPARE(shownValues(), "15.00 20.00, 1.00 2.00,  ");
        QVERIFY(currentToast()); // the toast stays until the user types the next value

        // Differs from the 15.00 now shown, so the next edit is a conflict again.
        colleaguesValue = "16.00";
        sheet->setFocus();
        // Return has moved on to another cell, so January of ROOMS is selected again. Column 0
        // holds the code.
        sheet->setCurrentIndex(sheet->model()->index(0, 1));
        type("12\n");
        answerConflict("yesLabel");
        QCOMPARE(sentRequests.size(), 1);
        QCOMPARE(formatSaveRequest(sentRequests[0]), "2026 ROOMS Jan 12.00");
        QVERIFY(!currentToast());
    }

    // The server stores each row as one record. If two requests ran in parallel, the second one would overwrite the
    // value of the first.
    void valuesOfOneRecordAreSentInSequence()
    {
        // init() has already opened a sheet with one record per cell.
        cleanup();
        openSheet(RecordPerRow);
        type("11\n21\n12\n");
        QCOMPARE(sentRequests.size(), 2);
        QCOMPARE(formatSaveRequest(sentRequests[1]), "2026 FOOD Jan 12.00");
        // The end of the first request, even by failure, lets 21 go out. January returns to 10.00,
        // while February keeps its typed value.
        sentRequests[0].onFailed(createFault(Fault::Business));
        QCOMPARE(formatSaveRequest(sentRequests.value(2)), "2026 ROOMS Feb 21.00");
        QCOMPARE(shownValues(), "10.00 21.00, 12.00 2.00,  ");
    }

    // Saving goes on after the sheet is destroyed. The callback is bound to the test object rather
    // than the sheet, and runs only once both requests have ended: 11 is kept, and 21 falls back
    // to 20.00.
    void refusedValueIsReverted()
    {
        type("11\n21\n");
        QVariantList rows;
        sheet->runWhenAllSaved({this, [&](const QVariantList &saved) { rows = saved; }});
        sheet.reset(); // the user closes the sheet before the values are saved
        sentRequests[1].onFailed(createFault(Fault::Business));
        QVERIFY(rows.isEmpty());
        sentRequests[0].onSaved();
        QCOMPARE(value(rows.value(0), "value1"), "11.00");
        QCOMPARE(value(rows.value(0), "value2"), "20.00");
    }

    // The server's answer here is always the old rows, so any newer value on screen must come from
    // the sheet itself.
    void reloadKeepsPendingValues()
    {
        const QVariantList old{createBudgetRow("ROOMS", "10.00", "20.00"), createBudgetRow("FOOD", "1.00", "2.00")};
        type("11\n21\n3");
        sheet->reload();
        // The reload began before this save ended, so its 10.00 is outdated and 11.00 must stay.
        sentRequests[0].onSaved(); // the value is saved while the reload is pending
        (*pendingLoadCallback)(old);
        type("0\n"); // the cell is still being edited
        QCOMPARE(shownValues(), "11.00 21.00, 30.00 2.00");
        // The user types an invalid value and opens another year. Back in the first year, the pending values are shown,
        // but not the invalid one.
        type("5o");
        QApplication::focusWidget()->clearFocus();
        sheet->load("2027");
        QCOMPARE(shownValues(), "");
        (*pendingLoadCallback)(old);
        QCOMPARE(shownValues(), "10.00 20.00, 1.00 2.00");
        sheet->load("2026");
        (*pendingLoadCallback)(old);
        // This load began after 11 was saved, so the server's 10.00 counts. 21 and 30 are still
        // unsaved and are laid over the loaded rows.
        QCOMPARE(shownValues(), "10.00 21.00, 30.00 2.00");
        // After a timeout it is unknown whether the value was saved, so the sheet is loaded again.
        loadedYears.clear();
        sentRequests[1].onFailed(createFault(Fault::TimedOut));
        QCOMPARE(loadedYears, QStringList("2026"));
    }

    void invalidCellKeepsFocus()
    {
        type("5o");
        sheet->setFocus();
        // The sheet hands the focus back to the invalid cell. The 50 typed next must replace "5o"
        // rather than be added to it.
        QTRY_VERIFY(!sheet->hasFocus());
        type("50\n");
        QCOMPARE(sentRequests.size(), 1);
        QCOMPARE(formatSaveRequest(sentRequests[0]), "2026 ROOMS Jan 50.00");
    }

    void typingOpensExternalEditor()
    {
        openedExternalEditors = 0;
        // The February cell of the SUM row, for which canEditInCell returns false.
        sheet->setCurrentIndex(sheet->model()->index(2, 2));
        type("1");
        QCOMPARE(openedExternalEditors, 1);
        QVERIFY(sentRequests.isEmpty());
        QCOMPARE(sheet->currentIndex().row(), 2);
    }

    void inputMethodsAreDisabled()
    {
        // Simulated key clicks don't pass through an input method, so its events are sent to the
        // sheet directly.
        QInputMethodQueryEvent query(Qt::ImEnabled);
        QCoreApplication::sendEvent(sheet.get(), &query);
        QVERIFY(!query.value(Qt::ImEnabled).toBool());
        // Text that was queued before the sheet opened doesn't change any cell.
        QInputMethodEvent composed;
        composed.setCommitString("ㄅ");
        QCoreApplication::sendEvent(sheet.get(), &composed);
        type("15\n");
        QCOMPARE(formatSaveRequest(sentRequests.value(0)), "2026 ROOMS Jan 15.00");
    }

    void tabLeavesSheetAfterLastCell()
    {
        // Five tabs pass through the six value cells row by row, from (0, 1) to (2, 2), skipping
        // the code column.
        type("\t\t\t\t\t");
        QCOMPARE(sheet->currentIndex(), sheet->model()->index(2, 2));
    }
};

QTEST_MAIN(AutoSaveSheetTest)
#include "auto_save_sheet.moc"
