/*
 * Turns the server's repeated replies into a phase by comparing each with the one before.
 */
#include "hotel/system/price_sync_status.h"

#include "moc_price_sync_status.cpp"

RECORDS(ProgressBar)

void PriceSyncStatus::updateFromReply(const QString &answer)
{
    // The phase only changes to Done or Stalled after several equal replies.
    constexpr int maxRepliesWithoutProgress = 3;
    if (answer.isNull()) {
        // The last reply and the count stay as they are, so an equal reply after this one goes on
        // counting.
        setPhaseUnknown();
        return;
    }
    const auto progressAndId = answer.section(',', 0, 1);
    // A new label alone is no progress. If "0.5,a,x" comes four times, the phases are Running,
    // ProgressUnchanged twice, then Stalled.
    if (progressAndId != lastProgressAndId) {
        lastProgressAndId = progressAndId;
        repliesWithoutProgress = 0;
        progress = answer.section(',', 0, 0).toDouble();
        text.clear();
        phase = Running;
        return;
    }
    ++repliesWithoutProgress;
    if (repliesWithoutProgress < maxRepliesWithoutProgress) {
        phase = ProgressUnchanged;
    } else {
        text = answer.section(',', 2, 2);
        phase = progress >= 1 ? Done : Stalled;
    }
}
