#include "screens/stay/folio/folio_step.h"

#include "app/records/action_views.h"
#include "app/window/module_area.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/folio/folio_service.h"
#include "hotel/shared/event_types.h"
#include "hotel/shared/shared_state.h"
#include "hotel/stay/front_desk.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_service.h"
#include "local/options.h"
#include "remote/call_context.h"
#include "remote/service.h"
#include "screens/cashier/payments/account_actions.h"
#include "screens/stay/folio/account_remark.h"
#include "ui/forms/layout.h"
#include "ui/forms/single_choice_button_bar.h"
#include "ui/grids/grid.h"
#include "ui/grids/page_bar.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/popup.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/theme.h"

#include <QLabel>
#include <QTimer>

namespace {

QVariant amount(const QVariant &line)
{
    const bool isPayment = value(line, "arrangeCode").toString() >= u"9"; // groups of payment codes begin with "9"
    return value(line, isPayment ? "pay" : "charge");
}

// Returns when a line was posted. For a correction, this is the time of the correction.
QVariant postingTime(const QVariant &line)
{
    const auto action = value(line, "actFlag").toString();
    const bool isCorrection = action == Account::Reversal || action == Account::Reversed;
    return DateUtils::toDateTime(value(line, isCorrection ? "createDatetime" : "genDate"));
}

GridColumn createPostingTimeColumn(int width)
{
    return {.field = "genDate",
            .title = "datetime",
            .width = width,
            .format = DateUtils::shortDateAndTimeMask,
            .text = postingTime};
}

// Returns the user who has posted the line. An option of the hotel adds the number of the shift: "2-ADMIN".
QString postingUser(const QVariant &line)
{
    const auto user = value(line, "createUser").toString();
    if (user.isEmpty() || !isOptionOn("account", "mivo_show_cashier"))
        return user;
    return value(line, "cashier").toString() + '-' + user;
}

QVariant roomBalance(const QVariant &room) { return QVariant::fromValue(FrontDesk::balance(room)); }

const QList<GridColumn> folioLineColumns{
    {"rmno", "room_no", 75},
    {"taCode", "code", 55},
    {"taDescript|taDescriptEn", "descript", 130},
    {.field = "charge", .title = "amount", .width = 75, .text = amount},
    createPostingTimeColumn(125),
    {.field = "createUser", .title = "user", .width = 62, .text = postingUser},
    {.field = "closeFlag", .title = "account_sign", .width = 70, .text = settlementAndTransferMarks},
    {.field = "taRemark", .title = "remark", .width = 70, .text = lineReasonAndRemarkText}};
const QList<GridColumn> totalsByRoomColumns{{"rmno", "room_no", 120},
                                            {"charge", "charge_label", 120},
                                            {"pay", "pay_label", 120},
                                            {.field = "balance", .title = "balance", .width = 120, .text = roomBalance},
                                            // In the rows of rooms, this field has the number of lines, not a remark.
                                            {"taRemark", "count", 120}};

// The reservation's own row has no room number.
QVariant roomOrReservationText(const QVariant &row)
{
    const auto room = value(row, "rmno").toString();
    return room.isEmpty() ? Language::text("cm_resrv_label") : room;
}

// Only the row of a room has a balance, and not those of its lines.
QVariant balanceOfRoomRow(const QVariant &row)
{
    const bool isRoom = value(row, "lines").isValid() || hasUnfetchedLines(row);
    return isRoom ? roomBalance(row) : QVariant();
}

const QList<GridColumn> reservationRoomColumns{
    {.field = "rmno", .title = "room_no", .width = 120, .text = roomOrReservationText},
    {"taDescript|taDescriptEn", "descript", 150},
    {"charge", "charge_label", 95},
    {"pay", "pay_label", 95},
    {.field = "balance", .title = "balance", .width = 95, .text = balanceOfRoomRow},
    createPostingTimeColumn(120)};

constexpr int maxViewButtonWidth = 90;

int pageSize()
{
    const int size = optionValue("account", "list_account_records_f").toInt();
    return size > 0 ? size : 100;
}

} // namespace

CheckinInfo::CheckinInfo(ShownStay &stay)
    : StayScreenStep(stay)
    , folioActions(new ContextActionList<ShownFolio>(this, allFolioActions(), [this] { return shownFolio(); }))
    , allBtnBar(new SingleChoiceButtonBar({"arr_all_eff"}, maxViewButtonWidth)) // "All" and "Open"
    , curRmBtnBar(new SingleChoiceButtonBar)
    , typeBtnBar(new SingleChoiceButtonBar({"house_cate_detail_arr"}, maxViewButtonWidth)) // room, code, line
    , folioGrid(new Grid)
    , pageBar(new PageBar(folioGrid, pageSize()))
    , outdatedFolioWarning(new QLabel)
    , balanceCaption(new QLabel)
{
    folioGrid->setSelectionMode(QAbstractItemView::ExtendedSelection);
    pageBar->fetchRows = std::bind_front(&CheckinInfo::fetchFolioPage, this);
    createLayout();
    updateScopeButtonTexts();
    typeBtnBar->button(ByRoom)->hide(); // until all linked rooms are shown
    // Returns whether the row can be expanded or collapsed now.
    const auto fetchLinesBeforeExpanding = [this](const QVariant &row, bool opening) {
        if (!opening || !hasUnfetchedLines(row))
            return true;
        fetchRoomLines(row); // expands the row when the lines have arrived
        return false;
    };
    folioGrid->canToggleBranch = fetchLinesBeforeExpanding;
    connectSignals();
}

void CheckinInfo::createLayout()
{
    constexpr int buttonsPerRow = 5;
    Row totalsRow{pageBar, stretch};
    const auto addTotal = [&](QLabel *caption) {
        setStyleClass(caption, "muted");
        totalsRow->addWidget(caption);
        totalsRow->addWidget(totalLabels.emplaceBack(new QLabel));
    };
    for (const auto *captionKey : {"folio_lines_shown", "charge_label", "pay_label"}) {
        auto *caption = new QLabel;
        setText(caption, captionKey);
        addTotal(caption);
    }
    addTotal(balanceCaption);
    setStyleClass(totalLabels.last(), "title");
    setText(outdatedFolioWarning, "folio_outdated");
    setStyleClass(outdatedFolioWarning, "warning");
    outdatedFolioWarning->hide();
    Column{Row{curRmBtnBar, allBtnBar, typeBtnBar, stretch},
           {folioGrid, 1},
           outdatedFolioWarning,
           totalsRow,
           new ActionBar(folioActions, buttonsPerRow)}
        .attachTo(this);
}

void CheckinInfo::connectSignals()
{
    connect(&stay, &ShownStay::recordReplaced, this, [this] { balance.reset(); });
    connect(&stay, &ShownStay::balanceUpdated, this, [this](Money newBalance) {
        if (newBalance.hasValue())
            balance = newBalance;
    });
    connect(folioActions, &ActionList::actionFinished, this, [this](const QString &action) {
        // Users often post several charges in a row, so the button for the next one keeps the focus.
        const bool isCharge = action == u"folio_post" || action == u"folio_article";
        if (action == u"folio_back")
            StepContainer::findContaining(this)->goToPreviousStep();
        else if (!isCharge)
            moveFocusToList();
    });
    connect(folioActions, &ActionList::finishedWithUnknownOutcome, &stay, [&stay = stay] { stay.fetchAndMerge(); });
    connect(allBtnBar, &SingleChoiceButtonBar::changedByUser, this, [this] { pageBar->fetchFirstPage(); });
    connect(curRmBtnBar, &SingleChoiceButtonBar::changedByUser, this, [this](int scope) {
        setLinkedRoomFoliosShown(scope == AllLinkedRooms);
        pageBar->fetchFirstPage();
    });
    connect(typeBtnBar, &SingleChoiceButtonBar::changedByUser, this, &CheckinInfo::showFolio);
    const auto handleLinesSelectedByUser = [this] {
        isDefaultSelection = false;
        lineIdsToReselect.clear();
        handleLineSelectionChanged();
    };
    connect(folioGrid, &Grid::rowSelectionChanged, this, handleLinesSelectedByUser);
    // If the user clicks a line that is selected by default, it counts as selected by the user.
    connect(folioGrid, &Grid::clicked, this, handleLinesSelectedByUser);
    folioActions->bindToSelection(folioGrid);
    connect(folioGrid, &Grid::rowActivated, this, [this](const QVariant &row) {
        const bool isLine = row.metaType() == QMetaType::fromType<AccountTransRmDto>(); // and not a group of lines
        // If the program has selected the line, a late Enter must not open its remark.
        const bool hasUserSelectedLine = folioGrid->selectedItems().size() == 1 && !isDefaultSelection;
        if (isLine && hasUserSelectedLine)
            AccountRemarkWnd::open(toRecord<AccountTransRmDto>(row), stay->isHistory());
    });
}

void CheckinInfo::fetchFolioPage(int page, int size, const Callback<Container> &showPage)
{
    if (!stay->isHistory())
        fetchSettlements();
    if (showsWholeReservation())
        return fetchFolioTotalsByRoom(showPage);
    // Loads in the background, because the user may already be pressing shortcuts.
    const BackgroundCallScope background(createFolioLoadFailureHandler());
    const auto showLines = [this, showPage](const Container &answer) {
        {
            const QSignalBlocker blocker(folioGrid);
            showPage(answer); // for the page buttons; showFolio() then replaces the rows
        }
        outdatedFolioWarning->hide();
        setFolioLinesOnPage(answer.results);
        showFolio();
    };
    const bool onlyThisRoom = curRmBtnBar->selectedIndex() == OnlyThisAccount;
    const int firstRow = (page - 1) * size;
    const auto &request = stay->isHistory() ? AccountFacadeService::listAccountHistoryByAccntWithPage
                                            : AccountFacadeService::listAccountByAccntWithPage;
    request(stay->masterBase.id, onlyThisRoom, showsOnlyOpenLines(), firstRow, size,
            {contextWhileOpen(), latestFolioRequest(showLines)});
}

void CheckinInfo::setFolioLinesOnPage(const QVariantList &rows)
{
    folioLinesOnPage.clear();
    for (const auto &row : rows) {
        auto line = toRecord<AccountTransRmDto>(row);
        if (line.rmno.isEmpty()) // not every account has a room
            line.rmno = '#' + line.accnt.toString();
        // In a reservation, and if the other account has no room, a transfer shows the number of that account.
        if (stay->isWholeReservation() || line.transRmno.isEmpty())
            line.transRmno = line.transAccnt.toString();
        folioLinesOnPage.append(line);
    }
}

void CheckinInfo::opened()
{
    openRecordOnThisStepNextTime();
    EventLocator::listen(EventTypes::DATAGRID_REFRESH, contextWhileOpen(),
                         [this](const QList<Num> &ids) { selectChangedLinesAndReload(ids); });
    EventLocator::listen(EventTypes::OPEN_ACCOUNT_OF_TRANSFER, contextWhileOpen(),
                         [this](Num accnt) { openAccountOfTransfer(accnt); });
    reloadFolioWithDefaultView();
    // The folio may have changed since the balance was loaded. This signal makes the summary fetch the balance again.
    if (balance)
        Q_EMIT stay.folioChanged();
}

// Reloads the list after lines were posted or changed. `ids` are their ids.
void CheckinInfo::selectChangedLinesAndReload(const QList<Num> &ids)
{
    const auto alreadySelectedCount =
        std::ranges::count_if(selectedLines, [&](const auto &line) { return ids.contains(line.id); });
    if (alreadySelectedCount == 0)
        selectPostedLines(ids);
    else
        keepChangedLinesSelected(ids, alreadySelectedCount == ids.size());
    reloadWhileKeysWait();
}

// Selects the lines that were just posted, unless the view is grouped. There, they would only become visible when the
// user switches to single lines, and would then look like the user's selection.
void CheckinInfo::selectPostedLines(const QList<Num> &ids)
{
    lineIdsToReselect = folioLineGrouping() == SingleLines ? ids : QList<Num>();
    if (lineIdsToReselect.isEmpty())
        return;
    isDefaultSelection = true;
    // "Reverse" or "Transfer" must not apply to the line selected before while the new one is being loaded.
    const QSignalBlocker blocker(folioGrid);
    folioGrid->clearSelection();
    handleLineSelectionChanged();
}

// If the user has paid the selected lines, `ids` contains these lines and the payment. They are all selected now, and
// count as selected by the user.
void CheckinInfo::keepChangedLinesSelected(const QList<Num> &ids, bool wereAllSelected)
{
    lineIdsToReselect = ids;
    if (ids.size() > 1) // the payment for these lines would be in another group
        typeBtnBar->setSelectedIndex(SingleLines);
    const bool containsNewLine = !wereAllSelected; // such as the payment
    if (containsNewLine && folioLineGrouping() == SingleLines)
        isDefaultSelection = false;
}

// Reloads the list after a change. Keys wait until it is loaded. Otherwise, a second "Split" would use the line's
// previous amount.
void CheckinInfo::reloadWhileKeysWait()
{
    const InputPause inputPause = std::make_shared<std::shared_ptr<void>>(TypeAhead::pauseInput(this));
    connect(contextWhileOpen(), &QObject::destroyed, createEarlyRelease(inputPause)); // the user has left the folio
    blockWindowIfReloadIsSlow(inputPause);
    const Callback<Fault> noFailureCallback;
    // While this scope exists, each request that is sent holds the pause until its reply arrives.
    const ActionCallScope scopeOfPausingRequests(noFailureCallback, inputPause);
    pageBar->reload();
}

// If the server is slow, the window shows that it is busy, and the user can stop waiting. While a dialog covers the
// folio, the user can go on there, for example with the next part of a payment.
void CheckinInfo::blockWindowIfReloadIsSlow(const InputPause &inputPause)
{
    const auto stopWaiting = [this, endPause = createEarlyRelease(inputPause)] {
        outdatedFolioWarning->show();
        endPause();
    };
    auto *everySecond = new QTimer(contextWhileOpen());
    const std::weak_ptr pauseWhileReloading(inputPause);
    const auto blockWindowIfStillReloading = [this, everySecond, pauseWhileReloading, stopWaiting] {
        const auto pause = pauseWhileReloading.lock();
        const bool isStillReloading = pause != nullptr;
        if (isStillReloading) {
            if (Popup::isCoveredByModalPopup(this))
                return; // checks again after the next second
            *pause = Service::createWindowBlockingToken({this, stopWaiting});
        }
        everySecond->deleteLater();
    };
    connect(everySecond, &QTimer::timeout, this, blockWindowIfStillReloading);
    everySecond->start(1000);
}

// Moves the focus from the buttons to the list. Otherwise, a late key press could repeat an action that was meant for
// the previous guest.
void CheckinInfo::moveFocusToList()
{
    auto *focusedWidget = focusWidget();
    if (!focusedWidget || focusedWidget == folioGrid)
        return;
    const bool hadFocus = focusedWidget->hasFocus(); // false if the focus is outside the folio now
    focusedWidget->clearFocus();
    if (hadFocus)
        folioGrid->setFocus(Qt::OtherFocusReason);
}

void CheckinInfo::reloadFolioWithDefaultView()
{
    moveFocusToList();
    selectDefaultFolioView();
    lineIdsToReselect.clear();
    // Discards pending replies, so that another stay's lines or settlements are never shown.
    latestFolioRequest.discardPending();
    latestSettlementsRequest.discardPending();
    // After a check-out, there is always a settlement. Its actions are enabled at once, because the user may
    // press their keys before the list is loaded.
    hasSettlements = stay->masterBase.sta == StaySta::CHECKED_OUT;
    folioLinesOnPage.clear();
    outdatedFolioWarning->hide();
    showFolio();
    if (!stay->isNew()) {
        for (auto *total : std::as_const(totalLabels))
            total->clear();
        pageBar->fetchFirstPage();
    }
}

void CheckinInfo::setPageValues()
{
    const bool isThisStepOpen = openFlag();
    if (isThisStepOpen)
        reloadFolioWithDefaultView();
}

void CheckinInfo::selectDefaultFolioView()
{
    const bool hasLinkedRooms = !stay->masterLinkList.isEmpty();
    curRmBtnBar->setVisible(hasLinkedRooms);
    updateScopeButtonTexts();
    const bool showsOnlyThisRoom = showsOnlyThisRoomByDefault();
    StaticVar::forceCurrentRoom = false; // the front desk's list sets it for the next opening only
    // The screen of a reservation first shows its own folio, without those of its rooms.
    setLinkedRoomFoliosShown(hasLinkedRooms && !stay->isWholeReservation() && !showsOnlyThisRoom);
    const bool areLinkedRoomsShown = hasLinkedRooms && curRmBtnBar->selectedIndex() == AllLinkedRooms;
    typeBtnBar->setSelectedIndex(areLinkedRoomsShown ? ByRoom : SingleLines);
    allBtnBar->setSelectedIndex(isSettledAfterStay() ? AllLines : OnlyOpenLines);
}

bool CheckinInfo::showsOnlyThisRoomByDefault() const
{
    const auto scopeOption = optionValue("account", "mivo_locate_cur");
    const bool isOptionOff = scopeOption.isEmpty() || scopeOption == u"F";
    // Keeps the view of a single room, for example when the user comes back from the preview of the bill.
    const bool wasSingleRoom = stay->masterBase.id == stayIdWithHiddenLinkedRooms;
    return StaticVar::forceCurrentRoom || !isOptionOff || wasSingleRoom;
}

bool CheckinInfo::isSettledAfterStay() const
{
    const auto &base = stay->masterBase;
    const bool hasOtherRooms = !stay->masterLinkList.isEmpty() || stay->isWholeReservation();
    const bool isNoShowWithOtherRooms = base.sta == StaySta::NO_SHOW && hasOtherRooms;
    const bool isStayOver =
        base.sta == StaySta::CHECKED_OUT || base.sta == StaySta::CANCELLED || isNoShowWithOtherRooms;
    return isStayOver && base.charge == base.pay;
}

// Sets the texts of the buttons that switch between this account and those of all linked rooms.
void CheckinInfo::updateScopeButtonTexts()
{
    // Each key stands for a list of texts. "[2]" and "[3]" select "Folio" and "All folios".
    curRmBtnBar->setTexts(stay->isWholeReservation() ? QStringList{"arr_rel_det_acc[2]", "arr_rel_det_acc[3]"}
                                                     : QStringList("nowguesthouse_alllinkbill_arr"));
}

void CheckinInfo::setLinkedRoomFoliosShown(bool includesLinkedRooms)
{
    curRmBtnBar->setSelectedIndex(includesLinkedRooms ? AllLinkedRooms : OnlyThisAccount);
    const bool areLinkedRoomsHidden = !includesLinkedRooms && !stay->masterLinkList.isEmpty();
    stayIdWithHiddenLinkedRooms = areLinkedRoomsHidden ? stay->masterBase.id : Num();
    typeBtnBar->button(ByRoom)->setVisible(includesLinkedRooms);
    if (!includesLinkedRooms && typeBtnBar->selectedIndex() == ByRoom)
        typeBtnBar->setSelectedIndex(ByCode);
}

bool CheckinInfo::showsOnlyOpenLines() const { return allBtnBar->selectedIndex() == OnlyOpenLines; }

CheckinInfo::FolioLineGrouping CheckinInfo::folioLineGrouping() const
{
    return FolioLineGrouping(typeBtnBar->selectedIndex());
}

bool CheckinInfo::showsWholeReservation() const
{
    return stay->isWholeReservation() && curRmBtnBar->selectedIndex() == AllLinkedRooms;
}

// Shows the rooms itself, without calling `showPage`. But keys for the list wait as long as this callback exists, so
// the reply handler holds it.
void CheckinInfo::fetchFolioTotalsByRoom(const Callback<Container> &showPage)
{
    const auto &request = stay->isHistory() ? AccountFacadeService::listResrvAllAccountHistory
                                            : AccountFacadeService::listResrvAllAccount;
    const BackgroundCallScope background(createFolioLoadFailureHandler());
    const auto showRooms = [this, showPage](const QVariantList &rooms) {
        outdatedFolioWarning->hide();
        reservationRoomRows = createRoomSumRows(rooms);
        folioLinesOnPage.clear();
        roomsWithLoadingFolioLines.clear();
        showFolio();
    };
    request(stay->masterBase.id, showsOnlyOpenLines(), {contextWhileOpen(), latestFolioRequest(showRooms)});
}

// Shows a warning that the list is outdated. A charge that was just posted may be missing, and the user must not post
// it again.
Callback<Fault> CheckinInfo::createFolioLoadFailureHandler()
{
    const auto showWarningAndFault = [this](const Fault &fault) {
        outdatedFolioWarning->show();
        createFaultToastCallback(this)(fault);
    };
    return {this, showWarningAndFault};
}

void CheckinInfo::fetchRoomLines(const QVariant &room)
{
    const auto &request = stay->isHistory() ? AccountFacadeService::listResrvRmnoAccountHistory
                                            : AccountFacadeService::listResrvRmnoAccount;
    const auto rmno = value(room, "rmno").toString();
    if (roomsWithLoadingFolioLines.contains(rmno))
        return;
    roomsWithLoadingFolioLines.insert(rmno);
    const auto showRoomLines = [this, room, rmno](const QVariantList &answer) {
        roomsWithLoadingFolioLines.remove(rmno);
        const int index = int(reservationRoomRows.indexOf(room));
        if (index < 0) // the list was reloaded meanwhile
            return;
        // Also appends the lines to `folioLinesOnPage`.
        reservationRoomRows[index] = createRoomRowWithLines(room.toMap(), answer, folioLinesOnPage);
        const QSignalBlocker blocker(folioGrid);
        folioGrid->setRows(reservationRoomRows);
        folioGrid->expandItem(folioGrid->model()->findRowWithSameKey(reservationRoomRows[index]));
        restoreSelection();
        handleLineSelectionChanged();
    };
    const auto handleFault = [this, rmno](const Fault &fault) {
        roomsWithLoadingFolioLines.remove(rmno);
        MivoUtil::showFaultMessage(fault);
    };
    // Blocks the window, because the next key may be an action for these lines.
    request(stay->masterBase.id, rmno, showsOnlyOpenLines(), {contextWhileOpen(), showRoomLines}, {this, handleFault});
}

void CheckinInfo::showFolio()
{
    const QSignalBlocker blocker(folioGrid);
    pageBar->setVisible(!showsWholeReservation());
    typeBtnBar->setVisible(!showsWholeReservation());
    folioGrid->setTreeMode(showsWholeReservation() || folioLineGrouping() == ByCode); // a flat list isn't indented
    updateColumns();
    if (showsWholeReservation()) {
        folioGrid->setRows(reservationRoomRows);
        return handleLineSelectionChanged();
    }
    switch (folioLineGrouping()) {
    case ByRoom:
        folioGrid->setRows(groupLinesByRoom(folioLinesOnPage));
        break;
    case ByCode:
        folioGrid->setRows(groupLinesByCode(folioLinesOnPage));
        break;
    case SingleLines:
        folioGrid->setRows(folioLinesOnPage);
        restoreSelection();
    }
    handleLineSelectionChanged();
}

void CheckinInfo::updateColumns()
{
    constexpr int treeOfRooms = SingleLines + 1; // not one of the groupings that the user can select
    const int grouping = showsWholeReservation() ? treeOfRooms : int(folioLineGrouping());
    if (grouping == groupingOfColumns)
        return;
    groupingOfColumns = grouping;
    if (grouping == treeOfRooms)
        return folioGrid->setColumns(reservationRoomColumns);
    auto columns = grouping == ByRoom ? totalsByRoomColumns : folioLineColumns;
    if (grouping == ByCode) { // lines are indented below their group
        constexpr int roomColumn = 0, descriptionColumn = 2, indentation = 45;
        columns[roomColumn].width += indentation;
        columns[descriptionColumn].width -= indentation;
    }
    folioGrid->setColumns(columns);
}

void CheckinInfo::restoreSelection()
{
    if (lineIdsToReselect.isEmpty())
        return;
    folioGrid->selectMatchingRows(
        [this](const QVariant &line) { return lineIdsToReselect.contains(value(line, "id").value<Num>()); });
}

void CheckinInfo::openChargeForm()
{
    if (curRmBtnBar->selectedIndex() == AllLinkedRooms) {
        setLinkedRoomFoliosShown(false);
        pageBar->fetchFirstPage();
    }
    folioActions->run("folio_post");
}

// Opens the account at the other end of a transfer.
void CheckinInfo::openAccountOfTransfer(Num accnt)
{
    const auto openAccount = [](const std::optional<FMasterDto> &other) {
        if (other)
            Views::openClient(StayDesk::detailScreenName(*other), QVariant::fromValue(*other));
        else
            TheAlert::show(Language::text("stay_gone"));
    };
    // Despite its name, returns the same kind of record as findByMasterId().
    FMasterFacadeService::findAbstractByMasterId(accnt, {contextWhileOpen(), openAccount});
}

// Shows the totals of the selected lines, or of all lines if none is selected.
void CheckinInfo::handleLineSelectionChanged()
{
    // A room's lines are loaded when it is selected or expanded.
    bool isLoading = false;
    for (const auto &row : folioGrid->selectedItems())
        if (hasUnfetchedLines(row)) {
            fetchRoomLines(row);
            isLoading = true;
        }
    if (isLoading) {
        selectedLines.clear(); // if the request fails, actions must not apply to the room that was selected before
        return folioActions->refresh();
    }
    selectedLines = findSelectedLines(folioLinesOnPage, folioGrid->selectedItems());
    if (!selectedLines.isEmpty())
        updateTotalLabels(FolioLineTotals::sumOfLines(selectedLines));
    else if (showsWholeReservation())
        updateTotalLabels(FolioLineTotals::sumOfRooms(reservationRoomRows));
    else
        updateTotalLabels(FolioLineTotals::sumOfLines(folioLinesOnPage));
    folioActions->refresh();
}

void CheckinInfo::updateTotalLabels(const FolioLineTotals &sum)
{
    const auto shownLineCount = showsWholeReservation() ? FolioLineTotals::sumOfRooms(reservationRoomRows).lineCount
                                                        : int(folioLinesOnPage.size());
    const auto amountWithCount = [](Money amount, int count) {
        return amount.toString() + " (" + QString::number(count) + ')';
    };
    // In the order of createLayout().
    const QString texts[] = {QString("%1/%2").arg(sum.lineCount).arg(shownLineCount),
                             amountWithCount(sum.charge, sum.chargeCount), amountWithCount(sum.pay, sum.paymentCount),
                             amountWithCount(sum.balance(), sum.lineCount)};
    for (int i = 0; i < totalLabels.size(); ++i)
        totalLabels[i]->setText(texts[i]);
    const bool hasSeveralPages = pageBar->pageCount() > 1;
    pageBar->showTotalRecords(hasSeveralPages); // a single page already shows all lines
    // Changes the caption, because the total of some lines or of one page isn't what the guest owes.
    const bool isOneOfSeveralPages = !showsWholeReservation() && hasSeveralPages;
    if (sum.lineCount != shownLineCount)
        balanceCaption->setText(Language::text("folio_selected", sum.lineCount, shownLineCount));
    else
        balanceCaption->setText(Language::text(isOneOfSeveralPages ? "folio_page_balance" : "balance"));
}

ShownFolio CheckinInfo::shownFolio() const
{
    return {.stay = *stay,
            .onlyThisRoom = curRmBtnBar->selectedIndex() == OnlyThisAccount,
            .onlyOpenLines = showsOnlyOpenLines(),
            .selectedLines = selectedLines,
            .hasSettlements = hasSettlements,
            .balance = balance,
            .areLinesAutoSelected = isDefaultSelection,
            .isEmpty = showsWholeReservation() ? reservationRoomRows.isEmpty() : folioLinesOnPage.isEmpty()};
}

void CheckinInfo::fetchSettlements()
{
    const auto updateActions = [this](const QVariantList &settlements) {
        hasSettlements = !settlements.isEmpty();
        folioActions->refresh();
    };
    const IgnoreFailuresScope backgroundCallScope;
    AccountFacadeService::listAccountClose(stay->masterBase.id,
                                           {contextWhileOpen(), latestSettlementsRequest(updateActions)});
}
