#include "base/program/config.h"

#include "base/text/xml_texts.h"

#include <QCoreApplication>
#include <QFile>

namespace LoadConfig {

static constexpr int builtInRequestTimeout = 30; // seconds
static constexpr double builtInMinSpeed = 5;     // KB/s

QString varoContext, varoPlatformContext, varoFileService;
QString varoPlatformURL, varoPlatformURLNew, platformURL, makerURL, weatherURL;
QByteArray emergencyGuestListDecryptionKey, emergencyGuestListDecryptionVector;
int requestTimeout = builtInRequestTimeout;
double defaultMinSpeed = builtInMinSpeed;
QProperty<bool> isTrain;
QString cardserver, printserver, doorcardserver, memcardserver;

namespace {

// Reads an XML configuration file into `values`: the text of each element below the root. Returns an error text, or an
// empty one.
QString readConfigFile(const QString &name, QHash<QString, QString> &values)
{
    QFile file(name);
    if (!file.open(QFile::ReadOnly))
        return file.errorString();
    QXmlStreamReader xml(&file);
    xml.readNextStartElement();
    values = readChildTexts(xml);
    while (!xml.atEnd()) // finds errors in the rest of the file
        xml.readNext();
    return xml.errorString();
}

} // namespace

QString load(const QString &file)
{
    const auto name = file.isEmpty() ? QCoreApplication::applicationDirPath() + QStringLiteral("/config.xml") : file;
    QHash<QString, QString> values;
    const auto errorText = readConfigFile(name, values);
    if (!errorText.isEmpty()) {
        const auto builtInFile = QStringLiteral(":/config.xml");
        values.clear();
        readConfigFile(builtInFile, values);
    }

    const auto textOf = [&](const char *element) { return values.value(QLatin1String(element)); };
    const auto urlWithSlash = [&](const char *element) {
        const auto url = textOf(element);
        return url.isEmpty() || url.endsWith(u'/') ? url : url + u'/';
    };
    const auto gatewayHost = [&](const char *element) {
        const auto host = textOf(element);
        return host.isEmpty() ? QStringLiteral("127.0.0.1") : host;
    };
    const auto trainingMode = textOf("isTrain").toUpper();
    isTrain = trainingMode == u"Y" || trainingMode == u"YES";
    varoContext = textOf("varoContext");
    varoPlatformContext = textOf("varoPlatformContext");
    varoFileService = textOf("varoFileService");
    const int seconds = textOf("requestTimeout").section(u'.', 0, 0).toInt(); // "30.5" counts as 30
    requestTimeout = seconds > 0 ? seconds : builtInRequestTimeout;
    varoPlatformURL = urlWithSlash("varoPlatformURL");
    platformURL = urlWithSlash("platformURL");
    makerURL = urlWithSlash("makerURL");
    weatherURL = textOf("weatherURL");
    emergencyGuestListDecryptionKey = QByteArray::fromHex(textOf("emergencyKey").toLatin1());
    emergencyGuestListDecryptionVector = QByteArray::fromHex(textOf("emergencyVector").toLatin1());
    varoPlatformURLNew = urlWithSlash("varoPlatformURLNew");
    const auto speed = textOf("minSpeed");
    defaultMinSpeed = speed.isEmpty() ? builtInMinSpeed : std::max(1.0, speed.toDouble());
    cardserver = gatewayHost("cardserver");
    printserver = gatewayHost("printserver");
    doorcardserver = gatewayHost("doorcardserver");
    memcardserver = gatewayHost("memcardserver");
    return errorText.isEmpty() ? QString() : name + QStringLiteral(": ") + errorText;
}

} // namespace LoadConfig
