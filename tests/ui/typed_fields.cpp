#include "base/date_utils.h"
#include "base/user_action.h"
#include "ui/dates/date_inputs.h"
#include "ui/fields/amount_inputs.h"
#include "ui/fields/edit_mask_input.h"
#include "ui/fields/inputs.h"
#include "ui/forms/field_error.h"
#include "ui/forms/layout.h"
#include "ui/grids/grid.h"
#include "ui/input/shortcut.h"
#include "ui/input/type_ahead.h"

#include <QMetaProperty>
#include <QTest>
#include <QToolButton>

// Each field is tested between two others, so that Tab enters and leaves it.
class TypedFieldsTest : public QObject
{
    Q_OBJECT

    // Capital letters are special keys: Tab, Up, Down, Left, Right, Page Down, Home, Backspace, Enter, X for Esc, O for
    // Ctrl+Down, A for Ctrl+A, and S for Alt+S, which saves.
    static void pressKeys(const QString &keys)
    {
        static const QHash<QChar, QKeyCombination> keyByLetter{{'T', Qt::Key_Tab},
                                                               {'U', Qt::Key_Up},
                                                               {'D', Qt::Key_Down},
                                                               {'L', Qt::Key_Left},
                                                               {'R', Qt::Key_Right},
                                                               {'E', Qt::Key_Return},
                                                               {'X', Qt::Key_Escape},
                                                               {'B', Qt::Key_Backspace},
                                                               {'P', Qt::Key_PageDown},
                                                               {'H', Qt::Key_Home},
                                                               {'O', Qt::CTRL | Qt::Key_Down},
                                                               {'A', Qt::CTRL | Qt::Key_A},
                                                               {'S', Qt::ALT | Qt::Key_S}};
        for (const QChar key : keys) {
            if (const auto name = keyByLetter.constFind(key); name != keyByLetter.cend())
                QTest::keyClick(QApplication::focusWidget(), name->key(), name->keyboardModifiers());
            else if (key.unicode() < 128)
                QTest::keyClick(QApplication::focusWidget(), key.toLatin1());
            else
                QTest::sendKeyEvent(QTest::Click, QApplication::focusWidget(), Qt::Key_unknown, key, Qt::NoModifier);
        }
    }

    static QString formatFieldValue(const QVariant &value)
    {
        return value.typeId() == QMetaType::QDateTime ? DateUtils::format(value, "YYYY-MM-DD JJ:NN") : value.toString();
    }

    // Whether the window shows an error for a rejected text.
    static bool isErrorShown(const QWidget &window)
    {
        const auto labels = window.findChildren<QLabel *>();
        return std::any_of(labels.begin(), labels.end(), [](const QLabel *label) {
            return label->isVisible() && label->property("styleClass") == "errorTip";
        });
    }

private Q_SLOTS:
    void initTestCase()
    {
        TypeAhead::typingPause = TypeAhead::screenReadingPause = {};
        DateUtils::setServerTimestamp(QDateTime({2024, 5, 6}, QTime(10, 0)).toMSecsSinceEpoch());
    }

    void doubleClickSelectsWholeAmount()
    {
        NumericTextinput amount;
        amount.setValue(388);
        amount.show();
        for (const int x : {amount.width() - 12, amount.width() - 40}) { // at the decimals, and before them
            QTest::mouseDClick(&amount, Qt::LeftButton, {}, QPoint(x, amount.height() / 2));
            QCOMPARE(amount.selectedText(), "388.00");
        }
    }

    void keysEditFields_data()
    {
        QTest::addColumn<std::function<QWidget *()>>("make");
        QTest::addColumn<QVariant>("value");
        QTest::addColumn<QString>("keys");
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("result");
        QTest::addColumn<QString>("reported"); // c: changed by the user; s: saved; r: text rejected

        const QVariant none = QDateTime(), may = QDateTime({2024, 5, 6}, {14, 30});
        const auto createCaseAdder = [](const char *name, auto make, const QVariant &value) {
            return [=](const char *keys, const char *text, const char *result, const char *reported) {
                QTest::addRow("%s %s %s", name, qPrintable(formatFieldValue(value)), keys)
                    << std::function<QWidget *()>(make) << value << keys << text << result << reported;
            };
        };

        const auto addEmptyDateCase = createCaseAdder(
            "date", [] { return new DateField; }, none);
        addEmptyDateCase("T", "____-__-__", "", "");
        addEmptyDateCase("20240506T", "2024-05-06", "2024-05-06 00:00", "c");
        addEmptyDateCase("2024T", "____-__-__", "", "r");
        addEmptyDateCase("2024E", "2024-__-__", "", "r");
        addEmptyDateCase("2024S0506S", "2024-05-06", "2024-05-06 00:00", "cs");
        addEmptyDateCase("20240506", "2024-05-06", "2024-05-06 00:00", "");
        const auto addDateCase = createCaseAdder(
            "date", [] { return new DateField; }, may);
        addDateCase("T", "2024-05-06", "2024-05-06 14:30", "");
        addDateCase("20240506T", "2024-05-06", "2024-05-06 14:30", "");
        addDateCase("20240507T", "2024-05-07", "2024-05-07 14:30", "c");
        addDateCase("abc-T", "2024-05-06", "2024-05-06 14:30", "");
        addDateCase("R", "2024-05-07", "2024-05-07 00:00", "c");
        addDateCase("DDRT", "2024-05-21", "2024-05-21 00:00", "ccc");
        addDateCase("PR", "2024-06-01", "2024-06-01 00:00", "c");
        addDateCase("LLLLLLL", "2024-05-01", "2024-05-01 00:00", "ccccc");
        addDateCase("XRRRRUT", "2024-06-06", "2024-06-06 14:30", "c");
        addDateCase("XUO", "2025-05-06", "2025-05-06 14:30", "c");
        addDateCase("20240229H2023T", "____-__-__", "", "cr"); // no such day
        addDateCase("0507T", "____-__-__", "", "cr");          // the year is missing
        addDateCase("20240507S", "2024-05-07", "2024-05-07 14:30", "cs");
        addDateCase("XRB", "_024-05-06", "2024-05-06 14:30", "");
        addDateCase("BBBBBBBBBBT", "2024-05-06", "2024-05-06 14:30", "");

        const auto addUneditableDateCase = createCaseAdder(
            "date that can't be typed",
            [] {
                auto *field = new DateField;
                field->setEditable(false);
                return field;
            },
            may);
        addUneditableDateCase("2020BT", "2024-05-06", "2024-05-06 14:30", "");
        addUneditableDateCase("XORT", "2024-05-07", "2024-05-07 00:00", "c");

        const auto addLabelCase = createCaseAdder(
            "date with a label function",
            [] {
                auto *field = new DateField;
                field->setFormatFunction([](const QDateTime &date) { return DateUtils::format(date, "YYYY"); });
                return field;
            },
            may);
        addLabelCase("T", "2024-__-__", "2024-05-06 14:30", "");

        const auto addTimestampCase = createCaseAdder(
            "time stamp",
            [] {
                auto *field = new DateField;
                field->setFormatString("YYYY-MM-DD JJ:NN:SS");
                return field;
            },
            may);
        addTimestampCase("T", "2024-05-06 14:30:00", "2024-05-06 14:30", "");
        addTimestampCase("20240507081500T", "2024-05-07 08:15:00", "2024-05-07 08:15", "c");
        addTimestampCase("R", "2024-05-07 14:30:00", "2024-05-07 14:30", "c");

        const auto addDateRangeCase = createCaseAdder(
            "range",
            [] {
                auto *field = new RangeDateField;
                field->startDate = {2024, 5, 1};
                field->days = 10;
                return field;
            },
            may);
        addDateRangeCase("RRRRRR", "2024-05-10", "2024-05-10 00:00", "cccc");
        addDateRangeCase("U", "2024-05-06", "2024-05-06 14:30", "");

        const auto addLightDateCase = createCaseAdder(
            "light",
            [] {
                auto *field = new LightDateInput;
                field->startDate = {2024, 5, 1};
                field->days = 10;
                return field;
            },
            may);
        addLightDateCase("T", "2024-05-06", "2024-05-06 00:00", "");
        addLightDateCase("20200101RT", "2024-05-06", "2024-05-06 00:00", "r");
        addLightDateCase("RRE", "2024-05-08", "2024-05-08 00:00", "c");
        addLightDateCase("8E", "2024-05-06", "2024-05-06 00:00", "r");    // the former value is restored
        addLightDateCase("8RRE", "2024-05-07", "2024-05-07 00:00", "cr"); // an arrow key opens the list again

        const auto addTimeCase = createCaseAdder(
            "time", [] { return new TimeField; }, may);
        addTimeCase("T", "14:30", "2024-05-06 14:30", "");
        addTimeCase("0915T", "09:15", "2024-05-06 09:15", "c");
        addTimeCase("UT", "15:30", "2024-05-06 15:30", "c");
        addTimeCase("ORDT", "15:35", "2024-05-06 15:35", "cc");
        addTimeCase("9BBBBT", "__:30", "2024-05-06 14:30", "r");
        createCaseAdder(
            "no time", [] { return new TimeField; }, none)("9BT", "__:__", "", "");

        // Common ways to type a date.
        const auto addChristmasCase = createCaseAdder(
            "typed date", [] { return new DateField; }, QDateTime({2026, 12, 27}, {14, 30}));
        for (const auto &[keys, day] : {std::pair{"2027/1/15T", "2027-01-15"},
                                        {"2027-1-2T", "2027-01-02"},
                                        {"2027. 5. 3T", "2027-05-03"},
                                        {"2027-11-2T", "2027-11-02"},
                                        {"2027-1-15S", "2027-01-15"},
                                        {"2026-1T", "2026-01-27"},
                                        {"2026-1RLLT", "2026-01-27"},
                                        {"RRRRRR1T", "2026-12-17"}, // replaces only the first digit
                                        {"2027-11B-15T", "2027-01-15"},
                                        {"2027-9B11-2T", "2027-11-02"},
                                        {"2027-1-B2-2T", "2027-12-02"},
                                        {"2027-01-155BT", "2027-01-15"}})
            addChristmasCase(QByteArray("X") + keys, day, QByteArray(day) + " 14:30",
                             QByteArray(keys).contains('S') ? "cs" : "c");
        for (const char *keys : {"27/1/15T", "2027-02-30T", "2027-0-15T", "2027-1-0T", "2027-13-1T", "2027-01-155T",
                                 "2027-1-15aT", "2027-1BT"})
            addChristmasCase(QByteArray("X") + keys, "____-__-__", "", "cr");
        for (const auto &[keys, hour] : {std::pair{"2:30T", "02:30"},
                                         {"9.05T", "09:05"},
                                         {"0:15T", "00:15"},
                                         {"9:3E0T", "09:30"},
                                         {"９：３０T", "09:30"},
                                         {"9。30T", "09:30"},
                                         {"2130T", "21:30"},
                                         {"930T", "09:30"},
                                         {"230E2:30T", "02:30"},
                                         {"9amEA4T", "04:00"},
                                         {"4T", "04:30"},
                                         {"9:3E0930T", "09:30"}})
            addTimeCase(keys, hour, QByteArray("2024-05-06 ") + hour, "c");
        for (const auto &[keys, slip] : {std::pair{"9:3T", "09:3_"},
                                         {"230T", "23:0_"},
                                         {"237T", "23:0_"},
                                         {"12:75T", "12:0_"},
                                         {"1/3T", "1_:30"},
                                         {"2026-12-31T", "20:2_"},
                                         {"9amT", "09:_0"},
                                         {"2:30pmT", "02:3_"},
                                         {"24:00T", "2_:30"}})
            addTimeCase(keys, slip, "2024-05-06 14:30", "r");

        const auto addBirthdayCase = createCaseAdder("birthday", makeBirthdayField, QDateTime());
        addBirthdayCase("1985-1-15T", "1985-01-15", "1985-01-15 00:00", "c");
        addBirthdayCase("2985-1-1T", "____-__-__", "", "r");

        const auto addDateAndTimeCase = createCaseAdder(
            "date and time", [] { return new DateTimeField; }, may);
        addDateAndTimeCase("20240507T0800T", "2024-05-07 08:00", "2024-05-07 08:00", "cc");
        addDateAndTimeCase("2024050BT", "2024-05-06 14:30", "2024-05-06 14:30", "r");

        createCaseAdder("past time", makeDateTimeFieldRequiringYear, may)("0507T", "2024-05-06 14:30",
                                                                          "2024-05-06 14:30", "r");

        const auto addStayPeriodCase = createCaseAdder(
            "days of a stay",
            [] {
                auto *field = new DateTimeField;
                field->ddf->selectableRange = {{2024, 5, 1}, {2024, 5, 10}};
                return field;
            },
            may);
        addStayPeriodCase("20240510T", "2024-05-10 14:30", "2024-05-10 14:30", "c");
        addStayPeriodCase("0507T", "2024-05-07 14:30", "2024-05-07 14:30", "c");
        addStayPeriodCase("0505T", "2024-05-06 14:30", "2024-05-06 14:30", "r");
        addStayPeriodCase("05T", "2024-05-06 14:30", "2024-05-06 14:30", "r"); // the 5th of a month, not 24 May
        addStayPeriodCase("20240511T", "2024-05-06 14:30", "2024-05-06 14:30", "r");

        const auto addChoiceCase = createCaseAdder(
            "option", [] { return new CDateInput(true); }, may);
        addChoiceCase("20240507T", "2024-05-07", "2024-05-07 14:30", "c");
        addChoiceCase("0505T", "2025-05-05", "2025-05-05 14:30", "c");
        addChoiceCase("05T", "____-__-__", "", "cr");
        addChoiceCase("02260301T", "____-__-__", "", "cr"); // meant 2026
        const auto addLightChoiceCase = createCaseAdder(
            "light option", [] { return new CDateInput(false); }, may);
        addLightChoiceCase("T", "2024-05-06", "2024-05-06 00:00", "");

        const auto addAmountCase = createCaseAdder(
            "amount", [] { return new NumericTextinput; }, 12.5);
        addAmountCase("T", "12.50", "12.5", "");
        addAmountCase("5T", "5.00", "5", "");
        addAmountCase("-3.45T", "-3.45", "-3.45", "");
        addAmountCase("1,234,500.5T", "1234500.50", "1234500.5", "");
        addAmountCase("１２５０T", "1250.00", "1250", "");
        addAmountCase("58。5T", "58.50", "58.5", "");
        addAmountCase("5o00BBB.T", "5.00", "5", "");
        addAmountCase("38oA380T", "380.00", "380", "");
        addAmountCase("58 T", "58.00", "58", "");
        addAmountCase(" 58T", "58.00", "58", "");
        addAmountCase("BT", "", "0", "");
        // An invalid number stays in the field as it was typed. "1.250" was probably meant as 1,250.
        for (const char *slip : {"5o00", "12.5%", "12,50", "0,500", "1,25", "1.250", "-3.456", "12.3.4", "1 250",
                                 "1234567890.99", "-", ".", " "})
            addAmountCase(QByteArray(slip) + 'T', slip, "nan", "r");
        createCaseAdder(
            "price", [] { return new NumericTextinput({.isNonNegative = true}); }, 7.0)("-5T", "-5", "nan", "r");
        const auto addWholeNumberCase = createCaseAdder(
            "whole amount", [] { return new NumericTextinput({.floatFigure = 0}); }, 3.75);
        addWholeNumberCase("T", "3", "3", "");
        addWholeNumberCase("12.5T", "12.5", "nan", "r");
        const auto addCountCase = createCaseAdder(
            "count", [] { return new CusNumericStepper(0, 23); }, 7);
        addCountCase("19T", "19", "19", "");
        addCountCase("240T", "240", "7", "r"); // the former value is kept
        addCountCase("2.5T", "2.5", "7", "r");
        addCountCase("1nET", "1n", "7", "r");
        addCountCase("1nA12T", "12", "12", "");
        addCountCase("BT", "", "7", "r");
        const auto addMoneyCase = createCaseAdder(
            "money",
            [] {
                return new ResrvSuggestNumbericTextInput({{"rate", "rate", 80}});
            },
            488.0);
        addMoneyCase("T", "488.00", "488", "");
        addMoneyCase("DE5.5T", "5.50", "5.5", "c");
        addMoneyCase("5o5T", "5o5", "nan", "r");

        static constexpr CodeListDefinition companies{.key = "id"};
        const auto addCompanyCase = createCaseAdder(
            "company",
            [] {
                return new SuggestDataInputNumber(companies, [] {
                    return QVariantList{QVariantMap{{"id", 1024}}, QVariantMap{{"id", 1030}}};
                });
            },
            "1024");
        addCompanyCase("T", "1024", "1024", "");
        addCompanyCase("1030T", "1030", "1030", "c");
        addCompanyCase("9T", "1024", "1024", "r");

        const auto addIdNumberCase = createCaseAdder("document", makeIdNumberLineEdit, "");
        addIdNumberCase("p 70０１ 2T", "p70012", "p70012", "");
        const auto addMobileNumberCase = createCaseAdder("mobile", makeMobileNumberLineEdit, "");
        addMobileNumberCase("+86 138 0013-8000T", "+8613800138000", "+8613800138000", "");
        addMobileNumberCase("1 415 555 0100T", "1 415 555 0100", "1 415 555 0100", "");

        const auto isLetter = [](QChar character) { return character.isLetter(); };
        const auto addNumberPlateCase = createCaseAdder(
            "number plate",
            [=] {
                return new EditMaskInput({{.accepts = isLetter}, {u'-'}, {.accepts = EditMaskInput::isDigit}});
            },
            "a-1");
        addNumberPlateCase("b2T", "b-2", "b-2", "");
        addNumberPlateCase("2b3R9", "b-3", "b-3", "");
        addNumberPlateCase("RLBUT", "a-1", "a-1", "");
    }
    void keysEditFields()
    {
        QFETCH(std::function<QWidget *()>, make);
        QFETCH(QVariant, value);
        QFETCH(QString, keys);
        QWidget window;
        QLineEdit before, after;
        QWidget *field = make();
        Column{&before, field, &after, stretch}.attachTo(&window);
        window.resize(500, 600);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        const auto property = field->metaObject()->userProperty();
        property.write(field, value);

        QString reported;
        if (auto *drop = qobject_cast<DropField *>(field))
            connect(drop, &DropField::changedByUser, [&] { reported += 'c'; });
        else if (auto *both = qobject_cast<DateTimeField *>(field))
            connect(both, &DateTimeField::changedByUser, [&] { reported += 'c'; });
        else if (auto *option = qobject_cast<CDateInput *>(field))
            connect(option, &CDateInput::changedByUser, [&] { reported += 'c'; });
        bindShortcut(&window, Qt::ALT | Qt::Key_S, [&] { reported += 's'; });
        before.setFocus();
        pressKeys('T' + keys);

        QStringList texts;
        for (auto *edit : field->findChildren<QLineEdit *>())
            texts.append(edit->text());
        if (auto *edit = qobject_cast<QLineEdit *>(field))
            texts = {edit->text()};
        QTEST(texts.join(' '), "text");
        QTEST(formatFieldValue(property.read(field)), "result");
        QTEST(reported + (isErrorShown(window) ? "r" : ""), "reported");
    }

    // A date without a year means the open business day or a later one.
    void dateWithoutYearIsCompleted_data()
    {
        QTest::addColumn<QDate>("today");
        QTest::addColumn<QDate>("businessDate");
        QTest::addColumn<QString>("keys"); // typed over today's date
        QTest::addColumn<QDate>("day");
        const QDate newYear(2027, 1, 1), newYearsEve(2026, 12, 31), leapDay(2028, 2, 29);
        for (const auto &[today, businessDate, keys, day] :
             {std::tuple{newYear, newYearsEve, "1231", newYearsEve},
              {newYear, newYearsEve, "0101", newYear},
              {newYear, newYearsEve, "1230", QDate(2027, 12, 30)},
              {newYear, newYear, "1231", QDate(2027, 12, 31)},
              {newYear, QDate(), "1231", QDate(2027, 12, 31)},
              {newYearsEve, newYear, "1231", newYearsEve}, // the night audit ran before midnight
              {leapDay, leapDay, "0301", QDate(2028, 3, 1)},
              {leapDay, leapDay, "0228", QDate(2029, 2, 28)},
              {leapDay.addDays(1), leapDay, "0229", leapDay},
              {leapDay.addDays(1), leapDay.addDays(1), "0229", QDate()},
              {leapDay.addDays(1), leapDay, "02260301", QDate()},
              {newYearsEve, newYearsEve, "12-31", newYearsEve},
              {newYearsEve, newYearsEve, "01/05", QDate(2027, 1, 5)},
              {newYearsEve, newYearsEve, "27-01-05", QDate()},
              {newYearsEve, newYearsEve, "20-27-01-05", QDate()},
              {newYearsEve, newYearsEve, "12-3", QDate()},
              {newYearsEve, newYearsEve, "1-5", QDate(2027, 1, 5)},
              {newYearsEve, newYearsEve, "1/15", QDate(2027, 1, 15)},
              {newYearsEve, newYearsEve, "1.5", QDate(2027, 1, 5)},
              {newYearsEve, newYearsEve, "1。15", QDate(2027, 1, 15)},
              {newYearsEve, newYearsEve, "0-5", QDate()},
              {newYearsEve, newYearsEve, "2027-1-5", QDate(2027, 1, 5)},
              {QDate(2027, 1, 9), QDate(2027, 1, 9), "0229", QDate()},
              {QDate(2027, 3, 9), QDate(2027, 3, 9), "0229", leapDay}})
            QTest::addRow("%s %s %s", qPrintable(today.toString(Qt::ISODate)),
                          qPrintable(businessDate.toString(Qt::ISODate)), keys)
                << today << businessDate << keys << day;
    }
    void dateWithoutYearIsCompleted()
    {
        QFETCH(QDate, today);
        QFETCH(QDate, businessDate);
        QFETCH(QString, keys);
        const auto serverTimeBefore = DateUtils::serverTime();
        const auto restoreServerTime = qScopeGuard([&] {
            DateUtils::setServerTimestamp(serverTimeBefore.toMSecsSinceEpoch());
            DateUtils::bizDate = QDateTime();
        });
        DateUtils::setServerTimestamp(QDateTime(today, {0, 20}).toMSecsSinceEpoch());
        DateUtils::bizDate = businessDate.startOfDay();
        for (const auto &shown : {today.startOfDay(), QDateTime()}) { // also tests an empty field, as in a search
            QWidget window;
            CDateInput field(true);
            Column{&field, stretch}.attachTo(&window);
            window.show();
            QVERIFY(QTest::qWaitForWindowActive(&window));
            field.setSelectedDate(shown);
            field.setFocus();
            pressKeys(keys + 'E');
            QTEST(isErrorShown(window) ? QDate() : field.selectedDate().date(), "day");
        }
    }

    void clickMovesCursorToStartOfDate()
    {
        QWidget window;
        DateField field;
        Column{&field, stretch}.attachTo(&window);
        window.resize(400, 500);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        auto *text = field.findChild<QLineEdit *>();
        QTest::mouseClick(text, Qt::LeftButton, {}, {text->width() / 2, text->height() / 2});
        pressKeys("20240506");
        QCOMPARE(field.text(), "2024-05-06");
        field.setSelectedDate({});
        QTest::mouseClick(text, Qt::LeftButton, {}, {text->width() / 6, text->height() / 2});
        pressKeys("20240507");
        QCOMPARE(field.text(), "2024-05-07");
        text->selectAll(); // as after opening a form
        pressKeys("20240508");
        QCOMPARE(field.text(), "2024-05-08");
        QTest::keyClick(text, Qt::Key_A, Qt::ControlModifier);
        pressKeys("20240509");
        QCOMPARE(field.text(), "2024-05-09");
        // The first click into an unfocused field selects the whole date. The next one places the cursor.
        text->clearFocus();
        const auto clickAfterMonth = [text] {
            QTest::mouseClick(text, Qt::LeftButton, {}, {text->fontMetrics().horizontalAdvance("2024-05"), 8});
        };
        clickAfterMonth();
        pressKeys("20240510");
        QCOMPARE(field.text(), "2024-05-10");
        clickAfterMonth();
        QVERIFY(text->cursorPosition() > 4);
        QTest::mouseDClick(text, Qt::LeftButton, {}, {text->fontMetrics().horizontalAdvance("2024-05"), 8});
        pressKeys("20240511");
        QCOMPARE(field.text(), "2024-05-11");
        // The date is also selected if the form has already focused the field, or if the field shows an error.
        text->clearFocus();
        field.setFocus();
        for (const auto *date : {"2024-05-12", "2024-05-13"}) {
            clickAfterMonth();
            pressKeys(QByteArray(date).replace("-", ""));
            QCOMPARE(field.text(), date);
            rejectField(&field, "Invalid_date_validate");
        }
        clickAfterMonth();
        clickAfterMonth(); // to correct a single digit
        QVERIFY(text->cursorPosition() > 4);
        // The user has typed a date except for its last digit, and clicks behind it. Typing the last digit completes
        // the date, and typing a whole date replaces it.
        for (const auto *nextKeys : {"7", "20240517"}) {
            field.setSelectedDate({});
            QTest::keyClick(text, Qt::Key_Home);
            pressKeys("2024051");
            QTest::mouseClick(text, Qt::LeftButton, {}, {text->width() * 3 / 4, text->height() / 2});
            pressKeys(nextKeys);
            QCOMPARE(field.text(), "2024-05-17");
        }
    }

    void dateFieldFollowsBusinessDate()
    {
        const auto monday = QDate(2024, 5, 6).startOfDay(), tuesday = monday.addDays(1);
        DateUtils::bizDate = monday;
        DateField today, selected;
        today.syncWithBusinessDate();
        selected.syncWithBusinessDate();
        selected.setSelectedDate(monday.addDays(-7));
        DateUtils::bizDate = tuesday;
        QCOMPARE(today.selectedDate(), tuesday);
        QCOMPARE(selected.selectedDate(), monday.addDays(-7));
    }

    // The program is busy when the click sets the focus.
    void lateFocusKeepsTypedDigits()
    {
        QWidget window;
        QLineEdit before;
        NumericTextinput price;
        CusNumericStepper nights(0, 999);
        ResrvSuggestNumbericTextInput rate({{"rate", "rate", 80}});
        Column{&before, &price, &nights, &rate, stretch}.attachTo(&window);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        for (QWidget *field : std::initializer_list<QWidget *>{&price, &nights, &price, &nights}) {
            auto *text = qobject_cast<QLineEdit *>(field);
            text = text ? text : field->findChild<QLineEdit *>();
            price.setValue(100);
            nights.setValue(100);
            const auto clickText = [text] {
                QTest::mouseClick(text, Qt::LeftButton, {}, {text->width() - 4, text->height() / 2});
            };
            // The field may already have the focus.
            if (text->hasFocus() || !before.hasFocus())
                before.setFocus();
            else
                text->setFocus(Qt::TabFocusReason);
            text->selectAll();
            clickText();
            pressKeys("2");
            QCoreApplication::processEvents();
            pressKeys("5");
            QCOMPARE(text->text(), "25");
        }
        price.setFocus();
        pressKeys("T3");
        QCoreApplication::processEvents();
        pressKeys("4");
        QCOMPARE(nights.value(), 34);
        QVERIFY(!isErrorShown(window));
        rate.setValue(488);
        QTest::mouseClick(rate.findChild<QToolButton *>(), Qt::LeftButton);
        pressKeys("5");
        QCOMPARE(rate.text(), "5");
        // The price of the rate code arrives while the user is about to type another price.
        before.setFocus();
        pressKeys("T");
        price.setValue(469);
        pressKeys("300");
        QCOMPARE(price.text(), "300");
    }

    void severalDaysAreSelected()
    {
        CalendarSettings rules{.allowMultipleSelection = true, .allowDisjointSelection = true};
        DatePad pad(&rules);
        pad.setSelectedDate({2024, 5, 1});
        pad.show();
        auto *grid = pad.findChild<CalendarOrClockGrid *>();
        const auto clickDayAndCountSelected = [&](int day, Qt::KeyboardModifiers keys = {}) {
            int count = 0, place = 0;
            while (grid->cells()[place].date != QDate(2024, 5, day))
                ++place;
            QTest::mouseClick(grid, Qt::LeftButton, keys, grid->cellRect(place).center());
            for (const auto &cell : grid->cells())
                count += cell.selected;
            return count;
        };
        QCOMPARE(clickDayAndCountSelected(20), 1);
        QCOMPARE(clickDayAndCountSelected(12, Qt::ShiftModifier), 9);
        QCOMPARE(clickDayAndCountSelected(31, Qt::ControlModifier), 10);
        QCOMPARE(clickDayAndCountSelected(2), 1);
    }

    void calendarFollowsTypedNights()
    {
        QWidget window;
        NumericTextinput nights({.floatFigure = 0});
        CDateInput departure(false);
        Column{&nights, &departure, stretch}.attachTo(&window);
        window.resize(400, 500);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        nights.setFocus();
        departure.openDropDown();
        QVERIFY(departure.calendarOnlyDateInput->isDropDownOpen());
        pressKeys("2");
        QCOMPARE(nights.text(), "2");
        pressKeys("T");
        QVERIFY(departure.calendarOnlyDateInput->isDropDownOpen()); // opened by its own field
        departure.closeDropDown();
        QVERIFY(!departure.calendarOnlyDateInput->isDropDownOpen());
    }

    void calendarDoesNotCoverNextField()
    {
        QWidget window;
        DateField departure;
        QLineEdit rmtype;
        for (QWidget *field : {static_cast<QWidget *>(&departure), static_cast<QWidget *>(&rmtype)})
            field->setFixedWidth(200);
        Column{&departure, &rmtype, stretch}.attachTo(&window);
        window.resize(800, 500);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        rmtype.setFocus();
        departure.setFocus(Qt::TabFocusReason);
        const auto *calendar = window.findChild<DropDown *>();
        QVERIFY(calendar && calendar->isOpen());
        QVERIFY(!calendar->geometry().intersects(rmtype.geometry()));
    }

    void fieldsWorkAsGridCells()
    {
        Grid grid({{.field = "price", .createEditor = NumericTextinputEditor},
                   {.field = "arr",
                    .format = "YYYY-MM-DD",
                    .createEditor = [](QWidget *parent, const QVariant &) { return new DateField(parent); }},
                   {.field = "cards", .createEditor = [](QWidget *parent, const QVariant &) {
                        return new CusNumericStepper(1, 9, parent);
                    }}});
        grid.setRows({QVariantMap{{"price", 488.0}, {"arr", QDateTime({2024, 5, 6}, {14, 30})}, {"cards", 2}}});
        grid.resize(400, 500);
        grid.show();
        QVERIFY(QTest::qWaitForWindowActive(&grid));
        const auto typeInCell = [&](int column, const char *keys) {
            UserActionId::begin();
            grid.edit(grid.model()->index(0, column));
            pressKeys(keys);
            QCoreApplication::processEvents();
            return formatFieldValue(value(grid.rows().first(), grid.model()->columns[column].field));
        };
        QCOMPARE(typeInCell(0, "E"), "488");
        QCOMPARE(typeInCell(0, "512.5E"), "512.5");
        QCOMPARE(typeInCell(0, "BE"), "0");
        QCOMPARE(typeInCell(0, "5o0EE50E"), "50"); // Enter must not accept the 5
        QCOMPARE(typeInCell(1, "E"), "2024-05-06 14:30");
        QCOMPARE(typeInCell(1, "20240509E"), "2024-05-09 14:30");
        QCOMPARE(typeInCell(1, "20240510T"), "2024-05-10 14:30");
        QCOMPARE(typeInCell(1, "20240511XX"), "2024-05-10 14:30");
        QCOMPARE(typeInCell(1, "20240532T"), "2024-05-10 14:30");
        QVERIFY(isErrorShown(grid));
        QCOMPARE(typeInCell(2, "3E"), "3");
        QCOMPARE(typeInCell(2, "10E4E"), "4");
        typeInCell(0, "5o");
        QApplication::focusWidget()->clearFocus();
        grid.setRows({QVariantMap{{"price", 7.0}}}); // another record
        QCOMPARE(typeInCell(0, "E"), "7");
        // The invalid text is kept for the same record.
        grid.setRowIdentity("id");
        grid.setRows({QVariantMap{{"id", 1}, {"price", 7.0}}});
        typeInCell(0, "5o");
        QApplication::focusWidget()->clearFocus();
        grid.setRows({QVariantMap{{"id", 1}, {"price", 8.0}}});
        QVERIFY(focusFirstInvalidField(&grid));
        pressKeys("9E");
        QCoreApplication::processEvents();
        QCOMPARE(value(grid.rows().first(), "price"), 9.0);
        grid.setRowIdentity({});
        // Opening a cell without editing it changes nothing. An invalid number isn't saved either.
        grid.setRows({QVariantMap{{"price", 3.456}}});
        QCOMPARE(typeInCell(0, "E"), "3.456");
        QCOMPARE(typeInCell(0, "-TX"), "3.456");
        grid.setRows({QVariantMap{{"price", {}}}});
        QCOMPARE(typeInCell(0, "TXX"), "");
        QCOMPARE(typeInCell(0, "0E"), "0");
    }

    void amountsStayExact_data()
    {
        QTest::addColumn<double>("value");
        QTest::addColumn<AmountFormat>("form");
        QTest::addColumn<QString>("text");
        QTest::newRow("half a cent") << 1.005 << AmountFormat() << "1.01";
        QTest::newRow("sum of tenths") << 0.1 + 0.2 << AmountFormat() << "0.30";
        QTest::newRow("largest") << 999999999.99 << AmountFormat() << "999999999.99";
        QTest::newRow("larger than can be typed") << 1234567890.5 << AmountFormat() << "1234567890.50";
        QTest::newRow("rounding error") << 5.6e-17 << AmountFormat() << "0.00";
        QTest::newRow("unset") << std::numeric_limits<double>::quiet_NaN() << AmountFormat() << "0.00";
        QTest::newRow("rate") << 3.5 << AmountFormat{.isMoney = false} << "3.5";
        QTest::newRow("rate with more decimals") << 3.456 << AmountFormat{.isMoney = false} << "3.456";
    }
    void amountsStayExact()
    {
        QFETCH(double, value);
        QFETCH(AmountFormat, form);
        NumericTextinput field(form);
        field.setAutoWidth(40);
        field.setValue(value);
        QTEST(field.text(), "text");
        QVERIFY(field.width() > field.fontMetrics().horizontalAdvance(field.text()));
    }

    void ratiosAreTypedInPercent()
    {
        PercentageInput rate;
        for (const char *share : {"0.125", "0.333", ""}) {
            rate.setRatio(share);
            QCOMPARE(rate.ratio(), share);
        }
        QTest::keyClicks(&rate, "33.3%");
        QCOMPARE(rate.ratio(), "0.333");
        QCOMPARE(errorAfterLeavingField(&rate), QString());
        rate.setPercentMode(false);
        QCOMPARE(rate.ratio(), "33.3");
    }

    // The user types an invalid day and a valid hour. The former day must not be saved with the new hour.
    void invalidDateBlocksSavingWithValidHour()
    {
        QWidget window;
        DateTimeField field;
        QLineEdit after;
        Column{&field, &after, stretch}.attachTo(&window);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        field.setSelectedDate(QDateTime({2026, 12, 27}, {14, 30}));
        field.setFocus();
        pressKeys("02-30T2130T");
        QCOMPARE(formatFieldValue(field.selectedDate()), "2026-12-27 21:30");
        QVERIFY(validateFields({{&field, true, {}}})); // as when opening the next step
        field.setFocus();
        selectWholeText(QApplication::focusWidget()); // as when showing the first step again
        QVERIFY(focusFirstInvalidField(&window));
        QVERIFY(field.ddf->hasFocus());
        pressKeys("2027-2-3T");
        QCOMPARE(formatFieldValue(field.selectedDate()), "2027-02-03 21:30");
        QVERIFY(!focusFirstInvalidField(&window));
        // Setting another day must not bring back the former time.
        pressKeys("9:3T");
        QVERIFY(validateFields({{&field, true, {}}}));
        field.setSelectedDate(QDateTime({2027, 2, 4}, {21, 30}));
        for (int i = 0; i < 2; ++i) { // Tab doesn't clear the error
            QVERIFY(focusFirstInvalidField(&window));
            QVERIFY(field.tf->hasFocus());
            QCOMPARE(field.tf->text(), "09:3_");
            pressKeys("T");
        }
        field.tf->setFocus();
        // Typing the former time again clears the error.
        pressKeys("9:3T");
        field.tf->setFocus();
        pressKeys("2130T");
        QVERIFY(!focusFirstInvalidField(&window));
    }

    // An invalid date empties its field. The first save returns to the field, and shows the former date of the record
    // again. The next save accepts this date.
    void invalidDateIsKeptForCorrection()
    {
        QWidget window;
        DateField field;
        QLineEdit after;
        Column{&field, &after, stretch}.attachTo(&window);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        for (const bool isNewRecord : {false, true}) {
            field.setSelectedDate(QDateTime({2027, 6, 30}, {}));
            for (const auto *invalidKeys : {"1231T", "1331T"}) {
                field.setFocus();
                pressKeys(invalidKeys);
                QCOMPARE(formatFieldValue(field.selectedDate()), "");
            }
            if (isNewRecord)
                field.setSelectedDate({});
            QVERIFY(focusFirstInvalidField(&window));
            QCOMPARE(formatFieldValue(field.selectedDate()), isNewRecord ? "" : "2027-06-30 00:00");
            QVERIFY(!focusFirstInvalidField(&window));
        }
    }

    void invalidNumberIsNeverAccepted()
    {
        QWidget window;
        NumericTextinput price;
        CusNumericStepper nights(0, 999);
        Column{&price, &nights, stretch}.attachTo(&window);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        for (QWidget *field : std::initializer_list<QWidget *>{&price, &nights})
            for (const auto *invalidKeys : {"12,50T", "3o0ET", "3o0"}) {
                field->setFocus();
                pressKeys(invalidKeys);
                QVERIFY(focusFirstInvalidField(&window));
                field->hide(); // as when the user switches between steps
                field->show();
                field->setFocus();
                pressKeys("T");
                QVERIFY(focusFirstInvalidField(&window)); // the error is still there
                pressKeys("125T");
                QVERIFY(!focusFirstInvalidField(&window));
            }
        // A value set by the program or by an arrow key replaces the invalid text.
        nights.setFocus();
        pressKeys("5oU");
        QCOMPARE(nights.value(), 126);
        pressKeys("5o");
        nights.setValue(126);
        QCOMPARE(nights.text(), "126");
        price.setFocus();
        pressKeys("5o");
        price.setValue(400);
        QVERIFY(!focusFirstInvalidField(&window));
    }

    void pastedDateIsRejected()
    {
        for (const bool isTyped : {true, false}) {
            QWidget window;
            CDateInput field(isTyped);
            Column{&field, stretch}.attachTo(&window);
            window.show();
            QVERIFY(QTest::qWaitForWindowActive(&window));
            field.setFocus();
            const auto before = field.selectedDate();
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_V, Qt::ControlModifier);
            QCOMPARE(field.selectedDate(), before);
            QVERIFY(isErrorShown(window));
            // If days can only be selected, the error stays until a day is selected.
            QCOMPARE(focusFirstInvalidField(&window), !isTyped);
            if (isTyped)
                continue;
            // Selecting a day clears the error, even if it is the same as before.
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_1);
            field.openDropDown();
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
            QVERIFY(!focusFirstInvalidField(&window));
        }
    }
};

QTEST_MAIN(TypedFieldsTest)
#include "typed_fields.moc"
