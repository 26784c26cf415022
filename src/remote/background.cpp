/*
 * Keeps the active Background and Action in two static variables, which each constructor exchanges
 * for its own and each destructor puts back, so nested objects must end in reverse order of their
 * creation.
 */
#include "remote/background.h"

#include "remote/service.h"

static const Background *background = nullptr;
static OnBehalf::Action onBehalf;

Background::Background(Reply<Fault> failure)
    : failure(std::move(failure))
    , outer(std::exchange(background, this))
{}

Background::~Background() { background = outer; }

Unheard::Unheard()
    : Background({Service::dispatcher(), [](const Fault &) {}})
{}

const Background *Background::current() { return background; }

OnBehalf::OnBehalf(const Action &action)
    : outer(std::exchange(onBehalf, action))
{}

OnBehalf::~OnBehalf() { onBehalf = outer; }
const OnBehalf::Action &OnBehalf::current() { return onBehalf; }
