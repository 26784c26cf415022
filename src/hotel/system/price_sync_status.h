#pragma once

#include "base/entity.h"
#include "base/record.h"

// The progress of a synchronisation that the server is running. It is parsed from replies such as "0.5,id,text".
class PriceSyncStatus
{
public:
    // ProgressUnchanged: the progress is still the same as in the last reply. Stalled and Done: it hasn't changed for
    // several replies. If it is complete then, the phase is Done.
    enum Phase { Unknown, Running, ProgressUnchanged, Stalled, Done };
    Phase phase = Unknown;
    double progress = 0;
    QString text; // only set in the phases Stalled and Done

    void updateFromReply(const QString &answer);
    void setPhaseUnknown() { phase = Unknown; }

private:
    QString lastProgressAndId; // from the last reply, such as "0.5,id"
    int repliesWithoutProgress = 0;
};

// How many items of a task were already processed.
struct ProgressBar : OperationInfo
{
    Q_GADGET
    FIELD(QString, item)
    FIELDS_WITH_DEFAULT(Num, 0, total, processed)
};
