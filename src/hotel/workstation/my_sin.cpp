#include "hotel/workstation/my_sin.h"

#include "base/program/config.h"
#include "base/text/language.h"
#include "hotel/shared/shared_state.h"
#include "remote/http.h"

#include <QCoreApplication>
#include <QFile>
#include <QJsonDocument>

namespace {

// The vendor's server calls the program's configuration "profile". If the file is missing, the result is empty, and the
// profile isn't checked for updates.
QString installedProfileVersion()
{
    QFile file(QCoreApplication::applicationDirPath() + QStringLiteral("/version.json"));
    return file.open(QFile::ReadOnly) ? QJsonDocument::fromJson(file.readAll())["profileVersion"].toString()
                                      : QString();
}

} // namespace

// Checks for another version, and erases nothing. If everything is up to date, calls neither function.
void MySin::erase(Callback<UpdateNotice> ok, Callback<UpdateNotice> fail)
{
    const auto url = LoadConfig::makerURL + "update/" + StaticVar::apacheDir + u'/' + StaticVar::currentVersionLabel +
                     "/version.json";
    const auto compareVersions = [=](const Http::Response &response) {
        const auto latest = QJsonDocument::fromJson(response.body);
        const auto latestProgram = latest["appVersion"].toString(), latestProfile = latest["profileVersion"].toString(),
                   updatePage = latest["navigateURL"].toString();
        const bool isReplyComplete =
            response && !latestProgram.isEmpty() && !latestProfile.isEmpty() && !updatePage.isEmpty();
        if (!isReplyComplete) {
            fail({Language::text("basic:update_failed"), response ? response.text() : response.error, url});
            return;
        }
        const auto notifyUser = [&](const char *title, const QString &installed, const QString &offered) {
            ok({Language::text(title),
                QStringList{Language::text("version_here", installed), Language::text("version_there", offered),
                            latest["descript"].toString()}
                    .join(u'\n'),
                updatePage});
        };
        const auto installedProfile = installedProfileVersion();
        if (latestProgram != StaticVar::currentVersionLabel)
            notifyUser("another_program", StaticVar::currentVersionLabel, latestProgram);
        else if (!installedProfile.isEmpty() && installedProfile != latestProfile)
            notifyUser("another_profile", installedProfile, latestProfile);
    };
    Http::get(QUrl(url), {ok, compareVersions});
}
