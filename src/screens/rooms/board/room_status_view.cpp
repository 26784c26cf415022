/*
 * Puts a board of room tiles together with a search field, filters, a tool tip and two panels that
 * act on selected rooms. Opening the screen first fetches the tile style and then the rooms,
 * because loadRooms() does nothing without a style; a polling task then repeats the load until the
 * screen is closed. A pressed or activated tile goes first to the active panel, and otherwise
 * leads to the tool tip, a stay or a check-in. Which of these applies depends on
 * currentStateChange and on whether the quick booking panel is hidden, and hideSelectionPanels()
 * resets both.
 */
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
constexpr int toolTipDelayMs = 2000;
// Each right is checked both for the quick booking panel and for the form opened for a single
// room, so the two ways to the same action have to keep using the same constant.
constexpr const char *checkInPermission = "recept!fit!ci", *addReservationPermission = "resrv!fit!add";

QPushButton *createBoardToggleButton(const char *iconName, const char *toolTip)
{
    auto *button = new QPushButton(icon(iconName), {});
    // A checkable button keeps its state between clicks. connectSearchAndFilters() relies on this,
    // as it takes the new state from the toggled signal.
    button->setCheckable(true);
    setTip(button, toolTip);
    setStyleClass(button, "narrow");
    return button;
}

// Whether the details of a room are shown when the mouse rests on its tile, instead of when the user presses it.
bool showsRoomDetailsOnHover() { return isOptionOn("house", "mouse_over_is_show_tips"); }

} // namespace

RoomStatusView::RoomStatusView()
    : search(new TextInputEx(icon("search"), "board_search"))
    , roomCount(new QLabel)
    , btnFilter(createBoardToggleButton("filter", "board_filter"))
    , overviewButton(createBoardToggleButton("board", "board_overview"))
    , openLegendButton(new QPushButton(icon("help"), {}))
    , actionButtonRow(new QWidget)
    , stateChangePanel(new RoomStateChangePanel([this](const QString &typed) { return findTypedRoomNumber(typed); }))
    // For check-ins and reservations.
    , quickCheckInContainer(new QuickBookingPanel([this](const QString &rmno) { return isRoomVacantAndDirty(rmno); }))
    , filterPanel(new RoomFilterPanel(itemFilter))
    , roomBoardWidget(new ChartContainer)
    , roomToolTip(new RoomToolTip(this))
    , roomPollingTask(defaultPollingSeconds, [this] { loadRoomsInBackground(); })
{
    // Has to come first, because it fills stateFilterButtons, which showRoomCounts() accesses by
    // index.
    createLayout();
    connectSearchAndFilters();
    connectSelectionPanels();
    connectBoardAndToolTip();
    // The filter buttons are created without a text and get it here. Passing the stored counts
    // back in lets a change of language rewrite the texts without a new count from the board.
    callNowAndOnLanguageChange(this, [this] { showRoomCounts(roomCountsPerFilterButton, totalRooms); });
}

void RoomStatusView::createLayout()
{
    auto *filterBar = createFilterBar();
    setTip(openLegendButton, "board_legend");
    setStyleClass(openLegendButton, "narrow");
    createActionButtons();
    // The stretch factor of 1 gives the spare width to the action buttons, which pushes the other
    // three buttons to the right edge.
    Row buttonRow{noMargin, {actionButtonRow, 1}, overviewButton, btnFilter, openLegendButton};
    buttonRow->setSpacing(Theme::size(4));

    Column{filterBar, buttonRow, stateChangePanel, quickCheckInContainer, filterPanel, {roomBoardWidget, 1}}.attachTo(
        this);
    stateChangePanel->hide();
    quickCheckInContainer->hide();
    filterPanel->hide();
    // A click on a button leaves the focus on the board, so that the user can type a room number next.
    for (const auto *buttonContainer : std::initializer_list<QWidget *>{this, actionButtonRow})
        for (auto *button : buttonContainer->findChildren<QPushButton *>(Qt::FindDirectChildrenOnly))
            button->setFocusPolicy(Qt::TabFocus);
}

void RoomStatusView::connectSearchAndFilters()
{
    connect(search, &QLineEdit::returnPressed, this, &RoomStatusView::roomQuery);
    connect(search, &TextInputEx::iconClick, this, &RoomStatusView::roomQuery);
    // Typing just moves the board to a matching room, while the search on the server waits for
    // Enter or a click on the icon. textEdited isn't emitted by clear(), so closed() can empty the
    // field without triggering a jump.
    connect(search, &QLineEdit::textEdited, roomBoardWidget, &ChartContainer::jumpToRoom);
    connect(btnFilter, &QPushButton::toggled, this, [this](bool on) {
        filterPanel->setVisible(on);
        if (!on)
            clearAllFilters(); // also releases the buttons for room states, which are outside of the panel
    });
    connect(overviewButton, &QPushButton::toggled, roomBoardWidget, &ChartContainer::setOverviewMode);
    // Hides the displayed room details, because these buttons move the tiles.
    for (auto *button : {overviewButton, btnFilter})
        connect(button, &QPushButton::toggled, this, &RoomStatusView::hideRoomToolTip);
    connect(openLegendButton, &QPushButton::clicked, this, [this] {
        // If the style hasn't arrived yet, the legend is opened with a default-constructed one.
        auto *legend = new SubListRoomHelp(tileStyle.value_or(RoomStaClass()));
        legend->openModal(openLegendButton);
    });
    // The signal carries no filter. The handler reads itemFilter, which the panel received in the
    // constructor, and passes it on to the board.
    connect(filterPanel, &RoomFilterPanel::filterChanged, this, [this] {
        hideRoomToolTip();
        roomBoardWidget->setRoomFilter(itemFilter);
    });
}

void RoomStatusView::connectSelectionPanels()
{
    connect(quickCheckInContainer, &QuickBookingPanel::checkInFinished, this, &RoomStatusView::openNewlyCheckedInStays);
    connect(quickCheckInContainer, &QuickBookingPanel::memberInputFinished, roomBoardWidget,
            [this] { roomBoardWidget->setFocus(); });
    connect(stateChangePanel, &RoomStateChangePanel::confirmed, this, &RoomStatusView::sendStateChange);
    // In the panel, the room that was selected last is the first one. The board needs the opposite order.
    connect(stateChangePanel, &RoomStateChangePanel::roomNumbersEdited, roomBoardWidget,
            [this](const QStringList &numbers) {
                // If the panel lists 103, 102, 101, the board gets 101, 102, 103.
                // handleRoomPress() reverses the list in the other direction, so both places have
                // to change together.
                roomBoardWidget->selectRooms({numbers.rbegin(), numbers.rend()});
            });
    for (auto *panel : std::initializer_list<SelectedRoomsPanel *>{stateChangePanel, quickCheckInContainer}) {
        connect(panel, &SelectedRoomsPanel::cancelled, this, &RoomStatusView::endRoomSelection);
        bindShortcut(panel, Qt::Key_Escape, [this] { endRoomSelection(); });
    }
}

QLayout *RoomStatusView::createFilterBar()
{
    Row filterBar{noMargin, {search, 1}};
    filterBar->setSpacing(Theme::size(3));
    search->setMinimumWidth(Theme::size(80));
    search->setMaximumWidth(Theme::size(150));
    // The index i links three lists: the button data, stateFilterButtons and the counts from the
    // board. A button inserted at another position would show the count of a different state.
    for (int i = 0; i < RoomBoard::stateFilterButtonData().size(); ++i) {
        auto *stateFilterButton = new QPushButton;
        // Identifies the button for queued clicks, because its text changes with the number of rooms.
        stateFilterButton->setObjectName(RoomBoard::stateFilterButtonData()[i].text);
        stateFilterButton->setCheckable(true);
        setStyleClass(stateFilterButton, "segment");
        // Unlike toggled, clicked isn't emitted by setChecked(), so roomFilter() can release the
        // other buttons without being called again for each of them. The clicked button has
        // already changed its state when the signal arrives.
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
    // The room number is read when the timer fires, not when the connection is made, so the
    // request is for the room that was hovered last.
    connect(&toolTipDelayTimer, &QTimer::timeout, this, [this] { fetchAndShowRoomToolTip(toolTipRoomNumber); });
    connect(roomBoardWidget, &ChartContainer::hoveredRoomChanged, this, [this](const QString &rmno) {
        if (!showsRoomDetailsOnHover() || isSelectingRooms())
            return;
        // This also clears toolTipRoomNumber, so it has to run before the new number is stored.
        // With an empty number, the old tool tip disappears and no new delay starts.
        hideRoomToolTip();
        toolTipRoomNumber = rmno;
        if (!rmno.isEmpty())
            toolTipDelayTimer.start(toolTipDelayMs);
    });
    connect(roomToolTip, &RoomToolTip::openStayRequested, this, [](Num id) { openStay(id); });
    connect(roomToolTip, &RoomToolTip::checkInRequested, this, &RoomStatusView::openCheckIn);
    connect(roomToolTip, &RoomToolTip::newReservationRequested, this, &RoomStatusView::openNewReservation);
}

void RoomStatusView::createActionButtons()
{
    const auto createActionButton = [this](const char *textKey, const char *iconName, std::function<void()> onClick) {
        auto *button = createPushButton(textKey, this, std::move(onClick));
        button->setIcon(icon(iconName));
        return button;
    };
    // EditMasterFast is for a quick check-in, and EditR for a quick reservation.
    auto *EditMasterFast =
        createActionButton("quick_reg_model", "key", [this] { startQuickBooking(QuickBookingPanel::CheckIn); });
    auto *EditR =
        createActionButton("res_model", "calendar", [this] { startQuickBooking(QuickBookingPanel::Reserve); });
    auto *clean = createActionButton("clean_house", "cleaning",
                                     [this] { startStateChange(*RoomChanges::findCommand(RoomChanges::Clean)); });
    auto *DoorCard = createActionButton("door_card", "card", ReadDoorCardDialog::openAndReadCard);
    auto *quickCheckInByPolice =
        createActionButton("board_police_check_in", "identity", [this] { openPoliceCheckIn(); });
    auto *roomStatesButton = new QPushButton(icon("down"), {});
    setText(roomStatesButton, "board_states");
    connect(roomStatesButton, &QPushButton::clicked, this,
            [this, roomStatesButton] { openStateChangeMenu(roomStatesButton); });
    Row actionRow{noMargin, EditMasterFast, EditR, clean, roomStatesButton, DoorCard, quickCheckInByPolice, stretch};
    actionRow->setSpacing(Theme::size(4));
    actionRow.attachTo(actionButtonRow);
    // sizePolicy() returns a copy, so the changed policy has to be set on the widget again.
    auto policy = actionButtonRow->sizePolicy();
    policy.setRetainSizeWhenHidden(true); // keeps the position of the buttons at the right
    actionButtonRow->setSizePolicy(policy);
    // Runs after the row has been attached to its widget, because showing a button that has no
    // parent would open it as a separate window.
    EditR->setVisible(Views::hasScreen(StaticConst::CLIENT_RESRV));
}

// Opens the window for guests who are already registered with the police, but not checked in yet.
void RoomStatusView::openPoliceCheckIn()
{
    const QString anyRoom;
    // The reload below depends on the window being destroyed, not on a result from it, so it
    // doesn't matter how the user leaves the window. Qt drops the connection if the context object
    // is deleted earlier.
    auto *checkInWindow = new MasterCheckInByPolice(MasterCheckInByPolice::OpenedFromRoomBoard, anyRoom);
    // Updates the states of the rooms, because the user may have checked in guests in this window.
    connect(checkInWindow, &QObject::destroyed, contextWhileOpen(), [this] { loadRoomsInBackground(); });
    checkInWindow->open();
}

// Offers all changes of a room's state except "clean", which has its own button.
void RoomStatusView::openStateChangeMenu(QPushButton *menuButton)
{
    auto *statesMenu = new CalloutPanel;
    statesMenu->arrowStyle = "top";
    Column changeButtons{};
    for (const auto &change : RoomChanges::allCommands()) {
        // The view makes this a comparison of characters. Two plain char pointers would be
        // compared by their addresses.
        const bool isCleanCommand = change.mode == QByteArrayView(RoomChanges::Clean);
        if (isCleanCommand)
            continue;
        // The lambda may keep a reference to `change` beyond the loop, because the commands exist
        // until the end of the program. startStateChange() relies on the same rule when it stores
        // the address.
        auto *changeButton =
            statesMenu->createMenuItemButton(change.buttonTextKey, [this, &change] { startStateChange(change); });
        changeButtons->addWidget(changeButton);
    }
    changeButtons.attachTo(statesMenu->content());
    statesMenu->open(menuButton);
}

void RoomStatusView::opened()
{
    bool isNumber = false;
    const int configuredSeconds = optionValue("house", "rmmap_interval").toDouble(&isNumber);
    // An option of 3 is raised to 10, and one that isn't a number gives 300. With the extra second
    // below, the intervals are 11 and 301 seconds.
    const int seconds = std::max(minPollingSeconds, isNumber ? configuredSeconds : defaultPollingSeconds);
    roomPollingTask.setInterval(seconds + 1); // one second later than the option says
    roomPollingTask.start();
    endRoomSelection();
    loadFilterLists();
    loadTileStyleAndRooms();
    roomBoardWidget->setFocus();
}

void RoomStatusView::closed()
{
    roomPollingTask.stop();
    // endRoomSelection() would also move the keyboard focus to the board, which isn't wanted on a
    // screen that is being closed.
    hideSelectionPanels();
    roomBoardWidget->setRooms({}); // otherwise, the next opening would show outdated states until the reply
    // The text of the last search is stored apart from the text in the field. If one of them were
    // kept, the next opening would either search by a text that isn't displayed or display a text
    // that isn't applied.
    activeSearchText.clear();
    search->clear();
    hideRoomToolTip();
}

void RoomStatusView::refresh()
{
    if (tileStyle)
        loadRooms();
    else // the request for it has failed, or is still pending
        loadTileStyleAndRooms();
}

void RoomStatusView::loadFilterLists()
{
    const std::pair<const char *, const char *> filterLists[] = {{Filter::Feature, "list_room_feature_f"},
                                                                 {Filter::RoomType, "list_I_rmtype_f"},
                                                                 {Filter::Floor, "list_I_room_floor_f"},
                                                                 {Filter::CardLevel, "card_level_f"}};
    // Has to stay alive while the calls below are started. A filter list that fails to load
    // therefore doesn't disturb the user.
    const IgnoreFailuresScope backgroundCallScope;
    for (const auto &[filterCategory, list] : filterLists) {
        // The copy as a QString makes the comparisons below compare characters, and gives the
        // reply a category of its own to keep after the loop has moved on.
        const QString category = filterCategory;
        if (category == Filter::CardLevel && !isOptionOn("house", "is_card_level"))
            continue;
        // Each reply knows its category, so the lists may arrive in any order. The floors are used
        // twice: as filter options and as names on the board.
        const auto showOptions = [this, category](const QVariantList &rows) {
            filterPanel->setFilterOptions(category, rows);
            if (category == Filter::Floor)
                showFloorNames(rows);
        };
        const QString noCondition;
        FCommonFacadeService::listBySyslistMeta(list, noCondition, {contextWhileOpen(), showOptions});
    }
}

void RoomStatusView::showFloorNames(const QVariantList &floors)
{
    // If a code occurs in two rows, the name from the later row replaces the earlier one.
    QHash<QString, QString> floorNames;
    for (const auto &floor : floors)
        floorNames.insert(value(floor, "code").toString(), localizedValue(floor, "descript|descriptEn").toString());
    roomBoardWidget->setFloorNames(floorNames);
}

void RoomStatusView::loadTileStyleAndRooms()
{
    const auto applyStyleAndLoadRooms = [this](const std::optional<RoomStaClass> &found) {
        tileStyle = found;
        // Without a style the board gets no rooms, and the polling doesn't help, since loadRooms()
        // returns at once. The next refresh() or opening requests the style again.
        if (!tileStyle) { // "The room board has no display scheme."
            TheAlert::show(Language::text("no_query_house_sta_style"), TheAlert::noTitle);
            return;
        }
        // Corrects the sizes in place before the style is copied to StaticVar and to the board, so
        // that both work with the same corrected values.
        RoomBoard::replaceInvalidTileSizes(*tileStyle);
        StaticVar::roomStaClass = std::make_shared<RoomStaClass>(*tileStyle); // replaces the one loaded at the login
        roomBoardWidget->setTileStyle(*tileStyle);
        loadRooms();
    };
    FRoomFacadeService::findRoomStaClass({contextWhileOpen(), applyStyleAndLoadRooms});
}

// Loads the rooms. The selection and the scroll position are kept.
void RoomStatusView::loadRooms()
{
    // The query needs the sort order and the column layout from the style. A polling tick that
    // comes before the style has arrived ends here.
    if (!tileStyle)
        return;
    roomPollingTask.reset(); // the next automatic update follows after a full interval
    RoomStaQueryDto query;
    query.orderByColumn = tileStyle->orderByColumn;
    query.orderBySql = tileStyle->orderBySql;
    const auto showRooms = [this](const std::optional<RealTimeRoomStaPag> &page) {
        if (!page)
            return; // no changes since the last update
        // The time comes from the reply and goes into the next request, so the clock of this
        // computer plays no part in deciding what has changed.
        lastUpdateTime = page->updateTime;
        roomBoardWidget->setRooms(page->rtrs);
    };
    const char *isNewSearch = "1"; // always; what the server does with another value isn't known
    const auto &columnLayout = tileStyle->isColumn;
    // A poll, a search and a refresh can be under way at the same time. The reply goes through
    // latestRoomsRequest, because the result of an older search must not replace that of a newer
    // one.
    FRoomFacadeService::findRealTimeRoomSta(isNewSearch, lastUpdateTime, activeSearchText, query, columnLayout,
                                            {contextWhileOpen(), latestRoomsRequest(showRooms)});
}

// Like loadRooms(), but ignores errors and doesn't block the screen.
void RoomStatusView::loadRoomsInBackground()
{
    const IgnoreFailuresScope backgroundCallScope;
    loadRooms();
}

// Searches rooms by the text in the search field.
void RoomStatusView::roomQuery()
{
    hideRoomToolTip();
    // Kept in a member so that polling repeats the same search. Text that the user is still typing
    // has no effect on these updates until it is confirmed.
    activeSearchText = search->text().trimmed();
    // With the text selected, the next typed character replaces the old search.
    search->selectAll();
    loadRooms();
}

// Shows only the rooms in the state of the pressed button, or all if the button was released.
void RoomStatusView::roomFilter(int pressedButton)
{
    hideRoomToolTip();
    // Clears just the room states; what was chosen in the filter panel still applies. If button 0
    // is on and button 2 is clicked, button 0 is released and the code of button 2 is set. A
    // second click on button 2 leaves no state selected.
    itemFilter.clearSelection(Filter::RoomFlags);
    for (int i = 0; i < stateFilterButtons.size(); ++i)
        if (i != pressedButton)
            stateFilterButtons[i]->setChecked(false);
    if (stateFilterButtons[pressedButton]->isChecked())
        itemFilter.setSelected(Filter::RoomFlags, RoomBoard::stateFilterButtonData()[pressedButton].code, true);
    roomBoardWidget->setRoomFilter(itemFilter);
}

void RoomStatusView::clearAllFilters()
{
    // Without an argument, the selections of all categories are removed, not just the room states
    // as in roomFilter().
    itemFilter.clearSelection();
    for (auto *stateButton : std::as_const(stateFilterButtons))
        stateButton->setChecked(false);
    roomBoardWidget->setRoomFilter(itemFilter);
}

void RoomStatusView::showRoomCounts(const QList<int> &newCounts, int newTotal)
{
    // After a change of language, newCounts refers to this same member. QList allows such an
    // assignment to itself.
    roomCountsPerFilterButton = newCounts;
    totalRooms = newTotal;
    // value() returns 0 for an index outside the list, so the buttons show 0 as long as there are
    // no counts for them.
    for (int i = 0; i < stateFilterButtons.size(); ++i)
        stateFilterButtons[i]->setText(Language::text(RoomBoard::stateFilterButtonData()[i].text) + u' ' +
                                       QString::number(roomCountsPerFilterButton.value(i)));
    // The first buttons filter by a RoomState, in the same order. Only these have a colour. The last state, Inspected,
    // has no button of its own: such rooms count as clean.
    for (int i = RoomBoard::VacantClean; i < RoomBoard::Inspected; ++i)
        stateFilterButtons[i]->setIcon(createColourSquareIcon(
            ChartContainer::roomStateColour(tileStyle.value_or(RoomStaClass()), RoomBoard::RoomState(i))));
    roomCount->setText(Language::text("board_rooms_counted", totalRooms));
}

void RoomStatusView::startStateChange(const RoomStateCommand &change)
{
    // The right is checked before anything changes, so a refusal leaves the screen as it was.
    if (!UserManager::checkAuthAndAlert(change.permission))
        return;
    startRoomSelection();
    // From here on, isSelectingRooms() is true, and the board's signals go to the panel. The
    // address is stored, not a copy.
    currentStateChange = &change;
    stateChangePanel->openForChange(change);
    roomBoardWidget->setFocus();
}

void RoomStatusView::startQuickBooking(QuickBookingPanel::Mode mode)
{
    const bool isCheckIn = mode == QuickBookingPanel::CheckIn;
    if (!UserManager::checkAuthAndAlert(isCheckIn ? checkInPermission : addReservationPermission))
        return;
    startRoomSelection();
    quickCheckInContainer->start(mode);
    roomBoardWidget->setFocus();
}

void RoomStatusView::startRoomSelection()
{
    hideRoomToolTip();
    // Hiding the row also keeps the two modes apart: its buttons and their menu are the places
    // from which a state change or a quick booking is started, so a second one can't begin during
    // the first.
    actionButtonRow->hide();
    roomBoardWidget->setMultiSelect(true);
}

bool RoomStatusView::isSelectingRooms() const { return currentStateChange || isQuickBookingOpen(); }
// isHidden() looks at the panel's own flag, whereas isVisible() is also false when a parent is
// hidden. The mode therefore doesn't change when the whole screen is out of view.
bool RoomStatusView::isQuickBookingOpen() const { return !quickCheckInContainer->isHidden(); }
bool RoomStatusView::isQuickCheckInOpen() const { return quickCheckInContainer->isCheckInFormVisible(); }

// The rooms come last in the tab order. But while the user selects some for an action, Tab leads to its other fields.
bool RoomStatusView::focusNextPrevChild(bool next)
{
    const bool isLeavingRooms = next && roomBoardWidget->hasFocus();
    for (auto *panel : std::initializer_list<SelectedRoomsPanel *>{stateChangePanel, quickCheckInContainer}) {
        if (isLeavingRooms && panel->isVisible()) {
            panel->focusFieldAfterRoomNumbers();
            // Tells Qt that the focus has been moved. Shift+Tab, and Tab from any other widget,
            // take the normal way below.
            return true;
        }
    }
    return OCContainer::focusNextPrevChild(next);
}

void RoomStatusView::endRoomSelection()
{
    hideRoomToolTip();
    hideSelectionPanels();
    roomBoardWidget->setFocus();
}

void RoomStatusView::hideSelectionPanels()
{
    // Both signs of a selection mode are reset before the board leaves multiple selection. If the
    // board reports a changed selection then, handleRoomPress() no longer writes into a closed
    // panel.
    currentStateChange = nullptr;
    stateChangePanel->hide();
    quickCheckInContainer->hide();
    actionButtonRow->show();
    roomBoardWidget->setMultiSelect(false);
}

void RoomStatusView::sendStateChange(const QStringList &numbers, const RoomStateChangeDetails &details)
{
    // The pointer is set as long as the panel is visible. endRoomSelection() clears it, but the command still exists.
    const auto &change = *currentStateChange;
    // The rooms are split instead of refusing the whole request. If 102 doesn't fit among 101, 102
    // and 103, then 101 and 103 are sent, and the message names 102.
    QStringList applicableRooms, skippedRooms;
    for (const auto &rmno : numbers) {
        // The result is null for a number that the board doesn't know. Such a room is skipped if
        // the command has a condition, but is sent if the command applies to all rooms.
        const auto *room = roomBoardWidget->findRoomByNumber(rmno);
        const bool isForAllRooms = !change.isApplicableToRoom;
        const bool isApplicable = isForAllRooms || (room && change.isApplicableToRoom(*room));
        if (isApplicable)
            applicableRooms << rmno;
        else
            skippedRooms << rmno;
    }
    const auto skippedText =
        skippedRooms.isEmpty() ? QString() : Language::text("board_rooms_unfit", skippedRooms.join(u','));
    // Nothing is sent, and the panel stays open with its entries, so the user can correct the
    // selection.
    if (applicableRooms.isEmpty()) {
        TheAlert::show(skippedText);
        return;
    }
    endRoomSelection();
    focusAfterAction(roomBoardWidget); // a second Enter must not open a room
    // Runs when the reply arrives, after this method has returned, so it keeps its own copy of the
    // skipped rooms. The board is reloaded even if some rooms were rejected.
    const auto showResult = [this, skippedText](const QString &rejectedText) {
        loadRooms();
        // If one of the texts is empty, trimmed() removes the line break left by the join: an
        // empty text and "101" give "101". If both are empty, nothing remains and no alert
        // appears.
        const auto message = QStringList{skippedText, rejectedText}.join(u'\n').trimmed();
        if (!message.isEmpty())
            TheAlert::show(message);
    };
    RoomChanges::send(change, applicableRooms, details, {contextWhileOpen(), showResult});
}

QString RoomStatusView::findTypedRoomNumber(const QString &typed) const
{
    // The result is the number as stored in the room's data, which the panel can use in place of
    // what the user typed.
    const auto *room = roomBoardWidget->findRoomByNumber(typed);
    return room ? room->rmno : QString();
}

bool RoomStatusView::isRoomVacantAndDirty(const QString &rmno) const
{
    const auto *room = roomBoardWidget->findRoomByNumber(rmno);
    // A number that isn't on the board gives false, just like a room in another state.
    return room && RoomBoard::stateOf(*room) == RoomBoard::VacantDirty;
}

void RoomStatusView::handleRoomPress(const QString &rmno)
{
    if (currentStateChange) {
        const auto &numbers = roomBoardWidget->selectItems();
        stateChangePanel->setRoomNumbersText({numbers.rbegin(), numbers.rend()}); // the latest room first
        return;
    }
    if (isQuickBookingOpen()) {
        QList<RealTimeRoomSta> selectedRooms;
        for (const auto &number : roomBoardWidget->selectItems())
            if (const auto *room = roomBoardWidget->findRoomByNumber(number))
                selectedRooms << *room;
        // The panel decides which of the selected rooms it accepts. Writing its answer back to the
        // board deselects the others, so the board and the panel show the same rooms.
        const auto bookableRooms = quickCheckInContainer->selectBookableRooms(selectedRooms);
        roomBoardWidget->selectRooms(bookableRooms);
        return;
    }
    if (!showsRoomDetailsOnHover())
        fetchAndShowRoomToolTip(rmno);
}

void RoomStatusView::fetchAndShowRoomToolTip(const QString &rmno)
{
    // Checked here too, because this method is reached from the timer, from a press and from an
    // activated tile, and the tool tip must not cover the board during a selection.
    if (isSelectingRooms() || rmno.isEmpty())
        return;
    // Remembers which room the pending request is for. hideRoomToolTip() clears it, so scrolling
    // or a new search makes a late reply fail the comparison below.
    toolTipRoomNumber = rmno;
    const auto showToolTip = [this, rmno](const RoomToopTip &answer) {
        // The room and its tile are looked up again for the reply, since the rooms may have been
        // reloaded or filtered in the meantime.
        const auto *room = roomBoardWidget->findRoomByNumber(rmno);
        const auto tileArea = roomBoardWidget->tileRect(rmno);
        const bool isRoomVisible = room && !tileArea.isEmpty();
        const bool isStillRequested = toolTipRoomNumber == rmno;
        if (!isRoomVisible || !isStillRequested)
            return;
        // The tile's area is relative to the viewport, but the tool tip is placed in this widget.
        // If the viewport starts at (0, 80), a tile at (10, 20) is passed on as (10, 100).
        const auto boardPosition = roomBoardWidget->viewport()->mapTo(this, QPoint());
        roomToolTip->show(*room, answer, tileArea.translated(boardPosition),
                          {boardPosition, roomBoardWidget->viewport()->size()});
    };
    const IgnoreFailuresScope backgroundCallScope;
    FRoomFacadeService::findRoomToopTipByRoomNo(rmno, {contextWhileOpen(), latestToolTipRequest(showToolTip)});
}

void RoomStatusView::hideRoomToolTip()
{
    // A tool tip can be waiting for its delay, waiting for the server or already on the screen.
    // All three have to be ended, or it would appear again after being hidden.
    toolTipDelayTimer.stop();
    latestToolTipRequest.discardPending();
    toolTipRoomNumber.clear();
    roomToolTip->hide();
}

// Opens the stay of the guest in the room. If the room is vacant, starts a check-in, or shows why it is closed.
void RoomStatusView::handleRoomActivated(const QString &rmno)
{
    // During a selection, activating a tile continues the open action and doesn't open the room.
    // Without these two checks, Enter would leave the panel for a stay or a check-in.
    if (currentStateChange)
        return stateChangePanel->continueAfterRoomSelection();
    if (isQuickBookingOpen())
        return quickCheckInContainer->pressOkButton();
    const auto *room = roomBoardWidget->findRoomByNumber(rmno);
    if (!room)
        return;
    if (room->isOccupied())
        return fetchAndOpenStayInRoom(rmno);
    const bool isOutOfUse = room->roomSta == RoomSta::OUT_OF_ORDER || room->roomSta == RoomSta::OUT_OF_SERVICE;
    // Called directly, so the reason for the closure also appears when the option shows details on
    // hover.
    if (isOutOfUse)
        fetchAndShowRoomToolTip(rmno);
    else
        openCheckIn(rmno);
}

void RoomStatusView::fetchAndOpenStayInRoom(const QString &rmno)
{
    // Opens the first stay in the list that is in house, even if several guests share the room. If
    // the server reports none, nothing opens.
    const auto openStayInHouse = [](const RoomToopTip &answer) {
        const auto &staysInRoom = answer.lrif;
        for (const auto &stay : staysInRoom)
            if (stay.sta == StaySta::IN_HOUSE)
                return openStay(stay.accntId.toDouble());
    };
    hideRoomToolTip();
    // The "busy mask" blocks the window until the reply arrives.
    FRoomFacadeService::findRoomToopTipWithBusyMask(rmno, {contextWhileOpen(), openStayInHouse});
}

// Opens the check-in form for the guest expected in this room, or for a guest without a reservation (a walk-in) if none
// is expected.
void RoomStatusView::openCheckIn(const QString &rmno)
{
    const auto *room = roomBoardWidget->findRoomByNumber(rmno);
    if (!room || !UserManager::checkAuthAndAlert(checkInPermission))
        return;
    // The room type is copied, because the pointer to the room may no longer be valid when the
    // reply arrives.
    const auto openStayOrWalkIn = [rmno, rmtype = room->rmtype](const RoomToopTip &answer) {
        const auto stepWithCheckInButton = StaticConst::MASTER_STEP5;
        const auto &staysInRoom = answer.lrif;
        for (const auto &stay : staysInRoom) {
            // An arrival date in the past counts as well: on 12 May, a reservation for 11 May is
            // opened, but one for 13 May isn't. The date comes from the server's time, so a wrong
            // clock on this computer does no harm.
            const bool isGuestExpected =
                stay.sta == StaySta::RESERVED && stay.arr.date() <= DateUtils::serverTime().date();
            if (isGuestExpected)
                return openStay(stay.accntId.toDouble(), StayScreenChoice::Automatic, stepWithCheckInButton);
        }
        // Reached if no reservation matches. The room and its type are filled in, so the user
        // doesn't have to choose them again.
        auto walkIn = DataUtil::generateInitFMasterDto();
        walkIn.masterBase.rmno = rmno;
        walkIn.masterBase.rmtype = rmtype;
        Views::openClient(Views::screenPreferredByHotel(StaticConst::CLIENT_MASTER), QVariant::fromValue(walkIn));
    };
    hideRoomToolTip();
    FRoomFacadeService::findRoomToopTipWithBusyMask(rmno, {contextWhileOpen(), openStayOrWalkIn});
}

void RoomStatusView::openNewlyCheckedInStays(const QList<ResrvListDto> &stays)
{
    // No guest was checked in, maybe because a colleague has sold the room.
    if (stays.isEmpty())
        return loadRoomsInBackground();
    // The selection ends after a success. In the case above it is kept, so the user can pick
    // another room right away.
    endRoomSelection();
    loadRooms();
    Views::openClient(StaticConst::CLIENT_MASTER_QUICK, QVariant::fromValue(stays));
}

void RoomStatusView::openNewReservation(const QString &rmno)
{
    const auto *room = roomBoardWidget->findRoomByNumber(rmno);
    if (!room || !UserManager::checkAuthAndAlert(addReservationPermission))
        return;
    FMasterDto reservation;
    MivoUtil::resetDefaultReserveValues(reservation);
    // Set after the defaults have been filled in, so that they can't overwrite it.
    reservation.masterBase.sta = StaySta::RESERVED;
    // The reservation screen takes the selected room and the number of nights from `value`.
    const QVariantMap roomNumbersByType{{room->rmtype, rmno}};
    // For room 101 of a type DBL, the value holds rmtypeMap with DBL pointing to 101, and days
    // with 1.
    reservation.value = QVariantMap{{"rmtypeMap", roomNumbersByType}, {"days", 1}};
    Views::openClient(Views::screenPreferredByHotel(StaticConst::CLIENT_RESRV), QVariant::fromValue(reservation));
}
