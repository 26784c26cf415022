#pragma once

#include "hotel/folio/folio_summary.h"
#include "hotel/folio/shown_folio.h"
#include "screens/stay/record/stay_screen_step.h"

class ActionList;
class SingleChoiceButtonBar;
class Grid;
class PageBar;
class QLabel;
struct Fault;

// Despite its name, this class shows the folio of a stay: a list of its charges and payments, in pages. The user can
// switch between this stay and all linked rooms, between all lines and only the open ones, and between single lines and
// groups.
class CheckinInfo : public StayScreenStep
{
    Q_OBJECT

public:
    explicit CheckinInfo(ShownStay &stay);

    void opened() override;
    void setPageValues() override;
    void getPageValues() override {} // the folio isn't part of the stay's record
    // The user pays with the member card that the search for members has found.
    QString memberSearchPurpose() const override { return QStringLiteral("account"); }
    // Public, because the screen binds the keyboard shortcuts of these actions for all steps.
    ActionList *const folioActions;
    // Posts a charge to this room, even if all linked rooms are shown.
    void openChargeForm();

private:
    void createLayout();
    void connectSignals();
    void fetchFolioPage(int page, int size, const Callback<Container> &showPage);
    void setFolioLinesOnPage(const QVariantList &rows);
    // The three choices above the list. Each value is the index of its button.
    enum FolioScope { OnlyThisAccount, AllLinkedRooms };
    enum LineFilter { AllLines, OnlyOpenLines };
    enum FolioLineGrouping { ByRoom, ByCode, SingleLines };
    bool showsOnlyOpenLines() const;
    FolioLineGrouping folioLineGrouping() const;
    void reloadFolioWithDefaultView();
    void selectChangedLinesAndReload(const QList<Num> &ids);
    void selectPostedLines(const QList<Num> &ids);
    void keepChangedLinesSelected(const QList<Num> &ids, bool wereAllSelected);
    void reloadWhileKeysWait();
    // Holds back the keys. The request for the folio owns the outer pointer until the reply arrives. To end the pause
    // earlier, the inner pointer is reset: see createEarlyRelease().
    using InputPause = std::shared_ptr<std::shared_ptr<void>>;
    void blockWindowIfReloadIsSlow(const InputPause &inputPause);
    void moveFocusToList();
    void selectDefaultFolioView();
    bool showsOnlyThisRoomByDefault() const;
    bool isSettledAfterStay() const;
    void setLinkedRoomFoliosShown(bool includesLinkedRooms);
    void updateScopeButtonTexts();
    void showFolio();
    void updateColumns();
    void handleLineSelectionChanged();
    void restoreSelection();
    void updateTotalLabels(const FolioLineTotals &sum);
    void openAccountOfTransfer(Num accnt);
    void fetchSettlements();
    // Whether the folios of all rooms of a reservation are shown. Each room's folio lines are then loaded only when the
    // room is selected or expanded, because one request can't return them all.
    bool showsWholeReservation() const;
    void fetchFolioTotalsByRoom(const Callback<Container> &showPage);
    Callback<Fault> createFolioLoadFailureHandler();
    void fetchRoomLines(const QVariant &room);
    ShownFolio shownFolio() const;

    SingleChoiceButtonBar *allBtnBar;   // selects the LineFilter
    SingleChoiceButtonBar *curRmBtnBar; // selects the FolioScope
    SingleChoiceButtonBar *typeBtnBar;  // selects the FolioLineGrouping
    Grid *folioGrid;
    PageBar *pageBar;
    QLabel *outdatedFolioWarning;
    QLabel *balanceCaption; // its text depends on which lines are added up
    QList<QLabel *> totalLabels;
    QList<AccountTransRmDto> folioLinesOnPage; // lines of the current page
    QVariantList reservationRoomRows;          // all rooms of the reservation
    StaleReplyFilter latestFolioRequest, latestSettlementsRequest;
    QSet<QString> roomsWithLoadingFolioLines; // rooms whose lines are being loaded
    int groupingOfColumns = -1;               // the grouping for which the columns are set; -1 before that
    Num stayIdWithHiddenLinkedRooms;          // the stay whose linked rooms the user has hidden
    QList<AccountTransRmDto> selectedLines;
    bool hasSettlements = false;
    std::optional<Money> balance;    // the latest balance from the server; the one in the record may be older
    bool isDefaultSelection = false; // the selection is a default, not the user's choice
    QList<Num> lineIdsToReselect;    // ids of the lines to select after a reload
};
