#include "base/program/process.h"

#include <QFile>
#include <QStringList>
#include <cstring>
#include <malloc.h>

void configureEnvironment()
{
    // Else each date costs a look at that file.
    if (!qEnvironmentVariableIsSet("TZ"))
        qputenv("TZ", ":/etc/localtime");
    // Wayland lets no program say on which screen a window opens, and a guest signs on the second one.
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "xcb;wayland");
    // Else a list that is read again gets its memory from the system anew, which takes longer than the reading.
    mallopt(M_TRIM_THRESHOLD, 64 << 20);
    mallopt(M_MMAP_THRESHOLD, 32 << 20);
}

QString readArguments(int argc, char **argv)
{
    QStringList arguments;
    for (int i = 1; i < argc; ++i) {
        arguments << QString::fromLocal8Bit(argv[i]);
        // Several options may come as one argument.
        for (char *at = argv[i]; (at = std::strstr(at, "-p="));)
            for (at += 3; *at && *at != ' '; ++at)
                *at = '*';
    }
    return arguments.join(u' ');
}

static QByteArray nameOf(const QString &program)
{
    QFile file("/proc/" + program + "/comm");
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
}

bool isMivoProcess(qint64 program) { return program > 0 && nameOf(QString::number(program)) == nameOf("self"); }
