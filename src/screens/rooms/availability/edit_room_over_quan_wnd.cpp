#include "screens/rooms/availability/edit_room_over_quan_wnd.h"

#include "app/rights.h"
#include "hotel/room/room_inventory_service.h"
#include "ui/fields/amount_inputs.h"
#include "ui/fields/check_box.h"
#include "ui/forms/field_table.h"
#include "ui/grids/grid.h"
#include "ui/lists/change_log.h"
#include "ui/theme/theme.h"

#include <QPushButton>

QString EditRoomOverQuanWnd::percent(double overbookedRooms, double existingRooms)
{
    return existingRooms > 0 ? Money(overbookedRooms * 100 / existingRooms).toString() + u'%' : QStringLiteral("-");
}

EditRoomOverQuanWnd::EditRoomOverQuanWnd()
    : AbstractWnd("super_res_set")
    , roomTypeGrid(
          new Grid({{"code", "rmtype_gridColumn_vy_super_res_set", 90},
                    {"descript|descriptEn", "descript_gridColumn_vy_super_res_set", 190},
                    {"quantity", "roomNum_gridColumn_vy_super_res_set", 80},
                    {.field = "overQuan",
                     .title = "super_res_vy_super_res_set",
                     .width = 110,
                     .createEditor = [](QWidget *parent,
                                        const QVariant &) { return new NumericTextinput({.floatFigure = 0}, parent); }},
                    {.title = "percent_vy_super_res_set",
                     .width = 90,
                     .text =
                         [](const QVariant &row) {
                             return percent(value(row, "overQuan").toDouble(), value(row, "quantity").toDouble());
                         }}}))
    , hotelLimitFields(new FieldTable(
          this, {{"isRoomGlobleControl", "overbooking_house", new CheckBoxX},
                 {"roomGlobleOverbookNum", "overbooking_house_rooms", new NumericTextinput({.floatFigure = 0})}}))
{
    const bool canEditLimits = UserManager::hasRights("mivo!boss");
    roomTypeGrid->setRowIdentity("code");
    roomTypeGrid->setMinimumSize(Theme::size(600), Theme::size(300));
    if (!canEditLimits) {
        roomTypeGrid->setEditTriggers(QAbstractItemView::NoEditTriggers);
        for (const auto *field : {"isRoomGlobleControl", "roomGlobleOverbookNum"})
            setLocked(hotelLimitFields->control(field), "noPermission");
    }
    auto *log = createPushButton("log", this, [this] { ChangeLog::open("ROOM_TYPE", entityId); });
    setStyleClass(log, "link");
    auto hotelLimitForm = hotelLimitFields->form();
    hotelLimitForm->measures.maxHeaderWidth = 0; // no limit, so that the long captions aren't shortened
    Column{{roomTypeGrid, 1},
           Row{noMargin, hotelLimitForm, stretch, log},
           canEditLimits ? createOkCancelButtons([this] { saveOverbookingLimits(); }) : fixedSpace(0)}
        .attachTo(content());
    showCloseButton(!canEditLimits);
}

void EditRoomOverQuanWnd::opened()
{
    AbstractWnd::opened();
    RoomFacadeService::findRoomTypeRsvLimit({this, [this](const std::optional<RmtypeControlNumDto> &found) {
                                                 if (!found)
                                                     return;
                                                 loadedOverbookingLimits = *found;
                                                 roomTypeGrid->setRows(loadedOverbookingLimits.roomTypes);
                                                 roomTypeGrid->selectRow(0);
                                                 hotelLimitFields->show(loadedOverbookingLimits);
                                             }});
}

static int overbookingLimitForRoomType(const QList<RoomType> &types, const QString &code)
{
    const auto type = std::ranges::find(types, code, &RoomType::code);
    return type == types.end() ? 0 : type->overQuan;
}

bool EditRoomOverQuanWnd::isLimitModified(const QString &type) const
{
    return overbookingLimitForRoomType(roomTypeGrid->rows<RoomType>(), type) !=
           overbookingLimitForRoomType(loadedOverbookingLimits.roomTypes, type);
}

void EditRoomOverQuanWnd::saveOverbookingLimits()
{
    if (loadedOverbookingLimits.roomTypes.isEmpty())
        return dismiss();
    const auto saveEdits = [this](const FormEdits &formEdits) {
        const bool isAnyLimitModified = std::ranges::any_of(
            loadedOverbookingLimits.roomTypes, [this](const RoomType &type) { return isLimitModified(type.code); });
        if (formEdits.edits.isEmpty() && !isAnyLimitModified)
            dismiss();
        else
            fetchLimitsAndMergeEdits(formEdits);
    };
    FieldTable::submit({hotelLimitFields}, Callback<FormEdits>{this, saveEdits});
}

void EditRoomOverQuanWnd::fetchLimitsAndMergeEdits(const FormEdits &formEdits)
{
    const auto merge = [this, formEdits](const std::optional<RmtypeControlNumDto> &current) {
        const auto saveMerged = [this, formEdits](const QVariant &merged) {
            mergeWithServerLimitsAndSave(merged.value<RmtypeControlNumDto>(), formEdits);
        };
        const auto mergeAgain = [this](const FormEdits &confirmed) { fetchLimitsAndMergeEdits(confirmed); };
        if (current)
            formEdits.mergeOrAskOnConflict(QVariant::fromValue(*current), {this, saveMerged}, {}, {this, mergeAgain});
    };
    RoomFacadeService::findRoomTypeRsvLimit({this, merge});
}

// Saves the limits that the user has edited, and keeps all other current data. If a colleague has changed the same
// limits meanwhile, asks the user whether to overwrite them. After that question, merges again.
void EditRoomOverQuanWnd::mergeWithServerLimitsAndSave(const RmtypeControlNumDto &current, const FormEdits &formEdits)
{
    auto newLimits = current, limitsAfterRefusal = current;
    QString codes, conflicts;
    for (qsizetype i = 0; i < current.roomTypes.size(); ++i) {
        const auto &type = current.roomTypes[i];
        codes += type.code + u',';
        if (!isLimitModified(type.code))
            continue;
        const int loadedLimit = overbookingLimitForRoomType(loadedOverbookingLimits.roomTypes, type.code),
                  editedLimit = overbookingLimitForRoomType(roomTypeGrid->rows<RoomType>(), type.code);
        newLimits.roomTypes[i].overQuan = editedLimit;
        const bool isConflict = type.overQuan != loadedLimit && type.overQuan != editedLimit;
        if (isConflict)
            conflicts += u'\n' + type.code + ": " + QString::number(type.overQuan);
        else
            limitsAfterRefusal.roomTypes[i].overQuan = editedLimit;
    }
    if (conflicts.isEmpty())
        return RoomFacadeService::updateRmtypeControlNumDto(
            newLimits, {this, [this, codes] {
                            RoomFacadeService::updateRsvLimitToRsvRmtypeTotal(codes, {});
                            close();
                        }});
    const auto showLimits = [this, current](const RmtypeControlNumDto &limits) {
        loadedOverbookingLimits.roomTypes = current.roomTypes;
        roomTypeGrid->setRows(limits.roomTypes);
    };
    const auto mergeAgain = [=, this] {
        showLimits(newLimits);
        fetchLimitsAndMergeEdits(formEdits);
    };
    confirmOverwritingServerChanges(conflicts, {this, mergeAgain}, {this, [=] { showLimits(limitsAfterRefusal); }});
}
