#include "ui/dates/weekday_form.h"
#include "ui/fields/amount_inputs.h"
#include "ui/fields/choice_box.h"

#include <QCheckBox>
#include <QTest>
#include <QToolButton>

// The form limits the number of rooms for each weekday. "T" opens the day for sale, "F" closes it. The first row is
// Monday.
class WeekdayFormTest : public QObject
{
    Q_OBJECT

    static QList<FormField> createDayFields(int day)
    {
        const auto name = "w" + QByteArray::number(day);
        auto *rooms = new OptionalAmountInput({.floatFigure = 0});
        rooms->setText("0");
        return {{name + "Num", nullptr, rooms, {.check = required("price_not_null")}},
                {name + "Open", nullptr, new ChoiceBox({{"T", "pass"}, {"F", "refuse"}})}};
    }
    static std::unique_ptr<WeekdayForm> createFormForFridayToSunday()
    {
        auto rows = std::make_unique<WeekdayForm>(createDayFields, WeekdayForm::Options{.firstRowWeekday = 1});
        rows->setAvailableDays(QDate(2024, 5, 3), QDate(2024, 5, 5));
        return rows;
    }
    // The three days have the limit "12F".
    static std::unique_ptr<WeekdayForm> createFilledFormForFridayToSunday()
    {
        auto rows = createFormForFridayToSunday();
        for (const QByteArray day : {"w5", "w6", "w0"}) {
            rows->fields->set(day + "Num", "12");
            rows->fields->set(day + "Open", "F");
        }
        return rows;
    }
    static QCheckBox *saturdayCheckBox(const WeekdayForm &rows) { return rows.findChildren<QCheckBox *>()[5]; }

    // Returns the submitted limits from Sunday to Saturday, with "-" for a day without a value.
    static QString submitAndFormatRoomLimits(const WeekdayForm &rows)
    {
        QStringList texts;
        const auto collectLimitTexts = [&](const QVariantMap &, const QVariantMap &limit) {
            for (int day = 0; day < 7; ++day) {
                const auto text = limit.value(QString("w%1Num").arg(day)).toString() +
                                  limit.value(QString("w%1Open").arg(day)).toString();
                texts += text.isEmpty() ? "-" : text;
            }
        };
        FieldTable::submit<QVariantMap>({rows.fields}, {&rows, collectLimitTexts});
        return texts.isEmpty() ? "refused" : texts.join(' ');
    }

private Q_SLOTS:
    void weekdaysOutsidePeriodHaveNoValue()
    {
        QCOMPARE(submitAndFormatRoomLimits(*createFormForFridayToSunday()), "0T - - - - 0T 0T");
    }

    void buttonCopiesValuesToDaysBelow()
    {
        const auto rows = createFormForFridayToSunday();
        rows->fields->set("w5Num", "12");
        rows->fields->set("w5Open", "F");
        auto *fridayCopyButton = rows->findChildren<QToolButton *>()[4];
        fridayCopyButton->click();
        QCOMPARE(submitAndFormatRoomLimits(*rows), "12F - - - - 12F 12F");
    }

    void missingNumberOfUncheckedDayIsIgnored()
    {
        const auto rows = createFilledFormForFridayToSunday();
        rows->fields->set("w6Num", "");
        rows->fields->set("w1Num", ""); // Monday is not in the period
        QCOMPARE(submitAndFormatRoomLimits(*rows), "refused");
        saturdayCheckBox(*rows)->setChecked(false);
        QCOMPARE(submitAndFormatRoomLimits(*rows), "12F - - - - 12F -");
    }

    void invalidNumberOfUncheckedDayIsIgnored()
    {
        const auto rows = createFilledFormForFridayToSunday();
        QTest::keyClicks(rows->fields->control("w6Num"), "o");
        QCOMPARE(submitAndFormatRoomLimits(*rows), "refused");
        saturdayCheckBox(*rows)->setChecked(false);
        QCOMPARE(submitAndFormatRoomLimits(*rows), "12F - - - - 12F -");
    }

    void newPeriodKeepsValuesAndUncheckedDays()
    {
        const auto rows = createFilledFormForFridayToSunday();
        QTest::keyClicks(rows->fields->control("w6Num"), "o"); // stays invalid, but Saturday is unchecked
        saturdayCheckBox(*rows)->setChecked(false);
        rows->setAvailableDays(QDate(2024, 6, 1), QDate(2024, 5, 5)); // no days, because the start is after the end
        rows->setAvailableDays(QDate(2024, 5, 2), QDate(2024, 5, 5)); // adds Thursday
        QCOMPARE(submitAndFormatRoomLimits(*rows), "12F - - - 0T 12F -");
    }

    void recordChecksOnlyItsDays()
    {
        const auto rows = createFilledFormForFridayToSunday();
        rows->showRecord(QVariantMap{{"w2Num", "7"}, {"w2Open", "T"}});
        QCOMPARE(submitAndFormatRoomLimits(*rows), "- - 7T - - - -");
        auto *wednesdayCheckBox = rows->findChildren<QCheckBox *>()[2];
        wednesdayCheckBox->setChecked(true);
        QCOMPARE(submitAndFormatRoomLimits(*rows), "- - 7T 0T - - -"); // a newly checked day has the default value
    }

    void clearChecksAllDaysAndRestoresDefaults()
    {
        const auto rows = createFilledFormForFridayToSunday();
        QTest::keyClicks(rows->fields->control("w6Num"), "o"); // an invalid number
        rows->showRecord(QVariantMap{{"w2Num", "7"}, {"w2Open", "T"}});
        rows->clear();
        QCOMPARE(submitAndFormatRoomLimits(*rows), "0T 0T 0T 0T 0T 0T 0T");
    }

    void enterMovesToNextWeekday()
    {
        QWidget form;
        auto &rows = *new WeekdayForm(createDayFields, {.firstRowWeekday = 1});
        Column{&rows}.attachTo(&form);
        form.show();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        rows.fields->control("w1Num")->setFocus();
        for (const auto key : {Qt::Key_4, Qt::Key_Return, Qt::Key_Return, Qt::Key_5})
            QTest::keyClick(QApplication::focusWidget(), key);
        QCOMPARE(submitAndFormatRoomLimits(rows), "0T 4T 5T 0T 0T 0T 0T");
    }

    void weekdayRowsAreSubmittedWithForm()
    {
        auto *rows = new WeekdayForm(createDayFields);
        QWidget window;
        FieldTable period(&window, {{"name", "name", new QLineEdit("Fair")},
                                    {"", nullptr, rows, FieldRules{.innerForm = rows->fields}}});
        Column{period.form()}.attachTo(&window);
        QVariantMap saved;
        const auto submitForm = [&] {
            FieldTable::submit<QVariantMap>({&period},
                                            {&window, [&](const auto &, const auto &typed) { saved = typed; }});
        };
        rows->fields->set("w3Num", "");
        submitForm();
        QVERIFY(saved.isEmpty());
        rows->fields->set("w3Num", "4");
        submitForm();
        QCOMPARE(saved["name"], "Fair");
        QCOMPARE(saved["w3Num"], "4");
    }
};

QTEST_MAIN(WeekdayFormTest)
#include "weekday_form.moc"
