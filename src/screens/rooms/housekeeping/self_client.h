#pragma once

#include "app/records/list_screen.h"
#include "base/timer.h"

#include <QTimer>

class QAbstractButton;

// Lists requests that guests have sent from a kiosk or their phone. The list of the current day is updated regularly.
class SelfClient : public ListScreen<>
{
    Q_OBJECT

public:
    SelfClient();
    void opened() override;
    void closed() override
    {
        requestPollingTask.stop();
        blinkTimer.stop();
    }

private:
    void reloadListOfToday();

    QAbstractButton *const autoRefreshCheckBox;
    PeriodicTask requestPollingTask;
    QTimer blinkTimer; // repaints the status icons, which blink
};
