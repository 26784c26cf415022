#include "hotel/member/card_changes.h"

#include "base/rows.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/send_once.h"
#include "hotel/calls/sql.h"
#include "hotel/member/card_service.h"
#include "hotel/stay/stay_service.h"
#include "remote/call_context.h"

#include <QJsonDocument>

namespace {

// Returns a field's value. For a name such as "pay-charge", returns the difference of the two fields.
QVariant evaluateFieldOrDifference(const QVariant &row, const QString &field)
{
    const auto names = field.split(u'-');
    const auto first = value(row, names[0].toLatin1());
    if (names.size() == 1)
        return first;
    return first.toDouble() - value(row, names[1].toLatin1()).toDouble();
}

bool isExpectedValue(const QVariant &expected, const QVariant &actual)
{
    if (expected.typeId() == QMetaType::Bool) // `true` stands for any number except 0
        return (actual.toDouble() != 0) == expected.toBool();
    if (expected.typeId() == QMetaType::QString)
        return expected.toString() == actual.toString();
    return Money(expected.toDouble()) == Money(actual.toDouble());
}

QString cardRequestSubject(const QString &subject, bool byPhone)
{
    return (byPhone ? "card phone " : "card ") + subject;
}

void fetchSimilarCardEntries(const PendingRequest &request, const Callback<QVariantList> &entries,
                             const Callback<Fault> &failed)
{
    const auto requestData = toMap(request.what);
    const CardEntryQuery query{requestData["list"].toString(), requestData["condition"].toString(),
                               toMap(requestData["fields"])};
    const auto listEntries = [=] {
        const auto passMatches = [=](const QVariantList &rows) { entries(query.entriesWithExpectedValues(rows)); };
        FCommonFacadeService::listBySyslistMeta(query.listCode, query.listCondition,
                                                {UserManager::sessionContext(), passMatches}, failed);
    };
    if (!request.onPhone)
        return listEntries();
    // The server books a phone payment only when it is queried. So getLastScan() is called although it returns nothing.
    const Callback<> continueAfterQuery{UserManager::sessionContext(), listEntries};
    CardFacadeService::getLastScan(requestData["card"].toString(), continueAfterQuery,
                                   request.createStatusQueryFaultHandler(continueAfterQuery, failed));
}

// Registers how the program finds out, after a restart, whether a change was booked whose reply got lost. The prefix
// "card " also matches the subjects of phone payments.
const LostRequestHandler lostBalanceChangeRequestHandler("card ", LostRequestHandler::NoAccount,
                                                         SendOnce<bool>{
                                                             .fetchSimilarRecords = fetchSimilarCardEntries});

void fetchCardAccountsByAccountName(const PendingRequest &request, const Callback<QVariantList> &accounts,
                                    const Callback<Fault> &failed)
{
    const auto returnMatches = [=, name = value(request.what, "name").toString()](const QVariantList &rows) {
        QList<CardAccountMaster> cardAccounts;
        for (const auto &row : rows)
            cardAccounts << CardAccountMaster::fromListRow(row);
        accounts(filterRows(cardAccounts, [&](const CardAccountMaster &account) { return account.name == name; }));
    };
    FCommonFacadeService::listBySyslistMeta("list_card_accountMaster_f",
                                            bindSqlValues(u" card_id = ?", {value(request.what, "card")}),
                                            {UserManager::sessionContext(), returnMatches}, failed);
}

// Fetches the whole record, because the rows of the list above lack some fields.
void fetchCardAccountOfListRow(const PendingRequest &, const QVariant &listRow,
                               const Callback<std::optional<CardAccountMaster>> &found, const Callback<Fault> &failed)
{
    CardFacadeService::findCardAccountMasterById(valueToText(value(listRow, "id")), found, failed);
}

// Does the same for new accounts on a card.
const LostRequestHandler lostNewCardAccountRequestHandler("account on card ", LostRequestHandler::NoAccount,
                                                          SendOnce<CardAccountMaster>{
                                                              .fetchSimilarRecords = fetchCardAccountsByAccountName,
                                                              .matchRowWithRequest = fetchCardAccountOfListRow});

} // namespace

CardEntryQuery CardEntryQuery::forAccount(const CardAccountMaster &account, std::optional<Money> change)
{
    return {"ListCardAccount_f", bindSqlValues(u" accnt = ?", {account.id.toId()}),
            change ? QVariantMap{{"pay-charge", change->toDouble()}} : QVariantMap()};
}

CardEntryQuery CardEntryQuery::forPointsChange(const CardBase &card, Money change)
{
    return {"ListCardPoint_f",
            bindSqlValues(u" cp.card_no = ?", {card.innerCardNo.toLongLong()}), // here, card_no is the internal number
            {{"produce-apply", change.toDouble()}}};
}

QVariantList CardEntryQuery::entriesWithExpectedValues(const QVariantList &rows) const
{
    return filterRows(rows, [&](const QVariant &row) {
        for (auto field = expectedValues.begin(); field != expectedValues.end(); ++field)
            if (!isExpectedValue(*field, evaluateFieldOrDifference(row, field.key())))
                return false;
        return true;
    });
}

void CardBalanceChangeRequest::operator()(const Callback<> &done, const Callback<Fault> &failed) const
{
    PendingRequest request;
    request.subject = cardRequestSubject(subject, isPhonePayment);
    auto comparedValues = formValues;
    for (const auto *textField : {"remark", "reason"}) // ignored: users enter other words when they repeat a change
        comparedValues.remove(textField);
    // Two requests with the same values are the same change. The keys of this map are never read.
    const QVariantMap identity{{"list", resultingEntryQuery.listCode},
                               {"rows", resultingEntryQuery.listCondition},
                               {"fields", resultingEntryQuery.expectedValues},
                               {"typed", comparedValues}};
    request.key = QString::fromUtf8(QJsonDocument::fromVariant(identity).toJson(QJsonDocument::Compact));
    request.begun = formOpenedAt;
    request.text = description;
    request.onPhone = isPhonePayment;
    // For fetchSimilarCardEntries(), which only needs the card of a phone payment. Its subject is always a card.
    request.what = QVariantMap{{"list", resultingEntryQuery.listCode},
                               {"condition", resultingEntryQuery.listCondition},
                               {"fields", resultingEntryQuery.expectedValues},
                               {"card", subject}};
    createRecordOnce(request, send, fetchSimilarCardEntries, done, failed);
}

CardBalanceChangeRequest CardBalanceChangeRequest::createPointsPaymentForNights(const FMasterDto &stay,
                                                                                const QDateTime &formOpenedAt)
{
    QVariantList internalCardNumbers;
    const auto guestsInRoom = QList<FMasterDto>{stay} + stay.masterLiveList;
    for (const auto &guest : guestsInRoom) {
        const auto internalCardNumber = guest.masterBase.innerCardId;
        if (internalCardNumber > 0)
            internalCardNumbers << internalCardNumber.toId();
    }
    constexpr bool anyNumberExceptZero = true;
    return {.subject = valueToText(internalCardNumbers.value(0)), // the first card identifies the request
            .description = Language::text("points_nights_of", stay.masterBase.rmno, stay.masterGuest.name),
            .formOpenedAt = formOpenedAt,
            .formValues = {{"stay", stay.masterBase.id.toId()}},
            .resultingEntryQuery = {"ListCardPoint_f",
                                    bindSqlValues(u" cp.card_no in (?)", {QVariant(internalCardNumbers)}),
                                    {{"apply", anyNumberExceptZero}}},
            .send = [id = stay.masterBase.id](const Callback<> &done, const Callback<Fault> &failed) {
                FMasterFacadeService::exchangeNightsPoint(
                    id, {UserManager::sessionContext(), [done](const QVariant &) { done(); }}, failed);
            }};
}

void CardBalanceChangeRequest::resolveEarlierPhonePayment(const QString &card,
                                                          const EarlierPhonePaymentCallbacks &callbacks)
{
    constexpr bool byPhone = true;
    const auto earlier = PendingRequest::find(cardRequestSubject(card, byPhone));
    const bool isPending = earlier && !earlier->isDone;
    if (!isPending)
        return callbacks.notPending();
    auto *login = UserManager::sessionContext();
    // The message about a pending payment lets the user check again.
    const auto checkAgain = [=] { resolveEarlierPhonePayment(card, callbacks); };
    const auto reportPending = PendingRequest::createFaultHandlerOfferingRecheck(callbacks.stillPending, checkAgain);
    const auto checkEntries = [=](const QVariantList &entries) {
        const bool isPaid = !earlier->filterRowsCreatedSinceSending(entries).isEmpty();
        if (!isPaid)
            return reportPending(earlier->createPendingFault());
        earlier->deleteFromStore();
        callbacks.paymentFound();
    };
    fetchSimilarCardEntries(
        *earlier, {login, checkEntries},
        {login, [=](const Fault &fault) { reportPending(earlier->createOutcomeUnknownFault(fault)); }});
}

void createCardAccount(const CardBase &card, const QString &type, const QString &name, const QString &remark,
                       const QDateTime &formOpenedAt, const Callback<CardAccountMaster> &opened,
                       const Callback<Fault> &failed)
{
    PendingRequest request;
    request.subject = "account on card " + card.innerCardNo;
    request.key = type + u' ' + name;
    request.begun = formOpenedAt;
    request.text = Language::text("card_account_of", name, card.cardNo);
    request.what = QVariantMap{{"card", card.id.toId()}, {"name", name}};
    const auto sendRequest = [=](const Callback<CardAccountMaster> &requestDone, const Callback<Fault> &requestFailed) {
        CardFacadeService::addAccountByType(card.innerCardNo, type, name, remark, requestDone, requestFailed);
    };
    const SendOnce<CardAccountMaster> openAccountOnce{.request = request,
                                                      .send = sendRequest,
                                                      .fetchSimilarRecords = fetchCardAccountsByAccountName,
                                                      .matchRowWithRequest = fetchCardAccountOfListRow};
    openAccountOnce(opened, failed);
}

// Calls `belowMinimum` if the card's main account and its "treat" account together contain less than the minimum. The
// treat account has the money that the hotel has given back.
static void checkCardBalanceAgainstMinimum(const CardBase &card, const QString &minimum,
                                           const Callback<QString> &belowMinimum)
{
    if (minimum.isEmpty())
        return;
    auto *login = UserManager::sessionContext();
    const auto availableAmountOrZero = [](const std::optional<CardAccountMaster> &account) {
        return account ? account->availableAmount() : Money(0);
    };
    const auto fetchTreatAccount = [=](const std::optional<CardAccountMaster> &baseAccount) {
        const auto compareWithMinimum = [=](const std::optional<CardAccountMaster> &treatAccount) {
            const auto available = availableAmountOrZero(baseAccount) + availableAmountOrZero(treatAccount);
            if (available < Money(minimum.toDouble()))
                belowMinimum(Num(minimum.toDouble()).toString()); // without trailing zeros
        };
        CardFacadeService::findCardAccountMasterByCardId(card.hotelGroupId.toString(), card.id.toString(),
                                                         CardAccountTag::TREAT, {login, compareWithMinimum});
    };
    CardFacadeService::findCardAccountMasterBaseByCardId(card.id.toString(),
                                                         {login, bindToCallContext(fetchTreatAccount)});
}

void MemberCardRules::checkMinimumBalance(const CardInfoDto &card, const Callback<QString> &belowLimit)
{
    // Also decides for a secondary card whether the main card is checked, although that has a minimum of its own.
    const bool hasLevelMinimum = !card.cardLevel.limitBalance.isEmpty();
    if (!hasLevelMinimum)
        return;
    // If a request fails, the user sees no error message. bindToCallContext() extends this to the requests that are
    // sent after a reply.
    const IgnoreFailuresScope backgroundCallScope;
    const auto &cardBase = card.cardBase;
    const bool isMainCard = cardBase.cardMaster.isEmpty(); // otherwise, it is the id of the main card
    if (isMainCard)
        return checkCardBalanceAgainstMinimum(cardBase, card.cardLevel.limitBalance, belowLimit);
    auto *login = UserManager::sessionContext();
    const auto checkMainCard = [=](const std::optional<CardBase> &main) {
        if (!main)
            return;
        const auto compareWithLimitOfLevel = [=](const std::optional<CardLevel> &level) {
            checkCardBalanceAgainstMinimum(*main, level ? level->limitBalance : QString(), belowLimit);
        };
        CardFacadeService::findCardLevelByCode(main->hotelGroupId, main->cardLevel,
                                               {login, bindToCallContext(compareWithLimitOfLevel)});
    };
    CardFacadeService::findCardBaseById(cardBase.cardMaster.toDouble(), {login, bindToCallContext(checkMainCard)});
}
