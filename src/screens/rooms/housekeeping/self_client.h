#pragma once

#include "app/records/list_screen.h"
#include "base/timer.h"

#include <QTimer>

class QAbstractButton;

// What guests asked for at a kiosk or on their phone. Today's list is read again and again.
class SelfClient : public ListScreen<>
{
    Q_OBJECT

public:
    SelfClient();
    void opened() override;
    void closed() override
    {
        poll.stop();
        blinkTimer.stop();
    }

private:
    QAbstractButton *const autoRefreshBox;
    PeriodicTask poll;
    QTimer blinkTimer; // of the marks
};
