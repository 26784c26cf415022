#pragma once

#include "hotel/folio/folio_summary.h"
#include "screens/stay/record/stay_step.h"
#include "ui/forms/summary_lines.h"

// A line of a summary: its caption, and what it says of the stay. A line without anything to say takes no room.
struct SummaryLine
{
    const char *caption;
    std::function<QString(const FMasterDto &stay)> text;
    std::function<bool(const FMasterDto &stay)> isHighlighted{}; // out from the others
};

// What a code stands for, where that is known.
QString described(const QString &code, const QString &description);

// What a step holds, read from the stay.
class StayLines : public StaySummary
{
    Q_OBJECT

public:
    StayLines(ShownStay &stay, const QList<SummaryLine> &lines);
    void setPageValues() override;
    bool hasText() const;

private:
    const QList<SummaryLine> lines;
    SummaryLines shown;
};

// The step's own lines; in brief those that nothing else on the screen tells.
StaySummary *roomSummary(ShownStay &stay, bool isBrief = false);
StaySummary *guestSummary(ShownStay &stay);
StaySummary *rateSummary(ShownStay &stay, bool isBrief = false);
StaySummary *otherSummary(ShownStay &stay);
// What the desk is to know besides: messages, wake-up calls, rentals, fixed charges, breakfast and coupons.
QList<SummaryLine> noticeLines();
// Who brings the stay its rate: a company, an agent or a member, by the rate code's category.
QList<SummaryLine> partnerLines();

// What was taken in advance, for the stay and for the rooms linked with it. A press on the pre-authorised amount leads
// to taking one, a press elsewhere to taking a deposit.
class StepReciveMoney : public StaySummary
{
    Q_OBJECT

public:
    // The linked rooms stand below the stay; or beside it, where a press only leads to the deposits.
    explicit StepReciveMoney(ShownStay &stay, bool isFlat = false);
    void opened() override;
    void setPageValues() override;

    // For the details of the stay; none before the first answer.
    std::optional<FolioSummary> singleAccount, linkPreAccount;

protected:
    void mouseReleaseEvent(QMouseEvent *event) override;

private:
    enum Row { Deposit, PreAuth, Balance, LessPreAuth, Rows };
    void fetchBalances();
    void applyStayBalance();
    // Of the stay, and of the linked rooms.
    void showFigures(int block, const FolioSummary &sum);

    const bool isFlat;
    ElidedLabel *figures[2][Rows];
    QList<QWidget *> stayWidgets;
    QList<QWidget *> linkedWidgets; // hidden for a single room
    Num shownStayId = -1;
    StaleReplyFilter latest, latestLinked;
};
