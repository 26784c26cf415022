#include "screens/rooms/change_panel.h"

#include "base/date_utils.h"
#include "hotel/calls/sql.h"
#include "hotel/staff/session.h"
#include "hotel/system/common_service.h"
#include "local/codes/code_lists.h"
#include "local/options.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_field.h"
#include "ui/forms/button_bar.h"
#include "ui/forms/form.h"
#include "ui/forms/layout.h"
#include "ui/theme/theme.h"

#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRegularExpression>

namespace {

// Who keeps house works in a department and, in some hotels, in a job of it: "HK|CLEANER".
void listHousekeepers(const SuggestAnswer &answer)
{
    SysOptionFacadeService::findSysOptionByCatalogItem2(
        "house", "keepingWaiterDept", {},
        {UserManager::whileLoggedIn(), [answer](const auto &option) {
             const auto place = option ? option->setValue : QString();
             const auto department = place.section(u'|', 0, 0), job = place.section(u'|', 1, 1);
             QStringList conditions{" 1=1 "};
             if (!department.isEmpty())
                 conditions << sqlText(u"dept_code = ?", {department});
             if (!job.isEmpty())
                 conditions << sqlText(u"job = ?", {job});
             FCommonFacadeService::listBySyslistMeta({}, "list_user_f", conditions.join(" AND "), answer);
         }});
}

} // namespace

ChangePanel::ChangePanel()
    : caption(new QLabel)
    , rooms(new QLineEdit)
    , remark(new QLineEdit)
    , housekeeper(new SuggestDataInput(SuggestUserList, listHousekeepers))
    , reason(new SuggestDataInput(
          SuggestDescReason,
          [this](const SuggestAnswer &answer) {
              if (change->asks == RoomChange::Reason) {
                  const QString whose = department->selectedIndex() == 0
                                            ? " and (belong_dept = 'F' or belong_dept = 'G') "
                                            : " and belong_dept = 'H'";
                  return FCommonFacadeService::listBySql(
                      sqlText(
                          u"SELECT code,descript,descript_en descriptEn from code_room_tmp where hotel_group_id = ? "
                          u"and hotel_id = ? and 1 = 1 ",
                          {UserManager::getHotelGroupId().toDouble(), UserManager::getHotelId().toDouble()}) +
                          whose,
                      answer);
              }
              const QString category = change->mode == QByteArrayView("O") ? "OOO" : "OS";
              QVariantList rows;
              for (const auto &row : LocalDBUtil::getCodeReason())
                  if (row.codeCategory == category)
                      rows << QVariant::fromValue(row);
              answer(rows);
          }))
    , department(new ButtonBar({"board_by_desk", "board_by_housekeeping"}))
    , target(new ButtonBar({"dirty_house", "clean_house"}))
    , startDate(new DateField)
    , endDate(new DateField)
    , cleaner(new QWidget)
    , period(new QWidget)
    , why(new QWidget)
{
    setLook(this, "band");
    setLook(caption, "title");
    auto *ok = pushButton("okLabel", this, [this] { confirm(); });
    auto *cancel = pushButton("cancelLabel", this, [this] { Q_EMIT cancelled(); });
    setDefaultButton(ok);
    setPlaceholder(rooms, "board_press_rooms");
    Row{noMargin, "board_housekeeper", {housekeeper, 1}}.attachTo(cleaner);
    Row{noMargin, "board_out_from", startDate, "board_out_until", endDate}.attachTo(period);
    Row{noMargin, department, "board_reason", {reason, 1}, "board_remark", {remark, 1}}.attachTo(why);
    Column{Row{noMargin, caption, {rooms, 1}, {cleaner, 1}, target, ok, cancel}, Row{noMargin, period, {why, 1}}}
        .attachTo(this);
    connect(startDate, &DropField::changed, this,
            [this] { endDate->setSelectedDate(startDate->selectedDate().addDays(1)); });
    connect(department, &ButtonBar::changed, reason, [this] {
        reason->setText({});
        reason->forgetSuggestDatas();
    });
}

void ChangePanel::begin(const RoomChange &newChange)
{
    change = &newChange;
    ::setText(caption, change->caption);
    rooms->clear();
    remark->clear();
    for (auto *field : {housekeeper, reason}) {
        field->setText({});
        field->forgetSuggestDatas();
        acceptField(field);
    }
    department->setSelectedIndex(0);
    target->setSelectedIndex(0);
    const auto today = DateUtils::serverTime().date();
    for (auto *field : {startDate, endDate})
        field->selectableRange = {today, today.addYears(1)};
    startDate->setSelectedDate(today.startOfDay());
    endDate->setSelectedDate(today.addDays(1).startOfDay());
    cleaner->setVisible(change->asks == RoomChange::Housekeeper && isOn("house", "is_house_keeping"));
    target->setVisible(change->asks == RoomChange::Target);
    period->setVisible(change->asks == RoomChange::Period);
    department->setVisible(change->asks == RoomChange::Reason);
    why->setVisible(change->asks == RoomChange::Period || change->asks == RoomChange::Reason);
    show();
}

void ChangePanel::showRooms(const QStringList &picked)
{
    rooms->setText(picked.join(u','));
    acceptField(rooms);
}

void ChangePanel::confirm()
{
    auto numbers = rooms->text().split(QRegularExpression("[,，\\s]+"), Qt::SkipEmptyParts);
    numbers.removeDuplicates();
    const auto from = startDate->selectedDate().date(), until = endDate->selectedDate().date();
    const bool asksPeriod = change->asks == RoomChange::Period;
    const bool asksReason = asksPeriod || change->asks == RoomChange::Reason;
    const bool isTemporary = change->asks == RoomChange::Reason;
    if (!checkFields({
            {rooms, !numbers.isEmpty(), "input_u_want_modify_house_mark"},
            {startDate, !asksPeriod || from.isValid(), "begin_date_not_null"},
            {endDate, !asksPeriod || until.isValid(), "end_date_not_null"},
            {endDate, !asksPeriod || from <= until, "begin_date_no_q_end_date"},
            {endDate, !asksPeriod || from != until, "begin_date_no_e_end_date"},
            {reason, !asksReason || !reason->text().isEmpty(), isTemporary ? "choise_reason" : "reason_not_null"},
            {reason, !asksReason || reason->isKnown(), isTemporary ? "choise_reason_vi" : "select_reason_vi"},
            {housekeeper, housekeeper->isKnown(), "house_selKeeper"},
        }))
        return;
    Q_EMIT confirmed(numbers, {.housekeeper = housekeeper->text(),
                               .reason = reason->text(),
                               .remark = remark->text(),
                               .target = target->selectedIndex() == 0 ? "D" : "R",
                               .begin = from,
                               .end = until});
}
