#include "ui/dates/date_mask.h"

#include "base/date_utils.h"

#include <QTest>

class DateMaskTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    // "|" marks the cursor. Keys: "<>^v" are arrows, "b" is Backspace, "d" is Delete.
    void keysEditMaskedDate_data()
    {
        QTest::addColumn<QString>("format");
        QTest::addColumn<QString>("before");
        QTest::addColumn<QString>("keys");
        QTest::addColumn<QString>("after");

        const auto addDateCase = [](const char *before, const char *keys, const char *after) {
            QTest::addRow("%s, %s", before, keys) << "YYYY-MM-DD" << before << keys << after;
        };
        addDateCase("|____-__-__", "2024", "2024-|__-__");
        addDateCase("|____-__-__", "20245", "2024-05-|__");
        addDateCase("2024-05-|__", "3", "2024-05-3|_");
        addDateCase("2024-05-|__", "321", "2024-05-3_|");
        addDateCase("2024-05-|__", "31", "2024-05-31|");
        addDateCase("2024-|05-31", "1", "2024-1|_-31");
        addDateCase("2024-|05-31", "12", "2024-12-|31");
        addDateCase("2024-|05-31", "2", "2024-02-|29");
        addDateCase("2024-|12-31", "0", "2024-0|2-31");
        addDateCase("2023-02-|19", "2", "2023-02-2|_");
        addDateCase("2023-02-|19", "3", "2023-02-03|");
        addDateCase("2024-|01-31", "^", "2024-0|2-29");
        addDateCase("2024-|01-31", "v", "2024-1|2-31");
        addDateCase("2024-02-|29", "^", "2024-02-0|1");
        addDateCase("2024-02-|01", "v", "2024-02-2|9");
        addDateCase("|2024-02-29", "^", "202|5-02-29");
        addDateCase("|9999-12-31", "^", "999|9-12-31");
        addDateCase("2024-|__-__", "^", "2024-0|1-__");
        addDateCase("2024-|__-__", "v", "2024-1|2-__");
        addDateCase("2024-05-|06", "b", "2024-0|_-06");
        addDateCase("2024-|05-06", "d", "2024-_|5-06");
        addDateCase("202|4-05-06", "><", "202|4-05-06");
        addDateCase("|2024-05-06", "b<", "|2024-05-06");
        addDateCase("2024-05-06|", "7d", "2024-05-06|");
        // Typing a complete date over another one must not be disturbed by invalid dates in between.
        addDateCase("|2024-05-31", "20241105", "2024-11-05|");
        addDateCase("|2024-12-31", "20240229", "2024-02-29|");
        addDateCase("|2026-12-25", "20270229", "2027-02-2_|");

        const auto addTimeCase = [](const char *before, const char *keys, const char *after) {
            QTest::addRow("%s, %s", before, keys) << "JJ:NN" << before << keys << after;
        };
        addTimeCase("|__:__", "237", "23:07|");
        addTimeCase("|12:30", "2400", "2_:30|");
        addTimeCase("23:|59", "^", "23:0|0");
        addTimeCase("|23:59", "^", "0|0:59");
        addTimeCase("|__:__", "v", "2|3:__");
    }
    void keysEditMaskedDate()
    {
        QFETCH(QString, format);
        QFETCH(QString, before);
        QFETCH(QString, keys);
        TextWithCaret typed{QString(before).remove('|'), int(before.indexOf('|'))};
        for (const QChar key : keys) {
            static const QHash<QChar, int> keyByCharacter{{'<', Qt::Key_Left},   {'>', Qt::Key_Right},
                                                          {'^', Qt::Key_Up},     {'v', Qt::Key_Down},
                                                          {'d', Qt::Key_Delete}, {'b', Qt::Key_Backspace}};
            typed = DateMask(format).applyKeyToDate(typed, keyByCharacter.value(key, key.unicode()));
        }
        QTEST(typed.text.insert(typed.caret, '|'), "after");
    }

    void maskedTextIsParsed_data()
    {
        QTest::addColumn<QString>("format");
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("date"); // based on 10 March 2024, 14:30

        const auto addParsingCase = [](const char *format, const char *text, const char *date) {
            QTest::addRow("%s", text) << format << text << date;
        };
        const auto day = "YYYY-MM-DD", moment = "YYYY-MM-DD JJ:NN:SS", hour = "JJ:NN";
        addParsingCase(day, "2024-05-06", "2024-05-06 14:30:00");
        addParsingCase(day, "2024/5/6", "2024-05-06 14:30:00");
        addParsingCase(day, "2024-05-06 12:00", "2024-05-06 14:30:00");
        addParsingCase(day, "2024-05-06x", "");
        addParsingCase(day, "2024-02-30", "");
        addParsingCase(day, "2024-13-01", "");
        addParsingCase(day, "2024-05", "");
        addParsingCase(day, "2024-05-__", "");
        addParsingCase(day, "20__-05-06", "");
        addParsingCase(day, "2024-00-06", "2024-03-06 14:30:00");
        addParsingCase(day, "0000-05-06", "2024-05-06 14:30:00");
        addParsingCase(day, "0075-05-06", "1975-05-06 14:30:00");
        addParsingCase("YYYYMMDD", "19800101", "1980-01-01 14:30:00");
        addParsingCase("YYMMDD", "240506", "2024-05-06 14:30:00");
        addParsingCase("YYMMDD", "750506", "1975-05-06 14:30:00");
        addParsingCase(moment, "2024-05-06 09:08:07", "2024-05-06 09:08:07");
        addParsingCase(moment, "2024-05-06 __:__:__", "2024-05-06 14:30:00");
        addParsingCase(moment, "2024-05-06 1_:30:00", "");
        addParsingCase(hour, "9:30", "2024-03-10 09:30:00");
        addParsingCase(hour, "25:70", "2024-03-11 02:10:00");
        addParsingCase(hour, "12:3_", "");
        addParsingCase(hour, "__:__", "");
    }
    void maskedTextIsParsed()
    {
        QFETCH(QString, format);
        QFETCH(QString, text);
        const auto date = DateMask(format).parseDate(text, QDateTime({2024, 3, 10}, {14, 30, 15}));
        QTEST(DateUtils::format(date, "YYYY-MM-DD JJ:NN:SS"), "date");
    }

    void parsingNeedsNoBaseDate()
    {
        QCOMPARE(DateMask("YYYY-MM-DD").parseDate("2024-05-06"), QDateTime({2024, 5, 6}, {0, 0}));
        QVERIFY(!DateMask("YYYY-MM-DD").parseDate("2024-00-06").isValid());
        QVERIFY(!DateMask("YYYY-MM-DD").parseDate("0000-05-06").isValid());
        QCOMPARE(DateMask("JJ:NN").parseDate("08:00").date(), QDate::currentDate());
    }
};

QTEST_GUILESS_MAIN(DateMaskTest)
#include "date_mask.moc"
