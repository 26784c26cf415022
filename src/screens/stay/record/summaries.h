#pragma once

#include "hotel/folio/folio_summary.h"
#include "screens/stay/record/stay_screen_step.h"
#include "ui/forms/summary_lines.h"

class QPushButton;

// A line of a summary, hidden if its text is empty.
struct SummaryLineDefinition
{
    const char *caption;
    std::function<QString(const FMasterDto &stay)> text;
    std::function<bool(const FMasterDto &stay)> isHighlighted{};
};

// Returns the description of a code, or the code if there is none.
QString descriptionOrCode(const QString &code, const QString &description);

// A summary whose lines are defined by a list.
class StayFieldSummary : public StepSummaryPanel
{
    Q_OBJECT

public:
    StayFieldSummary(ShownStay &stay, const QList<SummaryLineDefinition> &lines);
    void setPageValues() override;
    bool hasText() const; // false if all lines are hidden

private:
    const QList<SummaryLineDefinition> lineDefinitions;
    SummaryPanelRows tableRows;
};

// The columns in which the totals of a folio are shown.
namespace FolioTotals {
enum Column { Stay, LinkedRooms, ColumnCount };
}

// Create the summaries of the steps. A brief summary omits lines that the screen shows elsewhere.
enum class SummaryLength { Full, Brief };
StayFieldSummary *createRoomSummary(ShownStay &stay, SummaryLength length = SummaryLength::Full);
StepSummaryPanel *createGuestSummary(ShownStay &stay);
StepSummaryPanel *createRateSummary(ShownStay &stay, SummaryLength length = SummaryLength::Full);
StepSummaryPanel *createActionsStepSummary(ShownStay &stay);
// Notes for the front desk: messages, wake-up calls, rentals, fixed charges, packages (such as breakfast) and coupons.
QList<SummaryLineDefinition> noticeSummaryLineDefinitions();
// The partner who provides the rate: a company, an agent or a member, depending on the rate category.
QList<SummaryLineDefinition> ratePartnerSummaryLineDefinitions();

// The summary of the deposit step. It shows the deposits of the stay and its linked rooms. A click on
// "pre-authorization" opens the form with which the user reserves an amount on the guest's bank card. A click elsewhere
// opens the form for a deposit.
class StepReciveMoney : public StepSummaryPanel
{
    Q_OBJECT

public:
    // With `showsTotalsSideBySide`, the totals of the linked rooms are shown beside those of the stay instead of below.
    // In this layout, a click opens the form as the user has left it, for a deposit or a pre-authorisation.
    explicit StepReciveMoney(ShownStay &stay, bool showsTotalsSideBySide = false);
    void opened() override;
    void setPageValues() override;

    // For MasterDetailClient. Unset before the first reply.
    std::optional<FolioSummary> singleAccount;  // the totals of the stay
    std::optional<FolioSummary> linkPreAccount; // those of its linked rooms

protected:
    void mouseReleaseEvent(QMouseEvent *event) override;

private:
    enum Row { Deposit, PreAuth, Balance, BalanceLessPreAuth, RowCount };
    void createAmountLabels();
    void addTotalsSideBySide();
    void addTotalsBelowEachOther();
    QPushButton *createPreAuthButton();
    void connectToStay();
    void fetchAndShowBalances();
    void fetchStayTotals();
    void fetchLinkedRoomsTotals();
    // Clears the amounts if they can't be loaded, because outdated ones would be misleading.
    void clearTotalsAfterFailure(FolioTotals::Column column, Num requestedStayId);
    void showAndStoreStayBalance();
    void showFolioTotalsInColumn(FolioTotals::Column column, const FolioSummary &sum);

    const bool showsTotalsSideBySide;
    ElidedLabel *amountLabels[FolioTotals::ColumnCount][RowCount];
    QList<QWidget *> stayBalanceWidgets;  // hidden for a co-guest
    QList<QWidget *> linkedTotalsWidgets; // hidden for a single room
    // Unset for a new stay. Before the first stay is shown, it is -1, so that a new one also counts as another stay.
    Num shownStayId = -1;
    StaleReplyFilter latestStayTotalsRequest, latestLinkedTotalsRequest;
};
