#pragma once

#include "app/window/module_area.h"
#include "hotel/rate/chosen_rate.h"

#include <QPersistentModelIndex>

class ActionList;
class DaySetting;
class EditRatecodeAdjustWnd;
class HourSetting;
class PriceModel;
class QCheckBox;
class QLabel;
class QStackedWidget;
class QToolButton;
class RPDatePad;
class RatecodeForm;
class RatecodeQueryWnd;
class SheetTable;
class WeekdaySetting;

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
    void dealWithData(const QVariant &action) override { asked = action.toString(); }

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    enum View { Calendar, ByWeekday, ByDay, ByHour, Definition, Adjustment, Chart, Audit };
    // Marks this price, or the first one.
    void load(QString ratecode = {}, QString roomType = {});
    void runAsked();
    void show(View view);
    void showTitle();
    void fill(const QVariantList &rows, const QString &ratecode = {}, const QString &roomType = {});
    void askRatecodes();
    void pickCell(const QModelIndex &cell);
    void mark(const QModelIndex &cell);
    void pickHead(int column);
    void add();
    void setPrices();
    void preview(const WeekdayPrices &prices);
    void endPreview();
    // Goes on once nothing is lost by it.
    void leaveThen(const std::function<void()> &goOn);

    ChosenRate chosen;
    QPersistentModelIndex priced; // its cell
    QVariantList currentListData; // the prices of the day
    QDate loadedDay;
    QString asked; // the action that the screen was opened for
    Latest latest;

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

    WeekdaySetting *byWeekday;
    DaySetting *byDay;
    HourSetting *byHour;
    RatecodeForm *definition;
    EditRatecodeAdjustWnd *adjustment;
};
