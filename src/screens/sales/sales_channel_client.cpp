#include "screens/sales/sales_channel_client.h"

#include "app/records/selected_row_actions.h"
#include "base/date_utils.h"
#include "hotel/price/price_setting.h"
#include "hotel/rate/rate.h"
#include "hotel/rate/rate_service.h"
#include "hotel/room/room_inventory_service.h"
#include "hotel/sales/allotment.h"
#include "hotel/sales/sales_channel_service.h"
#include "hotel/staff/session.h"
#include "hotel/texts/row_texts.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_field.h"
#include "ui/dates/weekday_form.h"
#include "ui/fields/check_box.h"
#include "ui/fields/inputs.h"
#include "ui/forms/form_dialog.h"
#include "ui/lists/list_search_bar.h"
#include "ui/panels/the_alert.h"

using namespace ChannelFacadeService;

namespace {

constexpr int defaultShownDays = 15;
constexpr const char *weekdayFieldNames[] = {"sun", "mon", "tue", "wed", "thu", "fri", "sat"};
constexpr CodeListDefinition roomTypeListDefinition{
    .key = "rmtype", .columns = {{{"rmtype", "code", 90}, SuggestLists::descript}}, .acceptsMultipleCodes = true};

// The fields that define what an allotment applies to. An allotment is the number of rooms that a sales channel may
// sell. The fields are used for searching and for editing.
struct AllotmentScopeFields
{
    SuggestDataInput *channel = new SuggestDataInput(SuggestCodeDescript, listSalesChannels);
    DateField *begin = new DateField, *end = new DateField;
    SuggestDataInput *rmtypes = new SuggestDataInput(roomTypeListDefinition, RoomFacadeService::findRoomType);
    SuggestDataInput *ratecodes =
        new SuggestDataInput(SuggestMultCodeDescript, RatecodeFacadeService::listCodeRatecodeByHotelId);
    CheckBoxX *hotelLevelCheckBox = new CheckBoxX("allotment_hotel"),
              *roomTypeLevelCheckBox = new CheckBoxX("room_type"),
              *rateCodeLevelCheckBox = new CheckBoxX("allotment_rate_codes");

    FieldRules createRoomTypesFieldRules() const
    {
        return {.check = required("choise_house_type", [scope = *this] {
                    const bool areRoomTypesRequired =
                        scope.roomTypeLevelCheckBox->isChecked() || scope.rateCodeLevelCheckBox->isChecked();
                    return !areRoomTypesRequired || !scope.rmtypes->selectedItems().isEmpty();
                })};
    }
    FieldRules createRateCodesFieldRules() const
    {
        return {.check = required("choise_rate_codes", [scope = *this] {
                    return !scope.rateCodeLevelCheckBox->isChecked() || !scope.ratecodes->selectedItems().isEmpty();
                })};
    }
    FieldRules createAnyLevelRequiredRules() const
    {
        return {.check = [scope = *this](const QVariant &) {
            const bool isAnyLevelChecked = scope.hotelLevelCheckBox->isChecked() ||
                                           scope.roomTypeLevelCheckBox->isChecked() ||
                                           scope.rateCodeLevelCheckBox->isChecked();
            return QString(isAnyLevelChecked ? "" : "allotment_no_level");
        }};
    }
};

QList<FormField> createRoomCountFieldForWeekday(int day)
{
    return {{weekdayFieldNames[day], nullptr, new CusNumericStepper}};
}

// Saves the allotment for the hotel, the room types and the rate codes, one after the other. If one of them fails,
// the earlier ones stay saved.
void saveAllotment(const Allotment &allotment, bool ofHotel, bool ofRmtypes, bool ofRatecodes, const Callback<> &saved)
{
    const auto *owner = UserManager::sessionContext();
    if (ofHotel)
        saveEditChannelDetail(allotment.wholeHotelRecord(),
                              {owner, [=] { saveAllotment(allotment, false, ofRmtypes, ofRatecodes, saved); }});
    else if (ofRmtypes)
        saveEditChannelRmtype(allotment.recordsPerRoomType(),
                              {owner, [=] { saveAllotment(allotment, false, false, ofRatecodes, saved); }});
    else if (ofRatecodes)
        saveEditChannelItem(allotment.recordsPerRoomTypeAndRatecode(), saved);
    else
        saved();
}

} // namespace

SalesChannelClient::SalesChannelClient()
{
    setRefreshButtonEnabled(true);
    const AllotmentScopeFields scope;
    const auto initialCheckedValue = [] { return QVariant("T"); };
    allotmentListView = new ListView(
        {.source =
             [this](const ListQuery &query, const ListCallback &answer) {
                 const auto &searchValues = query.fields;
                 const auto begin = searchValues["dateBegin"].toDateTime(), end = searchValues["dateEnd"].toDateTime();
                 const auto isLevelChecked = [&](const char *level) { return searchValues.contains(level); };
                 queryChannelDetail(searchValues["channel"].toString(), begin, DateUtils::dayDifference(begin, end),
                                    searchValues["rmtypes"].toString(), searchValues["ratecodes"].toString(),
                                    isLevelChecked("ofHotel"), isLevelChecked("ofRmtypes"),
                                    isLevelChecked("ofRatecodes"),
                                    {this, [this, query, answer](const QVariantList &rows) {
                                         showDayColumns(query);
                                         answer(rows);
                                     }});
             },
         .columns = {{"descript", "allotment_for", 130}},
         .identity = "descript",
         .search =
             {{"saleschannel", scope.channel, "channel", {.check = required("ditch_not_null")}},
              {"begin_date",
               scope.begin,
               "dateBegin",
               {.check = required("begin_date_not_null")},
               [] { return QVariant(DateUtils::cutDateTime(DateUtils::serverTime())); }},
              {"to",
               scope.end,
               "dateEnd",
               {.check = required("end_date_not_null"),
                .rangeStartField = {"dateBegin"},
                .isBesidePreviousField = true},
               [] {
                   return QVariant(
                       DateUtils::addDays(DateUtils::cutDateTime(DateUtils::serverTime()), defaultShownDays));
               }},
              {"rates_room_types", scope.rmtypes, "rmtypes"},
              {"allotment_codes", scope.ratecodes, "ratecodes"},
              {"allotment_for", scope.hotelLevelCheckBox, "ofHotel", {}, initialCheckedValue},
              {nullptr, scope.roomTypeLevelCheckBox, "ofRmtypes", {.isBesidePreviousField = true}, initialCheckedValue},
              {nullptr,
               scope.rateCodeLevelCheckBox,
               "ofRatecodes",
               {.isBesidePreviousField = true},
               initialCheckedValue}},
         .requiresCondition = true});
    auto *actions = new SelectedRowActions(
        allotmentListView, {{.caption = "allotment_set",
                             .icon = "edit",
                             .execute = [this](const CompletionHandler &done) { openAllotmentForm(done); },
                             .successMessage = "comm_save_success"},
                            createReturnToHomeScreenAction()});
    Column{new ActionBar(actions), {allotmentListView, 1}}.attachTo(this);
}

void SalesChannelClient::opened() { allotmentListView->setFocus(); }

void SalesChannelClient::refresh() { allotmentListView->submitSearch(); }

void SalesChannelClient::showDayColumns(const ListQuery &query)
{
    QList<GridColumn> columns{{"descript", "allotment_for", 130}};
    const auto begin = query.fields["dateBegin"].toDateTime();
    const int lastDayIndex = DateUtils::dayDifference(begin, query.fields["dateEnd"].toDateTime());
    for (int day = 0; day <= lastDayIndex; ++day)
        columns << GridColumn{"day" + QByteArray::number(day),
                              MivoUtil::formatDateToWeekDate(DateUtils::addDays(begin, day)), 80};
    allotmentListView->grid->setColumns(columns);
}

void SalesChannelClient::openAllotmentForm(const CompletionHandler &done)
{
    const AllotmentScopeFields scope;
    auto *roomsPerWeekday =
        new WeekdayForm(createRoomCountFieldForWeekday, {.firstRowWeekday = 1, .hasCheckBoxes = false});
    QVariantMap searchValues;
    for (const auto *field :
         {"channel", "dateBegin", "dateEnd", "rmtypes", "ratecodes", "ofHotel", "ofRmtypes", "ofRatecodes"})
        searchValues[field] = allotmentListView->searchBar->fields->value(field);
    const auto updateWeekdays = [=] { roomsPerWeekday->showDatesFrom(scope.begin->selectedDate()); };
    auto *dialog = new FormDialog(
        "allotment_set", QVariantMap(),
        {{"channel", "saleschannel", scope.channel, FieldRules{.check = required("ditch_not_null")}},
         {"ofHotel", "allotment_for", scope.hotelLevelCheckBox, scope.createAnyLevelRequiredRules()},
         {"dateBegin", "begin_date", scope.begin,
          FieldRules{.check = required("begin_date_not_null"), .onEdited = updateWeekdays}},
         {"ofRmtypes", nullptr, scope.roomTypeLevelCheckBox},
         {"dateEnd", "end_date", scope.end,
          FieldRules{.check = required("end_date_not_null"), .rangeStartField = {"dateBegin"}}},
         {"ofRatecodes", nullptr, scope.rateCodeLevelCheckBox},
         {"rmtypes", "rates_room_types", scope.rmtypes, scope.createRoomTypesFieldRules()},
         {"ratecodes", "allotment_codes", scope.ratecodes, scope.createRateCodesFieldRules()},
         {"", "allotment_rooms", roomsPerWeekday,
          FieldRules{.takesWholeRow = true, .innerForm = roomsPerWeekday->fields}}},
        [=, this](const QVariantMap &typed, const CompletionHandler &saved) {
            // Searches for the new allotment, so that the list shows it.
            const auto showSavedAllotment = [this, searchValues, typed] {
                for (const auto &field : searchValues.keys())
                    allotmentListView->searchBar->fields->set(field.toLatin1(), typed[field]);
                refresh();
            };
            const auto sendAllotment = [=] {
                saveAllotment({typed, scope.rmtypes->selectedItems(), scope.ratecodes->selectedItems()},
                              scope.hotelLevelCheckBox->isChecked(), scope.roomTypeLevelCheckBox->isChecked(),
                              scope.rateCodeLevelCheckBox->isChecked(), saved.withReplyHandler(showSavedAllotment));
            };
            std::array<QString, 7> roomCounts;
            for (size_t day = 0; day < roomCounts.size(); ++day)
                roomCounts[day] = typed[weekdayFieldNames[day]].toString();
            if (hasZeroOnAnyWeekday(roomCounts, typed["dateBegin"].toDateTime(), typed["dateEnd"].toDateTime()))
                TheAlert::confirmDefaultNo(Language::text("online_none_question"), {saved.owner(), sendAllotment});
            else
                sendAllotment();
        },
        TwoFieldsPerLine);
    dialog->fields->show(searchValues);
    updateWeekdays();
    dialog->open(done);
}
