#include "hotel/member/new_member.h"

#include "base/rows.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/send_once.h"
#include "hotel/calls/sql.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/member/member_service.h"

static void listMembers(const QString &idNo, const Callback<QList<VipGuestInfoDto>> &members,
                        const Callback<Fault> &failed)
{
    MemberQueryDto query;
    query.idNo = idNo;
    FMemberFacadeService::listByMemberQueryDto({}, {}, query, members, failed);
}

// Fetches the cards of members with the same ID number. If the person has none, compares the names.
static void listCards(const PendingRequest &sent, const Callback<QVariantList> &cards, const Callback<Fault> &failed)
{
    const auto person = toRecord<MasterGuest>(sent.what);
    auto *login = UserManager::sessionContext();
    const auto returnMembers = [cards](const QList<VipGuestInfoDto> &members) {
        cards(withId(toVariantRows(members), "innerCardNo"));
    };
    if (!person.idNo.isEmpty())
        return listMembers(person.idNo, {login, returnMembers}, failed);
    auto condition = bindSqlValues(u"m.name = ?", {person.name});
    if (!person.mobile.isEmpty())
        condition += " AND " + bindSqlValues(phoneCondition("m.mobile"), {person.mobile});
    // In some hotels, the list doesn't have these columns, and the query fails. That must not prevent a registration,
    // nor its repetition when a lost request can't arrive any more.
    const auto unlisted = [=](const Fault &fault) {
        const bool isOpen = sent.sentAt.isValid() && sent.mayBeInTransit();
        fault.kind == Fault::Server && !isOpen ? cards({}) : failed(fault);
    };
    const auto returnCards = [cards](const QVariantList &rows) { cards(withId(rows, "inner_card_no")); };
    FCommonFacadeService::listBySyslistMeta({}, "ListMemberCard", condition, {login, returnCards}, {login, unlisted});
}

static void loadCard(const PendingRequest &, const QVariant &card, const Callback<std::optional<CardBase>> &found,
                     const Callback<Fault> &failed)
{
    CardFacadeService::findCardBaseById(value(card, "id").toDouble(), found, failed);
}

static const RequestKind memberRequestKind("member ", RequestKind::NoAccount,
                                           SendOnce<CardBase>{.fetchCandidates = listCards,
                                                              .matchCandidate = loadCard});

void NewMember::registerMember(const Callback<CardBase> &joined, const Callback<> &alreadyMember,
                               const Callback<Fault> &failed) const
{
    auto *login = UserManager::sessionContext();
    PendingRequest order;
    order.key = cardType + ' ' + cardLevel;
    order.begun = newTimestamp();
    // If only the name is known, the date distinguishes people with the same name.
    const auto number = person.mobile.isEmpty() ? order.begun.toString(u"yyyy-MM-dd") : person.mobile;
    order.subject = "member " + (person.idNo.isEmpty() ? person.name + ' ' + number : person.idNo);
    order.text = LanguageUtil::getMessage(Language::text("member_new"), person.name);
    order.what = QVariant::fromValue(person);
    const auto earlier = order.findEarlier();
    const bool isLost = earlier && !earlier->isDone;
    if (isLost) // treats this as the same registration, even if the user has entered it again
        order.begun = earlier->begun;
    // Forms are filled in with the nationality "CN", which most guests have. It is only sent if a national ID number
    // confirms it.
    auto known = person;
    if (known.nation == u"CN" && !MasterUtil::birthDateFromIdNo(known).isValid())
        known.nation.clear();
    const auto send = [=, *this](const Callback<CardBase> &done, const Callback<Fault> &failed) {
        const auto take = [done](const QVariantMap &made) { done(toRecord<CardBase>(made["CardBase"])); };
        FMemberFacadeService::registerMember({}, known, cardType, cardLevel, src, salesman, {login, take}, failed);
    };
    const SendOnce<CardBase> once{
        .request = order, .send = send, .fetchCandidates = listCards, .matchCandidate = loadCard};
    if (isLost || person.idNo.isEmpty())
        return once(joined, failed);
    const auto registerIfFree = [=](const QList<VipGuestInfoDto> &members) {
        members.isEmpty() ? once(joined, failed) : alreadyMember();
    };
    listMembers(person.idNo, {alreadyMember, registerIfFree}, failed);
}
