#include "app/records/actions.h"

#include "base/text/language.h"
#include "ui/grids/grid.h"
#include "ui/hands/typed_ahead.h"
#include "ui/panels/passing_note.h"

void ActionList::refresh()
{
    states = computed();
    Q_EMIT refreshed();
}

void ActionList::press(int action)
{
    refresh();
    if (state(action) == ActionState())
        start(action);
    else
        TypedAhead::refuseAction(Language::text(allFaces[action].caption));
}

void ActionList::run(const QString &caption)
{
    for (int i = 0; i < allFaces.size(); ++i)
        if (allFaces[i].caption == caption)
            press(i);
}

void ActionList::askAbout(Grid *grid) { grids << grid; }

QString ActionList::named(const QString &question, QStringList names) const
{
    for (const auto &grid : grids)
        if (names.isEmpty() && grid && grid->isVisible())
            names = grid->namesOf(grid->selectedItems());
    return TheAlert::about(Language::text(question), names);
}

void ActionList::check(const Checks &checks, const std::function<void()> &passed)
{
    const Done asked(this, [this, question = checks.question, passed] {
        if (question.isEmpty())
            passed();
        else
            TheAlert::ask(Language::text(question), {this, passed});
    });
    const Done permitted(this, [=] {
        if (!checks.refusal.isEmpty())
            TheAlert::show(Language::text(checks.refusal));
        else if (checks.first)
            checks.first(asked);
        else
            asked();
    });
    if (checks.right.isEmpty())
        permitted();
    else if (checks.grantable)
        CheckUserAuth::check(checks.right, checks.concerning, permitted);
    else if (UserManager::checkAuthAndAlert(checks.right))
        permitted();
}

void ActionList::finished(int action, const QString &success)
{
    const OnBehalf over(nullptr); // what reads again isn't part of it
    if (!success.isEmpty())
        sayInPassing(Language::text(success));
    Q_EMIT done(allFaces[action].caption);
}

void ActionList::doubt(int action)
{
    isInDoubt = true;
    Q_EMIT done(allFaces[action].caption);
    isInDoubt = false;
    Q_EMIT doubted();
}

void ActionList::failed(int action, const Fault &fault)
{
    tellFault(fault, {this, [this, action] { doubt(action); }});
}
