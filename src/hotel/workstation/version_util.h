#pragma once

#include "base/callback.h"
#include "local/update_step.h"

// What a system lends to the program's own installer. Where a publisher can't be checked there is none, and the program
// is updated with the system's packages.
struct InstallerSystem
{
    std::function<bool(const QString &file)> hasValidSignature;
    std::function<bool(const QString &file)> start;

    explicit operator bool() const { return hasValidSignature && start; }
};

// An installer of another version of this program: "update.xml" on the server offers it.
class VersionUtil : public UpdateStep
{
    Q_OBJECT

public:
    explicit VersionUtil(InstallerSystem system)
        : system(std::move(system))
    {}
    static VersionUtil &getInstance();

    void check() override;
    // Downloads the installer, checks who signed it, and starts it. The program has to end then.
    void update() override;

    QString updateURL;
    QString latestVersionNumber;
    QString description;
    QString versionUrl; // the history of versions

    InstallerSystem system;

private:
    void fail(const QString &reason);
    void install(const QByteArray &content);

    QString installerUrl, installerName;
    StaleReplyFilter latest;
};
