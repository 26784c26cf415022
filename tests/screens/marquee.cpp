#include "screens/home/marquee.h"

#include "base/text/language.h"

#include <QTest>

class MarqueeTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void initTestCase() { Language::setLocale("zh_CN"); }

    void onlyCurrentMessagesAreShown()
    {
        const auto now = QDateTime::fromSecsSinceEpoch(1000);
        const auto makeAnnouncement = [](const char *header, int from, int length, const char *body) {
            return QVariantMap{
                {"header", header}, {"timestamp", from * 1000}, {"timeToLive", length * 1000}, {"body", body}};
        };
        const QVariantList rows{
            makeAnnouncement("MARQUEE", 1000, 5, " A\n"), makeAnnouncement("a MARQUEE b", 900, 100, "B"),
            makeAnnouncement("MARQUEE", 900, 99, "over"), makeAnnouncement("MARQUEE", 1001, 9, "to come"),
            makeAnnouncement("note", 900, 500, "for people")};
        const auto current = MarqueeClient::activeAnnouncements(rows, now);
        QCOMPARE(MarqueeClient::joinAnnouncementTexts(current), "消息1: A<br>消息2: B<br>");
        QCOMPARE(MarqueeClient::joinAnnouncementTexts(current.first(1)), " A\n");
    }

    // Each row is named after its direction, such as "hrl": horizontally from right to left.
    void textScrollsThroughMarquee_data()
    {
        QTest::addColumn<QSize>("text");
        QTest::addColumn<QPoint>("from");
        QTest::addColumn<QPoint>("to");
        QTest::addColumn<int>("duration");
        QTest::addRow("hrl") << QSize(300, 20) << QPoint(994, 3) << QPoint(-294, 3) << 25'000;
        QTest::addRow("hlr") << QSize(1200, 20) << QPoint(-1194, 3) << QPoint(994, 3) << 50'000;
        QTest::addRow("vtb") << QSize(994, 60) << QPoint(3, -54) << QPoint(3, 20) << 25'000;
        QTest::addRow("vbt") << QSize(994, 900) << QPoint(3, 20) << QPoint(3, -894) << 37'500;
    }
    void textScrollsThroughMarquee()
    {
        QFETCH(QSize, text);
        const auto movement = MarqueeClient::computeMovement(QTest::currentDataTag(), 25'000, {1000, 26}, text);
        QTEST(movement.from, "from");
        QTEST(movement.to, "to");
        QTEST(movement.duration, "duration");
    }
};

QTEST_MAIN(MarqueeTest)
#include "marquee.moc"
