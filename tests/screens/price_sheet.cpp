#include "screens/prices/days/day_price_model.h"
#include "ui/grids/sheet_table.h"

#include <QApplication>
#include <QClipboard>
#include <QTest>

class PriceSheetTest : public QObject
{
    Q_OBJECT

    DayPriceModel priceModel;
    SheetTable table{&priceModel};

    QString price(int day, int rmtype) const { return priceModel.index(day, rmtype).data().toString(); }
    // Returns the prices of a room type, such as "300 350".
    QString pricesOfDays(const QList<int> &days, int rmtype = 0) const
    {
        QStringList texts;
        for (const int day : days)
            texts << price(day, rmtype);
        return texts.join(' ');
    }
    int changedPriceCount() const
    {
        const auto &sheet = priceModel.shownPriceSheet();
        int count = 0;
        for (int day = 0; day < sheet.days(); ++day)
            for (int rmtype = 0; rmtype < sheet.rmtypes().size(); ++rmtype)
                count += sheet.hasPriceChange(day, rmtype);
        return count;
    }
    // Sends the keys to the focused widget.
    static void type(const QString &text)
    {
        for (const auto letter : text)
            QTest::keyClick(QApplication::focusWidget(), letter.toLatin1());
    }
    static void pressKey(Qt::Key key, Qt::KeyboardModifiers modifiers = {})
    {
        QTest::keyClick(QApplication::focusWidget(), key, modifiers);
        QApplication::processEvents();
    }

private Q_SLOTS:
    void initTestCase()
    {
        table.resize(600, 400);
        table.show();
        QVERIFY(QTest::qWaitForWindowActive(&table));
    }
    // The sheet begins on Wednesday, 3 January.
    void init()
    {
        PriceSheet sheet(QDate(2024, 1, 3), 40, {"DBL", "TWN"});
        QList<CodeRatecodeDetail> prices(40);
        for (int i = 0; i < 40; ++i) {
            prices[i].rmtype = "DBL";
            prices[i].date = sheet.date(i).startOfDay();
            prices[i].rate1 = 300;
        }
        sheet.load(prices);
        priceModel.setShownPriceSheet(sheet);
        table.setCurrentIndex(priceModel.index(0, 0));
        table.setFocus();
    }

    void enterMovesToNextDay()
    {
        type("310");
        pressKey(Qt::Key_Return);
        type("320.5");
        pressKey(Qt::Key_Down);
        type("-1"); // not a valid price
        pressKey(Qt::Key_Return);
        pressKey(Qt::Key_Up);
        type("300"); // the same price as before
        pressKey(Qt::Key_Return);
        QCOMPARE(pricesOfDays({0, 1, 2}), "310 320.5 300");
        QCOMPARE(changedPriceCount(), 2);
        table.setCurrentIndex(priceModel.index(0, 0));
        pressKey(Qt::Key_Delete);
        QCOMPARE(price(0, 0), "300");
        QCOMPARE(changedPriceCount(), 1);
    }

    void onePriceFillsWeekOrMonth()
    {
        table.setCurrentIndex(priceModel.index(5, 0)); // Monday the 8th
        table.selectRows(4, 10);                       // the whole week
        type("350");
        pressKey(Qt::Key_Return);
        QCOMPARE(changedPriceCount(), 7);
        QCOMPARE(pricesOfDays({3, 4, 10, 11}), "300 350 350 300");
        table.selectRows(-2, 28);
        type("360");
        pressKey(Qt::Key_Return);
        QCOMPARE(changedPriceCount(), 29); // until the end of January
        QCOMPARE(pricesOfDays({28, 29}), "360 300");
    }

    void pricesAreCopied()
    {
        table.setCurrentIndex(priceModel.index(0, 1));
        type("400");
        pressKey(Qt::Key_Return);
        table.copyFirstSelectedRowDown(); // copies the cell above
        QCOMPARE(pricesOfDays({1, 2}, 1), "400 ");
        pressKey(Qt::Key_Down, Qt::ShiftModifier);
        pressKey(Qt::Key_Down, Qt::ShiftModifier);
        table.copyFirstSelectedRowDown();
        QCOMPARE(pricesOfDays({3, 4}, 1), "400 ");
        // Pastes from the top left cell of the selection. Empty and invalid cells keep the old price.
        QApplication::clipboard()->setText("\t2\r\n\r\nnone\t3\r\n");
        table.setCurrentIndex(priceModel.index(10, 0));
        pressKey(Qt::Key_Down, Qt::ShiftModifier);
        pressKey(Qt::Key_V, Qt::ControlModifier);
        QCOMPARE(pricesOfDays({10, 11, 12}), "300 300 300");
        QCOMPARE(pricesOfDays({10, 11, 12}, 1), "2  3");
        QApplication::clipboard()->setText("7");
        pressKey(Qt::Key_V, Qt::ControlModifier);
        QCOMPARE(pricesOfDays({10, 11, 12}), "7 7 300");
    }
};

QTEST_MAIN(PriceSheetTest)
#include "price_sheet.moc"
