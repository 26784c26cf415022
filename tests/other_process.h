#pragma once

#include "local/store/database.h"

#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

// A second process that can hold a claim on pending tasks, until it is terminated.
class OtherProcess
{
public:
    OtherProcess()
        : pid(::fork())
    {
        if (pid)
            return;
        ::alarm(60);
        ::pause();
    }
    ~OtherProcess() { terminate(); }
    Q_DISABLE_COPY_MOVE(OtherProcess)
    void claimPendingTasks(const QString &owner, Database &database = Database::of("Kept.db"))
    {
        database.execute("UPDATE KeptWork SET program = ? WHERE owner LIKE ?", {qint64(pid), owner + u'%'});
    }
    void terminate()
    {
        if (pid <= 0)
            return;
        ::kill(pid, SIGKILL);
        ::waitpid(std::exchange(pid, 0), nullptr, 0);
    }

private:
    pid_t pid;
};
