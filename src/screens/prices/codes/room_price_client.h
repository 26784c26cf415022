#pragma once

#include "app/window/module_area.h"
#include "hotel/rate/rate_selection.h"

#include <QPersistentModelIndex>

class ActionList;
class DayPriceEditor;
class EditRatecodeAdjustWnd;
class HourPriceEditor;
class PriceModel;
class QCheckBox;
class QLabel;
class QStackedWidget;
class QToolButton;
class RPDatePad;
class RatecodeForm;
class RatecodeQueryWnd;
class SheetTable;
class WeekdayPriceEditor;

// What a night costs: the prices of the day on the left, and beside them one of six views of the rate code that is
// chosen there.
class RoomPriceClient : public HistroyClient
{
    Q_OBJECT

public:
    RoomPriceClient();
    void opened() override;
    void refresh() override;
    // One of its actions, such as "rates_audit".
    void dealWithData(const QVariant &action) override { pendingAction = action.toString(); }

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    enum View { Calendar, ByWeekday, ByDay, ByHour, Definition, Adjustment, Chart, Audit };
    // Marks this price, or the first one.
    void loadPrices(QString ratecode = {}, QString roomType = {});
    void runPendingAction();
    void showView(View view);
    void showTitle();
    void showPrices(const QVariantList &rows, const QString &ratecode = {}, const QString &roomType = {});
    void showRatecodeFilter();
    void selectCell(const QModelIndex &cell);
    void highlightCell(const QModelIndex &cell);
    void selectColumn(int column);
    void addRatecode();
    void editPrices();
    void preview(const WeekdayPrices &prices);
    void endPreview();
    // Goes on once nothing is lost by it.
    void confirmLeaveThen(const std::function<void()> &goOn);

    RateSelection rateSelection;
    QPersistentModelIndex pricedCell; // its cell
    QVariantList currentListData;     // the prices of the day
    QDate loadedDay;
    QString pendingAction; // the action that the screen was opened for
    StaleReplyFilter latest;

    QWidget *ratecodePanel;
    PriceModel *prices;
    SheetTable *dataGrid;
    QCheckBox *haltChk;
    RatecodeQueryWnd *callout;

    QLabel *title;
    QToolButton *zoom;
    QStackedWidget *views;
    RPDatePad *rpdp;
    QWidget *calendarBar, *previewBar;
    ActionList *actions;
    View preView = Calendar; // before a new rate code was begun

    WeekdayPriceEditor *weekdayEditor;
    DayPriceEditor *dayEditor;
    HourPriceEditor *hourEditor;
    RatecodeForm *ratecodeForm;
    EditRatecodeAdjustWnd *adjustmentForm;
};
