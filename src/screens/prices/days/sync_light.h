#pragma once

#include "base/timer.h"
#include "hotel/system/sync_status.h"
#include "ui/panels/oc_container.h"

class QLabel;
class QProgressBar;

// How far the server's synchronisation has come. It asks while it is shown.
class SyncLightContent : public OCGroup
{
    Q_OBJECT

public:
    explicit SyncLightContent(const QString &captionKey, const QString &bizType = {});
    void opened() override;
    void closed() override;

private:
    void fetchStatus();
    void showStatus(const SyncStatus &now);

    const QString bizType;
    SyncStatus status;
    PeriodicTask poll;
    QLabel *ligthLabel, *progress;
    QProgressBar *progressBar;
};
