#include "screens/rooms/board/room_status_view.h"

#include "app/open_stay.h"
#include "app/rights.h"
#include "app/window/module_area.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "hotel/room/room_service.h"
#include "hotel/shared/constants.h"
#include "hotel/shared/shared_state.h"
#include "hotel/stay/new_stay_defaults.h"
#include "hotel/stay/stay.h"
#include "local/options.h"
#include "remote/call_context.h"
#include "screens/checkin/quick/master_check_in_by_police.h"
#include "screens/rooms/board/chart_container.h"
#include "screens/rooms/board/quick_booking_panel.h"
#include "screens/rooms/board/room_change_panel.h"
#include "screens/rooms/board/room_filter_panel.h"
#include "screens/rooms/board/room_legend.h"
#include "screens/rooms/board/room_tool_tip.h"
#include "screens/rooms/doorcard/door_card_make.h"
#include "ui/fields/inputs.h"
#include "ui/forms/layout.h"
#include "ui/grids/record_model.h"
#include "ui/input/shortcut.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/icon.h"

#include <QLabel>
#include <QPushButton>

using RoomBoard::Filter;

namespace {

constexpr int defaultInterval = 300, minInterval = 10; // in seconds

} // namespace

RoomStatusView::RoomStatusView()
    : search(new TextInputEx(icon("search"), "board_search"))
    , roomCount(new QLabel)
    , btnFilter(new QPushButton)
    , actions(new QWidget)
    , changePanel(new RoomChangePanel([this](const QString &number) {
        const auto *room = chart->room(number);
        return room ? room->rmno : QString();
    }))
    , quickCheckInContainer(new QuickBookingPanel([this](const QString &rmno) {
        const auto *room = chart->room(rmno);
        return room && RoomBoard::stateOf(*room) == RoomBoard::VacantDirty;
    }))
    , filterPanel(new RoomFilterPanel(itemFilter))
    , chart(new ChartContainer)
    , tip(new RoomToolTip(this))
    , poll(defaultInterval + 1, [this] { load(true); })
{
    Row bar{noMargin, {search, 1}};
    bar->setSpacing(Theme::size(3));
    search->setMinimumWidth(Theme::size(80));
    search->setMaximumWidth(Theme::size(150));
    for (int i = 0; i < RoomBoard::toggles().size(); ++i) {
        auto *toggle = new QPushButton;
        toggle->setObjectName(RoomBoard::toggles()[i].text);
        toggle->setCheckable(true);
        setStyleClass(toggle, "segment");
        connect(toggle, &QPushButton::clicked, this, [this, i] { roomFilter(i); });
        flagToggles << toggle;
        bar->addWidget(toggle);
    }
    bar->addWidget(roomCount);
    bar->addStretch();
    auto *help = new QPushButton(icon("help"), {});
    setTip(help, "board_legend");
    setStyleClass(help, "narrow");
    auto *overview = new QPushButton;
    for (const auto &[button, picture, tip] :
         {std::tuple(overview, "board", "board_overview"), {btnFilter, "filter", "board_filter"}}) {
        button->setIcon(icon(picture));
        button->setCheckable(true);
        setTip(button, tip);
        setStyleClass(button, "narrow");
    }

    createActions();
    Row views{noMargin, {actions, 1}, overview, btnFilter, help};
    views->setSpacing(Theme::size(4));

    Column{bar, views, changePanel, quickCheckInContainer, filterPanel, {chart, 1}}.attachTo(this);
    changePanel->hide();
    quickCheckInContainer->hide();
    filterPanel->hide();
    for (const auto *line : std::initializer_list<QWidget *>{this, actions})
        for (auto *button : line->findChildren<QPushButton *>(Qt::FindDirectChildrenOnly))
            button->setFocusPolicy(Qt::TabFocus); // so that after a click, the board receives a typed room number

    connect(search, &QLineEdit::returnPressed, this, &RoomStatusView::roomQuery);
    connect(search, &TextInputEx::iconClick, this, &RoomStatusView::roomQuery);
    connect(search, &QLineEdit::textEdited, chart, &ChartContainer::jumpToRoom);
    connect(btnFilter, &QPushButton::toggled, this, [this](bool on) {
        filterPanel->setVisible(on);
        if (!on) {
            itemFilter.clear();
            for (auto *toggle : std::as_const(flagToggles))
                toggle->setChecked(false);
            chart->setItemFilter(itemFilter);
        }
    });
    connect(overview, &QPushButton::toggled, chart, &ChartContainer::setOverview);
    // Hides the displayed room details, because these buttons move the tiles.
    for (auto *view : {overview, btnFilter})
        connect(view, &QPushButton::toggled, this, &RoomStatusView::hideTip);
    connect(help, &QPushButton::clicked, this,
            [this, help] { (new SubListRoomHelp(tileStyle.value_or(RoomStaClass())))->open(help, true); });
    connect(filterPanel, &RoomFilterPanel::filterChanged, this, [this] {
        hideTip();
        chart->setItemFilter(itemFilter);
    });
    connect(quickCheckInContainer, &QuickBookingPanel::checkedIn, this, &RoomStatusView::openCheckedInStays);
    connect(quickCheckInContainer, &QuickBookingPanel::guestInputFinished, chart, [this] { chart->setFocus(); });
    connect(changePanel, &RoomChangePanel::confirmed, this, &RoomStatusView::sendChange);
    // The panel begins with the room that was selected last, but the board expects the rooms in the order of selection.
    connect(changePanel, &RoomChangePanel::roomNumbersEdited, chart, [this](const QStringList &numbers) {
        chart->select({numbers.rbegin(), numbers.rend()});
    });
    for (auto *panel : std::initializer_list<RoomSelectionPanel *>{changePanel, quickCheckInContainer}) {
        connect(panel, &RoomSelectionPanel::cancelled, this, &RoomStatusView::endRoomSelection);
        bindShortcut(panel, Qt::Key_Escape, [this] { endRoomSelection(); });
    }

    connect(chart, &ChartContainer::roomPressed, this, &RoomStatusView::handleRoomPress);
    connect(chart, &ChartContainer::roomActivated, this, &RoomStatusView::openRoom);
    connect(chart, &ChartContainer::scrolled, this, &RoomStatusView::hideTip);
    connect(chart, &ChartContainer::countsChanged, this, &RoomStatusView::showCounts);
    tipDelay.setSingleShot(true);
    connect(&tipDelay, &QTimer::timeout, this, [this] { showTip(tipRoom); });
    connect(chart, &ChartContainer::roomHovered, this, [this](const QString &rmno) {
        if (!isOptionOn("house", "mouse_over_is_show_tips") || isSelectingRooms())
            return;
        hideTip();
        tipRoom = rmno;
        if (!rmno.isEmpty())
            tipDelay.start(2000);
    });
    connect(tip, &RoomToolTip::openStayRequested, this, [](Num id) { openStay(id); });
    connect(tip, &RoomToolTip::checkInRequested, this, &RoomStatusView::checkIn);
    connect(tip, &RoomToolTip::reservationRequested, this, &RoomStatusView::reserve);
    followLanguage(this, [this] { showCounts(flagCounts, totalRooms); });
}

void RoomStatusView::createActions()
{
    const auto action = [this](const char *name, const char *picture, std::function<void()> onClick) {
        auto *button = pushButton(name, this, std::move(onClick));
        button->setIcon(icon(picture));
        return button;
    };
    auto *EditMasterFast = action("quick_reg_model", "key", [this] { startQuickBooking(true); }),
         *EditR = action("res_model", "calendar", [this] { startQuickBooking(false); }),
         *clean = action("clean_house", "cleaning", [this] { startChange(*RoomChanges::find("C")); }),
         *DoorCard = action("door_card", "card", DoorCardReader::readCard),
         *quickCheckInByPolice = action("board_police_check_in", "identity", [this] {
             auto *checkInWindow = new MasterCheckInByPolice("roomSta", {});
             // Shows the rooms of guests who were checked in there.
             connect(checkInWindow, &QObject::destroyed, openContext(), [this] { load(true); });
             checkInWindow->open();
         });
    auto *states = new QPushButton(icon("down"), {});
    setText(states, "board_states");
    connect(states, &QPushButton::clicked, this, [this, states] {
        auto *callout = new CalloutPanel;
        callout->arrowStyle = "top";
        Column changes{};
        for (const auto &change : RoomChanges::table())
            if (change.mode != QByteArrayView("C"))
                changes->addWidget(callout->makeActionButton(change.name, [this, &change] { startChange(change); }));
        changes.attachTo(callout->content());
        callout->open(states);
    });
    Row actionRow{noMargin, EditMasterFast, EditR, clean, states, DoorCard, quickCheckInByPolice, stretch};
    actionRow->setSpacing(Theme::size(4));
    actionRow.attachTo(actions);
    auto policy = actions->sizePolicy();
    policy.setRetainSizeWhenHidden(true); // keeps the position of the buttons at the right
    actions->setSizePolicy(policy);
    EditR->setVisible(Views::hasClient(StaticConst::CLIENT_RESRV));
}

void RoomStatusView::opened()
{
    bool isNumber = false;
    const int interval = optionValue("house", "rmmap_interval").toDouble(&isNumber);
    poll.setInterval(std::max(minInterval, isNumber ? interval : defaultInterval) + 1);
    poll.start();
    endRoomSelection();
    loadLists();
    loadTileStyle();
    chart->setFocus();
}

void RoomStatusView::closed()
{
    poll.stop();
    currentChange = nullptr;
    changePanel->hide();
    quickCheckInContainer->hide();
    actions->show();
    chart->setMultiSelect(false);
    chart->setRooms({});
    activeSearch.clear();
    search->clear();
    hideTip();
}

void RoomStatusView::refresh()
{
    if (tileStyle)
        load(false);
    else
        loadTileStyle();
}

void RoomStatusView::loadLists()
{
    const std::pair<const char *, const char *> lists[] = {{Filter::Feature, "list_room_feature_f"},
                                                           {Filter::Type, "list_I_rmtype_f"},
                                                           {Filter::Floor, "list_I_room_floor_f"},
                                                           {Filter::CardLevel, "card_level_f"}};
    const IgnoreFailures background;
    for (const auto &[category, list] : lists) {
        if (category == Filter::CardLevel && !isOptionOn("house", "is_card_level"))
            continue;
        FCommonFacadeService::listBySyslistMeta(
            {}, list, {}, {openContext(), [this, category = QString(category)](const QVariantList &rows) {
                               filterPanel->setItems(category, rows);
                               if (category != QLatin1String(Filter::Floor))
                                   return;
                               QHash<QString, QString> names;
                               for (const auto &row : rows)
                                   names.insert(value(row, "code").toString(),
                                                localizedValue(row, "descript|descriptEn").toString());
                               chart->setFloorNames(names);
                           }});
    }
}

void RoomStatusView::loadTileStyle()
{
    FRoomFacadeService::findRoomStaClass(
        {}, {openContext(), [this](const std::optional<RoomStaClass> &found) {
                 tileStyle = found;
                 if (!tileStyle)
                     return void(TheAlert::show(Language::text("no_query_house_sta_style"), {}));
                 RoomBoard::clampTileSizes(*tileStyle);
                 StaticVar::roomStaClass = std::make_shared<RoomStaClass>(*tileStyle);
                 chart->setRoomStaClass(*tileStyle);
                 load(false);
             }});
}

// Loads the rooms. With `quietly`, this is an update in the background, which ignores errors and doesn't block the
// screen. The selection and the scroll position are kept.
void RoomStatusView::load(bool quietly)
{
    if (!tileStyle)
        return;
    poll.reset();
    RoomStaQueryDto query;
    query.orderByColumn = tileStyle->orderByColumn;
    query.orderBySql = tileStyle->orderBySql;
    std::optional<IgnoreFailures> background;
    if (quietly)
        background.emplace();
    FRoomFacadeService::findRealTimeRoomSta(
        "1", lastUpdate, activeSearch, query, tileStyle->isColumn, {},
        {openContext(), latestRooms([this](const std::optional<RealTimeRoomStaPag> &page) {
             if (!page)
                 return; // no changes since the last update
             lastUpdate = page->updateTime;
             chart->setRooms(page->rtrs);
         })});
}

void RoomStatusView::roomQuery()
{
    hideTip();
    activeSearch = search->text().trimmed();
    search->selectAll();
    load(false);
}

void RoomStatusView::roomFilter(int pressedToggle)
{
    hideTip();
    itemFilter.clear(Filter::Status);
    for (int i = 0; i < flagToggles.size(); ++i)
        if (i != pressedToggle)
            flagToggles[i]->setChecked(false);
    if (flagToggles[pressedToggle]->isChecked())
        itemFilter.set(Filter::Status, RoomBoard::toggles()[pressedToggle].code, true);
    chart->setItemFilter(itemFilter);
}

void RoomStatusView::showCounts(const QList<int> &newCounts, int newTotal)
{
    flagCounts = newCounts;
    totalRooms = newTotal;
    for (int i = 0; i < flagToggles.size(); ++i)
        flagToggles[i]->setText(Language::text(RoomBoard::toggles()[i].text) + u' ' +
                                QString::number(flagCounts.value(i)));
    for (int i = RoomBoard::VacantClean; i < RoomBoard::Inspected; ++i)
        flagToggles[i]->setIcon(
            colourSwatch(ChartContainer::stateColour(tileStyle.value_or(RoomStaClass()), RoomBoard::State(i))));
    roomCount->setText(LanguageUtil::getMessage(Language::text("board_rooms_counted"), totalRooms));
}

void RoomStatusView::startChange(const RoomChange &change)
{
    if (!UserManager::checkAuthAndAlert(change.permission))
        return;
    startRoomSelection();
    currentChange = &change;
    changePanel->startChange(change);
    chart->setFocus();
}

void RoomStatusView::startQuickBooking(bool checkIn)
{
    if (!UserManager::checkAuthAndAlert(checkIn ? "recept!fit!ci" : "resrv!fit!add"))
        return;
    startRoomSelection();
    quickCheckInContainer->start(checkIn ? QuickBookingPanel::CheckIn : QuickBookingPanel::Reserve);
    chart->setFocus();
}

void RoomStatusView::startRoomSelection()
{
    hideTip();
    actions->hide();
    chart->setMultiSelect(true);
}

bool RoomStatusView::isSelectingRooms() const { return currentChange || !quickCheckInContainer->isHidden(); }
bool RoomStatusView::isCheckingIn() const { return quickCheckInContainer->isCheckingIn(); }

void RoomStatusView::endRoomSelection()
{
    currentChange = nullptr;
    hideTip();
    changePanel->hide();
    quickCheckInContainer->hide();
    actions->show();
    chart->setMultiSelect(false);
    chart->setFocus();
}

void RoomStatusView::sendChange(const QStringList &numbers, const RoomChangeDetails &details)
{
    QStringList applicableRooms = numbers, otherRooms;
    if (currentChange->isApplicable) {
        applicableRooms.removeIf([this](const QString &rmno) {
            const auto *room = chart->room(rmno);
            return !room || !currentChange->isApplicable(*room);
        });
        for (const auto &rmno : numbers)
            if (!applicableRooms.contains(rmno))
                otherRooms << rmno;
    }
    const auto skippedText = otherRooms.isEmpty()
                                 ? QString()
                                 : LanguageUtil::getMessage(Language::text("board_rooms_unfit"), otherRooms.join(u','));
    if (applicableRooms.isEmpty())
        return void(TheAlert::show(skippedText));
    const auto &change = *currentChange;
    endRoomSelection();
    focusIgnoringEnter(chart); // a second Enter must not open a room
    RoomChanges::send(change, applicableRooms, details,
                      {openContext(), [this, skippedText](const QString &rejectedText) {
                           load(false);
                           const auto message = QStringList{skippedText, rejectedText}.join(u'\n').trimmed();
                           if (!message.isEmpty())
                               TheAlert::show(message);
                       }});
}

void RoomStatusView::handleRoomPress(const QString &rmno)
{
    if (currentChange) {
        auto numbers = chart->selectItems();
        std::reverse(numbers.begin(), numbers.end());
        return changePanel->showRooms(numbers);
    }
    if (isSelectingRooms()) {
        QList<RealTimeRoomSta> selectedRooms;
        for (const auto &number : chart->selectItems())
            if (const auto *room = chart->room(number))
                selectedRooms << *room;
        return chart->select(quickCheckInContainer->setRooms(selectedRooms));
    }
    if (!isOptionOn("house", "mouse_over_is_show_tips"))
        showTip(rmno);
}

void RoomStatusView::showTip(const QString &rmno)
{
    if (isSelectingRooms() || rmno.isEmpty())
        return;
    tipRoom = rmno;
    const IgnoreFailures background;
    FRoomFacadeService::findRoomToopTipByRoomNo(
        rmno, {}, {openContext(), latestTip([this, rmno](const RoomToopTip &answer) {
                       const auto *room = chart->room(rmno);
                       const auto tile = chart->tileRect(rmno);
                       if (!room || tile.isEmpty() || tipRoom != rmno)
                           return;
                       const auto corner = chart->viewport()->mapTo(this, QPoint());
                       tip->show(*room, answer, tile.translated(corner), {corner, chart->viewport()->size()});
                   })});
}

void RoomStatusView::hideTip()
{
    tipDelay.stop();
    latestTip.discardPending();
    tipRoom.clear();
    tip->hide();
}

// Opens the stay of the guest in the room. If the room is vacant, starts a check-in.
void RoomStatusView::openRoom(const QString &rmno)
{
    if (currentChange)
        return changePanel->submit();
    if (isSelectingRooms())
        return quickCheckInContainer->submit();
    const auto *room = chart->room(rmno);
    if (!room)
        return;
    if (room->occSta != u"O")
        return room->roomSta == u"O" || room->roomSta == u"S" ? showTip(rmno) : checkIn(rmno);
    hideTip();
    FRoomFacadeService::openRoomByRoomNo(rmno, {}, {openContext(), [](const RoomToopTip &answer) {
                                                        for (const auto &stay : answer.lrif)
                                                            if (stay.sta == StaySta::IN_HOUSE)
                                                                return openStay(stay.accntId.toDouble());
                                                    }});
}

// Checks in the expected guest or a walk-in.
void RoomStatusView::checkIn(const QString &rmno)
{
    const auto *room = chart->room(rmno);
    if (!room || !UserManager::checkAuthAndAlert("recept!fit!ci"))
        return;
    const auto open = [rmno, rmtype = room->rmtype](const RoomToopTip &answer) {
        for (const auto &stay : answer.lrif)
            if (stay.sta == StaySta::RESERVED && stay.arr.date() <= DateUtils::serverTime().date())
                return openStay(stay.accntId.toDouble(), OpenStay::Any,
                                StaticConst::MASTER_STEP5); // the step with the "Check in" button
        auto stay = DataUtil::generateInitFMasterDto();
        stay.masterBase.rmno = rmno;
        stay.masterBase.rmtype = rmtype;
        Views::openClient(Views::preferredScreen(StaticConst::CLIENT_MASTER), QVariant::fromValue(stay));
    };
    hideTip();
    FRoomFacadeService::openRoomByRoomNo(rmno, {}, {openContext(), open});
}

void RoomStatusView::openCheckedInStays(const QList<ResrvListDto> &stays)
{
    if (stays.isEmpty())
        return load(true); // a colleague may have sold the room
    endRoomSelection();
    load(false);
    Views::openClient(StaticConst::CLIENT_MASTER_QUICK, QVariant::fromValue(stays));
}

void RoomStatusView::reserve(const QString &rmno)
{
    const auto *room = chart->room(rmno);
    if (!room || !UserManager::checkAuthAndAlert("resrv!fit!add"))
        return;
    FMasterDto reservation;
    MivoUtil::resetDefaultReserveValues(reservation);
    reservation.masterBase.sta = StaySta::RESERVED;
    reservation.value = QVariantMap{{"rmtypeMap", QVariantMap{{room->rmtype, rmno}}}, {"days", 1}};
    Views::openClient(Views::preferredScreen(StaticConst::CLIENT_RESRV), QVariant::fromValue(reservation));
}
