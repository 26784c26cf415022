#include "hotel/cashier/article_sale.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/calls/send_once.h"
#include "hotel/folio/folio_service.h"
#include "hotel/folio/folio_summary.h"
#include "hotel/member/member.h"
#include "local/codes/code_lists.h"
#include "local/codes/transaction_codes.h"
#include "local/language_util.h"
#include "local/options.h"

#include "moc_article_sale.cpp"

RECORDS(SoldArticle)

namespace {

// The server's code for sales at the front desk. Account lines contain it as `articleCode`, article lines as
// `moduCode`.
constexpr const char *frontDeskSaleCode = "06";
constexpr const char *paymentArrangeCode = "99"; // marks a line as a payment, see Account::isPayment()

// The subject of a stored request is this prefix and the amount of the sale, such as "sale 28.00".
constexpr const char *saleRequestSubjectPrefix = "sale ";

// Returns the settlement of the sale whose charge is `sentCharge`, or nothing if the sale wasn't posted.
std::optional<QString> findSettlementId(const QList<Account> &folio, const Account &sentCharge)
{
    for (const auto &line : folio) {
        const bool hasSameCodeAndAmount = line.taCode == sentCharge.taCode && line.charge == sentCharge.charge;
        const bool hasSameStartTime = DateUtils::datetimeCompare(line.genDate, sentCharge.genDate) == 0;
        const bool isSettled = line.closeId.orZero() > 0;
        if (hasSameCodeAndAmount && hasSameStartTime && isSettled)
            return line.closeId.toString();
    }
    return {};
}

void fetchSettlementIdOfSale(const PendingRequest &sent, const Callback<std::optional<QString>> &found,
                             const Callback<Fault> &failed)
{
    const auto sentCharge = toRecord<Account>(sent.what); // stored by post()
    const auto passSettlementId = [sentCharge, found](const QList<Account> &folio) {
        found(findSettlementId(folio, sentCharge));
    };
    AccountFacadeService::listOpenAndSettledLines(sentCharge.accnt, {UserManager::sessionContext(), passSettlementId},
                                                  failed);
}

// Checks sales that post() has sent before, so it needs no `send` of its own.
const SendOnce<QString> pendingSaleChecker{.findResultOnServer = fetchSettlementIdOfSale};
// This object registers how lost sales are checked, also after a restart.
const LostRequestHandler lostSaleRequestHandler(saleRequestSubjectPrefix, LostRequestHandler::NoAccount,
                                                pendingSaleChecker);

} // namespace

Num ArticleSale::salesAccount()
{
    bool isNumber = false;
    const double account = SysOptionUtil::getSysOptionByCatalogItem("account", "business_accnt").toDouble(&isNumber);
    return isNumber && account > 0 ? Num(account) : Num();
}

bool ArticleSale::paymentNeedsBankCardNumber(const CodeTransaction &code)
{
    // `codeTag` has a digit for each payment method, such as "2000". The second one is for bank cards. A code
    // without this digit counts as a bank card, too, unless it is for the cards of members.
    const auto bankCardDigit = code.codeTag.mid(1, 1);
    const bool mayBeBankCard = bankCardDigit != u'0';
    return mayBeBankCard && !isMemberPayment(paymentKindOf(code));
}

bool ArticleSale::hasSaleAwaitingReply()
{
    return std::ranges::any_of(PendingRequest::all(), [](const PendingRequest &sent) {
        return !sent.isProcessed() && sent.subject.startsWith(saleRequestSubjectPrefix);
    });
}

DecimalQuantity ArticleSale::quantity() const
{
    DecimalQuantity sum = 0;
    for (const auto &article : articles)
        sum += article.num;
    return sum;
}

Money ArticleSale::totalPrice() const
{
    Money sum = 0;
    for (const auto &article : articles)
        sum += article.amount();
    return sum;
}

Money ArticleSale::amountDue() const
{
    auto due = totalPrice();
    for (const auto &payment : payments)
        due -= payment.line->pay;
    return due;
}

QList<CardPayment> ArticleSale::chargedPayments() const
{
    auto charged = payments;
    charged.removeIf([](const CardPayment &payment) { return !payment.charged; });
    return charged;
}

void ArticleSale::discardUnchargedPayments(const Fault &fault)
{
    const bool isSaleRefused = fault.kind == Fault::Business;
    if (isSaleRefused) // any of the payments may be the reason
        payments = chargedPayments();
    else if (!payments.isEmpty() && !payments.last().charged)
        payments.removeLast(); // the sale is posted as soon as it is paid, so the user enters this one again to retry
}

QString ArticleSale::paymentsText() const
{
    QStringList texts;
    for (const auto &payment : payments) {
        const auto &line = *payment.line;
        // The amount is missing if the server's list of earlier sales doesn't contain it.
        const auto amount = line.pay == Money(0) ? QString() : line.pay.toString();
        texts += (LanguageUtil::localizedName(line.taDescript, line.taDescriptEn) + u' ' + amount).trimmed();
    }
    return texts.join(QStringLiteral(", "));
}

QString ArticleSale::validationError() const
{
    if (!salesAccount().hasValue())
        return Language::text("now_pay_bill_acc_fault"); // "No house account is set up for shop sales."
    if (articles.isEmpty())
        return Language::text("no_little_things_no_enter_acc"); // "Add at least one product."
    for (const auto &article : articles)
        if (article.num == DecimalQuantity(0))
            return Language::text("sale_no_quantity",
                                  LanguageUtil::localizedName(article.descript, article.descriptEn));
    // The server takes the whole sale as one charge, and expects the transaction code of the first article.
    const auto article = LocalDBUtil::getCodeArticleByCode(articles.first().code);
    if (!article || !LocalDBUtil::getCodeTransactionByCode(article->taCode))
        return Language::text("sale_no_charge_code", article ? article->taCode : QString());
    return {};
}

void ArticleSale::ensureNoPendingSaleOfSameAmount(const Callback<> &proceed, const Callback<Fault> &failed) const
{
    pendingSaleChecker.ensureNoPendingRequest(saleRequestSubjectPrefix + totalPrice().toString(), proceed, failed);
}

Account ArticleSale::createChargeLine() const
{
    // validationError() has already checked that these codes exist.
    const auto article = LocalDBUtil::getCodeArticleByCode(articles.value(0).code).value_or(CodeArticle());
    const auto code = LocalDBUtil::getCodeTransactionByCode(article.taCode).value_or(CodeTransaction());
    Account line;
    line.accnt = salesAccount();
    line.taCode = code.code;
    line.arrangeCode = code.arrangeCode;
    line.taDescript = code.descript;
    line.taDescriptEn = code.descriptEn;
    line.quantity = 1;
    line.charge = totalPrice();
    line.articleCode = frontDeskSaleCode;
    line.taNo = hasGeneratedVoucherNumber ? QString("") : taNo; // a generated number is only for the payments
    QStringList terminalRemarks;
    for (const auto &payment : payments) {
        const bool isCardPayment = payment.st.has_value(); // `payments` also contains cash, which has no terminal data
        if (isCardPayment)
            terminalRemarks += payment.line->taRemark;
    }
    // If the guest has paid by card, the remark names the cards instead. The user's remark isn't lost then:
    // createArticleLines() adds it to each article.
    line.taRemark = terminalRemarks.isEmpty() ? remark : terminalRemarks.join(u' ');
    return line;
}

QList<AccountArticle> ArticleSale::createArticleLines() const
{
    QList<AccountArticle> lines;
    for (const auto &article : articles) {
        AccountArticle line;
        line.articleCode = article.code;
        line.articleDescript = article.descript;
        line.quantity = article.num;
        line.price = article.price.toDouble();
        line.charge = article.amount();
        line.remark = remark;
        line.accnt = salesAccount();
        line.rmno = line.taNo = ""; // the voucher number is in the charge line
        line.cashier = UserManager::getCashier();
        line.bizDate = DateUtils::bizDate;
        line.moduCode = frontDeskSaleCode;
        lines.append(line);
    }
    return lines;
}

QList<Account> ArticleSale::createPaymentLines() const
{
    QList<Account> lines;
    for (const auto &payment : payments) {
        auto line = *payment.line;
        line.bizDate = DateUtils::bizDate;
        line.arrangeCode = paymentArrangeCode;
        line.articleCode = frontDeskSaleCode;
        // Payments with a code for refunds have to be posted as negative amounts. The amount may already be negative.
        if (line.pay > Money(0) && paymentKindOf(line.taCode) == PaymentKind::Refund)
            line.pay = -line.pay;
        lines.append(line);
    }
    return lines;
}

void ArticleSale::post(const QDateTime &startedAt, const Callback<QString> &posted, const Callback<Fault> &failed) const
{
    auto chargeLine = createChargeLine();
    chargeLine.genDate = startedAt;
    PendingRequest request;
    const auto amount = chargeLine.charge.toString();
    // Sales of different amounts can be pending at the same time. One of the same amount may be the same sale again.
    request.subject = saleRequestSubjectPrefix + amount;
    for (const auto &article : articles)
        request.key += article.code + ' ' + article.num.toString() + ',';
    request.begun = startedAt;
    request.text = Language::text("sale_of", amount);
    request.amount = amount;
    request.what = QVariant::fromValue(chargeLine);
    // Despite its name, this request checks out no guest. It posts the sale with its payments.
    const auto sendRequest = std::bind_front(FAccountSubFacadeService::updateBusinessCheckOutMivo, chargeLine,
                                             createArticleLines(), createPaymentLines());
    const SendOnce<QString> sendSaleOnce{
        .request = request, .send = sendRequest, .findResultOnServer = fetchSettlementIdOfSale};
    sendSaleOnce(posted, request.addNotSentNoteToFaults(failed));
}

static SoldArticle soldArticleFromRow(const QVariant &row, const QList<CodeArticle> &allArticles)
{
    SoldArticle article;
    article.descript = value(row, "item").toString();
    article.descriptEn = value(row, "itemEn").toString();
    article.num = value(row, "count").toDouble();
    if (article.num != DecimalQuantity(0)) // in these rows, "price" is the amount for all pieces
        article.price = value(row, "price").toDouble() / article.num.toDouble();
    // The rows don't contain the article's code, so it is found by the name.
    const auto articleWithSameName = std::ranges::find(allArticles, article.descript, &CodeArticle::descript);
    if (articleWithSameName != allArticles.end())
        article.code = articleWithSameName->code;
    return article;
}

static Account paymentLineFromRow(const QVariant &row)
{
    Account line;
    line.taDescript = value(row, "type").toString();
    line.taDescriptEn = value(row, "typeEn").toString();
    line.pay = value(row, "price").toDouble();
    return line;
}

ArticleSale ArticleSale::fromRowsOfSettlement(const QVariantList &closedRows, const QString &closeId)
{
    ArticleSale sale;
    sale.closeId = closeId;
    const auto allArticles = LocalDBUtil::getCodeArticle();
    // Each payment can have a voucher number and a remark, but the sale shows them in one text.
    const auto appendText = [](QString &text, const QString &more) {
        if (!more.isEmpty())
            text += (text.isEmpty() ? "" : "  ") + more;
    };
    for (const auto &row : closedRows) {
        if (value(row, "closeId").toString() != closeId)
            continue;
        sale.saleTime = value(row, "genDate").toDateTime();
        const bool isPayment = value(row, "item").toString().isEmpty(); // only articles have an "item"
        if (isPayment) {
            appendText(sale.taNo, value(row, "taNo").toString());
            appendText(sale.remark, lineReasonAndRemarkText(row));
            CardPayment payment;
            payment.line = paymentLineFromRow(row);
            sale.payments.append(payment);
        } else {
            sale.articles.append(soldArticleFromRow(row, allArticles));
        }
    }
    return sale;
}

void addMemberCardToPayment(Account &payment, PaymentKind kind, const CardBase &card)
{
    if (kind == PaymentKind::Points) {
        payment.quantity = payment.pay.toDouble(); // for points, the server expects the amount here, too
        payment.taRemark = card.cardNo;
        return;
    }
    if (!payment.taRemark.isEmpty())
        payment.taRemark += u',';
    payment.taRemark += Language::text("account_view_card_no") + card.cardNo;
    payment.cardId = card.innerCardNo.toDouble(); // for a sale, the server expects the internal number here, not the id
    payment.cardNo = card.cardNo;
}
