#pragma once

#include "app/window/module_area.h"
#include "hotel/rate/selected_ratecode_prices.h"
#include "remote/service.h"

#include <QPersistentModelIndex>

class ActionList;
class DayPriceEditor;
class EditRatecodeAdjustWnd;
class HourPriceEditor;
class PriceScreenView;
class SingleDayPriceModel;
class QCheckBox;
class QLabel;
class QStackedWidget;
class QToolButton;
class RPDatePad;
class RatecodeForm;
class RatecodeQueryWnd;
class SheetTable;
class WeekdayPriceEditor;

// Shows today's room prices and, beside them, a view of the selected rate code, such as its prices in a calendar. A
// rate code is a price list, for example for a company. HistroyClient is the base class of all screens.
class RoomPriceClient : public HistroyClient
{
    Q_OBJECT

public:
    RoomPriceClient();
    void opened() override;
    void refresh() override;
    // The screen can be opened to run an action, such as "rates_audit". The action runs when the prices are loaded.
    void dealWithData(const QVariant &actionName) override { initialActionName = actionName.toString(); }

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    // The views beside today's prices.
    enum View { Calendar, ByWeekday, ByDay, ByHour, RatecodeDefinition, AdjustmentRequest, Chart, AdjustmentApproval };
    void createTodaysPricesPanel();
    void createActions();
    void createViews();
    void addView(PriceScreenView *view);
    void createLayout();
    void connectTodaysPrices();
    void connectSelectedRatecode();
    // Loads today's prices, then selects the price for this rate code and room type, or the first one.
    void loadTodaysPrices(QString ratecode = {}, QString roomType = {});
    void waitForRatecode();
    void runInitialAction();
    void showView(View view);
    void showViewTitle();
    void showTodaysPrices(const QVariantList &rows, const QString &ratecode = {}, const QString &roomType = {});
    void openRatecodeFilter();
    void showPriceCalendar(const QModelIndex &cell);
    void selectPriceAndShowCalendar(const QPersistentModelIndex &cell);
    void setCurrentPriceCell(const QModelIndex &cell);
    void handleRatecodeHeaderClick(int column);
    void openNewRatecodeForm();
    void openPriceEditor();
    void showPricePreview(const WeekdayPriceChange &newPrices);
    void leavePricePreview();
    // If there are unsaved changes, asks the user about them before running `proceed`.
    void runAfterConfirmedLeave(const std::function<void()> &proceed);

    SelectedRatecodePrices selectedRateAndRoomType;
    QPersistentModelIndex selectedPriceCell;
    QVariantList currentListData; // today's prices of all rate codes; `todaysPriceModel` may contain only some of them
    QDate dayOfLoadedPrices;      // unset if the prices have to be loaded again
    QString initialActionName;    // the action that the screen was opened for
    StaleReplyFilter latestPriceRequest;
    WindowBlockingToken busyUntilRatecodeLoaded;

    QWidget *todaysPricesPanel;
    SingleDayPriceModel *todaysPriceModel;
    SheetTable *dataGrid;      // today's prices
    QCheckBox *haltChk;        // also lists rate codes that aren't in use any more
    RatecodeQueryWnd *callout; // the dialog that filters today's prices by rate code

    QLabel *viewTitleLabel;
    QToolButton *hideTodaysPricesButton;
    QStackedWidget *viewStack;
    RPDatePad *rpdp;            // the calendar with the prices of the selected rate code
    QWidget *calendarActionBar; // the usual actions
    QWidget *previewActionBar;  // replaces them while the calendar shows unsaved prices
    ActionList *actions;
    View preView = Calendar; // the previous view, to which Cancel returns after "+" has opened the form for a rate code

    WeekdayPriceEditor *weekdayEditor;
    DayPriceEditor *dayEditor;
    HourPriceEditor *hourEditor;
    RatecodeForm *ratecodeForm;
    EditRatecodeAdjustWnd *adjustmentRequestForm;
};
