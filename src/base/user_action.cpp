#include "base/user_action.h"

#include <QTimer>

static struct
{
    UserActionId currentActionId;
    int latestActionNumber = 0;
    bool isHandlingInput = false;
} state;

// Ends the current action as soon as the event loop is idle.
static void endActionWhenEventLoopIdle()
{
    static auto *idleTimer = [] {
        auto *timer = new QTimer; // lives as long as the program
        timer->setSingleShot(true);
        QObject::connect(timer, &QTimer::timeout, [] {
            state.currentActionId = {};
            state.isHandlingInput = false;
        });
        return timer;
    }();
    idleTimer->start(0);
}

static void handleInputAsLatestAction()
{
    state.currentActionId = UserActionId::latest();
    state.isHandlingInput = true;
    endActionWhenEventLoopIdle();
}

void UserActionId::begin()
{
    ++state.latestActionNumber;
    handleInputAsLatestAction();
}

void UserActionId::restoreActionOnKeyOrMouseRelease() { handleInputAsLatestAction(); }

UserActionId UserActionId::current() { return state.currentActionId; }

UserActionId UserActionId::latest()
{
    UserActionId latestAction;
    latestAction.number = state.latestActionNumber;
    return latestAction;
}

bool UserActionId::isHandlingInput() { return state.isHandlingInput; }
bool UserActionId::isLatest() const { return number == state.latestActionNumber; }

UserActionScope::UserActionScope(const UserActionId &action)
    : previousAction(std::exchange(state.currentActionId, action))
    , wasHandlingInputBefore(std::exchange(state.isHandlingInput, false))
{}

UserActionScope::~UserActionScope()
{
    state.isHandlingInput = wasHandlingInputBefore;
    const auto &actionOfScope = state.currentActionId;
    if (previousAction.isNewerThan(actionOfScope))
        state.currentActionId = previousAction;
    else // the scope's action remains the current one, because code that the scope has deferred still belongs to it
        endActionWhenEventLoopIdle();
}
