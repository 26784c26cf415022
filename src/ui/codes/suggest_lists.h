#pragma once

#include "ui/codes/code_list_definition.h"

class SuggestedRecordsCallback;

// Defines the kinds of codes that several screens use. A kind that only one screen needs is defined in the file of that
// screen:
//     constexpr CodeListDefinition SuggestCountry{.searchedFields = {"descriptEn"}};
namespace SuggestLists {
QVariant priceAndHoursText(const QVariant &row); // returns the price and the hours, such as "88 / 4"
QVariant roomState(const QVariant &row);         // returns whether the room is clean or dirty, vacant or occupied
QVariant charge(const QVariant &row);            // returns the field "charge" as an amount
QVariant price(const QVariant &row);             // returns the field "price" as an amount
QVariant accountBalance(const QVariant &row);    // returns payments minus charges
// Returns payments minus charges, plus credit, minus frozen amounts. For a prepaid card, returns the remaining visits
// instead.
QVariant availableBalanceOrVisits(const QVariant &row);
void fetchActivityName(const QString &code, const Callback<QString> &name); // the name of a promotion
void fetchWhetherRoomExists(const QString &code, const Callback<bool> &answer);
// Fetches the levels of a card type, including levels that apply to every type. If `type` is empty, fetches all levels.
void fetchCardLevels(const QString &type, const SuggestedRecordsCallback &levels);
// These functions create the controls above a list that filter its rows.
QWidget *roomFilter(SuggestDataGrid *panel); // by floor and state of the room
QWidget *createFloorOrMinRoomNumberFilter(SuggestDataGrid *panel);
QWidget *createWorkstationListFilter(SuggestDataGrid *panel);

inline constexpr CodeListDefinition::Column code{"code", "code", 90}, descript{"descript|descriptEn", "descript", 230};
} // namespace SuggestLists

// Lists of codes that have a description in two languages.
inline constexpr CodeListDefinition SuggestCodeDescript{};                 // for codes of any kind
inline constexpr CodeListDefinition SuggestCodeBase = SuggestCodeDescript; // for a catalogue: see CodeBaseInput
// Reservation types, such as one that needs a deposit.
inline constexpr CodeListDefinition SuggestRsvType{.tableIncludingDisabledCodes = "code_rsv_type"};
// Commission codes: agreements about what companies and travel agents get for their guests.
inline constexpr CodeListDefinition SuggestCmsCode{.tableIncludingDisabledCodes = "code_cms"};
// Reasons that the user has to give, for example for closing a room.
inline constexpr CodeListDefinition SuggestDescReason{.tableIncludingDisabledCodes = "CodeReason"};
inline constexpr CodeListDefinition transactionCodeListDefinition{.isForMoneyPosting = true}; // charges and payments
inline constexpr CodeListDefinition SuggestMultCodeDescript{.acceptsMultipleCodes = true};
inline constexpr CodeListDefinition SuggestMultRoomType = SuggestMultCodeDescript;
// A list of room types with the number of rooms that are free on every night of the stay.
inline constexpr CodeListDefinition ResrvSuggestRoomTypeForSimple{.columns = {{SuggestLists::code,
                                                                               SuggestLists::descript,
                                                                               {"sellable", "sellable", 80},
                                                                               {"rate", "house_price", 80}}},
                                                                  .tableIncludingDisabledCodes = "RoomType"};
// For records whose description is in the field "label".
inline constexpr CodeListDefinition SuggestCodeLabel{.descript = "label",
                                                     .columns = {{SuggestLists::code, {"label", "descript", 230}}}};

// Lists of rates and room types.
inline constexpr CodeListDefinition SuggestRateCode{
    .columns = {{SuggestLists::code, SuggestLists::descript, {"market", "market", 80}}},
    .tableIncludingDisabledCodes = "rate_code"};
inline constexpr CodeListDefinition SuggestRateCodeWithCompany{
    .columns = {{SuggestLists::code, SuggestLists::descript, {"companyName", "company", 160}}},
    .tableIncludingDisabledCodes = "rate_code"};
// Lists of rate codes and room types for guests who pay by the hour, with the price and the number of hours.
inline constexpr CodeListDefinition SuggestHourRateCode{
    .columns = {{SuggestLists::code,
                 SuggestLists::descript,
                 {"baseRate", "hour_rate", 110, SuggestLists::priceAndHoursText},
                 {"market", "market", 80}}},
    .tableIncludingDisabledCodes = "rate_code"};
inline constexpr CodeListDefinition SuggestHourRmType{
    .key = "rmtype",
    .columns = {{{"rmtype", "room_type", 90},
                 SuggestLists::descript,
                 {"baseRate", "hour_rate", 110, SuggestLists::priceAndHoursText}}},
    .tableIncludingDisabledCodes = "RoomType"};
// A list of promotions of the hotel group.
inline constexpr CodeListDefinition SuggestSalesActivity{.descript = "descript",
                                                         .searchedFields = {"descript"},
                                                         .acceptsNamesWithoutNameColumn = true,
                                                         .fetchDescriptionOfUnlistedCode =
                                                             SuggestLists::fetchActivityName};

// A list of rooms. Only their numbers are searched, not their descriptions.
inline constexpr CodeListDefinition SuggestRmno{.searchedFields = {},
                                                .columns = {{{"code", "room_no", 90},
                                                             SuggestLists::descript,
                                                             {"rmtype", "room_type", 100},
                                                             {"floor", "floor", 60},
                                                             {"flag", "status", 90, SuggestLists::roomState}}},
                                                .checkUnlistedCodeExists = SuggestLists::fetchWhetherRoomExists,
                                                .createFilterControls = SuggestLists::roomFilter};
// Like SuggestRmno, but with another filter: the user types up to two digits for a floor, or more for the lowest room
// number to show.
inline constexpr CodeListDefinition SuggestRmnoMaster = [] {
    auto list = SuggestRmno;
    list.createFilterControls = SuggestLists::createFloorOrMinRoomNumberFilter;
    return list;
}();

// Lists of people and companies.
inline constexpr CodeListDefinition SuggestUserList{.descript = "descript",
                                                    .searchedFields = {"descript"},
                                                    .columns = {{SuggestLists::code, {"descript", "name", 200}}}};
inline constexpr CodeListDefinition SuggestSalesMan{.descript = "name|descriptEn",
                                                    .columns = {{SuggestLists::code, {"name|descriptEn", "name", 200}}},
                                                    .tableIncludingDisabledCodes = "sales_man"};
// Suggests names of known guests, and of those whose documents were scanned. The user may also type a new name.
inline constexpr CodeListDefinition SuggestScanNamePanel{
    .key = "name",
    .descript = "", // the field shows nothing beside the name
    .columns = {{{"name", "name", 160}, {"idNo", "id_no_gridColumn", 190}}},
    .acceptsAnyText = true};
inline constexpr CodeListDefinition SuggestGuestProfie{
    .key = "id",
    .descript = "name",
    .columns = {{{"id", "record_no" /* "Profile no." */, 100}, {"name", "name", 220}}},
    .isServerSearch = true,
    .inputHidesCode = true};

// Lists of accounts, and of articles that can be charged to them.
inline constexpr CodeListDefinition articleListDefinition{
    .columns = {{SuggestLists::code, SuggestLists::descript, {"price", "price", 80, SuggestLists::price}}},
    .isForMoneyPosting = true};
// A list of groups. Each has an account of its own.
inline constexpr CodeListDefinition SuggestGroupAccnt{
    .key = "id",
    .columns = {{{"id", "accounts", 90}, SuggestLists::descript, {"arr", "arr_date", 110}, {"dep", "dep_date", 110}}},
    .acceptsNamesWithoutNameColumn = true,
    .inputHidesCode = true};
// A list of the accounts of membership cards.
inline constexpr CodeListDefinition SuggestCodeDescriptSta{
    .key = "accnt",
    .descript = "name",
    .columns = {{{"accnt", "accounts", 90},
                 {"name", "name", 160},
                 {"tag", "clazz" /* "Type" */, 70},
                 {"pay", "balance", 90, SuggestLists::accountBalance},
                 {"credit", "card_availBalance", 90, SuggestLists::availableBalanceOrVisits}}},
    .inputHidesCode = true};
// A list of payment codes, grouped by category.
inline constexpr CodeListDefinition SuggestAdvancedPayMent{
    .hasCategories = true, .isForMoneyPosting = true, .tableIncludingDisabledCodes = "CodeTransaction"};
// A list of codes in which the user can also select a whole category.
inline constexpr CodeListDefinition SuggestSingleTree{.hasCategories = true, .needsOkButton = true};

// A list of workstations. The user can select several.
inline constexpr CodeListDefinition SuggestMultWorkStations{
    .acceptsMultipleCodes = true, .createFilterControls = SuggestLists::createWorkstationListFilter};
