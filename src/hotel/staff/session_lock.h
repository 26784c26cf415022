#pragma once

#include "base/callback.h"

#include <QObject>

// Takes a lost session up again: the server renews it and then wants the user's password, three times at most.
class SessionLock : public QObject
{
    Q_OBJECT

public:
    enum Result { Unlocked, WrongPassword, RenewalFailed, ServerUnreachable };
    static constexpr int maxTries = 3;

    // Nothing happens while an answer is out.
    void unlock(const QString &password, Callback<Result> done);
    int triesLeft() const { return maxTries - failedTries; }
    void reset() { failedTries = 0; }

private:
    bool isUnlocking = false;
    int failedTries = 0;
};
