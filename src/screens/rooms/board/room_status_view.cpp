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
#include "screens/rooms/board/room_filter_panel.h"
#include "screens/rooms/board/room_legend.h"
#include "screens/rooms/board/room_state_change_panel.h"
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

constexpr int defaultPollingSeconds = 300, minPollingSeconds = 10;

} // namespace

RoomStatusView::RoomStatusView()
    : search(new TextInputEx(icon("search"), "board_search"))
    , roomCount(new QLabel)
    , btnFilter(new QPushButton)
    , actionButtonRow(new QWidget)
    , stateChangePanel(new RoomStateChangePanel([this](const QString &number) {
        const auto *room = roomBoardWidget->findRoomByNumber(number);
        return room ? room->rmno : QString();
    }))
    , quickCheckInContainer(new QuickBookingPanel([this](const QString &rmno) {
        const auto *room = roomBoardWidget->findRoomByNumber(rmno);
        return room && RoomBoard::stateOf(*room) == RoomBoard::VacantDirty;
    }))
    , filterPanel(new RoomFilterPanel(itemFilter))
    , roomBoardWidget(new ChartContainer)
    , roomToolTip(new RoomToolTip(this))
    , roomPollingTask(defaultPollingSeconds, [this] { loadRoomsInBackground(); })
{
    auto *filterBar = createFilterBar();
    auto *openLegendButton = new QPushButton(icon("help"), {});
    setTip(openLegendButton, "board_legend");
    setStyleClass(openLegendButton, "narrow");
    auto *overviewButton = new QPushButton;
    for (const auto &[button, picture, toolTip] :
         {std::tuple(overviewButton, "board", "board_overview"), {btnFilter, "filter", "board_filter"}}) {
        button->setIcon(icon(picture));
        button->setCheckable(true);
        setTip(button, toolTip);
        setStyleClass(button, "narrow");
    }

    createActionButtons();
    Row buttonRow{noMargin, {actionButtonRow, 1}, overviewButton, btnFilter, openLegendButton};
    buttonRow->setSpacing(Theme::size(4));

    Column{filterBar, buttonRow, stateChangePanel, quickCheckInContainer, filterPanel, {roomBoardWidget, 1}}.attachTo(
        this);
    stateChangePanel->hide();
    quickCheckInContainer->hide();
    filterPanel->hide();
    for (const auto *line : std::initializer_list<QWidget *>{this, actionButtonRow})
        for (auto *button : line->findChildren<QPushButton *>(Qt::FindDirectChildrenOnly))
            button->setFocusPolicy(Qt::TabFocus); // so that after a click, the board receives a typed room number

    connect(search, &QLineEdit::returnPressed, this, &RoomStatusView::roomQuery);
    connect(search, &TextInputEx::iconClick, this, &RoomStatusView::roomQuery);
    connect(search, &QLineEdit::textEdited, roomBoardWidget, &ChartContainer::jumpToRoom);
    connect(btnFilter, &QPushButton::toggled, this, [this](bool on) {
        filterPanel->setVisible(on);
        if (!on) {
            itemFilter.clearSelection();
            for (auto *stateButton : std::as_const(stateFilterButtons))
                stateButton->setChecked(false);
            roomBoardWidget->setRoomFilter(itemFilter);
        }
    });
    connect(overviewButton, &QPushButton::toggled, roomBoardWidget, &ChartContainer::setOverviewMode);
    // Hides the displayed room details, because these buttons move the tiles.
    for (auto *view : {overviewButton, btnFilter})
        connect(view, &QPushButton::toggled, this, &RoomStatusView::hideRoomToolTip);
    connect(openLegendButton, &QPushButton::clicked, this, [this, openLegendButton] {
        (new SubListRoomHelp(tileStyle.value_or(RoomStaClass())))->openModal(openLegendButton);
    });
    connect(filterPanel, &RoomFilterPanel::filterChanged, this, [this] {
        hideRoomToolTip();
        roomBoardWidget->setRoomFilter(itemFilter);
    });
    connect(quickCheckInContainer, &QuickBookingPanel::guestsCheckedIn, this, &RoomStatusView::openNewlyCheckedInStays);
    connect(quickCheckInContainer, &QuickBookingPanel::memberInputFinished, roomBoardWidget,
            [this] { roomBoardWidget->setFocus(); });
    connect(stateChangePanel, &RoomStateChangePanel::confirmed, this, &RoomStatusView::sendStateChange);
    // The panel begins with the room that was selected last, but the board expects the rooms in the order of selection.
    connect(stateChangePanel, &RoomStateChangePanel::roomNumbersEdited, roomBoardWidget,
            [this](const QStringList &numbers) {
                roomBoardWidget->selectRooms({numbers.rbegin(), numbers.rend()});
            });
    for (auto *panel : std::initializer_list<SelectedRoomsPanel *>{stateChangePanel, quickCheckInContainer}) {
        connect(panel, &SelectedRoomsPanel::cancelled, this, &RoomStatusView::endRoomSelection);
        bindShortcut(panel, Qt::Key_Escape, [this] { endRoomSelection(); });
    }
    connectBoardAndToolTip();
    callNowAndOnLanguageChange(this, [this] { showRoomCounts(roomCountsPerFilterButton, totalRooms); });
}

QLayout *RoomStatusView::createFilterBar()
{
    Row filterBar{noMargin, {search, 1}};
    filterBar->setSpacing(Theme::size(3));
    search->setMinimumWidth(Theme::size(80));
    search->setMaximumWidth(Theme::size(150));
    for (int i = 0; i < RoomBoard::stateFilterButtonData().size(); ++i) {
        auto *stateFilterButton = new QPushButton;
        stateFilterButton->setObjectName(RoomBoard::stateFilterButtonData()[i].text);
        stateFilterButton->setCheckable(true);
        setStyleClass(stateFilterButton, "segment");
        connect(stateFilterButton, &QPushButton::clicked, this, [this, i] { roomFilter(i); });
        stateFilterButtons << stateFilterButton;
        filterBar->addWidget(stateFilterButton);
    }
    filterBar->addWidget(roomCount);
    filterBar->addStretch();
    return filterBar;
}

void RoomStatusView::connectBoardAndToolTip()
{
    connect(roomBoardWidget, &ChartContainer::roomSelectionChanged, this, &RoomStatusView::handleRoomPress);
    connect(roomBoardWidget, &ChartContainer::roomActivated, this, &RoomStatusView::handleRoomActivated);
    connect(roomBoardWidget, &ChartContainer::scrolled, this, &RoomStatusView::hideRoomToolTip);
    connect(roomBoardWidget, &ChartContainer::roomCountsChanged, this, &RoomStatusView::showRoomCounts);
    toolTipDelayTimer.setSingleShot(true);
    connect(&toolTipDelayTimer, &QTimer::timeout, this, [this] { fetchAndShowRoomToolTip(toolTipRoomNumber); });
    connect(roomBoardWidget, &ChartContainer::hoveredRoomChanged, this, [this](const QString &rmno) {
        if (!isOptionOn("house", "mouse_over_is_show_tips") || isSelectingRooms())
            return;
        hideRoomToolTip();
        toolTipRoomNumber = rmno;
        if (!rmno.isEmpty())
            toolTipDelayTimer.start(2000);
    });
    connect(roomToolTip, &RoomToolTip::openStayRequested, this, [](Num id) { openStay(id); });
    connect(roomToolTip, &RoomToolTip::checkInRequested, this, &RoomStatusView::openCheckIn);
    connect(roomToolTip, &RoomToolTip::newReservationRequested, this, &RoomStatusView::openNewReservation);
}

void RoomStatusView::createActionButtons()
{
    const auto createActionButton = [this](const char *name, const char *picture, std::function<void()> onClick) {
        auto *button = createPushButton(name, this, std::move(onClick));
        button->setIcon(icon(picture));
        return button;
    };
    auto *EditMasterFast =
             createActionButton("quick_reg_model", "key", [this] { startQuickBooking(QuickBookingPanel::CheckIn); }),
         *EditR =
             createActionButton("res_model", "calendar", [this] { startQuickBooking(QuickBookingPanel::Reserve); }),
         *clean = createActionButton("clean_house", "cleaning",
                                     [this] { startStateChange(*RoomChanges::find(RoomChanges::Clean)); }),
         *DoorCard = createActionButton("door_card", "card", ReadDoorCardDialog::readCard),
         *quickCheckInByPolice = createActionButton("board_police_check_in", "identity", [this] {
             auto *checkInWindow = new MasterCheckInByPolice(MasterCheckInByPolice::OpenedFromRoomBoard, {});
             // Updates the states of the rooms, because the user may have checked in guests in this window.
             connect(checkInWindow, &QObject::destroyed, contextWhileOpen(), [this] { loadRoomsInBackground(); });
             checkInWindow->open();
         });
    auto *roomStatesButton = new QPushButton(icon("down"), {});
    setText(roomStatesButton, "board_states");
    connect(roomStatesButton, &QPushButton::clicked, this, [this, roomStatesButton] {
        auto *statesMenu = new CalloutPanel;
        statesMenu->arrowStyle = "top";
        Column changeButtons{};
        for (const auto &change : RoomChanges::table())
            if (change.mode != QByteArrayView(RoomChanges::Clean))
                changeButtons->addWidget(statesMenu->createMenuItemButton(
                    change.buttonTextKey, [this, &change] { startStateChange(change); }));
        changeButtons.attachTo(statesMenu->content());
        statesMenu->open(roomStatesButton);
    });
    Row actionRow{noMargin, EditMasterFast, EditR, clean, roomStatesButton, DoorCard, quickCheckInByPolice, stretch};
    actionRow->setSpacing(Theme::size(4));
    actionRow.attachTo(actionButtonRow);
    auto policy = actionButtonRow->sizePolicy();
    policy.setRetainSizeWhenHidden(true); // keeps the position of the buttons at the right
    actionButtonRow->setSizePolicy(policy);
    EditR->setVisible(Views::hasScreen(StaticConst::CLIENT_RESRV));
}

void RoomStatusView::opened()
{
    bool isNumber = false;
    const int configuredSeconds = optionValue("house", "rmmap_interval").toDouble(&isNumber);
    const int seconds = std::max(minPollingSeconds, isNumber ? configuredSeconds : defaultPollingSeconds);
    roomPollingTask.setInterval(seconds + 1); // periodic requests are sent a second later than configured
    roomPollingTask.start();
    endRoomSelection();
    loadFilterLists();
    loadTileStyleAndRooms();
    roomBoardWidget->setFocus();
}

void RoomStatusView::closed()
{
    roomPollingTask.stop();
    currentStateChange = nullptr;
    stateChangePanel->hide();
    quickCheckInContainer->hide();
    actionButtonRow->show();
    roomBoardWidget->setMultiSelect(false);
    roomBoardWidget->setRooms({});
    activeSearchText.clear();
    search->clear();
    hideRoomToolTip();
}

void RoomStatusView::refresh()
{
    if (tileStyle)
        loadRooms();
    else
        loadTileStyleAndRooms();
}

void RoomStatusView::loadFilterLists()
{
    const std::pair<const char *, const char *> filterLists[] = {{Filter::Feature, "list_room_feature_f"},
                                                                 {Filter::RoomType, "list_I_rmtype_f"},
                                                                 {Filter::Floor, "list_I_room_floor_f"},
                                                                 {Filter::CardLevel, "card_level_f"}};
    const IgnoreFailuresScope backgroundCallScope;
    for (const auto &[category, list] : filterLists) {
        if (category == Filter::CardLevel && !isOptionOn("house", "is_card_level"))
            continue;
        FCommonFacadeService::listBySyslistMeta(
            list, {}, {contextWhileOpen(), [this, category = QString(category)](const QVariantList &rows) {
                           filterPanel->setFilterOptions(category, rows);
                           if (category != QLatin1String(Filter::Floor))
                               return;
                           QHash<QString, QString> floorNames;
                           for (const auto &row : rows)
                               floorNames.insert(value(row, "code").toString(),
                                                 localizedValue(row, "descript|descriptEn").toString());
                           roomBoardWidget->setFloorNames(floorNames);
                       }});
    }
}

void RoomStatusView::loadTileStyleAndRooms()
{
    FRoomFacadeService::findRoomStaClass({contextWhileOpen(), [this](const std::optional<RoomStaClass> &found) {
                                              tileStyle = found;
                                              if (!tileStyle) {
                                                  TheAlert::show(Language::text("no_query_house_sta_style"),
                                                                 TheAlert::noTitle);
                                                  return;
                                              }
                                              RoomBoard::clampTileSizes(*tileStyle);
                                              StaticVar::roomStaClass = std::make_shared<RoomStaClass>(*tileStyle);
                                              roomBoardWidget->setTileStyle(*tileStyle);
                                              loadRooms();
                                          }});
}

// Loads the rooms. The selection and the scroll position are kept.
void RoomStatusView::loadRooms()
{
    if (!tileStyle)
        return;
    roomPollingTask.reset();
    RoomStaQueryDto query;
    query.orderByColumn = tileStyle->orderByColumn;
    query.orderBySql = tileStyle->orderBySql;
    FRoomFacadeService::findRealTimeRoomSta(
        "1", lastUpdateTime, activeSearchText, query, tileStyle->isColumn,
        {contextWhileOpen(), latestRoomsRequest([this](const std::optional<RealTimeRoomStaPag> &page) {
             if (!page)
                 return; // no changes since the last update
             lastUpdateTime = page->updateTime;
             roomBoardWidget->setRooms(page->rtrs);
         })});
}

// Like loadRooms(), but ignores errors and doesn't block the screen.
void RoomStatusView::loadRoomsInBackground()
{
    const IgnoreFailuresScope backgroundCallScope;
    loadRooms();
}

void RoomStatusView::roomQuery()
{
    hideRoomToolTip();
    activeSearchText = search->text().trimmed();
    search->selectAll();
    loadRooms();
}

void RoomStatusView::roomFilter(int pressedToggle)
{
    hideRoomToolTip();
    itemFilter.clearSelection(Filter::RoomFlags);
    for (int i = 0; i < stateFilterButtons.size(); ++i)
        if (i != pressedToggle)
            stateFilterButtons[i]->setChecked(false);
    if (stateFilterButtons[pressedToggle]->isChecked())
        itemFilter.setSelected(Filter::RoomFlags, RoomBoard::stateFilterButtonData()[pressedToggle].code, true);
    roomBoardWidget->setRoomFilter(itemFilter);
}

void RoomStatusView::showRoomCounts(const QList<int> &newCounts, int newTotal)
{
    roomCountsPerFilterButton = newCounts;
    totalRooms = newTotal;
    for (int i = 0; i < stateFilterButtons.size(); ++i)
        stateFilterButtons[i]->setText(Language::text(RoomBoard::stateFilterButtonData()[i].text) + u' ' +
                                       QString::number(roomCountsPerFilterButton.value(i)));
    // The first buttons filter by a RoomState, in the same order.
    for (int i = RoomBoard::VacantClean; i < RoomBoard::Inspected; ++i)
        stateFilterButtons[i]->setIcon(createColourSquareIcon(
            ChartContainer::roomStateColour(tileStyle.value_or(RoomStaClass()), RoomBoard::RoomState(i))));
    roomCount->setText(Language::text("board_rooms_counted", totalRooms));
}

void RoomStatusView::startStateChange(const RoomStateCommand &change)
{
    if (!UserManager::checkAuthAndAlert(change.permission))
        return;
    startRoomSelection();
    currentStateChange = &change;
    stateChangePanel->openForChange(change);
    roomBoardWidget->setFocus();
}

void RoomStatusView::startQuickBooking(QuickBookingPanel::Mode mode)
{
    if (!UserManager::checkAuthAndAlert(mode == QuickBookingPanel::CheckIn ? "recept!fit!ci" : "resrv!fit!add"))
        return;
    startRoomSelection();
    quickCheckInContainer->start(mode);
    roomBoardWidget->setFocus();
}

void RoomStatusView::startRoomSelection()
{
    hideRoomToolTip();
    actionButtonRow->hide();
    roomBoardWidget->setMultiSelect(true);
}

bool RoomStatusView::isSelectingRooms() const { return currentStateChange || !quickCheckInContainer->isHidden(); }
bool RoomStatusView::isQuickCheckInOpen() const { return quickCheckInContainer->isCheckInFormVisible(); }

void RoomStatusView::endRoomSelection()
{
    currentStateChange = nullptr;
    hideRoomToolTip();
    stateChangePanel->hide();
    quickCheckInContainer->hide();
    actionButtonRow->show();
    roomBoardWidget->setMultiSelect(false);
    roomBoardWidget->setFocus();
}

void RoomStatusView::sendStateChange(const QStringList &numbers, const RoomStateChangeDetails &details)
{
    QStringList applicableRooms = numbers, skippedRooms;
    if (currentStateChange->isApplicableToRoom) {
        applicableRooms.removeIf([this](const QString &rmno) {
            const auto *room = roomBoardWidget->findRoomByNumber(rmno);
            return !room || !currentStateChange->isApplicableToRoom(*room);
        });
        for (const auto &rmno : numbers)
            if (!applicableRooms.contains(rmno))
                skippedRooms << rmno;
    }
    const auto skippedText =
        skippedRooms.isEmpty() ? QString() : Language::text("board_rooms_unfit", skippedRooms.join(u','));
    if (applicableRooms.isEmpty()) {
        TheAlert::show(skippedText);
        return;
    }
    const auto &change = *currentStateChange;
    endRoomSelection();
    focusAfterAction(roomBoardWidget); // a second Enter must not open a room
    RoomChanges::send(change, applicableRooms, details,
                      {contextWhileOpen(), [this, skippedText](const QString &rejectedText) {
                           loadRooms();
                           const auto message = QStringList{skippedText, rejectedText}.join(u'\n').trimmed();
                           if (!message.isEmpty())
                               TheAlert::show(message);
                       }});
}

void RoomStatusView::handleRoomPress(const QString &rmno)
{
    if (currentStateChange) {
        auto numbers = roomBoardWidget->selectItems();
        std::reverse(numbers.begin(), numbers.end());
        return stateChangePanel->setRoomNumbersText(numbers);
    }
    if (isSelectingRooms()) {
        QList<RealTimeRoomSta> selectedRooms;
        for (const auto &number : roomBoardWidget->selectItems())
            if (const auto *room = roomBoardWidget->findRoomByNumber(number))
                selectedRooms << *room;
        return roomBoardWidget->selectRooms(quickCheckInContainer->keepOnlyBookableRooms(selectedRooms));
    }
    if (!isOptionOn("house", "mouse_over_is_show_tips"))
        fetchAndShowRoomToolTip(rmno);
}

void RoomStatusView::fetchAndShowRoomToolTip(const QString &rmno)
{
    if (isSelectingRooms() || rmno.isEmpty())
        return;
    toolTipRoomNumber = rmno;
    const IgnoreFailuresScope backgroundCallScope;
    FRoomFacadeService::findRoomToopTipByRoomNo(
        rmno, {contextWhileOpen(), latestToolTipRequest([this, rmno](const RoomToopTip &answer) {
                   const auto *room = roomBoardWidget->findRoomByNumber(rmno);
                   const auto tileArea = roomBoardWidget->tileRect(rmno);
                   if (!room || tileArea.isEmpty() || toolTipRoomNumber != rmno)
                       return;
                   const auto boardPosition = roomBoardWidget->viewport()->mapTo(this, QPoint());
                   roomToolTip->show(*room, answer, tileArea.translated(boardPosition),
                                     {boardPosition, roomBoardWidget->viewport()->size()});
               })});
}

void RoomStatusView::hideRoomToolTip()
{
    toolTipDelayTimer.stop();
    latestToolTipRequest.discardPending();
    toolTipRoomNumber.clear();
    roomToolTip->hide();
}

// Opens the stay of the guest in the room. If the room is vacant, starts a check-in.
void RoomStatusView::handleRoomActivated(const QString &rmno)
{
    if (currentStateChange)
        return stateChangePanel->confirmSelectedRooms();
    if (isSelectingRooms())
        return quickCheckInContainer->pressOkButton();
    const auto *room = roomBoardWidget->findRoomByNumber(rmno);
    if (!room)
        return;
    const bool isOutOfUse = room->roomSta == RoomSta::OUT_OF_ORDER || room->roomSta == RoomSta::OUT_OF_SERVICE;
    if (!room->isOccupied() && isOutOfUse)
        return fetchAndShowRoomToolTip(rmno);
    if (!room->isOccupied())
        return openCheckIn(rmno);
    hideRoomToolTip();
    FRoomFacadeService::findRoomToopTipWithBusyMask(rmno, {contextWhileOpen(), [](const RoomToopTip &answer) {
                                                               for (const auto &stay : answer.lrif)
                                                                   if (stay.sta == StaySta::IN_HOUSE)
                                                                       return openStay(stay.accntId.toDouble());
                                                           }});
}

// Opens the check-in form for the guest expected in this room, or for a walk-in if none is expected.
void RoomStatusView::openCheckIn(const QString &rmno)
{
    const auto *room = roomBoardWidget->findRoomByNumber(rmno);
    if (!room || !UserManager::checkAuthAndAlert("recept!fit!ci"))
        return;
    const auto openStayOrWalkIn = [rmno, rmtype = room->rmtype](const RoomToopTip &answer) {
        for (const auto &stay : answer.lrif)
            if (stay.sta == StaySta::RESERVED && stay.arr.date() <= DateUtils::serverTime().date())
                return openStay(stay.accntId.toDouble(), StayScreenChoice::Automatic,
                                StaticConst::MASTER_STEP5); // the step with the "Check in" button
        auto stay = DataUtil::generateInitFMasterDto();
        stay.masterBase.rmno = rmno;
        stay.masterBase.rmtype = rmtype;
        Views::openClient(Views::screenPreferredByHotel(StaticConst::CLIENT_MASTER), QVariant::fromValue(stay));
    };
    hideRoomToolTip();
    FRoomFacadeService::findRoomToopTipWithBusyMask(rmno, {contextWhileOpen(), openStayOrWalkIn});
}

void RoomStatusView::openNewlyCheckedInStays(const QList<ResrvListDto> &stays)
{
    // No guest was checked in, maybe because a colleague has sold the room.
    if (stays.isEmpty())
        return loadRoomsInBackground();
    endRoomSelection();
    loadRooms();
    Views::openClient(StaticConst::CLIENT_MASTER_QUICK, QVariant::fromValue(stays));
}

void RoomStatusView::openNewReservation(const QString &rmno)
{
    const auto *room = roomBoardWidget->findRoomByNumber(rmno);
    if (!room || !UserManager::checkAuthAndAlert("resrv!fit!add"))
        return;
    FMasterDto reservation;
    MivoUtil::resetDefaultReserveValues(reservation);
    reservation.masterBase.sta = StaySta::RESERVED;
    reservation.value = QVariantMap{{"rmtypeMap", QVariantMap{{room->rmtype, rmno}}}, {"days", 1}};
    Views::openClient(Views::screenPreferredByHotel(StaticConst::CLIENT_RESRV), QVariant::fromValue(reservation));
}
