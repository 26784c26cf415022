#include "hotel/workstation/version_util.h"

#include "base/text/xml_texts.h"
#include "remote/http.h"

#include <QFile>
#include <QLoggingCategory>
#include <QTemporaryDir>
#include <QXmlStreamReader>

Q_LOGGING_CATEGORY(programUpdateLogCategory, "com.ostrel.VersionUtil", QtInfoMsg)

VersionUtil &VersionUtil::getInstance()
{
    // Debian's packages update the program, so this instance installs nothing, and check() never finds an update. On a
    // system without packages, pass the functions that verify and start an installer.
    const PlatformInstallFunctions noInstallFunctions;
    static VersionUtil util(noInstallFunctions);
    return util;
}

void VersionUtil::logAndEmitUpdateFailure(const QString &reason)
{
    qCInfo(programUpdateLogCategory).noquote() << "Updating Fault" << reason;
    Q_EMIT updateFailed();
}

void VersionUtil::check()
{
    available = force = false;
    const bool isServerUnknown = updateURL.isEmpty(); // until UpdateChain::setServer() is called
    if (!installFunctions || isServerUnknown) {
        qCInfo(programUpdateLogCategory) << "Checking Cancel:"
                                         << (installFunctions ? "no server is selected"
                                                              : "this system has its own way to update programs");
        Q_EMIT updateCheckFinished();
        return;
    }
    qCInfo(programUpdateLogCategory).noquote() << "Checking... URL:" << updateURL;
    const auto handleReply = [this](const Http::Response &answer) {
        QXmlStreamReader xml(answer.body);
        xml.readNextStartElement();
        const auto texts = readChildTexts(xml);
        while (!xml.atEnd()) // errors after the last text also make the file invalid
            xml.readNext();
        if (!answer || xml.hasError()) {
            qCInfo(programUpdateLogCategory) << "Checking Fault";
            Q_EMIT updateCheckFailed();
            return;
        }
        latestVersionNumber = texts["versionNumber"];
        description = texts["description"];
        installerName = texts["name"];
        installerUrl = resolveUrlRelativeToFile(texts["url"], updateURL);
        versionUrl = resolveUrlRelativeToFile(texts["versionUrl"], updateURL);
        if (versionUrl.isEmpty()) // no page lists the changes, so the folder of the update is used
            versionUrl = updateURL.left(updateURL.lastIndexOf(u'/') + 1);
        // An update is available if the version is different, not only if it is newer, because a hotel may have to
        // return to an older version.
        available = latestVersionNumber != QLatin1String(MIVO_VERSION);
        force = texts["force"] == "true";
        qCInfo(programUpdateLogCategory).noquote() << "Checking Result. Remote Version:" << latestVersionNumber
                                                   << "Local Version:" << MIVO_VERSION << "Force:" << force;
        Q_EMIT updateCheckFinished();
    };
    Http::get(QUrl(updateURL), {this, latestRequest(handleReply)});
}

void VersionUtil::update()
{
    if (!available || !installFunctions)
        return; // never happens in UpdateChain, which waits for the result
    if (installerUrl.isEmpty()) {
        logAndEmitUpdateFailure("no address");
        return;
    }
    Q_EMIT updateProgressChanged(0, {});
    const auto handleDownload = [this](const Http::Response &answer) {
        if (answer)
            verifyAndRunInstaller(answer.body);
        else
            logAndEmitUpdateFailure(answer.error);
    };
    const auto showProgress = [this](qint64 bytes, qint64 all) {
        const int percent = all > 0 ? int(bytes * 100 / all) : 0;
        Q_EMIT updateProgressChanged(percent, {});
    };
    constexpr std::chrono::seconds noTimeout(0);
    Http::get(QUrl(installerUrl), {this, handleDownload}, {.timeout = noTimeout, .progress = {this, showProgress}});
}

void VersionUtil::verifyAndRunInstaller(const QByteArray &content)
{
    QTemporaryDir temporaryFolder;
    QFile file(
        temporaryFolder.filePath(isPlainFileName(installerName) ? installerName : QStringLiteral("mivo-installer")));
    const bool isWritten = file.open(QFile::WriteOnly) && file.write(content) == content.size() && file.flush();
    file.close();
    if (!isWritten || !installFunctions.hasValidSignature(file.fileName())) {
        logAndEmitUpdateFailure(isWritten ? "the installer isn't ours" : file.errorString());
        return;
    }
    temporaryFolder.setAutoRemove(false); // the installer runs after this function has returned
    if (!installFunctions.start(file.fileName())) {
        logAndEmitUpdateFailure("the installer doesn't start");
        return;
    }
    qCInfo(programUpdateLogCategory).noquote() << "Install file nativePath:" << file.fileName();
    Q_EMIT updateSucceeded();
}
