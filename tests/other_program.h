#pragma once

#include "local/store/database.h"

#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

// Another program at this workstation, which is at a piece of work until it ends.
class OtherProgram
{
public:
    OtherProgram()
        : number(::fork())
    {
        if (number)
            return;
        ::alarm(60);
        ::pause();
    }
    ~OtherProgram() { end(); }
    Q_DISABLE_COPY_MOVE(OtherProgram)
    void take(const QString &owner)
    {
        Database::of("Kept.db").execute("UPDATE KeptWork SET program = ? WHERE owner LIKE ?",
                                        {qint64(number), owner + u'%'});
    }
    void end()
    {
        if (number <= 0)
            return;
        ::kill(number, SIGKILL);
        ::waitpid(std::exchange(number, 0), nullptr, 0);
    }

private:
    pid_t number;
};
