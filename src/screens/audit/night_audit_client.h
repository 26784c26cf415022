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
    void initialise(const Reply<> &next = {});

    QLabel *const bizDate;
    Grid *const dg;
    bool isDone = false;
    int initSelectIndex = -1; // without one, or when it is settled, the first one that isn't

    const QList<AuditStep> &steps() const { return result.auditSteps; }
    // From here the steps lie behind.
    bool hasBegun() const { return begun || close()->isUnderway(); }
    // Why the selected step, or the end of the day, has to wait.
    QString heldText(int place) const;

Q_SIGNALS:
    void changed();

private:
    static DayClose *close() { return DayClose::ofThisLogin(); }
    void show(const AuditResultDto &now);
    void ask(const QDateTime &day, const Reply<> &goOn);
    void askSurely(const QDateTime &day, const Reply<> &goOn);

    AuditResultDto result;
    bool begun = false;
    QLabel *note;
    ActionList *actions;
    Latest latest;
};

// The steps of the night, with the list that belongs to the selected one beside them.
class NightAuditView : public OCContainer
{
    Q_OBJECT

public:
    NightAuditView();
    void opened() override;
    void beginDay();

    SubNightAuditStep *const sna;
    QStackedWidget *const rightContainer;

private:
    QWidget *makeProgress();
    void showStep();
    void showProgress();
    void showChange();
    void finish();

    bool isOpenOver = false;
    QHash<QString, QWidget *> lists; // of the steps, by their windows
    QLabel *message;
    QWidget *progress;
    Grid *processes;
    QLabel *doing;
    QProgressBar *bar;
};

class NightAuditClient : public HistroyClient
{
    Q_OBJECT

public:
    NightAuditClient();
    void dayBegun() override { nightAuditView->beginDay(); }

    NightAuditView *const nightAuditView;
};
