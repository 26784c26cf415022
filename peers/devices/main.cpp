#include "practice_devices.h"

#include "local/store/key_value_store.h"
#include "local/store/storage.h"

#include <QCommandLineParser>
#include <QCoreApplication>
#include <QTextStream>

// Saves the addresses as a user does in the device settings.
static void saveDeviceAddresses(const QString &workstation, const QString &address)
{
    setStorageFolder(workstation);
    for (const auto *device : {"scan", "print", "doorcard", "membercard", "ps", "fuzhu", "ipdaSignature", "bursar"})
        EncryptedLocalStoreUtil::setItem(QLatin1String("fserver_") + device, address);
    for (const auto *terminal : {"301", "302", "303"})
        EncryptedLocalStoreUtil::setItem(QLatin1String("pos_ip_") + terminal, address);
}

// Sends a command to running practice devices, for example to put another card on the encoder.
static bool tell(quint16 port, const QString &command)
{
    QTcpSocket socket;
    socket.connectToHost(QHostAddress::LocalHost, port);
    socket.write(encodeFrame("tell|" + command));
    return socket.waitForConnected() && socket.waitForReadyRead() && socket.readAll().endsWith("SUCCESS");
}

int main(int count, char **arguments)
{
    QCoreApplication application(count, arguments);
    QCoreApplication::setApplicationName("mivo-devices");
    QCommandLineParser line;
    line.setApplicationDescription(
        "Practice devices for Mivo: scanner, printer, card encoders and what else stands on a front desk. While they "
        "run, "
        "--tell '206|card' lays a blank card on the door card encoder. '206|stall' makes the device behind a channel "
        "stall; it can also fail, be off, full, slow or wrong, answer in halves, close or lose the line, and it works "
        "again. A blind scanner sends no photos. A slow one answers when it is told \"done\".");
    line.addHelpOption();
    line.addOptions({{"port", "Port on this machine; 0 takes a free one.", "number", "20189"},
                     {"tell", "Tells the devices that run on the port, and ends.", "channel|what"},
                     {"folder", "Where prints and police reports go.", "folder", "practice-prints"},
                     {"workstation", "Points the Mivo of this storage folder at the devices.", "folder"}});
    line.process(application);
    if (line.isSet("tell"))
        return tell(line.value("port").toUShort(), line.value("tell")) ? 0 : 1;

    PracticeDevices devices(line.value("folder"));
    if (!devices.listen(QHostAddress::LocalHost, line.value("port").toUShort())) {
        QTextStream(stderr) << "mivo-devices: " << devices.errorString() << Qt::endl;
        return 1;
    }
    const auto address = QString("127.0.0.1:%1").arg(devices.serverPort());
    if (line.isSet("workstation"))
        saveDeviceAddresses(line.value("workstation"), address);
    QTextStream(stdout) << address << Qt::endl;
    return QCoreApplication::exec();
}
