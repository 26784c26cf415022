#include "screens/prices/days/sync_light.h"

#include "hotel/system/system_service.h"
#include "ui/forms/layout.h"
#include "ui/theme/theme.h"

#include <QLabel>
#include <QProgressBar>

SyncLightContent::SyncLightContent(const QString &captionKey, const QString &bizType)
    : bizType(bizType)
    , statusPollingTask(10, [this] { fetchSyncStatus(); })
    , ligthLabel(new QLabel(u"●"_qs))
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
    QTimer::singleShot(1000, contextWhileOpen(), [this] { fetchSyncStatus(); });
}

void SyncLightContent::closed()
{
    statusPollingTask.stop();
    showSyncStatus({});
}

void SyncLightContent::fetchSyncStatus()
{
    SystemFacadeService::findSyncStatus(bizType,
                                        {contextWhileOpen(),
                                         [this](const QString &answer) {
                                             syncStatus.updateFromReply(answer);
                                             showSyncStatus(syncStatus);
                                         }},
                                        {contextWhileOpen(), [this](const Fault &) {
                                             syncStatus.setPhaseUnknown();
                                             showSyncStatus(syncStatus);
                                         }});
}

void SyncLightContent::showSyncStatus(const PriceSyncStatus &newStatus)
{
    // In the order of PriceSyncStatus::Phase.
    static constexpr const char *styleClasses[] = {"muted", "good", "warning", "error", "good"};
    syncStatus = newStatus;
    setStyleClass(ligthLabel, styleClasses[syncStatus.phase]);
    progressBar->setValue(qRound(syncStatus.progress * 100));
    progressLabel->setText(syncStatus.text.isEmpty() ? QString::number(progressBar->value()) + u'%' : syncStatus.text);
}
