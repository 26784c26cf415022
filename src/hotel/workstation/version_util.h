#pragma once

#include "base/callback.h"
#include "local/update_step.h"

// Functions for installing an update that depend on the operating system. They are unset on systems that can't verify
// the publisher of an installer. There, the program is updated with the packages of the system instead.
struct PlatformInstallFunctions
{
    std::function<bool(const QString &file)> hasValidSignature;
    std::function<bool(const QString &file)> start;

    explicit operator bool() const { return hasValidSignature && start; }
};

// Checks for a new version of the program, which is described in "update.xml" on the server, and installs it.
class VersionUtil : public UpdateStep
{
    Q_OBJECT

public:
    explicit VersionUtil(PlatformInstallFunctions installFunctions)
        : installFunctions(std::move(installFunctions))
    {}
    static VersionUtil &getInstance();

    void check() override;
    // Downloads the installer, verifies its signature and starts it. The program has to exit afterwards, so that the
    // installer can replace it.
    void update() override;

    QString updateURL; // of "update.xml", not of the installer
    QString latestVersionNumber;
    QString description;
    QString versionUrl; // URL of a page with the changes in each version

    PlatformInstallFunctions installFunctions;

private:
    void logAndEmitUpdateFailure(const QString &reason);
    void verifyAndRunInstaller(const QByteArray &content);

    QString installerUrl, installerName;
    StaleReplyFilter latestRequest;
};
