#pragma once

#include "local/store/key_value_store.h"
#include "practice_devices.h"

#include <QTest>

// Starts practice devices and saves their address in the workstation's setting named `setting`. The practice printer
// saves its files in `folder`.
inline std::unique_ptr<PracticeDevices> startPracticeDevices(const QString &folder, const QString &setting)
{
    auto devices = std::make_unique<PracticeDevices>(folder);
    if (!devices->listen(QHostAddress::LocalHost))
        qFatal("the practice devices do not start");
    EncryptedLocalStoreUtil::setItem(setting, QString("127.0.0.1:%1").arg(devices->serverPort()));
    return devices;
}
