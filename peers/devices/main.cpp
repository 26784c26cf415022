#include "practice_devices.h"

#include "local/store/key_value_store.h"
#include "local/store/storage.h"

#include <QCommandLineParser>
#include <QCoreApplication>
#include <QTextStream>

// Enters the address of the practice devices in the settings of a workstation, as a user does.
static void saveDeviceAddresses(const QString &workstation, const QString &address)
{
    setStorageFolder(workstation);
    // "ps" is the police system, "fuzhu" the guest's screen, and "bursar" the accounting program.
    for (const auto *device : {"scan", "print", "doorcard", "membercard", "ps", "fuzhu", "ipdaSignature", "bursar"})
        EncryptedLocalStoreUtil::setItem(QLatin1String("fserver_") + device, address);
    for (const auto *cardTerminal : {"301", "302", "303"})
        EncryptedLocalStoreUtil::setItem(QLatin1String("pos_ip_") + cardTerminal, address);
}

// Sends a command to running practice devices, for example to put another card on the encoder.
static bool sendTestCommand(quint16 port, const QString &command)
{
    QTcpSocket socket;
    socket.connectToHost(QHostAddress::LocalHost, port);
    socket.write(encodeFrame("tell|" + command)); // sent as soon as the socket is connected
    return socket.waitForConnected() && socket.waitForReadyRead() && socket.readAll().endsWith("SUCCESS");
}

int main(int count, char **arguments)
{
    QCoreApplication application(count, arguments);
    QCoreApplication::setApplicationName("mivo-devices");
    QCommandLineParser parser;
    parser.setApplicationDescription(
        "Simulates the devices of a front desk: scanner, printer, card encoders and others. While the program runs, "
        "--tell changes them. For example, --tell '206|card' puts a blank card on the door card encoder, --tell "
        "'206|stall' makes the encoder stop replying, and --tell '206|works' ends this failure. See "
        "PracticeDevices::setSimulatedState() for all commands.");
    parser.addHelpOption();
    parser.addOptions(
        {{"port", "Port on this machine; 0 selects a free port.", "number", "20189"},
         {"tell", "Sends a test command to the devices that already run on the port.", "channel|command"},
         {"folder", "Folder in which printed pages and police reports are saved.", "folder", "practice-prints"},
         {"workstation", "Enters the address of the devices in the settings of the Mivo with this storage folder.",
          "folder"}});
    parser.process(application);
    if (parser.isSet("tell"))
        return sendTestCommand(parser.value("port").toUShort(), parser.value("tell")) ? 0 : 1;

    PracticeDevices devices(parser.value("folder"));
    if (!devices.listen(QHostAddress::LocalHost, parser.value("port").toUShort())) {
        QTextStream(stderr) << "mivo-devices: " << devices.errorString() << Qt::endl;
        return 1;
    }
    const auto address = QString("127.0.0.1:%1").arg(devices.serverPort());
    if (parser.isSet("workstation"))
        saveDeviceAddresses(parser.value("workstation"), address);
    QTextStream(stdout) << address << Qt::endl;
    return QCoreApplication::exec();
}
