#pragma once

#include <QCoreApplication>
#include <QTemporaryDir>

// Each test program has its own folder for local data. Otherwise, tests that run at the same time would change each
// other's code tables, and those of the user.
static void useTemporaryStorage()
{
    static const QTemporaryDir folder;
    qputenv("MIVO_STORAGE", folder.path().toUtf8());
}
Q_COREAPP_STARTUP_FUNCTION(useTemporaryStorage)
