#pragma once

#include "ui/codes/code_list.h"

class SuggestCallback;

// The lists that code fields offer, one a row. A screen with a list of its own writes its row beside the screen:
//     constexpr CodeList SuggestCountry{.match = {"descriptEn"}};
namespace SuggestLists {
QVariant hourRate(const QVariant &row);         // "88 / 4"
QVariant roomState(const QVariant &row);        // clean or dirty, vacant or occupied
QVariant charge(const QVariant &row);           // as money
QVariant price(const QVariant &row);            // the same
QVariant accountBalance(const QVariant &row);   // what was paid beyond the charges
QVariant availableBalance(const QVariant &row); // the same with credit and without what is frozen, or the times left
void fetchActivityName(const QString &code, const Callback<QString> &name);
void fetchRoomExists(const QString &code, const Callback<bool> &answer);
// Those of a type of card, or all without one. Levels without a type are for each.
void fetchCardLevels(const QString &type, const SuggestCallback &levels);
QWidget *roomFilter(SuggestDataGrid *panel);
QWidget *roomFilterFromNumber(SuggestDataGrid *panel);
QWidget *workStationFilter(SuggestDataGrid *panel);

inline constexpr CodeList::Column code{"code", "code", 90}, descript{"descript|descriptEn", "descript", 230};
} // namespace SuggestLists

// Codes with a description in two languages: most of them.
inline constexpr CodeList SuggestCodeDescript{}, SuggestCodeBase{}, SuggestTransaction{},
    SuggestRsvType{.allCodesSource = "code_rsv_type"}, SuggestCmsCode{.allCodesSource = "code_cms"},
    SuggestDescReason{.allCodesSource = "CodeReason"};
inline constexpr CodeList SuggestMultCodeDescript{.multiple = true}, SuggestMultRoomType{.multiple = true};
// Room types with the rooms that are free on all nights of a stay
inline constexpr CodeList ResrvSuggestRoomTypeForSimple{.columns = {{SuggestLists::code,
                                                                     SuggestLists::descript,
                                                                     {"sellable", "sellable", 80},
                                                                     {"rate", "house_price", 80}}},
                                                        .allCodesSource = "RoomType"};
inline constexpr CodeList SuggestCodeLabel{.descript = "label",
                                           .columns = {{SuggestLists::code, {"label", "descript", 230}}}};

// Rates and room types
inline constexpr CodeList SuggestRateCode{
    .columns = {{SuggestLists::code, SuggestLists::descript, {"market", "market", 80}}}, .allCodesSource = "rate_code"};
inline constexpr CodeList SuggestRateCodeWithCompany{
    .columns = {{SuggestLists::code, SuggestLists::descript, {"companyName", "company", 160}}},
    .allCodesSource = "rate_code"};
inline constexpr CodeList SuggestHourRateCode{.columns = {{SuggestLists::code,
                                                           SuggestLists::descript,
                                                           {"baseRate", "hour_rate", 110, SuggestLists::hourRate},
                                                           {"market", "market", 80}}},
                                              .allCodesSource = "rate_code"};
inline constexpr CodeList SuggestHourRmType{.key = "rmtype",
                                            .columns = {{{"rmtype", "room_type", 90},
                                                         SuggestLists::descript,
                                                         {"baseRate", "hour_rate", 110, SuggestLists::hourRate}}},
                                            .allCodesSource = "RoomType"};
inline constexpr CodeList SuggestSalesActivity{
    .descript = "descript", .match = {"descript"}, .hasNames = true, .translate = SuggestLists::fetchActivityName};

// Rooms: only the beginning of a number is looked for.
inline constexpr CodeList SuggestRmno{.match = {},
                                      .columns = {{{"code", "room_no", 90},
                                                   SuggestLists::descript,
                                                   {"rmtype", "room_type", 100},
                                                   {"floor", "floor", 60},
                                                   {"flag", "status", 90, SuggestLists::roomState}}},
                                      .exists = SuggestLists::fetchRoomExists,
                                      .controls = SuggestLists::roomFilter};
// The same, looked through by floor or from a number on.
inline constexpr CodeList SuggestRmnoMaster = [] {
    auto list = SuggestRmno;
    list.controls = SuggestLists::roomFilterFromNumber;
    return list;
}();

// People and companies
inline constexpr CodeList SuggestUserList{
    .descript = "descript", .match = {"descript"}, .columns = {{SuggestLists::code, {"descript", "name", 200}}}};
inline constexpr CodeList SuggestSalesMan{.descript = "name|descriptEn",
                                          .columns = {{SuggestLists::code, {"name|descriptEn", "name", 200}}},
                                          .allCodesSource = "sales_man"};
inline constexpr CodeList SuggestScanNamePanel{.key = "name",
                                               .descript = "", // the number has a field of its own
                                               .columns = {{{"name", "name", 160}, {"idNo", "id_no_gridColumn", 190}}},
                                               .acceptsAnyText = true};
inline constexpr CodeList SuggestGuestProfie{.key = "id",
                                             .descript = "name",
                                             .columns = {{{"id", "record_no", 100}, {"name", "name", 220}}},
                                             .isServerSearch = true,
                                             .hidesCode = true};

// Accounts and what is posted there
inline constexpr CodeList SuggestArticle{
    .columns = {{SuggestLists::code, SuggestLists::descript, {"price", "price", 80, SuggestLists::price}}}};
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
// Categories with their payment codes.
inline constexpr CodeList SuggestAdvancedPayMent{.tree = true, .allCodesSource = "CodeTransaction"};
inline constexpr CodeList SuggestSingleTree{.tree = true, .needsOkButton = true};

inline constexpr CodeList SuggestMultWorkStations{.multiple = true, .controls = SuggestLists::workStationFilter};
