#pragma once

#include "base/timer.h"
#include "hotel/system/price_sync_status.h"
#include "ui/panels/oc_container.h"

class QLabel;
class QProgressBar;

// Shows the progress while the server synchronizes the rate codes or prices. Fetches the progress only while the widget
// is visible.
class SyncLightContent : public OCGroup
{
    Q_OBJECT

public:
    // What the server synchronizes: the values of `bizType`.
    static constexpr auto Ratecodes = "ratecode", Prices = "ratedetail";
    explicit SyncLightContent(const QString &captionKey, const QString &bizType = {});
    void opened() override;
    void closed() override;

private:
    void fetchSyncStatus();
    void showSyncStatus(const PriceSyncStatus &newStatus);

    const QString bizType;
    PriceSyncStatus syncStatus;
    PeriodicTask statusPollingTask;
    QLabel *ligthLabel; // a dot whose colour shows the phase
    QLabel *progressLabel;
    QProgressBar *progressBar;
};
