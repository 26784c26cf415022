#include "hotel/article/article_receipt.h"

#include <QtTest>

using ReceiptLines = QList<ArticleReceiptDetail>;

// Parses lines such as "W04:12 W05:3".
static ReceiptLines parseReceiptLines(const QString &text)
{
    ReceiptLines lines;
    for (const auto &part : text.split(' ', Qt::SkipEmptyParts)) {
        ArticleReceiptDetail line;
        line.articleCode = part.section(':', 0, 0);
        line.num = part.section(':', 1).toDouble();
        lines << line;
    }
    return lines;
}

class StockTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void receiptMayListArticleTwice()
    {
        const auto before = parseReceiptLines("A:1 A:2");
        ArticleReceiptDto receipt;
        receipt.articleReceiptDetails = before;
        receipt.mergeLineEdits(before, parseReceiptLines("A:1 A:3"));
        QCOMPARE(receipt.articleReceiptDetails, parseReceiptLines("A:1 A:3"));
    }

    void concurrentReceiptChangesAreMerged_data()
    {
        QTest::addColumn<QString>("typed");
        QTest::addColumn<QString>("current");
        QTest::addColumn<QString>("merged");
        QTest::newRow("nothing typed") << "A:1 B:2 C:3"
                                       << "A:9 C:3 D:4"
                                       << "A:9 C:3 D:4";
        QTest::newRow("other lines") << "A:1 B:5 E:6"
                                     << "A:9 B:2 C:3 D:4"
                                     << "A:9 B:5 D:4 E:6";
        QTest::newRow("the same lines") << "A:7 B:2 D:8"
                                        << "A:9 C:4 D:4"
                                        << "A:7 D:8";
    }
    void concurrentReceiptChangesAreMerged()
    {
        QFETCH(QString, typed);
        QFETCH(QString, current);
        QFETCH(QString, merged);
        ArticleReceiptDto receipt;
        receipt.articleReceiptDetails = parseReceiptLines(current);
        receipt.mergeLineEdits(parseReceiptLines("A:1 B:2 C:3"), parseReceiptLines(typed));
        QCOMPARE(receipt.articleReceiptDetails, parseReceiptLines(merged));
    }
};

QTEST_GUILESS_MAIN(StockTest)
#include "stock.moc"
