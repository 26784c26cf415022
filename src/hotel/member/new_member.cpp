#include "hotel/member/new_member.h"

#include "base/rows.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/send_once.h"
#include "hotel/calls/sql.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/member/member_service.h"

static void fetchMembersByIdNo(const QString &idNo, const Callback<QList<VipGuestInfoDto>> &members,
                               const Callback<Fault> &failed)
{
    MemberQueryDto query;
    query.idNo = idNo;
    FMemberFacadeService::listByMemberQueryDtoWithBusyMask(query, members, failed);
}

// Fetches the cards of members with the same ID number. If the person has no ID number, compares the name and the phone
// number. Each row gets the card's internal number as `id`, by which SendOnce recognizes new cards.
static void fetchCardsOfSamePerson(const PendingRequest &request, const Callback<QVariantList> &cards,
                                   const Callback<Fault> &failed)
{
    const auto person = toRecord<MasterGuest>(request.what);
    auto *login = UserManager::sessionContext();
    const auto returnMembers = [cards](const QList<VipGuestInfoDto> &members) {
        cards(copyFieldToIdOfRows(toVariantRows(members), "innerCardNo"));
    };
    if (!person.idNo.isEmpty())
        return fetchMembersByIdNo(person.idNo, {login, returnMembers}, failed);
    auto condition = bindSqlValues(u"m.name = ?", {person.name});
    if (!person.mobile.isEmpty())
        condition += " AND " + bindSqlValues(phoneConditionWithPlaceholder("m.mobile"), {person.mobile});
    const auto handleFault = [=](const Fault &fault) {
        const bool isSearchUnsupported = fault.kind == Fault::UnexpectedServerError; // some hotels lack these columns
        // An earlier request may still create the member. Without the search, this one could create a duplicate.
        const bool mayEarlierRequestArrive = request.sentAt.isValid() && request.mayBeInTransit();
        if (isSearchUnsupported && !mayEarlierRequestArrive)
            cards({}); // the member can be registered nevertheless
        else
            failed(fault);
    };
    const auto returnCards = [cards](const QVariantList &rows) { cards(copyFieldToIdOfRows(rows, "inner_card_no")); };
    FCommonFacadeService::listBySyslistMeta("ListMemberCard", condition, {login, returnCards}, {login, handleFault});
}

static void fetchCardById(const PendingRequest &, const QVariant &card, const Callback<std::optional<CardBase>> &found,
                          const Callback<Fault> &failed)
{
    CardFacadeService::findCardBaseById(value(card, "id").toDouble(), found, failed);
}

// Registers how the program finds out, after a restart, whether a member was created although the reply got lost.
static constexpr char newMemberRequestSubjectPrefix[] = "member ";
static const LostRequestHandler lostNewMemberRequestHandler(
    newMemberRequestSubjectPrefix, LostRequestHandler::NoAccount, // the subject names no account
    SendOnce<CardBase>{.fetchSimilarRecords = fetchCardsOfSamePerson, .matchRowWithRequest = fetchCardById});

// Forms are filled in with the nationality "CN", which most guests have. It is only sent if a national ID number
// confirms it.
static MasterGuest clearUnconfirmedNationality(MasterGuest person)
{
    const bool hasChineseIdNo = MasterUtil::birthDateFromIdNo(person).isValid();
    if (person.nation == u"CN" && !hasChineseIdNo)
        person.nation.clear();
    return person;
}

void NewMember::registerMember(const Callback<CardBase> &registered, const Callback<> &alreadyMember,
                               const Callback<Fault> &failed) const
{
    auto *login = UserManager::sessionContext();
    PendingRequest request;
    request.key = cardType + ' ' + cardLevel;
    request.begun = createUniqueTimestamp();
    const bool hasIdOrPhoneNumber = !person.idNo.isEmpty() || !person.mobile.isEmpty();
    const auto identity = person.idNo.isEmpty() ? QString(person.name + u' ' + person.mobile) : person.idNo;
    request.subject = newMemberRequestSubjectPrefix + identity;
    request.text = Language::text("member_new", person.name);
    request.what = QVariant::fromValue(person);
    const auto earlier = request.findEarlierForSameSubject();
    // After a lost reply, the next registration of the same person is a retry. If only the name is known, this is
    // assumed for a few hours. Later, it is probably another person with this name.
    constexpr int maxSecondsUntilRetryByName = 3 * 60 * 60;
    const bool isSamePerson =
        earlier && (hasIdOrPhoneNumber || earlier->begun.secsTo(request.begun) < maxSecondsUntilRetryByName);
    const bool isRetry = isSamePerson && !earlier->isDone;
    if (isRetry)
        request.begun = earlier->begun; // SendOnce recognizes a retry by the same time
    const auto sentPerson = clearUnconfirmedNationality(person);
    const auto sendRequest = [=, *this](const Callback<CardBase> &requestDone, const Callback<Fault> &requestFailed) {
        const auto returnCard = [requestDone](const QVariantMap &reply) {
            requestDone(toRecord<CardBase>(reply["CardBase"]));
        };
        FMemberFacadeService::registerMember(sentPerson, cardType, cardLevel, src, salesman, {login, returnCard},
                                             requestFailed);
    };
    const SendOnce<CardBase> sendOnce{.request = request,
                                      .send = sendRequest,
                                      .fetchSimilarRecords = fetchCardsOfSamePerson,
                                      .matchRowWithRequest = fetchCardById};
    // A retry isn't checked, because the first attempt may already have created the member. sendOnce() finds it.
    const bool canFindMember = !person.idNo.isEmpty(); // members are searched by their ID number
    if (isRetry || !canFindMember)
        return sendOnce(registered, failed);
    const auto registerUnlessMember = [=](const QList<VipGuestInfoDto> &members) {
        if (members.isEmpty())
            sendOnce(registered, failed);
        else
            alreadyMember();
    };
    fetchMembersByIdNo(person.idNo, {alreadyMember.owner(), registerUnlessMember}, failed);
}
