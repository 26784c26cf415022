#include "remote/call_context.h"

#include "remote/service.h"

static const BackgroundScope *currentBackgroundScope = nullptr;
static ActionScope::Action currentAction;

BackgroundScope::BackgroundScope(Callback<Fault> failure)
    : onFailure(std::move(failure))
    , outer(std::exchange(currentBackgroundScope, this))
{}

BackgroundScope::~BackgroundScope() { currentBackgroundScope = outer; }

IgnoreFailuresScope::IgnoreFailuresScope()
    : BackgroundScope({Service::dispatcher(), [](const Fault &) {}})
{}

const BackgroundScope *BackgroundScope::current() { return currentBackgroundScope; }

ActionScope::ActionScope(const Action &action)
    : previousAction(std::exchange(currentAction, action))
{}

ActionScope::~ActionScope() { currentAction = previousAction; }
const ActionScope::Action &ActionScope::current() { return currentAction; }
