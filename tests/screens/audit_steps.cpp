#include "screens/audit/audit_steps.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "peers/hotel_fixture.h"
#include "screens/audit/night_audit_client.h"
#include "ui/grids/grid.h"
#include "ui/panels/the_alert.h"

#include <QLabel>
#include <QPushButton>

class AuditStepsTest : public QObject
{
    Q_OBJECT

    std::unique_ptr<QWidget> step;

    // Selects the first guest who hasn't arrived.
    QPushButton *openPageAndFindNoShowButton()
    {
        step.reset(createAuditStepPage("arrivals", {}));
        step->show();
        auto *guests = step->findChild<Grid *>();
        if (!QTest::qWaitFor([guests] { return guests->model()->rowCount() > 0; }, 60000))
            return nullptr;
        guests->selectRow(0);
        return findButton(*step, "resrv_sta_no_show");
    }

    static QPushButton *findButton(const QWidget &parent, const char *caption)
    {
        const auto buttons = parent.findChildren<QPushButton *>();
        const auto found = std::ranges::find_if(buttons, [caption](const QPushButton *button) {
            return button->isVisible() && button->text() == Language::text(caption);
        });
        return found == buttons.end() ? nullptr : *found;
    }

private Q_SLOTS:
    // Right after the night audit, the list contains the guests who are expected for the coming night. They can't be
    // marked as no-shows yet.
    void noShowIsDisabledBeforeNoon()
    {
        const QTemporaryDir folder;
        const auto hotel = startHotelAndLogIn(folder.path());
        QVERIFY(hotel);
        for (const int day : {1, -1}) { // a whole day, so that the current time doesn't matter
            DateUtils::bizDate = DateUtils::serverTime().date().addDays(day).startOfDay();
            const auto *button = openPageAndFindNoShowButton();
            QVERIFY(button);
            QCOMPARE(button->isEnabled(), day < 0);
        }
        step.reset();
    }

    // The server refuses to close the day, because guests are still expected. The user tries again.
    void errorDisappearsWhenClosingIsRetried()
    {
        const QTemporaryDir folder;
        const auto hotel = startHotelAndLogIn(folder.path());
        QVERIFY(hotel);
        NightAuditView view;
        view.show();
        auto *dayClose = DayClose::instance();
        dayClose->startClosingDay(hotel->businessDate());
        QTRY_COMPARE(dayClose->state(), DayClose::Stopped);
        const auto isErrorShown = [&view, error = dayClose->errorText()] {
            return std::ranges::any_of(view.sna->findChildren<QLabel *>(), [error](const QLabel *label) {
                return label->isVisible() && label->text() == error;
            });
        };
        QTRY_VERIFY(isErrorShown());
        dayClose->startClosingDay(hotel->businessDate());
        QVERIFY(!isErrorShown());
    }

    // The arrow keys must still select another step.
    void enterOnBlockedStepKeepsFocus()
    {
        const QTemporaryDir folder;
        const auto hotel = startHotelAndLogIn(folder.path());
        QVERIFY(hotel);
        NightAuditView view;
        view.show();
        auto *steps = view.sna->dg;
        QTRY_VERIFY(steps->model()->rowCount() > 0);
        steps->setFocus();
        steps->selectRow(3);
        QVERIFY(!view.sna->stepBlockedReason(3).isEmpty());
        QTest::keyClick(steps, Qt::Key_Return);
        QVERIFY(steps->hasFocus());
    }

    void secondEnterDoesNotOpenRecordOfNextStep()
    {
        const QTemporaryDir folder;
        const auto hotel = startHotelAndLogIn(folder.path());
        QVERIFY(hotel);
        hotel->database.runAll("update master_base set sta = 'X'; delete from open_cashier where user_code <> 'CHEN'");
        NightAuditView view;
        view.show();
        QPushButton *closeBooks = nullptr;
        QTRY_VERIFY((closeBooks = findButton(view, "books_close")) && closeBooks->isEnabled());
        closeBooks->setFocus();
        closeBooks->click();
        view.findChild<TheAlert *>()->defaultButton()->click();
        const auto findRateChanges = [&] { return findButton(view, "house_price_adjust_audit"); };
        QTRY_VERIFY(findRateChanges() && findRateChanges()->isEnabled());
        auto *rateChanges = findRateChanges()->parentWidget()->parentWidget()->findChild<Grid *>();
        QVERIFY(rateChanges->hasFocus());
        const QSignalSpy opened(rateChanges, &Grid::rowActivated);
        QTest::keyClick(rateChanges, Qt::Key_Return);
        QVERIFY(opened.isEmpty());
    }

    void enterDoesNotCancelHeldReservation()
    {
        const QTemporaryDir folder;
        const auto hotel = startHotelAndLogIn(folder.path());
        QVERIFY(hotel);
        DateUtils::bizDate = DateUtils::serverTime().date().addDays(-1).startOfDay();
        for (const auto &[heldUntil, defaultAnswer] : {std::pair("-1 hour", "yesLabel"), {"+1 hour", "noLabel"}}) {
            hotel->database.run("update master_base set cutoff_date = datetime('now', 'localtime', ?)", {heldUntil});
            auto *button = openPageAndFindNoShowButton();
            QVERIFY(button);
            button->click();
            const auto *question = step->findChild<TheAlert *>();
            QVERIFY(question);
            QCOMPARE(question->defaultButton()->text(), Language::text(defaultAnswer));
        }
        step.reset();
    }
};

QTEST_MAIN(AuditStepsTest)
#include "audit_steps.moc"
