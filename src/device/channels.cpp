#include "device/channels.h"

#include "base/program/config.h"
#include "local/options.h"

namespace IntSocketUtil {

namespace {

const QString noAddress;
const QString localhost = QStringLiteral("127.0.0.1");

const struct
{
    QLatin1String channel, addressSettingKey;
    const QString &defaultAddress; // a reference, because LoadConfig is filled after this table was created
    QStringView settingValueMeaningThisComputer = u"WACKY"; // a setting with this value stands for this machine
} channels[] = {
    {SCAN, QLatin1String("fserver_scan"), LoadConfig::cardserver},
    {PRINT, QLatin1String("fserver_print"), LoadConfig::printserver},
    {DOORCARD, QLatin1String("fserver_doorcard"), LoadConfig::doorcardserver},
    {MEMCARD, QLatin1String("fserver_membercard"), LoadConfig::memcardserver},
    {POLICE, QLatin1String("fserver_ps"), noAddress},
    {FUZHU, QLatin1String("fserver_fuzhu"), localhost},
    {PADSIGN, QLatin1String("fserver_ipdaSignature"), noAddress, u"F"},
    {BURSAR, QLatin1String("fserver_bursar"), noAddress},
    {POS301, QLatin1String("pos_ip_301"), noAddress},
    {POS302, QLatin1String("pos_ip_302"), noAddress},
    {POS303, QLatin1String("pos_ip_303"), localhost},
};

} // namespace

HostAndPort gatewayAddress(const QString &channel)
{
    for (const auto &row : channels) {
        if (row.channel != channel)
            continue;
        auto address = SysOptionUtil::workstationOrHotelDeviceSetting(row.addressSettingKey, row.defaultAddress);
        if (address == row.settingValueMeaningThisComputer)
            address = localhost;
        const auto parts = address.split(u':');
        HostAndPort hostAndPort{parts[0]}; // an empty host if no address is set
        const quint16 port = parts.size() == 2 ? parts[1].toUShort() : 0;
        if (port != 0)
            hostAndPort.port = port;
        return hostAndPort;
    }
    return {};
}

} // namespace IntSocketUtil
