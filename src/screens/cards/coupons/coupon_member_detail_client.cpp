#include "screens/cards/coupons/coupon_member_detail_client.h"

#include "base/text/string_utils.h"
#include "hotel/member/card_service.h"
#include "hotel/staff/session.h"
#include "local/codes/code_lists.h"
#include "screens/cards/coupons/coupon_texts.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/lists/list_search_bar.h"

static QVariant cardLevelText(const QVariant &card)
{
    const auto code = value(card, "cardLevel").toString();
    const auto cardLevel = LocalDBUtil::getCardLevelExtraInfo(code);
    return cardLevel.code.isEmpty() ? code : localizedValue(QVariant::fromValue(cardLevel), "descript|descriptEn");
}

static constexpr CodeListDefinition memberCardListDefinition{
    .key = "innerCardNo",
    .descript = "cardNo",
    .searchedFields = {"cardNo"},
    .columns = {{{"cardNo", "card_no", 160}, {"cardLevel", "card_level_gridColumn", 90, cardLevelText}}},
    .inputHidesCode = true};

CouponMemberDetailClient::CouponMemberDetailClient()
    : TabbedScreen({{"coupon_current", [this] { return createCouponList(ValidCoupons); }},
                    {"history_lable", [this] { return createCouponList(InvalidCoupons); }}})
{}

ListView *CouponMemberDetailClient::createCouponList(CouponTab tab)
{
    auto *cardFilterInput =
        new SuggestDataInput(memberCardListDefinition, [this](const SuggestedRecordsCallback &cards) {
            CardFacadeService::listCardByMemberId(valueToText(value(cardOfShownMember, "memberId")), cards);
        });
    const auto fetchCoupons = [=, this](const ListQuery &query, const ListCallback &answer) {
        const auto memberId = valueToText(value(cardOfShownMember, "memberId"));
        if (memberId.isEmpty())
            return answer(QVariantList());
        const auto innerCardNo = query.fields["card"].toString();
        const bool isForAllCards = innerCardNo.isEmpty();
        const auto ownerId = isForAllCards ? memberId : innerCardNo;
        constexpr int ofMember = 1, ofCard = 2;
        const int ownerKind = isForAllCards ? ofMember : ofCard;
        const int validity = tab; // the server uses the same numbers
        CouponFacadeService::findCouponDetailByMerMemberId(UserManager::getHotelGroupId(), ownerId, ownerKind, validity,
                                                           StringUtils::nullToEmpty(query.fields["sta"].toString()),
                                                           StringUtils::nullToEmpty(query.fields["code"].toString()),
                                                           QString::number(query.page), QString::number(query.pageSize),
                                                           answer);
    };
    return new ListView(
        {.source = fetchCoupons,
         .columns = {{"no", "couponno", 130},
                     {"couponCode", "code", 90},
                     {"couponName", "coupon", 220},
                     createChoiceTextColumn("sta", "status", 90, couponStates),
                     {"saleCardNo", "card_no", 130},
                     {"eDate", "valid_date_gridColumn", 100}},
         // "card", "code" and "sta" aren't SQL conditions, but names in `query.fields`: see fetchCoupons.
         .search =
             {{.caption = "card_no", .field = cardFilterInput, .conditionOrFieldName = "card", .searchesOnEdit = true},
              {"code", new SuggestDataInput(CodeListDefinition{}, createServerListSource("couponCodeHotelList")),
               "code"},
              {"status", new ChoiceBox(ChoiceBox::Choices{{"", "all"}} + couponStates), "sta"}},
         .loadsWhenOpened = true,
         .pageSize = 50});
}

void CouponMemberDetailClient::dealWithData(const QVariant &row)
{
    if (row.isValid())
        cardOfShownMember = row;
}

// Clears the search fields and the results, which belong to the previous member.
void CouponMemberDetailClient::opened()
{
    for (const int tab : {ValidCoupons, InvalidCoupons})
        if (auto *list = tabs->page<ListView>(tab)) {
            list->searchBar->reset();
            list->clear();
        }
    tabs->open(ValidCoupons);
    if (auto *list = tabs->page<ListView>(ValidCoupons))
        list->search(); // if this tab was already open, its list has just been cleared
}

void CouponMemberDetailClient::refresh()
{
    if (auto *list = tabs->page<ListView>())
        list->reload();
}
