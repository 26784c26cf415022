#include "base/user_action.h"

#include <QTimer>

static struct
{
    UserAction now;
    int last = 0;
    bool isHandlingInput = false;
} state;

// Ends the current action as soon as the event loop is idle.
static void endWhenIdle()
{
    static auto *idleTimer = [] {
        auto *timer = new QTimer; // lives as long as the program
        timer->setSingleShot(true);
        QObject::connect(timer, &QTimer::timeout, [] {
            state.now = {};
            state.isHandlingInput = false;
        });
        return timer;
    }();
    idleTimer->start(0);
}

void UserAction::begin()
{
    ++state.last;
    resume();
}

void UserAction::resume()
{
    state.now.number = state.last;
    state.isHandlingInput = true;
    endWhenIdle();
}

UserAction UserAction::current() { return state.now; }

UserAction UserAction::last()
{
    UserAction last;
    last.number = state.last;
    return last;
}

bool UserAction::isHandlingInput() { return state.isHandlingInput; }
bool UserAction::isLast() const { return number == state.last; }

UserActionScope::UserActionScope(const UserAction &action)
    : outer(std::exchange(state.now, action))
    , wasHandlingInput(std::exchange(state.isHandlingInput, false))
{}

// Code that was deferred in this scope runs when the event loop is idle. It still belongs to the scope's action, unless
// the outer action is newer.
UserActionScope::~UserActionScope()
{
    state.isHandlingInput = wasHandlingInput;
    if (outer.isAfter(state.now))
        state.now = outer;
    else
        endWhenIdle();
}
