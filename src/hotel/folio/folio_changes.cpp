#include "hotel/folio/folio_changes.h"

#include "base/date_utils.h"
#include "base/rows.h"
#include "base/text/language.h"
#include "hotel/calls/send_once.h"
#include "hotel/folio/folio_request.h"
#include "hotel/folio/folio_service.h"

namespace {

// The hotel gives a mode to what it posts as a room charge. The lines don't say for which order they are, and of linked
// rooms the first may be free.
void listRoomCharges(const PendingRequest &sent, const Callback<QVariantList> &charges, const Callback<Fault> &failed)
{
    const auto request = *toRecord<AccountDto>(sent.what).fixedCharge;
    const auto look = [charges](const QList<Account> &lines) {
        charges(filterRows(lines, [](const Account &line) { return !line.rmpostMode.isEmpty(); }));
    };
    AccountFacadeService::listAccountByAccnt(FolioRequest::parseIds(request.arrangeCode).value(0),
                                             request.taCode != u"group", false, {UserManager::sessionContext(), look},
                                             failed);
}

// What was reversed is marked "C" or "CO", what was moved "LT", "LL" or "LA".
bool isSameLine(const Account &line, const Account &other)
{
    const auto parts = [](const Account &one) {
        return std::tuple(one.id, one.charge, one.pay, one.actFlag.left(1), one.transAccnt);
    };
    return parts(line) == parts(other);
}

void findReversedSettlement(const PendingRequest &sent, const Callback<bool> &found, const Callback<Fault> &failed)
{
    const auto look = [=](const QVariantList &settlements) {
        found(std::none_of(settlements.begin(), settlements.end(), [&](const QVariant &row) {
            return Num(value(row, "closeId").toDouble()).toString() == sent.what.toString();
        }));
    };
    AccountFacadeService::listAccountClose(sent.subject.section(u' ', -1).toDouble(),
                                           {UserManager::sessionContext(), look}, failed);
}

void findChangedLines(const PendingRequest &sent, const Callback<bool> &found, const Callback<Fault> &failed)
{
    // Those of one account tell of all.
    auto wanted = toRecords<Account>(sent.what.toList());
    wanted.removeIf([first = wanted.value(0).accnt](const Account &line) { return line.accnt != first; });
    const auto look = [=](const QList<Account> &now) {
        found(!wanted.isEmpty() && std::ranges::all_of(wanted, [&](const Account &line) {
            return std::ranges::any_of(now, [&](const Account &other) { return isSameLine(line, other); });
        }));
    };
    AccountFacadeService::listAccountByAccnt(wanted.value(0).accnt, true, false, {UserManager::sessionContext(), look},
                                             failed);
}

void listFixedCharges(const PendingRequest &sent, const Callback<QVariantList> &rows, const Callback<Fault> &failed)
{
    const auto wanted = toRecord<FixedCharge>(sent.what);
    const auto look = [=](const QList<FixedCharge> &charges) {
        rows(filterRows(charges, [&](const FixedCharge &other) {
            return other.taCode == wanted.taCode && other.amount == wanted.amount;
        }));
    };
    AccountFacadeService::listFixedCharge({}, wanted.accntType, wanted.accnt, {UserManager::sessionContext(), look},
                                          failed);
}

// Who reverses a line that arrived unheard knows of it, even before it was looked for, and means another one when the
// same is typed next.
void forgetArrivedPayments(const QList<Account> &lines)
{
    for (const auto &sent : PendingRequest::all())
        for (const auto &line : lines)
            if ((!sent.isDone || sent.isFoundOnServer()) &&
                toRecord<Account>(value(sent.what, "payment")).accnt == line.accnt &&
                DateUtils::datetimeCompare(sent.begun, line.genDate) == 0)
                sent.discard();
}

void resolveEarlierRequests(const std::function<bool(const PendingRequest &sent)> &concerns, const Callback<> &free,
                            const Callback<Fault> &told)
{
    for (const auto &sent : PendingRequest::all())
        if (!sent.isProcessed() && concerns(sent)) {
            const auto next = [=] { resolveEarlierRequests(concerns, free, told); };
            return RequestKind::find(sent)->resolveEarlier(sent, {UserManager::sessionContext(), next}, told);
        }
    free();
}

const RequestKind folioRequestKinds[]{
    {"room charge ", RequestKind::Guest, SendOnce<bool>{.fetchCandidates = listRoomCharges}},
    {"settlement ", RequestKind::Guest, makeSendOnce(findReversedSettlement)},
    {"lines ", RequestKind::Guest, makeSendOnce(findChangedLines)},
    {"fixed charge ", RequestKind::Guest, SendOnce<bool>{.fetchCandidates = listFixedCharges}},
};

} // namespace

void FolioChanges::addRoomCharge(const AccountDto &request, const QString &room, const QDateTime &begun,
                                 const Callback<> &done, const Callback<Fault> &failed)
{
    PendingRequest order;
    order.subject = "room charge " + request.fixedCharge->arrangeCode;
    order.key = request.fixedCharge->amount.toString();
    order.begun = begun;
    order.text = LanguageUtil::getMessage(Language::text("room_charge_of"), room);
    order.what = QVariant::fromValue(request);
    const auto send = [=](const Callback<> &done, const Callback<Fault> &failed) {
        // What the hotel refuses comes as an answer.
        const auto answered = [=](const QString &answer) {
            if (answer == u"SUCCESS")
                return done();
            failed(Fault::businessFault(answer));
        };
        FAccountSubFacadeService::addRoomCharge(request, {UserManager::sessionContext(), answered}, failed);
    };
    createOnce(order, send, listRoomCharges, done, failed);
}

void FolioChanges::listSettlements(Num account, const Callback<QVariantList> &listed)
{
    const auto sort = [listed](QVariantList settlements) {
        std::ranges::sort(settlements, std::greater(),
                          [](const QVariant &row) { return value(row, "closeId").toDouble(); });
        listed(settlements);
    };
    AccountFacadeService::listAccountClose(account, {UserManager::sessionContext(), sort});
}

void FolioChanges::reverseSettlement(Num account, Num settlement, const QDateTime &begun, const Callback<> &done,
                                     const Callback<Fault> &failed)
{
    PendingRequest order;
    order.subject = "settlement " + account.toString();
    order.begun = begun;
    order.text = LanguageUtil::getMessage(Language::text("settle_back_of"), settlement.toString());
    order.what = order.key = settlement.toString();
    const auto send = [=](const Callback<> &done, const Callback<Fault> &failed) {
        AccountSubFacadeService::revocationCheckOut(FolioRequest{{account}, {}, settlement}.toDto(), done, failed);
    };
    sendOnce(order, send, findReversedSettlement, done, failed);
}

void FolioChanges::changeLines(const QList<Account> &changed, const QString &text, const QDateTime &begun,
                               const Send &send, const Callback<> &done, const Callback<Fault> &failed)
{
    PendingRequest order;
    order.subject = "lines " + changed.first().accnt.toString();
    for (const auto &line : changed)
        order.key += QStringList{line.id.toString(), line.charge.toString(),     line.pay.toString(),
                                 line.actFlag,       line.transAccnt.toString(), ""}
                         .join(u' ');
    order.begun = begun;
    order.text = LanguageUtil::getMessage(Language::text("folio_change_of"), text);
    order.what = toVariantRows(changed);
    const auto changedThem = [=] {
        forgetArrivedPayments(changed);
        done();
    };
    sendOnce(order, send, findChangedLines, {UserManager::sessionContext(), changedThem}, failed);
}

void FolioChanges::ensureNonePending(const QList<Num> &accounts, const Callback<> &free, const Callback<Fault> &told)
{
    const auto concerns = [accounts](const PendingRequest &sent) {
        if (!sent.subject.startsWith(u"lines ") && !sent.subject.startsWith(u"room charge "))
            return false;
        auto changed = FolioRequest::parseIds(sent.subject.section(u' ', -1));
        for (const auto &line : toRecords<Account>(sent.what.toList()))
            changed << line.accnt << line.transAccnt; // who pays for it now, and then
        return std::ranges::any_of(changed, [&](Num account) { return accounts.contains(account); });
    };
    resolveEarlierRequests(concerns, free, told);
}

void FolioChanges::ensureNoPendingChangesTo(const QList<Num> &lines, const Callback<> &free,
                                            const Callback<Fault> &told)
{
    const auto concerns = [lines](const PendingRequest &sent) {
        return sent.subject.startsWith(u"lines ") &&
               std::ranges::any_of(toRecords<Account>(sent.what.toList()),
                                   [&](const Account &line) { return lines.contains(line.id); });
    };
    resolveEarlierRequests(concerns, free, told);
}

void FolioChanges::settleLines(const FolioRequest &request, const Callback<Num> &settled, const Callback<Fault> &failed)
{
    auto *login = UserManager::sessionContext();
    const auto look = [=](const Fault &fault) {
        const auto judge = [=](const std::optional<Num> &number) { number ? settled(*number) : failed(fault); };
        findSettlement(request, {login, judge}, {login, [=](const Fault &) { failed(fault); }});
    };
    AccountSubFacadeService::anticipatedCheckOut(request.toDto(), settled, {login, look});
}

void FolioChanges::findSettlement(const FolioRequest &request, const Callback<std::optional<Num>> &found,
                                  const Callback<Fault> &failed)
{
    const auto compare = [=](const QList<Account> &now) {
        Num number;
        for (const auto id : request.lines) {
            const auto line = std::ranges::find(now, id, &Account::id);
            if (line == now.end() || line->closeFlag != u"B" || (number.isSet() && line->closeId != number))
                return found(std::nullopt);
            number = line->closeId;
        }
        found(number);
    };
    listLines(request.accounts, false, {UserManager::sessionContext(), compare}, failed);
}

void FolioChanges::listLines(QList<Num> rooms, bool openOnly, const Callback<QList<Account>> &listed,
                             const Callback<Fault> &failed)
{
    auto *login = UserManager::sessionContext();
    const auto room = rooms.takeFirst();
    const auto goOn = [=](const QList<Account> &lines) {
        if (rooms.isEmpty())
            return listed(lines);
        listLines(rooms, openOnly, {login, [=](const QList<Account> &others) { listed(lines + others); }}, failed);
    };
    AccountFacadeService::listAccountByAccnt(room, true, openOnly, {login, goOn}, failed);
}

void FolioChanges::addFixedCharge(const FixedCharge &charge, const Callback<> &done, const Callback<Fault> &failed)
{
    PendingRequest order;
    order.subject = "fixed charge " + charge.accnt.toString();
    order.begun = charge.createDatetime;
    order.key = QStringList{charge.taCode, charge.amount.toString(), charge.quantity.toString(),
                            charge.beginDatetime.toString(Qt::ISODate), charge.endDatetime.toString(Qt::ISODate)}
                    .join(u' ');
    order.text = LanguageUtil::getMessage(Language::text("charge_of"), charge.amount.toString());
    order.what = QVariant::fromValue(charge);
    auto *login = UserManager::sessionContext();
    const auto send = [=](const Callback<> &done, const Callback<Fault> &failed) {
        AccountFacadeService::updateFixedCharge(charge, {login, [done](const QVariant &) { done(); }}, failed);
    };
    createOnce(order, send, listFixedCharges, done, failed);
}
