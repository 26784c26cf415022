#include "base/text/string_utils.h"

#include "base/text/language.h"

#include <QTest>

using namespace StringUtils;

using Test = bool (*)(const QString &);

class StringUtilsTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void tellsContentFromNothing_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<bool>("notEmpty");
        QTest::addRow("missing") << QString() << false;
        QTest::addRow("blanks") << " \t" << false;
        QTest::addRow("null") << "null" << false;
        QTest::addRow("name") << " Li " << true;
    }
    void tellsContentFromNothing()
    {
        QFETCH(QString, text);
        QTEST(isNotEmpty(text), "notEmpty");
    }

    void testsTypedText_data()
    {
        QTest::addColumn<Test>("test");
        QTest::addColumn<QStringList>("good");
        QTest::addColumn<QStringList>("bad");
        const auto row = [](const char *name, Test test, QStringList good, QStringList bad) {
            QTest::addRow("%s", name) << test << good << bad + QStringList{"", QString()};
        };
        row("number", isNumeric, {"1", "-.5", "1.5e-3"}, {"1.", "a", "1 "});
        row("mail", isEmailAddress, {"li.wei@hotel.cn", "a@b.travel"}, {"li@hotel", "a b@c.cn"});
        row("mobile", isMobileNO, {"13812345678", "+8613812345678", "(+852)+1"}, {"12812345678", "1381234567"});
        row("identity", isIDCardNO, {"11010519491231002X", "11010519491231002x", "1101*"},
            {"110105194912310021", "11010519491231002", "11010518991231002X"});
    }
    void testsTypedText()
    {
        QFETCH(Test, test);
        QFETCH(QStringList, good);
        QFETCH(QStringList, bad);
        for (const auto &text : good)
            QVERIFY2(test(text), qPrintable(text));
        for (const auto &text : bad)
            QVERIFY2(!test(text), qPrintable(text));
    }

    void readsAndFillsTexts()
    {
        QCOMPARE(LanguageUtil::fillMessage("{0}{1}{1}", {"{1}", "x"}), "{1}xx"); // what is filled in stays as it is
        QCOMPARE(between("PC-1[A;B]", "[", "]"), "A;B");
        QCOMPARE(between("PC-1", "[", "]"), "");
    }

    void writesAmountsInCapitals_data()
    {
        QTest::addColumn<double>("amount");
        QTest::addColumn<QString>("text");
        const auto row = [](double amount, const char *text) { QTest::addRow("%.2f", amount) << amount << text; };
        row(1234.56, "壹仟贰佰叁拾肆元伍角陆分");
        row(100, "壹佰元整");
        row(1005.5, "壹仟零伍元伍角整");
        row(10.05, "壹拾元零伍分");
        row(0.5, "伍角整");
        row(1.15, "壹元壹角伍分");
        row(200500, "贰拾万零伍佰元整");
        row(100000000, "壹亿元整");
        row(0, "零元整");
        row(-1, "负壹元整");
        row(1e12, "1000000000000");
    }
    void writesAmountsInCapitals()
    {
        QFETCH(double, amount);
        QTEST(ChineseNumberLowerToUpper::conver(amount), "text");
        Language::setLocale("zh_TW");
        QCOMPARE(ChineseNumberLowerToUpper::conver(1.15), "1.15");
        Language::setLocale("zh_CN");
    }
};

QTEST_GUILESS_MAIN(StringUtilsTest)
#include "string_utils.moc"
