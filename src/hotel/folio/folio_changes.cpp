#include "hotel/folio/folio_changes.h"

#include "base/date_utils.h"
#include "base/rows.h"
#include "base/text/language.h"
#include "hotel/calls/send_once.h"
#include "hotel/folio/folio_operation_parameters.h"
#include "hotel/folio/folio_service.h"

namespace {

// Subjects of the requests. They are followed by the number of the account, or by several numbers.
constexpr const char *roomChargeSubjectPrefix = "room charge ";
constexpr const char *settlementReversalSubjectPrefix = "settlement ";
constexpr const char *lineChangeSubjectPrefix = "lines ";
constexpr const char *fixedChargeSubjectPrefix = "fixed charge ";

QString accountsInSubject(const PendingRequest &sent) { return sent.subject.section(u' ', -1); }

// Lists the room charges of an account, to find out whether a lost request has arrived.
void fetchAccountRoomCharges(const PendingRequest &sent, const Callback<QVariantList> &found,
                             const Callback<Fault> &failed)
{
    // The server expects the parameters of a room charge in a FixedCharge: the accounts in `arrangeCode`, and the text
    // "group" in `taCode` if all rooms of a group are charged.
    const auto parameters = *toRecord<AccountDto>(sent.what).fixedCharge; // always set for a room charge
    const auto accounts = FolioOperationParameters::parseIds(parameters.arrangeCode);
    const bool isForWholeGroup = parameters.taCode == u"group";
    const bool onlyThisRoom = !isForWholeGroup, onlyOpenLines = false;
    const auto filterRoomCharges = [found](const QList<Account> &lines) {
        found(filterRows(lines, [](const Account &line) { return !line.rmpostMode.isEmpty(); }));
    };
    // For a group, the list of its first room also contains the lines of the linked rooms.
    AccountFacadeService::listAccountByAccnt(accounts.value(0), onlyThisRoom, onlyOpenLines,
                                             {UserManager::sessionContext(), filterRoomCharges}, failed);
}

// Whether the `current` line on the server is already changed as requested. Only the first letter of `actFlag` is
// compared, because the server can set different values: "C" or "CO" for reversed lines, and "LT", "LL" or "LA" for
// moved ones.
bool isLineChangedAsRequested(const Account &requested, const Account &current)
{
    const auto changedFields = [](const Account &accountLine) {
        return std::tuple(accountLine.id, accountLine.charge, accountLine.pay, accountLine.actFlag.left(1),
                          accountLine.transAccnt);
    };
    return changedFields(requested) == changedFields(current);
}

void fetchIsSettlementReversed(const PendingRequest &sent, const Callback<bool> &answer, const Callback<Fault> &failed)
{
    const Num account = accountsInSubject(sent).toDouble();
    const auto checkSettlements = [=, reversedSettlement = sent.what.toString()](const QVariantList &settlements) {
        const bool isStillSettled = std::ranges::any_of(settlements, [&](const QVariant &row) {
            const Num settlement = value(row, "closeId").toDouble();
            return settlement.toString() == reversedSettlement;
        });
        answer(!isStillSettled);
    };
    AccountFacadeService::listAccountClose(account, {UserManager::sessionContext(), checkSettlements}, failed);
}

void fetchIsLineChangeDone(const PendingRequest &sent, const Callback<bool> &answer, const Callback<Fault> &failed)
{
    // The server changes either all lines or none, so it is enough to check the lines of one account.
    auto requestedLines = toRecords<Account>(sent.what.toList());
    const auto firstAccount = requestedLines.value(0).accnt;
    requestedLines.removeIf([=](const Account &line) { return line.accnt != firstAccount; });
    const auto compareWithServerLines = [=](const QList<Account> &currentLines) {
        const auto isChanged = [&](const Account &requested) {
            return std::ranges::any_of(
                currentLines, [&](const Account &current) { return isLineChangedAsRequested(requested, current); });
        };
        const bool areAllChanged = !requestedLines.isEmpty() && std::ranges::all_of(requestedLines, isChanged);
        answer(areAllChanged);
    };
    AccountFacadeService::listOpenAndSettledLines(firstAccount, {UserManager::sessionContext(), compareWithServerLines},
                                                  failed);
}

// Lists the charges with the same code and amount. If one of them is new, it counts as the sent charge.
void fetchSimilarFixedCharges(const PendingRequest &sent, const Callback<QVariantList> &found,
                              const Callback<Fault> &failed)
{
    const auto wanted = toRecord<FixedCharge>(sent.what);
    const auto filterMatching = [=](const QList<FixedCharge> &charges) {
        found(filterRows(charges, [&](const FixedCharge &other) {
            return other.taCode == wanted.taCode && other.amount == wanted.amount;
        }));
    };
    AccountFacadeService::listFixedCharge(wanted.accntType, wanted.accnt,
                                          {UserManager::sessionContext(), filterMatching}, failed);
}

// Discards the stored requests of payments that the user has just reversed. If the user then enters the same payment
// again, it is a new one, not a repeated request.
void discardReversedPaymentRequests(const QList<Account> &lines)
{
    for (const auto &sent : PendingRequest::all()) {
        if (sent.isKnownToBeComplete()) // then the same payment already counts as a new one
            continue;
        const auto account = toRecord<Account>(value(sent.what, "payment")).accnt;
        // The request and the line of a payment have the same time.
        const auto isSentPayment = [&](const Account &line) {
            return line.accnt == account && DateUtils::datetimeCompare(sent.begun, line.genDate) == 0;
        };
        if (std::ranges::any_of(lines, isSentPayment))
            sent.deleteFromStore();
    }
}

// Calls `proceed` as soon as the outcome of all relevant requests is known, and `failed` if one is still pending.
void resolveEarlierRequests(const std::function<bool(const PendingRequest &sent)> &isRelevant,
                            const Callback<> &proceed, const Callback<Fault> &failed)
{
    for (const auto &sent : PendingRequest::all()) {
        const bool isOutcomeKnown = sent.isProcessed(); // even if the user doesn't know the outcome yet
        if (isOutcomeKnown || !isRelevant(sent))
            continue;
        const auto resolveRemainingRequests = [=] { resolveEarlierRequests(isRelevant, proceed, failed); };
        // isRelevant() only accepts requests that have one of the lostFolioRequestHandlers.
        const auto *handler = LostRequestHandler::find(sent);
        return handler->checkEarlierRequestOutcome(sent, {UserManager::sessionContext(), resolveRemainingRequests},
                                                   failed);
    }
    proceed();
}

// These objects register how lost requests are checked and sent again, also after a restart. A lost charge is searched
// among the charges on the server. For other changes, a function answers whether the server has made them. `bool`
// stands for requests without a result.
const LostRequestHandler lostFolioRequestHandlers[]{
    {roomChargeSubjectPrefix, LostRequestHandler::Guest,
     SendOnce<bool>{.fetchSimilarRecords = fetchAccountRoomCharges}},
    {settlementReversalSubjectPrefix, LostRequestHandler::Guest, makeSendOnce(fetchIsSettlementReversed)},
    {lineChangeSubjectPrefix, LostRequestHandler::Guest, makeSendOnce(fetchIsLineChangeDone)},
    {fixedChargeSubjectPrefix, LostRequestHandler::Guest,
     SendOnce<bool>{.fetchSimilarRecords = fetchSimilarFixedCharges}},
};

} // namespace

void FolioChanges::addRoomCharge(const AccountDto &request, const QString &room, const QDateTime &startedAt,
                                 const Callback<> &done, const Callback<Fault> &failed)
{
    const auto accounts = request.fixedCharge->arrangeCode;  // the server expects them in this field
    const auto wholeOrHalfDay = request.fixedCharge->amount; // 1 or 0
    PendingRequest pending;
    pending.subject = roomChargeSubjectPrefix + accounts;
    pending.key = wholeOrHalfDay.toString();
    pending.begun = startedAt;
    pending.text = Language::text("room_charge_of", room);
    pending.what = QVariant::fromValue(request);
    const auto sendRequest = [=](const Callback<> &requestDone, const Callback<Fault> &requestFailed) {
        // The server reports a refusal as a normal reply.
        const auto handleReply = [=](const QString &reply) {
            if (reply == u"SUCCESS")
                return requestDone();
            requestFailed(Fault::createLocalBusinessFault(reply));
        };
        FAccountSubFacadeService::addRoomCharge(request, {UserManager::sessionContext(), handleReply}, requestFailed);
    };
    createRecordOnce(pending, sendRequest, fetchAccountRoomCharges, done, failed);
}

void FolioChanges::fetchSettlements(Num account, const Callback<QVariantList> &listed)
{
    const auto passLatestFirst = [listed](QVariantList settlements) {
        std::ranges::sort(settlements, std::greater(),
                          [](const QVariant &row) { return value(row, "closeId").toDouble(); });
        listed(settlements);
    };
    AccountFacadeService::listAccountClose(account, {UserManager::sessionContext(), passLatestFirst});
}

void FolioChanges::reverseSettlement(Num account, Num settlement, const QDateTime &startedAt, const Callback<> &done,
                                     const Callback<Fault> &failed)
{
    PendingRequest pending;
    pending.subject = settlementReversalSubjectPrefix + account.toString();
    pending.begun = startedAt;
    pending.text = Language::text("settle_back_of", settlement);
    pending.key = settlement.toString();
    pending.what = pending.key; // read by fetchIsSettlementReversed()
    const FolioOperationParameters parameters{.accounts = {account}, .closeId = settlement};
    const auto sendRequest = std::bind_front(AccountSubFacadeService::revocationCheckOut, parameters.toAccountDto());
    sendChangeOnce(pending, sendRequest, fetchIsSettlementReversed, done, failed);
}

void FolioChanges::sendLineChangeRequest(const QList<Account> &changed, const QString &text, const QDateTime &startedAt,
                                         const SendRequest &send, const Callback<> &done, const Callback<Fault> &failed)
{
    PendingRequest pending;
    pending.subject = lineChangeSubjectPrefix + changed.first().accnt.toString();
    for (const auto &line : changed) {
        const QStringList changedFields{line.id.toString(), line.charge.toString(), line.pay.toString(), line.actFlag,
                                        line.transAccnt.toString()};
        pending.key += changedFields.join(u' ') + u' ';
    }
    pending.begun = startedAt;
    pending.text = Language::text("folio_change_of", text);
    pending.what = toVariantRows(changed);
    const auto discardReversedPayments = [=] {
        discardReversedPaymentRequests(changed);
        done();
    };
    sendChangeOnce(pending, send, fetchIsLineChangeDone, {UserManager::sessionContext(), discardReversedPayments},
                   failed);
}

void FolioChanges::ensureNoPendingAccountChanges(const QList<Num> &accounts, const Callback<> &proceed,
                                                 const Callback<Fault> &failed)
{
    const auto isRelevant = [accounts](const PendingRequest &sent) {
        const bool changesAccount =
            sent.subject.startsWith(lineChangeSubjectPrefix) || sent.subject.startsWith(roomChargeSubjectPrefix);
        if (!changesAccount)
            return false;
        auto changedAccounts = FolioOperationParameters::parseIds(accountsInSubject(sent));
        for (const auto &line : toRecords<Account>(sent.what.toList()))
            changedAccounts << line.accnt << line.transAccnt; // the accounts that the line is moved from and to
        return std::ranges::any_of(changedAccounts, [&](Num account) { return accounts.contains(account); });
    };
    resolveEarlierRequests(isRelevant, proceed, failed);
}

void FolioChanges::ensureNoPendingLineChanges(const QList<Num> &lines, const Callback<> &proceed,
                                              const Callback<Fault> &failed)
{
    const auto isRelevant = [lines](const PendingRequest &sent) {
        return sent.subject.startsWith(lineChangeSubjectPrefix) &&
               std::ranges::any_of(toRecords<Account>(sent.what.toList()),
                                   [&](const Account &line) { return lines.contains(line.id); });
    };
    resolveEarlierRequests(isRelevant, proceed, failed);
}

void FolioChanges::settleLines(const FolioOperationParameters &request, const Callback<Num> &settled,
                               const Callback<Fault> &failed)
{
    auto *login = UserManager::sessionContext();
    // If the reply gets lost, the lines on the server show whether they were settled.
    const auto checkForLostReply = [=](const Fault &fault) {
        const auto reportResult = [=](const std::optional<Num> &number) {
            if (number)
                settled(*number);
            else
                failed(fault);
        };
        // If this search fails, too, the first fault is reported.
        fetchSettlementContainingAllLines(request, {login, reportResult},
                                          {login, [=](const Fault &) { failed(fault); }});
    };
    // In spite of its name, this request doesn't check out the guests.
    AccountSubFacadeService::anticipatedCheckOut(request.toAccountDto(), settled, {login, checkForLostReply});
}

void FolioChanges::fetchSettlementContainingAllLines(const FolioOperationParameters &request,
                                                     const Callback<std::optional<Num>> &found,
                                                     const Callback<Fault> &failed)
{
    const auto findCommonSettlement = [=](const QList<Account> &currentLines) {
        Num commonSettlement;
        for (const auto id : request.lineIds) {
            const auto line = std::ranges::find(currentLines, id, &Account::id);
            if (line == currentLines.end() || !line->isSettled())
                return found(std::nullopt);
            const bool isInOtherSettlement = commonSettlement.hasValue() && line->closeId != commonSettlement;
            if (isInOtherSettlement)
                return found(std::nullopt);
            commonSettlement = line->closeId;
        }
        found(commonSettlement);
    };
    const bool openOnly = false;
    fetchLinesOfAccounts(request.accounts, openOnly, {UserManager::sessionContext(), findCommonSettlement}, failed);
}

void FolioChanges::fetchLinesOfAccounts(QList<Num> accounts, bool openOnly, const Callback<QList<Account>> &listed,
                                        const Callback<Fault> &failed)
{
    auto *login = UserManager::sessionContext();
    const auto account = accounts.takeFirst();
    const auto addLinesOfOtherAccounts = [=, otherAccounts = accounts](const QList<Account> &lines) {
        if (otherAccounts.isEmpty())
            return listed(lines);
        const auto passAll = [=](const QList<Account> &others) { listed(lines + others); };
        fetchLinesOfAccounts(otherAccounts, openOnly, {login, passAll}, failed);
    };
    const bool onlyThisRoom = true;
    AccountFacadeService::listAccountByAccnt(account, onlyThisRoom, openOnly, {login, addLinesOfOtherAccounts}, failed);
}

void FolioChanges::addFixedCharge(const FixedCharge &charge, const Callback<> &done, const Callback<Fault> &failed)
{
    PendingRequest pending;
    pending.subject = fixedChargeSubjectPrefix + charge.accnt.toString();
    pending.begun = charge.createDatetime;
    pending.key = QStringList{charge.taCode, charge.amount.toString(), charge.quantity.toString(),
                              charge.beginDatetime.toString(Qt::ISODate), charge.endDatetime.toString(Qt::ISODate)}
                      .join(u' ');
    pending.text = Language::text("charge_of", charge.amount);
    pending.what = QVariant::fromValue(charge);
    auto *login = UserManager::sessionContext();
    const auto sendRequest = [=](const Callback<> &requestDone, const Callback<Fault> &requestFailed) {
        // This request also adds new charges.
        AccountFacadeService::updateFixedCharge(charge, {login, [requestDone](const QVariant &) { requestDone(); }},
                                                requestFailed);
    };
    createRecordOnce(pending, sendRequest, fetchSimilarFixedCharges, done, failed);
}
