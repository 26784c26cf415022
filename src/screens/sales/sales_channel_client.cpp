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

using namespace ChannelFacadeService; // the server's requests for sales channels

namespace {

constexpr int defaultShownDays = 15;
// In the order of the server's weekdays, which begin with 0 for Sunday.
constexpr const char *weekdayFieldNames[] = {"sun", "mon", "tue", "wed", "thu", "fri", "sat"};
constexpr CodeListDefinition roomTypeListDefinition{
    .key = "rmtype", .columns = {{{"rmtype", "code", 90}, SuggestLists::descript}}, .acceptsMultipleCodes = true};

// The names of the fields in AllotmentScopeFields.
constexpr const char *allotmentScopeFieldNames[] = {"channel",     "dateBegin", "dateEnd",   "ofHotel",
                                                    "ofRatecodes", "ofRmtypes", "ratecodes", "rmtypes"};

// An allotment is the number of rooms that a sales channel may sell. It can limit the rooms of the whole hotel, of each
// room type, and of each room type at a certain rate code (a price with its conditions). The user can choose several of
// these levels.
struct AllotmentLevels
{
    bool hotel, roomTypes, rateCodes;
};

// The fields that define what an allotment applies to. The search bar has one set of them, and each form gets a new
// one. Copies of this struct refer to the same controls.
struct AllotmentScopeFields
{
    SuggestDataInput *channel = new SuggestDataInput(SuggestCodeDescript, listSalesChannels);
    DateField *begin = new DateField;
    DateField *end = new DateField;
    SuggestDataInput *rmtypes = new SuggestDataInput(roomTypeListDefinition, RoomFacadeService::findRoomType);
    SuggestDataInput *ratecodes =
        new SuggestDataInput(SuggestMultCodeDescript, RatecodeFacadeService::listCodeRatecodeByHotelId);
    CheckBoxX *hotelLevelCheckBox = new CheckBoxX("allotment_hotel"),
              *roomTypeLevelCheckBox = new CheckBoxX("room_type"),
              *rateCodeLevelCheckBox = new CheckBoxX("allotment_rate_codes");

    AllotmentLevels checkedLevels() const
    {
        return {.hotel = hotelLevelCheckBox->isChecked(),
                .roomTypes = roomTypeLevelCheckBox->isChecked(),
                .rateCodes = rateCodeLevelCheckBox->isChecked()};
    }

    FieldRules createRoomTypesFieldRules() const
    {
        const auto isValid = [scope = *this] {
            const auto levels = scope.checkedLevels();
            const bool areRoomTypesRequired = levels.roomTypes || levels.rateCodes;
            return !areRoomTypesRequired || !scope.rmtypes->selectedItems().isEmpty();
        };
        return {.check = errorUnless("choise_house_type", isValid)};
    }
    FieldRules createRateCodesFieldRules() const
    {
        const auto isValid = [scope = *this] {
            return !scope.checkedLevels().rateCodes || !scope.ratecodes->selectedItems().isEmpty();
        };
        return {.check = errorUnless("choise_rate_codes", isValid)};
    }
    FieldRules createAnyLevelRequiredRules() const
    {
        const auto noLevelError = [scope = *this](const QVariant &) {
            const auto levels = scope.checkedLevels();
            const bool isAnyLevelChecked = levels.hotel || levels.roomTypes || levels.rateCodes;
            return QString(isAnyLevelChecked ? "" : "allotment_no_level");
        };
        return {.check = noLevelError};
    }
};

QList<FormField> createRoomCountFieldForWeekday(int day)
{
    return {{weekdayFieldNames[day], noCaption, new CusNumericStepper}};
}

std::array<QString, 7> roomCountsByWeekday(const QVariantMap &typed)
{
    std::array<QString, 7> roomCounts;
    for (size_t weekday = 0; weekday < roomCounts.size(); ++weekday)
        roomCounts[weekday] = typed[weekdayFieldNames[weekday]].toString();
    return roomCounts;
}

// Saves the allotment for the first unsaved level. After the reply, calls itself for the remaining ones. If one of them
// fails, the earlier ones stay saved.
void saveAllotment(const Allotment &allotment, AllotmentLevels unsavedLevels, const Callback<> &saved)
{
    const auto *owner = UserManager::sessionContext();
    if (unsavedLevels.hotel) {
        unsavedLevels.hotel = false;
        saveEditChannelDetail(allotment.wholeHotelRecord(),
                              {owner, [=] { saveAllotment(allotment, unsavedLevels, saved); }});
    } else if (unsavedLevels.roomTypes) {
        unsavedLevels.roomTypes = false;
        saveEditChannelRmtype(allotment.recordsPerRoomType(),
                              {owner, [=] { saveAllotment(allotment, unsavedLevels, saved); }});
    } else if (unsavedLevels.rateCodes) {
        saveEditChannelItem(allotment.recordsPerRoomTypeAndRatecode(), saved);
    } else {
        saved();
    }
}

// Asks the user first if some weekdays get no rooms.
void confirmAndSaveAllotment(const AllotmentScopeFields &scope, const QVariantMap &typed, const Callback<> &saved)
{
    const auto sendAllotment = [=] {
        const Allotment allotment{typed, scope.rmtypes->selectedItems(), scope.ratecodes->selectedItems()};
        saveAllotment(allotment, scope.checkedLevels(), saved);
    };
    const bool isAnyDayWithoutRooms =
        hasZeroOnAnyWeekday(roomCountsByWeekday(typed), typed["dateBegin"].toDateTime(), typed["dateEnd"].toDateTime());
    if (isAnyDayWithoutRooms)
        TheAlert::confirmDefaultNo(
            Language::text("online_none_question" /* "Some weekdays get 0 rooms. Save anyway?" */),
            {saved.owner(), sendAllotment});
    else
        sendAllotment();
}

QDateTime serverToday() { return DateUtils::cutDateTime(DateUtils::serverTime()); }

} // namespace

SalesChannelClient::SalesChannelClient()
    : allotmentListView(createAllotmentListView())
{
    setRefreshButtonEnabled(true);
    auto *actions = new SelectedRowActions(
        allotmentListView, {{.caption = "allotment_set",
                             .icon = "edit",
                             .execute = [this](const CompletionHandler &done) { openAllotmentForm(done); },
                             .successMessage = "comm_save_success"},
                            createReturnToHomeScreenAction()});
    Column{new ActionBar(actions), {allotmentListView, 1}}.attachTo(this);
}

ListView *SalesChannelClient::createAllotmentListView()
{
    const AllotmentScopeFields scope; // creates the controls of the search bar
    const auto firstDay = [] { return QVariant(serverToday()); };
    const auto lastDay = [] { return QVariant(DateUtils::addDays(serverToday(), defaultShownDays)); };
    const auto checked = [] { return QVariant("T"); };
    return new ListView(
        {.source = [this](const ListQuery &query, const ListCallback &answer) { fetchAllotments(query, answer); },
         .columns = {{"descript", "allotment_for", 130}},
         .identity = "descript",
         .search = {{.caption = "saleschannel",
                     .field = scope.channel,
                     .conditionOrFieldName = "channel",
                     .rules = {.check = required("ditch_not_null")}}, // "Select the channel."
                    {.caption = "begin_date",
                     .field = scope.begin,
                     .conditionOrFieldName = "dateBegin",
                     .rules = {.check = required("begin_date_not_null")},
                     .initialValue = firstDay},
                    {.caption = "to",
                     .field = scope.end,
                     .conditionOrFieldName = "dateEnd",
                     .rules = {.check = required("end_date_not_null"),
                               .rangeStartField = {"dateBegin"},
                               .isBesidePreviousField = true},
                     .initialValue = lastDay},
                    {"rates_room_types", scope.rmtypes, "rmtypes"},
                    {"allotment_codes", scope.ratecodes, "ratecodes"},
                    {.caption = "allotment_for",
                     .field = scope.hotelLevelCheckBox,
                     .conditionOrFieldName = "ofHotel",
                     .initialValue = checked},
                    {.caption = nullptr,
                     .field = scope.roomTypeLevelCheckBox,
                     .conditionOrFieldName = "ofRmtypes",
                     .rules = {.isBesidePreviousField = true},
                     .initialValue = checked},
                    {.caption = nullptr,
                     .field = scope.rateCodeLevelCheckBox,
                     .conditionOrFieldName = "ofRatecodes",
                     .rules = {.isBesidePreviousField = true},
                     .initialValue = checked}},
         .requiresCondition = true});
}

void SalesChannelClient::opened() { allotmentListView->setFocus(); }

void SalesChannelClient::refresh() { allotmentListView->submitSearch(); }

void SalesChannelClient::fetchAllotments(const ListQuery &query, const ListCallback &answer)
{
    const auto &searchValues = query.fields;
    const auto begin = searchValues["dateBegin"].toDateTime();
    const auto end = searchValues["dateEnd"].toDateTime();
    const auto showRows = [this, query, answer](const QVariantList &rows) {
        showDayColumns(query);
        answer(rows);
    };
    const int lastDayIndex = DateUtils::dayDifference(begin, end); // the first day has the index 0
    // An unchecked box isn't part of the query.
    queryChannelDetail(searchValues["channel"].toString(), begin, lastDayIndex, searchValues["rmtypes"].toString(),
                       searchValues["ratecodes"].toString(), searchValues.contains("ofHotel"),
                       searchValues.contains("ofRmtypes"), searchValues.contains("ofRatecodes"), {this, showRows});
}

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
    const AllotmentScopeFields scope; // creates the controls of the form
    constexpr int monday = 1;
    auto *roomsPerWeekday =
        new WeekdayForm(createRoomCountFieldForWeekday, {.firstRowWeekday = monday, .hasCheckBoxes = false});
    const auto updateWeekdays = [=] { roomsPerWeekday->showDatesFrom(scope.begin->selectedDate()); };
    const auto save = [=, this](const QVariantMap &typed, const CompletionHandler &saved) {
        const auto showSavedAllotment = saved.withReplyHandler([this, typed] { searchForAllotment(typed); });
        confirmAndSaveAllotment(scope, typed, showSavedAllotment);
    };
    // The form begins with the channel, the period and the other values that the user has searched for.
    QVariantMap searchValues;
    for (const auto *field : allotmentScopeFieldNames)
        searchValues[field] = allotmentListView->searchBar->fields->value(field);
    // The fields alternate between left and right: the channel and the period are on the left, the levels on the right.
    auto *dialog =
        new FormDialog("allotment_set", searchValues,
                       {{"channel", "saleschannel", scope.channel, FieldRules{.check = required("ditch_not_null")}},
                        {"ofHotel", "allotment_for", scope.hotelLevelCheckBox, scope.createAnyLevelRequiredRules()},
                        {"dateBegin", "begin_date", scope.begin,
                         FieldRules{.check = required("begin_date_not_null"), .onEdited = updateWeekdays}},
                        {"ofRmtypes", noCaption, scope.roomTypeLevelCheckBox},
                        {"dateEnd", "end_date", scope.end,
                         FieldRules{.check = required("end_date_not_null"), .rangeStartField = {"dateBegin"}}},
                        {"ofRatecodes", noCaption, scope.rateCodeLevelCheckBox},
                        {"rmtypes", "rates_room_types", scope.rmtypes, scope.createRoomTypesFieldRules()},
                        {"ratecodes", "allotment_codes", scope.ratecodes, scope.createRateCodesFieldRules()},
                        {"", "allotment_rooms", roomsPerWeekday,
                         FieldRules{.takesWholeRow = true, .innerForm = roomsPerWeekday->fields}}},
                       save, TwoFieldsPerLine);
    updateWeekdays();
    dialog->open(done);
}

void SalesChannelClient::searchForAllotment(const QVariantMap &typed)
{
    for (const auto *field : allotmentScopeFieldNames)
        allotmentListView->searchBar->fields->set(field, typed[field]);
    refresh();
}
