#pragma once

#include "local/store/key_value_store.h"
#include "practice_devices.h"

#include <QTest>

// The practice devices, where this setting of the workstation says that one stands. They print into the folder.
inline std::unique_ptr<PracticeDevices> startDevices(const QString &folder, const QString &setting)
{
    auto devices = std::make_unique<PracticeDevices>(folder);
    if (!devices->listen(QHostAddress::LocalHost))
        qFatal("no devices");
    EncryptedLocalStoreUtil::setItem(setting, QString("127.0.0.1:%1").arg(devices->serverPort()));
    return devices;
}
