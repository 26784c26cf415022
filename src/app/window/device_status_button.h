#pragma once

#include "device/device_channel.h"

#include <QPushButton>

// A button for a device. Its icon is green if the device can be reached. Otherwise, it has another colour, and the
// error is shown as a tooltip or after a click.
class DeviceStatusButton : public QPushButton
{
    Q_OBJECT

public:
    DeviceStatusButton(const char *iconName, const char *textKey);

protected:
    // Connects to the device until the owner is destroyed. If the connection fails, all pending commands are dropped,
    // and `connectionLost` is called.
    void openDeviceConnection(const QString &channel, QObject *owner, DeviceChannel::ReplyHandler answered,
                              std::function<void()> connectionLost = {});
    void closeDeviceConnection();
    // Returns false if there is no connection. `sent` is called after sending the command.
    bool send(const DeviceCommand &command, std::function<void()> sent = {});
    // An empty error means that the device is available.
    void setConnectionError(const QString &error = {});

private:
    const char *const iconName;
    bool isErrorHintPending = false; // the user has clicked, and gets the next error as a hint
    QPointer<DeviceChannel> deviceChannel;
};
