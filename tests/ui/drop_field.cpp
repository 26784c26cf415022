#include "ui/fields/drop_field.h"

#include "ui/forms/layout.h"

#include <QLabel>
#include <QShortcut>
#include <QTest>
#include <QToolButton>

namespace {
struct LoggingDropField : DropField
{
    explicit LoggingDropField(const DropDownPolicy &policy = {})
        : DropField(new QLineEdit, policy, nullptr)
    {
        connect(this, &DropField::editingFinished, [this] { eventLog += 'c'; });
    }
    QWidget *createDropDownPanel() override { return panelLabel = new QLabel("list"); }
    void fillDropDown() override { eventLog += 'o'; }
    void commitText() override { eventLog += isDropDownOpen() ? 'L' : 'l'; }
    void clearValue() override { edit->clear(); }
    bool handleKeyPress(QKeyEvent *key) override
    {
        if (key->key() == Qt::Key_Down)
            closeAndMoveOnUnlessPickedByKey();
        return isDropDownOpen() && key->key() == Qt::Key_Down;
    }
    using DropField::edit, DropField::closeAndMoveOnUnlessPickedByKey;
    QToolButton *button() { return edit->findChild<QToolButton *>(); }

    QWidget *panelLabel = nullptr;
    // o: the list was opened. l: the text was committed, L: with an open list. c: the user has finished editing.
    QString eventLog;
};
} // namespace

class DropFieldTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    // The list can be open while another field has the focus.
    void panelClosesWithItsField()
    {
        QWidget window;
        LoggingDropField field;
        QLineEdit nights;
        Column{&nights, &field, stretch}.attachTo(&window);
        window.resize(300, 400);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        nights.setFocus();
        field.openWithoutFocus();
        QVERIFY(field.isDropDownOpen());
        field.hide();
        QVERIFY(!field.isDropDownOpen());
    }

    void dropDownOpensAndCloses()
    {
        QWidget window;
        LoggingDropField field, code({.button = DropDownPolicy::Clears,
                                      .openKey = Qt::Key_F1,
                                      .closeKey = {},
                                      .showsButtonWhenTypingDisabled = false});
        QLineEdit before, after;
        Column{&before, &field, &code, &after, stretch}.attachTo(&window);
        int searchCount = 0;
        auto *search = new QShortcut(Qt::Key_F1, &window, [&searchCount] { ++searchCount; });
        window.resize(300, 400);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        before.setFocus();

        QTest::keyClick(&before, Qt::Key_Tab);
        QVERIFY(field.edit->hasFocus() && field.isDropDownOpen());
        QTest::keyClicks(field.edit, "12");
        QTest::keyClick(field.edit, Qt::Key_Down);
        QVERIFY(field.isDropDownOpen());
        // Esc closes the list first, and the screen after that.
        int screenEscCount = 0;
        auto *screenEsc = new QShortcut(Qt::Key_Escape, &window, [&screenEscCount] { ++screenEscCount; });
        QTest::keyClick(field.edit, Qt::Key_Escape);
        QVERIFY(!field.isDropDownOpen() && screenEscCount == 0);
        QTest::keyClick(field.edit, Qt::Key_Escape);
        QCOMPARE(screenEscCount, 1);
        delete screenEsc;
        QTest::keyClick(field.edit, Qt::Key_Down, Qt::ControlModifier);
        QVERIFY(field.isDropDownOpen());
        QTest::keyClick(field.edit, Qt::Key_Up, Qt::ControlModifier);
        QTest::mouseClick(field.button(), Qt::LeftButton);
        QVERIFY(field.isDropDownOpen());
        QTest::mouseClick(field.button(), Qt::LeftButton);
        QVERIFY(!field.isDropDownOpen());
        field.openDropDown();
        field.closeAndMoveOnUnlessPickedByKey();
        QCOMPARE(field.eventLog, "oooolc");
        QCOMPARE(field.text(), "12");

        QVERIFY(code.edit->hasFocus() && code.isDropDownOpen());
        code.edit->setText("DLX");
        code.setEditable(false);
        QTest::keyClick(code.edit, Qt::Key_F1);
        QTest::mouseClick(code.edit, Qt::LeftButton);
        QVERIFY(!code.isDropDownOpen());
        QCOMPARE(searchCount, 1);
        code.setEditable(true);
        QTest::keyClick(code.edit, Qt::Key_F1);
        QVERIFY(!code.isDropDownOpen() && searchCount == 2);
        delete search; // as in a dialog, which has no search shortcut
        QTest::keyClick(code.edit, Qt::Key_F1);
        QVERIFY(code.isDropDownOpen());
        after.setFocus();
        QTest::mouseClick(code.button(), Qt::LeftButton);
        QVERIFY(code.text().isEmpty() && code.isDropDownOpen());
        code.setEnabled(false);
        QVERIFY(!code.isDropDownOpen());

        // One click on the button of an unfocused field opens the list.
        after.setFocus();
        QTest::mouseClick(field.button(), Qt::LeftButton);
        QVERIFY(field.isDropDownOpen());
        QTest::mouseClick(&after, Qt::LeftButton);
        QVERIFY(!field.isDropDownOpen());
    }
};

QTEST_MAIN(DropFieldTest)
#include "drop_field.moc"
