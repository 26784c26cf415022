#include "remote/call_context.h"

#include "remote/service.h"

static const BackgroundScope *currentBackground = nullptr;
static ActionScope::Action currentAction;

BackgroundScope::BackgroundScope(Callback<Fault> failure)
    : onFailure(std::move(failure))
    , outer(std::exchange(currentBackground, this))
{}

BackgroundScope::~BackgroundScope() { currentBackground = outer; }

IgnoreFailuresScope::IgnoreFailuresScope()
    : BackgroundScope({Service::dispatcher(), [](const Fault &) {}})
{}

const BackgroundScope *BackgroundScope::current() { return currentBackground; }

ActionScope::ActionScope(const Action &action)
    : previousAction(std::exchange(currentAction, action))
{}

ActionScope::~ActionScope() { currentAction = previousAction; }
const ActionScope::Action &ActionScope::current() { return currentAction; }
