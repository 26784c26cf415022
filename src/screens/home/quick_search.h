#pragma once

#include "base/callback.h"
#include "ui/fields/inputs.h"

#include <QDeadlineTimer>
#include <QTimer>

class DropDown;
class Grid;
struct Fault;

// Searches guests, rooms and reservations from any screen. The focus stays in the text field while the results are
// open.
class QuickSearch : public SelectAllInput
{
    Q_OBJECT

public:
    QuickSearch();

protected:
    bool event(QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

private:
    void search();
    void searchAndQueueKeys(const QKeyEvent &firstKey);
    void handleFoundStays(const QString &searchText, const QVariantList &found);
    void replayOrDiscardQueuedKeys(const QVariantList &found);
    void discardQueuedKeysAfterFault(const Fault &fault);
    void showResults(const QVariantList &found);
    void openSelectedResult(bool isEnterIgnored);
    void openResult(const QVariant &row);
    void cancelSearch();
    void moveSelection(int rows);

    QTimer searchDelay;           // starts the search when the user stops typing
    bool mustStartSearch = false; // the results for the current text haven't been shown yet
    StaleReplyFilter latestSearch;
    QString shownSearchText;                   // the search text of the shown results
    std::shared_ptr<void> keyPressQueueHandle; // key presses are queued while it exists
    bool wasSearchStartedByEnter = false;
    // The next key event repeats the key that has started the search. If it is Enter, it must not open the first of
    // several results.
    bool ignoresNextEnter = false;
    QDeadlineTimer unreadUntil; // until then, the user can't have noticed that there are several results
    DropDown *dropDown;
    Grid *resultGrid;
};
