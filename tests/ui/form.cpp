#include "hotel/stay/stay.h"
#include "remote/service.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_inputs.h"
#include "ui/fields/amount_inputs.h"
#include "ui/fields/check_box.h"
#include "ui/fields/choice_box.h"
#include "ui/fields/inputs.h"
#include "ui/forms/control.h"
#include "ui/forms/form_dialog.h"
#include "ui/forms/layout.h"
#include "ui/forms/record_store.h"
#include "ui/forms/single_choice_button_bar.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/drop_down.h"
#include "ui/panels/the_alert.h"
#include "ui/panels/toast.h"
#include "ui/theme/label.h"
#include "ui/theme/theme.h"

#include <QCheckBox>
#include <QLineEdit>
#include <QPushButton>
#include <QScrollArea>
#include <QScrollBar>
#include <QTest>
#include <QToolButton>
#include <QWheelEvent>

namespace {

struct FixedSizeWidget : QWidget
{
    explicit FixedSizeWidget(int width, int height)
        : size(width, height)
    {
        setFocusPolicy(Qt::StrongFocus);
    }
    QSize sizeHint() const override { return size; }
    QSize size;
};

LayoutItem useWidgetAsCaption(QWidget *widget)
{
    LayoutItem item(widget);
    item.isCaption = true;
    return item;
}

} // namespace

class FormTest : public QObject
{
    Q_OBJECT

    static bool acceptsValues(FieldTable &fields)
    {
        bool isSubmitted = false;
        FieldTable::submit({&fields}, Callback<>{&fields, [&] { isSubmitted = true; }});
        return isSubmitted;
    }

private Q_SLOTS:
    void columnsFitWidestField_data()
    {
        QTest::addColumn<bool>("wide");
        QTest::addColumn<QRect>("caption");
        QTest::addColumn<QRect>("field");
        QTest::addColumn<int>("height");
        QTest::addRow("form") << false << QRect(5, 34, 120, 20) << QRect(130, 32, 200, 25) << 62;
        QTest::addRow("wide form") << true << QRect(12, 63, 120, 20) << QRect(148, 61, 340, 25) << 101;
    }
    void columnsFitWidestField()
    {
        QFETCH(bool, wide);
        QWidget form;
        auto *caption = new FixedSizeWidget(120, 20), *field = new FixedSizeWidget(200, 25),
             *hidden = new FixedSizeWidget(10, 50);
        const std::initializer_list<LayoutItem> items{useWidgetAsCaption(new FixedSizeWidget(60, 20)),
                                                      new FixedSizeWidget(150, 22),
                                                      lineBreak,
                                                      useWidgetAsCaption(caption),
                                                      field,
                                                      lineBreak,
                                                      useWidgetAsCaption(new FixedSizeWidget(1, 1)),
                                                      hidden};
        hidden->hide();
        const auto layout = wide ? static_cast<Form>(FullWidthForm(items)) : Form(items);
        layout.attachTo(&form);
        form.resize(500, 300);
        form.show();
        QTEST(caption->geometry(), "caption");
        QTEST(field->geometry(), "field");
        QFETCH(int, height);
        QCOMPARE(form.layout()->heightForWidth(500), height);

        // Without enough space, a caption can't exceed the maximum width.
        form.resize(325, 300);
        QCOMPARE(caption->width(), wide ? 100 : 115);
    }

    void captionHidesWithItsLastField()
    {
        QWidget form;
        auto *caption = new FixedSizeWidget(60, 20), *first = new FixedSizeWidget(100, 20),
             *other = new FixedSizeWidget(100, 20);
        Form{useWidgetAsCaption(caption), first, other}.attachTo(&form);
        form.show();
        const std::tuple<QWidget *, bool, bool> steps[] = {
            {first, false, true}, {other, false, false}, {first, true, true}};
        for (const auto &[field, shown, isCaptionShown] : steps) {
            field->setVisible(shown);
            form.layout()->activate();
            QCOMPARE(caption->isVisible(), isCaptionShown);
        }
    }

    void formWithSharedCaptionCanBeDeleted()
    {
        auto form = std::make_unique<QWidget>();
        Form{"name", new QLineEdit, new QLineEdit, lineBreak, "remark", new QLineEdit}.attachTo(form.get());
        form.reset();
    }

    // Neither the fields nor the menu entry were added to a layout.
    void unusedFieldsAreDeleted()
    {
        const auto before = QApplication::allWidgets();
        {
            QWidget owner;
            const FieldTable fields(&owner, {{"name", "name", new QLineEdit}, {"remark", "", new QLineEdit}});
            CalloutPanel menu("more", &owner);
            menu.createMenuItemButton("print", [] {});
        }
        QCOMPARE(QApplication::allWidgets().size(), before.size());
    }

    void newRecordClearsErrors()
    {
        QWidget owner;
        auto *date = new DateTimeField;
        FieldTable fields(&owner, {{"arr", "arr_date", date}});
        Column{fields.form()}.attachTo(&owner);
        owner.show();
        rejectField(date->ddf, "not_is_null");
        QVERIFY(date->ddf->property("error").toBool());
        fields.show(QVariantMap());
        QVERIFY(!date->ddf->property("error").toBool());
    }

    void tabFollowsLayoutOrder()
    {
        QWidget form;
        // The fields are created in a different order than they have in the layout.
        auto *last = new QLineEdit, *second = new QLineEdit, *first = new QLineEdit, *third = new QLineEdit;
        Column{Form{"a", first, lineBreak, "b", second, third}, Row{last}}.attachTo(&form);
        form.show();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        first->setFocus();
        for (auto *next : {second, third, last, first}) {
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
            QCOMPARE(QApplication::focusWidget(), next);
        }
    }

    void tabFocusesSelectedRadioButton()
    {
        QWidget window;
        auto *before = new QLineEdit, *after = new QLineEdit;
        auto *bar = new SingleChoiceButtonBar;
        Column{before, bar, after}.attachTo(&window);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        for (const int selected : {1, 0, 2}) {
            bar->setTexts({"one", "two", "three"});
            bar->setSelectedIndex(selected);
            QCoreApplication::processEvents(); // shows the new buttons
            UserActionId::begin();
            before->setFocus();
            QTest::keyClick(before, Qt::Key_Tab);
            QVERIFY(bar->button(selected)->hasFocus());
            QTest::keyClick(bar->button(selected), Qt::Key_Tab);
            QVERIFY(after->hasFocus());
        }
        // A click may move the focus to the next field. Arrow keys must not, as they pass other buttons on the way.
        bar->setSelectedIndex(0);
        QSignalSpy changed(bar, &SingleChoiceButtonBar::changedByUser),
            pressed(bar, &SingleChoiceButtonBar::selectionFinished);
        connect(bar, &SingleChoiceButtonBar::selectionFinished, after, [after] { after->setFocus(); });
        bar->button(0)->setFocus();
        QTest::keyClick(bar->button(0), Qt::Key_Right);
        QTest::keyClick(bar->button(1), Qt::Key_Right);
        QVERIFY(bar->button(2)->hasFocus());
        for (int i = 0; i < 2; ++i) { // with and without changing the selection
            QTest::mouseClick(bar->button(1), Qt::LeftButton);
            QVERIFY(after->hasFocus());
        }
        QCOMPARE(changed.size(), 3);
        QCOMPARE(pressed.size(), 2);
        bar->setSelectedIndex(3); // an index that this form doesn't have
        QCOMPARE(bar->selectedIndex(), -1);
        // If nothing is selected, the first arrow key selects a button.
        before->setFocus();
        QTest::keyClick(before, Qt::Key_Tab);
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Left);
        QVERIFY(bar->selectedIndex() >= 0);
    }

    void firstInvalidFieldIsMarkedUntilChanged()
    {
        QWidget form;
        auto *name = new QLineEdit("Li"), *room = new QLineEdit, *phone = new QLineEdit;
        Column{name, room, phone}.attachTo(&form);
        form.show();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        const auto valid = [&] {
            return validateFields({{name, !name->text().isEmpty(), "no name"},
                                   {room, !room->text().isEmpty(), "no room"},
                                   {phone, !phone->text().isEmpty(), "no phone"}});
        };
        QVERIFY(!valid());
        QVERIFY(room->hasFocus() && room->property("error").toBool() && !phone->property("error").toBool());
        QTest::keyClicks(room, "301");
        QVERIFY(!room->property("error").toBool());
        QVERIFY(!valid());
        QVERIFY(phone->hasFocus());
        phone->setText("1");
        QVERIFY(valid());
    }

    void errorTipCoversNoOtherField()
    {
        Theme::apply(*qApp);
        QWidget form;
        auto *above = new QLineEdit, *field = new QLineEdit, *below = new QLineEdit;
        Column column{above, field, below, stretch};
        column->setSpacing(4);
        Row{column, fixedSpace(300)}.attachTo(&form);
        form.resize(600, 200);
        form.show();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        rejectField(field, "Required");
        const auto labels = form.findChildren<QLabel *>();
        QCOMPARE(labels.size(), 1);
        for (const auto *other : {above, below})
            QVERIFY(!labels[0]->geometry().intersects(other->geometry()));
        // The border stays red while the field has the focus.
        QCOMPARE(field->grab().toImage().pixelColor(field->width() / 2, 0), Theme::colour(Theme::Error));
    }

    // There isn't enough space for the error. It covers a corner of the next field, but not the caption.
    void errorTipKeepsCaptionVisible()
    {
        Theme::apply(*qApp);
        QWidget form;
        auto *caption = new QLabel("Passport no.");
        auto *field = new QLineEdit;
        Column column{new QLineEdit, Row{noMargin, caption, {field, 1}}, new QLineEdit, stretch};
        column->setSpacing(4);
        column.attachTo(&form);
        form.resize(300, 200);
        form.show();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        rejectField(field, "Required");
        for (const auto *label : form.findChildren<QLabel *>())
            QVERIFY(label == caption || !label->geometry().intersects(caption->geometry()));
    }

    void longErrorTipStaysInsideWindow()
    {
        Theme::apply(*qApp);
        QWidget form;
        auto *before = new QLineEdit, *field = new QLineEdit;
        field->setFixedWidth(60);
        Column{Row{noMargin, {before, 1}, field}, stretch}.attachTo(&form);
        form.resize(400, 200);
        form.show();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        rejectField(field, "Type the number again");
        QVERIFY(!form.findChild<QLabel *>()->geometry().intersects(before->geometry()));
    }

    void errorTipDoesNotCoverDropDown()
    {
        Theme::apply(*qApp);
        QWidget form;
        auto *field = new QLineEdit;
        Column column{new QLineEdit, field, stretch};
        column->setSpacing(4);
        column.attachTo(&form);
        form.resize(300, 400);
        form.show();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        field->setFocus();
        DropDown list(field);
        Column{new QCheckBox("Companies, too")}.attachTo(&list);
        list.open();
        rejectField(field, "Required");
        const auto labels = form.findChildren<QLabel *>();
        QCOMPARE(labels.size(), 1);
        QVERIFY(list.isVisible() && !labels[0]->geometry().intersects(list.geometry()));
    }

    void onlyEditedFieldsAreApplied()
    {
        QWidget window;
        auto *name = new QLineEdit, *remark = new QLineEdit;
        auto *price = new NumericTextinput;
        auto *market = new SuggestDataInput(SuggestCodeDescript);
        int priceEditCount = 0;
        auto *fields =
            new FieldTable(&window, {{"masterGuest.name", "name_colon", name, {.check = required("name_not_null")}},
                                     {"masterBase.market", "market_colon", market},
                                     {"masterBase.realRate", "price", price, {.onEdited = [&] { ++priceEditCount; }}},
                                     {"masterBase.remark", "remark", remark}});
        QSignalSpy edited(fields, &FieldTable::edited);
        Column{fields->form(TwoFieldsPerLine)}.attachTo(&window);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));

        FMasterDto stay;
        stay.masterGuest.name = " Li ";
        stay.masterBase.market = "WLK";
        stay.masterBase.realRate = 120;
        const auto before = stay;
        fields->show(stay);
        market->setSuggestedRecords(QVariantList{QVariantMap{{"code", "WLK"}, {"descript", "Walk-in"}}});
        fields->writeEditsTo(stay);
        QCOMPARE(stay, before);
        QVERIFY(edited.isEmpty() && priceEditCount == 0);

        price->setFocus(Qt::TabFocusReason);
        QTest::keyClicks(price, "88");
        QTest::keyClick(price, Qt::Key_Tab);
        QCOMPARE(edited.value(0).value(0).toByteArray(), "masterBase.realRate");
        QCOMPARE(priceEditCount, 1);
        // The program sets another field. This triggers no rules, but the value is saved like a typed one.
        fields->set("masterBase.remark", "by hand");
        fields->writeEditsTo(stay);
        QCOMPARE(stay.masterBase.realRate, Money(88));
        QCOMPARE(stay.masterBase.remark, "by hand");
        QCOMPARE(stay.masterGuest, before.masterGuest);
        QCOMPARE(edited.size(), 1);
        // The server has refused the first save. The next one sends the same edits again.
        auto valuesOfSecondSave = before;
        fields->writeEditsTo(valuesOfSecondSave);
        QCOMPARE(valuesOfSecondSave, stay);

        QVERIFY(acceptsValues(*fields));
        name->clear();
        QVERIFY(!acceptsValues(*fields));
        QVERIFY(name->hasFocus() && name->property("error").toBool());
    }

    // If the user leaves a field with an invalid text, it shows its former value again. The first save only returns to
    // that field, so that the user sees the value before it is saved.
    void firstSaveReturnsToInvalidField()
    {
        QWidget window;
        auto *market = new SuggestDataInput(SuggestCodeDescript, [] {
            return QVariantList{QVariantMap{{"code", "WLK"}, {"descript", "Walk-in"}}};
        });
        auto *day = new DateField;
        auto *name = new QLineEdit;
        FieldTable fields(&window,
                          {{"market", "market_colon", market}, {"arr", "arr_date", day}, {"name", "name_colon", name}});
        Column{fields.form(), stretch}.attachTo(&window);
        window.resize(500, 500);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        const QVariantMap stay{{"market", "WLK"}, {"arr", QDate(2024, 5, 6).startOfDay()}, {"name", "Li"}};
        const auto typeInField = [](QWidget *field, const char *keys) {
            UserActionId::begin();
            field->setFocus(Qt::TabFocusReason);
            for (const auto *key = keys; *key; ++key)
                QTest::keyClick(QApplication::focusWidget(), *key);
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
        };
        bool updatesOtherFields = false;
        connect(&fields, &FieldTable::edited, this, [&] {
            auto currentValues = stay;
            fields.writeEditsTo(currentValues);
            if (updatesOtherFields)
                fields.show(currentValues);
        });
        const std::tuple<const char *, std::function<void()>, bool> cases[] = {
            {"another field is edited next", [&] { typeInField(name, "Wu"); }, true},
            {"a valid value is typed",
             [&] {
                 typeInField(market, "WLK");
                 typeInField(day, "20240507");
             },
             false},
            {"the next edit updates other fields",
             [&] {
                 updatesOtherFields = true;
                 typeInField(name, "Wu");
                 updatesOtherFields = false;
             },
             true},
            {"another record is shown", [&] { fields.show(stay); }, false},
            {"the fields are hidden",
             [&] {
                 market->hide();
                 day->hide();
             },
             false}};
        for (const auto &[caseName, nextInput, returnsToField] : cases)
            for (auto *field : {static_cast<DropField *>(market), static_cast<DropField *>(day)}) {
                market->show();
                day->show();
                fields.show(stay);
                typeInField(field, field == day ? "20241333" : "ZZ");
                nextInput();
                QVERIFY2(acceptsValues(fields) != returnsToField, caseName);
                QVERIFY2(field->property("error").toBool() == returnsToField, caseName);
                QVERIFY2(acceptsValues(fields), caseName); // the second save is accepted
            }
    }

    // The user has typed an invalid hour. The next record has the same time as this one, so the field doesn't see a
    // change.
    void invalidHourDoesNotStayForNextRecord()
    {
        QWidget window;
        auto *arrival = new DateTimeField;
        FieldTable fields(&window, {{"arr", "arr_date", arrival, {.possibleLockReasons = {"fixed"}}}});
        Column{fields.form(), stretch}.attachTo(&window);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        const QVariantMap stay{{"arr", QDateTime({2024, 5, 6}, {14, 30})}};
        fields.show(stay);
        arrival->tf->setFocus();
        QTest::keyClicks(QApplication::focusWidget(), "9:3");
        QVERIFY(!acceptsValues(fields));
        QVERIFY2(fields.isModified(), "leaving the form must ask about the invalid text");
        fields.show(stay);
        QCOMPARE(arrival->tf->text(), "14:30");
        QVERIFY(acceptsValues(fields));

        // Locking the field drops the invalid time, but keeps the day that was typed before.
        arrival->ddf->setFocus();
        QTest::keyClicks(QApplication::focusWidget(), "20240507");
        arrival->tf->setFocus();
        QTest::keyClicks(QApplication::focusWidget(), "9:3");
        QVERIFY(!acceptsValues(fields));
        fields.lock("fixed", true);
        QCOMPARE(fields.value("arr"), QDateTime({2024, 5, 7}, {14, 30}));
        QCOMPARE(arrival->tf->text(), "14:30");
        QVERIFY(acceptsValues(fields));
    }

    // When the user leaves the category, the program moves the focus to the company. If they have clicked another
    // field, the focus stays there.
    void clickOverridesAutomaticFocusChange()
    {
        TypeAhead::start();
        QWidget window;
        auto *category = new QLineEdit, *company = new QLineEdit;
        auto *rooms = new CusNumericStepper;
        auto *save = new QPushButton("Save");
        Column{category, rooms, company, save}.attachTo(&window);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        connect(category, &QLineEdit::editingFinished, company, [company] {
            moveFocusAfterFocusChange(company, [company] { company->setFocus(Qt::TabFocusReason); });
        });
        int saveCount = 0;
        connect(save, &QPushButton::clicked, [&] { ++saveCount; });
        const auto typeInCategory = [&] {
            UserActionId::begin();
            category->setFocus();
            QTest::keyClick(window.windowHandle(), Qt::Key_C);
        };
        for (const bool waits : {false, true})
            for (auto *clicked : std::initializer_list<QWidget *>{rooms, save}) {
                auto inputPause = waits ? TypeAhead::pauseInput() : nullptr;
                typeInCategory();
                const auto clickPosition = clicked->mapTo(&window, QPoint(5, clicked->height() / 2));
                QTest::mousePress(window.windowHandle(), Qt::LeftButton, {}, clickPosition);
                QCoreApplication::processEvents();
                QTest::mouseRelease(window.windowHandle(), Qt::LeftButton, {}, clickPosition);
                inputPause.reset();
                QTRY_COMPARE(QApplication::focusWidget(), clicked);
                QTRY_VERIFY(!TypeAhead::queuesNewInput());
                QCoreApplication::processEvents();
                QCOMPARE(QApplication::focusWidget(), clicked);
            }
        QCOMPARE(saveCount, 2);
        typeInCategory();
        QTest::keyClick(category, Qt::Key_Tab);
        QTRY_VERIFY(company->hasFocus());
    }

    void fieldRulesDependOnOtherFields()
    {
        QWidget window;
        auto *market = new SuggestDataInput(SuggestCodeDescript);
        auto *from = new DateField, *to = new DateField;
        auto *days = new QLabel;
        auto *byMonth = new CheckBoxX;
        const auto periodLengthText = [](const QVariant &range) {
            return QString::number(value(range, "from").toDate().daysTo(value(range, "to").toDate()));
        };
        FieldTable fields(&window,
                          {{"market", "market", market, FieldRules{.unknownCodeError = "not a market"}},
                           {"isByMonth", "month", byMonth},
                           {"from", "from", from},
                           {"to", "to", to,
                            FieldRules{.rangeStartField = {"from", "ends before"},
                                       .isShown = [](const FieldTable &all) { return all.text("isByMonth") != u"T"; }}},
                           {{}, "days", days, FieldRules{.text = periodLengthText}}});
        Column{fields.form()}.attachTo(&window);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        const auto decemberDay = [](int day) { return QDate(2026, 12, day).startOfDay(); };
        // The record contains an old code that isn't in the list any more. It stays valid until the user edits it.
        fields.show(QVariantMap{{"market", "OLD"}, {"from", decemberDay(10)}, {"to", decemberDay(12)}});
        market->setSuggestedRecords(QVariantList{QVariantMap{{"code", "WLK"}}});
        QVERIFY(acceptsValues(fields) && !fields.isModified());
        QCOMPARE(days->text(), "2");
        QCOMPARE(to->selectableRange.rangeStart, QDate(2026, 12, 10));

        const std::pair<QDateTime, bool> endsWithValidity[] = {{decemberDay(9), false},
                                                               {decemberDay(10), true},
                                                               {decemberDay(11), true},
                                                               {QDate(3026, 12, 11).startOfDay(), false}};
        for (const auto &[end, isRight] : endsWithValidity) {
            fields.set("to", end);
            QCOMPARE(acceptsValues(fields), isRight);
        }
        fields.set("to", decemberDay(9));
        byMonth->click();
        QVERIFY2(!to->isVisible() && acceptsValues(fields), "a hidden field must not be validated");
    }

    void uneditedFieldsAreIncludedOnRequest()
    {
        QWidget window;
        FieldTable fields(&window, {{"name", "name", new QLineEdit}, {"count", "count", new CusNumericStepper}});
        fields.show(QVariantMap{{"name", "Li"}, {"count", 2}});
        QVariantMap edited, all;
        fields.writeEditsTo(edited);
        fields.writeAllFieldsTo(all);
        QCOMPARE(edited, QVariantMap());
        QCOMPARE(all, QVariantMap({{"name", "Li"}, {"count", 2}}));
    }

    void displayedValueIsSaved()
    {
        QWidget window;
        const auto createBenefitCondition = [](const char *benefit) {
            return [=](const FieldTable &form) { return form.text("gives") == benefit; };
        };
        auto *kind = new ChoiceBox({{"price", "price"}, {"share", "percent"}});
        auto *price = new NumericTextinput, *share = new NumericTextinput;
        auto *name = new QLineEdit, *room = new QLineEdit;
        auto *shift = new SuggestDataInput(SuggestCodeDescript);
        int shiftEditCount = 0;
        bool hasRoom = false;
        FieldTable fields(&window, {{"gives", "type", kind},
                                    {"rate", "price", price, FieldRules{.isShown = createBenefitCondition("price")}},
                                    {"rate", "percent", share,
                                     FieldRules{.emptyError = "no rate", .isShown = createBenefitCondition("share")}},
                                    {"name", "name", name},
                                    {"room", "room_no", room, FieldRules{.isShown = [&] { return hasRoom; }}},
                                    {"shift", "shift", shift, FieldRules{.onEdited = [&] { ++shiftEditCount; }}}});
        Column{fields.form()}.attachTo(&window);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        const QVariantMap stored{{"gives", "price"}, {"rate", 300}, {"name", "Li"}, {"room", "201"}, {"shift", "1"}};
        const auto collectEditedFields = [&] {
            QVariantMap edited;
            fields.writeEditsTo(edited);
            return edited;
        };
        const auto selectItem = [](QComboBox *box, int index) {
            box->setCurrentIndex(index);
            Q_EMIT box->activated(index);
        };
        fields.show(stored);
        hasRoom = true;
        fields.showChangesMadeOutsideForm(stored); // the user hasn't edited anything
        QCOMPARE(std::pair(room->text(), collectEditedFields()), std::pair(QString("201"), QVariantMap()));
        // The user selects a percentage instead of a price. The old value 300 was a price, and must not become a
        // percentage.
        selectItem(kind, 1);
        QCOMPARE(collectEditedFields(), QVariantMap({{"gives", "share"}, {"rate", 0}}));
        share->clear();
        QVERIFY(!acceptsValues(fields) && share->hasFocus());
        share->setText("0");
        QVERIFY(acceptsValues(fields));
        share->clear();
        fields.show(QVariantMap{{"gives", "share"}, {"rate", 0}});
        QVERIFY(acceptsValues(fields));
        fields.set("rate", {});
        QVERIFY(!acceptsValues(fields));

        // The record contains a choice that isn't offered any more. It is kept. If the record contains no choice, the
        // user has to select one.
        fields.show(QVariantMap{{"gives", "breakfast"}});
        QCOMPARE(std::pair(kind->currentText(), collectEditedFields()), std::pair(QString("breakfast"), QVariantMap()));
        fields.show(QVariantMap());
        QVERIFY(!acceptsValues(fields) && kind->hasFocus() && kind->count() == 2);

        // The user changes a value and changes it back. That counts as an edit.
        fields.show(stored);
        for (const char *typed : {"Lin", "Li"}) {
            name->setFocus();
            name->selectAll();
            QTest::keyClicks(name, typed);
            price->setFocus();
        }
        QCOMPARE(collectEditedFields(), QVariantMap({{"name", "Li"}}));

        // The list is reloaded for another day while the code is being typed.
        const auto createShiftRows = [](const char *day) {
            return QVariantList{QVariantMap{{"code", "1"}, {"descript", day}}};
        };
        shift->setSuggestedRecords(createShiftRows("Monday"));
        shift->setFocus(Qt::TabFocusReason);
        QTest::keyClicks(shift->textInput, "1");
        shift->setSuggestedRecords(createShiftRows("Tuesday"));
        QCOMPARE(shiftEditCount, 0);
        name->setFocus();
        QCOMPARE(shiftEditCount, 1);
    }

    void concurrentChangesAreMergedOrConfirmed()
    {
        QVariantMap serverRecord{{"id", 7}, {"name", "Li"}, {"count", 2}, {"isHalt", ""}}; // an empty value equals "F"
        QVariantMap changesBeforeSend; // changed on the server after the program has fetched the record
        int sendCount = 0;
        const RecordStore<QVariantMap> store{
            .find = [&](const QVariantMap &, const auto &now) { now(serverRecord); },
            .update =
                [&](const QVariantMap &now, const RecordStore<QVariantMap>::SaveCallback &saved) {
                    if (!changesBeforeSend.isEmpty()) {
                        serverRecord.insert(std::exchange(changesBeforeSend, {}));
                        return saved.failureCallback()(Fault{.kind = Fault::UnexpectedServerError});
                    }
                    serverRecord = now;
                    ++sendCount;
                    saved();
                }};
        QWidget window;
        auto *name = new QLineEdit;
        auto *count = new CusNumericStepper;
        auto *halted = new CheckBoxX;
        FieldTable fields(&window, {{"name", "name", name}, {"count", "count", count}, {"isHalt", nullptr, halted}});
        Column{fields.form()}.attachTo(&window);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        int saveCount = 0;
        const auto submitAndCountSaves = [&] {
            store.save({&fields}, {&window, [&](const QVariantMap &now) {
                                       fields.show(now);
                                       ++saveCount;
                                   }});
        };
        const auto answerConflict = [&](const char *key) {
            auto *question = window.findChild<TheAlert *>();
            QVERIFY(question);
            QTRY_VERIFY(!question->visibleRegion().isEmpty());
            QTest::qWait(50);
            for (auto *button : question->findChildren<QPushButton *>())
                if (button->text() == Language::text(key))
                    button->click();
            QTRY_VERIFY(!window.findChild<TheAlert *>());
        };
        fields.show(serverRecord);
        submitAndCountSaves();
        QCOMPARE(std::pair(saveCount, sendCount), std::pair(1, 0));

        name->setText("Lee");
        halted->click();
        serverRecord["count"] = 3;
        submitAndCountSaves();
        QCOMPARE(serverRecord, QVariantMap({{"id", 7}, {"name", "Lee"}, {"count", 3}, {"isHalt", "T"}}));
        QCOMPARE(fields.value("count"), 3);

        // "No" takes over the colleague's value in this field, and keeps the other edits.
        name->setText("Leigh");
        count->setValue(4);
        serverRecord["name"] = "Lin";
        submitAndCountSaves();
        answerConflict("noLabel");
        QCOMPARE(std::pair(name->text(), sendCount), std::pair(QString("Lin"), 1));
        QVERIFY(currentToast());
        submitAndCountSaves();
        QVERIFY(!currentToast());
        QCOMPARE(serverRecord, QVariantMap({{"id", 7}, {"name", "Lin"}, {"count", 4}, {"isHalt", "T"}}));
        name->setText("Leigh");
        serverRecord["name"] = "Linda";
        submitAndCountSaves();
        serverRecord["count"] = 5; // while the question is open
        answerConflict("yesLabel");
        QCOMPARE(serverRecord["name"].toString() + ' ' + serverRecord["count"].toString(), "Leigh 5");

        store.modify(serverRecord, [](QVariantMap &now) { now["isHalt"] = "T"; }, {&window, [&] { ++saveCount; }});
        QCOMPARE(std::pair(saveCount, sendCount), std::pair(5, 3));

        // The server refuses to save the record. If a colleague has just saved it, or a part of it, the edits are
        // merged with these changes and sent again. Otherwise, the error is reported.
        int failureCount = 0;
        const ActionCallScope action(Callback<Fault>(&window, [&](const Fault &) { ++failureCount; }));
        name->setText("Lea");
        const QVariantMap changedPart{{"modifyUser", "WANG"}, {"modifyDatetime", "2026-05-01"}};
        changesBeforeSend = {{"count", 9}, {"part", changedPart}};
        submitAndCountSaves();
        QCOMPARE(serverRecord["name"].toString() + ' ' + serverRecord["count"].toString(), "Lea 9");
        name->setText("Leo");
        changesBeforeSend = {{"count", 9}};
        submitAndCountSaves();
        QCOMPARE(std::pair(saveCount, failureCount), std::pair(6, 1));
    }

    void saveWaitsForPendingUpdates()
    {
        QWidget window;
        std::optional<SuggestedRecordsCallback> pendingSellerList;
        std::optional<CallContext> pendingIdLookup; // simulates a pending call of the field's rule
        auto *seller = new SuggestDataInput(
            SuggestCodeDescript, [&](const SuggestedRecordsCallback &answer) { pendingSellerList = answer; });
        auto *idNo = new QLineEdit;
        FieldTable fields(&window, {{"seller", "sales_man", seller},
                                    {"idNo", "id_no", idNo, FieldRules{.onEdited = [&] { pendingIdLookup.emplace(); }}},
                                    {"sex", "sex", new QLineEdit}});
        Column{fields.form()}.attachTo(&window);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        QVariantMap savedValues;
        const auto submitForm = [&] {
            for (int press = 0; press < 2; ++press)
                FieldTable::submit<QVariantMap>({&fields},
                                                {&window, [&](const QVariantMap &, const QVariantMap &typed) {
                                                     QVERIFY(savedValues.isEmpty());
                                                     savedValues = typed;
                                                 }});
            QVERIFY(savedValues.isEmpty() && Service::hasBlockingCalls());
        };
        const auto typeSellerCode = [&](const char *typed) {
            seller->setFocus(Qt::TabFocusReason);
            QTest::keyClicks(QApplication::focusWidget(), typed);
            idNo->setFocus(Qt::TabFocusReason);
            submitForm();
            (*pendingSellerList)(QVariantList{QVariantMap{{"code", "LI"}}});
            QTRY_VERIFY(!Service::hasBlockingCalls());
        };
        fields.show(QVariantMap{{"id", 1}});
        typeSellerCode("zz");
        QVERIFY(seller->textInput->hasFocus() && savedValues.isEmpty());
        seller->invalidateSuggestedRecords();
        typeSellerCode("li");
        QCOMPARE(std::exchange(savedValues, {})["seller"], "LI");
        // A stored code can't be checked before its list is loaded.
        fields.show(QVariantMap{{"id", 1}});
        seller->invalidateSuggestedRecords();
        fields.show(QVariantMap{{"id", 1}, {"seller", "LI"}});
        submitForm();
        (*pendingSellerList)(QVariantList{QVariantMap{{"code", "LI"}}});
        QTRY_VERIFY(!Service::hasBlockingCalls());
        QVERIFY(!std::exchange(savedValues, {}).isEmpty());
        fields.show(QVariantMap{{"id", 1}});

        const std::pair<const char *, std::function<void()>> eventsBeforeReply[] = {
            {"1985", [&] { fields.set("sex", "F"); }},
            {"1986", [&] { TheAlert::show("Known already"); }},
            {"1987",
             [&] {
                 fields.show(QVariantMap{{"id", 2}});
             }},
        };
        for (const auto &[typed, answer] : eventsBeforeReply) {
            idNo->setFocus(Qt::TabFocusReason);
            idNo->selectAll();
            QTest::keyClicks(idNo, typed); // the field keeps the focus
            submitForm();
            answer();
            pendingIdLookup.reset();
            QTRY_VERIFY(!Service::hasBlockingCalls());
            QCOMPARE(savedValues["sex"], QByteArrayView(typed) == "1985" ? QVariant("F") : QVariant());
            savedValues.clear();
        }
    }

    // The click on the button also leaves the invalid field, which then shows its former value.
    void valueRejectedBySaveClickIsNotSaved()
    {
        TypeAhead::start();
        QWidget window;
        auto *seller = new SuggestDataInput(SuggestCodeDescript, [] {
            return SuggestedRecords(QVariantList{QVariantMap{{"code", "LI"}}});
        });
        auto *day = new DateField;
        auto *rooms = new CusNumericStepper(2, 9);
        FieldTable fields(&window, {{"seller", "sales_man", seller}, {"day", "date", day}, {"rooms", "count", rooms}});
        int saveCount = 0;
        auto *save = createPushButton("save", &window, [&] { saveCount += acceptsValues(fields); });
        Column{fields.form(), save}.attachTo(&window);
        window.resize(600, 500);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        fields.show(QVariantMap{{"seller", "LI"}, {"rooms", 3}});
        const auto clickSave = [&] {
            QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, save->geometry().center());
        };
        const std::pair<QWidget *, const char *> invalidInputs[] = {{seller, "zz"}, {day, "2026"}, {rooms, "1"}};
        for (const auto &[field, text] : invalidInputs) {
            saveCount = 0;
            UserActionId::begin();
            field->setFocus(Qt::TabFocusReason);
            QTest::keyClicks(QApplication::focusWidget(), text);
            clickSave();
            QVERIFY2(saveCount == 0 && field->hasFocus() && field->property("error").toBool(), text);
            clickSave();
            QCOMPARE(saveCount, field != rooms); // an invalid number stays in the field
        }
    }

    // The question about the card holder only appears after the field has lost the focus.
    void saveWaitsForCardLookup()
    {
        QWidget window;
        auto *card = new MemberCardNumberInput;
        Column{card}.attachTo(&window);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        bool opensCardSearch = true, isSubmitted = false;
        connect(card, &MemberCardNumberInput::fieldLeft, &window, [&] {
            if (std::exchange(opensCardSearch, false))
                TheAlert::show("Used by the holder?");
        });
        for (const bool isSaved : {false, true}) {
            card->setFocus();
            QTest::keyClicks(card, "8");
            FieldTable::finishEdits(&window, {&window, [&] { isSubmitted = true; }});
            QVERIFY(!isSubmitted);
            QTRY_VERIFY(!Service::hasBlockingCalls());
            QCOMPARE(isSubmitted, isSaved);
            delete window.findChild<TheAlert *>();
        }
    }

    void pendingRequestOfDeletedFieldDoesNotDelaySave()
    {
        QWidget window;
        auto *field = new QLineEdit(&window);
        const auto pendingRequest = createSubmitDelayToken(field);
        delete field;
        bool isSubmitted = false;
        FieldTable::finishEdits(&window, {&window, [&] { isSubmitted = true; }});
        QTRY_VERIFY(isSubmitted);
    }

    void calendarKeepsOkVisible()
    {
        QWidget window;
        window.resize(1024, 700);
        Column{new QLineEdit, new QLineEdit, stretch}.attachTo(&window);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        auto *from = new DateField, *to = new DateField;
        auto *dialog = new FormDialog("wakeup", QVariantMap(), {{"from", "from", from}, {"to", "to", to}},
                                      [](const QVariantMap &, const CompletionHandler &done) { done(); });
        dialog->open();
        const auto areaInWindow = [&](QWidget *widget) {
            return QRect(widget->mapTo(&window, QPoint()), widget->size());
        };
        for (auto *field : {from, to}) {
            field->setFocus(Qt::TabFocusReason);
            QVERIFY(field->isDropDownOpen());
            for (auto *pad : window.findChildren<DatePad *>())
                if (pad->isVisible())
                    QVERIFY(!areaInWindow(pad).intersects(areaInWindow(dialog->defaultButton())));
        }
    }

    // Long texts are, for example, the release notes of a new version.
    void textGrowsThenScrolls()
    {
        auto *text = new QLabel;
        text->setWordWrap(true);
        auto *area = makeFittingScrollArea(text);
        QWidget window;
        window.setFixedSize(300, 100);
        Column{noMargin, area, stretch}.attachTo(&window);
        window.show();
        const auto line = text->fontMetrics().lineSpacing();
        for (const auto &[lines, shown] : {std::pair(1, 1), {3, 3}, {1, 1}}) {
            text->setText(QStringList(lines, "Faster").join('\n'));
            QTRY_COMPARE(area->height() / line, shown);
            QCOMPARE(area->verticalScrollBar()->maximum(), 0);
        }
        text->setText(QString("Faster folios ").repeated(100));
        QTRY_COMPARE(area->height(), 100);
        QVERIFY(area->verticalScrollBar()->maximum() > 100);
    }

    // The size hint of the note is two lines high, although its text needs only one.
    void noteAboveFieldsAddsNoScrollBar()
    {
        auto *note = new QLabel("You can view these codes, but not change them.");
        note->setWordWrap(true);
        auto *form = new QWidget;
        FieldTable fields(nullptr,
                          {{"", nullptr, note, FieldRules{.takesWholeRow = true}}, {"code", "code", new QLineEdit}});
        fields.form(1).attachTo(form);
        auto *area = makeFittingScrollArea(form);
        QWidget window;
        window.setFixedSize(600, 400);
        Column{noMargin, {area, 1}, {stretch, 0}}.attachTo(&window);
        window.show();
        QTRY_VERIFY(area->height() < 200);
        QCOMPARE(area->verticalScrollBar()->maximum(), 0);
        window.setFixedHeight(form->heightForWidth(600));
        QTRY_COMPARE(area->height(), window.height());
        QCOMPARE(area->verticalScrollBar()->maximum(), 0);
    }

    void scrollWheelDoesNotChangeValues()
    {
        Theme::apply(*qApp);
        QWidget window;
        auto *choice = new ChoiceBox({{"a", "a"}, {"b", "b"}});
        auto *count = new CusNumericStepper;
        Column{new QLineEdit, choice, count}.attachTo(&window);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        const auto turnWheelOver = [](QWidget *widget) {
            QWheelEvent event(widget->rect().center(), widget->mapToGlobal(widget->rect().center()), {}, {0, -120}, {},
                              {}, Qt::NoScrollPhase, false);
            QCoreApplication::sendEvent(widget, &event);
        };
        turnWheelOver(choice);
        turnWheelOver(count);
        QCOMPARE(choice->value(), "a");
        QCOMPARE(count->value(), 0);
        choice->setFocus();
        turnWheelOver(choice);
        QCOMPARE(choice->value(), "b");
    }

    void onlyInnermostDefaultButtonIsHighlighted()
    {
        OCContainer screen;
        auto *save = new QPushButton, *ok = new QPushButton;
        auto *tile = new OCContainer;
        save->setDefault(true);
        tile->setDefaultButton(ok);
        Column{ok}.attachTo(tile);
        Column{save, tile}.attachTo(&screen);
        tile->hide();
        screen.show();
        for (const bool isOpen : {true, false, true}) {
            tile->setVisible(isOpen);
            QCOMPARE(save->isDefault(), !isOpen);
        }
    }

    void typedValueOverridesLateReply()
    {
        QWidget window;
        auto *market = new SuggestDataInput(SuggestCodeDescript);
        auto *nights = new CusNumericStepper;
        auto *fields = new FieldTable(&window, {{"market", "market_colon", market}, {"nights", "nights", nights}});
        const QSignalSpy edited(fields, &FieldTable::edited);
        Column{fields->form()}.attachTo(&window);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        QVariantMap stay{{"market", "WLK"}, {"nights", 1}};
        fields->show(stay);
        market->setSuggestedRecords(QVariantList{QVariantMap{{"code", "CORP"}}, QVariantMap{{"code", "WLK"}}});
        market->setFocus(Qt::TabFocusReason);
        QTest::keyClicks(QApplication::focusWidget(), "CO");
        stay = {{"market", "OTA"}, {"nights", 2}};
        fields->showChangesMadeOutsideForm(stay);
        QCOMPARE(nights->value(), 2);
        QTest::keyClicks(QApplication::focusWidget(), "RP");
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
        fields->writeEditsTo(stay);
        QCOMPARE(stay["market"].toString(), "CORP");
        QCOMPARE(edited.size(), 1);
        // The user types the same value that the field had before the reply. It is kept nevertheless.
        market->setFocus(Qt::TabFocusReason);
        QTest::keyClicks(QApplication::focusWidget(), "COR");
        stay["market"] = "OTA";
        fields->showChangesMadeOutsideForm(stay);
        QTest::keyClicks(QApplication::focusWidget(), "P");
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
        fields->writeEditsTo(stay);
        QCOMPARE(stay["market"].toString(), "CORP");
    }

    void fieldUnlocksAfterLastLockIsRemoved()
    {
        QWidget window;
        QList<QWidget *> controls{new QLineEdit, new SuggestDataInput(SuggestCodeDescript), new DateTimeField,
                                  new QPushButton};
        for (auto *control : controls) {
            const auto isUnlocked = [control] {
                return control->isEnabled() && !control->property("readOnly").toBool();
            };
            setLocked(control, "card");
            setLocked(control, "card");
            setLocked(control, "noPermission");
            setLocked(control, "card", false);
            QVERIFY(isLocked(control) && !isUnlocked());
            setLocked(control, "noPermission", false);
            QVERIFY(!isLocked(control) && isUnlocked());
            delete control;
        }
    }

    void tabSkipsLockedFields()
    {
        QWidget window;
        auto *first = new QLineEdit, *last = new QLineEdit;
        auto *day = new DateTimeField;
        auto *nights = new CusNumericStepper;
        auto *remark = new TextAreaCanEnter;
        Column{first, day, nights, remark, last}.attachTo(&window);
        for (auto *control : std::initializer_list<QWidget *>{day, nights, remark})
            setLocked(control, "arrived");
        setTabOrderByLayout(&window); // as after adding a field later
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        first->setFocus();
        QTest::keyClick(first, Qt::Key_Tab);
        QVERIFY(last->hasFocus());
        setLocked(nights, "arrived", false);
        QTest::keyClick(last, Qt::Key_Backtab);
        QVERIFY(nights->hasFocus());
        setLocked(day->ddf, "arranged");
        setLocked(day, "arrived", false);
        QTest::keyClick(nights, Qt::Key_Backtab);
        QVERIFY(day->tf->isAncestorOf(QApplication::focusWidget())); // only the time can be edited
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Backtab);
        QVERIFY(first->hasFocus() && day->ddf->isReadOnly());
    }

    // A group of fields may have a focus proxy that isn't its first field.
    void tabWrapsToFirstField()
    {
        struct Window : QWidget
        {
            bool focusNextPrevChild(bool next) override
            {
                focusNextWidget(this, next);
                return true;
            }
        } window;
        auto *name = new QLineEdit, *amount = new QLineEdit, *remark = new QLineEdit;
        auto *code = new SuggestDataInput(SuggestCodeDescript);
        auto *payment = new QWidget;
        Column{amount, code}.attachTo(payment);
        Column{name, payment, remark}.attachTo(&window);
        payment->setFocusProxy(code);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        const QList<QWidget *> tabOrder{name, amount, code->textInput, remark, name};
        name->setFocus();
        for (int i = 1; i < tabOrder.size(); ++i) {
            QTest::keyClick(tabOrder[i - 1], Qt::Key_Tab);
            QCOMPARE(QApplication::focusWidget(), tabOrder[i]);
        }
        for (int i = int(tabOrder.size()) - 2; i >= 0; --i) {
            QTest::keyClick(tabOrder[i + 1], Qt::Key_Backtab);
            QCOMPARE(QApplication::focusWidget(), tabOrder[i]);
        }
    }

    void captionHidesWithAllItsFields()
    {
        QWidget window;
        bool isUpgrade = false;
        const FieldRules rules{.isShown = [&] { return isUpgrade; }};
        auto rulesBesideCaption = rules;
        rulesBesideCaption.isBesidePreviousField = true;
        auto *fields = new FieldTable(
            &window, {{"", "price", new QLineEdit, rules}, {"", "to", new QPushButton, rulesBesideCaption}});
        Column{fields->form()}.attachTo(&window);
        fields->updateVisibility();
        window.show();
        const auto captions = window.findChildren<QLabel *>();
        QCOMPARE(captions.size(), 2);
        for (const auto *caption : captions)
            QTRY_VERIFY(!caption->isVisible());
        isUpgrade = true;
        fields->updateVisibility();
        for (const auto *caption : captions)
            QTRY_VERIFY(caption->isVisible());
    }

    void focusedFieldIsNamedAfterItsCaption()
    {
        const FieldRules beside{.isBesidePreviousField = true};
        const QWidgetList controls{new DateField, new QLineEdit, new DateField, new CusNumericStepper};
        const FieldTable fields(this, {{"", "Arrival:", controls[0]},
                                       {"", "", controls[1], beside},
                                       {"", "Departure:", controls[2], beside},
                                       {"", "Nights:", controls[3]}});
        QStringList names;
        for (const auto *control : controls)
            names << (control->focusProxy() ? control->focusProxy() : control)->accessibleName();
        QCOMPARE(names, QStringList({"Arrival", "Arrival", "Departure", "Nights"}));
    }

    void dialogClosesAfterSuccessfulCall()
    {
        QWidget window;
        window.resize(600, 400);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        auto *count = new NumericTextinput({.floatFigure = 0});
        QList<int> sentCounts;
        Callback<Num> pendingAnswer;
        bool closed = false;
        QPointer<FormDialog> dialog =
            new FormDialog("wakeup", QVariantMap{{"count", 2}},
                           {{"remark", "remark", new QLineEdit}, {"count", "count", count, {.check = required("no")}}},
                           [&](const QVariantMap &row, const CompletionHandler &done) {
                               QCOMPARE(row["remark"], QVariant(QString(""))); // an unedited text is empty, not null
                               QVERIFY(!row["remark"].toString().isNull());
                               sentCounts << row["count"].toInt();
                               pendingAnswer = done;
                           });
        dialog->open({&window, [&] { closed = true; }});
        count->setFocus(Qt::TabFocusReason);
        for (const auto *invalid : {"0", "-"}) {
            QTest::keyClicks(count, invalid);
            QTest::keyClick(count, Qt::Key_Return);
            QVERIFY(sentCounts.isEmpty() && count->hasFocus());
        }
        QTest::keyClicks(count, "3");
        QTest::keyClick(count, Qt::Key_Return);
        QCOMPARE(sentCounts, QList<int>{3});
        QVERIFY(dialog->isOpen() && !closed);
        pendingAnswer(1);
        QVERIFY(!dialog->isOpen() && closed);
    }

    void cancelledDialogChangesNothing_data()
    {
        QTest::addColumn<QString>("trigger");
        for (const auto *trigger : {"Esc", "Cancel", "cross"})
            QTest::addRow("%s", trigger) << trigger;
    }
    void cancelledDialogChangesNothing()
    {
        QFETCH(QString, trigger);
        QWidget window;
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        bool isDone = false;
        auto *dialog = new FormDialog("wakeup", QVariantMap(), {{"room", "rmno", new QLineEdit}},
                                      [](const QVariantMap &, const CompletionHandler &done) { done(); });
        const QSignalSpy cancelled(dialog, &FormDialog::cancelled);
        dialog->open({&window, [&] { isDone = true; }});
        const auto press = [](QAbstractButton *button) { QTest::mouseClick(button, Qt::LeftButton); };
        if (trigger == "Esc")
            QTest::keyClick(window.focusWidget(), Qt::Key_Escape);
        else if (trigger == "Cancel")
            press(dialog->content()->findChildren<QPushButton *>().last());
        else
            press(dialog->findChild<QToolButton *>());
        QVERIFY(!dialog->isOpen() && !isDone);
        QCOMPARE(cancelled.count(), 1);
    }

    void discardingLongTextNeedsConfirmation()
    {
        QWidget window;
        window.resize(600, 400);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        QList<FormField> fields;
        for (const auto *name : {"code", "name", "phone", "remark"})
            fields.append({name, name, new QLineEdit});
        auto *dialog =
            new FormDialog("wakeup", QVariantMap(), fields, [](const QVariantMap &, const CompletionHandler &) {});
        dialog->open();
        for (const auto &field : fields)
            QTest::keyClicks(field.control, "x");
        QTest::keyClick(window.focusWidget(), Qt::Key_Escape);
        auto *question = window.findChild<TheAlert *>();
        QVERIFY(question && dialog->isOpen());
        for (auto *button : question->findChildren<QPushButton *>())
            if (button->text() == Language::text("tray_give_up"))
                button->click();
        QVERIFY(!dialog->isOpen());
    }

    void dialogFitsCaptionsInEveryFontSize()
    {
        for (const double scale : {1.07, 1.13, 1.2, 1.}) {
            Theme::setScaleFactor(scale);
            QWidget dialog;
            auto *caption = new QLabel("A caption that is rather long");
            FullWidthForm{useWidgetAsCaption(caption), new QLineEdit}.attachTo(&dialog);
            dialog.show();
            dialog.resize(dialog.sizeHint());
            QVERIFY2(caption->width() >= caption->sizeHint().width(), qPrintable(QString::number(scale)));
        }
    }
};

QTEST_MAIN(FormTest)
#include "form.moc"
