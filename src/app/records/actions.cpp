#include "app/records/actions.h"

#include "base/text/language.h"
#include "ui/grids/grid.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/toast.h"

void ActionList::refresh()
{
    states = computeActionStates();
    Q_EMIT statesUpdated();
}

void ActionList::runIfEnabled(int actionIndex)
{
    refresh();
    if (state(actionIndex).isUsable()) {
        lastStart = UserActionId::current();
        start(actionIndex);
    } else {
        TypeAhead::reportUnavailableAction(Language::text(allEntries[actionIndex].caption));
    }
}

void ActionList::run(const QString &caption)
{
    for (int i = 0; i < allEntries.size(); ++i)
        if (allEntries[i].caption == caption)
            runIfEnabled(i);
}

void ActionList::showSelectionInQuestions(Grid *grid) { selectionGridsForQuestions << grid; }

Grid *ActionList::visibleGrid() const
{
    const auto grid = std::ranges::find_if(selectionGridsForQuestions,
                                           [](const auto &candidate) { return candidate && candidate->isVisible(); });
    return grid == selectionGridsForQuestions.end() ? nullptr : *grid;
}

QString ActionList::formatQuestionWithNames(const QString &question, QStringList names) const
{
    for (const auto &grid : selectionGridsForQuestions) {
        if (!names.isEmpty())
            break;
        if (grid && grid->isVisible())
            names = grid->rowNamesForMessages(grid->selectedItems());
    }
    return TheAlert::formatQuestionWithNames(Language::text(question), names);
}

void ActionList::runIfChecksPass(const Checks &checks, const std::function<void()> &passed)
{
    const CompletionHandler permitted(this, [=, this] { prepareThenAsk(checks, passed); });
    if (checks.requiredPermission.isEmpty())
        permitted();
    else if (checks.allowsSupervisorOverride)
        CheckUserAuth::check(checks.requiredPermission, checks.affectedRecords, permitted);
    else if (UserManager::checkAuthAndAlert(checks.requiredPermission))
        permitted();
}

void ActionList::prepareThenAsk(const Checks &checks, const std::function<void()> &passed)
{
    const CompletionHandler prepared(this,
                                     [this, question = checks.question, passed] { askQuestion(question, passed); });
    if (!checks.refusalReason.isEmpty())
        TheAlert::show(Language::text(checks.refusalReason));
    else if (checks.prepare)
        checks.prepare(prepared);
    else
        prepared();
}

void ActionList::askQuestion(const QString &question, const std::function<void()> &confirmed)
{
    if (question.isEmpty())
        confirmed();
    else
        // If names were added to the question, it is a text instead of a key, which text() returns unchanged.
        TheAlert::confirm(Language::text(question), {this, confirmed});
}

void ActionList::handleSuccess(int actionIndex, const QString &successMessage)
{
    // If reloading the data fails now, this isn't a failure of the action.
    const Callback<Fault> noFailureCallback;
    const ActionCallScope scopeWithoutAction(noFailureCallback);
    if (!successMessage.isEmpty())
        showToast(Language::text(successMessage));
    Q_EMIT actionFinished(allEntries[actionIndex].caption, Successful);
}

void ActionList::emitUnknownOutcome(int actionIndex)
{
    Q_EMIT actionFinished(allEntries[actionIndex].caption, MayHaveFailed);
    Q_EMIT finishedWithUnknownOutcome();
}

void ActionList::handleFailure(int actionIndex, const Fault &fault)
{
    Q_EMIT actionFailed();
    showFaultOfChange(fault, {this, [this, actionIndex] { emitUnknownOutcome(actionIndex); }});
}
