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

QVariant figureOf(const QVariant &row, const QString &field)
{
    const auto of = [&](int part) { return value(row, field.section(u'-', part, part).toLatin1()); };
    return field.contains(u'-') ? QVariant(of(0).toDouble() - of(1).toDouble()) : of(0);
}

bool isSame(const QVariant &wanted, const QVariant &found)
{
    if (wanted.typeId() == QMetaType::Bool)
        return (found.toDouble() != 0) == wanted.toBool();
    return wanted.typeId() == QMetaType::QString ? wanted.toString() == found.toString()
                                                 : Money(wanted.toDouble()) == Money(found.toDouble());
}

QString subjectOf(const QString &card, bool byPhone) { return (byPhone ? "card phone " : "card ") + card; }

void listMatchingEntries(const PendingRequest &sent, const Callback<QVariantList> &traces,
                         const Callback<Fault> &failed)
{
    const auto what = toMap(sent.what);
    const CardEntryQuery trace{what["list"].toString(), what["condition"].toString(), toMap(what["fields"])};
    const auto returnMatches = [=](const QVariantList &rows) { traces(trace.matchingRows(rows)); };
    auto *login = UserManager::sessionContext();
    const Callback<> list{
        login, [=] {
            FCommonFacadeService::listBySyslistMeta({}, trace.list, trace.condition, {login, returnMatches}, failed);
        }};
    // The server books a phone payment only when the payment is queried.
    if (sent.onPhone)
        CardFacadeService::getLastScan({}, what["card"].toString(), list, sent.ignoreFaultBeforeSend(list, failed));
    else
        list();
}

const RequestKind cardChangeRequestKind("card ", RequestKind::NoAccount,
                                        SendOnce<bool>{.fetchCandidates = listMatchingEntries});

void listAccountsByName(const PendingRequest &sent, const Callback<QVariantList> &accounts,
                        const Callback<Fault> &failed)
{
    const auto returnMatches = [=, name = value(sent.what, "name").toString()](const QVariantList &rows) {
        QList<CardAccountMaster> all;
        for (const auto &row : rows)
            all << CardAccountMaster::of(row);
        accounts(filterRows(all, [&](const CardAccountMaster &account) { return account.name == name; }));
    };
    FCommonFacadeService::listBySyslistMeta({}, "list_card_accountMaster_f",
                                            bindSqlValues(u" card_id = ?", {value(sent.what, "card")}),
                                            {UserManager::sessionContext(), returnMatches}, failed);
}

void load(const PendingRequest &, const QVariant &account, const Callback<std::optional<CardAccountMaster>> &found,
          const Callback<Fault> &failed)
{
    CardFacadeService::findCardAccountMasterById(valueToText(value(account, "id")), found, failed);
}

const RequestKind cardAccountRequestKind("account on card ", RequestKind::NoAccount,
                                         SendOnce<CardAccountMaster>{.fetchCandidates = listAccountsByName,
                                                                     .matchCandidate = load});

} // namespace

CardEntryQuery CardEntryQuery::forAccount(const CardAccountMaster &account, std::optional<Money> by)
{
    return {"ListCardAccount_f", bindSqlValues(u" accnt = ?", {account.id.toId()}),
            by ? QVariantMap{{"pay-charge", by->toDouble()}} : QVariantMap()};
}

CardEntryQuery CardEntryQuery::forPoints(const CardBase &card, Money by)
{
    return {"ListCardPoint_f",
            bindSqlValues(u" cp.card_no = ?", {card.innerCardNo.toLongLong()}),
            {{"produce-apply", by.toDouble()}}};
}

QVariantList CardEntryQuery::matchingRows(const QVariantList &rows) const
{
    return filterRows(rows, [&](const QVariant &row) {
        for (auto field = fields.begin(); field != fields.end(); ++field)
            if (!isSame(*field, figureOf(row, field.key())))
                return false;
        return true;
    });
}

void CardChange::operator()(const Callback<> &done, const Callback<Fault> &failed) const
{
    PendingRequest order;
    order.subject = subjectOf(card, isPhonePayment);
    auto meant = formValues;
    for (const auto *words : {"remark", "reason"}) // users enter other words if they repeat the change
        meant.remove(words);
    const QVariantMap wanted{
        {"list", entryQuery.list}, {"rows", entryQuery.condition}, {"fields", entryQuery.fields}, {"typed", meant}};
    order.key = QString::fromUtf8(QJsonDocument::fromVariant(wanted).toJson(QJsonDocument::Compact));
    order.begun = begun;
    order.text = text;
    order.onPhone = isPhonePayment;
    order.what = QVariantMap{
        {"list", entryQuery.list}, {"condition", entryQuery.condition}, {"fields", entryQuery.fields}, {"card", card}};
    createOnce(order, send, listMatchingEntries, done, failed);
}

CardChange CardChange::payNightsWithPoints(const FMasterDto &stay, const QDateTime &begun)
{
    QVariantList cards;
    for (const auto &guest : QList<FMasterDto>{stay} + stay.masterLiveList)
        if (const auto card = guest.masterBase.innerCardId; card > 0)
            cards << card.toId();
    return {
        .card = valueToText(cards.value(0)),
        .text =
            LanguageUtil::getMessage(Language::text("points_nights_of"), stay.masterBase.rmno, stay.masterGuest.name),
        .begun = begun,
        .formValues = {{"stay", stay.masterBase.id.toId()}},
        .entryQuery = {"ListCardPoint_f", bindSqlValues(u" cp.card_no in (?)", {QVariant(cards)}), {{"apply", true}}},
        .send = [id = stay.masterBase.id](const Callback<> &done, const Callback<Fault> &failed) {
            FMasterFacadeService::exchangeNightsPoint(
                {}, id, {UserManager::sessionContext(), [done](const QVariant &) { done(); }}, failed);
        }};
}

void CardChange::resolveEarlierPhonePayment(const QString &card, const PhonePaymentCallbacks &answer)
{
    const auto earlier = PendingRequest::find(subjectOf(card, true));
    if (!earlier || earlier->isDone)
        return answer.notPending();
    auto *login = UserManager::sessionContext();
    const auto reportPending =
        PendingRequest::withRetry(answer.stillPending, [=] { resolveEarlierPhonePayment(card, answer); });
    const auto checkEntries = [=](const QVariantList &paid) {
        if (earlier->newRows(paid).isEmpty())
            return reportPending(earlier->fault());
        earlier->discard();
        answer.arrived();
    };
    listMatchingEntries(*earlier, {login, checkEntries},
                        {login, [=](const Fault &fault) { reportPending(earlier->unverifiedFault(fault)); }});
}

void openCardAccount(const CardBase &card, const QString &type, const QString &name, const QString &remark,
                     const QDateTime &begun, const Callback<CardAccountMaster> &opened, const Callback<Fault> &failed)
{
    PendingRequest order;
    order.subject = "account on card " + card.innerCardNo;
    order.key = type + u' ' + name;
    order.begun = begun;
    order.text = LanguageUtil::getMessage(Language::text("card_account_of"), name, card.cardNo);
    order.what = QVariantMap{{"card", card.id.toId()}, {"name", name}};
    const auto send = [=](const Callback<CardAccountMaster> &done, const Callback<Fault> &failed) {
        CardFacadeService::addAccountByType(card.innerCardNo, type, name, remark, done, failed);
    };
    SendOnce<CardAccountMaster>{
        .request = order, .send = send, .fetchCandidates = listAccountsByName, .matchCandidate = load}(opened, failed);
}

static void compareWithLimit(const CardBase &card, const QString &limit, const Callback<QString> &below)
{
    if (limit.isEmpty())
        return;
    auto *login = UserManager::sessionContext();
    const auto add = [=](const std::optional<CardAccountMaster> &base) {
        const auto compare = [=](const std::optional<CardAccountMaster> &givenBack) {
            const auto usable =
                (base ? base->availableAmount() : Money(0)) + (givenBack ? givenBack->availableAmount() : Money(0));
            if (usable < Money(limit.toDouble()))
                below(Num(limit.toDouble()).toString());
        };
        CardFacadeService::findCardAccountMasterByCardId(card.hotelGroupId.toString(), card.id.toString(), "TREAT",
                                                         {login, compare});
    };
    CardFacadeService::findCardAccountMasterBaseByCardId(card.id.toString(), {login, add});
}

void MemberCardRules::checkBalanceLimit(const CardInfoDto &card, const Callback<QString> &limit)
{
    if (card.cardLevel.limitBalance.isEmpty())
        return;
    const IgnoreFailures quiet;
    const auto &own = card.cardBase;
    if (own.cardMaster.isEmpty())
        return compareWithLimit(own, card.cardLevel.limitBalance, limit);
    auto *login = UserManager::sessionContext();
    const auto ofMain = [=](const std::optional<CardBase> &main) {
        if (!main)
            return;
        const auto compare = [=](const std::optional<CardLevel> &level) {
            compareWithLimit(*main, level ? level->limitBalance : QString(), limit);
        };
        CardFacadeService::findCardLevelByCode(main->hotelGroupId, main->cardLevel, {login, compare});
    };
    CardFacadeService::findCardBaseById(own.cardMaster.toDouble(), {login, ofMain});
}
