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
    // Money writes the number with two decimal places. A type without rooms has no percentage.
    return existingRooms > 0 ? Money(overbookedRooms * 100 / existingRooms).toString() + u'%' : QStringLiteral("-");
}

static const AmountFormat wholeRooms{.floatFigure = 0}; // no digits after the decimal point

static QWidget *createOverbookingLimitEditor(QWidget *parent, const QVariant & /*row*/)
{
    return new NumericTextinput(wholeRooms, parent);
}

static QString limitAsPercentage(const QVariant &roomType)
{
    return EditRoomOverQuanWnd::percent(value(roomType, "overQuan").toDouble(), value(roomType, "quantity").toDouble());
}

EditRoomOverQuanWnd::EditRoomOverQuanWnd()
    : AbstractWnd("super_res_set") // "Overbooking settings"
    , roomTypeGrid(new Grid({{"code", "rmtype_gridColumn_vy_super_res_set", 90},
                             {"descript|descriptEn", "descript_gridColumn_vy_super_res_set", 190},
                             {"quantity", "roomNum_gridColumn_vy_super_res_set", 80},
                             {.field = "overQuan",
                              .title = "super_res_vy_super_res_set",
                              .width = 110,
                              .createEditor = createOverbookingLimitEditor},
                             {.title = "percent_vy_super_res_set", .width = 90, .text = limitAsPercentage}}))
    , hotelLimitFields(new FieldTable(
          this, {{"isRoomGlobleControl", "overbooking_house", new CheckBoxX},
                 {"roomGlobleOverbookNum", "overbooking_house_rooms", new NumericTextinput(wholeRooms)}}))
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
    // Users who can't edit the limits get a button that closes the window instead of OK and Cancel.
    Column{{roomTypeGrid, 1},
           Row{noMargin, hotelLimitForm, stretch, log},
           canEditLimits ? createOkCancelButtons([this] { saveOverbookingLimits(); }) : fixedSpace(0)}
        .attachTo(content());
    showCloseButton(!canEditLimits);
}

void EditRoomOverQuanWnd::opened()
{
    AbstractWnd::opened();
    RoomFacadeService::findRoomTypeRsvLimit({this, &EditRoomOverQuanWnd::showLoadedLimits});
}

void EditRoomOverQuanWnd::showLoadedLimits(const std::optional<RmtypeControlNumDto> &found)
{
    if (!found)
        return;
    loadedOverbookingLimits = *found;
    roomTypeGrid->setRows(loadedOverbookingLimits.roomTypes);
    roomTypeGrid->selectRow(0);
    hotelLimitFields->show(loadedOverbookingLimits);
}

// Returns 0 for a room type that isn't in the list.
static int overbookingLimitForRoomType(const QList<RoomType> &types, const QString &code)
{
    const auto type = std::ranges::find(types, code, &RoomType::code);
    return type == types.end() ? 0 : type->overQuan;
}

int EditRoomOverQuanWnd::enteredLimit(const QString &roomType) const
{
    return overbookingLimitForRoomType(roomTypeGrid->rows<RoomType>(), roomType);
}

int EditRoomOverQuanWnd::loadedLimit(const QString &roomType) const
{
    return overbookingLimitForRoomType(loadedOverbookingLimits.roomTypes, roomType);
}

bool EditRoomOverQuanWnd::isLimitModified(const QString &roomType) const
{
    return enteredLimit(roomType) != loadedLimit(roomType);
}

void EditRoomOverQuanWnd::saveOverbookingLimits()
{
    const bool areLimitsLoaded = !loadedOverbookingLimits.roomTypes.isEmpty();
    if (!areLimitsLoaded)
        return dismiss();
    const auto saveEdits = [this](const FormEdits &hotelLimitEdits) {
        const bool isAnyLimitModified = std::ranges::any_of(
            loadedOverbookingLimits.roomTypes, [this](const RoomType &type) { return isLimitModified(type.code); });
        if (!hotelLimitEdits.edits.isEmpty() || isAnyLimitModified)
            return fetchLimitsAndMergeEdits(hotelLimitEdits);
        updateAvailability(); // an earlier update may have failed
        dismiss();
    };
    FieldTable::submit({hotelLimitFields}, Callback<FormEdits>{this, saveEdits});
}

void EditRoomOverQuanWnd::fetchLimitsAndMergeEdits(const FormEdits &hotelLimitEdits)
{
    RoomFacadeService::findRoomTypeRsvLimit(
        {this, [this, hotelLimitEdits](const std::optional<RmtypeControlNumDto> &serverLimits) {
             if (serverLimits)
                 mergeHotelLimitEdits(*serverLimits, hotelLimitEdits);
         }});
}

// Merges the fields for the whole hotel, and then the limits of the room types.
void EditRoomOverQuanWnd::mergeHotelLimitEdits(const RmtypeControlNumDto &serverLimits,
                                               const FormEdits &hotelLimitEdits)
{
    const auto mergeRoomTypes = [this, hotelLimitEdits](const QVariant &merged) {
        mergeRoomTypeLimitsAndSave(merged.value<RmtypeControlNumDto>(), hotelLimitEdits);
    };
    const Callback<> keepWindowOpen; // empty: if the user keeps a colleague's limit, nothing is saved
    const auto fetchAndOverwrite = [this](const FormEdits &confirmedEdits) {
        fetchLimitsAndMergeEdits(confirmedEdits);
    };
    hotelLimitEdits.mergeOrAskOnConflict(QVariant::fromValue(serverLimits), {this, mergeRoomTypes}, keepWindowOpen,
                                         {this, fetchAndOverwrite});
}

// Writes the limits that the user has edited into `serverLimits`, and saves the result. If a colleague has changed the
// same limits meanwhile, first asks the user whether to overwrite them.
void EditRoomOverQuanWnd::mergeRoomTypeLimitsAndSave(const RmtypeControlNumDto &serverLimits,
                                                     const FormEdits &hotelLimitEdits)
{
    // Where both have edited a limit, the first record gets the user's limit, and the second one the colleague's.
    auto limitsWithAllEdits = serverLimits, limitsWithoutConflicts = serverLimits;
    QString conflicts;
    for (qsizetype i = 0; i < serverLimits.roomTypes.size(); ++i) {
        const auto &type = serverLimits.roomTypes[i];
        if (!isLimitModified(type.code))
            continue;
        const int newLimit = enteredLimit(type.code);
        limitsWithAllEdits.roomTypes[i].overQuan = newLimit;
        const bool isChangedByColleague = type.overQuan != loadedLimit(type.code);
        const bool isConflict = isChangedByColleague && type.overQuan != newLimit;
        if (isConflict)
            conflicts += u'\n' + type.code + ": " + QString::number(type.overQuan);
        else
            limitsWithoutConflicts.roomTypes[i].overQuan = newLimit;
    }
    if (conflicts.isEmpty())
        return saveLimits(limitsWithAllEdits);
    const auto showLimits = [this, serverLimits](const RmtypeControlNumDto &limits) {
        // The user has seen the colleague's limits now, so they don't count as a conflict any more.
        loadedOverbookingLimits.roomTypes = serverLimits.roomTypes;
        roomTypeGrid->setRows(limits.roomTypes);
    };
    const auto overwrite = [=, this] {
        showLimits(limitsWithAllEdits);
        // Merges again, because a colleague may have changed more limits during the question.
        fetchLimitsAndMergeEdits(hotelLimitEdits);
    };
    // Saves nothing yet: the user can check the limits, and press OK again.
    const auto keepColleaguesLimits = [=] { showLimits(limitsWithoutConflicts); };
    confirmOverwritingServerChanges(conflicts, {this, overwrite}, {this, keepColleaguesLimits});
}

void EditRoomOverQuanWnd::saveLimits(const RmtypeControlNumDto &limits)
{
    const auto updateAvailabilityAndClose = [this] {
        updateAvailability();
        close(); // unlike dismiss(), tells the list behind this window to reload
    };
    RoomFacadeService::updateRmtypeControlNumDto(limits, {this, updateAvailabilityAndClose});
}

// Makes the server compute again how many rooms can be reserved.
void EditRoomOverQuanWnd::updateAvailability()
{
    QString roomTypes; // each code is followed by a comma
    for (const auto &type : loadedOverbookingLimits.roomTypes)
        roomTypes += type.code + u',';
    if (!roomTypes.isEmpty())
        RoomFacadeService::updateRsvLimitToRsvRmtypeTotal(roomTypes);
}

void EditRoomOverQuanWnd::handleCloseRequest()
{
    updateAvailability(); // an earlier update may have failed
    AbstractWnd::handleCloseRequest();
}
