#pragma once

#include "base/entity.h"
#include "local/codes/fields.h"

// How far the server's synchronisation has come, from its answers "0.5,id,text".
class SyncStatus
{
public:
    enum Phase { Unknown, Running, Waiting, Stalled, Done };
    Phase phase = Unknown;
    double progress = 0;
    QString text; // once it stands still

    void update(const QString &answer);
    void setUnknown() { phase = Unknown; }

private:
    QString state; // progress and id of the last change
    int repeated = 0;
};

// How many of something are done.
struct ProgressBar : OperationInfo
{
    Q_GADGET
    FIELD(QString, item)
    FIELDS(Num, 0, total, processed)
};
