#include "ui/input/type_ahead.h"

#include "base/user_action.h"
#include "ui/dates/date_field.h"
#include "ui/fields/amount_inputs.h"
#include "ui/fields/inputs.h"
#include "ui/forms/form_dialog.h"
#include "ui/forms/layout.h"
#include "ui/grids/grid.h"
#include "ui/grids/sheet_table.h"
#include "ui/input/queued_click.h"
#include "ui/input/shortcut.h"
#include "ui/panels/drop_down.h"
#include "ui/panels/the_alert.h"
#include "ui/panels/toast.h"
#include "user_pauses.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QInputMethodEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QStandardItemModel>
#include <QTest>
#include <QTimer>

#include <private/qinputmethod_p.h>

using namespace std::chrono_literals;

class TypeAheadTest : public QObject
{
    Q_OBJECT

    static bool showAndFocusField(QWidget &window, QWidget &field)
    {
        TypeAhead::start();
        Column{&field}.attachTo(&window);
        window.show();
        field.setFocus();
        return QTest::qWaitForWindowActive(&window);
    }

    static void typeKeys(const QWidget &window, QByteArrayView keys)
    {
        const StoppedClock withoutPause;
        for (const char key : keys)
            QTest::keyClick(window.windowHandle(), key);
    }

    static void waitForTypingPause() { pauseAsUser(TypeAhead::typingPause); }

private Q_SLOTS:
    // Long pauses, so that a slow computer can't cause one in the middle of a text.
    void initTestCase()
    {
        TypeAhead::screenReadingPause = 5s;
        TypeAhead::typingPause = 10s;
    }

    // The program moves the focus to the amount while the user is still typing a document number.
    void textIsNotContinuedInAmountField_data()
    {
        QTest::addColumn<int>("key");
        QTest::addColumn<QString>("amount");
        QTest::addRow("digits") << int(Qt::Key_3) << "7.00";
        QTest::addRow("Shift") << int(Qt::Key_Shift) << "7.00";
        QTest::addRow("Backspace") << int(Qt::Key_Backspace) << "7.00";
        QTest::addRow("Enter begins another text") << int(Qt::Key_Return) << "12";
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
        QTest::keyClick(&number, Qt::Key_Tab); // ends the typed text of the previous test case
        number.setFocus();
        const StoppedClock withoutPause;
        QTest::keyClicks(&number, "P55");
        amount.setFocus(Qt::TabFocusReason);
        QFETCH(int, key);
        QTest::keyClick(&amount, Qt::Key(key));
        QTest::keyClicks(&amount, "12");
        QTEST(amount.text(), "amount");
        QCOMPARE(number.text(), "P55");
    }

    // The guest's phone is scanned while the focus is still in the amount field, or before the form is open.
    void scannedCodeIsNotTypedAsAmount_data()
    {
        QTest::addColumn<bool>("hasCodeField");
        QTest::addColumn<bool>("isInputPaused");
        QTest::addColumn<QByteArray>("typed");
        QTest::addColumn<QString>("amount");
        const QByteArray code = "281234567890123456";
        QTest::addRow("with a field for codes") << true << false << code << "200.00";
        QTest::addRow("before the field for codes is shown") << true << true << code << "200.00";
        QTest::addRow("without a field for codes") << false << false << code << "200.00";
        QTest::addRow("scanned twice") << true << true << code + '\r' + code << "200.00";
        QTest::addRow("typed amount") << true << false << QByteArray("123456.78") << "123456.78";
    }
    void scannedCodeIsNotTypedAsAmount()
    {
        QFETCH(bool, hasCodeField);
        QFETCH(bool, isInputPaused);
        QFETCH(QByteArray, typed);
        QWidget window;
        NumericTextinput amount;
        QLineEdit code;
        QVERIFY(showAndFocusField(window, amount));
        window.layout()->addWidget(&code);
        code.setVisible(hasCodeField && !isInputPaused);
        TypeAhead::registerScannedCodeField(&code);
        amount.setValue(200);
        amount.selectAll();
        int enterCountInCode = 0, enterCountInAmount = 0;
        connect(&code, &QLineEdit::returnPressed, &window, [&] { ++enterCountInCode; });
        connect(&amount, &QLineEdit::returnPressed, &window, [&] { ++enterCountInAmount; });
        auto inputPause = isInputPaused ? TypeAhead::pauseInput() : nullptr;
        typeKeys(window, typed + '\r');
        code.setVisible(hasCodeField);
        inputPause.reset();
        const bool isCode = typed.size() > 10;
        QTRY_COMPARE(enterCountInCode, isCode && hasCodeField ? 1 + int(typed.count('\r')) : 0);
        QTRY_COMPARE(enterCountInAmount, isCode ? 0 : 1);
        QTEST(amount.text(), "amount");
        QCOMPARE(code.text(), isCode && hasCodeField ? typed.split('\r')[0] : QString());
        waitForTypingPause();
    }

    void scannedCodeAfterInvalidAmountIsDiscarded()
    {
        QWidget window;
        NumericTextinput amount;
        QVERIFY(showAndFocusField(window, amount));
        typeKeys(window, "38o281234567890123456");
        QTRY_COMPARE(amount.text(), "38o");
        QVERIFY(!amount.formattedAmount());
        waitForTypingPause();
    }

    void scannedCodeIsNotTypedAsCount()
    {
        QWidget window;
        CusNumericStepper copies;
        QLineEdit code;
        QVERIFY(showAndFocusField(window, copies));
        window.layout()->addWidget(&code);
        TypeAhead::registerScannedCodeField(&code, &copies);
        typeKeys(window, "281234567890123456");
        QTRY_COMPARE(code.text(), "281234567890123456");
        QCOMPARE(copies.value(), 0);
        waitForTypingPause();
    }

    void scannedCodeIsNotTypedInSheet()
    {
        QStandardItemModel prices(2, 2);
        QWidget window;
        prices.setData(prices.index(0, 0), 388);
        auto *sheet = new SheetTable(&prices);
        Column{sheet}.attachTo(&window);
        TypeAhead::start();
        window.show();
        sheet->setFocus();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        sheet->setCurrentIndex(prices.index(0, 0));
        const auto typeInSheet = [&](QByteArrayView keys) {
            typeKeys(window, keys);
            waitForTypingPause();
        };
        typeInSheet("6901234567892\r");
        QCOMPARE(prices.index(0, 0).data(), 388);
        typeInSheet("420\r"); // continues in the same cell
        QCOMPARE(prices.index(0, 0).data().toDouble(), 420.);
        // Right goes to the next cell, also right after a number.
        sheet->setCurrentIndex(prices.index(0, 0));
        typeKeys(window, "430");
        QTest::keyClick(window.windowHandle(), Qt::Key_Right);
        typeInSheet("440\r");
        QCOMPARE(prices.index(0, 0).data().toDouble(), 430.);
        QCOMPARE(prices.index(0, 1).data().toDouble(), 440.);
    }

    // The user clicks a price while the sheet is being loaded again. Another column may be there afterwards.
    void queuedClickInSheetSelectsOnlyClickedCell()
    {
        QStandardItemModel prices(1, 3);
        prices.setHorizontalHeaderLabels({"RACK", "CORP", "GROUP"});
        QWidget window;
        auto *sheet = new SheetTable(&prices);
        Column{sheet}.attachTo(&window);
        TypeAhead::start();
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        const auto selectedColumnAfterClick = [&](int column, const QStringList &loadedRates) {
            sheet->setCurrentIndex(prices.index(0, 0));
            auto inputPause = TypeAhead::pauseInput();
            const auto position = sheet->visualRect(prices.index(0, column)).center();
            QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, sheet->viewport()->mapTo(&window, position));
            prices.setHorizontalHeaderLabels(loadedRates);
            inputPause.reset();
            waitForTypingPause();
            return sheet->currentIndex().column();
        };
        QCOMPARE(selectedColumnAfterClick(2, {"RACK", "CORP", "AGENT"}), 0);
        QCOMPARE(selectedColumnAfterClick(1, {"RACK", "CORP", "AGENT"}), 1);
    }

    // A number is scanned into a normal text field while input is queued. Only fields for amounts refuse scanned codes.
    void scannedNumberIsQueued()
    {
        QWidget window;
        QLineEdit number;
        QVERIFY(showAndFocusField(window, number));
        auto inputPause = TypeAhead::pauseInput();
        typeKeys(window, "99010119920630044X");
        inputPause.reset();
        QTRY_COMPARE(number.text(), "99010119920630044X");
        waitForTypingPause();
    }

    // Some keyboards send letters without a key code.
    void lettersWithoutKeyCodeAreQueued()
    {
        QWidget window;
        QLineEdit name;
        QVERIFY(showAndFocusField(window, name));
        const auto typeText = [&](const QString &text) {
            for (const QChar letter : text)
                QTest::sendKeyEvent(QTest::Click, window.windowHandle(), Qt::Key_unknown, letter, Qt::NoModifier);
        };
        typeText("Bo");
        auto inputPause = TypeAhead::pauseInput();
        typeText(" Baker");
        inputPause.reset();
        QTRY_COMPARE(name.text(), "Bo Baker");
    }

    // The user presses a shortcut twice. On the next screen, the same key could have another function.
    void repeatedShortcutRunsOnce()
    {
        QWidget window;
        QLineEdit name;
        QVERIFY(showAndFocusField(window, name));
        int runCount = 0;
        std::shared_ptr<void> inputPause;
        bindShortcut(&window, Qt::ALT | Qt::Key_S, [&] {
            ++runCount;
            inputPause = TypeAhead::pauseInput();
        });
        const auto pressKeys = [&](const char *keys) {
            for (const char key : QByteArrayView(keys))
                QTest::keyClick(window.windowHandle(), key, key == 'S' ? Qt::AltModifier : Qt::NoModifier);
        };
        pressKeys("SS");
        inputPause.reset();
        pressKeys("a");
        QTRY_COMPARE(name.text(), "a");
        QCOMPARE(runCount, 1);
        pressKeys("SbS"); // the text typed in between must be saved, too
        inputPause.reset();
        QTRY_COMPARE(runCount, 3);
        QCOMPARE(name.text(), "ab");
        pressKeys("cSSd"); // all keys are queued
        inputPause.reset();
        QTRY_COMPARE(runCount, 4);
        inputPause.reset();
        QTRY_COMPARE(name.text(), "abcd");
        QCOMPARE(runCount, 4);
        QTest::keyClick(window.windowHandle(), Qt::Key_X, Qt::AltModifier);
        QCOMPARE(name.text(), "abcd");
        waitForTypingPause();
        pressKeys("S");
        QInputMethodEvent composed;
        composed.setCommitString("王");
        QCoreApplication::sendEvent(&name, &composed);
        pressKeys("S"); // saves the composed text
        inputPause.reset();
        QTRY_COMPARE(runCount, 6);
        inputPause.reset();
        inputPause = TypeAhead::pauseInput();
        name.setText("three more words");
        for (int i = 0; i < 2; ++i)
            QTest::keyClick(window.windowHandle(), Qt::Key_Backspace, Qt::ControlModifier);
        inputPause.reset();
        QTRY_COMPARE(name.text(), "three ");
    }

    // After an action, only an Enter without a pause may be an accidental repetition.
    void enterAfterActionIsIgnoredBriefly()
    {
        QWidget window;
        QLineEdit name;
        QVERIFY(showAndFocusField(window, name));
        int enterCount = 0;
        connect(&name, &QLineEdit::returnPressed, &window, [&] { ++enterCount; });
        for (const auto duration : {0ms, TypeAhead::typingPause}) {
            OCContainer::focusAfterAction(&name);
            pauseAsUser(duration);
            typeKeys(window, "\r");
        }
        QCOMPARE(enterCount, 1);
        OCContainer::focusAfterAction(&name);
        typeKeys(window, "\b\r"); // the user has edited the text, so Enter is for the next action
        QCOMPARE(enterCount, 2);
        OCContainer::focusAfterAction(&name);
        QInputMethodEvent composed;
        composed.setCommitString("王");
        QCoreApplication::sendEvent(&name, &composed);
        typeKeys(window, "\r");
        QCOMPARE(enterCount, 3);
    }

    // The user selects a value with Enter. That starts a request, such as reloading a list.
    void enterInDropDownPressesNoButton()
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
        int okPressCount = 0;
        connect(&ok, &QPushButton::clicked, &form, [&] { ++okPressCount; });
        std::shared_ptr<void> inputPause;
        connect(&choice, &QComboBox::activated, &form, [&] { inputPause = TypeAhead::pauseInput(); });
        choice.showPopup();
        for (const auto key : {Qt::Key_Down, Qt::Key_Return})
            QTest::keyClick(QGuiApplication::focusWindow(), key);
        QCOMPARE(choice.currentText(), "back");
        QTest::keyClick(form.windowHandle(), Qt::Key_Up);
        inputPause.reset();
        QTRY_COMPARE(choice.currentText(), "out");
        QCOMPARE(okPressCount, 0);
    }

    // A queued shortcut opens a form or a question, or Enter opens the form of a row. The next key goes to the form,
    // but doesn't answer the question, because the user hasn't read it yet.
    void queuedKeysGoToOpenedForm()
    {
        QWidget window;
        Grid list({{"name", "name", 100}});
        list.setRows(QVariantList{QVariantMap{{"name", "Zhou"}}});
        QVERIFY(showAndFocusField(window, list));
        list.selectRow(0);
        QPointer<QLineEdit> name;
        QPointer<FormDialog> form;
        bool isAnswered = false;
        const auto openForm = [&] {
            name = new QLineEdit;
            form = new FormDialog("name", QVariantMap(), {{"name", "name", name}},
                                  [](const QVariantMap &, const CompletionHandler &) {});
            form->open();
        };
        connect(&list, &Grid::rowActivated, &window, openForm);
        bindShortcut(&window, Qt::ALT | Qt::Key_N, openForm);
        bindShortcut(&window, Qt::ALT | Qt::Key_R, [&] {
            const auto openAfterReply = releaseAfter(TypeAhead::pauseInput(), [&, request = UserActionId::current()] {
                const UserActionScope scope(request);
                openForm();
            });
            QTimer::singleShot(50, &window, openAfterReply);
        });
        bindShortcut(&window, Qt::ALT | Qt::Key_Q, [&] {
            TheAlert::confirm("Sure?", {&window, [&] { isAnswered = true; }});
        });
        const auto pressTwoKeys = [&](Qt::Key order, Qt::Key next) {
            const auto busy = TypeAhead::pauseInput();
            QTest::keyClick(window.windowHandle(), order, order == Qt::Key_Return ? Qt::NoModifier : Qt::AltModifier);
            QTest::keyClick(window.windowHandle(), next);
        };
        for (const auto order : {Qt::Key_N, Qt::Key_R, Qt::Key_Return}) {
            pressTwoKeys(order, Qt::Key_A);
            QTRY_VERIFY(name && name->text() == "a");
            form->dismiss();
        }
        pressTwoKeys(Qt::Key_Q, Qt::Key_Return);
        QTest::qWait(50);
        QVERIFY(!isAnswered);
        TheAlert::closeAllPopups();
        waitForTypingPause();
    }

    // A queued Enter opens a form. The form receives the whole number, also the digit that is typed just then.
    void numberIsNotTruncatedInOpenedForm()
    {
        QWidget window;
        QLineEdit below;
        QVERIFY(showAndFocusField(window, below));
        auto *amount = new QLineEdit;
        auto *form = new FormDialog("money_colon", QVariantMap(), {{"amount", "money_colon", amount}},
                                    [](const QVariantMap &, const CompletionHandler &) {});
        const auto typeNextDigit = [&] { QTest::keyClick(window.windowHandle(), Qt::Key_7); };
        connect(&below, &QLineEdit::returnPressed, form, [&] {
            form->open();
            QMetaObject::invokeMethod(form, typeNextDigit, Qt::QueuedConnection);
        });
        auto busy = TypeAhead::pauseInput();
        QTest::keyClick(window.windowHandle(), Qt::Key_Return);
        QTest::keyClick(window.windowHandle(), Qt::Key_1);
        busy.reset();
        QTRY_VERIFY(form->isOpen());
        QTRY_COMPARE(amount->text(), "17");
        form->dismiss();
    }

    // The dialog sends a request that doesn't block the window. Meanwhile, the user presses Enter again and clicks OK.
    void anotherEnterOrClickDoesNotSendAgain()
    {
        QWidget window;
        QLineEdit below;
        QVERIFY(showAndFocusField(window, below));
        QList<CompletionHandler> sent;
        auto *dialog = new FormDialog("wakeup", QVariantMap(), {{"room", "rmno", new QLineEdit}},
                                      [&](const QVariantMap &, const CompletionHandler &done) { sent << done; });
        UserActionId::begin(); // otherwise, the dialog would ignore keys until the user has noticed it
        dialog->open();
        const auto pressEnter = [&] {
            QTest::keyClick(window.windowHandle(), Qt::Key_Return);
            QTest::qWait(50);
        };
        pressEnter();
        pressEnter();
        const auto buttons = dialog->findChildren<QPushButton *>();
        (*std::ranges::find_if(buttons, &QPushButton::isDefault))->click();
        QCOMPARE(sent.size(), 1);
        auto refused = Fault::createLocalBusinessFault({});
        refused.isUserInformed = true;
        sent.first().failureCallback()(refused);
        QTest::qWait(50);
        QCOMPARE(sent.size(), 1); // the second Enter was meant for the first attempt
        pressEnter();
        QCOMPARE(sent.size(), 2);
        sent.clear(); // the user has refused a question
        pressEnter();
        QCOMPARE(sent.size(), 1);
    }

    // The user presses the shortcut of a disabled button and types on. The following keys could post a wrong amount.
    void rejectedShortcutDiscardsFollowingKeys()
    {
        QWidget window;
        auto *form = new QLineEdit, *amount = new QLineEdit;
        auto *charge = new QPushButton("Post charge");
        TypeAhead::start();
        TypeAhead::protectAmountField(amount);
        Column{form, amount, charge}.attachTo(&window);
        window.show();
        form->setFocus();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        int postCount = 0;
        bindShortcut(charge, Qt::ALT | Qt::Key_E);
        connect(charge, &QPushButton::clicked, &window, [&] { ++postCount; });
        bindShortcut(&window, Qt::Key_F1, [&] { form->setFocus(); });
        bool isFormLeft = false;
        bindShortcut(&window, Qt::Key_Escape, [&] { isFormLeft = true; });
        const auto pressKey = [&](int key, Qt::KeyboardModifiers modifiers = {}) {
            QTest::keyClick(window.windowHandle(), Qt::Key(key), modifiers);
        };
        const auto typeAmountAndEnter = [&] {
            for (const int key : {Qt::Key_4, Qt::Key_0, Qt::Key_Return})
                pressKey(key);
            pressKey(Qt::Key_E, Qt::AltModifier);
        };
        const auto isTextShown = [&](const QString &text) {
            const auto labels = window.findChildren<QLabel *>();
            return std::any_of(labels.begin(), labels.end(),
                               [&](const QLabel *label) { return label->text().contains(text); });
        };
        const std::pair<const char *, std::function<void()>> rejectionWays[] = {
            {"shortcut of a disabled button",
             [&] {
                 charge->setEnabled(false);
                 pressKey(Qt::Key_E, Qt::AltModifier);
                 QVERIFY(isTextShown("Post charge"));
                 charge->setEnabled(true);
             }},
            {"unassigned shortcut", [&] { pressKey(Qt::Key_K, Qt::AltModifier); }},
            {"refused amount", [&] { rejectField(amount, "enter_amount"); }}};
        for (const auto &[name, reject] : rejectionWays) {
            reject();
            typeAmountAndEnter();
            QVERIFY2(form->text().isEmpty() && amount->text().isEmpty() && postCount == 0, name);
            waitForTypingPause();
            pressKey(Qt::Key_F1); // the next action accepts input again
            pressKey(Qt::Key_7);
            QVERIFY2(form->text() == "7" && !currentToast(), name);
            form->clear();
            amount->clear();
            form->setFocus();
            reject();
            pressKey(Qt::Key_Escape); // Esc works as usual, and ends the rejection
            pressKey(Qt::Key_7);
            QVERIFY2(std::exchange(isFormLeft, false) && form->text() + amount->text() == "7", name);
            form->clear();
            amount->clear();
            form->setFocus();
        }
    }

    // The user presses an unassigned shortcut while typing a number. The following digits may be meant for another
    // field.
    void rejectedKeyDiscardsRestOfNumber()
    {
        QWidget window;
        NumericTextinput amount;
        QVERIFY(showAndFocusField(window, amount));
        const auto pressKeys = [&](const char *keys) {
            for (const char key : QByteArrayView(keys))
                QTest::keyClick(window.windowHandle(), key, key == 'K' ? Qt::AltModifier : Qt::NoModifier);
        };
        pressKeys("35K");
        waitForTypingPause();
        pressKeys("706");
        QCOMPARE(amount.text(), "35 706");
        QVERIFY(!errorAfterLeavingField(&amount).isEmpty());
        for (const auto &begin : {std::function([&] { amount.clear(); }), {[&] { amount.selectAll(); }}}) {
            begin();
            pressKeys("K");
            waitForTypingPause();
            pressKeys("706");
            QCOMPARE(amount.text(), "706");
        }
        // If an amount was rejected, the rest of the typed digits is ignored. Ctrl+A ends this, because it shows that
        // the user has seen the error. After a rejected shortcut, Ctrl+A doesn't show this.
        for (const bool isAmount : {true, false}) {
            amount.setText("706");
            amount.selectAll();
            waitForTypingPause();
            if (isAmount)
                rejectField(&amount, "enter_amount");
            else
                pressKeys("K");
            pressKeys("7");
            QTest::keyClick(window.windowHandle(), Qt::Key_A, Qt::ControlModifier);
            pressKeys("45");
            QCOMPARE(amount.text(), isAmount ? "45" : "706.00");
        }
    }

    // At the second press, the button may already apply to the next amount, or a question may have opened under the
    // pointer.
    void secondPressOfDoubleClickIsIgnored()
    {
        QWidget window;
        QPushButton order, step, questionButton;
        QCheckBox box;
        QVERIFY(showAndFocusField(window, order));
        for (QWidget *button :
             {static_cast<QWidget *>(&step), static_cast<QWidget *>(&questionButton), static_cast<QWidget *>(&box)})
            window.layout()->addWidget(button);
        allowRepeatedClicks(&step);
        QString pressedButtons;
        connect(&order, &QPushButton::clicked, &window, [&] { pressedButtons += 'o'; });
        connect(&step, &QPushButton::clicked, &window, [&] { pressedButtons += 's'; });
        connect(&box, &QCheckBox::toggled, &window, [&] { pressedButtons += 'b'; });
        QPushButton coveringButton(&window);
        connect(&coveringButton, &QPushButton::clicked, &window, [&] { pressedButtons += '!'; });
        coveringButton.hide();
        connect(&questionButton, &QPushButton::clicked, &window, [&] {
            pressedButtons += '?';
            coveringButton.setGeometry(questionButton.geometry());
            coveringButton.show();
        });
        window.show();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
        const auto clickButton = [&](const QWidget &button, auto clickFunction) {
            const QPoint place(button.x() + 8, button.geometry().center().y()); // also hits the check box
            clickFunction(window.windowHandle(), Qt::LeftButton, Qt::KeyboardModifiers(), place, -1);
        };
        constexpr auto singleClick = [](auto... arguments) { QTest::mouseClick(arguments...); };
        constexpr auto doubleClick = [](auto... arguments) { QTest::mouseDClick(arguments...); };
        for (const auto *button : {static_cast<const QWidget *>(&order), static_cast<const QWidget *>(&step),
                                   static_cast<const QWidget *>(&box), static_cast<const QWidget *>(&questionButton)})
            clickButton(*button, doubleClick);
        QCOMPARE(pressedButtons, "ossbb?");
        clickButton(coveringButton, singleClick); // the user can't have seen this button yet
        QCOMPARE(pressedButtons, "ossbb?");
        pauseAsUser(400ms);
        clickButton(coveringButton, singleClick);
        clickButton(order, singleClick);
        clickButton(order, singleClick);
        const StoppedClock withoutPause;
        recordButtonChange(&order, ButtonChange::AppliesToOtherRow);
        clickButton(order, singleClick);
        QCOMPARE(pressedButtons, "ossbb?!oo");
    }

    // The first press confirms the payment and closes the panel.
    void doubleClickOnPanelButtonDoesNotReachBelow()
    {
        QWidget window;
        window.resize(600, 400);
        QPushButton below;
        QVERIFY(showAndFocusField(window, below));
        below.setMinimumHeight(380);
        int pressCount = 0;
        connect(&below, &QPushButton::clicked, &window, [&] { ++pressCount; });
        TheAlert::show("Paid");
        auto *ok = qobject_cast<QPushButton *>(QApplication::focusWidget());
        QVERIFY(ok && ok != &below);
        const auto okPosition = ok->mapTo(&window, ok->rect().center());
        const auto clickAt = [&](QPoint place) { QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, place); };
        clickAt(okPosition);
        QVERIFY(!Popup::isCoveredByModalPopup(&below));
        for (int i = 0; i < 2; ++i) {
            pauseAsUser(TypeAhead::typingPause / 2);
            clickAt(okPosition);
        }
        QCOMPARE(pressCount, 0);
        waitForTypingPause();
        clickAt(okPosition);
        clickAt(okPosition + QPoint(40, 0));
        QCOMPARE(pressCount, 2);
    }

    // Each character of `inputs` stands for one action:
    // - Small letters and digits are typed.
    // - N, I, B, S, C, T, V and R are clicks on Name, Id, Box, Save, Cancel, sTep, Vacant or a Row.
    // - "F" is a shortcut that moves the focus to Id.
    // - "O" is a double click on a row. "D" is one, too, but the program becomes idle during the double click.
    // - "&" presses the mouse on Id and releases it on the step.
    // - "-" simulates a reply that changes the step, the number of vacant rooms and the rows.
    // - "^" is a list that opens over the form by itself, and "~" one that the user has opened.
    // - "|" makes the program busy. Without it, the program is busy from the start.
    void clicksAndKeysRunInOrder_data()
    {
        QTest::addColumn<QString>("inputs");
        QTest::addColumn<QString>("result");
        const std::pair<const char *, const char *> cases[] = {
            {"rexI02", "rex/02 "}, {"I7N8", "8/7 "},   {"rex\tI02S", "rex/02 S"},
            {"a\tBI4", "a/4 b"},   {"aBB", "a/ bb"},   {"aSSI5", "a/5 S"},
            {"aSI5S", "a/5 SS"},   {"aOI3", "a/3 ro"}, {"aR-I3", "a/ "},
            {"aT-I3", "a/ "},      {"aTI3", "a/3 T"},  {"aI^52", "a/52 "},
            {"a^I52", "a/52 "},    {"I3", "/3 "},      {"OOI3", "/3 ro"},
            {"S", "/ S"},          {"O", "/ ro"},      {"aCI5", "a/5 C"},
            {"a\t~I52", "a/52 "},  {"a|S5", "a/ S"},   {"a\t~IB", "a/ b"},
            {"a&I3", "a/3 "},      {"D", "/ ro"},      {"aV-I3", "a/3 V"},
            {"a|SF5", "a/5 S"},
        };
        for (const auto &[inputs, result] : cases)
            QTest::addRow("%s", inputs) << inputs << result;
    }
    void clicksAndKeysRunInOrder()
    {
        QFETCH(QString, inputs);
        OCContainer window;
        QLineEdit name, id;
        QCheckBox box("box");
        QPushButton save("Save"), cancel("Cancel"), step("Guest"), vacant("VD 3");
        vacant.setObjectName("vacant");
        Grid rows{{"id", "id"}};
        QVERIFY(showAndFocusField(window, name));
        const QHash<QChar, QWidget *> widgetByLetter{
            {'N', &name},   {'I', &id},   {'B', &box},    {'S', &save},
            {'C', &cancel}, {'T', &step}, {'V', &vacant}, {'R', rows.viewport()}};
        for (QWidget *part : std::initializer_list<QWidget *>{&id, &box, &save, &cancel, &step, &vacant, &rows})
            window.layout()->addWidget(part);
        window.resize(400, 600);
        const auto showRowsFrom = [&rows](int first) {
            rows.setRows(QVariantList{QVariantMap{{"id", first}}, QVariantMap{{"id", first + 1}}});
        };
        showRowsFrom(1);
        QString receivedInputs;
        const auto createRecorder = [&receivedInputs](const char *input) {
            return [&receivedInputs, input] { receivedInputs += input; };
        };
        connect(&box, &QCheckBox::toggled, &window, createRecorder("b"));
        connect(&save, &QPushButton::clicked, &window, createRecorder("S"));
        connect(&cancel, &QPushButton::clicked, &window, createRecorder("C"));
        connect(&step, &QPushButton::clicked, &window, createRecorder("T"));
        connect(&vacant, &QPushButton::clicked, &window, createRecorder("V"));
        connect(&rows, &Grid::rowSelectionChanged, &window, createRecorder("r"));
        connect(&rows, &Grid::rowActivated, &window, createRecorder("o"));
        DropDown list(&name);
        auto *choice = new QPushButton("52");
        Column{choice}.attachTo(&list);
        list.setFixedSize(400, 600);
        connect(choice, &QPushButton::clicked, &window, createRecorder("!"));
        bindShortcut(&window, Qt::Key_F1, [&id] { id.setFocus(); });
        QTest::qWait(10); // waits for the layout

        const auto clickPositionOf = [&window](const QWidget &part) { return part.mapTo(&window, QPoint(8, 8)); };
        auto inputPause = inputs.contains(u'|') ? nullptr : TypeAhead::pauseInput();
        for (const auto input : std::as_const(inputs)) {
            if (input == u'|') {
                inputPause = TypeAhead::pauseInput();
            } else if (input == u'&') {
                QTest::mousePress(window.windowHandle(), Qt::LeftButton, {}, clickPositionOf(id));
                QTest::mousePress(window.windowHandle(), Qt::RightButton, {}, clickPositionOf(step));
                QTest::mouseRelease(window.windowHandle(), Qt::LeftButton, {}, clickPositionOf(step));
                QTest::mouseRelease(window.windowHandle(), Qt::RightButton, {}, clickPositionOf(step));
            } else if (input == u'-') {
                step.setText("Rooms");
                vacant.setText("VD 5");
                showRowsFrom(5);
            } else if (input == u'^') {
                list.open(DropDown::Automatic);
            } else if (input == u'~') {
                list.open();
            } else if (input == u'F') {
                QTest::keyClick(window.windowHandle(), Qt::Key_F1);
            } else if (input == u'O') {
                QTest::mouseDClick(window.windowHandle(), Qt::LeftButton, {}, clickPositionOf(*rows.viewport()));
            } else if (input == u'D') {
                const auto at = clickPositionOf(*rows.viewport());
                for (int i = 0; i < 2; ++i) {
                    for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease})
                        qt_handleMouseEvent(window.windowHandle(), at, window.mapToGlobal(at),
                                            type == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton,
                                            Qt::LeftButton, type, {}, QTest::lastMouseTimestamp += 20);
                    inputPause.reset();
                    QTest::qWait(20);
                }
            } else if (auto *place = widgetByLetter.value(input)) {
                QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, clickPositionOf(*place));
            } else {
                QTest::keyClick(window.windowHandle(), input.toLatin1());
            }
        }
        inputPause.reset();
        QTRY_VERIFY(!TypeAhead::queuesNewInput());
        QTest::qWait(50);
        window.hide();
        QTEST(name.text() + u'/' + id.text() + u' ' + receivedInputs, "result");
        waitForTypingPause();
    }

    // The replayed click ends an edit, which has to be saved before the button's action can run.
    void delayedActionOfQueuedClickRunsBeforeLaterKeys()
    {
        QWidget window;
        QLineEdit name;
        QPushButton save("Save");
        save.setFocusPolicy(Qt::NoFocus);
        QVERIFY(showAndFocusField(window, name));
        window.layout()->addWidget(&save);
        QTest::qWait(10); // waits for the layout
        QString nameDuringAction;
        auto inputPause = TypeAhead::pauseInput();
        connect(&save, &QPushButton::clicked, &window, [&] {
            inputPause = TypeAhead::pauseInput();
            TypeAhead::runAfterQueuedInput([&] { nameDuringAction = name.text(); });
        });
        QTest::keyClick(window.windowHandle(), 'a');
        QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, save.geometry().center());
        QTest::keyClick(window.windowHandle(), 'b');
        inputPause.reset();
        QTRY_VERIFY(inputPause);
        inputPause.reset();
        QTRY_COMPARE(name.text(), "ab");
        QCOMPARE(nameDuringAction, "a");
    }

    // The user has typed the deposit ahead. Its first digit arrives when Tab is just opening the step with the deposit,
    // which needs a reply first.
    void queuedKeyWaitsForStepThatOpens()
    {
        QWidget window;
        QLineEdit deposit;
        QVERIFY(showAndFocusField(window, deposit));
        auto inputPause = TypeAhead::pauseInput();
        QTest::keyClick(window.windowHandle(), Qt::Key_5);
        QTimer tab; // runs directly before the queued key
        tab.setSingleShot(true);
        connect(&tab, &QTimer::timeout, &window,
                [&] { moveFocusAfterFocusChange(&window, [&] { inputPause = TypeAhead::pauseInput(); }); });
        tab.start(0);
        inputPause.reset();
        QTRY_VERIFY(inputPause);
        QCoreApplication::processEvents();
        QCOMPARE(deposit.text(), "");
        inputPause.reset();
        QTRY_COMPARE(deposit.text(), "5");
    }

    // The user clicks a button that is disabled until the codes of a new workstation are loaded.
    void clickWaitsUntilButtonIsEnabled()
    {
        OCContainer window;
        QPushButton rooms, leave;
        QVERIFY(showAndFocusField(window, rooms));
        window.layout()->addWidget(&leave);
        QTest::qWait(10); // waits for the layout
        int openCount = 0, leaveCount = 0;
        connect(&rooms, &QPushButton::clicked, &window, [&] { ++openCount; });
        connect(&leave, &QPushButton::clicked, &window, [&] { ++leaveCount; });
        rooms.setEnabled(false);
        auto inputPause = TypeAhead::pauseInput(&window);
        for (const auto *button : {&leave, &rooms})
            QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, button->geometry().center());
        QCOMPARE(leaveCount, 1); // an enabled button doesn't have to wait
        rooms.setEnabled(true);
        inputPause.reset();
        QTRY_COMPARE(openCount, 1);
    }

    // The user clicks the next action while the program is busy with the previous one. The click is refused, but the
    // user goes on after a pause. Enter must not start the previous action again.
    void refusedClickTakesFocusFromButton()
    {
        OCContainer window;
        QPushButton limit, transfer;
        QVERIFY(showAndFocusField(window, limit));
        window.layout()->addWidget(&transfer);
        QTest::qWait(10); // waits for the layout
        int limitCount = 0;
        connect(&limit, &QPushButton::clicked, &window, [&] { ++limitCount; });
        auto inputPause = TypeAhead::pauseInput();
        QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, transfer.geometry().center());
        transfer.setEnabled(false);
        inputPause.reset();
        QTRY_VERIFY(!TypeAhead::queuesNewInput());
        waitForTypingPause();
        QTest::keyClick(window.windowHandle(), Qt::Key_Return);
        QCOMPARE(limitCount, 0);
    }

    // While a form is being saved, the user already types the Chinese name for the next one.
    void inputMethodGetsNoKeysWhileInputIsPaused()
    {
        QWidget window;
        QLineEdit name;
        QVERIFY(showAndFocusField(window, name));
        const auto isInputMethodEnabled = [&name] {
            QInputMethodQueryEvent query(Qt::ImEnabled);
            QApplication::sendEvent(&name, &query);
            return query.value(Qt::ImEnabled).toBool();
        };
        auto inputPause = TypeAhead::pauseInput();
        QVERIFY(!isInputMethodEnabled());
        inputPause.reset();
        QVERIFY(isInputMethodEnabled());
    }

    // The user clicks the next action while the form of the previous one is still being saved above it.
    void clickBehindSavingFormWaitsUntilItCloses()
    {
        QWidget window;
        window.resize(900, 600);
        QPushButton next;
        QVERIFY(showAndFocusField(window, next));
        int clickCount = 0;
        connect(&next, &QPushButton::clicked, &window, [&] { ++clickCount; });
        for (const bool closes : {true, false}) {
            auto *form = new FormDialog("wakeup", QVariantMap(), {{"room", "rmno", new QLineEdit}}, {});
            form->open();
            typeKeys(window, "5"); // otherwise, the second click would only repeat the first one
            auto inputPause = TypeAhead::pauseInput();
            QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, next.geometry().topLeft() + QPoint(5, 5));
            if (closes)
                form->dismiss();
            inputPause.reset();
            QTRY_VERIFY(!TypeAhead::queuesNewInput());
            QCOMPARE(clickCount, 1);
            if (!closes)
                form->dismiss();
            waitForTypingPause();
        }
    }

    // While a code is being looked up, the user clicks. A click on "Cancel" discards the queued keys; during a search
    // (DiscardKeys), any click does.
    void clickOnCancelDiscardsQueuedKeys()
    {
        QWidget window;
        QLineEdit code, next;
        QPushButton cancel;
        setText(&cancel, "cancelLabel");
        QVERIFY(showAndFocusField(window, code));
        window.layout()->addWidget(&next);
        window.layout()->addWidget(&cancel);
        QTest::qWait(10);
        int enterCount = 0, cancelCount = 0;
        connect(&next, &QLineEdit::returnPressed, &window, [&] { ++enterCount; });
        connect(&cancel, &QPushButton::clicked, &window, [&] { ++cancelCount; });
        const QKeyEvent tab(QEvent::KeyPress, Qt::Key_Tab, {}, "\t");
        const auto clickWidget = [&](const QWidget &target) {
            QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, target.geometry().center());
        };
        for (const auto &[clickPolicy, target, isClickQueued] :
             {std::tuple(TypeAhead::QueueClick, static_cast<QWidget *>(&next), true),
              std::tuple(TypeAhead::QueueClick, static_cast<QWidget *>(&cancel), false),
              std::tuple(TypeAhead::DiscardKeys, static_cast<QWidget *>(&next), false)}) {
            code.setFocus();
            auto codeLookupPause = TypeAhead::pauseInput(&code, tab, clickPolicy);
            QTest::keyClick(window.windowHandle(), Qt::Key_Return);
            clickWidget(*target);
            QCOMPARE(TypeAhead::queuesNewInput(), isClickQueued);
            codeLookupPause.reset();
            QTRY_VERIFY(!TypeAhead::queuesNewInput());
        }
        QVERIFY(next.hasFocus());
        QCOMPARE(std::pair(enterCount, cancelCount), std::pair(1, 1));
        auto inputPause = TypeAhead::pauseInput();
        QTest::keyClick(window.windowHandle(), Qt::Key_Return);
        clickWidget(cancel);
        hideToast();
        clickWidget(cancel);     // an impatient user
        QVERIFY(currentToast()); // tells them that the program is busy
        inputPause.reset();
        QTRY_COMPARE(cancelCount, 2);
        // If this button also cancels what the program is waiting for, neither the click nor Esc has to wait.
        TypeAhead::setCancelButton(&cancel);
        inputPause = TypeAhead::pauseInput();
        for (const bool isByKey : {true, false}) {
            QTest::keyClick(window.windowHandle(), Qt::Key_Return);
            if (isByKey)
                QTest::keyClick(window.windowHandle(), Qt::Key_Escape);
            else
                clickWidget(cancel);
            QCOMPARE(cancelCount, isByKey ? 3 : 4);
            QVERIFY(!TypeAhead::isInputQueued());
        }
        QCOMPARE(enterCount, 1);
    }

    // A queued letter is discarded because its field was rejected. The rest of the name is ignored, too. So is a text
    // after a shortcut that didn't open the next step, because this field was rejected.
    void rejectedTextIsDiscardedCompletely()
    {
        QWidget window;
        QLineEdit name;
        QVERIFY(showAndFocusField(window, name));
        const auto typeLetter = [&](char key) { QTest::keyClick(window.windowHandle(), key); };
        auto savePause = TypeAhead::pauseInput();
        typeLetter('l');
        TypeAhead::discardQueuedInput(&name);
        savePause.reset();
        typeLetter('u');
        QCOMPARE(name.text(), "");
        waitForTypingPause();
        typeLetter('u');
        QCOMPARE(name.text(), "u");
        bindShortcut(&window, Qt::ALT | Qt::Key_2, [&] { TypeAhead::discardQueuedInput(&name); });
        QTest::keyClick(window.windowHandle(), Qt::Key_2, Qt::AltModifier);
        typeLetter('l');
        QCOMPARE(name.text(), "u");
    }

    // A date field refuses a shortcut before it reaches the window.
    void textAfterInvalidDateIsIgnored()
    {
        QWidget window;
        DateField date;
        QLineEdit nights;
        QVERIFY(showAndFocusField(window, date));
        window.layout()->addWidget(&nights);
        bindShortcut(&window, Qt::ALT | Qt::Key_2, [] {});
        typeKeys(window, "1331");
        QTest::keyClick(window.windowHandle(), Qt::Key_2, Qt::AltModifier);
        QTest::keyClick(window.windowHandle(), Qt::Key_Tab);
        QTest::keyClick(window.windowHandle(), '7');
        QCOMPARE(nights.text(), "");
    }

    // The keys were queued for the previous form, before the payment form was displayed.
    void paymentFormDiscardsQueuedKeys()
    {
        QWidget window;
        QLineEdit amount;
        QVERIFY(showAndFocusField(window, amount));
        const auto typeDigit = [&] { QTest::keyClick(window.windowHandle(), Qt::Key_5); };
        auto inputPause = TypeAhead::pauseInput();
        typeDigit();
        QTest::qWait(20);
        TypeAhead::requireReading(&window); // the next amount
        inputPause.reset();
        waitForTypingPause();
        QCOMPARE(amount.text(), "");
        inputPause = TypeAhead::pauseInput();
        typeDigit();
        inputPause.reset();
        QTRY_COMPARE(amount.text(), "5");

        // After a partial payment, further clicks must not pay the rest, or return money, until the user pauses. That
        // also applies if they click while another request is running.
        QPushButton payButton;
        window.layout()->addWidget(&payButton);
        payButton.show();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
        int paymentCount = 0;
        connect(&payButton, &QPushButton::clicked, &window, [&] { ++paymentCount; });
        const auto clickAfter = [&](std::chrono::milliseconds duration) {
            pauseAsUser(duration);
            QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, payButton.geometry().center());
        };
        clickAfter({});
        pauseAsUser(TypeAhead::typingPause); // until the reply arrives
        payButton.setText("Return");
        TypeAhead::requireReading(&window);
        inputPause = TypeAhead::pauseInput();
        for (int i = 0; i < 2; ++i)
            clickAfter(TypeAhead::screenReadingPause);
        inputPause.reset();
        clickAfter(TypeAhead::screenReadingPause);
        QCOMPARE(paymentCount, 1);
        clickAfter(TypeAhead::typingPause);
        QCOMPARE(paymentCount, 2);
    }

    // The user types an amount just when the payment form opens, so it is ignored. The next Enter must not confirm the
    // suggested amount.
    void paymentIsNotConfirmedAfterIgnoredAmount()
    {
        QWidget window;
        QLineEdit below;
        QVERIFY(showAndFocusField(window, below));
        int paymentCount = 0;
        auto *form = new FormDialog("settle_take", QVariantMap(), {{"pay", "amount", new NumericTextinput}},
                                    [&](const QVariantMap &, const CompletionHandler &) { ++paymentCount; });
        const auto pressKeyAndPause = [&](Qt::Key key) {
            QTest::keyClick(window.windowHandle(), key);
            pauseAsUser(TypeAhead::screenReadingPause);
        };
        QTest::keyClick(window.windowHandle(), Qt::Key_1);
        form->open();
        pressKeyAndPause(Qt::Key_5);
        pressKeyAndPause(Qt::Key_Return);
        QCOMPARE(paymentCount, 0);
        // The user clicks a button that the form covers, and types what was meant for that button.
        QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, {1, 1});
        QTest::keyClick(window.windowHandle(), Qt::Key_7);
        pressKeyAndPause(Qt::Key_Return);
        QCOMPARE(paymentCount, 0);
        // The user types an amount while the form is loading. Only then does the form focus the field.
        waitForTypingPause();
        auto *amount = QApplication::focusWidget();
        pressKeyAndPause(Qt::Key_Tab);
        auto inputPause = TypeAhead::pauseInput();
        QTest::keyClick(window.windowHandle(), Qt::Key_5);
        {
            const UserActionScope reply(UserActionId::latest());
            TypeAhead::requireReading(form);
            amount->setFocus();
        }
        inputPause.reset();
        waitForTypingPause();
        pressKeyAndPause(Qt::Key_Return);
        QCOMPARE(paymentCount, 0);
        waitForTypingPause();
        pressKeyAndPause(Qt::Key_Return);
        QCOMPARE(paymentCount, 1);
        form->dismiss();
    }

    // The user types a charge although the button of the next action has the focus. Its Tab and Enter must not press a
    // button.
    void textTypedOnButtonIsIgnoredAsAWhole()
    {
        OCContainer window;
        QPushButton post("Post"), checkOut("Check out");
        QVERIFY(showAndFocusField(window, post));
        window.layout()->addWidget(&checkOut);
        int pressCount = 0;
        for (const auto *button : {&post, &checkOut})
            connect(button, &QPushButton::clicked, &window, [&] { ++pressCount; });
        delete currentToast();
        typeKeys(window, "20\t58\r");
        QVERIFY(currentToast());
        QCOMPARE(pressCount, 0);
        waitForTypingPause();
        typeKeys(window, "\r");
        QCOMPARE(pressCount, 1);
    }

    // The reply to an earlier key press tries to move the focus. The current field keeps the focus, and must not emit
    // editingFinished().
    void lateReplyDoesNotStealFocus()
    {
        QWidget window;
        QLineEdit nights, rate;
        QVERIFY(showAndFocusField(window, nights));
        window.layout()->addWidget(&rate);
        rate.show();
        int finishedCount = 0;
        connect(&nights, &QLineEdit::editingFinished, &window, [&] { ++finishedCount; });
        UserActionId typed;
        connect(&nights, &QLineEdit::textEdited, &window, [&] { typed = UserActionId::current(); });
        const auto typeAndGetAction = [&](char key) {
            QTest::keyClick(window.windowHandle(), key);
            QTest::qWait(20); // the reply arrives later
            return typed;
        };
        const auto answerAfterAction = [&](const UserActionId &firstAction) {
            const UserActionScope later(firstAction);
            rate.setFocus();
        };
        const auto firstAction = typeAndGetAction('1');
        const auto secondAction = typeAndGetAction('2');
        answerAfterAction(firstAction);
        rate.setFocus(); // without a user action, as from a timer
        QVERIFY(nights.hasFocus() && finishedCount == 0);
        answerAfterAction(secondAction);
        QVERIFY(rate.hasFocus() && finishedCount == 1);
        typeAndGetAction('3');
        QCOMPARE(nights.text() + u'/' + rate.text(), "12/3");
        rate.hide();
        QVERIFY(nights.hasFocus());
    }

    void unrequestedPanelIgnoresKeysUntilPause()
    {
        QWidget window;
        QLineEdit name;
        QVERIFY(showAndFocusField(window, name));
        int answerCount = 0;
        const auto askToDiscard = [&] { TheAlert::confirm("Discard?", {&window, [&] { ++answerCount; }}); };
        const auto pressKey = [&](Qt::Key key) { QTest::keyClick(window.windowHandle(), key); };
        pressKey(Qt::Key_A);
        QTest::qWait(20);
        askToDiscard();
        delayProgram(TypeAhead::typingPause); // the next key is pressed before the question is visible
        pressKey(Qt::Key_Return);
        for (const auto key : {Qt::Key_Return, Qt::Key_Escape, Qt::Key_Return}) {
            pauseAsUser(TypeAhead::screenReadingPause / 2);
            pressKey(key);
        }
        QVERIFY(answerCount == 0 && Popup::isCoveredByModalPopup(&name));
        pauseAsUser(TypeAhead::screenReadingPause);
        pressKey(Qt::Key_Return);
        QCOMPARE(answerCount, 1);
        // The user clicks the next field and types on without having seen the question.
        window.resize(600, 400);
        askToDiscard();
        pauseAsUser(TypeAhead::screenReadingPause);
        QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, QPoint(8, 8));
        for (const auto key : {Qt::Key_Return, Qt::Key_5})
            pressKey(key);
        QCOMPARE(answerCount, 1);
        waitForTypingPause();
        pressKey(Qt::Key_Return);
        QCOMPARE(answerCount, 2);
        // Two questions open above each other. If the user presses Enter twice, they haven't read the second one.
        askToDiscard();
        askToDiscard();
        for (const int answers : {3, 4}) {
            pauseAsUser(TypeAhead::screenReadingPause);
            for (int i = 0; i < 2; ++i)
                pressKey(Qt::Key_Return);
            QCOMPARE(answerCount, answers);
        }
        // A question that the user asked for with a shortcut accepts keys at once.
        bindShortcut(&window, Qt::ALT | Qt::Key_Q, askToDiscard);
        QTest::keyClick(window.windowHandle(), Qt::Key_Q, Qt::AltModifier);
        pressKey(Qt::Key_Return);
        QCOMPARE(answerCount, 5);
        // A second Enter doesn't answer the question that opens after the first answer.
        bindShortcut(&window, Qt::ALT | Qt::Key_W, [&] { TheAlert::confirm("Leave?", {&window, askToDiscard}); });
        QTest::keyClick(window.windowHandle(), Qt::Key_W, Qt::AltModifier);
        for (int i = 0; i < 2; ++i)
            pressKey(Qt::Key_Return);
        QVERIFY(answerCount == 5 && Popup::isCoveredByModalPopup(&name));
        Popup::closeAllPopups();
        // A question that appears after leaving a card field ignores keys at first.
        MemberCardNumberInput card;
        window.layout()->addWidget(&card);
        connect(&card, &MemberCardNumberInput::fieldLeft, &window, askToDiscard);
        card.show();
        pressKey(Qt::Key_Tab);
        pressKey(Qt::Key_8);
        pressKey(Qt::Key_Tab);
        QTRY_VERIFY(Popup::isCoveredByModalPopup(&name));
        pressKey(Qt::Key_Return);
        QCOMPARE(answerCount, 5);
        waitForTypingPause();
        pressKey(Qt::Key_Return);
        QCOMPARE(answerCount, 6);
        // A second Enter on the button that opens a question doesn't answer it.
        QPushButton discardButton;
        discardButton.setAutoDefault(true); // Enter presses the button
        window.layout()->addWidget(&discardButton);
        connect(&discardButton, &QPushButton::clicked, &window, askToDiscard);
        discardButton.show();
        UserActionId::begin();
        discardButton.setFocus();
        pressKey(Qt::Key_Return);
        pressKey(Qt::Key_Return);
        QVERIFY(answerCount == 6 && Popup::isCoveredByModalPopup(&name));
        Popup::closeAllPopups();
        // A menu isn't a question, so it accepts keys at once.
        CalloutPanel menu({}, &window);
        int chosenItem = 0;
        Column{menu.createMenuItemButton("yes_label", [&] { chosenItem = 1; }),
               menu.createMenuItemButton("no_label", [&] { chosenItem = 2; })}
            .attachTo(menu.content());
        discardButton.disconnect();
        connect(&discardButton, &QPushButton::clicked, &window, [&] { menu.open(&discardButton); });
        for (const auto key : {Qt::Key_Return, Qt::Key_Tab, Qt::Key_Return})
            pressKey(key);
        QCOMPARE(chosenItem, 2);
    }

    // The user types on for the next form while a question is open, or while a popup without fields is still working.
    // Tab and Enter must not choose an answer, and the rest of the text must not get into the field below.
    void textTypedIntoPopupIsIgnoredAsAWhole()
    {
        QWidget window;
        NumericTextinput amount;
        QVERIFY(showAndFocusField(window, amount));
        int answerCount = 0;
        const auto pressKey = [&](Qt::Key key) { QTest::keyClick(window.windowHandle(), key); };
        UserActionId::begin(); // the user has asked for the question
        TheAlert::show("Unusual. Take it anyway?", {}, TheAlert::YES | TheAlert::NO, nullptr,
                       {&window, [&](TheAlert::Button) { ++answerCount; }}, {.defaultButtonFlag = TheAlert::NO});
        for (const auto key : {Qt::Key_2, Qt::Key_Tab, Qt::Key_5, Qt::Key_Return, Qt::Key_Return})
            pressKey(key);
        QCOMPARE(answerCount, 0);
        TheAlert::closeAllPopups();
        waitForTypingPause();
        auto *working = new CalloutPanel;
        UserActionId::begin();
        working->open(nullptr, true);
        pressKey(Qt::Key_1);
        working->close();
        delete currentToast(); // its time is over, but the user is still typing
        pressKey(Qt::Key_3);
        QVERIFY(currentToast());
        QCOMPARE(amount.text(), "");
        waitForTypingPause();
    }

    // After a record is saved, the focus is on "Add", and the user goes on typing the next record.
    void textOnAddButtonGoesToNewRecord()
    {
        OCContainer window;
        QPushButton add, remove;
        QLineEdit time, content;
        QVERIFY(showAndFocusField(window, add));
        for (auto *widget : std::initializer_list<QWidget *>{&remove, &time, &content})
            window.layout()->addWidget(widget);
        add.setProperty("opensFormForText", true);
        bool canAdd = true;
        int pressCount = 0;
        connect(&add, &QPushButton::clicked, &window, [&] {
            ++pressCount;
            if (canAdd)
                time.setFocus();
        });
        typeKeys(window, "7\ttaxi");
        QTRY_COMPARE(content.text(), "taxi");
        QCOMPARE(time.text(), "7");
        waitForTypingPause();
        UserActionId::begin();
        add.setFocus();
        typeKeys(window, "\tbus"); // skips the first field
        QTRY_COMPARE(content.text(), "bus");
        QCOMPARE(time.text(), "7");
        // The Tab in the last field of the previous record, before a click on "Save", doesn't belong to the next text.
        connect(&remove, &QPushButton::clicked, &window, [&] { add.setFocus(); });
        typeKeys(window, "\t");
        QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, remove.geometry().center());
        typeKeys(window, "8\tcar");
        QTRY_COMPARE(content.text(), "car");
        // If no form opens, the text is refused, even if the user pauses before its last Tab.
        canAdd = false;
        UserActionId::begin();
        add.setFocus();
        typeKeys(window, "taxi");
        QTest::qWait(50);
        typeKeys(window, "s");
        waitForTypingPause();
        typeKeys(window, "\t\r");
        QCOMPARE(pressCount, 4);
        QVERIFY(add.hasFocus());
        waitForTypingPause();
    }

    // After a record was added, its list has the focus. Text begins the next record, even after Caps Lock, but Enter
    // has no effect until the user has selected a row.
    void textInListAfterAddingGoesToNewRecord()
    {
        OCContainer window;
        Grid list({{"name", "name", 100}});
        list.setRows(QVariantList{QVariantMap{{"name", "Zhou"}}, QVariantMap{{"name", "Kim"}}});
        QPushButton add;
        QLineEdit name;
        QVERIFY(showAndFocusField(window, list));
        for (auto *widget : std::initializer_list<QWidget *>{&add, &name})
            window.layout()->addWidget(widget);
        add.setProperty("opensFormForText", true);
        connect(&add, &QPushButton::clicked, &name, [&] { name.setFocus(); });
        for (const bool canAdd : {true, false}) {
            add.setVisible(canAdd);
            name.clear();
            list.selectRow(0);
            OCContainer::focusAfterAction(&list, &add);
            waitForTypingPause();
            typeKeys(window, "\r");
            QVERIFY(list.hasFocus());
            waitForTypingPause();
            QTest::keyClick(window.windowHandle(), Qt::Key_CapsLock);
            typeKeys(window, "k");
            QTRY_COMPARE(name.text(), canAdd ? "k" : "");
            QCOMPARE(value(list.selectedItem(), "name"), canAdd ? "Zhou" : "Kim");
        }
        waitForTypingPause();
        add.show();
        OCContainer::focusAfterAction(&list, &add);
        typeKeys(window, " "); // selects the current row, as in any list
        QVERIFY(list.hasFocus());
    }

    // In a list, letters select the row that begins with them. Any other text was meant for something else.
    void textThatListCantUseIsRefused()
    {
        OCContainer window;
        Grid list({{"name", "name", 100}});
        list.setRows(QVariantList{QVariantMap{{"name", "Kim"}}, QVariantMap{{"name", "Zhou"}}});
        QPushButton remove;
        QVERIFY(showAndFocusField(window, list));
        window.layout()->addWidget(&remove);
        list.selectRow(0);
        delete currentToast();
        typeKeys(window, "zh");
        QCOMPARE(value(list.selectedItem(), "name"), "Zhou");
        QVERIFY(!currentToast());
        waitForTypingPause();
        typeKeys(window, " "); // only selects the current row
        QVERIFY(!currentToast());
        for (const auto *text : {"taxi\t\r", "key card\t\r"}) {
            delete currentToast();
            typeKeys(window, text);
            QVERIFY2(currentToast() && list.hasFocus(), text);
            QCOMPARE(value(list.selectedItem(), "name"), "Zhou");
            waitForTypingPause();
        }
        typeKeys(window, "k");
        QCOMPARE(value(list.selectedItem(), "name"), "Kim");
        waitForTypingPause();
    }

    // The user has chosen "No" with Tab. A letter must not select the default answer again, unless it follows at once:
    // then Tab was part of a text that the user was typing for another form.
    void letterKeepsChosenAnswer()
    {
        QWidget window;
        QLineEdit name;
        QVERIFY(showAndFocusField(window, name));
        for (const bool hasChosen : {true, false}) {
            auto answer = TheAlert::CANCEL;
            UserActionId::begin(); // the user has asked for the question
            TheAlert::show("Delete?", {}, TheAlert::YES | TheAlert::NO, nullptr,
                           {&window, [&](TheAlert::Button pressed) { answer = pressed; }});
            for (const auto key : {Qt::Key_Tab, Qt::Key_N, Qt::Key_Return}) {
                QTest::keyClick(window.windowHandle(), key);
                pauseAsUser(hasChosen || key != Qt::Key_Tab ? TypeAhead::typingPause : 0ms);
            }
            // Tab right before the letter may have belonged to a text. No answer is selected then.
            QCOMPARE(answer, hasChosen ? TheAlert::NO : TheAlert::CANCEL);
        }
    }

    void questionWaitsWhileAmountIsTyped()
    {
        QWidget window;
        NumericTextinput amount;
        QVERIFY(showAndFocusField(window, amount));
        int answerCount = 0, postponedCount = 0;
        const auto pressKey = [&](Qt::Key key) { QTest::keyClick(window.windowHandle(), key); };
        for (const auto visibleTime : {0ms, TypeAhead::screenReadingPause}) {
            TheAlert::show(
                "A door card?", {}, TheAlert::YES | TheAlert::NO, nullptr,
                {&window, [&](TheAlert::Button) { ++answerCount; }},
                {.defaultButtonFlag = TheAlert::YES, .onClosedByTyping = {&window, [&] { ++postponedCount; }}});
            pauseAsUser(visibleTime);
            pressKey(Qt::Key_5);
        }
        pressKey(Qt::Key_Return);
        QCOMPARE(amount.text(), "55");
        QVERIFY(answerCount == 0 && postponedCount == 2);
    }

    void inputMethodTextIsQueued()
    {
        QWidget window;
        QLineEdit name;
        QVERIFY(showAndFocusField(window, name));
        auto inputPause = TypeAhead::pauseInput();
        const auto composeLetter = [&](QChar letter) {
            QTest::sendKeyEvent(QTest::Click, window.windowHandle(), Qt::Key_unknown, letter, Qt::NoModifier);
        };
        // Text that the user is still composing already counts as typed.
        QInputMethodEvent composing("s", {});
        QCoreApplication::sendEvent(&name, &composing);
        QVERIFY(TypeAhead::isInputQueued());
        composeLetter('s');
        QInputMethodEvent composed;
        composed.setCommitString("é");
        QCoreApplication::sendEvent(&name, &composed);
        // Korean input methods send the space directly to the field. The user holds the key, so it is repeated.
        for (const bool isRepeated : {false, true}) {
            QKeyEvent space(QEvent::KeyPress, Qt::Key_Space, {}, 65, 0x20, 0, " ", isRepeated);
            QCoreApplication::sendEvent(&name, &space);
        }
        composeLetter('L');
        QCOMPARE(name.text(), "");
        inputPause.reset();
        QTRY_COMPARE(name.text(), "sé L");
    }

    // The user begins to type a Chinese name while the program is busy, and completes it afterwards. They don't
    // complete the next name, but click another field.
    void queuedLettersReachInputMethod()
    {
        struct ChineseInputMethod : QPlatformInputContext
        {
            QString letters;
            int lastKey = 0;
            bool filterEvent(const QEvent *event) override
            {
                const auto &key = *static_cast<const QKeyEvent *>(event);
                if (inputMethodAccepted() && key.modifiers() & Qt::ALT) { // returns shortcuts later, as fcitx does
                    auto *returnedKey = key.clone();
                    returnedKey->setTimestamp(0);
                    QCoreApplication::postEvent(QGuiApplication::focusWindow(), returnedKey);
                    return true;
                }
                if (!inputMethodAccepted() || key.type() != QEvent::KeyPress)
                    return false;
                lastKey = key.key();
                letters += key.text();
                if (letters == "wang ")
                    send({}, "王");
                else
                    send(letters, {});
                return true;
            }
            void commit() override { send({}, letters); }
            void send(const QString &preedit, const QString &text)
            {
                QInputMethodEvent composed(preedit, {});
                composed.setCommitString(text);
                if (!text.isEmpty())
                    letters.clear();
                QCoreApplication::sendEvent(QGuiApplication::focusObject(), &composed);
            }
        } inputMethod;
        QWidget window;
        QLineEdit name, city;
        QVERIFY(showAndFocusField(window, name));
        window.layout()->addWidget(&city);
        city.show();
        const QScopedValueRollback useInputMethod(QInputMethodPrivate::get(QGuiApplication::inputMethod())->testContext,
                                                  static_cast<QPlatformInputContext *>(&inputMethod));
        const auto type = [&](const QString &text, Qt::KeyboardModifiers modifiers = {}) {
            for (const auto letter : text) {
                QKeyEvent key(QEvent::KeyPress, letter.toUpper().unicode(), modifiers, 1, letter.unicode(), 0, letter);
                key.setTimestamp(1);
                if (!inputMethod.filterEvent(&key))
                    QCoreApplication::sendEvent(window.windowHandle(), &key);
            }
        };
        window.setFocus();
        auto inputPause = TypeAhead::pauseInput();
        type("wan");
        name.setFocus();
        inputPause.reset();
        type("g ");
        QTRY_COMPARE(name.text(), "王");
        window.setFocus();
        inputPause = TypeAhead::pauseInput();
        type("li");
        name.setFocus();
        QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, city.geometry().center());
        inputPause.reset();
        QTRY_VERIFY(city.hasFocus());
        QCOMPARE(name.text() + '/' + city.text(), "王li/");
        // The user saves the form while they are still composing. The program may be busy until then.
        QString savedCity;
        bindShortcut(&window, Qt::ALT | Qt::Key_S, [&] { savedCity = city.text(); });
        for (const bool isBusy : {false, true}) {
            city.clear();
            savedCity.clear();
            inputPause = isBusy ? TypeAhead::pauseInput() : nullptr;
            QCoreApplication::processEvents(); // Qt asks again whether the input method is enabled
            type("lu");
            type("s", Qt::AltModifier);
            inputPause.reset();
            QTRY_COMPARE(savedCity, "lu");
        }
        // A busy program reads a shortcut and the accent after it at once. The input method has missed the accent.
        name.setFocus();
        QKeyEvent accent(QEvent::KeyPress, Qt::Key_Dead_Acute, {}, 1, 1, 0);
        accent.setTimestamp(1);
        QCoreApplication::sendEvent(window.windowHandle(), &accent);
        QTRY_COMPARE(inputMethod.lastKey, int(Qt::Key_Dead_Acute));
    }

    // If Tab moved the focus while the user is composing the next text, Qt would commit that text too early.
    void queuedTabWaitsForComposedText()
    {
        QWidget window;
        QLineEdit name, city;
        QVERIFY(showAndFocusField(window, name));
        window.layout()->addWidget(&city);
        city.show();
        const auto sendComposedText = [](const QString &preedit, const QString &text) {
            QInputMethodEvent event(preedit, {});
            event.setCommitString(text);
            QCoreApplication::sendEvent(QApplication::focusWidget(), &event);
        };
        const auto composeAfterQueuedTab = [&] {
            auto inputPause = TypeAhead::pauseInput();
            sendComposedText({}, "王");
            QTest::keyClick(window.windowHandle(), Qt::Key_Tab);
            sendComposedText("bei", {});
            inputPause.reset();
            QTest::qWait(100);
            return TypeAhead::queuesNewInput();
        };
        QVERIFY(composeAfterQueuedTab() && name.hasFocus());
        sendComposedText({}, "北京");
        QTRY_COMPARE(name.text() + '/' + city.text(), "王/北京");
        // The input method doesn't report the end of the text. The queue must not wait forever.
        const std::function<void()> endings[] = {
            [&] { QTest::keyClick(window.windowHandle(), Qt::Key_End); },
            [&] { QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, name.geometry().center()); },
            [&] { QApplication::focusWidget()->hide(); }};
        for (const auto &endComposing : endings) {
            QVERIFY(composeAfterQueuedTab());
            endComposing();
            QTRY_VERIFY(!TypeAhead::queuesNewInput());
        }
    }

    void clickWhileComposingDoesNotRepeatText()
    {
        QWidget window;
        QLineEdit name, address;
        QVERIFY(showAndFocusField(window, name));
        window.layout()->addWidget(&address);
        address.show();
        const auto sendComposedText = [](const QString &preedit, const QString &text) {
            QInputMethodEvent event(preedit, {});
            event.setCommitString(text);
            QCoreApplication::sendEvent(QApplication::focusWidget(), &event);
        };
        sendComposedText("김", {});
        QVERIFY(TypeAhead::isUserTypingIn(&name));
        UserActionId::begin(); // the user clicks the address
        sendComposedText({}, "김");
        address.setFocus();
        sendComposedText({}, {});
        sendComposedText({}, "김");
        QCOMPARE(name.text() + '/' + address.text(), "김/");
        for (const auto *text : {"김", "포"}) {
            sendComposedText(text, {});
            sendComposedText({}, text);
        }
        QCOMPARE(address.text(), "김포");
        // The user clicks the field in which they are composing. This input method commits the text only afterwards.
        sendComposedText("시", {});
        QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, address.geometry().center());
        sendComposedText({}, "시");
        QCOMPARE(address.text(), "김포시");
    }

    // A task waits for the end of a save, for example because a document was scanned. But the save opens a question, so
    // the task's fallback runs instead. The user hasn't typed before the question, so Enter answers it.
    void discardedTaskRunsItsFallback()
    {
        QWidget window;
        QLineEdit name;
        QVERIFY(showAndFocusField(window, name));
        QStringList executedTasks;
        const auto inputPause = TypeAhead::pauseInput(&window);
        TypeAhead::runAfterQueuedInput([&] { executedTasks << "read"; }, [&] { executedTasks << "kept"; });
        TheAlert::confirm("Sure?", {&window, [&] { executedTasks << "answered"; }});
        waitForTypingPause();
        QTest::keyClick(window.windowHandle(), Qt::Key_Return);
        QTRY_COMPARE(executedTasks.join(' '), "kept answered");
    }
};

QTEST_MAIN(TypeAheadTest)
#include "type_ahead.moc"
