#include "screens/rooms/board/change_panel.h"

#include "base/date_utils.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "hotel/housekeeping/housekeepers.h"
#include "hotel/staff/session.h"
#include "local/codes/code_lists.h"
#include "local/options.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_field.h"
#include "ui/forms/button_bar.h"
#include "ui/forms/draft.h"
#include "ui/forms/field_table.h"
#include "ui/forms/layout.h"
#include "ui/theme/theme.h"

#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRegularExpression>

namespace {

// A room that is out of use is so for a night at least.
QString faultOfEnd(const QVariant &end, const FieldTable &fields)
{
    return end.isNull() ? "end_date_not_null" : end == fields.value("begin") ? "begin_date_no_e_end_date" : "";
}

} // namespace

ChangePanel::ChangePanel(const FindRoom &findRoom)
    : findRoom(findRoom)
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
    , cleaner(new QWidget)
    , period(new QWidget)
    , why(new QWidget)
{
    auto *housekeeper = new SuggestDataInput(SuggestUserList, listHousekeepers);
    auto *target = new ButtonBar({"dirty_house", "clean_house"});
    auto *begin = new DateField, *end = new DateField;
    auto *remark = new QLineEdit;
    const auto asks = [this](RoomChange::Asks what) { return change && change->asks == what; };
    const auto asksPeriod = [asks] { return asks(RoomChange::Period); };
    const auto asksReason = [asks] { return asks(RoomChange::Period) || asks(RoomChange::Reason); };
    fields = new FieldTable(
        this,
        {{"rooms", nullptr, rooms,
          FieldRules{.check = required("input_u_want_modify_house_mark", [this] { return !numbers().isEmpty(); })}},
         {"housekeeper", nullptr, housekeeper,
          FieldRules{.unknown = "house_selKeeper",
                     .shows = [asks] { return asks(RoomChange::Housekeeper) && isOn("house", "is_house_keeping"); }}},
         {"target", nullptr, target, FieldRules{.shows = [asks] { return asks(RoomChange::Target); }}},
         {"begin", nullptr, begin,
          FieldRules{.check = required("begin_date_not_null"),
                     .edited =
                         [=, this] {
                             if (!isEndChosen)
                                 fields->set("end", begin->selectedDate().addDays(1));
                         },
                     .shows = asksPeriod}},
         {"end", nullptr, end,
          FieldRules{.check = faultOfEnd,
                     .from = {"begin", "begin_date_no_q_end_date"},
                     .edited = [this] { isEndChosen = true; },
                     .shows = asksPeriod}},
         {"department", nullptr, department, FieldRules{.shows = [asks] { return asks(RoomChange::Reason); }}},
         {"reason", nullptr, reason,
          FieldRules{.check = required("reason_not_null"), .unknown = "select_reason_vi", .shows = asksReason}},
         {"remark", nullptr, remark, FieldRules{.shows = asksReason}}});
    Row{noMargin, "board_housekeeper", {housekeeper, 1}}.attachTo(cleaner);
    Row{noMargin, "board_out_from", begin, "board_out_until", end}.attachTo(period);
    Row{noMargin, department, "board_reason", {reason, 1}, "board_remark", {remark, 1}}.attachTo(why);
    Column{Row{noMargin, caption, {rooms, 1}, {cleaner, 1}, target, ok, cancel}, Row{noMargin, period, {why, 1}}}
        .attachTo(this);
    // Rooms alone are picked again at once.
    new Draft(this, {.isTyped = [this] { return isVisible() && fields->countTyped() > 1; },
                     .giveUp = [this] { Q_EMIT cancelled(); }});
    connect(remark, &QLineEdit::returnPressed, ok, &QPushButton::click); // the last field stands below the buttons
    connect(rooms, &QLineEdit::textEdited, this, [this] { Q_EMIT roomsTyped(numbers()); });
    connect(department, &ButtonBar::changed, reason, [this] {
        reason->setText({});
        reason->forgetSuggestDatas();
    });
}

// A blank stands between two rooms, or within the number of one.
QStringList ChangePanel::numbers() const
{
    QStringList numbers;
    for (const auto &part : rooms->text().split(QRegularExpression("[,，]")))
        for (auto words = part.simplified().split(u' ', Qt::SkipEmptyParts); !words.isEmpty();) {
            auto count = words.size();
            QString room;
            while ((room = findRoom(words.first(count).join(u' '))).isEmpty() && count > 1)
                --count;
            numbers << (room.isEmpty() ? words.first() : room);
            words.remove(0, count);
        }
    numbers.removeDuplicates();
    return numbers;
}

void ChangePanel::begin(const RoomChange &newChange)
{
    change = &newChange;
    ::setText(caption, change->caption);
    for (auto *codes : findChildren<SuggestDataInput *>())
        codes->forgetSuggestDatas();
    const auto today = DateUtils::serverTime().date();
    for (auto *day : findChildren<DateField *>())
        day->selectableRange = {today, today.addYears(1)};
    fields->acceptFields();
    isEndChosen = false;
    fields->show(QVariantMap{{"begin", today.startOfDay()}, {"end", today.addDays(1).startOfDay()}});
    cleaner->setVisible(change->asks == RoomChange::Housekeeper && isOn("house", "is_house_keeping"));
    period->setVisible(change->asks == RoomChange::Period);
    why->setVisible(change->asks == RoomChange::Period || change->asks == RoomChange::Reason);
    show();
}

void ChangePanel::confirm()
{
    FieldTable::submit({fields}, {this, [this] {
                                      Q_EMIT confirmed(numbers(), {.housekeeper = fields->text("housekeeper"),
                                                                   .reason = fields->text("reason"),
                                                                   .remark = fields->text("remark"),
                                                                   .target = fields->value("target") == 1 ? "R" : "D",
                                                                   .begin = fields->value("begin").toDate(),
                                                                   .end = fields->value("end").toDate()});
                                  }});
}
