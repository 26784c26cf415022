#include "screens/prices/days/sync_light.h"

#include "hotel/system/system_service.h"
#include "ui/forms/layout.h"
#include "ui/theme/theme.h"

#include <QLabel>
#include <QProgressBar>

static constexpr int pollingIntervalSeconds = 10;

SyncLightContent::SyncLightContent(const QString &captionKey, const QString &bizType)
    : bizType(bizType)
    , statusPollingTask(pollingIntervalSeconds, [this] { fetchSyncStatus(); })
    , ligthLabel(new QLabel(u"●"_qs)) // its colour shows the phase
    , progressLabel(new QLabel)
    , progressBar(new QProgressBar)
{
    progressBar->setRange(0, 100);
    progressBar->setTextVisible(false);
    auto *caption = new QLabel;
    setText(caption, captionKey);
    setStyleClass(caption, "muted");
    setStyleClass(progressLabel, "muted");
    Row{noMargin, ligthLabel, caption, {progressBar, 1}, progressLabel}.attachTo(this);
    showSyncStatus({});
}

void SyncLightContent::opened()
{
    showSyncStatus({});
    statusPollingTask.reset();
    statusPollingTask.start();
    // The task polls for the first time after ten seconds. The user shouldn't wait so long.
    constexpr int firstPollMilliseconds = 1000;
    QTimer::singleShot(firstPollMilliseconds, contextWhileOpen(), [this] { fetchSyncStatus(); });
}

void SyncLightContent::closed()
{
    statusPollingTask.stop();
    showSyncStatus({});
}

void SyncLightContent::fetchSyncStatus()
{
    const auto showReply = [this](const QString &answer) {
        auto newStatus = syncStatus;
        newStatus.updateFromReply(answer);
        showSyncStatus(newStatus);
    };
    const auto showUnknownPhase = [this](const Fault &) {
        auto newStatus = syncStatus;
        newStatus.setPhaseUnknown();
        showSyncStatus(newStatus);
    };
    SystemFacadeService::findSyncStatus(bizType, {contextWhileOpen(), showReply},
                                        {contextWhileOpen(), showUnknownPhase});
}

void SyncLightContent::showSyncStatus(const PriceSyncStatus &newStatus)
{
    // In the order of PriceSyncStatus::Phase: Unknown, Running, ProgressUnchanged, Stalled, Done.
    static constexpr const char *styleClasses[] = {"muted", "good", "warning", "error", "good"};
    syncStatus = newStatus;
    setStyleClass(ligthLabel, styleClasses[syncStatus.phase]);
    progressBar->setValue(qRound(syncStatus.progress * 100));
    progressLabel->setText(syncStatus.text.isEmpty() ? QString::number(progressBar->value()) + u'%' : syncStatus.text);
}
