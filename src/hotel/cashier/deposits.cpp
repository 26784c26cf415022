#include "hotel/cashier/deposits.h"

#include "base/date_utils.h"
#include "base/rows.h"
#include "base/text/language.h"
#include "base/text/string_utils.h"
#include "hotel/calls/send_once.h"
#include "hotel/folio/folio_operation_parameters.h"
#include "hotel/folio/folio_service.h"
#include "hotel/receivable/receivable_changes.h"
#include "hotel/reservation/blocks.h"
#include "hotel/stay/stay_service.h"
#include "local/codes/pay_ways.h"
#include "local/codes/payment_kind.h"
#include "local/codes/transaction_codes.h"
#include "local/language_util.h"
#include "local/options.h"

namespace {

// Lets the server assign a voucher number to a payment. Ignores failures, because the payment itself was already
// posted.
void askServerToAssignVoucherNumber(const Account &line, const Callback<> &done = {})
{
    const auto code = LocalDBUtil::getCodeTransactionByCode(line.taCode);
    const bool needsNumber = line.taNo.isEmpty() && code && Deposits::usesServerVoucherNumbers(*code);
    if (!needsNumber)
        return done();
    auto *login = UserManager::sessionContext();
    AccountFacadeService::updateAccountTano(line.id, {login, [done](const Account &) { done(); }},
                                            {login, [done](const Fault &) { done(); }});
}

Accredit::Place placeOfHold(const QString &taCode)
{
    const auto kind = paymentKindOf(taCode);
    if (kind == PaymentKind::StoredValue)
        return Accredit::MemberCard;
    if (kind == PaymentKind::OtherVendorStoredValue)
        return Accredit::OtherVendorMemberCard;
    return ScanPayUtils::isAlipayPayCode(taCode) ? Accredit::Alipay : Accredit::BankCard;
}

using FoundRecordIdCallback = Callback<std::optional<Num>>;

// Finds a payment in the guest's account. Returns no lines if it wasn't posted or was reversed, and several lines if it
// was split.
QList<Account> findLinesOfPayment(const QList<Account> &folio, const Account &wanted, const PendingRequest &sent)
{
    const auto amountOf = [](const Account &line) { return line.pay + line.charge; }; // one of them is 0
    const auto amount = amountOf(wanted);
    QList<Account> partsOfSplitPayment;
    Money sum = 0;
    for (const auto &line : folio) {
        const bool isReversed = line.actFlag.startsWith(Account::Reversal); // also true for Account::Reversed
        const bool hasSameTime = DateUtils::datetimeCompare(line.genDate, wanted.genDate) == 0;
        const bool isSameEntry = line.taCode == wanted.taCode && hasSameTime;
        if (isReversed || !isSameEntry || !sent.mayUserHaveCreatedRow(QVariant::fromValue(line)))
            continue;
        if (amountOf(line) == amount)
            return {line};
        const bool wasSplit = line.splitFlag == u"T";
        const bool hasSameSign = (amountOf(line) < Money(0)) == (amount < Money(0));
        if (wasSplit && hasSameSign) {
            partsOfSplitPayment << line;
            sum += amountOf(line);
        }
    }
    return sum == amount ? partsOfSplitPayment : QList<Account>();
}

void fetchPostedLineId(const PendingRequest &sent, const Account &line, const FoundRecordIdCallback &found,
                       const Callback<Fault> &failed)
{
    auto *login = UserManager::sessionContext();
    const auto findLine = [=](const QList<Account> &lines) {
        const auto posted = findLinesOfPayment(lines, line, sent);
        if (posted.isEmpty())
            return found({});
        const auto &lineOrFirstPart = posted[0]; // the payment may have been split
        askServerToAssignVoucherNumber(lineOrFirstPart, {login, [=, id = lineOrFirstPart.id] { found(id); }});
    };
    AccountFacadeService::listOpenAndSettledLines(line.accnt, {login, findLine}, failed);
}

// Fetches pre-authorisations with the same contents as `sent`. They can't be identified by their time, because the
// server replaces it.
void fetchSimilarHolds(const PendingRequest &sent, const Callback<QVariantList> &found, const Callback<Fault> &failed)
{
    const auto sentHold = toRecord<Accredit>(value(sent.what, "payment")); // see makePaymentRequest()
    const auto filterMatching = [=](const QVariantList &holds) {
        found(filterRows(toRecords<Accredit>(holds), [&](const Accredit &hold) {
            return hold.taCode == sentHold.taCode && hold.amount == sentHold.amount && hold.cardNo == sentHold.cardNo &&
                   hold.authNo == sentHold.authNo;
        }));
    };
    // "TagR" stands for amounts that are still reserved.
    MasterFacadeService::listAccreditTagR(sentHold.accnt.toString(), sentHold.accntType,
                                          {UserManager::sessionContext(), filterMatching}, failed);
}

constexpr const char *paymentSubjectPrefix = "payment ";
QString paymentRequestSubject(Num account) { return paymentSubjectPrefix + account.toString(); }

void fetchPostedHoldId(const PendingRequest &sent, const FoundRecordIdCallback &found, const Callback<Fault> &failed)
{
    const auto passNewHold = [=](const QVariantList &holds) {
        // All similar holds have the sent contents, so the first new one is the result.
        const auto newHolds = sent.filterRowsCreatedSinceSending(holds);
        if (newHolds.isEmpty())
            found(std::nullopt);
        else
            found(Num(value(newHolds.first(), "id").toDouble()));
    };
    fetchSimilarHolds(sent, {UserManager::sessionContext(), passNewHold}, failed);
}

void fetchPostedPaymentId(const PendingRequest &sent, const FoundRecordIdCallback &found, const Callback<Fault> &failed)
{
    if (value(sent.what, "isHold").toBool())
        return fetchPostedHoldId(sent, found, failed);
    const auto line = toRecord<Account>(value(sent.what, "payment"));
    if (!sent.onPhone)
        return fetchPostedLineId(sent, line, found, failed);
    // The guest may have paid by phone without the payment being posted. getLastScan() makes the server post it.
    const auto findPostedLine = [=](const QVariant &) { fetchPostedLineId(sent, line, found, failed); };
    AccountFacadeService::getLastScan(line.accnt, {UserManager::sessionContext(), findPostedLine}, failed);
}

const SendOnce<Num> pendingPaymentChecker{.findResultOnServer = fetchPostedPaymentId};
// This object registers how lost payments are checked and sent again, also after a restart.
const LostRequestHandler lostPaymentRequestHandler(paymentSubjectPrefix, LostRequestHandler::Guest,
                                                   pendingPaymentChecker);

// Prepares a request that isn't executed twice if its reply gets lost. Deposits and pre-authorisations of an account
// share a subject. Otherwise the guest could pay twice if the user first tries a deposit, and then a pre-authorisation.
template <IsRecord T>
SendOnce<Num> makePaymentRequest(const QString &text, const T &record, Money amount, const QDateTime &startedAt,
                                 const std::function<void(Callback<Num>, Callback<Fault>)> &send, bool onPhone = false)
{
    constexpr bool isHold = std::is_same_v<T, Accredit>;
    PendingRequest request;
    request.subject = paymentRequestSubject(record.accnt);
    const auto code = LocalDBUtil::getCodeTransactionByCode(record.taCode).value_or(CodeTransaction());
    // Cash and cheques have another code after the check-in, so `key` contains their name instead.
    const auto cashOrCheque = LocalDBUtil::cashOrChequeKindOfCode(code);
    const auto paymentMethod = cashOrCheque.isEmpty() ? record.taCode : cashOrCheque;
    QStringList keyParts{QLatin1String(RecordType::of<T>().name), paymentMethod, amount.toString(), record.cardNo};
    if constexpr (!isHold)
        keyParts << record.articleCode;
    request.key = keyParts.join(u' ');
    request.begun = startedAt;
    request.text = text;
    request.amount = amount.toString();
    request.what = QVariantMap{{"isHold", isHold}, {"payment", QVariant::fromValue(record)}};
    request.onPhone = onPhone;
    SendOnce<Num> sendOnce{.request = request, .send = send, .findResultOnServer = fetchPostedPaymentId};
    // A hold has no time of its own on the server. So SendOnce first stores the highest id of the similar holds, and
    // `findResultOnServer` only looks for newer ones.
    if (isHold)
        sendOnce.fetchSimilarRecords = fetchSimilarHolds;
    return sendOnce;
}

} // namespace

bool Deposits::usesServerVoucherNumbers(const CodeTransaction &code)
{
    const bool isAllowedBeforeCheckOut = code.catBal == u"F";
    // With this option, the server gives such payments their numbers, and users can't enter them.
    return isAllowedBeforeCheckOut && isOptionOn("account", "ta_no_mode");
}

bool Deposits::isUnusualAmount(const FMasterDto &stay, Money amount)
{
    if (stay.masterBase.rsvClass == StayClass::HOUSE_ACCOUNT) // house accounts have no price
        return false;
    auto pricePerNight = stay.masterBase.realRate.toDouble();
    // A block is a number of rooms of one type that were reserved together.
    for (const auto &block : stay.rsvSrcList) {
        // `rmnum` only counts the rooms that have neither a guest nor a number yet.
        const int roomCount = std::max(1, block.rmnum + countBlockRoomsWithGuestOrNumber(stay, block));
        pricePerNight = std::max(pricePerNight, block.realRate.toDouble() * roomCount);
    }
    const auto nights = std::max<qint64>(1, stay.masterBase.arr.daysTo(stay.masterBase.dep));
    const bool isStayFree = pricePerNight <= 0;          // then the guest needs no deposit
    const double lowestUsualAmount = pricePerNight / 10; // for example for the key
    // Covers the whole stay and ten more nights, for example for meals and drinks.
    const double highestUsualAmount = pricePerNight * double(nights + 10);
    return isStayFree || amount.toDouble() < lowestUsualAmount || amount.toDouble() > highestUsualAmount;
}

bool Deposits::isAtLeastTenTimesAmountDue(Money due, Money amount) { return amount.cents() >= due.cents() * 10; }

Account Deposits::toFolioLine(const FMasterDto &stay, const EnteredPayment &payment)
{
    const auto &code = payment.code;
    const auto &memberCard = payment.memberCardNumber;
    auto line = createRecordWithHotelIds<Account>();
    line.accnt = stay.masterBase.id;
    line.subaccnt = 0;
    line.rmno = stay.masterBase.rmno;
    line.taCode = code.code;
    line.arrangeCode = code.arrangeCode;
    line.taDescript = code.descript;
    line.taDescriptEn = code.descriptEn;
    line.quantity = 1;
    line.pay = paymentKindOf(code) == PaymentKind::Refund ? Money(0) - payment.amount : payment.amount;
    line.genDate = payment.entryStartedAt;
    line.taNo = StringUtils::nullToEmpty(payment.taNo);
    auto cardText = memberCard;
    // The label "card number" is always Chinese, because it is stored in the hotel's accounts.
    if (memberCard.isEmpty() && !payment.cardNo.isEmpty())
        cardText = QStringLiteral("卡号:") + payment.cardNo;
    line.taRemark = cardText.isEmpty() ? payment.remark : (cardText + u' ' + payment.remark).trimmed();
    line.acceptBank = StringUtils::nullToEmpty(payment.bank);
    // If the bank of the card pays the hotel later, it has a receivable account, whose number is `arno`.
    const auto bank = CodeBankLinkUtil::getCodeBankLinkByTaCode(code.code);
    const bool doesBankPayLater = bank && !bank->arno.isEmpty() && bank->arno != u"0";
    if (!memberCard.isEmpty()) {
        line.cardNo = memberCard;
        line.cardId = payment.memberCardId;
        line.acceptBank = ""; // a member card has no bank
    } else if (!payment.payingCompanyAccountNumber.isEmpty()) {
        line.cardNo = Account::receivableNumberPrefix + payment.payingCompanyAccountNumber;
    } else if (doesBankPayLater) {
        line.cardNo = Account::receivableNumberPrefix + bank->arno;
    }
    return line;
}

Accredit Deposits::toHoldRecord(const FMasterDto &stay, const EnteredPayment &payment)
{
    auto held = createRecordWithHotelIds<Accredit>();
    held.accnt = stay.masterBase.id;
    held.accntType = Accredit::StayAccount;
    held.taCode = payment.code.code;
    held.cardNo = payment.memberCardNumber.isEmpty() ? payment.cardNo : payment.memberCardNumber;
    held.authNo = payment.memberCardNumber.isEmpty() ? payment.authNo : QString("");
    held.curExchgNo = StringUtils::nullToEmpty(payment.taNo);
    held.createDatetime = held.expiryDate = payment.entryStartedAt; // the form doesn't ask for the card's expiry date
    held.amount = payment.amount;
    held.remark = StringUtils::nullToEmpty(payment.remark);
    return held;
}

// Posts the line. If the guest pays by phone, the server also collects the payment.
static void sendPaymentOrCharge(Account line, const QString &phoneCode, const Callback<Num> &done,
                                const Callback<Fault> &failed)
{
    auto *login = UserManager::sessionContext();
    const auto assignNumber = [=](Num id) mutable {
        line.id = id;
        askServerToAssignVoucherNumber(line, {login, [=] { done(id); }});
    };
    const Callback<Num> saved{login, assignNumber};
    if (phoneCode.isEmpty())
        return AccountFacadeService::saveAccount(line, saved, failed);
    const QString unused = "";
    AccountFacadeService::scanAndCharge(line, phoneCode, UserManager::getHotelGroupId(), UserManager::getHotelId(),
                                        ScanPayUtils::providerForTransactionCode(line.taCode), unused, unused, unused,
                                        unused, unused, saved, failed);
}

void Deposits::postPaymentOrCharge(const Account &line, const Callback<Num> &posted, const Callback<Fault> &failed,
                                   const QString &phoneCode, const QList<Num> &settled)
{
    if (line.isReceivableLine()) // `settled` is only for the accounts of guests
        return ReceivableChanges::postEntry(ReceivableChanges::createUnpostedEntry(line), phoneCode, posted, failed);
    const auto sendRequest = [=](const Callback<Num> &requestDone, const Callback<Fault> &requestFailed) {
        sendPaymentOrCharge(line, phoneCode, requestDone, requestFailed);
    };
    const bool isCharge = line.charge != Money(0), isPaidByPhone = !phoneCode.isEmpty();
    const auto code = LanguageUtil::localizedName(line.taDescript, line.taDescriptEn);
    const auto text =
        isCharge ? PendingRequest::describeCharge(line.charge, code) : PendingRequest::describePayment(line.pay, code);
    const auto amount = line.pay + line.charge; // one of them is 0
    auto sendPaymentOnce = makePaymentRequest(text, line, amount, line.genDate, sendRequest, isPaidByPhone);
    sendPaymentOnce.request.isCharge = isCharge;
    if (!settled.isEmpty()) {
        // If the user pays for the same lines again, the key has to be the same. So it only contains the oldest line:
        // the others may include payments that were posted meanwhile.
        const auto oldestLine = std::ranges::min(settled, {}, &Num::toId);
        sendPaymentOnce.request.key += " lines " + oldestLine.toString();
        sendPaymentOnce.request.settled = FolioOperationParameters::joinIds(settled);
    }
    sendPaymentOnce(posted, sendPaymentOnce.request.addNotSentNoteToFaults(failed));
}

// Whether the payment was made for certain account lines, and all of them are chosen.
static bool isPaymentForChosenLines(const PendingRequest &payment, const QList<Num> &chosen)
{
    const auto paidLines = FolioOperationParameters::parseIds(payment.settled);
    return !paidLines.isEmpty() && std::ranges::all_of(paidLines, [&](Num line) { return chosen.contains(line); });
}

QList<Num> Deposits::recoverLinesOfLostPayments(const QList<Num> &chosen, const QList<Account> &open)
{
    QList<Num> recoveredLines;
    for (const auto &sent : PendingRequest::all()) {
        if (!isPaymentForChosenLines(sent, chosen) || sent.isKnownToBeComplete())
            continue;
        if (sent.isClaimed()) // it is being sent or checked at this moment
            continue;
        const auto lines = findLinesOfPayment(open, toRecord<Account>(value(sent.what, "payment")), sent);
        if (lines.isEmpty())
            continue;
        const auto &lineOrFirstPart = lines[0]; // the payment may have been split
        askServerToAssignVoucherNumber(lineOrFirstPart);
        for (const auto &line : lines) {
            const bool isKnown = recoveredLines.contains(line.id); // the same payment may be stored in two requests
            if (!isKnown && !chosen.contains(line.id))
                recoveredLines << line.id;
        }
        if (!sent.isDone)
            sent.markDoneWithoutReply();
    }
    return recoveredLines;
}

void Deposits::storeLateCardPaymentLocally(const QString &settled, const Account &line, const QString &user)
{
    PendingRequest sent;
    sent.subject = paymentRequestSubject(line.accnt);
    sent.begun = line.genDate;
    sent.user = user;
    sent.settled = settled;
    sent.what = QVariantMap{{"payment", QVariant::fromValue(line)}};
    sent.archiveSettlementPayment(); // does nothing if `settled` is empty
}

void Deposits::markPaymentRequestDone(const Account &line, const Callback<> &done)
{
    const auto sent = PendingRequest::find(paymentRequestSubject(line.accnt));
    if (sent && !sent->isDone) {
        const auto payment = toRecord<Account>(value(sent->what, "payment"));
        const bool hasSameTime = DateUtils::datetimeCompare(payment.genDate, line.genDate) == 0;
        if (hasSameTime)
            sent->markDone();
    }
    askServerToAssignVoucherNumber(line, done);
}

void Deposits::saveHoldOnServer(const Accredit &hold, const Callback<> &saved, const Callback<Fault> &failed)
{
    const auto sendRequest = [=](const Callback<Num> &requestDone, const Callback<Fault> &requestFailed) {
        const auto finish = [requestDone] {
            const Num unknownId; // the server doesn't return the id of the new record
            requestDone(unknownId);
        };
        AccreditFacadeService::saveAccredit(placeOfHold(hold.taCode), hold, UserManager::getUserCode(),
                                            int(hold.accnt.toId()), {UserManager::sessionContext(), finish},
                                            requestFailed);
    };
    const auto text = Language::text("hold_of", hold.amount);
    const auto sendHoldOnce = makePaymentRequest(text, hold, hold.amount, hold.createDatetime, sendRequest);
    sendHoldOnce({UserManager::sessionContext(), [=](Num) { saved(); }},
                 sendHoldOnce.request.addNotSentNoteToFaults(failed));
}

void Deposits::fetchHolds(const QList<Num> &accounts, const Callback<QList<Accredit>> &listed,
                          const Callback<Fault> &failed, const QString &accountType)
{
    if (accounts.isEmpty())
        return listed({});
    const auto *login = UserManager::sessionContext();
    const auto addHoldsOfOtherAccounts = [=](const QVariantList &rows) {
        const auto holdsOfFirstAccount = toRecords<Accredit>(rows);
        const auto passAll = [=](const QList<Accredit> &others) { listed(holdsOfFirstAccount + others); };
        fetchHolds(accounts.mid(1), {login, passAll}, failed, accountType);
    };
    MasterFacadeService::listAccreditTagR(accounts.first().toString(), accountType, {login, addHoldsOfOtherAccounts},
                                          failed);
}

bool Deposits::isLastPaymentPosted(Num account)
{
    const auto sent = PendingRequest::find(paymentRequestSubject(account));
    return sent && sent->isProcessed();
}

void Deposits::ensureNoPendingPayment(const QList<Num> &accounts, const Callback<> &proceed,
                                      const Callback<Fault> &failed)
{
    if (accounts.isEmpty())
        return proceed();
    const auto checkRemainingAccounts = [=] { ensureNoPendingPayment(accounts.mid(1), proceed, failed); };
    pendingPaymentChecker.ensureNoPendingRequest(paymentRequestSubject(accounts.first()),
                                                 {UserManager::sessionContext(), checkRemainingAccounts}, failed);
}
