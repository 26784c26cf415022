#pragma once

#include <QString>

// The devices of the workstation are connected to a device gateway. It has a numbered channel for each device. A device
// may also have a gateway of its own, at another address.
namespace IntSocketUtil {

inline constexpr QLatin1String SCAN{"101"};     // identity documents
inline constexpr QLatin1String PRINT{"103"};    // bills, reports and files
inline constexpr QLatin1String BURSAR{"111"};   // accounting vouchers
inline constexpr QLatin1String DOORCARD{"206"}; // door-card encoder
inline constexpr QLatin1String MEMCARD{"208"};  // member cards
inline constexpr QLatin1String POLICE{"210"};   // police registration system
inline constexpr QLatin1String FUZHU{"212"};    // the guest's screen and the signature pad
inline constexpr QLatin1String WACOM = FUZHU;   // the signature pad shares the channel of the guest's screen
inline constexpr QLatin1String PADSIGN{"213"};  // signing tablet
inline constexpr QLatin1String POS301{"301"}, POS302{"302"}, POS303{"303"}; // card terminals

struct HostAndPort
{
    bool operator==(const HostAndPort &) const = default;
    QString host; // empty if not set
    quint16 port = 20189;
};
// Returns the address from the settings of the workstation. If it isn't set there, returns the hotel's setting or the
// default.
HostAndPort gatewayAddress(const QString &channel);

} // namespace IntSocketUtil
