#include "screens/sales/sales_channel_client.h"

#include "app/records/list_actions.h"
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
#include "ui/dates/weekday_rows.h"
#include "ui/fields/check_box.h"
#include "ui/fields/inputs.h"
#include "ui/forms/form_dialog.h"
#include "ui/lists/list_search.h"
#include "ui/panels/the_alert.h"

using namespace ChannelFacadeService;

namespace {

constexpr int daysShown = 15;
constexpr const char *weekdays[] = {"sun", "mon", "tue", "wed", "thu", "fri", "sat"};
constexpr CodeList roomTypes{
    .key = "rmtype", .columns = {{{"rmtype", "code", 90}, SuggestLists::descript}}, .multiple = true};

// The fields that define what an allotment applies to. An allotment is the number of rooms that a sales channel may
// sell. The fields are used for searching and for editing.
struct AllotmentScope
{
    SuggestDataInput *channel =
        new SuggestDataInput(SuggestCodeDescript, [](const SuggestCallback &answer) { listSalesChannels({}, answer); });
    DateField *begin = new DateField, *end = new DateField;
    SuggestDataInput *rmtypes = new SuggestDataInput(
        roomTypes, [](const SuggestCallback &answer) { RoomFacadeService::findRoomType({}, answer); });
    SuggestDataInput *ratecodes = new SuggestDataInput(SuggestMultCodeDescript, [](const SuggestCallback &answer) {
        RatecodeFacadeService::listCodeRatecodeByHotelId({}, answer);
    });
    CheckBoxX *ofHotel = new CheckBoxX("allotment_hotel"), *ofRmtypes = new CheckBoxX("room_type"),
              *ofRatecodes = new CheckBoxX("allotment_rate_codes");

    FieldRules needsRmtypes() const
    {
        return {.check = required("choise_house_type", [of = *this] {
                    const bool isNeeded = of.ofRmtypes->isChecked() || of.ofRatecodes->isChecked();
                    return !isNeeded || !of.rmtypes->selectedItems().isEmpty();
                })};
    }
    FieldRules needsRatecodes() const
    {
        return {.check = required("choise_rate_codes", [of = *this] {
                    return !of.ofRatecodes->isChecked() || !of.ratecodes->selectedItems().isEmpty();
                })};
    }
    FieldRules needsLevel() const
    {
        return {.check = [of = *this](const QVariant &) {
            const bool hasLevel = of.ofHotel->isChecked() || of.ofRmtypes->isChecked() || of.ofRatecodes->isChecked();
            return QString(hasLevel ? "" : "allotment_no_level");
        }};
    }
};

QList<FormField> weekdayRooms(int day) { return {{weekdays[day], nullptr, new CusNumericStepper}}; }

// Saves the allotment for the hotel, the room types and the rate codes, one after the other. If one of them fails,
// the earlier ones stay saved.
void saveAllotment(const Allotment &allotment, bool ofHotel, bool ofRmtypes, bool ofRatecodes, const Callback<> &saved)
{
    const auto *owner = UserManager::sessionContext();
    if (ofHotel)
        saveEditChannelDetail(allotment.hotelRecord(),
                              {owner, [=] { saveAllotment(allotment, false, ofRmtypes, ofRatecodes, saved); }});
    else if (ofRmtypes)
        saveEditChannelRmtype(allotment.rmtypeRecords(),
                              {owner, [=] { saveAllotment(allotment, false, false, ofRatecodes, saved); }});
    else if (ofRatecodes)
        saveEditChannelItem(allotment.ratecodeRecords(), saved);
    else
        saved();
}

} // namespace

SalesChannelClient::SalesChannelClient()
{
    setRefreshEnable(true);
    const AllotmentScope of;
    const auto ticked = [] { return QVariant("T"); };
    days = new ListView(
        {.source =
             [this](const ListQuery &query, const ListCallback &answer) {
                 const auto &asked = query.fields;
                 const auto begin = asked["dateBegin"].toDateTime(), end = asked["dateEnd"].toDateTime();
                 const auto isAsked = [&](const char *level) { return asked.contains(level); };
                 queryChannelDetail(asked["channel"].toString(), begin, DateUtils::dayDifference(begin, end),
                                    asked["rmtypes"].toString(), asked["ratecodes"].toString(), isAsked("ofHotel"),
                                    isAsked("ofRmtypes"), isAsked("ofRatecodes"), {},
                                    {this, [this, query, answer](const QVariantList &rows) {
                                         showDayColumns(query);
                                         answer(rows);
                                     }});
             },
         .columns = {{"descript", "allotment_for", 130}},
         .identity = "descript",
         .search = {{"saleschannel", of.channel, "channel", {.check = required("ditch_not_null")}},
                    {"begin_date",
                     of.begin,
                     "dateBegin",
                     {.check = required("begin_date_not_null")},
                     [] { return QVariant(DateUtils::cutDateTime(DateUtils::serverTime())); }},
                    {"to",
                     of.end,
                     "dateEnd",
                     {.check = required("end_date_not_null"), .rangeBegin = {"dateBegin"}, .sharesCaption = true},
                     [] {
                         return QVariant(
                             DateUtils::addDays(DateUtils::cutDateTime(DateUtils::serverTime()), daysShown));
                     }},
                    {"rates_room_types", of.rmtypes, "rmtypes"},
                    {"allotment_codes", of.ratecodes, "ratecodes"},
                    {"allotment_for", of.ofHotel, "ofHotel", {}, ticked},
                    {nullptr, of.ofRmtypes, "ofRmtypes", {.sharesCaption = true}, ticked},
                    {nullptr, of.ofRatecodes, "ofRatecodes", {.sharesCaption = true}, ticked}},
         .requiresCondition = true});
    auto *actions = new ListActions(
        days, {{.caption = "allotment_set",
                .icon = "edit",
                .call = [this](const QVariant &, const CompletionHandler &done) { editAllotment(done); },
                .successMessage = "comm_save_success"},
               quitAction()});
    Column{new ActionBar(actions), {days, 1}}.attachTo(this);
}

void SalesChannelClient::opened() { days->setFocus(); }

void SalesChannelClient::refresh() { days->submitSearch(); }

void SalesChannelClient::showDayColumns(const ListQuery &query)
{
    QList<GridColumn> columns{{"descript", "allotment_for", 130}};
    const auto begin = query.fields["dateBegin"].toDateTime();
    const int count = DateUtils::dayDifference(begin, query.fields["dateEnd"].toDateTime());
    for (int day = 0; day <= count; ++day)
        columns << GridColumn{"day" + QByteArray::number(day),
                              MivoUtil::formatDateToWeekDate(DateUtils::addDays(begin, day)), 80};
    days->grid->setColumns(columns);
}

void SalesChannelClient::editAllotment(const CompletionHandler &done)
{
    const AllotmentScope of;
    auto *rooms = new WeekdayRows(weekdayRooms, {.first = 1, .hasBoxes = false});
    QVariantMap shown;
    for (const auto *field :
         {"channel", "dateBegin", "dateEnd", "rmtypes", "ratecodes", "ofHotel", "ofRmtypes", "ofRatecodes"})
        shown[field] = days->searchBar->fields->value(field);
    const auto start = [=] { rooms->setStart(of.begin->selectedDate()); };
    auto *dialog = new FormDialog(
        "allotment_set", QVariantMap(),
        {{"channel", "saleschannel", of.channel, FieldRules{.check = required("ditch_not_null")}},
         {"ofHotel", "allotment_for", of.ofHotel, of.needsLevel()},
         {"dateBegin", "begin_date", of.begin, FieldRules{.check = required("begin_date_not_null"), .onEdited = start}},
         {"ofRmtypes", nullptr, of.ofRmtypes},
         {"dateEnd", "end_date", of.end,
          FieldRules{.check = required("end_date_not_null"), .rangeBegin = {"dateBegin"}}},
         {"ofRatecodes", nullptr, of.ofRatecodes},
         {"rmtypes", "rates_room_types", of.rmtypes, of.needsRmtypes()},
         {"ratecodes", "allotment_codes", of.ratecodes, of.needsRatecodes()},
         {"", "allotment_rooms", rooms, FieldRules{.wide = true, .innerForm = rooms->fields}}},
        [=, this](const QVariantMap &typed, const CompletionHandler &saved) {
            // Shows the new allotment.
            const auto showResult = [this, shown, typed] {
                for (const auto &field : shown.keys())
                    days->searchBar->fields->set(field.toLatin1(), typed[field]);
                refresh();
            };
            const auto send = [=] {
                saveAllotment({typed, of.rmtypes->selectedItems(), of.ratecodes->selectedItems()},
                              of.ofHotel->isChecked(), of.ofRmtypes->isChecked(), of.ofRatecodes->isChecked(),
                              saved.after(showResult));
            };
            std::array<QString, 7> roomCounts;
            for (size_t day = 0; day < roomCounts.size(); ++day)
                roomCounts[day] = typed[weekdays[day]].toString();
            if (hasZeroValue(roomCounts, typed["dateBegin"].toDateTime(), typed["dateEnd"].toDateTime()))
                TheAlert::confirmDefaultNo(Language::text("online_none_question"), {saved.owner(), send});
            else
                send();
        },
        2);
    dialog->fields->show(shown);
    start();
    dialog->open(done);
}
