#include "ui/codes/suggest_lists.h"

#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "hotel/member/card_account.h"
#include "hotel/room/room_service.h"
#include "hotel/sales/market_activity.h"
#include "hotel/sales/market_activity_service.h"
#include "remote/call_context.h"
#include "remote/with_timeout.h"
#include "ui/codes/suggest_data_grid.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/forms/layout.h"
#include "ui/theme/theme.h"

#include <QCheckBox>
#include <span>

namespace {

// Reads an amount. The field may also be a number or a text.
Money moneyFromRecordField(const QVariant &row, const char *field)
{
    Money amount;
    convertAndAssign(QMetaType::fromType<Money>(), &amount, value(row, field));
    return amount;
}

struct FilterOption
{
    const char *value, *text;
    bool isCheckedAtStart;
};

// The values of a room's field "flag": "V" is a vacant room and "O" an occupied one; "C" stands for clean and "D" for
// dirty.
constexpr FilterOption roomStateFilterOptions[] = {
    {"VC", "cleanName", true}, {"VD", "dirtyName", true}, {"OC", "inCleanName", false}, {"OD", "inDirtyName", false}};
// The values of a workstation's field "status": "R" is one in use, "S" a paused one, and "H" one that is no longer
// used.
constexpr FilterOption workstationStateFilterOptions[] = {{"R", "station_run" /* "In use" */, false},
                                                          {"S", "station_ped" /* "Paused" */, false},
                                                          {"H", "stop_use" /* "Inactive" */, false}};

// Creates the checkboxes of a filter. The list shows the rows whose state is checked.
QList<QCheckBox *> createCheckBoxes(std::span<const FilterOption> options)
{
    QList<QCheckBox *> boxes;
    for (const auto &option : options) {
        auto *box = new QCheckBox;
        setText(box, option.text);
        box->setObjectName(option.value); // valuesOfBoxes() returns it
        box->setChecked(option.isCheckedAtStart);
        boxes.append(box);
    }
    return boxes;
}

QStringList valuesOfBoxes(const QList<QCheckBox *> &boxes, Qt::CheckState state)
{
    QStringList values;
    for (const auto *box : boxes)
        if (box->checkState() == state)
            values.append(box->objectName());
    return values;
}

QWidget *createFilterBar(const QList<QWidget *> &controls)
{
    auto *bar = new QWidget;
    Row row{noMargin};
    for (auto *control : controls)
        row->addWidget(control);
    row.attachTo(bar);
    return bar;
}

std::optional<double> numberInText(const QString &text)
{
    bool isNumber = false;
    const double number = text.toDouble(&isNumber);
    return isNumber ? std::optional(number) : std::nullopt;
}

// A missing floor or room number counts as 0.
std::optional<double> numberOrZeroInText(const QString &text)
{
    return text.isEmpty() ? std::optional(0.0) : numberInText(text);
}

using FloorMatcher = bool (*)(const QVariant &room, const QString &typed);

QWidget *createRoomFilterBar(SuggestDataGrid *panel, FloorMatcher matchesFloor)
{
    auto *floor = new QLineEdit;
    setPlaceholder(floor, "floor");
    floor->setFixedWidth(Theme::size(80));
    floor->setAttribute(Qt::WA_InputMethodEnabled, false);
    const auto stateBoxes = createCheckBoxes(roomStateFilterOptions);
    const auto applyFilter = [=] {
        // Hides the unchecked states instead of showing only the checked ones, because there may be states without a
        // checkbox.
        const auto hiddenStates = valuesOfBoxes(stateBoxes, Qt::Unchecked);
        const auto typedFloor = floor->text().trimmed();
        panel->setRowFilter([=](const QVariant &room) {
            const bool isStateHidden = hiddenStates.contains(value(room, "flag").toString());
            return !isStateHidden && (typedFloor.isEmpty() || matchesFloor(room, typedFloor));
        });
    };
    QList<QWidget *> controls{floor};
    for (auto *box : stateBoxes) {
        QObject::connect(box, &QCheckBox::toggled, panel, applyFilter);
        controls.append(box);
    }
    QObject::connect(floor, &QLineEdit::textChanged, panel, applyFilter);
    auto *cleanVacantRoomsBox = stateBoxes.first();
    const auto prepareFilterForNextTime = [=] { // the other checkboxes stay as the user has left them
        cleanVacantRoomsBox->setChecked(true);
        floor->clear();
    };
    QObject::connect(panel, &SuggestDataGrid::closed, floor, prepareFilterForNextTime);
    applyFilter();
    return createFilterBar(controls);
}

} // namespace

namespace SuggestLists {

QVariant priceAndHoursText(const QVariant &row)
{
    return value(row, "baseRate").toString() + QLatin1String(" / ") + value(row, "baseHour").toString();
}

QVariant roomState(const QVariant &row)
{
    const auto flag = value(row, "flag").toString();
    for (const auto &state : roomStateFilterOptions)
        if (flag == QLatin1String(state.value))
            return Language::text(state.text);
    return flag;
}

QVariant charge(const QVariant &row) { return QVariant::fromValue(moneyFromRecordField(row, "charge")); }
QVariant price(const QVariant &row) { return QVariant::fromValue(Money(value(row, "price").toDouble())); }

QVariant accountBalance(const QVariant &row)
{
    return QVariant::fromValue(moneyFromRecordField(row, "pay") - moneyFromRecordField(row, "charge"));
}

QVariant availableBalanceOrVisits(const QVariant &row)
{
    const auto tag = value(row, "tag").toString();
    const bool isMoneyAccount = tag == CardAccountTag::BASE, countsVisits = tag == CardAccountTag::TIMES;
    if (isMoneyAccount)
        return QVariant::fromValue(moneyFromRecordField(row, "pay") - moneyFromRecordField(row, "charge") +
                                   moneyFromRecordField(row, "credit") - moneyFromRecordField(row, "freeze"));
    if (countsVisits)
        return QVariant::fromValue(moneyFromRecordField(row, "times_pay") - moneyFromRecordField(row, "times_charge"));
    return {}; // the other accounts show no balance
}

void fetchActivityName(const QString &code, const Callback<QString> &name)
{
    const auto passEmptyName = [name](const Fault &) { name(QString()); };
    const auto passName = [name](const std::optional<MarketActivity> &activity) {
        name(activity ? activity->descript : QString());
    };
    const BackgroundCallScope background({name, passEmptyName}); // the user can type on during the next call
    MarketActivityFacadeService::findMktactByCode(code, {name, passName});
}

void fetchWhetherRoomExists(const QString &code, const Callback<bool> &answer)
{
    // If the server doesn't reply in time, assumes that the room exists. Otherwise, the typed number would be replaced
    // by that of another room.
    static constexpr bool assumedAnswer = true;
    constexpr int timeoutMs = 3000;
    const auto reply = callbackWithDefaultOnTimeout(timeoutMs, answer, assumedAnswer);
    const auto handleReply = [reply](const RoomToopTip &room) {
        const bool exists = !room.roomType.isEmpty(); // for an unknown room, the server returns an empty record
        reply(exists);
    };
    const BackgroundCallScope background({answer, [reply](const Fault &) { reply(assumedAnswer); }});
    FRoomFacadeService::findRoomToopTipByRoomNo(code, {answer, handleReply});
}

void fetchCardLevels(const QString &type, const SuggestedRecordsCallback &levels)
{
    const auto filterByType = [=](QVariantList rows) {
        rows.removeIf([&](const QVariant &level) {
            const auto levelType = value(level, "card_type").toString();
            const bool appliesToEveryType = levelType.isEmpty();
            return !type.isEmpty() && !appliesToEveryType && levelType != type;
        });
        levels(rows);
    };
    const QString noCondition;
    FCommonFacadeService::listBySyslistMeta("card_level_f", noCondition, {levels, filterByType});
}

QWidget *roomFilter(SuggestDataGrid *panel)
{
    return createRoomFilterBar(panel, [](const QVariant &room, const QString &typed) {
        const auto floor = value(room, "floor").toString();
        const bool isFloorUnknown = floor.isEmpty(); // such a room matches any typed floor
        return isFloorUnknown || floor.contains(typed);
    });
}

QWidget *createFloorOrMinRoomNumberFilter(SuggestDataGrid *panel)
{
    return createRoomFilterBar(panel, [](const QVariant &room, const QString &typed) {
        const auto typedNumber = numberInText(typed);
        const bool isFloorTyped = typed.size() <= 2; // room numbers are longer
        if (isFloorTyped) {
            const auto floor = numberOrZeroInText(value(room, "floor").toString());
            return typedNumber && floor && *floor == *typedNumber;
        }
        const auto code = value(room, "code").toString();
        const auto roomNumber = numberOrZeroInText(code);
        const bool isTypedNumberOrHigher = typedNumber && roomNumber && *roomNumber >= *typedNumber;
        const bool hasAdditionalLetter = code.size() > typed.size() && code.startsWith(typed); // such as 801A for 801
        return isTypedNumberOrHigher || hasAdditionalLetter;
    });
}

QWidget *createWorkstationListFilter(SuggestDataGrid *panel)
{
    const auto stateBoxes = createCheckBoxes(workstationStateFilterOptions);
    QList<QWidget *> controls;
    for (auto *box : stateBoxes) {
        QObject::connect(box, &QCheckBox::toggled, panel, [=] {
            panel->setRowFilter([shownStates = valuesOfBoxes(stateBoxes, Qt::Checked)](const QVariant &station) {
                const bool showsAllStates = shownStates.isEmpty();
                return showsAllStates || shownStates.contains(value(station, "status").toString());
            });
        });
        QObject::connect(panel, &SuggestDataGrid::closed, box, [box] { box->setChecked(false); });
        controls.append(box);
    }
    return createFilterBar(controls);
}

} // namespace SuggestLists
