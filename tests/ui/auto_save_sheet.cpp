#include "ui/grids/auto_save_sheet.h"

#include "base/text/language.h"
#include "remote/call_context.h"
#include "ui/panels/the_alert.h"
#include "ui/panels/toast.h"

#include <QApplication>
#include <QPushButton>
#include <QSignalSpy>
#include <QTest>

namespace {

struct Sent
{
    CellValue figure;
    Callback<> stored;
    Callback<Fault> failed;
};
QList<Sent> sent;

void store(const CellValue &figure, const Callback<> &stored)
{
    sent += {figure, stored, BackgroundScope::current()->onFailure};
}

QVariant concurrentValue; // a colleague's value of the same cell

void find(const CellValue &, const Callback<QVariant> &now) { now(concurrentValue); }

QVariantMap item(const QString &code, const QString &january, const QString &february)
{
    return {{"code", code}, {"value1", january}, {"value2", february}};
}

} // namespace

// Figures can be typed faster than the server stores them.
class AutoSaveSheetTest : public QObject
{
    Q_OBJECT

    std::unique_ptr<AutoSaveSheet> sheet;
    QStringList loadedYears;
    std::optional<ListCallback> answer;

    static void type(const QString &text)
    {
        for (const auto letter : text)
            if (letter == u'\n' || letter == u'\t')
                QTest::keyClick(QApplication::focusWidget(), letter == u'\n' ? Qt::Key_Return : Qt::Key_Tab);
            else
                QTest::keyClick(QApplication::focusWidget(), letter.toLatin1());
    }
    static QString requestText(const Sent &request)
    {
        return request.figure.sheet + ' ' + request.figure.name + ' ' +
               value(request.figure.row, request.figure.field).toString();
    }
    QString shown() const
    {
        QStringList texts;
        for (const auto &row : sheet->rows())
            texts += value(row, "value1").toString() + ' ' + value(row, "value2").toString();
        return texts.join(", ");
    }
    static Fault fault(Fault::Kind kind)
    {
        Fault fault;
        fault.kind = kind;
        return fault;
    }

    void open(bool isRowRecord)
    {
        sheet = std::make_unique<AutoSaveSheet>(AutoSaveSheet::Table{
            .source =
                [this](const QString &year, const ListCallback &show) {
                    loadedYears += year;
                    answer = show;
                },
            .identity = "code",
            .nameColumns = {{"code", "code", 80}},
            .valueColumns = {{"value1", "Jan"}, {"value2", "Feb"}},
            .save = store,
            .fetchCurrent = find,
            .isRecordPerRow = isRowRecord,
            .lockReason =
                [](const QVariant &row, const QByteArray &field) {
                    return value(row, "code") == "SUM" && field == "value2" ? QString("closed") : QString();
                }});
        sheet->resize(400, 300);
        sheet->show();
        QVERIFY(QTest::qWaitForWindowActive(sheet.get()));
        sheet->load("2026");
        (*answer)({item("ROOMS", "10.00", "20.00"), item("FOOD", "1.00", "2.00"), item("SUM", "", "")});
        sheet->setFocus();
    }

private Q_SLOTS:
    void init() { open(false); }
    void cleanup()
    {
        sheet.reset();
        answer.reset();
        sent.clear();
        concurrentValue.clear();
    }

    void valuesAreSavedOneByOne()
    {
        type("11\n20\n12.5\t-1\n");
        QCOMPARE(shown(), "11.00 20.00, 12.50 2.00,  ");
        QCOMPARE(sent.size(), 2); // unchanged and negative figures aren't sent
        QCOMPARE(requestText(sent[0]), "2026 ROOMS Jan 11.00");
        QCOMPARE(requestText(sent[1]), "2026 FOOD Jan 12.50");
    }

    void lastTypedValueWins()
    {
        type("11\n");
        QTest::keyClick(sheet.get(), Qt::Key_Left);
        type("12\n");
        QCOMPARE(sent.size(), 1);
        sent[0].failed(fault(Fault::Business));
        QCOMPARE(sent.size(), 2);
        QCOMPARE(requestText(sent[1]), "2026 ROOMS Jan 12.00");
        sent[1].stored();
        QCOMPARE(shown(), "12.00 20.00, 1.00 2.00,  ");
    }

    void conflictingValueNeedsConfirmation()
    {
        const auto answer = [this](const char *key) {
            const auto *question = sheet->findChild<TheAlert *>();
            QVERIFY(question);
            QTRY_VERIFY(!question->visibleRegion().isEmpty());
            for (auto *button : question->findChildren<QPushButton *>())
                if (button->text() == Language::text(key))
                    button->click();
            QTRY_VERIFY(!sheet->findChild<TheAlert *>());
        };
        concurrentValue = "15.00";
        type("11\n");
        answer("noLabel");
        QVERIFY(sent.isEmpty());
        QCOMPARE(shown(), "15.00 20.00, 1.00 2.00,  ");
        QVERIFY(currentToast()); // the toast stays until the next figure is typed

        concurrentValue = "16.00";
        sheet->setFocus();
        sheet->setCurrentIndex(sheet->model()->index(0, 1));
        type("12\n");
        answer("yesLabel");
        QCOMPARE(sent.size(), 1);
        QCOMPARE(requestText(sent[0]), "2026 ROOMS Jan 12.00");
        QVERIFY(!currentToast());
    }

    // The server stores the whole record, so a parallel request would overwrite the other figure.
    void valuesOfOneRecordAreSentInSequence()
    {
        cleanup();
        open(true);
        type("11\n21\n12\n");
        QCOMPARE(sent.size(), 2);
        QCOMPARE(requestText(sent[1]), "2026 FOOD Jan 12.00");
        sent[0].failed(fault(Fault::Business));
        QCOMPARE(requestText(sent.value(2)), "2026 ROOMS Feb 21.00");
        QCOMPARE(shown(), "10.00 21.00, 12.00 2.00,  ");
    }

    void refusedValueIsReverted()
    {
        type("11\n21\n");
        QVariantList rows;
        sheet->notifyWhenSaved({this, [&](const QVariantList &stored) { rows = stored; }});
        sheet.reset(); // the sheet is already closed
        sent[1].failed(fault(Fault::Business));
        QVERIFY(rows.isEmpty());
        sent[0].stored();
        QCOMPARE(value(rows.value(0), "value1"), "11.00");
        QCOMPARE(value(rows.value(0), "value2"), "20.00");
    }

    void reloadKeepsPendingValues()
    {
        const QVariantList old{item("ROOMS", "10.00", "20.00"), item("FOOD", "1.00", "2.00")};
        type("11\n21\n3");
        sheet->reload();
        sent[0].stored(); // the figure is stored while the reload is pending
        (*answer)(old);
        type("0\n"); // the cell is still being edited
        QCOMPARE(shown(), "11.00 21.00, 30.00 2.00");
        // Another year has its own figures. The first year keeps its pending figures, but not the invalid one.
        type("5o");
        QApplication::focusWidget()->clearFocus();
        sheet->load("2027");
        QCOMPARE(shown(), "");
        (*answer)(old);
        QCOMPARE(shown(), "10.00 20.00, 1.00 2.00");
        sheet->load("2026");
        (*answer)(old);
        QCOMPARE(shown(), "10.00 21.00, 30.00 2.00");
        // After a timeout, only a reload shows whether the figure was stored.
        loadedYears.clear();
        sent[1].failed(fault(Fault::TimedOut));
        QCOMPARE(loadedYears, QStringList("2026"));
    }

    void headerClickKeepsInvalidCellFocused()
    {
        type("5o");
        sheet->setFocus();
        QTRY_VERIFY(!sheet->hasFocus());
        type("50\n");
        QCOMPARE(sent.size(), 1);
        QCOMPARE(requestText(sent[0]), "2026 ROOMS Jan 50.00");
    }

    void readOnlyCellNamesReason()
    {
        QSignalSpy refused(sheet.get(), &SheetTable::editRejected);
        sheet->setCurrentIndex(sheet->model()->index(2, 2));
        type("12");
        QCOMPARE(refused.size(), 2);
        QVERIFY(sent.isEmpty());
        QCOMPARE(sheet->currentIndex().row(), 2);
    }

    void tabLeavesSheetAfterLastCell()
    {
        type("\t\t\t\t\t");
        QCOMPARE(sheet->currentIndex(), sheet->model()->index(2, 2));
    }
};

QTEST_MAIN(AutoSaveSheetTest)
#include "auto_save_sheet.moc"
