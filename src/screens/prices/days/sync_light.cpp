#include "screens/prices/days/sync_light.h"

#include "hotel/system/system_service.h"
#include "ui/forms/layout.h"
#include "ui/theme/theme.h"

#include <QLabel>
#include <QProgressBar>

SyncLightContent::SyncLightContent(const QString &captionKey, const QString &bizType)
    : bizType(bizType)
    , poll(10, [this] { fetchStatus(); })
    , ligthLabel(new QLabel(u"●"_qs))
    , progress(new QLabel)
    , progressBar(new QProgressBar)
{
    progressBar->setRange(0, 100);
    progressBar->setTextVisible(false);
    auto *caption = new QLabel;
    setText(caption, captionKey);
    setStyleClass(caption, "muted");
    setStyleClass(progress, "muted");
    Row{noMargin, ligthLabel, caption, {progressBar, 1}, progress}.attachTo(this);
    showStatus({});
}

void SyncLightContent::opened()
{
    showStatus({});
    poll.reset();
    poll.start();
    QTimer::singleShot(1000, openContext(), [this] { fetchStatus(); });
}

void SyncLightContent::closed()
{
    poll.stop();
    showStatus({});
}

void SyncLightContent::fetchStatus()
{
    SystemFacadeService::findSyncStatus({}, bizType,
                                        {openContext(),
                                         [this](const QString &answer) {
                                             status.update(answer);
                                             showStatus(status);
                                         }},
                                        {openContext(), [this](const Fault &) {
                                             status.setUnknown();
                                             showStatus(status);
                                         }});
}

void SyncLightContent::showStatus(const SyncStatus &newStatus)
{
    static constexpr const char *looks[] = {"muted", "good", "warning", "error", "good"};
    status = newStatus;
    setStyleClass(ligthLabel, looks[status.phase]);
    progressBar->setValue(qRound(status.progress * 100));
    progress->setText(status.text.isEmpty() ? QString::number(progressBar->value()) + u'%' : status.text);
}
