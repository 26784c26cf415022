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
        beat.stop();
    }

private:
    QAbstractButton *const refreshes;
    TickJob poll;
    QTimer beat; // of the marks
};
