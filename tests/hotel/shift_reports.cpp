#include "hotel/report/shift_reports.h"
#include "base/record.h"

#include <QtTest>

class ShiftReportsTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void shiftReportsAreSortedByCategory()
    {
        QVariantList rows;
        for (const auto *category : {"EXP_CARD", "", "EXP_RM", "EXP_DAY", "EXP_AR", "EXP_DAY"})
            rows << QVariantMap{{"num", rows.size()}, {"category_code", category}};
        QList<int> order;
        for (const auto &row : ShiftReports::sortReportsByCategory(rows))
            order << value(row, "num").toInt();
        QCOMPARE(order, QList<int>({3, 5, 4, 2, 0}));
    }
};

QTEST_GUILESS_MAIN(ShiftReportsTest)
#include "shift_reports.moc"
