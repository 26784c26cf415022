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

enum Department { FrontDesk, Housekeeping }; // in the order of responsibleDepartmentButtons
enum Cleanliness { DirtyRoom, CleanRoom };   // in the order of newCleanlinessButtons

constexpr const char *endEqualsBeginError = "begin_date_no_e_end_date",
                     *endBeforeBeginError = "begin_date_no_q_end_date";

// Returns an error unless the room is out of use for at least one night.
QString endDateError(const QVariant &end, const FieldTable &fields)
{
    if (end.isNull())
        return "end_date_not_null";
    return end == fields.value("begin") ? endEqualsBeginError : "";
}

} // namespace

RoomStateChangePanel::RoomStateChangePanel(const FindRoomByTypedNumber &findRoom)
    : findRoomByTypedNumberCallback(findRoom)
    , reasonInput(new SuggestDataInput(SuggestDescReason,
                                       [this](const SuggestedRecordsCallback &answer) { fetchReasons(answer); }))
    , responsibleDepartmentButtons(new SingleChoiceButtonBar({"board_by_desk", "board_by_housekeeping"}))
    , housekeeperRow(new QWidget)
    , periodRow(new QWidget)
    , reasonRow(new QWidget)
{
    auto *housekeeperInput = new SuggestDataInput(SuggestUserList, fetchHousekeepers);
    auto *newCleanlinessButtons = new SingleChoiceButtonBar({"dirty_house", "clean_house"});
    auto *firstDayField = new DateField, *endDayField = new DateField;
    auto *remarkInput = new QLineEdit;
    const auto isPeriodShown = [this] { return requiresInput(RoomStateCommand::Period); };
    const auto isReasonShown = [this] { return requiresReason(); };
    const auto setDefaultEndDate = [=, this] {
        if (!isEndDateEdited)
            fields->set("end", firstDayField->selectedDate().addDays(1));
    };
    // The fields have no captions here, because the rows below contain them.
    fields = new FieldTable(
        this,
        {{"rooms", noCaption, roomNumbersInput,
          FieldRules{.check = errorUnless("input_u_want_modify_house_mark",
                                          [this] { return !enteredRoomNumbers().isEmpty(); })}},
         {"housekeeper", noCaption, housekeeperInput,
          FieldRules{.unknownCodeError = "house_selKeeper", .isShown = [this] { return requiresHousekeeper(); }}},
         {"cleanliness", noCaption, newCleanlinessButtons,
          FieldRules{.isShown = [this] { return requiresInput(RoomStateCommand::NextState); }}},
         {"begin", noCaption, firstDayField,
          FieldRules{
              .check = required("begin_date_not_null"), .onEdited = setDefaultEndDate, .isShown = isPeriodShown}},
         {"end", noCaption, endDayField,
          FieldRules{.check = endDateError,
                     .rangeStartField = {"begin", endBeforeBeginError},
                     .onEdited = [this] { isEndDateEdited = true; },
                     .isShown = isPeriodShown}},
         {"department", noCaption, responsibleDepartmentButtons,
          FieldRules{.isShown = [this] { return requiresInput(RoomStateCommand::Reason); }}},
         {"reason", noCaption, reasonInput,
          FieldRules{
              .check = required("reason_not_null"), .unknownCodeError = "select_reason_vi", .isShown = isReasonShown}},
         {"remark", noCaption, remarkInput, FieldRules{.isShown = isReasonShown}}});
    Row{noMargin, "board_housekeeper", {housekeeperInput, 1}}.attachTo(housekeeperRow);
    Row{noMargin, "board_out_from", firstDayField, "board_out_until", endDayField}.attachTo(periodRow);
    Row{noMargin, responsibleDepartmentButtons, "board_reason", {reasonInput, 1}, "board_remark", {remarkInput, 1}}
        .attachTo(reasonRow);
    Column{Row{noMargin, captionLabel, {roomNumbersInput, 1}, {housekeeperRow, 1}, newCleanlinessButtons, ok, cancel},
           Row{noMargin, periodRow, {reasonRow, 1}}}
        .attachTo(this);
    // The list of selected rooms is one modified field. On its own, it doesn't count as unsaved input.
    new UnsavedChanges(this, {.isModified = [this] { return isVisible() && fields->countModifiedFields() > 1; },
                              .discard = [this] { Q_EMIT cancelled(); }});
    // The remark is the last field, so Enter confirms the change.
    connect(remarkInput, &QLineEdit::returnPressed, ok, &QPushButton::click);
    connect(roomNumbersInput, &QLineEdit::textEdited, this, [this] { Q_EMIT roomNumbersEdited(enteredRoomNumbers()); });
    connect(responsibleDepartmentButtons, &SingleChoiceButtonBar::changedByUser, reasonInput, [this] {
        reasonInput->setText({});
        reasonInput->invalidateSuggestedRecords();
    });
}

bool RoomStateChangePanel::requiresInput(RoomStateCommand::RequiredInput input) const
{
    return currentChange && currentChange->requiredInput == input;
}

bool RoomStateChangePanel::requiresHousekeeper() const
{
    return requiresInput(RoomStateCommand::Housekeeper) && isOptionOn("house", "is_house_keeping");
}

// A reason is also needed if the room is closed for a period.
bool RoomStateChangePanel::requiresReason() const
{
    return requiresInput(RoomStateCommand::Period) || requiresInput(RoomStateCommand::Reason);
}

void RoomStateChangePanel::fetchReasons(const SuggestedRecordsCallback &answer) const
{
    if (currentChange->requiredInput == RoomStateCommand::Reason)
        fetchTemporaryStateReasons(answer);
    else
        answer(listClosureReasons());
}

// A temporary state marks a room with a reason, such as "Kept for a VIP". The workstation has no copy of these reasons.
void RoomStateChangePanel::fetchTemporaryStateReasons(const SuggestedRecordsCallback &answer) const
{
    // The codes of departments are "F" and "G" for the front desk, and "H" for housekeeping.
    const bool isFrontDesk = responsibleDepartmentButtons->selectedIndex() == FrontDesk;
    const QString departmentCondition =
        isFrontDesk ? " and (belong_dept = 'F' or belong_dept = 'G') " : " and belong_dept = 'H'";
    // "1 = 1" is always true. The condition for the department follows it.
    const auto query = bindSqlValues(
        u"SELECT code,descript,descript_en descriptEn from code_room_tmp where hotel_group_id = ? and hotel_id = ? and "
        u"1 = 1 ",
        {UserManager::getHotelGroupId().toDouble(), UserManager::getHotelId().toDouble()});
    FCommonFacadeService::listBySql(query + departmentCondition, answer);
}

QVariantList RoomStateChangePanel::listClosureReasons() const
{
    const QString category = RoomChanges::closureKind(*currentChange);
    QVariantList reasons;
    for (const auto &reason : LocalDBUtil::getCodeReason())
        if (reason.codeCategory == category)
            reasons << QVariant::fromValue(reason);
    return reasons;
}

// Splits the entered text into room numbers. They are separated by commas or blanks.
QStringList RoomStateChangePanel::enteredRoomNumbers() const
{
    QStringList numbers;
    const QRegularExpression westernOrChineseComma("[,，]");
    for (const auto &part : roomNumbersInput->text().split(westernOrChineseComma)) {
        auto words = part.simplified().split(u' ', Qt::SkipEmptyParts);
        while (!words.isEmpty())
            numbers << takeFirstRoomNumber(words);
    }
    numbers.removeDuplicates();
    return numbers;
}

// Removes the first room number from `words` and returns it. Because a room number can contain blanks, such as
// "VILLA 2", this is the longest text that is the number of a room. If there is none, it is the first word.
QString RoomStateChangePanel::takeFirstRoomNumber(QStringList &words) const
{
    for (auto wordCount = words.size(); wordCount > 0; --wordCount) {
        const auto room = findRoomByTypedNumberCallback(words.first(wordCount).join(u' '));
        if (room.isEmpty())
            continue;
        words.remove(0, wordCount);
        return room;
    }
    return words.takeFirst();
}

void RoomStateChangePanel::openForChange(const RoomStateCommand &newChange)
{
    currentChange = &newChange;
    ::setText(captionLabel, currentChange->roomListCaptionTextKey);
    for (auto *input : findChildren<SuggestDataInput *>())
        input->invalidateSuggestedRecords(); // the reasons depend on the change
    const auto today = DateUtils::serverTime().date();
    for (auto *day : findChildren<DateField *>())
        day->selectableRange = {today, today.addYears(1)};
    fields->clearErrors();
    isEndDateEdited = false;
    fields->show(QVariantMap{{"begin", today.startOfDay()}, {"end", today.addDays(1).startOfDay()}});
    // The fields hide themselves, but not the captions beside them.
    housekeeperRow->setVisible(requiresHousekeeper());
    periodRow->setVisible(requiresInput(RoomStateCommand::Period));
    reasonRow->setVisible(requiresReason());
    show();
}

// Called when the user presses Enter on the room board.
void RoomStateChangePanel::continueAfterRoomSelection()
{
    const bool isReasonMissing = reasonInput->isVisible() && reasonInput->text().isEmpty();
    if (!isReasonMissing)
        return pressOkButton();
    // Shows a hint instead of an error. An error would discard the keys that the user is already typing for this field.
    reasonInput->setFocus(Qt::TabFocusReason);
    showFieldHint(reasonInput, Language::text("reason_not_null"));
}

void RoomStateChangePanel::applyActionToSelectedRooms()
{
    const auto reportConfirmedChange = [this] {
        const bool isCleanSelected = fields->value("cleanliness").toInt() == CleanRoom;
        Q_EMIT confirmed(enteredRoomNumbers(),
                         {.cleanedBy = fields->text("housekeeper"),
                          .reason = fields->text("reason"),
                          .remark = fields->text("remark"),
                          .stateAfterTemporaryState = isCleanSelected ? RoomSta::CLEAN : RoomSta::DIRTY,
                          .begin = fields->value("begin").toDate(),
                          .end = fields->value("end").toDate()});
    };
    FieldTable::submit({fields}, {this, reportConfirmedChange});
}
