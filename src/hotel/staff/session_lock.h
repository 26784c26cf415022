#pragma once

#include "base/reply.h"

#include <QObject>

// Takes a lost session up again: the server renews it and then wants the user's password, three times at most.
class SessionLock : public QObject
{
    Q_OBJECT

public:
    enum Result { Unlocked, WrongPassword, NotRenewed, NotReached };
    static constexpr int tries = 3;

    // Nothing happens while an answer is out.
    void unlock(const QString &password, Reply<Result> done);
    int triesLeft() const { return tries - refused; }
    void reset() { refused = 0; }

private:
    bool waiting = false;
    int refused = 0;
};
