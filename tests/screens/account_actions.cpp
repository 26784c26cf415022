#include "screens/cashier/payments/account_actions.h"

#include "base/text/language.h"
#include "local/store/storage.h"
#include "own_codes.h"
#include "screens/cashier/payments/payment_form.h"
#include "ui/fields/amount_inputs.h"
#include "ui/forms/layout.h"
#include "ui/hands/typed_ahead.h"
#include "ui/panels/opened.h"

#include <QPushButton>
#include <QTemporaryDir>
#include <QTest>

// What a cashier can do on an account, by who stays there and what is shown of it.
class AccountActionsTest : public QObject
{
    Q_OBJECT

    QTemporaryDir folder;

    static FolioView view(const char *sta, const char *kind = "F")
    {
        FolioView view;
        view.stay.masterBase.id = view.stay.masterBase.masterId = 10001;
        view.stay.masterBase.rsvId = 9001;
        view.stay.masterBase.sta = sta;
        view.stay.masterBase.rsvClass = kind;
        return view;
    }
    static AccountTransRmDto line(const char *code, const char *arrangeCode, int closeId = 0)
    {
        AccountTransRmDto line;
        line.id = 1;
        line.taCode = code;
        line.arrangeCode = arrangeCode;
        line.closeId = closeId;
        return line;
    }
    static bool has(const FolioView &view, const char *actions)
    {
        const auto usable = ::usable(accountActions(), view);
        const auto wanted = QString(actions).split(' ');
        return std::all_of(wanted.begin(), wanted.end(), [&](const QString &name) { return usable.contains(name); });
    }
    static bool lacks(const FolioView &view, const char *actions)
    {
        const auto usable = ::usable(accountActions(), view);
        const auto unwanted = QString(actions).split(' ');
        return std::none_of(unwanted.begin(), unwanted.end(),
                            [&](const QString &name) { return usable.contains(name); });
    }

private Q_SLOTS:
    void initTestCase() { setStorageFolder(folder.path()); }

    void everyActionHasItsTextAndKey()
    {
        // The screen's own.
        QStringList keys{"1", "2", "3", "4", "5", "6", "A", "B", "C", "E", "I", "L", "P", "S"};
        for (const auto &action : accountActions()) {
            QVERIFY2(Language::has(action.caption), action.caption);
            const auto key = action.keys.toString();
            QVERIFY2(key.isEmpty() || !keys.contains(key), action.caption);
            keys << key;
        }
    }

    void theStayDecides()
    {
        const char *changes = "settle_room scan_pay folio_post folio_adjust folio_article folio_room_charge";
        QVERIFY(has(view("I"), changes));
        QVERIFY(has(view("I"), "suspend print_bills invoice daily_roomrate folio_back"));

        auto old = view("O");
        old.stay.msType = "history";
        old.history = true;
        QVERIFY(lacks(old, changes));
        QVERIFY(has(old, "print_bills folio_back"));
        QVERIFY(lacks(view("O", "H"), changes)); // a closed house account
        QVERIFY(has(view("I", "H"), "folio_post settle_room"));
        QVERIFY(lacks(FolioView(), changes));
        QVERIFY(lacks(FolioView(), "print_bills invoice"));
        QVERIFY2(has(view("O"), "folio_post settle_room"), "a late charge");

        // Nobody checks out who has left, or never came, and owes nothing.
        auto waited = view("R");
        waited.isEmpty = true;
        QVERIFY(lacks(waited, "settle_room"));
        auto gone = view("O");
        gone.isEmpty = true;
        gone.stay.masterLinkList = {view("O").stay};
        QVERIFY(lacks(gone, "settle_room scan_pay"));
        gone.openLines = false;
        QVERIFY(lacks(gone, "scan_pay"));
        gone.openLines = true;
        gone.thisRoom = false;
        QVERIFY(lacks(gone, "settle_linked settle_rooms"));
        gone.stay.masterLinkList << view("I").stay;
        QVERIFY(has(gone, "settle_linked settle_rooms"));
        // One of several linked rooms and all of them are settled each in its own view, and the other view says so.
        auto linked = view("I");
        linked.stay.masterLinkList = {view("I").stay};
        for (const bool thisRoom : {true, false}) {
            linked.thisRoom = thisRoom;
            QVERIFY(has(linked, "settle_room settle_linked settle_rooms"));
            const auto refusal = [&](const char *caption) {
                const auto named = [=](const auto &action) { return qstrcmp(action.caption, caption) == 0; };
                return std::ranges::find_if(accountActions(), named)->refusal(linked);
            };
            QCOMPARE(refusal("settle_room"), thisRoom ? "" : "settle_this_room");
            QCOMPARE(refusal("settle_linked"), thisRoom ? "settle_all_linked" : "");
        }

        auto reservation = view("R");
        reservation.stay.masterBase.rsvId = 10001;
        reservation.stay.masterLinkList.resize(1);
        QVERIFY(lacks(reservation, "suspend folio_room_charge"));
        QVERIFY(has(reservation, "settle_room settle_linked"));

        auto marketplace = view("I");
        QVERIFY(lacks(marketplace, "marketplace_settle"));
        marketplace.stay.masterSub.webClass = "TAOBAO_FACE";
        QVERIFY(has(marketplace, "marketplace_settle settle_room"));
    }

    // Enter sends away one guest who leaves early, and nobody with them.
    void whoLeavesAlone()
    {
        const auto alone = view("I");
        auto coGuest = alone, couple = alone, linked = alone, other = alone;
        coGuest.stay.masterBase.id = 10002;
        couple.stay.masterLiveList = {coGuest.stay};
        other.stay.masterBase.id = other.stay.masterBase.masterId = 10003;
        linked.stay.masterLinkList = {other.stay};
        QVERIFY(alone.isOneGuest({10001}));
        QVERIFY(linked.isOneGuest({10003}));
        QVERIFY(!linked.isOneGuest({10001, 10003}));
        QVERIFY(!couple.isOneGuest({10001}));
        QVERIFY2(!coGuest.isOneGuest({10002}), "the room leaves with them");
        QVERIFY(!view("I", "H").isOneGuest({10001}));
    }

    void theChosenLinesDecide()
    {
        const char *aboutLines = "settle_lines folio_transfer folio_split folio_reverse";
        auto now = view("I");
        QVERIFY(lacks(now, aboutLines));
        now.chosen = {line("2020", "20")};
        QVERIFY(has(now, aboutLines));
        now.openLines = false; // also among those that are settled
        QVERIFY(has(now, "folio_reverse"));
        now.openLines = true;
        now.chosen[0].closeId = 77;
        QVERIFY(lacks(now, "folio_reverse"));
        now.chosen = {line("2020", "20"), line("1000", "10")};
        QVERIFY(has(now, "settle_lines folio_transfer"));
        QVERIFY(lacks(now, "folio_reverse folio_split"));
        now.openLines = false;
        QVERIFY(lacks(now, aboutLines));
        QVERIFY(lacks(now, "settle_room scan_pay marketplace_settle"));
        now.thisRoom = false;
        QVERIFY(lacks(now, "folio_post folio_adjust"));

        // Only one settlement is taken back at a time.
        for (int i = 0; i < 2; ++i) {
            now.chosen[i].closeFlag = "B";
            now.chosen[i].closeId = 77;
        }
        QVERIFY(has(now, "settle_back"));
        now.chosen[1].closeId = 78;
        QVERIFY(lacks(now, "settle_back"));
    }

    // Cash before the arrival, in house and at the departure, where another code may give it back.
    void eachStageIsPaidByItsCode()
    {
        const auto cash = [](const char *code, const char *tag, const char *posting = "") {
            addCode<CodeTransaction>({{"code", code},
                                      {"codeTag", tag},
                                      {"catPosting", posting},
                                      {"arrangeCode", "98"},
                                      {"isShow", "T"},
                                      {"appScope", "F"}});
        };
        const auto paidBy = [](PaymentForm::Use use, double amount, bool guestsLeave = false, bool isReserved = false) {
            PaymentForm payment;
            payment.guestsLeave = guestsLeave;
            payment.setReserved(isReserved);
            payment.begin(use, amount);
            return payment.code().code;
        };
        const auto clean = qScopeGuard([] { dropCodes(); });
        addCode<CodeBase>({{"parentCode", "payment_category"}, {"code", "A"}, {"flag", "A"}});
        for (const bool isRefund : {false, true}) {
            cash("9003", "3000", isRefund ? "RF" : "");
            QCOMPARE(paidBy(PaymentForm::Deposit, 300), "");
            QCOMPARE(paidBy(PaymentForm::Settlement, -300), "9003");
            cash("9002", "2000");
            QCOMPARE(paidBy(PaymentForm::Deposit, 300), "9002");
            QCOMPARE(paidBy(PaymentForm::Settlement, 300), "9002");
            QCOMPARE(paidBy(PaymentForm::Settlement, 300, true), isRefund ? "9002" : "9003");
            QCOMPARE(paidBy(PaymentForm::Settlement, -300, true), "9003");
            cash("9001", "1000");
            QCOMPARE(paidBy(PaymentForm::Deposit, 300), "9002");
            QCOMPARE(paidBy(PaymentForm::Deposit, 300, false, true), "9001");
            QCOMPARE(paidBy(PaymentForm::Settlement, 300, false, true), "9002");
            dropCodes();
            addCode<CodeBase>({{"parentCode", "payment_category"}, {"code", "A"}, {"flag", "A"}});
        }
    }

    // What was typed for one kind goes along to the other, but for an amount that would be given back there.
    void anotherKindOfDepositIsNoRefund()
    {
        PaymentForm payment(FormLayout::wide, PaymentForm::Shared);
        auto *amount = payment.findChild<NumericTextinput *>();
        for (const auto &[typed, expected] : {std::pair(-100, 0), {250, 250}}) {
            payment.begin(PaymentForm::Hold);
            amount->setValue(typed);
            payment.enter(false);
            QCOMPARE(payment.amount(), Money(expected));
        }
    }

    // A part is paid, and the hands press on.
    void aLateEnterTakesNothingOfTheRest()
    {
        const auto restore = qScopeGuard([breath = TypedAhead::breath] { TypedAhead::breath = breath; });
        TypedAhead::breath = std::chrono::hours(1);
        OCContainer window;
        auto *payment = new PaymentForm;
        auto *take = new QPushButton;
        Column{payment, take}.attachTo(&window);
        window.setDefaultButton(take);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        int taken = 0;
        connect(take, &QPushButton::clicked, &window, [&] { ++taken; });
        payment->begin(PaymentForm::Settlement, 158);
        payment->focusRest();
        for (const int expected : {0, 1}) {
            for (int i = 0; i < 2; ++i)
                QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
            QCOMPARE(taken, expected);
            TypedAhead::breath = {};
        }
    }
};

QTEST_MAIN(AccountActionsTest)
#include "account_actions.moc"
