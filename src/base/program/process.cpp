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

// Overwrites all passwords in an argument, which may contain several options: "-u=anna -p=secret".
static void erasePasswords(char *argument)
{
    static constexpr char passwordOption[] = "-p=";
    char *option = std::strstr(argument, passwordOption);
    while (option) {
        char *character = option + std::strlen(passwordOption);
        for (; *character != '\0' && *character != ' '; ++character)
            *character = '*';
        option = std::strstr(character, passwordOption);
    }
}

QString readArgumentsThenErasePasswords(int argc, char **argv)
{
    QStringList arguments;
    for (int i = 1; i < argc; ++i) {
        arguments << QString::fromLocal8Bit(argv[i]);
        erasePasswords(argv[i]);
    }
    return arguments.join(u' ');
}

static QByteArray readProcessName(const QString &pid)
{
    QFile file("/proc/" + pid + "/comm");
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
}

bool isMivoProcess(qint64 pid) { return pid > 0 && readProcessName(QString::number(pid)) == readProcessName("self"); }
