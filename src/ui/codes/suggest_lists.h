#pragma once

#include "ui/codes/code_list.h"

class SuggestCallback;

// Defines the kinds of codes that several screens use. A kind that only one screen needs is defined in the file of that
// screen:
//     constexpr CodeList SuggestCountry{.match = {"descriptEn"}};
namespace SuggestLists {
QVariant hourRateText(const QVariant &row); // returns the price and the hours, such as "88 / 4"
QVariant roomState(const QVariant &row);    // returns whether the room is clean or dirty, vacant or occupied
QVariant charge(const QVariant &row);
QVariant price(const QVariant &row);
QVariant accountBalance(const QVariant &row); // returns payments minus charges
// Returns payments minus charges, plus credit, minus frozen amounts. For a prepaid card, returns the remaining visits
// instead.
QVariant availableBalance(const QVariant &row);
void fetchActivityName(const QString &code, const Callback<QString> &name);
void fetchRoomExists(const QString &code, const Callback<bool> &answer);
// Fetches the levels of a card type, including levels that apply to every type. If `type` is empty, fetches all levels.
void fetchCardLevels(const QString &type, const SuggestCallback &levels);
QWidget *roomFilter(SuggestDataGrid *panel);
QWidget *createRoomFilterFromNumber(SuggestDataGrid *panel);
QWidget *createWorkstationFilter(SuggestDataGrid *panel);

inline constexpr CodeList::Column code{"code", "code", 90}, descript{"descript|descriptEn", "descript", 230};
} // namespace SuggestLists

// Lists of codes that have a description in two languages.
inline constexpr CodeList SuggestCodeDescript{}, SuggestCodeBase{}, SuggestRsvType{.allCodesSource = "code_rsv_type"},
    SuggestCmsCode{.allCodesSource = "code_cms"}, SuggestDescReason{.allCodesSource = "CodeReason"};
inline constexpr CodeList SuggestTransaction{.isForPosting = true};
inline constexpr CodeList SuggestMultCodeDescript{.multiple = true}, SuggestMultRoomType{.multiple = true};
// A list of room types with the number of rooms that are free on every night of the stay.
inline constexpr CodeList ResrvSuggestRoomTypeForSimple{.columns = {{SuggestLists::code,
                                                                     SuggestLists::descript,
                                                                     {"sellable", "sellable", 80},
                                                                     {"rate", "house_price", 80}}},
                                                        .allCodesSource = "RoomType"};
inline constexpr CodeList SuggestCodeLabel{.descript = "label",
                                           .columns = {{SuggestLists::code, {"label", "descript", 230}}}};

// Lists of rates and room types.
inline constexpr CodeList SuggestRateCode{
    .columns = {{SuggestLists::code, SuggestLists::descript, {"market", "market", 80}}}, .allCodesSource = "rate_code"};
inline constexpr CodeList SuggestRateCodeWithCompany{
    .columns = {{SuggestLists::code, SuggestLists::descript, {"companyName", "company", 160}}},
    .allCodesSource = "rate_code"};
inline constexpr CodeList SuggestHourRateCode{.columns = {{SuggestLists::code,
                                                           SuggestLists::descript,
                                                           {"baseRate", "hour_rate", 110, SuggestLists::hourRateText},
                                                           {"market", "market", 80}}},
                                              .allCodesSource = "rate_code"};
inline constexpr CodeList SuggestHourRmType{.key = "rmtype",
                                            .columns = {{{"rmtype", "room_type", 90},
                                                         SuggestLists::descript,
                                                         {"baseRate", "hour_rate", 110, SuggestLists::hourRateText}}},
                                            .allCodesSource = "RoomType"};
inline constexpr CodeList SuggestSalesActivity{
    .descript = "descript", .match = {"descript"}, .hasNames = true, .translate = SuggestLists::fetchActivityName};

// A list of rooms. Only their numbers are searched, not their descriptions.
inline constexpr CodeList SuggestRmno{.match = {},
                                      .columns = {{{"code", "room_no", 90},
                                                   SuggestLists::descript,
                                                   {"rmtype", "room_type", 100},
                                                   {"floor", "floor", 60},
                                                   {"flag", "status", 90, SuggestLists::roomState}}},
                                      .exists = SuggestLists::fetchRoomExists,
                                      .controls = SuggestLists::roomFilter};
// Like SuggestRmno, but with another filter: the user types up to two digits for a floor, or more for the lowest room
// number to show.
inline constexpr CodeList SuggestRmnoMaster = [] {
    auto list = SuggestRmno;
    list.controls = SuggestLists::createRoomFilterFromNumber;
    return list;
}();

// Lists of people and companies.
inline constexpr CodeList SuggestUserList{
    .descript = "descript", .match = {"descript"}, .columns = {{SuggestLists::code, {"descript", "name", 200}}}};
inline constexpr CodeList SuggestSalesMan{.descript = "name|descriptEn",
                                          .columns = {{SuggestLists::code, {"name|descriptEn", "name", 200}}},
                                          .allCodesSource = "sales_man"};
inline constexpr CodeList SuggestScanNamePanel{.key = "name",
                                               // This list has no description, because the ID number has its own field.
                                               .descript = "",
                                               .columns = {{{"name", "name", 160}, {"idNo", "id_no_gridColumn", 190}}},
                                               .acceptsAnyText = true};
inline constexpr CodeList SuggestGuestProfie{.key = "id",
                                             .descript = "name",
                                             .columns = {{{"id", "record_no", 100}, {"name", "name", 220}}},
                                             .isServerSearch = true,
                                             .hidesCode = true};

// Lists of accounts, and of articles that can be charged to them.
inline constexpr CodeList SuggestArticle{
    .columns = {{SuggestLists::code, SuggestLists::descript, {"price", "price", 80, SuggestLists::price}}},
    .isForPosting = true};
inline constexpr CodeList SuggestGroupAccnt{
    .key = "id",
    .columns = {{{"id", "accounts", 90}, SuggestLists::descript, {"arr", "arr_date", 110}, {"dep", "dep_date", 110}}},
    .hasNames = true,
    .hidesCode = true};
inline constexpr CodeList SuggestCodeDescriptSta{
    .key = "accnt",
    .descript = "name",
    .columns = {{{"accnt", "accounts", 90},
                 {"name", "name", 160},
                 {"tag", "clazz", 70},
                 {"pay", "balance", 90, SuggestLists::accountBalance},
                 {"credit", "card_availBalance", 90, SuggestLists::availableBalance}}},
    .hidesCode = true};
// Lists of payment codes, grouped by category.
inline constexpr CodeList SuggestAdvancedPayMent{
    .tree = true, .isForPosting = true, .allCodesSource = "CodeTransaction"};
inline constexpr CodeList SuggestSingleTree{.tree = true, .needsOkButton = true};

inline constexpr CodeList SuggestMultWorkStations{.multiple = true, .controls = SuggestLists::createWorkstationFilter};
