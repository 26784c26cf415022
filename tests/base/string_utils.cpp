#include "base/text/string_utils.h"

#include "base/text/language.h"

#include <QTest>

using namespace StringUtils;

using TextPredicate = bool (*)(const QString &);

class StringUtilsTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void emptyTextsAreDetected_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<bool>("empty");
        QTest::addColumn<bool>("notEmpty");
        QTest::addRow("missing") << QString() << true << false;
        QTest::addRow("blanks") << " \t" << false << false;
        QTest::addRow("null") << "null" << false << false;
        QTest::addRow("name") << " Li " << false << true;
    }
    void emptyTextsAreDetected()
    {
        QFETCH(QString, text);
        QTEST(isEmpty(text), "empty");
        QTEST(isNotEmpty(text), "notEmpty");
    }

    void typedTextIsValidated_data()
    {
        QTest::addColumn<TextPredicate>("test");
        QTest::addColumn<QStringList>("valid");
        QTest::addColumn<QStringList>("invalid");
        const auto row = [](const char *name, TextPredicate test, QStringList valid, QStringList invalid) {
            QTest::addRow("%s", name) << test << valid << invalid + QStringList{"", QString()};
        };
        row("number", isNumeric, {"1", "-.5", "1.5e-3"}, {"1.", "a", "1 "});
        row("e-mail address", isEmailAddress, {"li.wei@hotel.cn", "a@b.travel"}, {"li@hotel", "a b@c.cn"});
        row("web address", isURL, {"https://www.hotel.com/a?b", "www.hotel.com:8080/x"}, {"上海路 1", "http://a b"});
        row("mobile number", isMobileNO, {"13812345678", "+8613812345678", "(+852)+1"}, {"12812345678", "1381234567"});
        row("ID card number", isIDCardNO, {"11010519491231002X", "11010519491231002x", "1101*"},
            {"110105194912310021", "11010519491231002", "11010518991231002X"});
        row("card number", isCardNo, {"VIP12345", "12345"}, {"VIP1234", "1a23456"});
        row("name", isName, {"Li Wei", "王小明"}, {"王Li", "abcdefghijklmnopqrstu"});
    }
    void typedTextIsValidated()
    {
        QFETCH(TextPredicate, test);
        QFETCH(QStringList, valid);
        QFETCH(QStringList, invalid);
        for (const auto &text : valid)
            QVERIFY2(test(text), qPrintable(text));
        for (const auto &text : invalid)
            QVERIFY2(!test(text), qPrintable(text));
    }

    void textsAreConverted_data()
    {
        QTest::addColumn<QString>("result");
        QTest::addColumn<QString>("expected");
        const auto row = [](const QString &result, const QString &expected) {
            QTest::addRow("%s", qPrintable(expected)) << result << expected;
        };
        row(trim(" \r\na b\f"), "a b");
        row(removeExtraWhitespace(" a \t b "), "a b");
        row(padLeft("7", "0", 2), "07");
        row(padLeft("x", "ab", 4), "ababx");
        row(capitalize(" front desk"), "Front desk");
        row(capitalize("josé maría", true), "José María");
        row(properCase("- WELL, I AM. BACK"), "- Well, I am. back");
        row(properCase("ÉLAN"), "Élan");
        row(swapCase("-Ab"), "-ab");
        row(reverseWords("a bc  d"), "dbca");
        row(stripTags("<b>a</b> < b"), "a < b");
        row(quote("a\"\\\n"), "\"a\\\"\\\\\\n\"");
        row(StringUtils::truncate("hello world", 8), "hello...");
        row(StringUtils::truncate("hello world", 2), "hello world");
        row(StringUtils::truncate("hello big world", 11), "hello...");
        row(getLimitString("ab王明", 4), "ab王");
        row(format("{0}{1}{1}", {"{1}", "x"}), "{1}xx"); // placeholders in an inserted value stay as they are
        row(block("One. Two and three", 8).join("|"), "One.| Two...||...|");
        row(afterFirst("a=b=c", "="), "b=c");
        row(afterLast("a=b=c", "="), "c");
        row(beforeLast("a=b=c", "="), "a=b");
        row(between("PC-1[A;B]", "[", "]"), "A;B");
        row(between("PC-1", "[", "]"), "");
        row(replaceTemplateAllByLinkBreak("a#nb"), "a\nb");
        row(remove("aXbx", "x", false), "ab");
    }
    void textsAreConverted()
    {
        QFETCH(QString, result);
        QTEST(result, "expected");
    }

    void amountsAreWrittenInChineseNumerals_data()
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
    void amountsAreWrittenInChineseNumerals()
    {
        QFETCH(double, amount);
        QTEST(ChineseNumberLowerToUpper::conver(amount), "text");
        Language::setLocale("zh_TW");
        QCOMPARE(ChineseNumberLowerToUpper::conver(1.15), "1.15");
        Language::setLocale("zh_CN");
    }

    void textsAreCountedAndCompared()
    {
        QCOMPARE(trim(QString()).isNull(), false);
        QCOMPARE(countOf("aaa", "aa"), 1);
        QCOMPARE(wordCount("two words, 王"), 2);
        QCOMPARE(editDistance("kitten", "sitting"), 3);
        QCOMPARE(similarity("abcd", "abce"), 75.0);
        QCOMPARE(similarity("", ""), 100.0);
        QVERIFY(equalSplitIgnoreCase("a, VIP ,b", "vip"));
        QVERIFY(RegStatic::CH_EN_NAME_REG.match("1王").hasMatch());
        QVERIFY(RegStatic::MAIL_REG.match("a@b.travel").hasMatch());
    }
};

QTEST_GUILESS_MAIN(StringUtilsTest)
#include "string_utils.moc"
