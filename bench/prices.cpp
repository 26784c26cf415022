// Measures how long the prices of a year take to open and to scroll, for sixty room types.
#include "stopwatch.h"

#include "base/program/process.h"
#include "remote/amf.h"
#include "screens/prices/days/day_price_model.h"
#include "ui/grids/sheet_table.h"
#include "ui/theme/theme.h"

#include <QApplication>
#include <QScrollBar>
#include <cstdio>

namespace {

// Makes 60 * 370 = 22,200 prices and encodes them like a reply before the clock starts. Opening
// then covers the whole path: decoding the bytes, loading the rows into a price sheet, giving the
// sheet to the model and painting the table. Scrolling and copying work on the table that this
// leaves behind, so the order of the parts matters.
constexpr int roomTypeCount = 60, dayCount = 370;

} // namespace

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    configureEnvironment();
    QApplication app(argc, argv);
    Theme::apply(app);
    const QDate first(2024, 5, 1);
    QStringList codes;
    QList<CodeRatecodeDetail> prices;
    for (int rmtype = 0; rmtype < roomTypeCount; ++rmtype) {
        codes += QStringLiteral("T%1").arg(rmtype);
        for (int day = 0; day < dayCount; ++day) {
            prices.emplaceBack();
            prices.last().code = "RACK";
            prices.last().rmtype = codes.last();
            prices.last().date = first.addDays(day).startOfDay();
            // Rates run from 300 to 300 + 59 + 6 = 365 and repeat each week.
            prices.last().rate1 = 300 + rmtype + day % 7;
        }
    }
    const auto answer = amf::encode(QVariant::fromValue(prices), amf::Writer::Collections);

    DayPriceModel priceModel;
    // The table is given a pointer to the model, so the model is declared first and destroyed
    // last.
    SheetTable table(&priceModel);
    table.resize(1240, 700);
    std::printf("open %d prices   %6.1f ms\n", roomTypeCount * dayCount, measureMilliseconds([&] {
                    PriceSheet sheet(first, dayCount, codes);
                    QList<CodeRatecodeDetail> read;
                    amf::Reader(answer).read(QMetaType::fromType<QList<CodeRatecodeDetail>>(), &read);
                    sheet.load(read);
                    priceModel.setShownPriceSheet(sheet);
                    table.show();
                    table.repaint();
                }));
    // Scrolls down and to the right.
    double total = 0, slowest = 0;
    constexpr int steps = 300;
    for (int step = 0; step < steps; ++step) {
        const double frameDuration = measureMilliseconds([&] {
            table.verticalScrollBar()->setValue(step * 37);
            // Moves right by 60 per step up to 39 * 60 = 2340, then jumps back to 0 every 40
            // steps. Both scroll bars limit the values to their range.
            table.horizontalScrollBar()->setValue(step % 40 * 60);
            table.repaint();
        });
        total += frameDuration;
        slowest = std::max(slowest, frameDuration);
    }
    std::printf("scroll, a frame     %6.1f ms, slowest %.1f ms\n", total / steps, slowest);
    // The copy below starts from this selection of the whole first column.
    table.setCurrentIndex(priceModel.index(0, 0));
    table.selectColumn(0);
    std::printf("copy down a year    %6.1f ms\n", measureMilliseconds([&] { table.copyFirstSelectedRowDown(); }));
}
