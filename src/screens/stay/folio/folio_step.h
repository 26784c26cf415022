#pragma once

#include "hotel/folio/folio_summary.h"
#include "hotel/folio/folio_view.h"
#include "screens/stay/record/stay_step.h"

class ActionList;
class ButtonBar;
class Grid;
class PageBar;
class QLabel;
struct Fault;

// The folio of a stay, page by page: its own or those of all linked rooms, all lines or the open ones, line by line or
// grouped.
class CheckinInfo : public StayStep
{
    Q_OBJECT

public:
    explicit CheckinInfo(ShownStay &stay);

    void opened() override;
    void setPageValues() override;
    void getPageValues() override {}
    QString memberSearchPurpose() const override { return QStringLiteral("account"); }
    // What can be done here, for the keys of the screen.
    ActionList *const actions;
    // A charge for this room, whatever is shown.
    void postCharge();

private:
    enum Grouping { ByRoom, ByCode, Lines };
    Grouping grouping() const;
    void resetView();
    void moveFocusToList();
    void selectDefaultView();
    void setScope(bool linked);
    void updateScopeLabels();
    void showRows();
    void updateSelection();
    void restoreSelection();
    void showTotals(const FolioTotals &sum);
    void openOtherAccount(Num accnt);
    void fetchSettlements();
    // A reservation has too many lines to ask for all of them.
    bool isWholeReservation() const;
    void fetchRooms();
    Callback<Fault> loadFailureHandler();
    void fetchRoomLines(const QVariant &room);
    FolioView folioView() const;

    ButtonBar *allBtnBar, *curRmBtnBar, *typeBtnBar;
    Grid *list;
    PageBar *pages;
    QLabel *outdatedWarning;
    QLabel *balanceCaption;
    QList<QLabel *> totals;
    QList<AccountTransRmDto> lines; // of this page
    QVariantList rooms;             // of the whole reservation
    StaleReplyFilter latest, latestSettlements;
    QSet<QString> loadingRooms; // rooms whose lines are on their way
    int shownColumns = -1;
    Num singleRoomStayId; // the linked stay of which only this room is shown
    QList<AccountTransRmDto> currentSelection;
    bool hasSettlements = false;
    std::optional<Money> balance; // more recent than the record
    bool isAutoSelected = false;  // nobody chose the lines that are selected
    QList<Num> linesToReselect;   // after lines were posted
};
