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
    QString memberUse() const override { return QStringLiteral("account"); }
    // What can be done here, for the keys of the screen.
    ActionList *const actions;
    // A charge for this room, whatever is shown.
    void post();

private:
    enum Grouping { ByRoom, ByCode, Lines };
    Grouping grouping() const;
    void begin();
    void rest();
    void chooseView();
    void setScope(bool linked);
    void nameScopes();
    void showRows();
    void select();
    void selectAgain();
    void showTotals(const FolioTotals &sum);
    void openOther(Num accnt);
    void askSettlements();
    // A reservation has too many lines to ask for all of them.
    bool isWholeReservation() const;
    void listRooms();
    Reply<Fault> unread();
    void openRoom(const QVariant &room);
    FolioView view() const;

    ButtonBar *allBtnBar, *curRmBtnBar, *typeBtnBar;
    Grid *list;
    PageBar *pages;
    QLabel *outdated;
    QLabel *sumOf;
    QList<QLabel *> totals;
    QList<AccountTransRmDto> lines; // of this page
    QVariantList rooms;             // of the whole reservation
    Latest latest, latestSettlements;
    QSet<QString> reading; // rooms whose lines are on their way
    int shownColumns = -1;
    Num ownRoomOf; // the linked stay of which only this room is shown
    QList<AccountTransRmDto> chosen;
    bool hasSettlements = false;
    std::optional<Money> balance; // more recent than the record
    bool isNews = false;          // nobody chose the lines that are selected
    QList<Num> reselected;        // after lines were posted
};
