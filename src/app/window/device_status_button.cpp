#include "app/window/device_status_button.h"

#include "base/text/language.h"
#include "ui/forms/field_error.h"
#include "ui/theme/icon.h"
#include "ui/theme/texts.h"

DeviceStatusButton::DeviceStatusButton(const char *iconName, const char *textKey)
    : iconName(iconName)
{
    setStyleClass(this, "quiet");
    setFocusPolicy(Qt::TabFocus); // a click doesn't take the focus from the field in which the user is typing
    ::setText(this, textKey);
    connect(this, &QPushButton::clicked, this, [this] { isErrorHintPending = true; });
    setConnectionError(); // no error is known yet
}

void DeviceStatusButton::openDeviceConnection(const QString &channel, QObject *owner,
                                              DeviceChannel::ReplyHandler answered,
                                              std::function<void()> connectionLost)
{
    // "Checking the device..." Until the device replies, it counts as unavailable.
    setConnectionError(Language::text("now_chech_service"));
    delete deviceChannel;
    deviceChannel =
        new DeviceChannel(channel, owner, std::move(answered), [this, connectionLost](const QString &error) {
            setConnectionError(error);
            if (connectionLost)
                connectionLost();
        });
}

void DeviceStatusButton::closeDeviceConnection()
{
    if (!deviceChannel)
        return;
    deviceChannel->deleteLater(); // deleted later, because this function may be called by one of its callbacks
    deviceChannel = nullptr;
}

bool DeviceStatusButton::send(const DeviceCommand &command, std::function<void()> sent)
{
    return deviceChannel && deviceChannel->send(command, std::move(sent));
}

void DeviceStatusButton::setConnectionError(const QString &error)
{
    setIcon(::icon(iconName, error.isEmpty() ? Theme::Green : Theme::Error));
    setToolTip(error);
    const bool hasUserClicked = std::exchange(isErrorHintPending, false);
    if (hasUserClicked && !error.isEmpty())
        showFieldHint(this, error);
}
