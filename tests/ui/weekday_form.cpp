#include "ui/dates/weekday_form.h"
#include "ui/fields/amount_inputs.h"
#include "ui/fields/choice_box.h"

#include <QCheckBox>
#include <QTest>
#include <QToolButton>

// Number of rooms for each weekday, starting with Monday.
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
    static QString submitAndFormatRoomLimits(const WeekdayForm &rows)
    {
        QStringList texts;
        const auto collectLimitTexts = [&](const QVariantMap &, const QVariantMap &limit) {
            for (int day = 0; day < 7; ++day)
                texts += limit.value(QString("w%1Num").arg(day)).toString() +
                         limit.value(QString("w%1Open").arg(day)).toString();
        };
        FieldTable::submit<QVariantMap>({rows.fields}, {&rows, collectLimitTexts});
        return texts.isEmpty() ? "refused" : texts.join(' ');
    }

private Q_SLOTS:
    void uncheckedWeekdaysHaveNoValue()
    {
        WeekdayForm rows(createDayFields, {.firstRowWeekday = 1});
        rows.setAvailableDays(QDate(2024, 5, 3), QDate(2024, 5, 5)); // Friday to Sunday
        QCOMPARE(submitAndFormatRoomLimits(rows), "0T     0T 0T");
        rows.fields->set("w5Num", "12");
        rows.fields->set("w5Open", "F");
        rows.findChildren<QToolButton *>()[4]->click(); // Friday's button
        QCOMPARE(submitAndFormatRoomLimits(rows), "12F     12F 12F");
        rows.fields->set("w6Num", "");
        rows.fields->set("w1Num", ""); // Monday is not in the period
        QCOMPARE(submitAndFormatRoomLimits(rows), "refused");
        rows.findChildren<QCheckBox *>()[5]->setChecked(false);
        QCOMPARE(submitAndFormatRoomLimits(rows), "12F     12F ");

        // An invalid number of an unchecked day is ignored.
        rows.findChildren<QCheckBox *>()[5]->setChecked(true);
        rows.fields->set("w6Num", "12");
        QTest::keyClicks(rows.fields->control("w6Num"), "o");
        QCOMPARE(submitAndFormatRoomLimits(rows), "refused");
        rows.findChildren<QCheckBox *>()[5]->setChecked(false);
        QCOMPARE(submitAndFormatRoomLimits(rows), "12F     12F ");

        // A period whose start is after its end is ignored. When a day is added to the period, the other days keep
        // their values.
        rows.setAvailableDays(QDate(2024, 6, 1), QDate(2024, 5, 5));
        rows.setAvailableDays(QDate(2024, 5, 2), QDate(2024, 5, 5));
        QCOMPARE(submitAndFormatRoomLimits(rows), "12F    0T 12F ");

        rows.showRecord(QVariantMap{{"w2Num", "7"}, {"w2Open", "T"}});
        QCOMPARE(submitAndFormatRoomLimits(rows), "  7T    ");
        // A newly checked day has the default value.
        rows.findChildren<QCheckBox *>()[2]->setChecked(true);
        QCOMPARE(submitAndFormatRoomLimits(rows), "  7T 0T   ");
        rows.clear();
        QCOMPARE(submitAndFormatRoomLimits(rows), "0T 0T 0T 0T 0T 0T 0T");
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
