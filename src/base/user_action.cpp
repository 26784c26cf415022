#include "base/user_action.h"

#include <QTimer>

static struct
{
    UserAction now;
    int last = 0;
    bool isHandlingInput = false;
} hands;

// Runs when nothing else does.
static void endWhenIdle()
{
    static auto *rest = [] {
        auto *timer = new QTimer; // as long as the program
        timer->setSingleShot(true);
        QObject::connect(timer, &QTimer::timeout, [] {
            hands.now = {};
            hands.isHandlingInput = false;
        });
        return timer;
    }();
    rest->start(0);
}

void UserAction::begin()
{
    ++hands.last;
    resume();
}

void UserAction::resume()
{
    hands.now.number = hands.last;
    hands.isHandlingInput = true;
    endWhenIdle();
}

UserAction UserAction::current() { return hands.now; }

UserAction UserAction::last()
{
    UserAction last;
    last.number = hands.last;
    return last;
}

bool UserAction::isHandlingInput() { return hands.isHandlingInput; }
bool UserAction::isLast() const { return number == hands.last; }

UserActionScope::UserActionScope(const UserAction &occasion)
    : outer(std::exchange(hands.now, occasion))
    , wasHandlingInput(std::exchange(hands.isHandlingInput, false))
{}

// What it has put off still follows from it.
UserActionScope::~UserActionScope()
{
    hands.isHandlingInput = wasHandlingInput;
    if (outer.isAfter(hands.now))
        hands.now = outer;
    else
        endWhenIdle();
}
