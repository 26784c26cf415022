/*
 * Checks that a late reply doesn't refill the amount after the user has removed the commission
 * code. The form opens with a code and an amount while the rules call is slowed down, the code is
 * deleted by keyboard, and the amount is compared before and after the reply.
 */
#include "screens/cashier/commissions/commission_entry.h"

#include "hotel/commission/commission.h"
#include "peers/hotel_fixture.h"
#include "remote/service.h"
#include "ui/forms/form_dialog.h"

#include <QLineEdit>
#include <QTemporaryDir>

class CommissionFormTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;
    // Declared after the folder, so the hotel is destroyed before its directory is removed.
    std::unique_ptr<PracticeHotel> hotel;
    QWidget window;

private Q_SLOTS:
    void initTestCase()
    {
        QVERIFY(hotel = startHotelAndLogIn(temporaryFolder.path()));
        window.resize(1024, 768);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
    }

    void lateRulesOfRemovedCodeAreIgnored()
    {
        CmsList commission;
        commission.id = 1;
        commission.rmtype = "SK";
        commission.cmscode = "C10";
        commission.nights = 2;
        commission.realRate = 400;
        commission.codeAmount = commission.amount = 80;
        failNextCall(*hotel, "listCodeCmsDetailByCode", "slow");
        openCommissionEditForm(commission, {this, [] {}});
        const auto *fields = window.findChild<FormDialog *>()->fields;
        const auto *amountInput = qobject_cast<QLineEdit *>(fields->control("amount"));
        QCOMPARE(amountInput->text(), "80.00");

        // Focus by Tab selects the whole text of a line edit, so one Delete removes all of C10.
        fields->control("cmscode")->setFocus(Qt::TabFocusReason);
        QTest::keyClick(window.windowHandle(), Qt::Key_Delete);
        QTest::keyClick(window.windowHandle(), Qt::Key_Tab);
        QCOMPARE(amountInput->text(), "");
        const auto isReplyPending = [] { return Service::num() > 0; };
        // Without a pending reply, the last comparison would prove nothing about late rules.
        QVERIFY(isReplyPending());
        QTRY_VERIFY(!isReplyPending());
        QCOMPARE(amountInput->text(), "");
    }
};

QTEST_MAIN(CommissionFormTest)
#include "commissions.moc"
