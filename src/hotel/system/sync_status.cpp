/*
 * Judges from successive answers whether a synchronisation still moves, comparing only progress
 * and id.
 */
#include "hotel/system/sync_status.h"

#include "moc_sync_status.cpp"

RECORDS(ProgressBar)

void SyncStatus::take(const QString &answer)
{
    if (answer.isNull())
        return failed();
    const auto now = answer.section(',', 0, 1);
    if (now != state) {
        state = now;
        repeated = 0;
        progress = now.section(',', 0, 0).toDouble();
        text.clear();
        light = Moving;
    } else if (++repeated < 3) {
        light = Waiting;
    } else {
        // Reached from the third repeat on, which is the fourth equal answer in a row.
        text = answer.section(',', 2, 2);
        light = progress >= 1 ? Done : Stopped;
    }
}
