#include "base/user_action.h"

#include <QTimer>

static struct
{
    UserAction currentAction;
    int latestActionNumber = 0;
    bool isHandlingInput = false;
} state;

// Ends the current action as soon as the event loop is idle.
static void endActionWhenIdle()
{
    static auto *idleTimer = [] {
        auto *timer = new QTimer; // lives as long as the program
        timer->setSingleShot(true);
        QObject::connect(timer, &QTimer::timeout, [] {
            state.currentAction = {};
            state.isHandlingInput = false;
        });
        return timer;
    }();
    idleTimer->start(0);
}

void UserAction::begin()
{
    ++state.latestActionNumber;
    resumeOnKeyOrMouseRelease();
}

void UserAction::resumeOnKeyOrMouseRelease()
{
    state.currentAction.number = state.latestActionNumber;
    state.isHandlingInput = true;
    endActionWhenIdle();
}

UserAction UserAction::current() { return state.currentAction; }

UserAction UserAction::latest()
{
    UserAction latestAction;
    latestAction.number = state.latestActionNumber;
    return latestAction;
}

bool UserAction::isHandlingInput() { return state.isHandlingInput; }
bool UserAction::isLatest() const { return number == state.latestActionNumber; }

UserActionScope::UserActionScope(const UserAction &action)
    : previousAction(std::exchange(state.currentAction, action))
    , wasHandlingInputBefore(std::exchange(state.isHandlingInput, false))
{}

// The scope may have deferred code until the event loop is idle. That code still belongs to the scope's action, so the
// action isn't ended here, unless the outer action is newer.
UserActionScope::~UserActionScope()
{
    state.isHandlingInput = wasHandlingInputBefore;
    if (previousAction.isNewerThan(state.currentAction))
        state.currentAction = previousAction;
    else
        endActionWhenIdle();
}
