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
#include "ui/panels/toast.h"
#include "ui/theme/theme.h"
#include "ui/tiles/tile.h"

#include <QLabel>
#include <QLineEdit>
#include <QRegularExpression>
#include <QScrollArea>

namespace {

// Who is in house already, or cancelled, keeps the name.
QWidget *nameEditor(QWidget *parent, const QVariant &room)
{
    return value(room, "sta").toString() == StaySta::RESERVED ? new QLineEdit(parent) : nullptr;
}

// An input method may write wide digits: ５０６ is room 506.
bool isSame(const QString &number, const QString &other)
{
    const auto plain = [](const QString &text) { return text.normalized(QString::NormalizationForm_KC); };
    return !number.isEmpty() && plain(number).compare(plain(other), Qt::CaseInsensitive) == 0;
}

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
                         {"rmno", "room_no", 73},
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
    // Those that were only a count have an id as soon as they have a number, or a name of their own.
    dgDetail->isReplacementOf = [](const QVariant &room, const QVariant &before) {
        return value(before, "id").toDouble() <= 0 && !value(room, "rmno").toString().isEmpty() &&
               value(room, "masterRsvSrcId") == value(before, "masterRsvSrcId");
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
    connect(dgDetail, &Grid::edited, this, &ResrvList::applyTypedValue);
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
            if (const auto room = selectedRooms().rooms.value(0);
                caption == u"resrv_arrange" && !typedRoomNumber.isEmpty()) {
                dgDetail->setRowChosen(false);
                selectsNext = isUnnamed(room);
                // A name typed next may be meant for this room, too, if its guest was known before. It is refused then.
                if (selectsNext || namedRooms.contains(room.id))
                    typedRoomNumber.clear();
            }
            // A button that is switched off hands the focus on, out of this step.
            focusView();
            Q_EMIT reservationChanged();
        });
}

void ResrvList::opened()
{
    stay->selectedStepName = stepName;
    numberedRooms << Num();
    namedRooms << Num();
    showRows();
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
        numberedRooms.clear();
        namedRooms.clear();
        typedRoomNumber.clear();
        count->clear();
        for (auto *list : {dgSumery, dgDetail, freeRooms})
            list->setRows({});
        allBtnBar->setSelectedIndex(Rooms);
        showRows();
    }
    if (openFlag())
        load();
    else
        rooms.clear();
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
    lines({}, id, {openContext(), latest([this](const QList<ResrvListDto> &rows) {
                       const auto known = std::exchange(rooms, rows);
                       assignTemporaryIds(rooms);
                       const auto former = dgDetail->selectedItems<ResrvListDto>().value(0);
                       bool isChosen = !known.isEmpty() && dgDetail->isRowChosen();
                       freeRoomsKey.clear();
                       dgDetail->setRows(rooms);
                       const auto [all, arranged] = countRooms(rooms);
                       if (const auto [most, before] = std::exchange(requestedArrangement, {});
                           arranged - before < most)
                           TheAlert::show(LanguageUtil::getMessage(Language::text("resrv_rooms_arranged"), most,
                                                                   std::max(0, arranged - before)));
                       count->setText(LanguageUtil::getMessage(Language::text("resrv_rooms_arranged"), all, arranged));
                       if (!rooms.isEmpty() && dgDetail->selectedItems().isEmpty()) {
                           isChosen = false;
                           // Whose number was taken back is one of its block's again, and may get another.
                           const auto same = std::ranges::find_if(rooms, [former](const ResrvListDto &room) {
                               return former.id > 0 && room.id < 0 && room.masterRsvSrcId == former.masterRsvSrcId;
                           });
                           dgDetail->selectRow(same != rooms.end() ? int(same - rooms.begin())
                                                                   : qMax(0, dgDetail->currentIndex().row()));
                       }
                       // The last room with the booker's name counts as unnamed only if it is queued.
                       for (const auto &room : std::as_const(rooms)) {
                           const bool isNew =
                               !known.isEmpty() && std::ranges::find(known, room.id, &ResrvListDto::id) == known.end();
                           if (!room.rmno.isEmpty() && !numberedRooms.contains(room.id) && (isNew || isUnnamed(room)))
                               numberedRooms << room.id;
                       }
                       if (known.isEmpty())
                           numberedRooms << Num();
                       if (const auto next = roomsWithoutGuest() + roomsWithoutNumber();
                           std::exchange(selectsNext, false) && !isChosen && !next.isEmpty())
                           dgDetail->select(QVariant::fromValue(next.first()));
                       dgDetail->setRowChosen(isChosen || all == 1);
                       updateSelection();
                   })});
}

// Whether the room has no guest of its own. The booker stands in each room until a guest is named there.
bool ResrvList::isUnnamed(const ResrvListDto &room) const
{
    const auto &booker = stay->masterGuest.name;
    const bool isBooker =
        multiRoomBookers(rooms, booker).contains(room.name) || (room.name == booker && numberedRooms.contains(room.id));
    return room.name.isEmpty() || (isBooker && !namedRooms.contains(room.id));
}

// Returns the rooms without a guest, beginning with the one that takes the next name. Names go on after the room that
// was named last.
QList<ResrvListDto> ResrvList::roomsWithoutGuest() const
{
    const auto last = numberedRooms.lastIndexOf(namedRooms.value(namedRooms.size() - 1));
    return findRooms(std::bind_front(&ResrvList::isUnnamed, this), numberedRooms.mid(last + 1) + numberedRooms);
}

// Returns the rooms without a number, beginning with the one that takes the next number.
QList<ResrvListDto> ResrvList::roomsWithoutNumber() const
{
    return findRooms([](const ResrvListDto &room) { return room.rmno.isEmpty(); },
                     namedRooms.mid(namedRooms.lastIndexOf(Num()) + 1));
}

// Returns the reserved rooms that match: those in the queue, then the others from the current line on.
QList<ResrvListDto> ResrvList::findRooms(const std::function<bool(const ResrvListDto &room)> &matches,
                                         const QList<Num> &queue) const
{
    auto found = dgDetail->rows<ResrvListDto>();
    std::rotate(found.begin(), found.begin() + std::max(0, dgDetail->currentIndex().row()), found.end());
    found.removeIf([&](const ResrvListDto &room) { return room.sta != StaySta::RESERVED || !matches(room); });
    // Rooms outside the queue have the index -1, which is the highest one without a sign.
    std::ranges::stable_sort(found, {}, [&](const ResrvListDto &room) { return size_t(queue.indexOf(room.id)); });
    return found;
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

static void queryFreeRooms(const ResrvListDto &room, const Callback<QVariantList> &answer)
{
    RoomQueryDto query;
    query.staOcc = "V";
    query.rmtype = room.rmtype;
    query.arr = room.arr;
    query.dep = room.dep;
    FRoomFacadeService::listByRoomQuery({}, {}, query, answer);
}

// For the first of the lines that can have the room; for none of them it is the first one again.
static void findFreeRoom(const QList<ResrvListDto> &lines, const std::function<bool(const QString &number)> &isMeant,
                         const Callback<ResrvListDto, QVariantList> &answer, int asked = 0)
{
    const auto line = lines[asked % lines.size()];
    queryFreeRooms(line, {answer, [=](const QVariantList &free) {
                              const bool isFree = std::ranges::any_of(
                                  free, [&](const QVariant &room) { return isMeant(value(room, "code").toString()); });
                              if (isFree || lines.size() == 1 || asked == lines.size())
                                  answer(line, free);
                              else
                                  findFreeRoom(lines, isMeant, answer, asked + 1);
                          }});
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
    queryFreeRooms(room, {openContext(), latestFree([this](const QVariantList &free) {
                              freeRooms->setRows(free);
                              actions->refresh();
                          })});
}

// The same for all that differ in their digits alone: "A101" and "a102".
static QString numberPattern(QString number) { return number.replace(QRegularExpression("\\d"), "0").toUpper(); }

// Takes a name or a room number that was typed in a line. Text that is written like a number counts as one. The server
// is asked whether the room is free, as the list of free rooms may not be loaded yet. A refused number changes nothing.
void ResrvList::applyTypedValue(int row)
{
    auto room = toRecord<ResrvListDto>(dgDetail->model()->row(row));
    const auto former = std::ranges::find(rooms, room.id, &ResrvListDto::id);
    const auto typed = std::exchange(room.name, former == rooms.end() ? QString() : former->name);
    dgDetail->model()->setValue(row, "name", room.name);
    const bool isChosen = dgDetail->isRowChosen();
    dgDetail->setRowChosen(false); // The line takes only one name or number.
    const bool hasLetters = std::ranges::any_of(typed, [](QChar c) { return c.isLetter(); });
    const auto isNumber = [=, form = numberPattern(typed)](const QSet<QString> &free) {
        return !hasLetters ||
               std::ranges::any_of(free, [&](const auto &number) { return numberPattern(number) == form; });
    };
    if (typed.isEmpty() || !(numberPattern(typed).contains('0') || isNumber(freeRooms->keys())))
        return nameGuest(room, typed, isChosen);
    const auto isTyped = std::bind_front(isSame, typed);
    const auto findTyped = [=, this] {
        return findRooms([&](const ResrvListDto &line) { return isTyped(line.rmno); });
    };
    QList<ResrvListDto> lines;
    for (const auto &line : isChosen ? QList{room} : roomsWithoutNumber())
        if (std::ranges::none_of(lines, std::bind_front(hasSameTypeAndDates, line)))
            lines << line;
    if (lines.isEmpty()) // All rooms have numbers, and this one may get another.
        lines << room;
    else if (!findTyped().isEmpty()) // a new one may be for a later line, of another type or for other days
        lines = lines.mid(0, 1);
    findFreeRoom(lines, isTyped,
                 {openContext(), [=, this](const ResrvListDto &line, const QVariantList &free) {
                      QSet<QString> numbers;
                      for (const auto &one : free)
                          numbers.insert(value(one, "code").toString());
                      const auto number = std::ranges::find_if(numbers, isTyped);
                      const bool isFree = number != numbers.end();
                      const auto known = isFree ? QList<ResrvListDto>() : findTyped();
                      if (!isFree && known.isEmpty() && !isNumber(numbers))
                          return nameGuest(room, typed, isChosen);
                      typedRoomNumber = typed;
                      const auto meant = known.value(0, line);
                      dgDetail->select(QVariant::fromValue(meant));
                      dgDetail->setRowChosen(isChosen && meant.id == room.id);
                      freeRooms->setRows(free);
                      if (isFree) {
                          freeRooms->selectKey(*number);
                          actions->run("resrv_arrange");
                      } else if (known.isEmpty()) {
                          showFieldHint(freeRooms, LanguageUtil::getMessage(Language::text("code_not_in_list"), typed));
                      }
                  }});
}

// Saves the name for this room if the user has chosen it, or else for the next one without a guest.
void ResrvList::nameGuest(ResrvListDto room, const QString &typed, bool isChosen)
{
    const auto number = std::exchange(typedRoomNumber, {});
    if (!isChosen && !typed.isEmpty()) {
        auto lines = roomsWithoutGuest();
        if (!number.isEmpty())
            lines.removeIf([&](const ResrvListDto &line) { return !isSame(line.rmno, number); });
        if (lines.isEmpty() && !number.isEmpty()) {
            load(); // which lets a number follow also at the end of the list
            return showToast(Language::text("list_row_unchosen") + u'\n' + typed, ToastKind::Error);
        }
        room = lines.value(0);
    }
    const int row = dgDetail->model()->find(QVariant::fromValue(room));
    if (row < 0)
        return TypeAhead::rejectTyping(Language::text("list_ended"));
    const bool isOnlyBooked = isUnnamed(room);
    const auto before = std::exchange(room.name, typed);
    dgDetail->model()->setValue(row, "name", typed);
    // A new room would have the type, the days and the price from before.
    if (room.id.orZero() > 0 || !stay.isChanged())
        return saveName(room, before, isOnlyBooked);
    load();
    TheAlert::show(Language::text("resrv_save_first"), Language::infoAlert(), TheAlert::OK, nullptr,
                   {openContext(), [this](TheAlert::Button) { focusView(); }});
}

// Also when the user has gone on to another screen.
void ResrvList::saveName(const ResrvListDto &room, const QString &before, bool isOnlyBooked)
{
    auto *login = UserManager::sessionContext();
    const QPointer shown(openContext());
    // Nobody was named there, or nobody knows; what is typed next may be for the same line.
    const auto goBack = [=, this](bool isChosen) {
        if (!shown)
            return;
        typedRoomNumber = room.rmno;
        dgDetail->setRows(rooms);
        dgDetail->select(QVariant::fromValue(room));
        dgDetail->setRowChosen(isChosen);
        load();
    };
    const Callback<Fault> failed{login, [=](const Fault &fault) {
                                     MivoUtil::showFaultMessage(fault);
                                     goBack(false);
                                 }};
    const auto save = [=, this](const FMasterDto &guest) {
        const auto saved = [this, shown](const FMasterDto &guest) {
            if (!shown)
                return;
            namedRooms << guest.masterBase.id;
            selectsNext = true;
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
    // Who booked several rooms lives in one of them at most; a slip in their name may be put right there.
    const auto &booker = stay->masterGuest.name;
    const bool isSlip = room.id > 0 && MasterUtil::isTypo(room.name, booker);
    auto bookers = multiRoomBookers(rooms, isSlip ? QString() : booker);
    if (isOnlyBooked && !isSlip && countRooms(rooms).all > 1)
        bookers << booker;
    const auto giveUp = [=] { goBack(!isOnlyBooked); };
    const auto name = [=](const FMasterDto &former) {
        auto renamed = former;
        renamed.masterGuest.name = room.name;
        if (bookers.contains(former.masterGuest.name)) {
            MasterUtil::resetFormerGuest(renamed, former);
            return split(renamed);
        }
        BookerNames::confirmRename(renamed, former, {login, split}, {login, giveUp});
    };
    if (room.id > 0) {
        const auto compare = [=](const std::optional<FMasterDto> &known) {
            if (!known) {
                TheAlert::show(Language::text("stay_gone"));
                return goBack(false);
            }
            const auto &now = known->masterGuest.name;
            if (now == before || now == room.name)
                return name(*known);
            confirmOverwrite(u'\n' + now, {login, [=] { name(*known); }}, {login, giveUp});
        };
        StayDesk::load(room.id, false, {login, compare}, failed);
        return;
    }
    for (int i = 0; i < stay->rsvSrcList.size(); ++i)
        if (stay->rsvSrcList[i].id.toString() == room.masterRsvSrcId)
            name(roomOf(*stay, i));
}
