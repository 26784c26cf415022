#include "hotel/member/card_changes.h"

#include "base/rows.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/send_once.h"
#include "hotel/calls/sql.h"
#include "hotel/member/card_service.h"
#include "hotel/stay/stay_service.h"
#include "remote/background.h"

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

void listTraces(const Underway &sent, const Reply<QVariantList> &traces, const Reply<Fault> &failed)
{
    const auto what = toMap(sent.what);
    const CardTrace trace{what["list"].toString(), what["condition"].toString(), toMap(what["fields"])};
    const auto look = [=](const QVariantList &rows) { traces(trace.in(rows)); };
    auto *login = UserManager::whileLoggedIn();
    const Reply<> list{
        login, [=] {
            FCommonFacadeService::listBySyslistMeta({}, trace.list, trace.condition, {login, look}, failed);
        }};
    // What a phone paid is booked when somebody asks for it.
    if (sent.onPhone)
        CardFacadeService::getLastScan({}, what["card"].toString(), list, sent.unlessNone(list, failed));
    else
        list();
}

const LostKind lostCardChanges("card ", LostKind::Nobody, SendOnce<bool>{.alike = listTraces});

void listNamesakes(const Underway &sent, const Reply<QVariantList> &accounts, const Reply<Fault> &failed)
{
    const auto look = [=, name = value(sent.what, "name").toString()](const QVariantList &rows) {
        QList<CardAccountMaster> all;
        for (const auto &row : rows)
            all << CardAccountMaster::of(row);
        accounts(rowsWith(all, [&](const CardAccountMaster &account) { return account.name == name; }));
    };
    FCommonFacadeService::listBySyslistMeta({}, "list_card_accountMaster_f",
                                            sqlText(u" card_id = ?", {value(sent.what, "card")}),
                                            {UserManager::whileLoggedIn(), look}, failed);
}

void load(const Underway &, const QVariant &account, const Reply<std::optional<CardAccountMaster>> &found,
          const Reply<Fault> &failed)
{
    CardFacadeService::findCardAccountMasterById(plainText(value(account, "id")), found, failed);
}

const LostKind lostCardAccounts("account on card ", LostKind::Nobody,
                                SendOnce<CardAccountMaster>{.alike = listNamesakes, .take = load});

} // namespace

CardTrace CardTrace::entry(const CardAccountMaster &account, std::optional<Money> by)
{
    return {"ListCardAccount_f", sqlText(u" accnt = ?", {account.id.toId()}),
            by ? QVariantMap{{"pay-charge", by->toDouble()}} : QVariantMap()};
}

CardTrace CardTrace::points(const CardBase &card, Money by)
{
    return {"ListCardPoint_f",
            sqlText(u" cp.card_no = ?", {card.innerCardNo.toLongLong()}),
            {{"produce-apply", by.toDouble()}}};
}

QVariantList CardTrace::in(const QVariantList &rows) const
{
    return rowsWith(rows, [&](const QVariant &row) {
        for (auto field = fields.begin(); field != fields.end(); ++field)
            if (!isSame(*field, figureOf(row, field.key())))
                return false;
        return true;
    });
}

void CardChange::operator()(const Reply<> &done, const Reply<Fault> &failed) const
{
    Underway order;
    order.subject = subjectOf(card, byPhone);
    auto meant = typed;
    for (const auto *words : {"remark", "reason"}) // nobody types them twice alike
        meant.remove(words);
    const QVariantMap wanted{
        {"list", trace.list}, {"rows", trace.condition}, {"fields", trace.fields}, {"typed", meant}};
    order.key = QString::fromUtf8(QJsonDocument::fromVariant(wanted).toJson(QJsonDocument::Compact));
    order.begun = begun;
    order.text = text;
    order.onPhone = byPhone;
    order.what =
        QVariantMap{{"list", trace.list}, {"condition", trace.condition}, {"fields", trace.fields}, {"card", card}};
    sendNewOnce(order, send, listTraces, done, failed);
}

CardChange CardChange::nights(const FMasterDto &stay, const QDateTime &begun)
{
    QVariantList cards;
    for (const auto &guest : QList<FMasterDto>{stay} + stay.masterLiveList)
        if (const auto card = guest.masterBase.innerCardId; card > 0)
            cards << card.toId();
    return {.card = plainText(cards.value(0)),
            .text = LanguageUtil::getMessage(Language::text("points_nights_of"), stay.masterBase.rmno,
                                             stay.masterGuest.name),
            .begun = begun,
            .typed = {{"stay", stay.masterBase.id.toId()}},
            .trace = {"ListCardPoint_f", sqlText(u" cp.card_no in (?)", {QVariant(cards)}), {{"apply", true}}},
            .send = [id = stay.masterBase.id](const Reply<> &done, const Reply<Fault> &failed) {
                FMasterFacadeService::exchangeNightsPoint(
                    {}, id, {UserManager::whileLoggedIn(), [done](const QVariant &) { done(); }}, failed);
            }};
}

void CardChange::settlePhone(const QString &card, const Earlier &answer)
{
    const auto earlier = Underway::of(subjectOf(card, true));
    if (!earlier || earlier->isDone)
        return answer.none();
    auto *login = UserManager::whileLoggedIn();
    const auto isOpen = Underway::orAgain(answer.isOpen, [=] { settlePhone(card, answer); });
    const auto look = [=](const QVariantList &paid) {
        if (earlier->newOf(paid).isEmpty())
            return isOpen(earlier->fault());
        earlier->forget();
        answer.arrived();
    };
    listTraces(*earlier, {login, look}, {login, [=](const Fault &fault) { isOpen(earlier->unheard(fault)); }});
}

void openCardAccount(const CardBase &card, const QString &type, const QString &name, const QString &remark,
                     const QDateTime &begun, const Reply<CardAccountMaster> &opened, const Reply<Fault> &failed)
{
    Underway order;
    order.subject = "account on card " + card.innerCardNo;
    order.key = type + u' ' + name;
    order.begun = begun;
    order.text = LanguageUtil::getMessage(Language::text("card_account_of"), name, card.cardNo);
    order.what = QVariantMap{{"card", card.id.toId()}, {"name", name}};
    const auto send = [=](const Reply<CardAccountMaster> &done, const Reply<Fault> &failed) {
        CardFacadeService::addAccountByType(card.innerCardNo, type, name, remark, done, failed);
    };
    SendOnce<CardAccountMaster>{.request = order, .send = send, .alike = listNamesakes, .take = load}(opened, failed);
}

static void compareWithLimit(const CardBase &card, const QString &limit, const Reply<QString> &below)
{
    if (limit.isEmpty())
        return;
    auto *login = UserManager::whileLoggedIn();
    const auto add = [=](const std::optional<CardAccountMaster> &base) {
        const auto compare = [=](const std::optional<CardAccountMaster> &givenBack) {
            const auto usable = (base ? base->usable() : Money(0)) + (givenBack ? givenBack->usable() : Money(0));
            if (usable < Money(limit.toDouble()))
                below(Num(limit.toDouble()).toString());
        };
        CardFacadeService::findCardAccountMasterByCardId(card.hotelGroupId.toString(), card.id.toString(), "TREAT",
                                                         {login, compare});
    };
    CardFacadeService::findCardAccountMasterBaseByCardId(card.id.toString(), {login, add});
}

void MemberCardRules::whenBelowLimit(const CardInfoDto &card, const Reply<QString> &limit)
{
    if (card.cardLevel.limitBalance.isEmpty())
        return;
    const Unheard quiet;
    const auto &own = card.cardBase;
    if (own.cardMaster.isEmpty())
        return compareWithLimit(own, card.cardLevel.limitBalance, limit);
    auto *login = UserManager::whileLoggedIn();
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
