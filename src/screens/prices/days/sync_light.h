#pragma once

#include "base/timer.h"
#include "hotel/system/sync_status.h"
#include "ui/panels/opened.h"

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
    void ask();
    void show(const SyncStatus &now);

    const QString bizType;
    SyncStatus status;
    TickJob poll;
    QLabel *ligthLabel, *progress;
    QProgressBar *progressBar;
};
