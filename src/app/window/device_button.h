#pragma once

#include "device/device_channel.h"

#include <QPushButton>

// A button for a device of the workstation. Its colour tells whether the device can be reached, and its tip why not.
// Who pressed it is told at once.
class DeviceButton : public QPushButton
{
    Q_OBJECT

public:
    DeviceButton(const char *icon, const char *textKey);

protected:
    // Holds the device as long as the owner lives. What it was asked for is `lost` with the connection.
    void connectDevice(const QString &channel, QObject *owner, DeviceChannel::ReplyHandler answered,
                       std::function<void()> lost = {});
    void disconnectDevice();
    // Answers false while the device isn't held. `sent` runs when the command has left.
    bool send(const DeviceCommand &command, std::function<void()> sent = {});
    // Without an error the device is there.
    void setState(const QString &error = {});

private:
    const char *const icon;
    bool isPressed = false;
    QPointer<DeviceChannel> device;
};
