#pragma once

#include "app/records/actions.h"
#include "app/window/module_area.h"
#include "hotel/audit/day_close.h"

class Grid;
class QLabel;
class QProgressBar;
class QStackedWidget;

// What has to be settled before the day can be closed, and the way to close it.
class SubNightAuditStep : public OCContainer
{
    Q_OBJECT

public:
    SubNightAuditStep();
    // Asks the hotel how far the night is, and goes on at the step of initSelectIndex.
    void initialise(const Callback<> &next = {});

    QLabel *const bizDate;
    Grid *const dg;
    bool isDone = false;
    int initSelectIndex = -1; // without one, or when it is settled, the first one that isn't

    const QList<AuditStep> &steps() const { return auditState.auditSteps; }
    // From here the steps lie behind.
    bool hasClosingStarted() const { return isClosingStarted || dayClose()->isInProgress(); }
    // Why the selected step, or the end of the day, has to wait.
    QString blockedReason(int place) const;

Q_SIGNALS:
    void changed();

private:
    static DayClose *dayClose() { return DayClose::instance(); }
    void showSteps(const AuditResultDto &now);
    void recheckAndConfirm(const QDateTime &day, const Callback<> &goOn);
    void confirmClosing(const QDateTime &day, const Callback<> &goOn);

    AuditResultDto auditState;
    bool isClosingStarted = false;
    QLabel *noteLabel;
    ActionList *actions;
    StaleReplyFilter latest;
};

// The steps of the night, with the list that belongs to the selected one beside them.
class NightAuditView : public OCContainer
{
    Q_OBJECT

public:
    NightAuditView();
    void opened() override;
    void startNewDay();

    SubNightAuditStep *const sna;
    QStackedWidget *const rightContainer;

private:
    QWidget *createProgressPage();
    void showStep();
    void showProgress();
    void handleClosingChange();
    void handleClosingFinished();

    bool isOpenOver = false;
    QHash<QString, QWidget *> stepPages; // of the steps, by their windows
    QLabel *message;
    QWidget *progress;
    Grid *processes;
    QLabel *currentProcessLabel;
    QProgressBar *bar;
};

class NightAuditClient : public HistroyClient
{
    Q_OBJECT

public:
    NightAuditClient();
    void handleNewBusinessDay() override { nightAuditView->startNewDay(); }

    NightAuditView *const nightAuditView;
};
