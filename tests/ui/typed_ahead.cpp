#include "ui/forms/typed_ahead.h"

#include "ui/forms/form_dialog.h"
#include "ui/forms/layout.h"
#include "ui/forms/shortcut.h"
#include "ui/panels/the_alert.h"

#include <QLineEdit>
#include <QTest>

class TypedAheadTest : public QObject
{
    Q_OBJECT

    static bool opens(QWidget &window, QLineEdit &field)
    {
        TypedAhead::start();
        Column{&field}.attachTo(&window);
        window.show();
        field.setFocus();
        return QTest::qWaitForWindowActive(&window);
    }

private Q_SLOTS:
    // The program goes on to an amount while a guest's number is still being typed.
    void aTextDoesNotGoOnInAnAmount_data()
    {
        QTest::addColumn<int>("key");
        QTest::addColumn<QString>("amount");
        QTest::addRow("digits") << int(Qt::Key_3) << "7";
        QTest::addRow("capital") << int(Qt::Key_Shift) << "7";
        QTest::addRow("correction") << int(Qt::Key_Backspace) << "7";
        QTest::addRow("another text") << int(Qt::Key_Return) << "712";
    }
    void aTextDoesNotGoOnInAnAmount()
    {
        TypedAhead::start();
        QWidget window;
        QLineEdit number, amount("7");
        TypedAhead::guard(&amount);
        Column{&number, &amount}.attachTo(&window);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        number.setFocus();
        QTest::keyClick(&number, Qt::Key_Tab); // where the row before this one ended
        number.setFocus();
        QTest::keyClicks(&number, "P55");
        amount.setFocus();
        QFETCH(int, key);
        QTest::keyClick(&amount, Qt::Key(key));
        QTest::keyClicks(&amount, "12");
        QTEST(amount.text(), "amount");
        QCOMPARE(number.text(), "P55");
    }

    // Letters of some keyboards come without a name for their key.
    void lettersWithoutAKeyWaitToo()
    {
        QWidget window;
        QLineEdit name;
        QVERIFY(opens(window, name));
        const auto type = [&](const QString &text) {
            for (const QChar letter : text)
                QTest::sendKeyEvent(QTest::Click, window.windowHandle(), Qt::Key_unknown, letter, Qt::NoModifier);
        };
        type("Bo");
        auto underWay = TypedAhead::pause();
        type(" Baker");
        underWay.reset();
        QTRY_COMPARE(name.text(), "Bo Baker");
    }

    // Impatience: the order is under way, and the next screen gives the key another meaning.
    void aShortKeyPressedAgainMeanwhileCountsOnce()
    {
        QWidget window;
        QLineEdit name;
        QVERIFY(opens(window, name));
        int orders = 0;
        std::shared_ptr<void> underWay;
        shortcut(&window, Qt::ALT | Qt::Key_S, [&] {
            ++orders;
            underWay = TypedAhead::pause();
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
        underWay.reset();
        QTest::keyClick(window.windowHandle(), Qt::Key_X, Qt::AltModifier);
        QCOMPARE(name.text(), "ab");
    }

    // A question is no form: nobody has read it yet.
    void whatFollowsAnOrderIsForTheFormThatItOpens()
    {
        QWidget window;
        QLineEdit below;
        QVERIFY(opens(window, below));
        QPointer<QLineEdit> name = new QLineEdit;
        QPointer<FormDialog> form;
        bool isAnswered = false;
        shortcut(&window, Qt::ALT | Qt::Key_N, [&] {
            form = new FormDialog("name", QVariantMap(), {{"name", "name", name}},
                                  [](const QVariantMap &, const FormDialog::Done &) {});
            form->open();
        });
        shortcut(&window, Qt::ALT | Qt::Key_Q, [&] { TheAlert::ask("Sure?", {&window, [&] { isAnswered = true; }}); });
        const auto press = [&](Qt::Key order, Qt::Key next) {
            const auto underWay = TypedAhead::pause();
            QTest::keyClick(window.windowHandle(), order, Qt::AltModifier);
            QTest::keyClick(window.windowHandle(), next);
        };
        press(Qt::Key_N, Qt::Key_A);
        QTRY_VERIFY(name && name->text() == "a");
        form->close(false);
        press(Qt::Key_Q, Qt::Key_Return);
        QTest::qWait(50);
        QVERIFY(!isAnswered);
    }
};

QTEST_MAIN(TypedAheadTest)
#include "typed_ahead.moc"
