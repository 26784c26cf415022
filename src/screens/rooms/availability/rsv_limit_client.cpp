#include "screens/rooms/availability/rsv_limit_client.h"

#include "app/records/selected_row_actions.h"
#include "base/date_utils.h"
#include "hotel/rate/rate.h"
#include "hotel/room/room_inventory_service.h"
#include "hotel/staff/session.h"
#include "hotel/system/code_service.h"
#include "screens/rooms/availability/edit_room_over_quan_wnd.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_field.h"
#include "ui/dates/weekday_check_boxes.h"
#include "ui/fields/amount_inputs.h"
#include "ui/forms/form_dialog.h"

#include <QLabel>

namespace {

// The server uses this record for searching limits, and also for saving and deleting them.
RsvLimitQueryDto rowToOverbookingLimit(const QVariant &row)
{
    RsvLimitQueryDto limit;
    limit.startDate = limit.endDate = value(row, "occ_date").toDateTime();
    limit.day = WeekdayCheckBoxes::serverWeekdayNumberOfDate(limit.startDate.date());
    limit.roomType = value(row, "rmtype").toString();
    limit.roomClass = value(row, "rmclass").toString();
    limit.overBookingNum = value(row, "overbook_num").toString();
    return limit;
}

RsvLimitQueryDto createNewLimit()
{
    RsvLimitQueryDto limit;
    limit.startDate = limit.endDate = DateUtils::bizDate;
    limit.day = WeekdayCheckBoxes::everyDayValue;
    return limit;
}

auto *createRoomTypeInput()
{
    return new SuggestDataInput(SuggestCodeDescript, createServerListSource("list_rmtype_f"));
}

QList<FormField> createPeriodAndRoomTypeFields(SuggestDataInput *type)
{
    // A typed code isn't enough, because the room class is taken from the selected record.
    const auto isRoomTypeSelected = [type] { return type->selectedItem().isValid(); };
    return {{"startDate", "begin_date", new DateField, FieldRules{.check = required("begin_date_not_null")}},
            {"endDate", "end_date", new DateField,
             FieldRules{.check = required("end_date_not_null"), .rangeStartField = {"startDate"}}},
            {"roomType", "room_type", type,
             FieldRules{.check = errorUnless("choise_house_type", isRoomTypeSelected), .takesWholeRow = true}},
            {"day", "week_k", new WeekdayCheckBoxes,
             FieldRules{.check = required("wjb_selectweed"), .takesWholeRow = true}}};
}

} // namespace

RsvLimitClient::RsvLimitClient()
{
    setRefreshButtonEnabled(true);
    auto *weekdayFilterBoxes = new WeekdayCheckBoxes;
    weekdayFilterBoxes->setValue(WeekdayCheckBoxes::everyDayValue); // at first, the list contains all weekdays
    const auto fetchLimits = [this](const ListQuery &query, const Callback<Container> &show) {
        auto searchCriteria = query.record<RsvLimitQueryDto>();
        // If nothing is selected, the server expects an empty text instead of null.
        for (auto *field : {&searchCriteria.roomType, &searchCriteria.day})
            if (field->isNull())
                *field = "";
        const QString alwaysEmpty = ""; // the server requires this argument, but its meaning isn't known
        RoomFacadeService::findRsvLimitsByRsvLimitQueryDto(searchCriteria, listDefinitionId, query.page, alwaysEmpty,
                                                           show);
    };
    limitListView = new ListView({.source = fetchLimits,
                                  .columns = {{"occ_date", "date", 135, GridColumn::Text, "YYYY-MM-DD EEE"},
                                              {"rmtype", "rmtype_gridColumn_vy_super_res_set", 120},
                                              {"roomNoNum", "roomNum_gridColumn_vy_super_res_set", 90},
                                              {"overbook_num", "super_res_vy_super_res_set", 110},
                                              {"percent", "percent_vy_super_res_set", 90}},
                                  .search = {{"room_type", createRoomTypeInput(), "roomType"},
                                             {"date", new DateField, "startDate"},
                                             {"to",
                                              new DateField,
                                              "endDate",
                                              {.rangeStartField = {.field = "startDate", .disablesDaysAfterEnd = true},
                                               .isBesidePreviousField = true}},
                                             {"week_k", weekdayFilterBoxes, "day", {.takesWholeRow = true}}},
                                  .pageSize = 20});
    const auto noRowSelectedError = [](const QVariant &limit) {
        return limit.isValid() ? "" : "comm_select_one_recond";
    };
    auto *actions = new SelectedRowActions(
        limitListView,
        {{.caption = "add_label",
          .icon = "add",
          .permission = "rsv!setob",
          .execute = [this](const CompletionHandler &done) { openOverbookingLimitForm(createNewLimit(), done); }},
         {.caption = "modify_label",
          .icon = "edit",
          .permission = "rsv!setob",
          .refusalReason = noRowSelectedError,
          .execute =
              [this](const QVariant &row, const CompletionHandler &done) {
                  openOverbookingLimitForm(rowToOverbookingLimit(row), done);
              }},
         {.caption = "delete_label",
          .icon = "delete",
          .permission = "rsv!setob",
          .refusalReason = noRowSelectedError,
          .execute =
              [this](const QVariant &row, const CompletionHandler &done) {
                  openOverbookingLimitRemovalForm(rowToOverbookingLimit(row), done);
              }},
         {.caption = "super_res_set", // "Overbooking settings"
          .icon = "settings",
          .permission = "rsv!setob!comset",
          .execute = [](const CompletionHandler &done) { (new EditRoomOverQuanWnd)->open(done); }},
         createReturnToHomeScreenAction()},
        "modify_label"); // also runs when the user double-clicks a row or presses Enter
    Column{new ActionBar(actions), {limitListView, 1}}.attachTo(this);
}

void RsvLimitClient::opened()
{
    limitListView->grid->setFocus();
    refresh();
}

void RsvLimitClient::refresh()
{
    // The requests for the limits need the id of the list's definition, which is fetched only once.
    if (listDefinitionId.hasValue())
        return limitListView->reload();
    const auto applyDefinitionAndSearch = [this](const std::optional<SysListMeta> &definition) {
        if (!definition)
            return; // the list stays empty until the next refresh
        listDefinitionId = definition->id;
        limitListView->setPageSize(definition->pageSize);
        limitListView->search();
    };
    CodeFacadeService::getSysListMetaByCode("rsv_limit", {contextWhileOpen(), applyDefinitionAndSearch});
}

void RsvLimitClient::openOverbookingLimitForm(const RsvLimitQueryDto &limit, const CompletionHandler &done)
{
    auto *roomTypeInput = createRoomTypeInput();
    auto *overbookedRoomsInput = new NumericTextinput({.floatFigure = 0});
    auto *roomCountLabel = new QLabel, *percentLabel = new QLabel;
    const auto updatePercent = [=] {
        const auto roomQuantity = value(roomTypeInput->selectedItem(), "quantity");
        roomCountLabel->setText(valueToText(roomQuantity));
        percentLabel->setText(EditRoomOverQuanWnd::percent(overbookedRoomsInput->value(), roomQuantity.toDouble()));
    };
    connect(overbookedRoomsInput, &NumericTextinput::valueChanged, percentLabel, updatePercent);
    connect(roomTypeInput, &SuggestDataInput::selectedItemChanged, percentLabel, updatePercent);
    const auto validateRoomCount = [](const QVariant &rooms) {
        const bool isValid = rooms.toDouble() >= 0; // false for NaN, the value of a text that isn't a number
        return QString(isValid ? "" : "overbooking_number_missing");
    };
    auto limitFields = createPeriodAndRoomTypeFields(roomTypeInput);
    limitFields << FormField{{}, "roomNum_gridColumn_vy_super_res_set", roomCountLabel, {.takesWholeRow = true}}
                << FormField{"overBookingNum",
                             "super_res",
                             overbookedRoomsInput,
                             {.check = validateRoomCount, .emptyError = "overbooking_number_missing"}}
                << FormField{{}, "percent", percentLabel};
    const auto saveLimit = [roomTypeInput](RsvLimitQueryDto enteredLimit, const CompletionHandler &saved) {
        enteredLimit.roomClass = value(roomTypeInput->selectedItem(), "rmclass").toString();
        const auto updateAvailability = [roomType = enteredLimit.roomType, saved] {
            RoomFacadeService::updateRsvLimitToRsvRmtypeTotal(roomType); // a single code needs no comma after it
            saved(); // at once, because this screen doesn't show the availability
        };
        // The availability is also updated if the user has left the screen meanwhile.
        RoomFacadeService::saveOrUpdateRsvLimits(enteredLimit, {UserManager::sessionContext(), updateAvailability});
    };
    auto *dialog = new FormDialog("availability_limits", limit, limitFields, saveLimit, TwoFieldsPerLine);
    dialog->open(done);
}

void RsvLimitClient::openOverbookingLimitRemovalForm(const RsvLimitQueryDto &limit, const CompletionHandler &done)
{
    const auto removeLimits = [](const RsvLimitQueryDto &limitsToDelete, const CompletionHandler &deleted) {
        RoomFacadeService::deleteRsvLimits(limitsToDelete, deleted);
    };
    auto *dialog = new FormDialog("qod_delete_beyondresrv", limit, createPeriodAndRoomTypeFields(createRoomTypeInput()),
                                  removeLimits, TwoFieldsPerLine);
    dialog->open(done);
}
