#include "screens/reservation/rooms_step.h"

#include "app/open_stay.h"
#include "app/records/action_views.h"
#include "app/rights.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/guest/guest_identity.h"
#include "hotel/guest/name_split.h"
#include "hotel/reservation/blocks.h"
#include "hotel/reservation/rooms.h"
#include "hotel/room/room_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/front_desk.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_service.h"
#include "remote/call_context.h"
#include "screens/reservation/booker_names.h"
#include "screens/reservation/reservation_actions.h"
#include "screens/stay/lists/arrange_rooms.h"
#include "ui/codes/suggest_lists.h"
#include "ui/forms/button_bar.h"
#include "ui/forms/field_error.h"
#include "ui/forms/field_table.h"
#include "ui/forms/layout.h"
#include "ui/forms/unsaved_changes.h"
#include "ui/grids/grid.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/theme.h"
#include "ui/tiles/tile.h"

#include <QLabel>
#include <QLineEdit>
#include <QScrollArea>

namespace {

// Guests in house and cancelled rooms keep their number and name.
bool isExpected(const QVariant &room) { return value(room, "sta").toString() == StaySta::RESERVED; }

QWidget *numberEditor(QWidget *parent, const QVariant &room)
{
    return isExpected(room) ? makeFreeRoomEditor(parent, room) : nullptr;
}

QWidget *nameEditor(QWidget *parent, const QVariant &room)
{
    return isExpected(room) ? new QLineEdit(parent) : nullptr;
}

// Tells why a room can't be filled any more, because a colleague was faster.
QString takenMessage(const QVariant &room)
{
    const auto field = [&room](const char *name) { return value(room, name).toString(); };
    if (!room.isValid())
        return Language::text("stay_gone");
    if (!isExpected(room))
        return FrontDesk::notExpectedMessage(field("name"), field("sta"));
    return LanguageUtil::getMessage(Language::text("stay_given_meanwhile"),
                                    field("rmno").isEmpty() ? field("rmtype") : field("rmno"), field("name"));
}

constexpr int numberColumn = 1, nameColumn = 2;

} // namespace

ResrvList::ResrvList(ShownStay &stay)
    : StayStep(stay)
    , allBtnBar(new ButtonBar({"arr_rel_det_acc[0]", "arr_rel_det_acc[1]", "resrv_whole"}))
    , dgSumery(
          new Grid({{"rmtype", "room_type", 90},
                    {"rmnumDisplay", "res_rowhouse_num", 130},
                    {.field = "arr", .title = "arr_gridColumn_vy_rowhouse_list", .width = 110, .format = "YYYY-MM-DD"},
                    {.field = "dep", .title = "dep_gridColumn_vy_rowhouse_list", .width = 110, .format = "YYYY-MM-DD"},
                    {"realRate", "house_price", 90}}))
    , dgDetail(new Grid({{"rmtype", "resrv_line_rmtype", 56},
                         {.field = "rmno", .title = "room_no", .width = 73, .editor = numberEditor},
                         {.field = "name", .title = "name", .width = 102, .editor = nameEditor},
                         {.field = "sta", .title = "status", .width = 76, .text = FrontDesk::stayStatusText},
                         {.field = "arr", .title = "arr_gridColumn_vy_rowhouse_list", .width = 58, .format = "MM-DD"},
                         {.field = "dep", .title = "dep_gridColumn_vy_rowhouse_list", .width = 80, .format = "MM-DD"},
                         {"realRate", "house_price", 70}}))
    , freeRooms(new Grid({{"code", "room_no", 74},
                          {.field = "flag", .title = "status", .width = 56, .text = SuggestLists::roomState}}))
    , count(new QLabel)
    , actions(new Actions<ChosenRooms>(this, roomActions(), [this] { return selectedRooms(); }))
    , wholeActions(new Actions<ChosenRooms>(this, reservationActions(stay, [this] { Q_EMIT feeRequested(); }),
                                            [this] { return selectedRooms(); }))
    , lists(new QWidget)
{
    board = new ActionBoard(wholeActions, 6); // asks at once what is chosen
    for (auto *list : {dgSumery, dgDetail, freeRooms})
        list->setSelectionMode(QAbstractItemView::ExtendedSelection);
    freeRooms->setIdentity("code");
    dgDetail->setIdentity("line");
    dgDetail->isToFill = [](const QVariant &room, const QByteArray &field) {
        if (field == "name")
            return isExpected(room) && !value(room, "isNamed").toBool();
        return field == "rmno" && isExpected(room) && value(room, "rmno").toString().isEmpty();
    };
    freeRooms->setFixedWidth(Theme::size(142));
    setLook(count, "muted");
    auto *caption = new QLabel;
    setText(caption, "resrv_free_rooms");
    setLook(caption, "muted");
    Column{noMargin,
           {Row{noMargin, {dgSumery, 1}, {dgDetail, 1}, Column{noMargin, caption, {freeRooms, 1}}}, 1},
           new ActionBar(actions, 4)}
        .attachTo(lists);
    Column{Row{allBtnBar, stretch, count}, {lists, 1}, {makeScrollArea(board, this), 1}}.attachTo(this);

    allBtnBar->setSelectedIndex(Rooms);
    connect(allBtnBar, &ButtonBar::changed, this, [this](int view) {
        if (UnsavedChanges::find(board)) // until what was typed there is settled
            allBtnBar->setSelectedIndex(WholeReservation);
        UnsavedChanges::confirmLeave(board, {this, [this, view] {
                                                 allBtnBar->setSelectedIndex(view);
                                                 showRows();
                                             }});
    });
    connect(dgSumery, &Grid::rowsSelected, this, &ResrvList::updateSelection);
    connect(dgDetail, &Grid::rowsSelected, this, &ResrvList::updateSelection);
    actions->bindToSelection(freeRooms, "resrv_arrange");
    dgDetail->canEdit = [this, &stay](const QVariant &room) {
        if (StayDesk::isReadOnly(*stay))
            return true;
        const auto sta = value(room, "sta").toString();
        if (sta.isEmpty() || sta == StaySta::RESERVED)
            return UserManager::checkAuthAndAlert("resrv!fit!edit");
        showFieldHint(dgDetail, FrontDesk::notExpectedMessage(value(room, "name").toString(), sta));
        return false;
    };
    connect(dgDetail, &Grid::edited, this, &ResrvList::saveTypedValue);
    connect(dgDetail, &Grid::picked, this, [this](const QVariant &room) {
        if (const Num id = value(room, "id").toDouble(); id > 0)
            openStay(id, this->stay->isHistory() ? OpenStay::History : OpenStay::Any);
    });
    for (auto *list : {actions, wholeActions})
        connect(list, &ActionList::done, this, [this](const QString &caption) {
            if (caption == u"resrv_arrange_all")
                requestedArrangement = {
                    int(selectedRooms().withStatus(StaySta::RESERVED).size() - selectedRooms().arranged().size()),
                    countRooms(rooms).arranged};
            // A button that is switched off hands the focus on, out of this step.
            focusView();
            Q_EMIT reservationChanged();
        });
}

void ResrvList::opened()
{
    stay->selectedStepName = stepName;
    showRows();
    if (!rooms.isEmpty())
        selectFirstCell();
    typedCell.line = -1; // no line yet, but the user may type at once
    load();
    focusView();
}

void ResrvList::closed()
{
    board->closeTiles();
    StayStep::closed();
}

void ResrvList::openLog()
{
    allBtnBar->setSelectedIndex(WholeReservation);
    showRows();
    wholeActions->run("log");
}

void ResrvList::focusView()
{
    QWidget *const views[] = {dgSumery, dgDetail, board->tile("message")};
    views[allBtnBar->selectedIndex()]->setFocus(Qt::OtherFocusReason);
}

void ResrvList::setPageValues()
{
    latest.discardPending();
    latestBlocks.discardPending();
    freeRoomsKey.clear();
    // Nobody takes the rooms of the reservation before for this one's.
    if (std::exchange(shownReservationId, stay->masterBase.id) != stay->masterBase.id) {
        latestFree.discardPending();
        rooms.clear();
        requestedArrangement = {};
        typedCell = {};
        count->clear();
        for (auto *list : {dgSumery, dgDetail, freeRooms})
            list->setRows({});
        allBtnBar->setSelectedIndex(Rooms);
        showRows();
    }
    if (openFlag())
        load();
}

void ResrvList::load()
{
    if (stay->isNew())
        return;
    const auto id = stay->masterBase.id;
    const auto &blocks = stay->isHistory() ? FMasterFacadeService::listSumeryResrvListDtoHistoryByAccnt
                                           : FMasterFacadeService::listSumeryResrvListDtoByAccnt;
    const auto &lines = stay->isHistory() ? FMasterFacadeService::listDetailResrvListDtoHistoryByAccnt
                                          : FMasterFacadeService::listDetailResrvListDtoByAccnt;
    blocks({}, id, {openContext(), latestBlocks([this](const QList<ResrvListDto> &rows) { dgSumery->setRows(rows); })});
    // If the lines can't be loaded, at least typed values that weren't saved don't stay there.
    const Callback<Fault> failed{openContext(), [this](const Fault &fault) {
                                     MivoUtil::showFaultMessage(fault);
                                     showRooms();
                                 }};
    lines({}, id,
          {openContext(), latest([this](const QList<ResrvListDto> &rows) {
               rooms = rows;
               freeRoomsKey.clear();
               const auto [all, arranged] = countRooms(rooms);
               if (const auto [most, before] = std::exchange(requestedArrangement, {}); arranged - before < most)
                   TheAlert::show(LanguageUtil::getMessage(Language::text("resrv_rooms_arranged"), most,
                                                           std::max(0, arranged - before)));
               count->setText(LanguageUtil::getMessage(Language::text("resrv_rooms_arranged"), all, arranged));
               showRooms();
               updateSelection();
           })},
          failed);
}

// Starts with the first cell to fill, unless the user has selected a row or was filling another cell.
void ResrvList::selectFirstCell()
{
    if (!dgDetail->currentIndex().isValid()) {
        dgDetail->selectRow(0);
        dgDetail->setRowChosen(false);
    }
    if (!dgDetail->isRowChosen() && !dgDetail->isCellToFill(dgDetail->editableCell()))
        dgDetail->selectCellToFill();
    dgDetail->setRowChosen(rooms.size() == 1);
}

void ResrvList::showRooms()
{
    const auto *model = dgDetail->model();
    const auto cell = dgDetail->editableCell();
    const bool isFirst = !cell.isValid(), wasToFill = !isFirst && dgDetail->isCellToFill(cell);
    const int line = isFirst ? 0 : value(model->row(cell.row()), "line").toInt();
    dgDetail->setRows(updateRoomLines(dgDetail->rows<RoomLine>(), rooms, stay->masterGuest.name));
    if (isFirst)
        return selectFirstCell();
    const auto find = [model](int line, int column) {
        return model->index(model->findKey(QString::number(line)), column);
    };
    const auto typed = std::exchange(typedCell, {});
    if (const auto refused = find(typed.line, typed.column); refused.isValid() && dgDetail->isCellToFill(refused)) {
        dgDetail->setCurrentIndex(refused);
        return dgDetail->setRowChosen(false);
    }
    const auto now = find(line, cell.column());
    if (typed.line == 0 || !wasToFill || dgDetail->isCellToFill(now))
        return;
    // The user may be typing already. That was meant for this room, and must not get into the next one.
    TypeAhead::rejectTyping(takenMessage(now.isValid() ? model->row(now.row()) : QVariant()));
    dgDetail->selectCellToFill();
}

void ResrvList::showRows()
{
    const bool mayName = !StayDesk::isReadOnly(*stay) && UserManager::checkAuth("resrv!fit!edit") == u"1";
    dgDetail->setEditTriggers(mayName ? QAbstractItemView::DoubleClicked | QAbstractItemView::AnyKeyPressed
                                      : QAbstractItemView::NoEditTriggers);
    const int view = allBtnBar->selectedIndex();
    dgSumery->setVisible(view == Blocks);
    dgDetail->setVisible(view == Rooms);
    lists->setVisible(view != WholeReservation);
    board->parentWidget()->parentWidget()->setVisible(view == WholeReservation); // with what scrolls it
    updateSelection();
}

ChosenRooms ResrvList::selectedRooms() const
{
    ChosenRooms chosen{stay.sharedRecord(), {}, {}, stay.isChanged(), stay->isHistory()};
    if (allBtnBar->selectedIndex() == Rooms) {
        chosen.rooms = dgDetail->selectedItems<ResrvListDto>();
    } else {
        QSet<QString> blocks;
        for (const auto &block : dgSumery->selectedItems<ResrvListDto>())
            blocks.insert(block.masterRsvSrcId);
        for (const auto &room : rooms)
            if (blocks.contains(room.masterRsvSrcId))
                chosen.rooms.append(room);
    }
    const int left = countRooms(rooms).all;
    chosen.isWholeReservation = chosen.withStatus(StaySta::RESERVED).size() == left;
    chosen.cancelledCount = int(rooms.size()) - left;
    if (!typedNumber.isEmpty())
        chosen.numbers = {typedNumber};
    else
        for (const auto &room : freeRooms->selectedItems())
            chosen.numbers.append(value(room, "code").toString());
    return chosen;
}

void ResrvList::updateSelection()
{
    fetchFreeRooms();
    actions->refresh();
    wholeActions->refresh();
}

// Of the type of the first chosen room that can have one.
void ResrvList::fetchFreeRooms()
{
    const auto reserved = selectedRooms().withStatus(StaySta::RESERVED);
    if (reserved.isEmpty() || !openFlag())
        return;
    const auto &room = reserved.first();
    const auto wanted = room.rmtype + DateUtils::formatDate(room.arr) + DateUtils::formatDate(room.dep);
    if (std::exchange(freeRoomsKey, wanted) == wanted)
        return;
    freeRooms->setRows({}); // those of another type or other days
    const IgnoreFailures quiet;
    FRoomFacadeService::listByRoomQuery({}, {}, freeRoomsQuery(room),
                                        {openContext(), latestFree([this](const QVariantList &free) {
                                             freeRooms->setRows(free);
                                             actions->refresh();
                                         })});
}

void ResrvList::saveTypedValue(int row, const QByteArray &field)
{
    auto *model = dgDetail->model();
    auto line = toRecord<RoomLine>(model->row(row));
    // Rooms without a record have neither a number nor a name.
    const auto known = std::ranges::find(rooms, line.id, &ResrvListDto::id);
    const auto before = known == rooms.end() ? ResrvListDto() : *known;
    const bool isName = field == "name";
    if (isName) {
        line.name = line.name.simplified();
        model->setValue(row, "name", line.name);
        model->setValue(row, "isNamed", !line.name.isEmpty());
        if (line.name == before.name) // perhaps the booker, who is now known to stay in this room
            return;
    }
    // Each room stays where the user sees it, even if they have sorted the list.
    dgDetail->horizontalHeader()->setSortIndicator(-1, Qt::AscendingOrder);
    if (isName ? !line.isNamed : before.rmno.isEmpty())
        typedCell = {line.line, isName ? nameColumn : numberColumn};
    if (stay.isChanged()) { // a new room would have the type, the days and the price from before
        load();
        TheAlert::show(Language::text("resrv_save_first"), Language::infoAlert(), TheAlert::OK, nullptr,
                       {openContext(), [this](TheAlert::Button) { focusView(); }});
    } else if (isName) {
        saveName(line, before.name);
    } else {
        dgDetail->selectionModel()->select(model->index(row, 0),
                                           QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
        model->setValue(row, "rmno", before.rmno); // the action asks before it replaces a number
        typedNumber = line.rmno;
        actions->run(typedNumber.isEmpty() ? "resrv_unarrange" : "resrv_arrange");
        typedNumber.clear();
        actions->refresh();
        if (before.rmno.isEmpty())
            model->setValue(row, "rmno", line.rmno);
    }
}

// Also when the user has gone on to another screen.
void ResrvList::saveName(const RoomLine &room, const QString &before)
{
    auto *login = UserManager::sessionContext();
    const QPointer shown(openContext());
    const auto goBack = [=, this] {
        if (shown)
            load();
    };
    const auto rejectNumber = [=] {
        if (shown)
            TypeAhead::rejectTyping(Language::text("simple_r_guestNotNull") + u'\n' + room.name);
        goBack();
    };
    const auto has = [&room](auto isKind) { return std::ranges::any_of(room.name, isKind); };
    const bool hasDigits = has([](QChar c) { return c.isDigit(); });
    if (hasDigits && !has([](QChar c) { return c.isLetter(); }))
        return rejectNumber();
    const Callback<Fault> failed{login, [=](const Fault &fault) {
                                     MivoUtil::showFaultMessage(fault);
                                     goBack();
                                 }};
    const auto save = [=, this](const FMasterDto &guest) {
        const auto saved = [this, shown](const FMasterDto &) {
            if (shown)
                stay.reload(); // They may be the guest of the reservation now.
        };
        FMasterFacadeService::saveOrUpdateCheckInPeople({}, guest, room.masterRsvSrcId, guest.isNew() ? 0 : 1,
                                                        {login, saved}, failed);
    };
    const auto split = [save, login, keysWait = TypeAhead::pause(this)](FMasterDto guest) {
        NameSplitUtil::fetchLatinName(guest.masterGuest.name,
                                      {login, [save, guest, keysWait](const QString &latin) mutable {
                                           guest.masterGuest.name2 = latin;
                                           save(guest);
                                       }});
    };
    const auto check = [=](const FMasterDto &guest) {
        if (!hasDigits)
            return split(guest);
        SuggestLists::fetchRoomExists(room.name, {login, [=](bool isRoom) { isRoom ? rejectNumber() : split(guest); }});
    };
    // Who booked several rooms lives in one of them at most; a slip in their name may be put right there.
    const auto &booker = stay->masterGuest.name;
    const bool isSlip = room.id > 0 && MasterUtil::isTypo(room.name, booker);
    auto bookers = multiRoomBookers(rooms, isSlip ? QString() : booker);
    if (!room.isNamed && !isSlip && countRooms(rooms).all > 1)
        bookers << booker;
    const auto name = [=](const FMasterDto &former) {
        auto renamed = former;
        renamed.masterGuest.name = room.name;
        if (bookers.contains(former.masterGuest.name)) {
            MasterUtil::resetFormerGuest(renamed, former);
            return check(renamed);
        }
        BookerNames::confirmRename(renamed, former, {login, check}, {login, goBack});
    };
    if (room.id > 0) {
        const auto compare = [=](const std::optional<FMasterDto> &known) {
            if (!known) {
                TheAlert::show(Language::text("stay_gone"));
                return goBack();
            }
            const auto &now = known->masterGuest.name;
            if (now == before || now == room.name)
                return name(*known);
            confirmOverwrite(u'\n' + now, {login, [=] { name(*known); }}, {login, goBack});
        };
        StayDesk::load(room.id, false, {login, compare}, failed);
        return;
    }
    for (int i = 0; i < stay->rsvSrcList.size(); ++i)
        if (stay->rsvSrcList[i].id.toString() == room.masterRsvSrcId)
            name(roomOf(*stay, i));
}
