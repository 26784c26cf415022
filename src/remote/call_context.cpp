/*
 * Two static variables hold the innermost scope of each kind. Constructors replace them and
 * destructors restore the previous value, so scopes must be destroyed in reverse order, as local
 * variables are.
 */
#include "remote/call_context.h"

#include "remote/service.h"

// Points to the scope object itself, whereas `currentAction` is a copy of the action.
static const BackgroundCallScope *currentBackgroundCallScope = nullptr;
static ActionCallScope::Action currentAction;

BackgroundCallScope::BackgroundCallScope(Callback<Fault> failure)
    : onFailure(std::move(failure))
    , outer(std::exchange(currentBackgroundCallScope, this))
{}

BackgroundCallScope::~BackgroundCallScope() { currentBackgroundCallScope = outer; }

IgnoreFailuresScope::IgnoreFailuresScope()
    : BackgroundCallScope({Service::dispatcher(), [](const Fault &) {}}) // a callback needs an owner
{}

const BackgroundCallScope *BackgroundCallScope::current() { return currentBackgroundCallScope; }

ActionCallScope::ActionCallScope(const Action &action)
    : previousAction(std::exchange(currentAction, action))
{}

ActionCallScope::~ActionCallScope() { currentAction = previousAction; }
const ActionCallScope::Action &ActionCallScope::current() { return currentAction; }
