#pragma once

#include "base/callback.h"

#include <QObject>

// Unlocks the program after the server has lost the session. The server renews the session and checks the password. The
// user has three tries to enter it.
class SessionUnlocker : public QObject
{
    Q_OBJECT

public:
    enum Result {
        Unlocked,
        WrongPassword,
        FailedBeforePasswordCheck, // the session couldn't be renewed
        ServerUnreachable          // the password couldn't be checked
    };
    static constexpr int maxTries = 3;

    // Does nothing if the reply to an earlier call is still pending.
    void unlock(const QString &password, Callback<Result> done);
    int triesLeft() const { return maxTries - failedTries; }
    void reset() { failedTries = 0; }

private:
    void checkPassword(const QString &password, const Callback<Result> &done);

    bool isUnlocking = false;
    int failedTries = 0;
};
