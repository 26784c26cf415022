#pragma once

#include "app/records/actions.h"
#include "app/window/module_area.h"
#include "hotel/audit/day_close.h"

class Grid;
class QLabel;
class QProgressBar;
class QStackedWidget;

// Lists the steps that have to be completed before the business day can be closed, with the button that closes the day.
class SubNightAuditStep : public OCContainer
{
    Q_OBJECT

public:
    SubNightAuditStep();
    // Fetches the steps and the state of the closing, shows them, and then calls `next`.
    void fetchSteps(const Callback<> &next = {});
    // If this step is complete by then, the first incomplete one is selected instead.
    void selectStepAfterNextFetch(int index) { initSelectIndex = index; }

    QLabel *const bizDate;                    // shows the day to close
    Grid *const dg;                           // the steps
    bool hasNewDayStartedSinceOpened = false; // set by NightAuditView, which then selects the first incomplete step
    static constexpr int noRequestedStep = -1;
    int initSelectIndex = noRequestedStep; // see selectStepAfterNextFetch()

    const QList<AuditStep> &steps() const { return lastStepsReply.auditSteps; }
    bool hasClosingStarted() const { return isClosingStartedOnServer || DayClose::instance()->isInProgress(); }
    // Returns a text if the user can't open this step yet, because earlier steps are incomplete. If `stepIndex` is
    // after the last step, the text says which step still prevents the closing of the day.
    QString stepBlockedReason(int stepIndex) const;

Q_SIGNALS:
    void stepsOrSelectionChanged();

private:
    ActionList *createDayClosingActions();
    void fetchClosingStatusAndShowSteps(const AuditResultDto &result, const Callback<> &next);
    void showSteps(const AuditResultDto &result);
    QString closingBlockedReason() const { return stepBlockedReason(int(steps().size())); }
    // Returns false if another workstation is closing the day, or if there is no day to close.
    bool canThisWorkstationCloseDay() const { return lastStepsReply.flag == AuditResultDto::OWNER; }
    void updateMessageLabel();
    void recheckAndConfirmClosing(const QDateTime &day, const Callback<> &proceed);
    void confirmClosing(const QDateTime &day, const Callback<> &proceed);

    AuditResultDto lastStepsReply;
    bool isClosingStartedOnServer = false;
    QLabel *auditMessageLabel;
    ActionList *dayClosingActions;
    StaleReplyFilter latestStepsRequest;
};

// Shows the steps of the night audit, which ends with the closing of the business day. The page for the selected step
// is beside them.
class NightAuditView : public OCContainer
{
    Q_OBJECT

public:
    NightAuditView();
    void opened() override;
    void showStepsOfNewDay();

    SubNightAuditStep *const sna; // the list of steps
    // Shows the page of the selected step, a message, or the progress of the closing.
    QStackedWidget *const rightContainer;

private:
    QWidget *createProgressPage();
    void showSelectedStep();
    QWidget *preparePage(int stepIndex);
    QWidget *findOrCreateStepPage(const QString &winName);
    void moveFocusToPage(QWidget *page, bool hasPageChanged);
    void showClosingProgress();
    void handleClosingProgressChange();
    void offerReportRebuildAfterClosing();

    bool isOpenOver = false;             // the view was opened before
    QHash<QString, QWidget *> stepPages; // the keys are the window names of the steps; null if a step has no page
    QLabel *messageLabel;
    QWidget *progressPage;
    Grid *closingProcessGrid;
    QLabel *currentProcessLabel;
    QProgressBar *closingProgressBar;
};

// The screen that contains the view above.
class NightAuditClient : public HistroyClient
{
    Q_OBJECT

public:
    NightAuditClient();
    void handleNewBusinessDay() override { nightAuditView->showStepsOfNewDay(); }

    NightAuditView *const nightAuditView;
};
