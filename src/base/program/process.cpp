#include "base/program/process.h"

#include <QFile>
#include <QStringList>
#include <cstring>
#include <malloc.h>

void configureEnvironment()
{
    // Without TZ, the C library checks /etc/localtime for every date.
    if (!qEnvironmentVariableIsSet("TZ"))
        qputenv("TZ", ":/etc/localtime");
    // Prefers X11, because a program can't choose the screen of a window on Wayland. The signature window must open on
    // the second screen, which faces the guest.
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "xcb;wayland");
    // Keeps up to 64 MB of freed memory. Otherwise, the memory of a closed list is returned to the system, and
    // requesting it again takes longer than reloading the list.
    mallopt(M_TRIM_THRESHOLD, 64 << 20);
    mallopt(M_MMAP_THRESHOLD, 32 << 20);
}

QString readArgumentsThenErasePasswords(int argc, char **argv)
{
    QStringList arguments;
    for (int i = 1; i < argc; ++i) {
        arguments << QString::fromLocal8Bit(argv[i]);
        // One argument may contain several options.
        for (char *at = argv[i]; (at = std::strstr(at, "-p="));)
            for (at += 3; *at && *at != ' '; ++at)
                *at = '*';
    }
    return arguments.join(u' ');
}

static QByteArray readProcessName(const QString &pid)
{
    QFile file("/proc/" + pid + "/comm");
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
}

bool isMivoProcess(qint64 pid) { return pid > 0 && readProcessName(QString::number(pid)) == readProcessName("self"); }
