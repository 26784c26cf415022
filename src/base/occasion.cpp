#include "base/occasion.h"

#include <QTimer>

static struct
{
    Occasion now;
    int last = 0;
    bool isAtHand = false;
} hands;

// Runs when nothing else does.
static void endAtRest()
{
    static auto *rest = [] {
        auto *timer = new QTimer; // as long as the program
        timer->setSingleShot(true);
        QObject::connect(timer, &QTimer::timeout, [] {
            hands.now = {};
            hands.isAtHand = false;
        });
        return timer;
    }();
    rest->start(0);
}

void Occasion::begin()
{
    ++hands.last;
    goOn();
}

void Occasion::goOn()
{
    hands.now.number = hands.last;
    hands.isAtHand = true;
    endAtRest();
}

Occasion Occasion::now() { return hands.now; }

Occasion Occasion::last()
{
    Occasion last;
    last.number = hands.last;
    return last;
}

bool Occasion::isAtHand() { return hands.isAtHand; }
bool Occasion::isLast() const { return number == hands.last; }

Following::Following(const Occasion &occasion)
    : outer(std::exchange(hands.now, occasion))
    , wasAtHand(std::exchange(hands.isAtHand, false))
{}

// What it has put off still follows from it.
Following::~Following()
{
    hands.isAtHand = wasAtHand;
    if (outer.isAfter(hands.now))
        hands.now = outer;
    else
        endAtRest();
}
