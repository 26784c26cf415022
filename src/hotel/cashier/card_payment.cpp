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
// For example "A:6222****2222;0115;240115000001;;;G;2712;;80.00;20240115", or for a charged pre-authorisation
// "预授权确认；6222****2222(卡号)；金额80.00；".
QString formatTerminalRemark(const CardPayment &payment)
{
    const auto &st = *payment.st;
    if (payment.hold)
        return "预授权确认；" + st.cardNo + "(卡号)；金额" + st.amount + "；";
    return "A:" + QStringList{st.cardNo,  st.transDate.mid(4, 4), st.referNo, st.name,   st.idno,
                              st.channel, st.validDate,           "",         st.amount, st.transDate}
                      .join(u';');
}

// Parses the text that formatTerminalRemark() has written.
PosSt parseTerminalRemark(const QString &remark)
{
    PosSt st;
    const auto text = LineRemark::parse(remark).terminalText;
    const bool hasAllFields = text.startsWith(u"A:");
    if (!hasAllFields) { // the text of a charged pre-authorisation only contains the card number
        st.cardNo = text.section(u'；', 1, 1).section(u'(', 0, 0);
        return st;
    }
    const auto values = text.mid(2).split(u';');
    QString ignored;
    QString *const fields[] = {&st.cardNo,  &st.cdate,     &st.referNo, &st.name,  &st.idno,
                               &st.channel, &st.validDate, &ignored,    &st.money, &st.dealDate};
    for (int i = 0; auto *field : fields)
        *field = values.value(i++);
    return st;
}

// Sets the fields that the terminal needs to find an earlier pre-authorisation.
void setPreAuthorisationReference(PosSt &st, const Accredit &hold)
{
    st.authNo = hold.authNo;
    st.referNo = hold.curExchgNo;
    st.cardNo = hold.cardNo;
    st.creditId = hold.id.toString();
    st.oldDate = DateUtils::format(hold.createDatetime, DateUtils::dateAndSecondsMask);
    // If the user hasn't entered the card's expiry date, `expiryDate` is the time at which the record was created.
    if (hold.expiryDate > hold.createDatetime.addDays(1))
        st.validDate = DateUtils::format(hold.expiryDate, "YYMM");
}

constexpr QLatin1String paymentFormChannel{"G"}; // the payment was started by this program

Money absoluteAmount(Money amount) { return Money::ofCents(std::abs(amount.cents())); }

// Returns the latest payment that is at least as high as the amount. If there is none, returns the highest payment.
// Payments for which `isPreferred` returns true take precedence over all others.
Account *findRefundablePayment(QList<Account> &payments, Money amount,
                               const std::function<bool(const Account &)> &isPreferred)
{
    Account *found = nullptr;
    const auto isBetterThanFound = [&](const Account &payment) {
        if (!found)
            return true;
        if (isPreferred(payment) != isPreferred(*found))
            return isPreferred(payment);
        const bool isHighEnough = payment.pay >= amount;
        return isHighEnough || payment.pay >= found->pay;
    };
    for (auto &payment : payments)
        if (payment.pay > Money(0) && isBetterThanFound(payment))
            found = &payment;
    return found;
}

// Returns the payments by card terminal, reduced by the amounts that were already refunded. `terminal` is the type of
// terminal that is going to make the refund.
QList<Account> findRefundablePayments(const QList<Account> &folio, const QString &terminal)
{
    QList<Account> payments;
    for (const auto &line : folio) {
        if (LineRemark::parse(line.taRemark).terminalText.isEmpty())
            continue;
        // Also accepts lines whose payment code has no terminal. If an amount was first reserved without a terminal,
        // and later charged at one, the line still has the code from the first step.
        const auto type = PosUtil::posType(line.taCode);
        if (type != terminal && type != PosUtil::EMPTY)
            continue;
        if (line.pay > Money(0)) {
            payments.append(line);
            continue;
        }
        const auto isSameCard = [card = parseTerminalRemark(line.taRemark).cardNo](const Account &payment) {
            return parseTerminalRemark(payment.taRemark).cardNo == card;
        };
        if (auto *original = findRefundablePayment(payments, -line.pay, isSameCard))
            original->pay += line.pay;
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
    payment.st->channel = paymentFormChannel;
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
    const char *textKey = "payment_of";
    if (operation == CardTerminalOperation::Hold)
        textKey = "hold_of";
    else if (operation == CardTerminalOperation::ReleaseHold)
        textKey = "release_of";
    else if (operation == CardTerminalOperation::Refund || operation == CardTerminalOperation::RefundChargedHold)
        textKey = "refund_of";
    return Language::text(textKey, st->amount);
}

CardPayment CardPayment::makeCapture(const Accredit &hold, Account line)
{
    auto payment = fromUnpostedFolioLine(line);
    payment.operation = CardTerminalOperation::ChargeHold;
    payment.hold = hold;
    if (PosUtil::posCodeTransaction(hold.taCode))
        payment.taCode = hold.taCode;
    if (const auto code = LocalDBUtil::getCodeTransactionByCode(hold.taCode)) {
        payment.line->taCode = code->code;
        payment.line->arrangeCode = code->arrangeCode;
        payment.line->taDescript = code->descript;
        payment.line->taDescriptEn = code->descriptEn;
    }
    setPreAuthorisationReference(*payment.st, hold);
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
    auto refundablePayments = findRefundablePayments(folio, PosUtil::posType(line.taCode));
    const auto refundAmount = -line.pay;
    const auto isChosen = [&](const Account &payment) { return chosen.contains(payment.id); };
    const auto *original = findRefundablePayment(refundablePayments, refundAmount, isChosen);
    if (!original)
        return fromUnpostedFolioLine(line);
    auto refundLine = line;
    refundLine.pay = -std::min(original->pay, refundAmount);
    auto refund = fromUnpostedFolioLine(refundLine);
    const auto amountText = refund.st->amount;
    refund.st = parseTerminalRemark(original->taRemark);
    refund.st->amount = amountText;
    refund.st->accountId = original->id.toString();
    return refund;
}

CardPayment CardPayment::makeRefundOfUnposted(const CardPayment &original)
{
    auto line = *original.line;
    line.pay = -line.pay;
    auto payment = fromUnpostedFolioLine(line);
    payment.isSale = true;
    payment.st->referNo = original.st->referNo;
    payment.st->cardNo = original.st->cardNo;
    payment.st->dealDate = original.st->transDate;
    return payment;
}

CardPayment CardPayment::makeHoldRelease(const Accredit &hold)
{
    auto payment = makeHold(hold);
    payment.operation = CardTerminalOperation::ReleaseHold;
    setPreAuthorisationReference(*payment.st, hold);
    return payment;
}

CardPayment CardPayment::makeReversalOfTransaction(const QVariant &transaction, Num closeId)
{
    const auto fieldText = [&](const char *field) { return value(transaction, field).toString(); };
    const bool isChargedHold = fieldText("type") == RequiredCardReversals::ChargedHold;
    CardPayment payment;
    payment.operation = isChargedHold ? CardTerminalOperation::RefundChargedHold : CardTerminalOperation::Refund;
    payment.taCode = fieldText("taCode");
    payment.undone = fieldText("id");
    payment.undoneFrom = closeId;
    payment.st = PosSt();
    auto &st = *payment.st;
    st.amount = st.money = fieldText("money");
    st.referNo = fieldText("creditNo"); // in these rows, `creditNo` is the reference number
    st.cardNo = fieldText("cardno");
    st.validDate = fieldText("validDate");
    st.name = fieldText("name");
    st.idno = fieldText("idno");
    st.authNo = fieldText("authNo");
    st.channel = fieldText("channel");
    st.cdate = fieldText("cdate");
    st.dealDate = fieldText("dealDate");
    return payment;
}

bool CardPayment::isSameTransaction(const Account &a, const Account &b)
{
    const auto reference = parseTerminalRemark(a.taRemark).referNo;
    if (reference.isEmpty() || reference != parseTerminalRemark(b.taRemark).referNo)
        return false;
    const bool isPaymentAndRefund = (a.pay < Money(0)) != (b.pay < Money(0));
    const bool haveSameText = LineRemark::parse(a.taRemark).terminalText == LineRemark::parse(b.taRemark).terminalText;
    return !isPaymentAndRefund || haveSameText;
}

void CardPayment::applyTerminalResult(const PosSt &result)
{
    const auto channel = st->channel;
    st = result;
    st->channel = channel;
    charged = true;
    const Money processedAmount = result.amount.toDouble();
    if (line) {
        line->pay = line->pay < Money(0) ? Money(0) - processedAmount : processedAmount;
        line->taRemark = LineRemark{formatTerminalRemark(*this), line->taRemark}.fullText();
    }
    if (!hold)
        return;
    const bool isHoldCharged = line.has_value(), isNewHold = !line && hold->isNew();
    if (isHoldCharged) {
        hold = hold->withCapturedAmount(processedAmount, result.referNo, result.transDate, result.transTime);
    } else if (isNewHold) {
        hold->amount = processedAmount;
        hold->cardNo = result.cardNo;
        hold->authNo = result.authNo;
        hold->curExchgNo = result.referNo;
        const auto expiryDate = QDate::fromString("20" + result.validDate, "yyyyMM");
        if (expiryDate.isValid())
            hold->expiryDate = expiryDate.startOfDay();
    } else {
        hold->tag = Accredit::Released;
    }
}
