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
    const auto written = LineRemark::parse(remark).terminalText;
    if (!written.startsWith(u"A:")) {
        st.cardNo = written.section(u'；', 1, 1).section(u'(', 0, 0);
        return st;
    }
    const auto values = written.mid(2).split(u';');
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
Account *findRefundablePayment(QList<Account> &paid, Money amount,
                               const std::function<bool(const Account &)> &isPreferred)
{
    Account *found = nullptr;
    const auto isBetterThanFound = [&](const Account &payment) {
        if (!found)
            return true;
        if (isPreferred(payment) != isPreferred(*found))
            return isPreferred(payment);
        return payment.pay >= std::min(found->pay, amount);
    };
    for (auto &payment : paid)
        if (payment.pay > Money(0) && isBetterThanFound(payment))
            found = &payment;
    return found;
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
    const auto terminal = PosUtil::posType(line.taCode);
    QList<Account> refundablePayments; // payments by card, reduced by the amounts that were already refunded
    for (const auto &folioLine : folio) {
        // Also accepts lines whose payment code has no terminal. If an amount was first reserved without a terminal,
        // and later charged at one, the line still has the code from the first step.
        const auto type = PosUtil::posType(folioLine.taCode);
        if (LineRemark::parse(folioLine.taRemark).terminalText.isEmpty() ||
            (type != terminal && type != PosUtil::EMPTY))
            continue;
        const auto isSameCard = [card = parseTerminalRemark(folioLine.taRemark).cardNo](const Account &payment) {
            return parseTerminalRemark(payment.taRemark).cardNo == card;
        };
        if (folioLine.pay > Money(0))
            refundablePayments.append(folioLine);
        else if (auto *original = findRefundablePayment(refundablePayments, -folioLine.pay, isSameCard))
            original->pay += folioLine.pay;
    }
    auto refundLine = line;
    const auto *original = findRefundablePayment(
        refundablePayments, -line.pay, [&](const Account &folioLine) { return chosen.contains(folioLine.id); });
    if (original)
        refundLine.pay = -std::min(original->pay, -line.pay);
    auto payment = fromUnpostedFolioLine(refundLine);
    if (original) {
        const auto amount = payment.st->amount;
        payment.st = parseTerminalRemark(original->taRemark);
        payment.st->amount = amount;
        payment.st->accountId = original->id.toString();
    }
    return payment;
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
    const bool haveSameSign = (a.pay < Money(0)) == (b.pay < Money(0));
    return haveSameSign || LineRemark::parse(a.taRemark).terminalText == LineRemark::parse(b.taRemark).terminalText;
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
    if (line) { // the hold was charged
        hold = hold->withCapturedAmount(processedAmount, result.referNo, result.transDate, result.transTime);
        return;
    }
    if (!hold->isNew()) {
        hold->tag = Accredit::Released;
        return;
    }
    hold->amount = processedAmount;
    hold->cardNo = result.cardNo;
    hold->authNo = result.authNo;
    hold->curExchgNo = result.referNo;
    if (const auto until = QDate::fromString("20" + result.validDate, "yyyyMM"); until.isValid())
        hold->expiryDate = until.startOfDay();
}
