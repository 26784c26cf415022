#pragma once

#include "base/callback.h"

// Replies that a save has to wait for. Replies for a record that is no longer shown are ignored:
//
//     fetchPriceOffer(..., {this, pendingReplies.add([this](const auto &offer) { apply(offer); })});
//     pendingReplies.runAfterLast({this, [this] { save(); }});
class PendingReplies
{
public:
    bool isEmpty() const { return count <= 0; }
    template <class F>
    auto add(F handler)
    {
        ++count;
        return ignoreAfterReset([this, resetCountWhenSent = resetCount, handler](const auto &...reply) {
            handler(reply...);
            const bool hasHandlerCalledReset = resetCountWhenSent != resetCount; // because it shows another record
            if (hasHandlerCalledReset)
                return;
            --count;
            const bool wasLastReply = count == 0;
            if (!wasLastReply)
                return;
            const auto save = std::exchange(afterLast, {});
            save(); // does nothing if no save is waiting
        });
    }
    // Like add(), but a save doesn't wait for this reply.
    template <class F>
    auto ignoreAfterReset(F handler) const
    {
        return [this, resetCountWhenSent = resetCount, handler](const auto &...reply) {
            if (resetCountWhenSent == resetCount)
                handler(reply...);
        };
    }
    // Call if the request of an add() has failed. The pending save is cancelled. Wrap the failure callback in
    // ignoreAfterReset(), too.
    void removeFailed()
    {
        --count;
        cancelSave();
    }
    // Only call this while replies are pending. `save` replaces a save that is already waiting.
    void runAfterLast(const Callback<> &save) { afterLast = save; }
    void cancelSave() { afterLast = {}; }
    // Call when another record is shown.
    void reset()
    {
        ++resetCount;
        count = 0;
        cancelSave();
    }

private:
    int count = 0, resetCount = 0;
    Callback<> afterLast;
};
