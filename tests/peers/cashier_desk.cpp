/*
 * Checks article sales, invoices, folio searches and the log of phone payments against a practice
 * hotel, whose SQL database the tests also read and change directly. Calls to the hotel answer
 * through handlers, so a test starts a call, stores the reply in a local variable and lets the
 * event loop run until that variable is set. The reply is often kept in a std::optional, because
 * an empty text is a valid answer that must differ from no answer. The hotel is started once and
 * its data passes from test to test, so a test that counts rows depends on what earlier ones left
 * behind.
 */
#include "code_fixtures.h"
#include "hotel_fixture.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/calls/pending_request.h"
#include "hotel/cashier/article_sale.h"
#include "hotel/cashier/scan_log.h"
#include "hotel/cashier/scan_pay_service.h"
#include "hotel/folio/folio_query.h"
#include "hotel/folio/folio_service.h"
#include "hotel/invoice/stay_invoices.h"
#include "hotel/member/member.h"
#include "hotel/stay/stay.h"

#include <QSignalSpy>
#include <QTemporaryDir>

class CashierDeskTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;
    // Declared after the folder, so it is destroyed first, while the folder still exists.
    std::unique_ptr<PracticeHotel> hotel;

    // `price` is the price of one piece: 2 pieces at 5 add 10 to the total. A negative `num`
    // stands for returned pieces.
    static SoldArticle makeArticle(const char *code, double num, double price, bool isFree = false)
    {
        SoldArticle article;
        article.code = code;
        article.num = num;
        article.price = price;
        article.isFree = isFree;
        return article;
    }
    // Books the amount on the account for sales. A negative amount is a refund. Tests that need
    // another transaction code replace it in the returned payment.
    static CardPayment makeCashPayment(Money amount)
    {
        CardPayment payment;
        payment.line = Account();
        payment.line->accnt = ArticleSale::salesAccount();
        payment.line->taCode = TransactionCode::Cash;
        payment.line->pay = amount;
        payment.line->genDate = DateUtils::serverTime();
        return payment;
    }
    // For queries that yield a single number. A NULL result becomes 0, as QVariant::toInt() does
    // for a value it can't convert.
    int count(const char *sql) { return hotel->database.queryValue(sql).toInt(); }

private Q_SLOTS:
    // Qt Test runs this once before the tests and skips them all if a check fails here, so the
    // tests can use `hotel` without a null check.
    void initTestCase()
    {
        QVERIFY(hotel = startHotelAndLogIn(temporaryFolder.path()));
        QVERIFY(fetchCodeTables());
    }

    // Free articles are part of the sale but not of the total.
    void saleTotalExcludesFreeArticles()
    {
        ArticleSale sale;
        // A sale without articles is not valid.
        QVERIFY(!sale.validationError().isEmpty());
        sale.articles = {makeArticle("W01", 2, 5), makeArticle("W02", 1, 8, true), makeArticle("W03", 3, 15)};
        QCOMPARE(sale.validationError(), QString());
        // The quantity is 2 + 1 + 3, so it includes the free article, unlike the total below,
        // which leaves out its price of 8.
        QCOMPARE(sale.quantity(), DecimalQuantity(6));
        QCOMPARE(sale.totalPrice(), Money(2 * 5 + 3 * 15));
        sale.payments = {makeCashPayment(20)};
        // The total of 10 + 45 = 55 less the 20 already paid.
        QCOMPARE(sale.amountDue(), Money(35));
        // Index 1 is the free article. It keeps its own line, but with a charge of zero, so the
        // lines still show what was handed out.
        QCOMPARE(sale.createArticleLines()[1].charge, Money(0));
        QCOMPARE(sale.createChargeLine().taCode, TransactionCode::Minibar);
        // The remark of the sale is used as long as no payment carries terminal data. Once `st` is
        // set, the remark of that payment's line takes its place.
        sale.remark = "late";
        QCOMPARE(sale.createChargeLine().taRemark, "late");
        sale.payments[0].st = PosSt(); // data that the terminal's dialog has added
        sale.payments[0].line->taRemark = "OFFLINE";
        QCOMPARE(sale.createChargeLine().taRemark, "OFFLINE");
        // One article with a quantity of zero makes the whole sale invalid, although the other two
        // are unchanged.
        sale.articles[0].num = 0;
        QVERIFY(!sale.validationError().isEmpty());
    }

    // A refund is stored as a negative payment, regardless of its transaction code.
    void returnedArticlesAreFullyRefunded()
    {
        // Adds a code of the posting category RF, so that the loop covers a refund code as well as
        // plain cash.
        insertCodeRow<CodeTransaction>({{"code", "9002"}, {"catPosting", "RF"}});
        for (const auto *code : {TransactionCode::Cash, "9002"}) {
            ArticleSale sale;
            // Four pieces returned at 5 each give a total of -20, which the payment of -20 settles
            // exactly.
            sale.articles = {makeArticle("W01", -4, 5)};
            sale.payments = {makeCashPayment(-20)};
            sale.payments[0].line->taCode = code;
            QCOMPARE(sale.amountDue(), Money(0));
            std::optional<QString> result;
            // Each pass takes a new timestamp, because the two refunds are separate sales. On
            // failure `result` holds the error text. No line has that as its close_id, so the
            // query gives "0.0 0.0" and the comparison fails.
            sale.post(createUniqueTimestamp(), {this, [&](const QString &id) { result = id; }},
                      {this, [&](const Fault &fault) { result = fault.faultString; }});
            QTRY_VERIFY(result);
            QCOMPARE(
                hotel->database
                    .queryValue("select total(charge) || ' ' || total(pay) from account where close_id = ?", {*result})
                    .toString(),
                "-20.0 -20.0");
        }
        // aSaleIsPostedOnce() counts the lines of this account and all rows of account_article, so
        // the refunds must not remain.
        hotel->database.run("delete from account where accnt = 10091"); // the account for sales
        hotel->database.run("delete from account_article");
    }

    // The articles cost 60 and the three payments add up to 60, so the amount due afterwards shows
    // which payments were dropped.
    void failedSaleKeepsChargedPayments()
    {
        ArticleSale sale;
        sale.articles = {makeArticle("W03", 4, 15)};
        sale.payments = {makeCashPayment(20), makeCashPayment(30), makeCashPayment(10)};
        sale.payments[0].charged = true;
        // A fault whose kind is not set drops just the last payment, 10. The payments of 20 and 30
        // stay, which leaves 60 - 50 = 10 due.
        Fault fault;
        sale.discardUnchargedPayments(fault);
        QCOMPARE(sale.amountDue(), Money(10));
        // A business fault drops the uncharged payment of 30 as well. Only the charged 20 counts,
        // so 60 - 20 = 40 is due.
        fault.kind = Fault::Business;
        sale.discardUnchargedPayments(fault);
        QCOMPARE(sale.amountDue(), Money(40));
        sale.discardUnchargedPayments({});
        QCOMPARE(sale.amountDue(), Money(40)); // the card was charged, so its payment is kept
    }

    // The user presses the button twice because the reply to the first attempt may be lost after
    // the hotel has stored the sale. The hotel must end up with a single set of lines.
    void aSaleIsPostedOnce()
    {
        ArticleSale sale;
        sale.articles = {makeArticle("W01", 2, 5)};
        sale.payments = {makeCashPayment(4), makeCashPayment(6)};
        failNextCall(*hotel, "updateBusinessCheckOutMivo", "cut");
        // Taken once, outside the loop, so that both attempts name the same sale. A new time for
        // each press would make them look like two sales.
        const auto startTime = DateUtils::serverTime();
        // Gets an entry for each attempt that succeeds. An attempt that ends with a fault only
        // ends the wait, so the list may hold one or two entries.
        QStringList settlementIds;
        for (int press = 0; press < 2; ++press) {
            bool isReplied = false;
            sale.post(startTime,
                      {this,
                       [&](const QString &number) {
                           settlementIds += number;
                           isReplied = true;
                       }},
                      {this, [&](const Fault &) { isReplied = true; }});
            QTRY_VERIFY(isReplied);
        }
        QVERIFY(!settlementIds.isEmpty());
        // If both attempts succeeded, they must report the same settlement. With a single entry
        // the comparison holds trivially, and the row counts below decide.
        QCOMPARE(settlementIds.first(), settlementIds.last());
        QCOMPARE(count("select count(*) from account where accnt = 10091"), 3); // a charge and two payments
        QCOMPARE(count("select count(*) from account_article"), 1);

        // The reversal of a sale has the current time, not that of the sale.
        hotel->database.run("update account set gen_date = datetime(gen_date, '-1 hour') where accnt = 10091");
        // The reversal takes the settlement's id in the `accnt` field, not the number of an
        // account.
        AccountDto settledSale;
        settledSale.accnt = settlementIds.first();
        callAndWait(AccountSubFacadeService::revocationCheckOutPayClient, settledSale);
        // The sale was moved back by an hour, so the window of nine minutes finds only the lines
        // that the reversal has added.
        QList<Money> charges, payments;
        for (const auto &line : hotel->database.find<Account>(
                 "accnt = 10091 and gen_date > datetime('now', 'localtime', '-9 minutes') order by id")) {
            charges << line.charge;
            payments << line.pay;
        }
        // The reversal adds one line for each original line, the payments before the charge. The
        // two lists are read side by side: the first line has charge 0 and payment -4, the last
        // has charge -10 and payment 0.
        QCOMPARE(charges, QList<Money>({0, 0, -10}));
        QCOMPARE(payments, QList<Money>({-4, -6, 0}));
    }

    // If a member pays with points, `quantity` is the number of points. If a member pays with the balance of the
    // member's card, the payment contains the internal number of this card. If the guest pays with a bank card, the
    // user has to enter its number.
    void paymentIncludesCardData_data()
    {
        QTest::addColumn<QString>("catPosting");
        QTest::addColumn<QString>("codeTag");
        QTest::addColumn<QString>("remark");
        QTest::addColumn<double>("quantity");
        QTest::addColumn<bool>("hasCardNumber");
        // The label depends on the language, so the expected remark is built from the same text
        // key instead of a fixed string.
        const auto number = Language::text("account_view_card_no") + "V1";
        QTest::addRow("stored value") << "RCV"
                                      << ""
                                      << "late," + number << 1. << false;
        // The amount of 30 becomes 30 points in `quantity`, and the card number replaces the
        // remark "late" instead of being appended to it.
        QTest::addRow("points") << "RCP"
                                << "0000"
                                << "V1" << 30. << false;
        QTest::addRow("bank card") << ""
                                   << "0400"
                                   << "late" << 1. << true;
        // A code without a tag is treated like a bank card, so the user has to enter a number.
        QTest::addRow("without a tag") << ""
                                       << ""
                                       << "late" << 1. << true;
        QTest::addRow("cash") << ""
                              << "2000"
                              << "late" << 1. << false;
    }
    void paymentIncludesCardData()
    {
        QFETCH(QString, catPosting);
        QFETCH(QString, codeTag);
        CodeTransaction paymentCode;
        paymentCode.catPosting = catPosting;
        paymentCode.codeTag = codeTag;
        CardBase card;
        card.cardNo = "V1";
        card.innerCardNo = "1001";
        Account line;
        line.pay = 30;
        line.quantity = 1;
        line.taRemark = "late";
        // Other payments skip this step, so their rows expect the line as it was set up: remark
        // "late" and quantity 1.
        if (isMemberPayment(paymentKindOf(paymentCode)))
            addMemberCardToPayment(line, paymentKindOf(paymentCode), card);
        QTEST(line.taRemark, "remark");
        QTEST(line.quantity.toDouble(), "quantity");
        QTEST(ArticleSale::paymentNeedsBankCardNumber(paymentCode), "hasCardNumber");
        // Only a payment with stored value refers to the card by its internal number. A payment
        // with points must not carry it.
        QCOMPARE(line.cardId.orZero() == 1001, catPosting == "RCV");
    }

    // The log of phone payments lists payments and refunds that are missing on a guest's folio (FO) or on a company's
    // account (AR).
    void repairedPhonePaymentIsRemovedFromLog_data()
    {
        QTest::addColumn<QString>("accountType");
        QTest::addColumn<QString>("kind");
        // Gives four rows, one for each pair of account type and kind.
        for (const auto *accounts : {"FO", "AR"})
            for (const auto *kind : {"NOT_IN_PMS", "REFUND_NOT_IN_PMS"})
                QTest::addRow("%s %s", accounts, kind) << accounts << kind;
    }
    void repairedPhonePaymentIsRemovedFromLog()
    {
        QFETCH(QString, accountType);
        QFETCH(QString, kind);
        // Limiting the search to one account makes the expected number of rows exactly one,
        // however many other entries the log has.
        const auto firstAccount = hotel->database.queryValue(
            "select min(accnt) from scan_log where accnt_type = ? and log_type = ?", {accountType, kind});
        // Runs before and after the repair with the same filter, so a difference between the two
        // results comes from the repair. Without a reply within 20 seconds the list is empty.
        const auto fetchLogRows = [&] {
            std::optional<QVariantList> result;
            const auto today = DateUtils::bizDate.value();
            ScanPayFacadeService::listScanPayLogDto(today.addDays(-7), today.addDays(1), "", kind,
                                                    firstAccount.toString(), accountType,
                                                    {this, [&](const QVariantList &rows) { result = rows; }});
            return QTest::qWaitFor([&] { return result.has_value(); }, 20000) ? *result : QVariantList();
        };
        const auto rows = fetchLogRows();
        QCOMPARE(rows.size(), 1);
        // An empty text means success, so the optional is what tells success from a reply that is
        // still pending.
        std::optional<QString> errorText;
        ScanLog::postMissingPhoneTransaction(rows.first(), {this, [&](const QString &text) { errorText = text; }}, {});
        QTRY_VERIFY(errorText);
        QCOMPARE(*errorText, QString());
        QVERIFY(fetchLogRows().isEmpty());
    }

    // The guest gets an invoice for 60 of 130. Then a charge of 100 is reversed. The invoice is now higher than the
    // remaining charges, so no other invoice is possible.
    void invoicesNeverExceedCharges()
    {
        FMasterDto stay;
        // Any stay with charges will do, except the account 10090, which is needed as the linked
        // stay at the end.
        stay.masterBase.id =
            hotel->database.queryValue("select min(accnt) from account where charge > 0 and accnt < 10090").toDouble();
        const auto id = stay.masterBase.id.toDouble();
        // Replaces the lines of the stay by two known charges, 100 + 30 = 130, the limit for its
        // invoices.
        hotel->database.run("delete from account where accnt = ?", {id});
        hotel->database.run("insert into account(accnt, ta_code, charge) values (?, '1000', 100), (?, '2020', 30)",
                            {id, id});
        std::optional<StayInvoices> invoices;
        // The old result is cleared first. Otherwise the wait would end at once and the checks
        // would use outdated invoices.
        const auto loadInvoices = [&] {
            invoices.reset();
            StayInvoices::load(stay, {this, [&](const StayInvoices &found) { invoices = found; }}, {});
            QTRY_VERIFY(invoices);
        };
        // `id` names an existing invoice that is being changed. Without it the amount is checked
        // as that of a new invoice.
        const auto isAllowed = [&](double amount, const QVariant &id = {}) {
            return invoices->isTotalWithinLimit({{"amount", amount}, {"recepitDetailId", id}});
        };
        loadInvoices();
        QVERIFY(isAllowed(130) && !isAllowed(130.01));
        // Returns an empty text on success, otherwise the fault or "no reply". The apostrophe in
        // the company name would end an SQL string if it were not escaped.
        const auto saveInvoice = [&](double amount) {
            std::optional<QString> saveFault;
            StayInvoices::save(stay, {{"company_name", "O'Neill"}, {"receipt_no", "007"}, {"amount", amount}},
                               QDateTime::currentDateTime(), {this, [&] { saveFault = ""; }},
                               {this, [&](const Fault &error) { saveFault = error.faultString; }});
            return QTest::qWaitFor([&] { return saveFault.has_value(); }, 20000) ? *saveFault : "no reply";
        };
        QVERIFY(!saveInvoice(130.01).isEmpty());
        failNextCall(*hotel, "saveReceipt", "cut"); // the invoice is saved, but the reply is lost
        QCOMPARE(saveInvoice(60), QString());
        loadInvoices();
        // Also shows that the invoice was stored once despite the lost reply: storing it twice
        // would leave 10, not 70.
        QCOMPARE(invoices->remainingAmount(), Money(130 - 60));
        // A changed invoice gives back its own 60 first, so it may rise to 70 + 60 = 130. A new
        // one may use only the remaining 70.
        QVERIFY(isAllowed(130, value(invoices->invoicesOfStay().value(0), "recepitDetailId")) && !isAllowed(70.01));
        hotel->database.run("update receipt set sta = '3'"); // all invoices are cancelled
        loadInvoices();
        QVERIFY(isAllowed(130));
        hotel->database.run("update receipt set sta = '1'");
        // Reverses the charge of 100. The remaining 30 less the invoice of 60 would be -30, but
        // the remaining amount stops at 0.
        hotel->database.run("update account set close_flag = 'C' where accnt = ? and ta_code = '1000'", {id});
        loadInvoices();
        QCOMPARE(invoices->remainingAmount(), Money(0));
        QVERIFY(!isAllowed(1));
        // Linked stays share one limit for the total of their invoices, but each stay lists only its own invoices.
        hotel->database.run("delete from account where accnt = 10090");
        hotel->database.run("insert into account(accnt, ta_code, charge) values (10090, '1000', 50)");
        hotel->database.run("update master_base set link_id = 77 where id in (?, 10090)", {id});
        // The list takes a copy of the stay with its first id, so this must come before the id is
        // changed to that of the linked stay.
        stay.masterLinkList = {stay};
        stay.masterBase.id = 10090;
        loadInvoices();
        QCOMPARE(invoices->remainingAmount(), Money(30 + 50 - 60));
        // The invoice of 60 belongs to the first stay. It lowers the shared limit to 20, yet the
        // list for 10090 is empty.
        QVERIFY(invoices->invoicesOfStay().isEmpty() && !isAllowed(20.01));
    }

    void searchTextIsEscaped()
    {
        QCOMPARE(FolioQuery::folioLinesSqlCondition({{"rmno", "a.' OR 1=1"}}, "a"),
                 "1 = 1 AND a.hotel_group_id = 2 AND a.hotel_id = 9 AND a.rmno = 'a.'' OR 1=1'");
        // Account numbers are not quoted, so text that is not a number becomes NULL. A comparison
        // with NULL is not true for any row, so the search finds nothing.
        QVERIFY(FolioQuery::folioLinesSqlCondition({{"accnt", "1 OR 1"}}).endsWith(" AND accnt = NULL"));
        // Spaces around a search text are removed, and the lower limit of the fee is inclusive.
        QCOMPARE(FolioQuery::outletBillsSqlCondition({{"menuNo", " R1 "}, {"feeBegin", "5"}}),
                 "1 = 1 AND pm.menu_no = 'R1' AND pm.fee >= 5");
    }

    void sumsMatchListedLines()
    {
        // Settles every third line, so that both open and settled lines exist for the filters
        // below.
        hotel->database.run("update account set close_flag = 'B', close_id = 77 where id % 3 = 0");
        QList<int> counts;
        for (const auto *isOpen : {"", "1", "0"}) { // all lines, open ones, settled ones
            const QVariantMap filter{{"isOpen", isOpen}, {"payBegin", "0.01"}};
            std::optional<int> listed, counted;
            // The page is limited, so the comparison uses the total that the hotel reports, not
            // the number of rows received.
            AccountFacadeService::findByCondition(FolioQuery::folioLinesSqlCondition(filter, "a"),
                                                  "compositeAccoutQuery_f", 0, 30,
                                                  {this, [&](const Container &page) { listed = page.totalRows; }});
            AccountDto statement;
            statement.accnt = FolioQuery::folioLineTotalsSql(filter); // listByCode() expects SQL in this field
            AccountSubFacadeService::listByCode(statement, {this, [&](const QVariantList &rows) {
                                                                counted = rows.value(0).toList().value(0).toInt();
                                                            }});
            // The two calls may answer in either order, so the test waits for both.
            QTRY_VERIFY(listed && counted);
            QCOMPARE(*listed, *counted);
            counts << *listed;
        }
        QVERIFY(counts[1] > 0 && counts[2] > 0);
        // A line is either open or settled, so the two filters must split the full list without
        // gaps or overlaps.
        QCOMPARE(counts[0], counts[1] + counts[2]);
    }

    void phonePaymentSearchIsLimitedToOneWeek()
    {
        // From March 1 the last valid end is March 8, seven days later. March 9 is too late, and
        // an end before the start is refused too.
        const QDate first(2026, 3, 1);
        QVERIFY(ScanLog::periodError(first, first.addDays(7)).isEmpty());
        QVERIFY(!ScanLog::periodError(first, first.addDays(8)).isEmpty());
        QVERIFY(!ScanLog::periodError(first, first.addDays(-1)).isEmpty());
        const auto statusText = [](const char *status, const char *kind) {
            return ScanLog::statusText(QVariantMap{{"status", status}, {"logType", kind}});
        };
        // The text depends on status and kind together. Some kinds share a text, while an unknown
        // status gives an empty one.
        QCOMPARE(statusText("FAIL", "NOT_IN_PMS"), statusText("FAIL", "REFUND"));
        QVERIFY(statusText("FAIL", "FREEZE") != statusText("FAIL", "UNFREEZE"));
        QVERIFY(statusText("SUCCESS", "REFUND") != statusText("SUCCESS", "NOT_IN_PMS"));
        QVERIFY(statusText("ODD", "REFUND").isEmpty());
    }
};

// Runs the tests with a QCoreApplication, so they need no display. The moc file is included below
// because the Q_OBJECT class is defined in a source file.
QTEST_GUILESS_MAIN(CashierDeskTest)
#include "cashier_desk.moc"
