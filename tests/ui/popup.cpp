#include "ui/forms/field_error.h"
#include "ui/forms/layout.h"
#include "ui/input/shortcut.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/oc_container.h"
#include "ui/panels/the_alert.h"

#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTableWidget>
#include <QTest>

class PopupTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void init()
    {
        window = std::make_unique<QWidget>();
        focusedField = new QLineEdit(window.get());
        window->resize(1024, 768);
        window->show();
        QVERIFY(QTest::qWaitForWindowActive(window.get()));
        focusedField->setFocus();
    }

    void messageBoxRepliesOnce_data()
    {
        QTest::addColumn<int>("buttons");
        QTest::addColumn<int>("requestedDefault");
        QTest::addColumn<int>("key");
        QTest::addColumn<int>("answer");
        const int yes = TheAlert::YES, no = TheAlert::NO, ok = TheAlert::OK, cancel = TheAlert::CANCEL;
        QTest::addRow("Esc on OK alone cancels") << ok << ok << int(Qt::Key_Escape) << cancel;
        QTest::addRow("Esc on a question is No") << (yes | no) << ok << int(Qt::Key_Escape) << no;
        QTest::addRow("Esc prefers Cancel") << (yes | no | cancel) << ok << int(Qt::Key_Escape) << cancel;
        QTest::addRow("first button replaces a missing default") << (yes | no) << ok << int(Qt::Key_Return) << yes;
        QTest::addRow("second button is the default") << (yes | no) << no << int(Qt::Key_Enter) << no;
        QTest::addRow("arrow and space") << (yes | no) << yes << int(Qt::Key_Right) << no;
        QTest::addRow("no buttons requested") << 0 << ok << int(Qt::Key_Return) << ok;
    }
    void messageBoxRepliesOnce()
    {
        QFETCH(int, buttons);
        QFETCH(int, requestedDefault);
        QFETCH(int, key);
        QList<int> receivedAnswers;
        QPointer box = TheAlert::show("text", "title", TheAlert::Buttons(buttons), nullptr,
                                      {this, [&](TheAlert::Button pressed) { receivedAnswers.append(pressed); }},
                                      {.defaultButtonFlag = TheAlert::Button(requestedDefault)});
        QVERIFY(Popup::isCoveredByModalPopup(focusedField) && !Popup::isCoveredByModalPopup(box));
        // The user was typing a number into the field, so these keys must not answer the question.
        for (const int typed : {Qt::Key_3, Qt::Key_Space, Qt::Key_Return})
            QTest::keyClick(window->windowHandle(), Qt::Key(typed));
        QVERIFY(box && receivedAnswers.isEmpty());
        pressKeyInFocusedWidget(key);
        if (key == Qt::Key_Right)
            pressKeyInFocusedWidget(Qt::Key_Space);
        QTRY_VERIFY(!box);
        QFETCH(int, answer);
        QCOMPARE(receivedAnswers, QList<int>{answer});
        QVERIFY(focusedField->hasFocus() && !Popup::isCoveredByModalPopup(focusedField));
    }

    // The text was selected when the popup opened. The next digit must still replace it: 2 nights, not 21.
    void closingPopupRestoresSelection()
    {
        focusedField->setText("1");
        focusedField->selectAll();
        TheAlert::show("text");
        TheAlert::show("more");
        pressKeyInFocusedWidget(Qt::Key_Return);
        pressKeyInFocusedWidget(Qt::Key_Return);
        QTest::keyClicks(QApplication::focusWidget(), "2");
        QCOMPARE(focusedField->text(), "2");
    }

    // When the user leaves a card field, a question opens. After the answer, the text of the next field is selected.
    void fieldFocusedAfterPanelSelectsItsText()
    {
        QLineEdit nights("1", window.get());
        nights.show();
        connect(focusedField, &QLineEdit::editingFinished, this, [] { TheAlert::show("text"); });
        nights.setFocus(Qt::TabFocusReason);
        pressKeyInFocusedWidget(Qt::Key_Return);
        QVERIFY(nights.hasFocus());
        QTest::keyClicks(&nights, "2");
        QCOMPARE(nights.text(), "2");
    }

    // The editor of the cell closes while the panel is open.
    void focusReturnsToEditedTable()
    {
        QTableWidget table(1, 1, window.get());
        table.show();
        table.setFocus();
        table.setCurrentCell(0, 0);
        pressKeyInFocusedWidget(Qt::Key_7);
        QVERIFY(!table.hasFocus());
        TheAlert::show("text");
        QTest::qWait(1);
        pressKeyInFocusedWidget(Qt::Key_Return);
        QVERIFY(table.hasFocus());
    }

    // Sending a form disables it together with the field that had the focus.
    void focusReturnsAfterDisabledFormCloses()
    {
        CalloutPanel panel({}, window.get());
        auto *amount = new QLineEdit;
        Column{amount}.attachTo(panel.content());
        panel.open(nullptr, true);
        QVERIFY(amount->hasFocus());
        panel.content()->setEnabled(false);
        panel.close();
        QVERIFY(focusedField->hasFocus());
    }

    void toastDoesNotCoverMessageBox()
    {
        focusedField->move(window->rect().center());
        auto *box = TheAlert::show("text");
        showFieldHint(focusedField, QString(80, 'x'));
        const auto *toastLabel = window->findChild<QLabel *>({}, Qt::FindDirectChildrenOnly);
        const auto sharedArea = toastLabel->geometry() & box->geometry();
        QVERIFY(!sharedArea.isEmpty());
        QVERIFY(window->childAt(sharedArea.center()) != toastLabel);
        pressKeyInFocusedWidget(Qt::Key_Return);
    }

    void longWordFitsMessageBox()
    {
        const QPointer box = TheAlert::show(QString(400, 'x'));
        QVERIFY(box->width() < window->width());
        pressKeyInFocusedWidget(Qt::Key_Tab);
        QVERIFY(!box->defaultButton()->hasFocus());
        pressKeyInFocusedWidget(Qt::Key_Return);
        QTRY_VERIFY(!box);
    }

    void countdownPressesDefaultButton()
    {
        QList<int> receivedAnswers;
        auto *box = TheAlert::show("text", "title", TheAlert::OK, nullptr,
                                   {this, [&](TheAlert::Button pressed) { receivedAnswers.append(pressed); }},
                                   {.secondForCancel = 2, .isForce = true, .okLabel = "Go"});
        pressKeyInFocusedWidget(Qt::Key_Return);
        QVERIFY(box->isOpen() && receivedAnswers.isEmpty());
        QTRY_COMPARE(box->defaultButton()->text(), "Go (1)");
        QTRY_COMPARE(receivedAnswers, QList<int>{TheAlert::OK});
    }

    // While the popup is open, a late reply sets the focus to a field below it.
    void innermostPopupHandlesKeys()
    {
        int saveCount = 0;
        bindShortcut(window.get(), Qt::Key_F2, [&] { ++saveCount; });
        auto *first = TheAlert::show("first");
        auto *second = TheAlert::show("second");
        QCOMPARE(TheAlert::show("second"), second); // the same message isn't shown twice
        focusedField->setFocus();
        QVERIFY(second->isAncestorOf(QApplication::focusWidget()));
        pressKeyInFocusedWidget(Qt::Key_F2);
        pressKeyInFocusedWidget(Qt::Key_Escape);
        QVERIFY(first->isOpen() && !second->isOpen());
        pressKeyInFocusedWidget(Qt::Key_F2);
        pressKeyInFocusedWidget(Qt::Key_Escape);
        QVERIFY(!first->isOpen());
        QCOMPARE(saveCount, 0);
        QTest::qWait(int(TypeAhead::typingPause.count()) + 50); // keys are ignored after an unavailable shortcut
        pressKeyInFocusedWidget(Qt::Key_F2);
        QCOMPARE(saveCount, 1);
    }

    // Esc must not reach the screen below the panel, because the user would lose unfinished input there.
    void escClosesOnlyFocusedPanel()
    {
        int screenEscCount = 0;
        bindShortcut(window.get(), Qt::Key_Escape, [&] { ++screenEscCount; });
        CalloutPanel panel("title", focusedField);
        panel.open(focusedField);
        pressKeyInFocusedWidget(Qt::Key_Escape);
        QVERIFY(!panel.isOpen() && screenEscCount == 0);
        pressKeyInFocusedWidget(Qt::Key_Escape);
        QCOMPARE(screenEscCount, 1);
    }

    void callbacksAreDroppedWithOwner()
    {
        bool isAnswered = false;
        auto owner = std::make_unique<QObject>();
        TheAlert::confirm("really?", {owner.get(), [&] { isAnswered = true; }});
        owner.reset();
        pressKeyInFocusedWidget(Qt::Key_Return);
        QVERIFY(!isAnswered);
    }

    void screensAreNotifiedOfOpeningAndClosing()
    {
        struct Screen : OCContainer
        {
            using OCContainer::OCContainer;
            void opened() override { log += 'o'; }
            void closed() override { log += 'c'; }
            QString log;
        };
        auto *screen = new Screen(window.get());
        QCOMPARE(screen->log, "");
        screen->show();
        QPointer openContext = screen->contextWhileOpen();
        screen->show();
        window->hide();
        QVERIFY(!openContext);
        screen->hide();
        window->show();
        screen->show();
        QCOMPARE(screen->log, "oco");
    }

private:
    static void pressKeyInFocusedWidget(int key) { QTest::keyClick(QApplication::focusWidget(), Qt::Key(key)); }

    std::unique_ptr<QWidget> window;
    QLineEdit *focusedField = nullptr;
};

QTEST_MAIN(PopupTest)
#include "popup.moc"
