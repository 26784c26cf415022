#include "screens/prices/codes/room_price_client.h"

#include "app/records/action_views.h"
#include "app/rights.h"
#include "base/date_utils.h"
#include "hotel/room/room_service.h"
#include "screens/prices/codes/rate_chart.h"
#include "screens/prices/codes/ratecode_form.h"
#include "screens/prices/codes/ratecode_query_wnd.h"
#include "screens/prices/codes/single_day_price_model.h"
#include "screens/prices/days/adjust_audit.h"
#include "screens/prices/days/adjust_entry.h"
#include "screens/prices/days/day_price_editor.h"
#include "screens/prices/days/hour_price_editor.h"
#include "screens/prices/days/sync_light.h"
#include "screens/prices/days/weekday_price_editor.h"
#include "ui/dates/rp_date_pad.h"
#include "ui/forms/layout.h"
#include "ui/forms/unsaved_changes.h"
#include "ui/grids/sheet_table.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/toast.h"
#include "ui/theme/icon.h"
#include "ui/theme/label.h"

#include <QCheckBox>
#include <QHeaderView>
#include <QScrollArea>
#include <QStackedWidget>
#include <QTimer>
#include <QToolButton>

namespace {

const QList<int> roomTypeColumnWidths{48, 132}; // the code and the name

// What the title of a view begins with: nothing, the rate code, or the room type and the rate code.
enum ViewTitlePrefix { Nothing, Ratecode, RoomTypeAndRatecode };
// In the order of the enum `View`.
constexpr std::pair<const char *, ViewTitlePrefix> priceViewTitles[] = {
    {"house_price_pre", RoomTypeAndRatecode}, // the calendar
    {"house_price_define", Ratecode},         // prices by weekday
    {"house_price_define", Ratecode},         // by day
    {"house_price_define", Ratecode},         // by hour
    {"house_code_difine", Nothing},           // the definition of the rate code
    {"house_price_adjust", Nothing},          // a request for other prices
    {"trend_chart", Nothing},                 // the price chart
    {"house_price_adjust_audit", Nothing}};   // the approval of such requests

QToolButton *createToolButton(const char *iconName, const char *tip)
{
    auto *button = new QToolButton;
    button->setIcon(icon(iconName));
    setTip(button, tip);
    return button;
}

} // namespace

RoomPriceClient::RoomPriceClient()
    : todaysPricesPanel(new QFrame)
    , todaysPriceModel(new SingleDayPriceModel(this))
    , dataGrid(new SheetTable(todaysPriceModel, roomTypeColumnWidths))
    , haltChk(new QCheckBox)
    , callout(new RatecodeQueryWnd(this)) // filters today's prices by rate code
    , viewTitleLabel(new ElidedLabel)
    , hideTodaysPricesButton(createToolButton("board", "magnify_shrink_rate" /* "Zoom" */))
    , viewStack(new QStackedWidget)
    , rpdp(new RPDatePad) // the calendar with the prices of the selected rate code
{
    setRefreshButtonEnabled(true);
    createTodaysPricesPanel();
    createActions();
    createViews();
    createLayout();
    connectTodaysPrices();
    connectSelectedRatecode();
    callNowAndOnLanguageChange(this, [this] { showViewTitle(); });
}

void RoomPriceClient::createLayout()
{
    setStyleClass(viewTitleLabel, "title");
    hideTodaysPricesButton->setCheckable(true);
    auto *rightPanel = new QFrame;
    setStyleClass(rightPanel, "card");
    Column{Row{noMargin, {viewTitleLabel, 1}, hideTodaysPricesButton}, {viewStack, 1}}.attachTo(rightPanel);
    for (auto *panel : std::initializer_list<QWidget *>{todaysPricesPanel, rightPanel, viewStack})
        // Ignores the preferred widths of the views, so that the list of prices always has the same width.
        panel->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    Row{{todaysPricesPanel, 3}, {rightPanel, 4}}.attachTo(this);
}

void RoomPriceClient::connectTodaysPrices()
{
    // For clicks in the whole panel: see eventFilter().
    todaysPricesPanel->installEventFilter(this);
    for (const auto *table : std::initializer_list<QTableView *>{dataGrid, dataGrid->fixedColumnsTable}) {
        for (auto *panel : {table->viewport(), table->horizontalHeader()->viewport()})
            panel->installEventFilter(this);
        // A click on a header opens a form. The second click of a double click moves the focus back to the table, so
        // the form is opened again.
        connect(table->horizontalHeader(), &QHeaderView::sectionDoubleClicked, this,
                &RoomPriceClient::handleRatecodeHeaderClick);
    }
    connect(haltChk, &QCheckBox::toggled, this, &RoomPriceClient::refresh);
    connect(hideTodaysPricesButton, &QToolButton::toggled, todaysPricesPanel, &QWidget::setHidden);
    connect(dataGrid, &SheetTable::cellSelected, this, &RoomPriceClient::showPriceCalendar);
    connect(dataGrid, &SheetTable::headerClicked, this, &RoomPriceClient::handleRatecodeHeaderClick);
}

void RoomPriceClient::connectSelectedRatecode()
{
    connect(&selectedRateAndRoomType, &SelectedRatecodePrices::ratecodeChanged, this, &RoomPriceClient::showViewTitle);
    connect(&selectedRateAndRoomType, &SelectedRatecodePrices::ratecodeChanged, actions, &ActionList::refresh);
    connect(&selectedRateAndRoomType, &SelectedRatecodePrices::pricesChanged, this,
            [this] { rpdp->addPriceToDatePad(selectedRateAndRoomType.prices()); });
    connect(&selectedRateAndRoomType, &SelectedRatecodePrices::queryFailed, this, createFaultMessageCallback(this));
    const auto unblockWindow = [this] { busyUntilRatecodeLoaded.reset(); };
    connect(&selectedRateAndRoomType, &SelectedRatecodePrices::ratecodeChanged, this, unblockWindow);
    connect(&selectedRateAndRoomType, &SelectedRatecodePrices::queryFailed, this, unblockWindow);
}

void RoomPriceClient::createTodaysPricesPanel()
{
    setText(haltChk, "include_halt"); // "Incl. inactive"
    setStyleClass(todaysPricesPanel, "card");
    dataGrid->setEditTriggers(QAbstractItemView::NoEditTriggers);
    dataGrid->setSelectionMode(QAbstractItemView::SingleSelection);
    dataGrid->setTabKeyNavigation(false);
    // A click on a column header selects the rate code. It must not also select a price below it.
    disconnect(dataGrid->horizontalHeader(), &QHeaderView::sectionPressed, dataGrid, nullptr);

    auto *ratecodeFilterButton = createToolButton("search", "rates_find");
    connect(ratecodeFilterButton, &QToolButton::clicked, this, &RoomPriceClient::openRatecodeFilter);
    auto *progressOfRatecodeSync = new SyncLightContent("rates_codes", SyncLightContent::Ratecodes);
    auto *progressOfPriceSync = new SyncLightContent("house_price", SyncLightContent::Prices);
    Column{Row{noMargin, haltChk, stretch, ratecodeFilterButton},
           {dataGrid, 1},
           progressOfRatecodeSync,
           progressOfPriceSync}
        .attachTo(todaysPricesPanel);
}

void RoomPriceClient::createActions()
{
    struct SelectedRateState // determines which actions are enabled
    {
        bool canChangePrices, isByHour;
    };
    const auto openDayEditor = [this] {
        dayEditor->startEditing(todaysPriceModel->roomTypes());
        showView(ByDay);
        hideTodaysPricesButton->setChecked(true); // makes room for the table
    };
    const auto openAdjustmentRequest = [this] {
        showView(AdjustmentRequest);
        const bool isPriceAdjustable = selectedRateAndRoomType.ratecode() && !selectedRateAndRoomType.isByHour();
        adjustmentRequestForm->setRoomType(isPriceAdjustable ? selectedRateAndRoomType.roomType() : QString());
    };
    actions = new ContextActionList<SelectedRateState>(
        this,
        {
            {.caption = "house_price_set",
             .isEnabled = &SelectedRateState::canChangePrices,
             .permission = "ratecode!detail!edit",
             .execute = [this] { openPriceEditor(); }},
            {.caption = "rates_by_day",
             .isEnabled = [](const SelectedRateState &rate) { return rate.canChangePrices && !rate.isByHour; },
             .permission = "ratecode!detail!edit",
             .execute = openDayEditor},
            {.caption = "rates_adjust", .execute = openAdjustmentRequest},
            {.caption = "trend_chart", .execute = [this] { showView(Chart); }},
            {.caption = "rates_audit", .execute = [this] { showView(AdjustmentApproval); }},
        },
        [this] {
            return SelectedRateState{selectedRateAndRoomType.canChangePrices(), selectedRateAndRoomType.isByHour()};
        });
}

void RoomPriceClient::createViews()
{
    auto *savePreviewButton = createPushButton("save", this, [this] { weekdayEditor->save(); });
    setStyleClass(savePreviewButton, "primary");
    calendarActionBar = new ActionBar(actions);
    previewActionBar = new QWidget; // replaces the usual actions while the calendar shows unsaved prices
    Row{noMargin, createPushButton("back_label", this, [this] { leavePricePreview(); }), savePreviewButton, stretch}
        .attachTo(previewActionBar);
    previewActionBar->setFocusProxy(savePreviewButton);
    previewActionBar->hide();

    constexpr int calendarRows = 15;      // up to 14 weeks, and the names of the weekdays
    constexpr int calendarRowHeight = 32; // enough for two lines of text
    rpdp->setMinimumHeight(Theme::size(calendarRows * calendarRowHeight));
    // Because this is an OCContainer, a click on its buttons is queued while the page is still loading.
    auto *calendarPage = new OCContainer;
    Column{noMargin, {makeScrollArea(rpdp), 1}, calendarActionBar, previewActionBar}.attachTo(calendarPage);
    viewStack->addWidget(calendarPage);
    weekdayEditor = new WeekdayPriceEditor(selectedRateAndRoomType);
    dayEditor = new DayPriceEditor(selectedRateAndRoomType);
    hourEditor = new HourPriceEditor(selectedRateAndRoomType);
    ratecodeForm = new RatecodeForm(selectedRateAndRoomType);
    adjustmentRequestForm = new EditRatecodeAdjustWnd;
    // In the order of the enum `View`, after the calendar.
    addView(weekdayEditor);
    addView(dayEditor);
    addView(hourEditor);
    addView(ratecodeForm);
    addView(adjustmentRequestForm);
    addView(new ListRatecodeChart);
    addView(new ListRatecodeAdjustAudit);
    connect(adjustmentRequestForm, &EditRatecodeAdjustWnd::adjustmentSent, this,
            [] { showToast(Language::text("rates_adjust_sent")); });
    connect(weekdayEditor, &WeekdayPriceEditor::previewRequested, this, &RoomPriceClient::showPricePreview);
}

void RoomPriceClient::addView(PriceScreenView *view)
{
    viewStack->addWidget(view);
    connect(view, &PriceScreenView::pricesSaved, this, [this] {
        // After a save, the user continues with the same price.
        loadTodaysPrices(selectedRateAndRoomType.code(), selectedRateAndRoomType.roomType());
        if (isVisible()) // otherwise the focus would move to the search box in the top bar
            dataGrid->setFocus(Qt::OtherFocusReason);
    });
    connect(view, &PriceScreenView::leaveRequested, this, [this, view] {
        const auto viewBeforeNewRatecode = preView; // "previous view", not "preview"
        const auto nextView = view == ratecodeForm ? viewBeforeNewRatecode : Calendar;
        runAfterConfirmedLeave([this, nextView] {
            const bool arePricesOutdated = dayOfLoadedPrices.isNull();
            if (arePricesOutdated)
                loadTodaysPrices(selectedRateAndRoomType.code(), selectedRateAndRoomType.roomType());
            else
                showView(nextView);
        });
    });
    connect(view, &PriceScreenView::saveFailedOrReplyLost, this, [this] { dayOfLoadedPrices = {}; });
}

void RoomPriceClient::opened()
{
    const bool areTodaysPricesLoaded = dayOfLoadedPrices == DateUtils::serverTime().date();
    if (!areTodaysPricesLoaded) {
        refresh();
        return;
    }
    showView(Calendar); // earlier edits were saved or discarded
    // The calendar has to show the price that is selected in the list, but the user may have looked at the definition
    // of another rate code last.
    const bool isOtherRatecodeShown =
        selectedPriceCell.isValid() &&
        todaysPriceModel->ratecode(selectedPriceCell.column()) != selectedRateAndRoomType.code();
    if (isOtherRatecodeShown)
        showPriceCalendar(selectedPriceCell);
    runInitialAction();
}

void RoomPriceClient::runInitialAction()
{
    const auto action = std::exchange(initialActionName, {});
    if (!action.isEmpty())
        actions->run(action);
}

void RoomPriceClient::refresh()
{
    runAfterConfirmedLeave([this] { loadTodaysPrices(); });
}

void RoomPriceClient::runAfterConfirmedLeave(const std::function<void()> &proceed) { confirmLeave({this, proceed}); }

// Clears the selection first, because the selected rate code may have changed on the server. The parameters are copies,
// because they can come from the selection.
void RoomPriceClient::loadTodaysPrices(QString ratecode, QString roomType)
{
    dayOfLoadedPrices = {}; // if the request fails, the screen loads the prices when it is opened again
    const auto today = DateUtils::serverTime().date();
    constexpr int calendarDayCount = 90;
    rpdp->setVisibleDays(today, calendarDayCount);
    selectedRateAndRoomType.clear();
    showTodaysPrices({});
    showView(Calendar);
    const auto handleLoadedPrices = [=, this](const QVariantList &rows) {
        dayOfLoadedPrices = today;
        currentListData = rows;
        showTodaysPrices(rows, ratecode, roomType);
        waitForRatecode();
        runInitialAction();
    };
    const HotelIds hotelOfLogin{Num(), Num()}; // for unset ids, the server uses those of the login
    const auto listPricesOfDay = FRoomFacadeService::listRatecodeDetailByFixedDay.forHotel(hotelOfLogin);
    listPricesOfDay(DateUtils::serverTime(), haltChk->isChecked(), {this, latestPriceRequest(handleLoadedPrices)},
                    createFaultMessageCallback(this));
}

// Lets keys and clicks wait until the rate code of the selected price is loaded. Until then, "Set rates" is disabled,
// but after a save, the user may already click it.
void RoomPriceClient::waitForRatecode()
{
    const bool isRatecodeLoading = !selectedRateAndRoomType.code().isEmpty() && !selectedRateAndRoomType.ratecode();
    const auto stopWaitingIfCancelled = [this] { busyUntilRatecodeLoaded.reset(); };
    if (isRatecodeLoading)
        busyUntilRatecodeLoaded = Service::createWindowBlockingToken({this, stopWaitingIfCancelled});
}

void RoomPriceClient::showTodaysPrices(const QVariantList &rows, const QString &ratecode, const QString &roomType)
{
    todaysPriceModel->setRoomTypePrices(DataUtil::analyticRoomPriceData(rows));
    const auto cell = todaysPriceModel->findCell(ratecode, roomType);
    if (cell.isValid())
        dataGrid->setCurrentIndex(cell);
    else
        dataGrid->selectFirstCell();
}

void RoomPriceClient::openRatecodeFilter()
{
    const auto filterRatecodes = [this](const QStringList &codes) {
        if (codes.isEmpty())
            return; // the list stays as it is
        auto rows = currentListData;
        rows.removeIf([&](const QVariant &row) { return !codes.contains(value(row, "code").toString()); });
        showTodaysPrices(rows);
    };
    auto *boxAboveDialog = haltChk;
    constexpr bool isModal = false;
    callout->open(boxAboveDialog, {this, filterRatecodes}, isModal);
}

void RoomPriceClient::showPriceCalendar(const QModelIndex &cell)
{
    // While the user is asked about unsaved changes, the previous price stays selected.
    const bool hasUnsavedChanges = UnsavedChanges::find(this);
    if (hasUnsavedChanges) // the timer waits until the table has selected the clicked cell
        QTimer::singleShot(0, this, [this] { setCurrentPriceCell(selectedPriceCell); });
    runAfterConfirmedLeave([this, cell = QPersistentModelIndex(cell)] { selectPriceAndShowCalendar(cell); });
}

void RoomPriceClient::selectPriceAndShowCalendar(const QPersistentModelIndex &cell)
{
    const bool isPriceStillListed = cell.isValid();
    if (!isPriceStillListed)
        return;
    selectedPriceCell = cell;
    setCurrentPriceCell(cell);
    const auto &roomType = todaysPriceModel->line(cell.row());
    selectedRateAndRoomType.selectRatecodeAndRoomType(todaysPriceModel->ratecode(cell.column()), roomType,
                                                      rpdp->lastDisplayedDay());
    showView(Calendar);
}

void RoomPriceClient::setCurrentPriceCell(const QModelIndex &cell)
{
    const QSignalBlocker signalBlocker(dataGrid); // otherwise cellSelected() would call showPriceCalendar()
    if (cell.isValid() && cell != dataGrid->currentIndex())
        dataGrid->setCurrentIndex(cell);
}

// A click on a column header selects its rate code. The first columns describe the room type. Their header shows a "+",
// and a click on it adds a new rate code.
void RoomPriceClient::handleRatecodeHeaderClick(int column)
{
    if (column < SingleDayPriceModel::roomTypeDescriptionColumnCount) {
        openNewRatecodeForm();
        return;
    }
    runAfterConfirmedLeave([this, ratecode = todaysPriceModel->ratecode(column)] {
        selectedRateAndRoomType.selectRatecode(ratecode);
        showView(RatecodeDefinition);
        ratecodeForm->showSelectedRatecode(); // if the rate code was already selected, no signal has updated the form
    });
}

void RoomPriceClient::openNewRatecodeForm()
{
    if (!UserManager::checkAuthAndAlert("ratecode!add"))
        return;
    runAfterConfirmedLeave([this] {
        preView = View(viewStack->currentIndex()); // Cancel returns to it
        showView(RatecodeDefinition);
        ratecodeForm->startNewRatecode();
    });
}

void RoomPriceClient::openPriceEditor()
{
    if (selectedRateAndRoomType.isByHour()) {
        hourEditor->startEditing();
        showView(ByHour);
    } else {
        weekdayEditor->startEditing(rpdp->selectedDate());
        showView(ByWeekday);
    }
}

// Shows unsaved prices in the calendar.
void RoomPriceClient::showPricePreview(const WeekdayPriceChange &newPrices)
{
    showView(Calendar);
    rpdp->addPriceToDatePad(
        newPrices.preview(selectedRateAndRoomType.prices(), rpdp->startDate().startOfDay(), rpdp->actualDays()));
    calendarActionBar->hide();
    previewActionBar->show();
    previewActionBar->focusProxy()->setFocus();
}

void RoomPriceClient::leavePricePreview()
{
    if (!previewActionBar->isHidden())
        showView(ByWeekday);
}

void RoomPriceClient::showView(View view)
{
    const bool isPreviewShown = !previewActionBar->isHidden();
    if (isPreviewShown) // shows the saved prices again
        rpdp->addPriceToDatePad(selectedRateAndRoomType.prices());
    hideTodaysPricesButton->setChecked(false);
    calendarActionBar->show();
    previewActionBar->hide();
    viewStack->setCurrentIndex(view);
    showViewTitle();
}

void RoomPriceClient::showViewTitle()
{
    const auto &[text, prefix] = priceViewTitles[viewStack->currentIndex()];
    const bool withRoomType = prefix == RoomTypeAndRatecode;
    const auto ratecodeTitle = prefix == Nothing ? QString() : selectedRateAndRoomType.ratecodeTitle(withRoomType);
    viewTitleLabel->setText(ratecodeTitle + Language::text(text));
}

bool RoomPriceClient::eventFilter(QObject *object, QEvent *event)
{
    // Like the search button above it, a double click in the list of today's prices opens the filter for rate codes. A
    // header opens a form instead.
    const bool isHeader = qobject_cast<QHeaderView *>(object->parent());
    if (event->type() == QEvent::MouseButtonDblClick && !isHeader)
        openRatecodeFilter();
    else if (event->type() == QEvent::MouseButtonPress)
        leavePricePreview(); // if unsaved prices are shown in the calendar
    return HistroyClient::eventFilter(object, event);
}
