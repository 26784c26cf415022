#include "screens/rooms/board/room_state_change_panel.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "hotel/housekeeping/housekeepers.h"
#include "hotel/staff/session.h"
#include "local/codes/code_lists.h"
#include "local/options.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_field.h"
#include "ui/forms/field_error.h"
#include "ui/forms/field_table.h"
#include "ui/forms/layout.h"
#include "ui/forms/single_choice_button_bar.h"
#include "ui/forms/unsaved_changes.h"
#include "ui/theme/theme.h"

#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRegularExpression>

namespace {

// Returns an error unless the room is out of use for at least one night.
QString endDateError(const QVariant &end, const FieldTable &fields)
{
    if (end.isNull())
        return "end_date_not_null";
    return end == fields.value("begin") ? "begin_date_no_e_end_date" : "";
}

} // namespace

RoomStateChangePanel::RoomStateChangePanel(const FindRoomByTypedNumber &findRoom)
    : findRoomByTypedNumberCallback(findRoom)
    , reasonInput(new SuggestDataInput(
          SuggestDescReason,
          [this](const SuggestedRecordsCallback &answer) {
              if (currentChange->requiredInput == RoomStateCommand::Reason) {
                  const bool isFrontDesk = responsibleDepartmentButtons->selectedIndex() == 0;
                  const QString departmentCondition =
                      isFrontDesk ? " and (belong_dept = 'F' or belong_dept = 'G') " : " and belong_dept = 'H'";
                  return FCommonFacadeService::listBySql(
                      bindSqlValues(
                          u"SELECT code,descript,descript_en descriptEn from code_room_tmp where hotel_group_id = ? "
                          u"and hotel_id = ? and 1 = 1 ",
                          {UserManager::getHotelGroupId().toDouble(), UserManager::getHotelId().toDouble()}) +
                          departmentCondition,
                      answer);
              }
              const QString category = RoomChanges::closureKind(*currentChange);
              QVariantList rows;
              for (const auto &row : LocalDBUtil::getCodeReason())
                  if (row.codeCategory == category)
                      rows << QVariant::fromValue(row);
              answer(rows);
          }))
    , responsibleDepartmentButtons(new SingleChoiceButtonBar({"board_by_desk", "board_by_housekeeping"}))
    , housekeeperRow(new QWidget)
    , periodRow(new QWidget)
    , reasonRow(new QWidget)
{
    auto *housekeeperInput = new SuggestDataInput(SuggestUserList, fetchHousekeepers);
    auto *newCleanlinessButtons = new SingleChoiceButtonBar({"dirty_house", "clean_house"});
    auto *firstDayField = new DateField, *endDayField = new DateField;
    auto *remarkInput = new QLineEdit;
    const auto requiresInputOfKind = [this](RoomStateCommand::RequiredInput input) {
        return currentChange && currentChange->requiredInput == input;
    };
    const auto requiresPeriod = [requiresInputOfKind] { return requiresInputOfKind(RoomStateCommand::Period); };
    const auto requiresReason = [requiresInputOfKind] {
        return requiresInputOfKind(RoomStateCommand::Period) || requiresInputOfKind(RoomStateCommand::Reason);
    };
    fields = new FieldTable(
        this,
        {{"rooms", nullptr, roomNumbersInput,
          FieldRules{
              .check = required("input_u_want_modify_house_mark", [this] { return !enteredRoomNumbers().isEmpty(); })}},
         {"housekeeper", nullptr, housekeeperInput,
          FieldRules{.unknownCodeError = "house_selKeeper",
                     .isShown =
                         [requiresInputOfKind] {
                             return requiresInputOfKind(RoomStateCommand::Housekeeper) &&
                                    isOptionOn("house", "is_house_keeping");
                         }}},
         {"target", nullptr, newCleanlinessButtons,
          FieldRules{.isShown = [requiresInputOfKind] { return requiresInputOfKind(RoomStateCommand::NextState); }}},
         {"begin", nullptr, firstDayField,
          FieldRules{.check = required("begin_date_not_null"),
                     .onEdited =
                         [=, this] {
                             if (!isEndDateEdited)
                                 fields->set("end", firstDayField->selectedDate().addDays(1));
                         },
                     .isShown = requiresPeriod}},
         {"end", nullptr, endDayField,
          FieldRules{.check = endDateError,
                     .rangeStartField = {"begin", "begin_date_no_q_end_date"},
                     .onEdited = [this] { isEndDateEdited = true; },
                     .isShown = requiresPeriod}},
         {"department", nullptr, responsibleDepartmentButtons,
          FieldRules{.isShown = [requiresInputOfKind] { return requiresInputOfKind(RoomStateCommand::Reason); }}},
         {"reason", nullptr, reasonInput,
          FieldRules{
              .check = required("reason_not_null"), .unknownCodeError = "select_reason_vi", .isShown = requiresReason}},
         {"remark", nullptr, remarkInput, FieldRules{.isShown = requiresReason}}});
    Row{noMargin, "board_housekeeper", {housekeeperInput, 1}}.attachTo(housekeeperRow);
    Row{noMargin, "board_out_from", firstDayField, "board_out_until", endDayField}.attachTo(periodRow);
    Row{noMargin, responsibleDepartmentButtons, "board_reason", {reasonInput, 1}, "board_remark", {remarkInput, 1}}
        .attachTo(reasonRow);
    Column{Row{noMargin, captionLabel, {roomNumbersInput, 1}, {housekeeperRow, 1}, newCleanlinessButtons, ok, cancel},
           Row{noMargin, periodRow, {reasonRow, 1}}}
        .attachTo(this);
    // Selected rooms alone don't count as unsaved input.
    new UnsavedChanges(this, {.isModified = [this] { return isVisible() && fields->countModifiedFields() > 1; },
                              .discard = [this] { Q_EMIT cancelled(); }});
    connect(remarkInput, &QLineEdit::returnPressed, ok,
            &QPushButton::click); // this is the last field, so Enter confirms the change
    connect(roomNumbersInput, &QLineEdit::textEdited, this, [this] { Q_EMIT roomNumbersEdited(enteredRoomNumbers()); });
    connect(responsibleDepartmentButtons, &SingleChoiceButtonBar::changedByUser, reasonInput, [this] {
        reasonInput->setText({});
        reasonInput->invalidateSuggestedRecords();
    });
}

// Splits the entered text into room numbers. A blank may separate two numbers or be part of one.
QStringList RoomStateChangePanel::enteredRoomNumbers() const
{
    QStringList numbers;
    for (const auto &part : roomNumbersInput->text().split(QRegularExpression("[,，]")))
        for (auto words = part.simplified().split(u' ', Qt::SkipEmptyParts); !words.isEmpty();) {
            auto wordCount = words.size();
            auto room = findRoomByTypedNumberCallback(words.join(u' '));
            while (room.isEmpty() && wordCount > 1) {
                --wordCount;
                room = findRoomByTypedNumberCallback(words.first(wordCount).join(u' '));
            }
            numbers << (room.isEmpty() ? words.first() : room);
            words.remove(0, wordCount);
        }
    numbers.removeDuplicates();
    return numbers;
}

void RoomStateChangePanel::openForChange(const RoomStateCommand &newChange)
{
    currentChange = &newChange;
    ::setText(captionLabel, currentChange->roomListCaptionTextKey);
    for (auto *input : findChildren<SuggestDataInput *>())
        input->invalidateSuggestedRecords();
    const auto today = DateUtils::serverTime().date();
    for (auto *day : findChildren<DateField *>())
        day->selectableRange = {today, today.addYears(1)};
    fields->clearErrors();
    isEndDateEdited = false;
    fields->show(QVariantMap{{"begin", today.startOfDay()}, {"end", today.addDays(1).startOfDay()}});
    housekeeperRow->setVisible(currentChange->requiredInput == RoomStateCommand::Housekeeper &&
                               isOptionOn("house", "is_house_keeping"));
    periodRow->setVisible(currentChange->requiredInput == RoomStateCommand::Period);
    reasonRow->setVisible(currentChange->requiredInput == RoomStateCommand::Period ||
                          currentChange->requiredInput == RoomStateCommand::Reason);
    show();
}

void RoomStateChangePanel::confirmSelectedRooms()
{
    if (!reasonInput->isVisible() || !reasonInput->text().isEmpty())
        return pressOkButton();
    // Shows a hint instead of an error. An error would discard the keys that the user is already typing for this field.
    reasonInput->setFocus(Qt::TabFocusReason);
    showFieldHint(reasonInput, Language::text("reason_not_null"));
}

void RoomStateChangePanel::applyActionToSelectedRooms()
{
    FieldTable::submit({fields}, {this, [this] {
                                      const bool isCleanSelected = fields->value("target") == 1;
                                      const QString nextState = isCleanSelected ? RoomSta::CLEAN : RoomSta::DIRTY;
                                      Q_EMIT confirmed(enteredRoomNumbers(), {.cleanedBy = fields->text("housekeeper"),
                                                                              .reason = fields->text("reason"),
                                                                              .remark = fields->text("remark"),
                                                                              .stateAfterTemporaryState = nextState,
                                                                              .begin = fields->value("begin").toDate(),
                                                                              .end = fields->value("end").toDate()});
                                  }});
}
