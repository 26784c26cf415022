#include "screens/cashier/payments/account_actions.h"

#include "base/text/language.h"
#include "code_fixtures.h"
#include "hotel/calls/pending_request.h"
#include "local/store/storage.h"
#include "peers/hotel_fixture.h"
#include "screens/cashier/payments/payment_form.h"
#include "ui/fields/amount_inputs.h"
#include "ui/forms/layout.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/oc_container.h"
#include "ui/panels/the_alert.h"

#include <QPushButton>
#include <QTemporaryDir>
#include <QTest>

class AccountActionsTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;

    static ShownFolio createShownFolio(QLatin1String sta, QLatin1String rsvClass = StayClass::ORDINARY)
    {
        ShownFolio view;
        view.stay.masterBase.id = view.stay.masterBase.masterId = 10001;
        view.stay.masterBase.rsvId = 9001;
        view.stay.masterBase.sta = sta;
        view.stay.masterBase.rsvClass = rsvClass;
        return view;
    }
    static AccountTransRmDto createFolioLine(const char *code, const char *arrangeCode, int closeId = 0)
    {
        AccountTransRmDto line;
        line.id = 1;
        line.taCode = code;
        line.arrangeCode = arrangeCode;
        line.closeId = closeId;
        return line;
    }
    static bool offersActions(const ShownFolio &view, const char *actions)
    {
        const auto usableActions = ::enabledActionCaptions(allFolioActions(), view);
        const auto expectedActions = QString(actions).split(' ');
        return std::all_of(expectedActions.begin(), expectedActions.end(),
                           [&](const QString &name) { return usableActions.contains(name); });
    }
    static bool hidesActions(const ShownFolio &view, const char *actions)
    {
        const auto usableActions = ::enabledActionCaptions(allFolioActions(), view);
        const auto hiddenActions = QString(actions).split(' ');
        return std::none_of(hiddenActions.begin(), hiddenActions.end(),
                            [&](const QString &name) { return usableActions.contains(name); });
    }

private Q_SLOTS:
    void initTestCase() { setStorageFolder(temporaryFolder.path()); }

    void everyActionHasTextAndUniqueKey()
    {
        // shortcuts of the screen itself
        QStringList keys{"1", "2", "3", "4", "5", "6", "A", "B", "C", "E", "I", "L", "P", "S"};
        for (const auto &action : allFolioActions()) {
            QVERIFY2(Language::hasText(action.caption), action.caption);
            const auto key = action.shortcut.toString();
            QVERIFY2(key.isEmpty() || !keys.contains(key), action.caption);
            keys << key;
        }
    }

    void actionsFollowStateOfStay()
    {
        const char *changingActions = "settle_room scan_pay folio_post folio_adjust folio_article folio_room_charge";
        QVERIFY(offersActions(createShownFolio(StaySta::IN_HOUSE), changingActions));
        QVERIFY(offersActions(createShownFolio(StaySta::IN_HOUSE),
                              "suspend print_bills invoice daily_roomrate folio_back"));

        auto archivedStay = createShownFolio(StaySta::CHECKED_OUT);
        archivedStay.stay.msType = "history";
        QVERIFY(hidesActions(archivedStay, changingActions));
        QVERIFY(offersActions(archivedStay, "print_bills folio_back"));
        QVERIFY(hidesActions(createShownFolio(StaySta::CHECKED_OUT, StayClass::HOUSE_ACCOUNT), changingActions));
        QVERIFY(offersActions(createShownFolio(StaySta::IN_HOUSE, StayClass::HOUSE_ACCOUNT), "folio_post settle_room"));
        QVERIFY(hidesActions(ShownFolio(), changingActions));
        QVERIFY(hidesActions(ShownFolio(), "print_bills invoice"));
        QVERIFY2(offersActions(createShownFolio(StaySta::CHECKED_OUT), "folio_post settle_room"),
                 "late charges can be posted after check-out");

        // A stay without open lines can't be checked out if it has ended or never begun.
        auto notArrived = createShownFolio(StaySta::RESERVED);
        notArrived.isEmpty = true;
        QVERIFY(hidesActions(notArrived, "settle_room"));
        auto departed = createShownFolio(StaySta::CHECKED_OUT);
        departed.isEmpty = true;
        departed.stay.masterLinkList = {createShownFolio(StaySta::CHECKED_OUT).stay};
        QVERIFY(hidesActions(departed, "settle_room scan_pay"));
        departed.onlyOpenLines = false;
        QVERIFY(hidesActions(departed, "scan_pay"));
        departed.onlyOpenLines = true;
        departed.onlyThisRoom = false;
        QVERIFY(hidesActions(departed, "settle_linked settle_rooms"));
        departed.stay.masterLinkList << createShownFolio(StaySta::IN_HOUSE).stay;
        QVERIFY(offersActions(departed, "settle_linked settle_rooms"));
        // A single room and all linked rooms are settled in different views. In the wrong view, the message names the
        // right one.
        auto linked = createShownFolio(StaySta::IN_HOUSE);
        linked.stay.masterLinkList = {createShownFolio(StaySta::IN_HOUSE).stay};
        for (const bool thisRoom : {true, false}) {
            linked.onlyThisRoom = thisRoom;
            QVERIFY(offersActions(linked, "settle_room settle_linked settle_rooms"));
            const auto refusalReasonOf = [&](const char *caption) {
                const auto hasCaption = [=](const auto &action) { return qstrcmp(action.caption, caption) == 0; };
                return std::ranges::find_if(allFolioActions(), hasCaption)->refusalReason(linked);
            };
            QCOMPARE(refusalReasonOf("settle_room"), thisRoom ? "" : "settle_this_room");
            QCOMPARE(refusalReasonOf("settle_linked"), thisRoom ? "settle_all_linked" : "");
        }

        auto reservation = createShownFolio(StaySta::RESERVED);
        reservation.stay.masterBase.rsvId = 10001;
        reservation.stay.masterLinkList.resize(1);
        QVERIFY(hidesActions(reservation, "suspend folio_room_charge"));
        QVERIFY(offersActions(reservation, "settle_room settle_linked"));

        auto marketplace = createShownFolio(StaySta::IN_HOUSE);
        QVERIFY(hidesActions(marketplace, "marketplace_settle"));
        marketplace.stay.masterSub.webClass = "TAOBAO_FACE";
        QVERIFY(offersActions(marketplace, "marketplace_settle settle_room"));
    }

    // Enter confirms an early check-out only if the guest is alone. Other guests of the room or of linked rooms would
    // have to leave, too.
    void guestWithoutSharersIsDetected()
    {
        const auto singleGuest = createShownFolio(StaySta::IN_HOUSE);
        auto coGuest = singleGuest, couple = singleGuest, linkedRooms = singleGuest, otherRoom = singleGuest;
        coGuest.stay.masterBase.id = 10002;
        couple.stay.masterLiveList = {coGuest.stay};
        otherRoom.stay.masterBase.id = otherRoom.stay.masterBase.masterId = 10003;
        linkedRooms.stay.masterLinkList = {otherRoom.stay};
        QVERIFY(singleGuest.hasOnlyOneGuest({10001}));
        QVERIFY(linkedRooms.hasOnlyOneGuest({10003}));
        QVERIFY(!linkedRooms.hasOnlyOneGuest({10001, 10003}));
        QVERIFY(!couple.hasOnlyOneGuest({10001}));
        QVERIFY2(!coGuest.hasOnlyOneGuest({10002}), "checking out a sharer checks out the whole room");
        QVERIFY(!createShownFolio(StaySta::IN_HOUSE, StayClass::HOUSE_ACCOUNT).hasOnlyOneGuest({10001}));
    }

    void actionsFollowSelectedLines()
    {
        const char *lineActions = "settle_lines folio_transfer folio_split folio_reverse";
        auto folio = createShownFolio(StaySta::IN_HOUSE);
        QVERIFY(hidesActions(folio, lineActions));
        folio.selectedLines = {createFolioLine(TransactionCode::Minibar, ArrangeCode::FoodAndBeverage)};
        QVERIFY(offersActions(folio, lineActions));
        folio.onlyOpenLines = false; // also shows settled lines
        QVERIFY(offersActions(folio, "folio_reverse"));
        folio.onlyOpenLines = true;
        folio.selectedLines[0].closeId = 77;
        QVERIFY(hidesActions(folio, "folio_reverse"));
        folio.selectedLines = {createFolioLine(TransactionCode::Minibar, ArrangeCode::FoodAndBeverage),
                               createFolioLine(TransactionCode::RoomCharge, ArrangeCode::Rooms)};
        QVERIFY(offersActions(folio, "settle_lines folio_transfer"));
        QVERIFY(hidesActions(folio, "folio_reverse folio_split"));
        folio.onlyOpenLines = false;
        QVERIFY(hidesActions(folio, lineActions));
        QVERIFY(hidesActions(folio, "settle_room scan_pay marketplace_settle"));
        folio.onlyThisRoom = false;
        QVERIFY(hidesActions(folio, "folio_post folio_adjust"));

        // Only one settlement can be reversed at a time.
        for (int i = 0; i < 2; ++i) {
            folio.selectedLines[i].closeFlag = Account::Settled;
            folio.selectedLines[i].closeId = 77;
        }
        QVERIFY(offersActions(folio, "settle_back"));
        folio.selectedLines[1].closeId = 78;
        QVERIFY(hidesActions(folio, "settle_back"));
    }

    // Cash has separate codes before arrival, in house and at check-out. The last one may be reserved for refunds.
    void cashCodeDependsOnStageOfStay()
    {
        const auto addCashCode = [](const char *code, const char *tag, const char *posting = "") {
            insertCodeRow<CodeTransaction>({{"code", code},
                                            {"codeTag", tag},
                                            {"catPosting", posting},
                                            {"arrangeCode", ArrangeCode::Payment},
                                            {"isShow", "T"},
                                            {"appScope", "F"}});
        };
        enum Stage { BeforeArrival, InHouse, CheckOut };
        const auto defaultPaymentCode = [](PaymentForm::Purpose purpose, double amount, Stage stage = InHouse) {
            PaymentForm payment;
            payment.isCheckOut = stage == CheckOut;
            payment.setIsBeforeArrival(stage == BeforeArrival);
            payment.resetForNewPayment(purpose, amount);
            return payment.paymentCode().code;
        };
        const auto clean = qScopeGuard([] { clearCodeTables(); });
        insertCodeRow<CodeBase>({{"parentCode", "payment_category"}, {"code", "A"}, {"flag", "A"}});
        for (const bool isRefund : {false, true}) {
            addCashCode("9003", "3000", isRefund ? "RF" : "");
            QCOMPARE(defaultPaymentCode(PaymentForm::Deposit, 300), "");
            QCOMPARE(defaultPaymentCode(PaymentForm::Settlement, -300), "9003");
            addCashCode("9002", "2000");
            QCOMPARE(defaultPaymentCode(PaymentForm::Deposit, 300), "9002");
            QCOMPARE(defaultPaymentCode(PaymentForm::Settlement, 300), "9002");
            QCOMPARE(defaultPaymentCode(PaymentForm::Settlement, 300, CheckOut), isRefund ? "9002" : "9003");
            QCOMPARE(defaultPaymentCode(PaymentForm::Settlement, -300, CheckOut), "9003");
            addCashCode("9001", "1000");
            QCOMPARE(defaultPaymentCode(PaymentForm::Deposit, 300), "9002");
            QCOMPARE(defaultPaymentCode(PaymentForm::Deposit, 300, BeforeArrival), "9001");
            QCOMPARE(defaultPaymentCode(PaymentForm::Settlement, 300, BeforeArrival), "9002");
            clearCodeTables();
            insertCodeRow<CodeBase>({{"parentCode", "payment_category"}, {"code", "A"}, {"flag", "A"}});
        }
    }

    // The user enters a negative amount for a pre-authorisation, and then switches to a deposit. There, the amount
    // would be a refund, so it is cleared.
    void changingDepositTypeClearsRefundAmount()
    {
        PaymentForm payment(FormLayout::fullWidthFormMeasures, PaymentForm::WithVoucher);
        auto *amount = payment.findChild<NumericTextinput *>();
        for (const auto &[typed, expected] : {std::pair(-100, 0), {250, 250}}) {
            payment.resetForNewPayment(PaymentForm::Hold);
            amount->setValue(typed);
            payment.setHoldOrDepositMode(PaymentForm::Deposit);
            QCOMPARE(payment.amount(), Money(expected));
        }
    }

    // A payment or refund gets lost, and the user enters it again in a new form. At a check-out, the program must not
    // offer to post both if they exceed the due amount. A company may pay the same amount for other entries. If the
    // user posts both, the messages name their sum.
    void refundOfFullAmountCannotBePostedTwice()
    {
        const auto defaultTime = std::exchange(PendingRequest::maxTransitTimeAfterDisconnect, std::chrono::seconds(0));
        const auto restore = qScopeGuard([=] { PendingRequest::maxTransitTimeAfterDisconnect = defaultTime; });
        const auto hotel = startHotelAndLogIn(temporaryFolder.path());
        QVERIFY(hotel && fetchCodeTables());
        const auto guestInRoom = [&](const char *roomNumber) {
            return hotel->database.queryValue("select id from master_base where rmno = ? and sta = 'I'", {roomNumber})
                .toDouble();
        };
        FMasterDto stay;
        for (const auto &[purpose, account, due, amount, canPostBoth] :
             {std::tuple(PaymentForm::Settlement, guestInRoom("205"), -700, 350, true),
              {PaymentForm::Settlement, guestInRoom("303"), -700, 700, false},
              {PaymentForm::Receivable, 801., 700, 700, true}}) {
            stay.masterBase.id = account;
            QWidget desk;
            desk.show();
            failNextCall(*hotel, purpose == PaymentForm::Receivable ? "addaccount" : "saveAccount", "lost");
            std::optional<PaymentForm> payment;
            bool hasFailed = false, isPaid = false;
            for (int attempt = 0; attempt < 2; ++attempt) {
                qDeleteAll(desk.findChildren<TheAlert *>());
                payment.emplace();
                payment->resetForNewPayment(purpose, due, "A");
                payment->findChild<NumericTextinput *>()->setValue(amount);
                hasFailed = false;
                QVERIFY(payment->submitPayment(stay, {{this, [&](const QList<Num> &) { isPaid = true; }},
                                                      {this, [&](const QString &) { hasFailed = true; }}}));
                QTRY_VERIFY(hasFailed);
            }
            QStringList captions;
            QPushButton *postBoth = nullptr;
            for (auto *button : desk.findChildren<QPushButton *>()) {
                captions << button->text();
                if (button->text().contains("2 × "))
                    postBoth = button;
            }
            const auto text = captions.join(u'|');
            QVERIFY2(text.contains(QString("%1.00").arg(amount)) && text.contains("2 × ") == canPostBoth,
                     qPrintable(text));
            if (!canPostBoth)
                continue;
            postBoth->click();
            QTRY_VERIFY(isPaid);
            QCOMPARE(payment->lastSubmittedAmountWithSign(), Money(due < 0 ? -2 * amount : 2 * amount));
        }
        clearCodeTables();
    }

    void lateEnterDoesNotPayRemainder()
    {
        OCContainer window;
        auto *payment = new PaymentForm;
        auto *payButton = new QPushButton;
        Column{payment, payButton}.attachTo(&window);
        window.setDefaultButton(payButton);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        int paymentCount = 0;
        connect(payButton, &QPushButton::clicked, &window, [&] { ++paymentCount; });
        payment->resetForNewPayment(PaymentForm::Settlement, 158);
        payment->focusUnreadAmount();
        for (const int expected : {0, 1}) {
            for (int i = 0; i < 2; ++i)
                QTest::keyClick(window.windowHandle(), Qt::Key_Return);
            QCOMPARE(paymentCount, expected);
            QTest::qWait(int(TypeAhead::screenReadingPause.count()) + 50);
        }
    }

    // The user leaves the form, opens the books on the home screen, and returns.
    void errorAboutClosedBooksDisappearsWhenTheyAreOpen()
    {
        const auto folder = temporaryFolder.filePath("books"); // the code tables are only fetched once for each folder
        QVERIFY(QDir().mkdir(folder));
        const auto hotel = startHotelAndLogIn(folder);
        QVERIFY(hotel && fetchCodeTables());
        const auto clean = qScopeGuard([] { clearCodeTables(); });
        hotel->database.run("delete from open_cashier");
        PaymentForm payment;
        payment.resetForNewPayment(PaymentForm::Deposit, 300, "A");
        payment.show();
        const auto *amount = payment.findChild<NumericTextinput *>();
        const auto showsError = [&] { return amount->property("error").toBool(); }; // set by setErrorStyle()
        QTRY_VERIFY(!payment.validate() && showsError());
        payment.hide();
        hotel->database.run("insert into open_cashier(user_code) values ('LIN')");
        payment.show();
        QTRY_VERIFY(!showsError());
    }
};

QTEST_MAIN(AccountActionsTest)
#include "account_actions.moc"
