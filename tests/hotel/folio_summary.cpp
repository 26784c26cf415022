#include "hotel/folio/folio_summary.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/cashier/accredit.h"
#include "hotel/cashier/card_slips.h"
#include "hotel/cashier/deposits.h"
#include "hotel/receivable/receivable_entry.h"

#include <QTest>

static AccountTransRmDto createFolioLine(const char *rmno, const char *code, const char *arrange, double amount)
{
    AccountTransRmDto line;
    line.rmno = rmno;
    line.taCode = code;
    line.arrangeCode = arrange;
    (line.isPayment() ? line.pay : line.charge) = amount;
    return line;
}

class FolioSummaryTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void serverSummaryIsParsed()
    {
        const auto sum = FolioSummary::parse("500.00,2,300.00,1,-211.1,288.90");
        QCOMPARE(sum.deposit, Money(500));
        QCOMPARE(sum.depositCount, 2);
        QCOMPARE(sum.balanceLessPreAuth(), Money(-511.1));
        QCOMPARE(FolioSummary::parse("").balance, Money(0));
    }

    void unusuallyLargeAmountNeedsConfirmation()
    {
        QVERIFY(Deposits::isAtLeastTenTimesAmountDue(200.1, 2001));
        QVERIFY(!Deposits::isAtLeastTenTimesAmountDue(200.1, 2000.99));
    }

    void houseAccountSkipsAmountCheck()
    {
        FMasterDto stay;
        QVERIFY(Deposits::isUnusualAmount(stay, 77));
        stay.masterBase.rsvClass = StayClass::HOUSE_ACCOUNT;
        QVERIFY(!Deposits::isUnusualAmount(stay, 77));
    }

    void capturedPreauthorisationIsNotHeld()
    {
        Accredit preAuth;
        preAuth.amount = 300;
        preAuth.amountUse = 120;
        preAuth.remark = "typed";
        const auto captured = preAuth.withCapturedAmount(80, "REF1", "20240105", "143000");
        QCOMPARE(captured.amountUse, Money(200));
        QCOMPARE(captured.tag, "O"); // charged
        QCOMPARE(captured.curExchgNo, "REF1");
        QCOMPARE(captured.remark, "");
        QCOMPARE(captured.useDatetime, QDateTime(QDate(2024, 1, 5), QTime(14, 30)));
        QCOMPARE(preAuth.withCapturedAmount(80, {}, "20240105", "1430").useDatetime,
                 QDateTime(QDate(2024, 1, 5), QTime()));
        QVERIFY(preAuth.withCapturedAmount(80, {}, "240105", {}).useDatetime.secsTo(DateUtils::localTime()) < 60);
    }

    void onlyTerminalPaymentsAreReversedAutomatically()
    {
        // Types of transactions: "A" card payment, "C" captured hold, "Z" other payment.
        const auto reversal = [](const char *types, const char *channel = "") {
            QVariantList rows;
            for (const auto type : QByteArray(types))
                rows += QVariantMap{{"type", QString(QLatin1Char(type))}, {"channel", channel}};
            return RequiredCardReversals::fromTransactions(rows);
        };
        QCOMPARE(reversal("ACZC").transactionsToReverse.size(), 3);
        QVERIFY(reversal("ACZC").needsManualReversal);
        QCOMPARE(reversal("ACC").confirmationText(), Language::text("revoCheck_info3", 1, 2));
        QCOMPARE(reversal("CC").confirmationText(), Language::text("revoCheck_info2", 2));
        QVERIFY(reversal("Z").confirmationText().isEmpty());
        QVERIFY(reversal("CA", "D").hasIrreversiblePayment && !reversal("C", "D").hasIrreversiblePayment);
    }

    void receivableEntryComputesOwedAmount()
    {
        ArAccount entry;
        entry.charge = "100";
        entry.pay = "30";
        entry.pay0 = "10";
        entry.charge9 = "20";
        entry.pay9 = "5";
        QCOMPARE(entry.entryChargeAmount(), Money(100));
        QCOMPARE(entry.entryOpenAmount(), Money(100 - 30 - 10 - 20 + 5));

        QVariantList columns;
        for (int i = 0; i < 60; ++i)
            columns += double(i);
        const auto line = ArDetail::fromColumns(columns);
        QCOMPARE(
            QStringList({line.accnt, line.pkgNumber, line.createUser, line.modifyUser, line.arAccnt, line.credit9}),
            QStringList({"0", "46", "47", "49", "51", "59"}));
    }

    void largeAmountsAreShownWithoutCents()
    {
        QCOMPARE(amountTextRoundedIfLarge(999999), "999999.00");
        QCOMPARE(amountTextRoundedIfLarge(999999.4), "999999");
        QCOMPARE(amountTextRoundedIfLarge(-1234567.6), "-1234568");
    }

    void sumsAreExactPerRoom()
    {
        const QList<AccountTransRmDto> lines{
            createFolioLine("802", "1001", "1", 0.1), createFolioLine("801", "1001", "1", 0.2),
            createFolioLine("801", "9001", "98", 0.3), createFolioLine("#12", "1002", "", 288)};
        const auto sum = FolioLineTotals::sumOfLines(lines);
        QCOMPARE(sum.paymentCount, 1);
        QCOMPARE(sum.balance(), Money(288));
        const auto rooms = groupLinesByRoom(lines);
        QCOMPARE(rooms.size(), 3);
        QCOMPARE(value(rooms[0], "rmno").toString(), "#12");
        QCOMPARE(value(groupLinesByCode(lines)[0], "children").toList().size(), 2);
    }

    void cardNumbersAreHidden()
    {
        const auto shownRemark = [](const char *remark) {
            return lineReasonAndRemarkText(QVariantMap{{"taRemark", remark}});
        };
        QCOMPARE(shownRemark("A:6222000011112222;1223;700001"), "A:****2222;1223;700001");
        QCOMPARE(shownRemark("A:6222000011112222;1223;700001;WANG;;G;2912;;43.00;20261223 by wife"),
                 "****2222 700001 by wife");
        QCOMPARE(shownRemark("paid by 703"), "paid by 703");
        // The user edits a remark with masked card numbers. Saving restores the full numbers.
        const QString originalRemark = "6222000011112222; 6222000099992222";
        QCOMPARE(restoreMaskedNumbers("by wife: " + maskCardAndIdNumbers(originalRemark) + "!", originalRemark),
                 "by wife: " + originalRemark + "!");
        QCOMPARE(restoreMaskedNumbers("****2222", originalRemark), "6222000011112222");
        QCOMPARE(restoreMaskedNumbers("gone", originalRemark), "gone");
    }

    // The user edits the remark of a card payment. The terminal's part must stay unchanged, because a refund needs it.
    void editingRemarkKeepsTerminalData()
    {
        const char *data[] = {"A:6222000011112222;1223;700001;WANG;;G;2912;;43.00;20261223",
                              "预授权确认；6222000011112222(卡号)；金额43.00；", ""};
        for (const QString terminalData : data)
            for (const QString remark : {"", "by wife; 43.00"}) {
                const auto original = LineRemark::parse(LineRemark{terminalData, remark}.fullText());
                QCOMPARE(original.maskedText(), remark);
                QCOMPARE(original.fullTextAfterEdit(remark), original.fullText());
                QVERIFY(original.fullText().startsWith(terminalData));
                const auto edited = LineRemark::parse(original.fullTextAfterEdit("for 703"));
                QCOMPARE(edited.terminalText, terminalData);
                QCOMPARE(edited.userText, "for 703");
            }
    }

    // The lines with code 1000 form a group, and there is also a room 1000. Selecting the group mustn't select the
    // room's lines. If the group's lines are selected, too, each line is returned once.
    void selectedGroupSelectsItsLines()
    {
        QList<AccountTransRmDto> lines{createFolioLine("1000", "2020", "20", 5),
                                       createFolioLine("801", "1000", "10", 300),
                                       createFolioLine("802", "1000", "10", 200)};
        for (int i = 0; i < lines.size(); ++i)
            lines[i].id = 77 + i;
        const auto selectedLineIds = [&](const QVariantList &rows) {
            QList<int> lineIds;
            for (const auto &line : findSelectedLines(lines, rows))
                lineIds.append(int(line.id.toId()));
            return lineIds;
        };
        const auto byCode = groupLinesByCode(lines);
        const auto group = byCode[0];
        QCOMPARE(selectedLineIds({group}), QList({78, 79}));
        QCOMPARE(selectedLineIds(value(group, "children").toList() + QVariantList{group}), QList({78, 79}));
        QCOMPARE(selectedLineIds({groupLinesByRoom(lines)[0]}), QList({77}));
        QCOMPARE(selectedLineIds({}), QList<int>());
    }
};

QTEST_APPLESS_MAIN(FolioSummaryTest)
#include "folio_summary.moc"
