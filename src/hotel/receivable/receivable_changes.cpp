#include "hotel/receivable/receivable_changes.h"

#include "base/rows.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/send_once.h"
#include "hotel/calls/sql.h"
#include "hotel/receivable/receivable_service.h"
#include "local/codes/payment_kind.h"
#include "local/language_util.h"

namespace {

const QObject *loginContext() { return UserManager::sessionContext(); }

// The prefix of PendingRequest::subject for all entries. The id of the account follows.
constexpr char entrySubjectPrefix[] = "receivable ";

// The text with the key `textKey` describes the change to the user, and contains `amountOrNumber`. If the reply gets
// lost, the change is searched on the server with the help of `sentData`.
PendingRequest createPendingRequestForReceivable(const char *subjectPrefix, const QString &account, const char *textKey,
                                                 const QString &amountOrNumber, const QDateTime &startedAt,
                                                 const QVariant &sentData)
{
    PendingRequest pending;
    pending.subject = subjectPrefix + account;
    pending.key = amountOrNumber;
    pending.begun = startedAt;
    pending.text = Language::text(textKey, amountOrNumber);
    pending.what = sentData;
    return pending;
}

// Fetches the entries with the same code and amount. SendOnce calls this before and after it sends an entry: the sent
// one is only in the second list.
void fetchSimilarEntries(const PendingRequest &sent, const Callback<QVariantList> &entries,
                         const Callback<Fault> &failed)
{
    const auto entry = toRecord<ArAccount>(sent.what);
    const auto filterMatching = [=](const QList<ArAccount> &entriesOfAccount) {
        entries(filterRows(entriesOfAccount, [&](const ArAccount &other) {
            return other.taCode == entry.taCode && other.entryChargeAmount() == entry.entryChargeAmount() &&
                   other.entryPaymentAmount() == entry.entryPaymentAmount();
        }));
    };
    const auto fetchEntries = [=] {
        ArAccountFacade::findArAccountByAccnt(entry.accnt, {loginContext(), filterMatching}, failed);
    };
    if (!sent.onPhone)
        return fetchEntries();
    // The customer may have paid by phone without the payment being posted. getLastScan() makes the server post it.
    const auto handleFault = sent.createStatusQueryFaultHandler({loginContext(), fetchEntries}, failed);
    ArAccountFacade::getLastScan(entry.accnt.toDouble(), {loginContext(), [=](const QVariant &) { fetchEntries(); }},
                                 handleFault);
}

void fetchAccountsByName(const PendingRequest &sent, const Callback<QVariantList> &accounts,
                         const Callback<Fault> &failed)
{
    FCommonFacadeService::listBySyslistMeta("findMasterAr_f", bindSqlValues(u"b.name = ?", {sent.what}), accounts,
                                            failed);
}

// The rows of the list don't contain the user who has created the account, so the account itself is loaded.
void fetchReceivableAccount(const PendingRequest &, const QVariant &row,
                            const Callback<std::optional<ArAccountDto>> &found, const Callback<Fault> &failed)
{
    // The reply only contains the account with this id.
    const auto passAccount = [found](const QList<ArAccountDto> &accounts) { found(accounts.value(0)); };
    ArAccountFacade::findArByArid(valueToText(value(row, "id")), ArAccountFacade::noLink, {loginContext(), passAccount},
                                  failed);
}

// Only finds out what has become of earlier requests, so it has no `request` and no `send`.
const SendOnce<Num> pendingEntryChecker{.fetchSimilarRecords = fetchSimilarEntries};
const LostRequestHandler lostReceivableEntryRequestHandler(entrySubjectPrefix, LostRequestHandler::Receivable,
                                                           pendingEntryChecker);

} // namespace

void ReceivableChanges::openAccount(const ArAccountDto &account, const QDateTime &startedAt,
                                    const Callback<Num> &opened, const Callback<Fault> &failed)
{
    PendingRequest pending;
    pending.subject = "new receivable";
    pending.key = account.name;
    pending.begun = startedAt;
    pending.text = account.name;
    pending.what = account.name;
    const auto sendRequest = [=](const Callback<ArAccountDto> &requestDone, const Callback<Fault> &requestFailed) {
        const auto reportAccount = [=](const QString &id) {
            auto newAccount = account; // the server's reply only contains the id
            newAccount.id = id;
            requestDone(newAccount);
        };
        ArAccountFacade::addArAccount(ArMaster::fromAccount(account), ArMasterGuest::fromAccount(account), account.name,
                                      {loginContext(), reportAccount}, requestFailed);
    };
    const auto allowAllChargesAndFinish = [opened](const ArAccountDto &newAccount) {
        const Num id = newAccount.id.toDouble();
        constexpr auto allCharges = "*";
        const bool hasServerReturnedId = id > 0;
        if (hasServerReturnedId)
            ArAccountFacade::addSubPosting(id.toString(), allCharges);
        opened(id);
    };
    const SendOnce<ArAccountDto> openAccountOnce{.request = pending,
                                                 .send = sendRequest,
                                                 .fetchSimilarRecords = fetchAccountsByName,
                                                 .matchRowWithRequest = fetchReceivableAccount};
    openAccountOnce({loginContext(), allowAllChargesAndFinish}, failed);
}

ArAccount ReceivableChanges::createUnpostedEntry(const QString &account, const CodeTransaction &code, Money amount,
                                                 const QDateTime &startedAt)
{
    auto entry = createRecordWithHotelIds<ArAccount>();
    entry.accnt = account;
    entry.taCode = code.code;
    entry.arrageCode = code.arrangeCode; // misspelled on the server
    entry.taDescript = code.descript;
    entry.taDescriptEn = code.descriptEn;
    entry.quantity = "1";
    const bool isPayment = code.arrangeCode >= u"9"; // the groups of payment codes begin with "9"
    if (isPayment)
        entry.pay = amount.toString();
    else
        entry.charge = amount.toString();
    entry.genDate = startedAt;
    return entry;
}

ArAccount ReceivableChanges::createUnpostedEntry(const Account &payment)
{
    CodeTransaction code;
    code.code = payment.taCode;
    code.arrangeCode = payment.arrangeCode;
    code.descript = payment.taDescript;
    code.descriptEn = payment.taDescriptEn;
    auto entry = createUnpostedEntry(payment.accnt.toString(), code, payment.pay, payment.genDate);
    entry.taNo = payment.taNo;
    entry.taRemark = payment.taRemark;
    entry.rmno = payment.rmno;
    entry.reason = payment.reason;
    return entry;
}

Account ReceivableChanges::toFolioLine(const ArAccount &entry)
{
    auto line = toRecord<Account>(QVariant::fromValue(entry));
    line.moduCode = Account::receivableModuleCode;
    line.accnt = entry.accnt.toDouble();
    line.arrangeCode = entry.arrageCode;
    line.pay = entry.entryPaymentAmount();
    return line;
}

void ReceivableChanges::postEntry(const ArAccount &entry, const QString &phoneCode, const Callback<Num> &posted,
                                  const Callback<Fault> &failed)
{
    const bool isPayment = entry.entryPaymentAmount() != Money(0);
    const auto amount = (entry.entryPaymentAmount() + entry.entryChargeAmount()).toString(); // one of them is 0
    auto pending = createPendingRequestForReceivable(entrySubjectPrefix, entry.accnt, "charge_of", amount,
                                                     entry.genDate, QVariant::fromValue(entry));
    if (isPayment)
        pending.text = PendingRequest::describePayment(
            entry.entryPaymentAmount(), LanguageUtil::localizedName(entry.taDescript, entry.taDescriptEn));
    pending.amount = amount;
    pending.isCharge = !isPayment;
    pending.onPhone = !phoneCode.isEmpty();
    pending.key += u' ' + entry.taCode; // an entry with the same amount, but another code, is a different one
    const auto sendRequest = [=](const Callback<Num> &requestDone, const Callback<Fault> &requestFailed) {
        if (phoneCode.isEmpty())
            return ArAccountFacade::addaccount(entry.accnt, UserManager::getUserCode(),
                                               QString::number(UserManager::getCashier()), entry, requestDone,
                                               requestFailed);
        constexpr auto unused = "";
        ArAccountFacade::saveScanAccountForAr(entry, phoneCode, UserManager::getHotelGroupId(),
                                              UserManager::getHotelId(),
                                              ScanPayUtils::providerForTransactionCode(entry.taCode), unused, unused,
                                              unused, unused, requestDone, requestFailed);
    };
    const SendOnce<Num> postEntryOnce{
        .request = pending, .send = sendRequest, .fetchSimilarRecords = fetchSimilarEntries};
    postEntryOnce(posted, pending.addNotSentNoteToFaults(failed));
}

void ReceivableChanges::ensureNoPendingEntry(Num account, const Callback<> &proceed, const Callback<Fault> &failed)
{
    pendingEntryChecker.ensureNoPendingRequest(entrySubjectPrefix + account.toString(), proceed, failed);
}

void ReceivableChanges::transferEntries(const QList<ArAccount> &entries, const QString &targetAccount,
                                        const QString &remark, const Callback<> &done, const Callback<Fault> &failed)
{
    const auto transferIfOpen = [=](const QList<ArAccount> &openEntries) {
        QVariantList ids;
        for (const auto &entry : entries) {
            if (std::ranges::find(openEntries, entry.id, &ArAccount::id) == openEntries.end())
                return failed(Fault::createLocalBusinessFault(Language::text("settle_lines_gone")));
            ids << entry.id.toString();
        }
        ArAccountFacade::updateArDetailById(ids, targetAccount, remark, done, failed);
    };
    constexpr bool onlyOpenOnes = true;
    ArAccountFacade::findArAccountByAccntEffective(entries.value(0).accnt, onlyOpenOnes,
                                                   {loginContext(), transferIfOpen}, failed);
}

void ReceivableChanges::postPaymentMatch(const QList<ArApplyDetailDto> &pairs, const QDateTime &startedAt,
                                         const Callback<> &done, const Callback<Fault> &failed)
{
    Money sum = 0;
    QVariantList sentPairs;
    for (auto pair : pairs) {
        pair.createDatetime = startedAt;
        sum += pair.charge.toDouble();
        sentPairs << QVariant::fromValue(pair);
    }
    const auto account = pairs.value(0).accnt.toString();
    const QVariant sentData = startedAt; // the server stores it as the creation time of the match
    const auto pending = createPendingRequestForReceivable("write-off ", account, "ar_write_off_of", sum.toString(),
                                                           startedAt, sentData);
    const auto sendRequest = std::bind_front(ArAccountFacade::updateOutAmount, sentPairs);
    const auto fetchPaymentMatches = [account](const PendingRequest &, const Callback<QVariantList> &known,
                                               const Callback<Fault> &searchFailed) {
        const auto passWithIds = [known](const QVariantList &rows) { known(copyFieldToIdOfRows(rows, "closeId")); };
        ArAccountFacade::findArApplyByAccount(account, {loginContext(), passWithIds}, searchFailed);
    };
    const SendOnce<Num> postMatchOnce{
        .request = pending, .send = sendRequest, .fetchSimilarRecords = fetchPaymentMatches};
    postMatchOnce({loginContext(), [done](Num) { done(); }}, failed);
}

void ReceivableChanges::undoPaymentMatch(const QString &account, Num closeId, const QDateTime &startedAt,
                                         const Callback<> &done, const Callback<Fault> &failed)
{
    const auto number = closeId.toString();
    const auto pending = createPendingRequestForReceivable("write-off back ", account, "ar_write_off_back_of", number,
                                                           startedAt, number);
    const auto sendRequest = [=](const Callback<Num> &requestDone, const Callback<Fault> &requestFailed) {
        ArFacadeService::updateApplyBack(account, closeId, {loginContext(), [=] { requestDone(closeId); }},
                                         requestFailed);
    };
    const auto findReversal = [=](const PendingRequest &sent, const Callback<std::optional<Num>> &found,
                                  const Callback<Fault> &searchFailed) {
        const auto checkReversed = [=, number = sent.what.toString()](const QVariantList &known) {
            const auto isSamePaymentMatch = [&](const QVariant &row) {
                return valueToText(value(row, "closeId")) == number;
            };
            const bool isUndone = std::ranges::none_of(known, isSamePaymentMatch); // it isn't listed any more
            const auto undoneMatchId = isUndone ? std::optional(closeId) : std::nullopt;
            found(undoneMatchId);
        };
        ArAccountFacade::findArApplyByAccount(account, {loginContext(), checkReversed}, searchFailed);
    };
    const SendOnce<Num> undoMatchOnce{.request = pending, .send = sendRequest, .findResultOnServer = findReversal};
    undoMatchOnce({loginContext(), [done](Num) { done(); }}, failed);
}
