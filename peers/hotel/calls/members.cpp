#include "practice_hotel.h"

#include "hotel/member/member.h"
#include "hotel/stay/stay.h"

// For the SQL, see hotel_database.h (tables), opening/views.sql (views) and sql_codes.cpp (codes such as IN_HOUSE).
//
// In returnRows(), runSql() and similar functions, ?1 is the first argument of the call. Most calls begin with the ids
// of the hotel group and the hotel.

namespace {

std::optional<MemberWithCardDto> findPersonWithCardByCardNo(Call &call, const QString &cardNo)
{
    const auto rows = call.database.queryRowsWithFieldNames(
        "select * from member_card card join member on member.id = card.member_id where card.card_no = ?", {cardNo});
    if (rows.isEmpty())
        return {};
    const auto &cardAndMember = rows.first();
    MemberWithCardDto found;
    found.memberInfoDto.memberBase = toRecord<MemberBase>(cardAndMember);
    found.memberInfoDto.memberLinkBase = toRecord<MemberLinkBase>(cardAndMember);
    found.memberInfoDto.memberLinkAddrs.emplaceBack().street = value(cardAndMember, "address").toString();
    auto &card = found.cardInfoDto;
    if (const auto savedCard = findMemberCard(call, "card_no = ?", cardNo)) // the same card with its balances
        card = *savedCard;
    for (const auto &extra : call.database.queryRowsWithFieldNames("select * from card_level_extra where level = ?",
                                                                   {value(cardAndMember, "level")}))
        card.listCardLevelExtra.append(toRecord<CardLevelExtra>(extra));
    return found;
}

// Creates a member with a card that is valid for a year.
QVariantMap registerMember(Call &call, Ignored, Ignored, const MasterGuest &person, const QString &type,
                           const QString &level, Ignored, const QString &salesman)
{
    const bool isMemberAlready =
        !person.idNo.isEmpty() && call.database.queryBool("select 1 from member where id_no = ?", {person.idNo});
    if (isMemberAlready)
        throw CallRejected{call.localized("该证件号码已登记会员", "There is a member with this ID number already")};
    const auto member = call.database.upsert("member", {{"name", person.name},
                                                        {"name2", person.name2},
                                                        {"idCode", person.idCode},
                                                        {"idNo", person.idNo},
                                                        {"sex", person.sex},
                                                        {"nation", person.nation},
                                                        {"mobile", person.mobile},
                                                        {"email", person.email},
                                                        {"address", person.street},
                                                        {"birth", person.birth}});
    // The number of the new card follows the highest one: V1042, V1043. The table business_day has a single row with
    // the current date.
    const auto card = call.database.queryValue(
        "insert into member_card(card_no, member_id, level, card_type, salesman, create_user, date_begin, date_end) "
        "select 'V' || (max(cast(substr(card_no, 2) as integer)) + 1), ?, ?, ?, ?, ?, biz_date, "
        "    datetime(biz_date, '+1 year') "
        "from member_card, business_day "
        "where card_no like 'V%' "
        "returning inner_card_no",
        {member, level, type, salesman, call.database.currentUser});
    call.database.upsert("card_account_master", {{"cardId", card}, {"tag", "BASE"}, {"name", "主账户 Main Account"}});
    // card_sum, which findMemberCard() reads, calls the inner card number `id`.
    return {{"CardBase", QVariant::fromValue(findMemberCard(call, "id = ?", card)->cardBase)}};
}

// Finds a card by its number, whether it is active or not. A search by ID number only finds active cards.
QVariantList searchMembers(Call &call, Ignored, Ignored, const QVariant &query)
{
    return call.database.queryRowsWithFieldNames(
        "select member.*, card.inner_card_no, card.card_no, card.ratecode as rate_code, card.salesman, "
        "    card.level as card_level, " +
            call.localized("card_level.descript", "card_level.descript_en") +
            " as card_level_des "
            "from member_card card "
            "join member on member.id = card.member_id "
            "left join card_level on card_level.code = card.level "
            "where card.card_no = :card_no or (:id_no <> '' and member.id_no = :id_no and card.sta = ACTIVE)",
        {value(query, "cardNo"), value(query, "idNo")});
}

} // namespace

CallHandlers memberCallHandlers()
{
    return {
        {"cardFacadeService.findPersonWithCardByCardNo", findPersonWithCardByCardNo},
        // Does nothing: this card is issued by another system, which isn't simulated.
        {"cardFacadeService.vqApplySliverCard", [](Call &) {}},
        {"cardFacadeService.findCardBaseById",
         [](Call &call, Num innerCardNo) -> std::optional<CardBase> {
             const auto card = findMemberCard(call, "id = ?", innerCardNo.toDouble());
             return card ? std::optional(card->cardBase) : std::nullopt;
         }},
        {"cardFacadeService.findAndCheckCardPayCodeByMemberId",
         [](Call &call, const QVariant &member, const QString &payCode) {
             return call.database
                        .queryValue("select count(*) from member_card where member_id = ? and pay_code = ?",
                                    {member, payCode})
                        .toInt() > 0;
         }},
        // Some extras of a card are only for the cardholder. The last argument of these two calls is "T" for the
        // cardholder.
        {"cardFacadeService.findCardExtraByTypeAndLevelByCardId",
         returnCell("select group_concat(extra.extra_item_value) "
                    "from card_level_extra extra "
                    "join member_card card on card.level = extra.level "
                    "where card.inner_card_no = ?2 and extra.extra_item = ?3 and "
                    "    (?4 = 'T' or extra.is_only_self = 'F')")},
        {"cardFacadeService.getExtraItemByCardId",
         returnCell("select group_concat(extra.extra_item_value) "
                    "from card_level_extra extra "
                    "join member_card card on card.level = extra.level "
                    "where card.inner_card_no = ?1 and extra.extra_item = ?2 and "
                    "    (?3 = 'T' or extra.is_only_self = 'F')")},
        // Returns for each card whether it is linked to an account of this messaging service. Despite the method's
        // name, the client sends card numbers.
        {"cardFacadeService.isExistMemberOpenByMemberIds",
         [](Call &call, Ignored, const QVariantList &cardNos, const QString &messagingService) {
             QVariantList linkedFlags;
             for (const auto &cardNo : cardNos)
                 linkedFlags << call.database.queryBool("select 1 from member_card where card_no = ? and messaging = ?",
                                                        {cardNo.toString(), messagingService});
             return linkedFlags;
         }},
        {"memberFacadeService.registerMember", registerMember},
        {"memberFacadeService.listByMemberQueryDto", searchMembers},
    };
}
