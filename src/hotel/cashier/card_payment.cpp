#include "hotel/cashier/card_payment.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/cashier/card_slips.h"
#include "hotel/cashier/deposits.h"
#include "hotel/folio/folio_summary.h"
#include "local/codes/pos_util.h"
#include "local/codes/transaction_codes.h"

#include "moc_card_payment.cpp"

RECORDS(CardPayment)

namespace {

// Returns the terminal's data as a text that is stored in the remark of the account line. The server parses this text.
// For example "A:6222****2222;0115;240115000001;;;G;2712;;80.00;20240115", or for a captured pre-authorisation
// "预授权确认；6222****2222(卡号)；金额80.00；".
QString formatTerminalRemark(const CardPayment &payment)
{
    const auto &result = *payment.st;
    const bool isCapturedHold = payment.hold.has_value();
    if (isCapturedHold)
        return "预授权确认；" + result.cardNo + "(卡号)；金额" + result.amount + "；";
    const auto monthAndDay = result.transDate.mid(4, 4);
    const QString unusedField = "";
    const QStringList fields{result.cardNo,  monthAndDay,      result.referNo, result.name,   result.idno,
                             result.channel, result.validDate, unusedField,    result.amount, result.transDate};
    return "A:" + fields.join(u';');
}

// Parses the text that formatTerminalRemark() has written, and returns the request to refund this payment. In a refund,
// `money`, `cdate` and `dealDate` are the amount and the date of the original payment.
PosSt parseTerminalRemark(const QString &remark)
{
    PosSt refund;
    const auto text = LineRemark::parse(remark).terminalText;
    const bool hasAllFields = text.startsWith(u"A:");
    if (!hasAllFields) { // the text of a captured pre-authorisation only contains the card number
        refund.cardNo = text.section(u'；', 1, 1).section(u'(', 0, 0);
        return refund;
    }
    const auto values = text.mid(2).split(u';');
    refund.cardNo = values.value(0);
    refund.cdate = values.value(1);
    refund.referNo = values.value(2);
    refund.name = values.value(3);
    refund.idno = values.value(4);
    refund.channel = values.value(5);
    refund.validDate = values.value(6);
    refund.money = values.value(8); // field 7 is unused
    refund.dealDate = values.value(9);
    return refund;
}

// Sets the fields that the terminal needs to find an earlier pre-authorisation.
void setHoldReference(PosSt &request, const Accredit &hold)
{
    request.authNo = hold.authNo;
    const auto &referenceNumber = hold.curExchgNo;
    request.referNo = referenceNumber;
    request.cardNo = hold.cardNo;
    request.creditId = hold.id.toString();
    request.oldDate = DateUtils::format(hold.createDatetime, DateUtils::dateAndSecondsMask);
    // If the expiry date of the card is unknown, `expiryDate` is about the time at which the record was created.
    const bool isExpiryDateKnown = hold.expiryDate > hold.createDatetime.addDays(1);
    if (isExpiryDateKnown)
        request.validDate = DateUtils::format(hold.expiryDate, "YYMM"); // "2712"; DateUtils has masks of its own
}

constexpr QLatin1String channelOfThisProgram{"G"}; // value of `channel` for payments that this program has started

Money absoluteAmount(Money amount) { return Money::ofCents(std::abs(amount.cents())); }

// Chooses the payment that a refund of this amount belongs to. A refund can't exceed its payment, so this is the last
// payment that is at least as high as the amount, or else the highest one. Payments for which `isPreferred` returns
// true take precedence over all others.
Account *choosePaymentToRefund(QList<Account> &payments, Money amount,
                               const std::function<bool(const Account &)> &isPreferred)
{
    QList<Account *> preferred, others;
    for (auto &payment : payments)
        if (payment.pay > Money(0)) {
            auto &group = isPreferred(payment) ? preferred : others;
            group << &payment;
        }
    const auto &candidates = preferred.isEmpty() ? others : preferred;
    Account *lastCoveringAmount = nullptr, *highest = nullptr;
    for (auto *payment : candidates) {
        if (payment->pay >= amount)
            lastCoveringAmount = payment;
        if (!highest || payment->pay >= highest->pay)
            highest = payment;
    }
    return lastCoveringAmount ? lastCoveringAmount : highest;
}

// Returns the payments by card terminal, reduced by the amounts that were already refunded. `terminal` is the type of
// terminal that is going to make the refund.
QList<Account> terminalPaymentsLessRefunds(const QList<Account> &folio, const QString &terminal)
{
    QList<Account> payments;
    for (const auto &line : folio) {
        if (LineRemark::parse(line.taRemark).terminalText.isEmpty())
            continue;
        // A payment can have a code without a terminal: its amount was reserved without one, and charged at one later.
        const auto terminalOfCode = PosUtil::posType(line.taCode);
        if (terminalOfCode != terminal && terminalOfCode != PosUtil::EMPTY)
            continue;
        const bool isPayment = line.pay > Money(0);
        if (isPayment) {
            payments.append(line);
            continue;
        }
        const auto refundedCard = parseTerminalRemark(line.taRemark).cardNo;
        const auto isSameCard = [&](const Account &payment) {
            return parseTerminalRemark(payment.taRemark).cardNo == refundedCard;
        };
        if (auto *original = choosePaymentToRefund(payments, -line.pay, isSameCard))
            original->pay += line.pay; // the amount of a refund is negative
    }
    return payments;
}

} // namespace

CardPayment CardPayment::fromUnpostedFolioLine(const Account &line)
{
    CardPayment payment;
    payment.operation = line.pay < Money(0) ? CardTerminalOperation::Refund : CardTerminalOperation::Charge;
    payment.taCode = line.taCode;
    payment.st = PosSt();
    payment.st->amount = absoluteAmount(line.pay).toString();
    payment.st->channel = channelOfThisProgram;
    payment.line = line;
    payment.room = line.rmno;
    return payment;
}

Num CardPayment::accnt() const
{
    if (line)
        return line->accnt;
    return hold ? hold->accnt : Num();
}

QString CardPayment::description() const
{
    const char *textKey = "payment_of"; // also for a captured pre-authorisation
    if (operation == CardTerminalOperation::Hold)
        textKey = "hold_of";
    else if (operation == CardTerminalOperation::ReleaseHold)
        textKey = "release_of";
    else if (operation == CardTerminalOperation::Refund || operation == CardTerminalOperation::RefundCapturedHold)
        textKey = "refund_of";
    return Language::text(textKey, st->amount);
}

CardPayment CardPayment::makeCapture(const Accredit &hold, Account line)
{
    auto payment = fromUnpostedFolioLine(line);
    payment.operation = CardTerminalOperation::CaptureHold;
    payment.hold = hold;
    // `taCode` of the payment selects the terminal that captures the amount.
    const bool wasReservedAtTerminal = PosUtil::posCodeTransaction(hold.taCode);
    if (wasReservedAtTerminal)
        payment.taCode = hold.taCode;
    // `taCode` of the line is shown in the account. It is always that of the pre-authorisation.
    if (const auto code = LocalDBUtil::getCodeTransactionByCode(hold.taCode)) {
        payment.line->taCode = code->code;
        payment.line->arrangeCode = code->arrangeCode;
        payment.line->taDescript = code->descript;
        payment.line->taDescriptEn = code->descriptEn;
    }
    setHoldReference(*payment.st, hold);
    return payment;
}

CardPayment CardPayment::makeHold(const Accredit &hold)
{
    CardPayment payment;
    payment.operation = CardTerminalOperation::Hold;
    payment.taCode = hold.taCode;
    payment.st = PosSt();
    payment.st->amount = hold.amount.toString();
    payment.hold = hold;
    return payment;
}

bool CardPayment::isTerminalPayment(const Account &line)
{
    // The text of a terminal isn't enough, because charges for sold articles can have one, too.
    const bool hasTerminalText = !LineRemark::parse(line.taRemark).terminalText.isEmpty();
    return line.isPayment() && (hasTerminalText || PosUtil::posCodeTransaction(line.taCode));
}

CardPayment CardPayment::makeRefundFromFolio(const Account &line, const QList<Account> &folio, const QList<Num> &chosen)
{
    auto refundablePayments = terminalPaymentsLessRefunds(folio, PosUtil::posType(line.taCode));
    const auto refundAmount = -line.pay;
    const auto isChosen = [&](const Account &payment) { return chosen.contains(payment.id); };
    const auto *original = choosePaymentToRefund(refundablePayments, refundAmount, isChosen);
    if (!original) // the terminal then gets no data of an original payment
        return fromUnpostedFolioLine(line);
    auto refundLine = line;
    refundLine.pay = -std::min(original->pay, refundAmount); // the caller has to refund the rest separately
    auto refund = fromUnpostedFolioLine(refundLine);
    const auto amountText = refund.st->amount;
    refund.st = parseTerminalRemark(original->taRemark); // the terminal finds the original payment by these data
    refund.st->amount = amountText;
    refund.st->accountId = original->id.toString();
    return refund;
}

CardPayment CardPayment::makeRefundOfUnposted(const CardPayment &original)
{
    auto line = *original.line;
    line.pay = -line.pay;
    auto payment = fromUnpostedFolioLine(line);
    payment.isSale = true; // like the original payment, the refund isn't posted to an account on its own
    payment.st->referNo = original.st->referNo;
    payment.st->cardNo = original.st->cardNo;
    payment.st->dealDate = original.st->transDate;
    return payment;
}

CardPayment CardPayment::makeHoldRelease(const Accredit &hold)
{
    auto payment = makeHold(hold);
    payment.operation = CardTerminalOperation::ReleaseHold;
    setHoldReference(*payment.st, hold);
    return payment;
}

CardPayment CardPayment::makeReversalOfTransaction(const QVariant &transaction, Num closeId)
{
    const auto fieldText = [&](const char *field) { return value(transaction, field).toString(); };
    const bool isCapturedHold = fieldText("type") == RequiredCardReversals::CapturedHold;
    CardPayment payment;
    payment.operation = isCapturedHold ? CardTerminalOperation::RefundCapturedHold : CardTerminalOperation::Refund;
    payment.taCode = fieldText("taCode");
    payment.undone = fieldText("id"); // the transaction that is reversed
    payment.undoneFrom = closeId;     // and its settlement
    payment.st = PosSt();
    auto &request = *payment.st;
    request.amount = request.money = fieldText("money"); // the whole amount of the original payment
    request.referNo = fieldText("creditNo");             // in these rows, `creditNo` is the reference number
    request.cardNo = fieldText("cardno");
    request.validDate = fieldText("validDate");
    request.name = fieldText("name");
    request.idno = fieldText("idno");
    request.authNo = fieldText("authNo");
    request.channel = fieldText("channel");
    request.cdate = fieldText("cdate");
    request.dealDate = fieldText("dealDate");
    return payment;
}

bool CardPayment::isSameTransaction(const Account &a, const Account &b)
{
    const auto reference = parseTerminalRemark(a.taRemark).referNo;
    if (reference.isEmpty() || reference != parseTerminalRemark(b.taRemark).referNo)
        return false;
    const bool isRefundA = a.pay < Money(0), isRefundB = b.pay < Money(0);
    if (isRefundA == isRefundB)
        return true;
    // A payment and its refund can have the same reference number, but the rest of their terminal data differs. If all
    // of it is the same, the user has entered the data of the payment again for the refund.
    return LineRemark::parse(a.taRemark).terminalText == LineRemark::parse(b.taRemark).terminalText;
}

void CardPayment::applyTerminalResult(const PosSt &result)
{
    const auto channel = st->channel; // the terminal doesn't return it
    st = result;
    st->channel = channel;
    charged = true;
    const Money processedAmount = result.amount.toDouble();
    if (line) {
        const bool isRefund = line->pay < Money(0);
        line->pay = isRefund ? Money(0) - processedAmount : processedAmount;
        line->taRemark = LineRemark{formatTerminalRemark(*this), line->taRemark}.fullText();
    }
    if (!hold)
        return;
    const bool isCapture = line.has_value();
    if (isCapture) {
        hold = hold->withCapturedAmount(processedAmount, result.referNo, result.transDate, result.transTime);
    } else if (isNewHold()) {
        hold->amount = processedAmount;
        hold->cardNo = result.cardNo;
        hold->authNo = result.authNo;
        hold->curExchgNo = result.referNo;
        const auto expiryDate = QDate::fromString("20" + result.validDate, "yyyyMM"); // from "2712"
        if (expiryDate.isValid())
            hold->expiryDate = expiryDate.startOfDay();
    } else { // the amount is no longer reserved
        hold->tag = Accredit::Released;
    }
}
