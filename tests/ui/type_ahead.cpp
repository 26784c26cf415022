#include "ui/input/type_ahead.h"

#include "base/user_action.h"
#include "ui/fields/amount_inputs.h"
#include "ui/fields/inputs.h"
#include "ui/forms/form_dialog.h"
#include "ui/forms/layout.h"
#include "ui/grids/grid.h"
#include "ui/grids/sheet_table.h"
#include "ui/input/double_click_filter.h"
#include "ui/input/shortcut.h"
#include "ui/panels/drop_down.h"
#include "ui/panels/the_alert.h"
#include "ui/panels/toast.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QInputMethodEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QStandardItemModel>
#include <QTest>

class TypeAheadTest : public QObject
{
    Q_OBJECT

    static bool showWithFocus(QWidget &window, QWidget &field)
    {
        TypeAhead::start();
        Column{&field}.attachTo(&window);
        window.show();
        field.setFocus();
        return QTest::qWaitForWindowActive(&window);
    }

    // Longer than within a text.
    static void waitForTypingPause() { QTest::qWait(1600); }

private Q_SLOTS:
    // The program goes on to an amount while a guest's number is still being typed.
    void textIsNotContinuedInAmountField_data()
    {
        QTest::addColumn<int>("key");
        QTest::addColumn<QString>("amount");
        QTest::addRow("digits") << int(Qt::Key_3) << "7.00";
        QTest::addRow("capital") << int(Qt::Key_Shift) << "7.00";
        QTest::addRow("correction") << int(Qt::Key_Backspace) << "7.00";
        QTest::addRow("another text") << int(Qt::Key_Return) << "12";
    }
    void textIsNotContinuedInAmountField()
    {
        TypeAhead::start();
        QWidget window;
        QLineEdit number;
        NumericTextinput amount;
        amount.setValue(7);
        Column{&number, &amount}.attachTo(&window);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        number.setFocus();
        QTest::keyClick(&number, Qt::Key_Tab); // where the row before this one ended
        number.setFocus();
        QTest::keyClicks(&number, "P55");
        amount.setFocus(Qt::TabFocusReason);
        QFETCH(int, key);
        QTest::keyClick(&amount, Qt::Key(key));
        QTest::keyClicks(&amount, "12");
        QTEST(amount.text(), "amount");
        QCOMPARE(number.text(), "P55");
    }

    // The guest shows the phone while the cursor still stands in the amount, or before the form is there.
    void scannedCodeIsNotTypedAsAmount_data()
    {
        QTest::addColumn<bool>("hasCode");
        QTest::addColumn<bool>("waits");
        QTest::addColumn<QString>("typed");
        QTest::addColumn<QString>("amount");
        const QString code = "281234567890123456";
        QTest::addRow("beside the field for codes") << true << false << code << "200.00";
        QTest::addRow("before it is there") << true << true << code << "200.00";
        QTest::addRow("without such a field") << false << false << code << "200.00";
        QTest::addRow("twice") << true << true << code + '\n' + code << "200.00";
        QTest::addRow("an amount") << true << false << "123456.78"
                                   << "123456.78";
    }
    void scannedCodeIsNotTypedAsAmount()
    {
        QFETCH(bool, hasCode);
        QFETCH(bool, waits);
        QFETCH(QString, typed);
        QWidget window;
        NumericTextinput amount;
        QLineEdit code;
        QVERIFY(showWithFocus(window, amount));
        window.layout()->addWidget(&code);
        code.setVisible(hasCode && !waits);
        TypeAhead::acceptScannedCodes(&code);
        amount.setValue(200);
        amount.selectAll();
        int entered = 0;
        connect(&code, &QLineEdit::returnPressed, &window, [&] { ++entered; });
        connect(&amount, &QLineEdit::returnPressed, &window, [&] { entered += 10; });
        auto underWay = waits ? TypeAhead::pause() : nullptr;
        for (const auto key : typed)
            QTest::keyClick(window.windowHandle(), key == '\n' ? Qt::Key_Return : Qt::Key(key.unicode()));
        QTest::keyClick(window.windowHandle(), Qt::Key_Return);
        code.setVisible(hasCode);
        underWay.reset();
        const bool isCode = typed.size() > 10;
        QTRY_COMPARE(entered, !isCode ? 10 : hasCode ? 1 + int(typed.count('\n')) : 0);
        QTEST(amount.text(), "amount");
        QCOMPARE(code.text(), isCode && hasCode ? typed.section('\n', 0, 0) : QString());
        waitForTypingPause();
    }

    void invalidKeysAfterScannedCodeAreDiscarded()
    {
        QWidget window;
        NumericTextinput amount;
        QVERIFY(showWithFocus(window, amount));
        for (const char key : QByteArrayView("38o281234567890123456"))
            QTest::keyClick(window.windowHandle(), key);
        QTRY_COMPARE(amount.text(), "38o");
        QVERIFY(!amount.amount());
        waitForTypingPause();
    }

    void scannedCodeIsNotTypedAsCount()
    {
        QWidget window;
        CusNumericStepper copies;
        QLineEdit code;
        QVERIFY(showWithFocus(window, copies));
        window.layout()->addWidget(&code);
        TypeAhead::acceptScannedCodes(&code, &copies);
        for (const char key : QByteArrayView("281234567890123456"))
            QTest::keyClick(window.windowHandle(), key);
        QTRY_COMPARE(code.text(), "281234567890123456");
        QCOMPARE(copies.value(), 0);
        waitForTypingPause();
    }

    void scannedCodeIsNotTypedInSheet()
    {
        QStandardItemModel prices(2, 1);
        QWidget window;
        prices.setData(prices.index(0, 0), 388);
        auto *sheet = new SheetTable(&prices);
        Column{sheet}.attachTo(&window);
        TypeAhead::start();
        window.show();
        sheet->setFocus();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        sheet->setCurrentIndex(prices.index(0, 0));
        const auto type = [&](QByteArrayView keys) {
            for (const char key : keys)
                QTest::keyClick(window.windowHandle(), key);
            waitForTypingPause();
        };
        type("6901234567892\r");
        QCOMPARE(prices.index(0, 0).data(), 388);
        type("420\r"); // goes on where it was
        QCOMPARE(prices.index(0, 0).data().toDouble(), 420.);
    }

    // Elsewhere it is a number like any other.
    void scannedNumberIsQueued()
    {
        QWidget window;
        QLineEdit number;
        QVERIFY(showWithFocus(window, number));
        auto underWay = TypeAhead::pause();
        for (const char key : QByteArrayView("99010119920630044X"))
            QTest::keyClick(window.windowHandle(), key);
        underWay.reset();
        QTRY_COMPARE(number.text(), "99010119920630044X");
        waitForTypingPause();
    }

    // Letters of some keyboards come without a name for their key.
    void lettersWithoutKeyCodeAreQueued()
    {
        QWidget window;
        QLineEdit name;
        QVERIFY(showWithFocus(window, name));
        const auto type = [&](const QString &text) {
            for (const QChar letter : text)
                QTest::sendKeyEvent(QTest::Click, window.windowHandle(), Qt::Key_unknown, letter, Qt::NoModifier);
        };
        type("Bo");
        auto underWay = TypeAhead::pause();
        type(" Baker");
        underWay.reset();
        QTRY_COMPARE(name.text(), "Bo Baker");
    }

    // Impatience: the order is under way, and the next screen gives the key another meaning.
    void repeatedShortcutRunsOnce()
    {
        QWidget window;
        QLineEdit name;
        QVERIFY(showWithFocus(window, name));
        int orders = 0;
        std::shared_ptr<void> underWay;
        bindShortcut(&window, Qt::ALT | Qt::Key_S, [&] {
            ++orders;
            underWay = TypeAhead::pause();
        });
        const auto press = [&](const char *keys) {
            for (const char key : QByteArrayView(keys))
                QTest::keyClick(window.windowHandle(), key, key == 'S' ? Qt::AltModifier : Qt::NoModifier);
        };
        press("SS");
        underWay.reset();
        press("a");
        QTRY_COMPARE(name.text(), "a");
        QCOMPARE(orders, 1);
        press("SbS"); // what was typed in between is to be saved, too
        underWay.reset();
        QTRY_COMPARE(orders, 3);
        QCOMPARE(name.text(), "ab");
        press("cSSd"); // all of it waits
        underWay.reset();
        QTRY_COMPARE(orders, 4);
        underWay.reset();
        QTRY_COMPARE(name.text(), "abcd");
        QCOMPARE(orders, 4);
        QTest::keyClick(window.windowHandle(), Qt::Key_X, Qt::AltModifier);
        QCOMPARE(name.text(), "abcd");
        waitForTypingPause();
    }

    // Where the choice asks the hotel for something, such as other rows of a list.
    void enterThatSelectsPressesNoButton()
    {
        TypeAhead::start();
        QDialog form;
        QComboBox choice;
        choice.addItems({"out", "back"});
        QPushButton ok;
        ok.setDefault(true);
        Column{&choice, &ok}.attachTo(&form);
        form.show();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        int pressed = 0;
        connect(&ok, &QPushButton::clicked, &form, [&] { ++pressed; });
        std::shared_ptr<void> asked;
        connect(&choice, &QComboBox::activated, &form, [&] { asked = TypeAhead::pause(); });
        choice.showPopup();
        for (const auto key : {Qt::Key_Down, Qt::Key_Return})
            QTest::keyClick(QGuiApplication::focusWindow(), key);
        QCOMPARE(choice.currentText(), "back");
        QTest::keyClick(form.windowHandle(), Qt::Key_Up);
        asked.reset();
        QTRY_COMPARE(choice.currentText(), "out");
        QCOMPARE(pressed, 0);
    }

    // A question is no form: nobody has read it yet.
    void queuedKeysGoToOpenedForm()
    {
        QWidget window;
        QLineEdit below;
        QVERIFY(showWithFocus(window, below));
        QPointer<QLineEdit> name = new QLineEdit;
        QPointer<FormDialog> form;
        bool isAnswered = false;
        bindShortcut(&window, Qt::ALT | Qt::Key_N, [&] {
            form = new FormDialog("name", QVariantMap(), {{"name", "name", name}},
                                  [](const QVariantMap &, const CompletionHandler &) {});
            form->open();
        });
        bindShortcut(&window, Qt::ALT | Qt::Key_Q, [&] {
            TheAlert::confirm("Sure?", {&window, [&] { isAnswered = true; }});
        });
        const auto press = [&](Qt::Key order, Qt::Key next) {
            const auto underWay = TypeAhead::pause();
            QTest::keyClick(window.windowHandle(), order, Qt::AltModifier);
            QTest::keyClick(window.windowHandle(), next);
        };
        press(Qt::Key_N, Qt::Key_A);
        QTRY_VERIFY(name && name->text() == "a");
        form->close(false);
        press(Qt::Key_Q, Qt::Key_Return);
        QTest::qWait(50);
        QVERIFY(!isAnswered);
        TheAlert::closeAll();
        waitForTypingPause();
    }

    // "Post charge" was off, and the amount behind it paid money back.
    void rejectedShortcutDiscardsFollowingKeys()
    {
        QWidget window;
        auto *form = new QLineEdit, *amount = new QLineEdit;
        auto *charge = new QPushButton("Post charge");
        TypeAhead::start();
        TypeAhead::guardAmountField(amount);
        Column{form, amount, charge}.attachTo(&window);
        window.show();
        form->setFocus();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        int posted = 0;
        bindShortcut(charge, Qt::ALT | Qt::Key_E);
        connect(charge, &QPushButton::clicked, &window, [&] { ++posted; });
        bindShortcut(&window, Qt::Key_F1, [&] { form->setFocus(); });
        bool isLeft = false;
        bindShortcut(&window, Qt::Key_Escape, [&] { isLeft = true; });
        const auto press = [&](int key, Qt::KeyboardModifiers modifiers = {}) {
            QTest::keyClick(window.windowHandle(), Qt::Key(key), modifiers);
        };
        const auto typeOn = [&] {
            for (const int key : {Qt::Key_4, Qt::Key_0, Qt::Key_Return})
                press(key);
            press(Qt::Key_E, Qt::AltModifier);
        };
        const auto says = [&](const QString &text) {
            const auto labels = window.findChildren<QLabel *>();
            return std::any_of(labels.begin(), labels.end(),
                               [&](const QLabel *label) { return label->text().contains(text); });
        };
        const std::pair<const char *, std::function<void()>> ways[] = {
            {"a button that is off",
             [&] {
                 charge->setEnabled(false);
                 press(Qt::Key_E, Qt::AltModifier);
                 QVERIFY(says("Post charge"));
                 charge->setEnabled(true);
             }},
            {"no such key", [&] { press(Qt::Key_K, Qt::AltModifier); }},
            {"an amount that was refused", [&] { rejectField(amount, "enter_amount"); }}};
        for (const auto &[name, refuse] : ways) {
            refuse();
            typeOn();
            QVERIFY2(form->text().isEmpty() && amount->text().isEmpty() && posted == 0, name);
            waitForTypingPause();
            press(Qt::Key_F1); // what is begun next isn't refused with it
            press(Qt::Key_7);
            QVERIFY2(form->text() == "7" && !currentToast(), name);
            form->clear();
            amount->clear();
            form->setFocus();
            refuse();
            press(Qt::Key_Escape); // ends what it always ends, and the refusal with it
            press(Qt::Key_7);
            QVERIFY2(std::exchange(isLeft, false) && form->text() + amount->text() == "7", name);
            form->clear();
            amount->clear();
            form->setFocus();
        }
    }

    // Nobody knows what the number behind it was meant for.
    void rejectedKeyDiscardsRestOfNumber()
    {
        QWidget window;
        NumericTextinput amount;
        QVERIFY(showWithFocus(window, amount));
        const auto press = [&](const char *keys) {
            for (const char key : QByteArrayView(keys))
                QTest::keyClick(window.windowHandle(), key, key == 'K' ? Qt::AltModifier : Qt::NoModifier);
        };
        press("35K");
        waitForTypingPause();
        press("706");
        QCOMPARE(amount.text(), "35 706");
        QVERIFY(!fieldError(&amount).isEmpty());
        for (const auto &begin : {std::function([&] { amount.clear(); }), {[&] { amount.selectAll(); }}}) {
            begin();
            press("K");
            waitForTypingPause();
            press("706");
            QCOMPARE(amount.text(), "706");
        }
        // Who selects all has seen what was refused, but not that F1 led nowhere.
        for (const bool isAmount : {true, false}) {
            amount.setText("706");
            amount.selectAll();
            waitForTypingPause();
            isAmount ? void(rejectField(&amount, "enter_amount")) : press("K");
            press("7");
            QTest::keyClick(window.windowHandle(), Qt::Key_A, Qt::ControlModifier);
            press("45");
            QCOMPARE(amount.text(), isAmount ? "45" : "706.00");
        }
    }

    // The first press has paid, and the rest stands there now; or a question has come up under the pointer.
    void secondPressOfDoubleClickIsIgnored()
    {
        QWidget window;
        QPushButton order, step, asks;
        QCheckBox box;
        QVERIFY(showWithFocus(window, order));
        for (QWidget *button :
             {static_cast<QWidget *>(&step), static_cast<QWidget *>(&asks), static_cast<QWidget *>(&box)})
            window.layout()->addWidget(button);
        DoubleClickFilter::allowRepeatedClicks(&step);
        QString done;
        connect(&order, &QPushButton::clicked, &window, [&] { done += 'o'; });
        connect(&step, &QPushButton::clicked, &window, [&] { done += 's'; });
        connect(&box, &QCheckBox::toggled, &window, [&] { done += 'b'; });
        QPushButton above(&window);
        connect(&above, &QPushButton::clicked, &window, [&] { done += '!'; });
        above.hide();
        connect(&asks, &QPushButton::clicked, &window, [&] {
            done += '?';
            above.setGeometry(asks.geometry());
            above.show();
        });
        window.show();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
        const auto press = [&](const QWidget &button, auto times) {
            const QPoint place(button.x() + 8, button.geometry().center().y()); // on the box, too
            times(window.windowHandle(), Qt::LeftButton, Qt::KeyboardModifiers(), place, -1);
        };
        constexpr auto once = [](auto... where) { QTest::mouseClick(where...); };
        constexpr auto twice = [](auto... where) { QTest::mouseDClick(where...); };
        for (const auto *button : {static_cast<const QWidget *>(&order), static_cast<const QWidget *>(&step),
                                   static_cast<const QWidget *>(&box), static_cast<const QWidget *>(&asks)})
            press(*button, twice);
        QCOMPARE(done, "ossbb?");
        press(above, once); // nobody has seen it yet
        QCOMPARE(done, "ossbb?");
        QTest::qWait(400);
        press(above, once);
        press(order, once);
        press(order, once);
        DoubleClickFilter::recordTargetChange(&order);
        press(order, once);
        QCOMPARE(done, "ossbb?!oo");
    }

    // It was paid, and the panel has closed.
    void doubleClickOnPanelButtonDoesNotReachBelow()
    {
        QWidget window;
        window.resize(600, 400);
        QPushButton below;
        QVERIFY(showWithFocus(window, below));
        below.setMinimumHeight(380);
        int pressed = 0;
        connect(&below, &QPushButton::clicked, &window, [&] { ++pressed; });
        TheAlert::show("Paid");
        auto *ok = qobject_cast<QPushButton *>(QApplication::focusWidget());
        QVERIFY(ok && ok != &below);
        const auto at = ok->mapTo(&window, ok->rect().center());
        const auto press = [&](QPoint place) { QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, place); };
        press(at);
        QVERIFY(!Popup::covers(&below));
        press(at);
        QCOMPARE(pressed, 0);
        QTest::qWait(400);
        press(at); // a second after the first one
        press(at + QPoint(40, 0));
        QCOMPARE(pressed, 2);
    }

    // Small letters are typed, and the others are clicked: Name, Id, Box, Save, Cancel, sTep, Vacant and Row, which O
    // opens by a double click, D by one between whose presses the work ends, and "&" presses Id and then the step
    // before it lets go. Meanwhile "-" changes the step, the number of vacant rooms and the rows, and "^" opens a list
    // over the form by itself, and "~" one that was there to be read. The program is at work from the start or "|" on.
    void clicksAndKeysRunInOrder_data()
    {
        QTest::addColumn<QString>("hands");
        QTest::addColumn<QString>("result");
        const std::pair<const char *, const char *> cases[] = {
            {"rexI02", "rex/02 "}, {"I7N8", "8/7 "},   {"rex\tI02S", "rex/02 S"},
            {"a\tBI4", "a/4 b"},   {"aBB", "a/ bb"},   {"aSSI5", "a/5 S"},
            {"aSI5S", "a/5 SS"},   {"aOI3", "a/3 ro"}, {"aR-I3", "a/ "},
            {"aT-I3", "a/ "},      {"aTI3", "a/3 T"},  {"aI^52", "a/52 "},
            {"a^I52", "a/52 "},    {"I3", "/3 "},      {"OOI3", "/3 ro"},
            {"S", "/ S"},          {"O", "/ ro"},      {"aCI5", "a/5 C"},
            {"a\t~I52", "a/52 "},  {"a|S", "a/ "},     {"a\t~IB", "a/ b"},
            {"a&I3", "a/3 "},      {"D", "/ ro"},      {"aV-I3", "a/3 V"},
        };
        for (const auto &[hands, result] : cases)
            QTest::addRow("%s", hands) << hands << result;
    }
    void clicksAndKeysRunInOrder()
    {
        QFETCH(QString, hands);
        OCContainer window;
        QLineEdit name, id;
        QCheckBox box("box");
        QPushButton save("Save"), cancel("Cancel"), step("Guest"), vacant("VD 3");
        vacant.setObjectName("vacant");
        Grid rows{{"id", "id"}};
        QVERIFY(showWithFocus(window, name));
        const QHash<QChar, QWidget *> places{{'N', &name},   {'I', &id},   {'B', &box},    {'S', &save},
                                             {'C', &cancel}, {'T', &step}, {'V', &vacant}, {'R', rows.viewport()}};
        for (QWidget *part : std::initializer_list<QWidget *>{&id, &box, &save, &cancel, &step, &vacant, &rows})
            window.layout()->addWidget(part);
        window.resize(400, 600);
        const auto show = [&rows](int first) {
            rows.setRows(QVariantList{QVariantMap{{"id", first}}, QVariantMap{{"id", first + 1}}});
        };
        show(1);
        QString done;
        const auto note = [&done](const char *what) { return [&done, what] { done += what; }; };
        connect(&box, &QCheckBox::toggled, &window, note("b"));
        connect(&save, &QPushButton::clicked, &window, note("S"));
        connect(&cancel, &QPushButton::clicked, &window, note("C"));
        connect(&step, &QPushButton::clicked, &window, note("T"));
        connect(&vacant, &QPushButton::clicked, &window, note("V"));
        connect(&rows, &Grid::rowsSelected, &window, note("r"));
        connect(&rows, &Grid::picked, &window, note("o"));
        DropDown list(&name);
        auto *choice = new QPushButton("52");
        Column{choice}.attachTo(&list);
        list.setFixedSize(400, 600);
        connect(choice, &QPushButton::clicked, &window, note("!"));
        QTest::qWait(10); // all have their places

        const auto middle = [&window](const QWidget &part) { return part.mapTo(&window, QPoint(8, 8)); };
        auto busy = hands.contains(u'|') ? nullptr : TypeAhead::pause();
        for (const auto what : std::as_const(hands)) {
            if (what == u'|') {
                busy = TypeAhead::pause();
            } else if (what == u'&') {
                QTest::mousePress(window.windowHandle(), Qt::LeftButton, {}, middle(id));
                QTest::mousePress(window.windowHandle(), Qt::RightButton, {}, middle(step));
                QTest::mouseRelease(window.windowHandle(), Qt::LeftButton, {}, middle(step));
                QTest::mouseRelease(window.windowHandle(), Qt::RightButton, {}, middle(step));
            } else if (what == u'-') {
                step.setText("Rooms");
                vacant.setText("VD 5");
                show(5);
            } else if (what == u'^') {
                list.open(DropDown::Automatic);
            } else if (what == u'~') {
                list.open();
            } else if (what == u'O') {
                QTest::mouseDClick(window.windowHandle(), Qt::LeftButton, {}, middle(*rows.viewport()));
            } else if (what == u'D') {
                const auto at = middle(*rows.viewport());
                for (int i = 0; i < 2; ++i) {
                    for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease})
                        qt_handleMouseEvent(window.windowHandle(), at, window.mapToGlobal(at),
                                            type == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton,
                                            Qt::LeftButton, type, {}, QTest::lastMouseTimestamp += 20);
                    busy.reset();
                    QTest::qWait(20);
                }
            } else if (auto *place = places.value(what)) {
                QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, middle(*place));
            } else {
                QTest::keyClick(window.windowHandle(), what.toLatin1());
            }
        }
        busy.reset();
        QTest::qWait(50);
        window.hide();
        QTEST(name.text() + u'/' + id.text() + u' ' + done, "result");
        waitForTypingPause();
    }

    // A new workstation has no codes yet, without which no screen opens.
    void clickWaitsUntilButtonIsEnabled()
    {
        OCContainer window;
        QPushButton rooms;
        QVERIFY(showWithFocus(window, rooms));
        int opened = 0;
        connect(&rooms, &QPushButton::clicked, &window, [&] { ++opened; });
        rooms.setEnabled(false);
        auto underWay = TypeAhead::pause(&window);
        QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, rooms.geometry().center());
        rooms.setEnabled(true);
        underWay.reset();
        QTRY_COMPARE(opened, 1);
    }

    // Cancel gives up a code that is still looked up, and the Enter behind it; any click gives up a search.
    void clickOnCancelDiscardsQueuedKeys()
    {
        QWidget window;
        QLineEdit code, next;
        QPushButton cancel;
        setText(&cancel, "cancelLabel");
        QVERIFY(showWithFocus(window, code));
        window.layout()->addWidget(&next);
        window.layout()->addWidget(&cancel);
        QTest::qWait(10);
        int entered = 0, cancelled = 0;
        connect(&next, &QLineEdit::returnPressed, &window, [&] { ++entered; });
        connect(&cancel, &QPushButton::clicked, &window, [&] { ++cancelled; });
        const QKeyEvent tab(QEvent::KeyPress, Qt::Key_Tab, {}, "\t");
        const auto click = [&](const QWidget &place) {
            QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, place.geometry().center());
        };
        for (const auto &[kind, place, waits] :
             {std::tuple(TypeAhead::QueueClick, static_cast<QWidget *>(&next), true),
              std::tuple(TypeAhead::QueueClick, static_cast<QWidget *>(&cancel), false),
              std::tuple(TypeAhead::DiscardKeys, static_cast<QWidget *>(&next), false)}) {
            code.setFocus();
            auto lookedUp = TypeAhead::pause(&code, tab, kind);
            QTest::keyClick(window.windowHandle(), Qt::Key_Return);
            click(*place);
            QCOMPARE(TypeAhead::isQueueing(), waits);
            lookedUp.reset();
            QTRY_VERIFY(!TypeAhead::isQueueing());
        }
        QVERIFY(next.hasFocus());
        QCOMPARE(std::pair(entered, cancelled), std::pair(1, 1));
        auto busy = TypeAhead::pause();
        QTest::keyClick(window.windowHandle(), Qt::Key_Return);
        click(cancel);
        busy.reset();
        QTRY_COMPARE(cancelled, 2);
        QCOMPARE(entered, 1);
    }

    // Or half a name would stand there.
    void rejectedTextIsDiscardedCompletely()
    {
        QWidget window;
        QLineEdit name;
        QVERIFY(showWithFocus(window, name));
        const auto type = [&](char key) { QTest::keyClick(window.windowHandle(), key); };
        auto saving = TypeAhead::pause();
        type('l');
        TypeAhead::discardQueue(&name);
        saving.reset();
        type('u');
        QCOMPARE(name.text(), "");
        waitForTypingPause();
        type('u');
        QCOMPARE(name.text(), "u");
    }

    // What was typed for the form before it would pay.
    void paymentFormDiscardsQueuedKeys()
    {
        QWidget window;
        QLineEdit amount;
        QVERIFY(showWithFocus(window, amount));
        TypeAhead::protectPaymentForm(&window);
        const auto type = [&] { QTest::keyClick(window.windowHandle(), Qt::Key_5); };
        auto underWay = TypeAhead::pause();
        type();
        QTest::qWait(20);
        TypeAhead::protectPaymentForm(&window); // the next sum
        underWay.reset();
        waitForTypingPause();
        QCOMPARE(amount.text(), "");
        underWay = TypeAhead::pause();
        type();
        underWay.reset();
        QTRY_COMPARE(amount.text(), "5");

        // Nor does a click go on where the one before has taken a part.
        QPushButton take;
        window.layout()->addWidget(&take);
        take.show();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
        int taken = 0;
        connect(&take, &QPushButton::clicked, &window, [&] { ++taken; });
        for (const int pause : {600, 1100}) {
            QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, take.geometry().center());
            QCOMPARE(taken, 1);
            if (pause < 1000)
                TypeAhead::protectPaymentForm(&window);
            QTest::qWait(pause);
        }
        QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, take.geometry().center());
        QCOMPARE(taken, 2);
    }

    // Nights are typed while the room is looked up; a field that keeps the focus hears nothing of it.
    void lateReplyDoesNotStealFocus()
    {
        QWidget window;
        QLineEdit nights, rate;
        QVERIFY(showWithFocus(window, nights));
        window.layout()->addWidget(&rate);
        rate.show();
        int left = 0;
        connect(&nights, &QLineEdit::editingFinished, &window, [&] { ++left; });
        UserAction typed;
        connect(&nights, &QLineEdit::textEdited, &window, [&] { typed = UserAction::current(); });
        const auto type = [&](char key) {
            QTest::keyClick(window.windowHandle(), key);
            QTest::qWait(20); // an answer comes later
            return typed;
        };
        const auto answer = [&](const UserAction &asked) {
            const UserActionScope later(asked);
            rate.setFocus();
        };
        const auto asked = type('1');
        const auto again = type('2');
        answer(asked);
        rate.setFocus(); // a tick of the clock
        QVERIFY(nights.hasFocus() && left == 0);
        answer(again);
        QVERIFY(rate.hasFocus() && left == 1);
        type('3');
        QCOMPARE(nights.text() + u'/' + rate.text(), "12/3");
        rate.hide();
        QVERIFY(nights.hasFocus());
    }

    void unrequestedPanelWaitsForTypingPause()
    {
        QWidget window;
        QLineEdit name;
        QVERIFY(showWithFocus(window, name));
        int answered = 0;
        const auto ask = [&] { TheAlert::confirm("Discard?", {&window, [&] { ++answered; }}); };
        const auto press = [&](Qt::Key key) { QTest::keyClick(window.windowHandle(), key); };
        press(Qt::Key_A);
        QTest::qWait(20);
        ask();
        for (const auto key : {Qt::Key_Return, Qt::Key_Escape, Qt::Key_Return}) {
            QTest::qWait(int(TypeAhead::shortTypingPause.count()) / 2);
            press(key);
        }
        QVERIFY(answered == 0 && Popup::covers(&name));
        QTest::qWait(int(TypeAhead::shortTypingPause.count()) + 50);
        press(Qt::Key_Return);
        QCOMPARE(answered, 1);
        // Who clicks into the next field and types on there hasn't seen it either.
        window.resize(600, 400);
        ask();
        QTest::qWait(int(TypeAhead::shortTypingPause.count()) + 50);
        QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, QPoint(8, 8));
        press(Qt::Key_Return);
        QCOMPARE(answered, 1);
        waitForTypingPause();
        press(Qt::Key_Return);
        QCOMPARE(answered, 2);
        // By now it has been read.
        ask();
        QTest::qWait(int(TypeAhead::typingPause.count()) + 50);
        QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, QPoint(8, 8));
        press(Qt::Key_Return);
        QCOMPARE(answered, 3);
        // Whoever asks for it knows what comes.
        bindShortcut(&window, Qt::ALT | Qt::Key_Q, ask);
        QTest::keyClick(window.windowHandle(), Qt::Key_Q, Qt::AltModifier);
        press(Qt::Key_Return);
        QCOMPARE(answered, 4);
        // Who goes on from a card's number doesn't.
        CardNumberInput card;
        window.layout()->addWidget(&card);
        connect(&card, &CardNumberInput::fieldLeft, &window, ask);
        card.show();
        press(Qt::Key_Tab);
        press(Qt::Key_8);
        press(Qt::Key_Tab);
        QTRY_VERIFY(Popup::covers(&name));
        press(Qt::Key_Return);
        QCOMPARE(answered, 4);
        waitForTypingPause();
        press(Qt::Key_Return);
        QCOMPARE(answered, 5);
    }

    void questionWaitsWhileAmountIsTyped()
    {
        QWidget window;
        NumericTextinput amount;
        QVERIFY(showWithFocus(window, amount));
        int answered = 0, waits = 0;
        const auto press = [&](Qt::Key key) { QTest::keyClick(window.windowHandle(), key); };
        for (const int seen : {0, int(TypeAhead::shortTypingPause.count()) + 50}) {
            TheAlert::show("A door card?", {}, TheAlert::YES | TheAlert::NO, nullptr,
                           {&window, [&](TheAlert::Button) { ++answered; }},
                           {.defaultButtonFlag = TheAlert::YES, .onDeferred = {&window, [&] { ++waits; }}});
            QTest::qWait(seen);
            press(Qt::Key_5);
        }
        press(Qt::Key_Return);
        QCOMPARE(amount.text(), "55");
        QVERIFY(answered == 0 && waits == 2);
    }

    // "Jos", an accent, " Lopez"
    void inputMethodTextIsQueued()
    {
        QWidget window;
        QLineEdit name;
        QVERIFY(showWithFocus(window, name));
        auto underWay = TypeAhead::pause();
        const auto type = [&](QChar letter) {
            QTest::sendKeyEvent(QTest::Click, window.windowHandle(), Qt::Key_unknown, letter, Qt::NoModifier);
        };
        type('s');
        QInputMethodEvent composed;
        composed.setCommitString("é");
        QCoreApplication::sendEvent(&name, &composed);
        type('L');
        QCOMPARE(name.text(), "");
        underWay.reset();
        QTRY_COMPARE(name.text(), "séL");
    }

    // Such as a document that is laid down while a save is at work. Nobody typed anything before the question stood
    // there.
    void discardedTaskRunsItsFallback()
    {
        QWidget window;
        QLineEdit name;
        QVERIFY(showWithFocus(window, name));
        QStringList done;
        const auto underWay = TypeAhead::pause(&window);
        TypeAhead::runInOrder([&] { done << "read"; }, [&] { done << "kept"; });
        TheAlert::confirm("Sure?", {&window, [&] { done << "answered"; }});
        waitForTypingPause();
        QTest::keyClick(window.windowHandle(), Qt::Key_Return);
        QTRY_COMPARE(done.join(' '), "kept answered");
    }
};

QTEST_MAIN(TypeAheadTest)
#include "type_ahead.moc"
