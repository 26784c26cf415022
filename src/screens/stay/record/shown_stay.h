#pragma once

#include "base/callback.h"
#include "base/merge.h"
#include "hotel/stay/stay.h"

#include <QObject>

class OCContainer;
struct VipGuestInfoDto;

// The stay or reservation that a screen shows. All its steps edit, and all its summaries read, the one live record;
// what one step has to tell another goes through here.
class ShownStay : public QObject
{
    Q_OBJECT

public:
    bool isOverview = false; // at a glance: no step follows from its summaries

    FMasterDto &operator*() { return *liveRecord; }
    FMasterDto *operator->() { return liveRecord.get(); }
    std::shared_ptr<const FMasterDto> sharedRecord() const { return liveRecord; }
    // As it was received; tells what the user has changed.
    const FMasterDto &loaded() const { return original; }

    // A record that was changed before comes with the one that was received then.
    void replace(const FMasterDto &record, const std::optional<FMasterDto> &received = {});
    bool isChanged() const;
    // For an answer that may come late: whether the screen is open then, and still shows this stay.
    std::function<bool()> makeStillShownCheck(const OCContainer *screen) const;
    // Steps write into the record when they are left; the summaries then follow.
    void notifyEdited() { Q_EMIT changed(); }

    // The hotel changed something by itself: no change of the user's, and no reason to take back what was typed.
    void applyServerChange(const std::function<void(FMasterDto &stay)> &change);
    // The same for the stay's guest or one who shares the room.
    void applyServerChange(Num guest, const std::function<void(FMasterDto &guest)> &change);

    // The user had the hotel change the stay at once; what was typed elsewhere stays.
    void merge(const FMasterDto &now, Prefer whose = Prefer::Mine) { Q_EMIT mergeRequested(now, whose); }
    // The same where the hotel doesn't answer the stay.
    void reload(const Callback<FMasterDto> &then = {}, Prefer whose = Prefer::Mine);
    // Before something is printed: goes on with the stay as the hotel has it by now. The screen follows where a
    // colleague has changed it, and is left alone otherwise.
    void fetchLatest(const Callback<FMasterDto> &print);
    // Goes on once the hotel has what was typed; not at all where it can't be saved.
    void runWhenSaved(const Callback<> &goOn)
    {
        isChanged() || (isDocumentPending && isDocumentPending()) ? Q_EMIT saveRequested(goOn) : goOn();
    }
    // Whether a document is being read, or waits for an answer, which may tell that somebody else has come.
    std::function<bool()> isDocumentPending;
    // What there is to know besides, as the summaries say it: messages, wake-up calls, rentals and fixed charges.
    void fetchNotes();

Q_SIGNALS:
    void mergeRequested(const FMasterDto &now, Prefer whose);
    void replaced();
    void changed();
    // A payment or charge was posted.
    void folioChanged();
    // The same of a deposit, or of an amount that a card holds, before the hotel tells the new sums.
    void depositTaken(Money amount, bool isHeld);
    void balanceUpdated(Money balance); // unset while the hotel doesn't say what it is now
    // For the user, where one looks
    void messageRequested(const QString &text);
    // The user wants to take a deposit, or to hold an amount on a card.
    void depositRequested(bool inAuth);

    void saveRequested(const Callback<> &then);
    void stepRequested(const QString &stepName);
    // The user has gone on to another screen.
    void screenClosed();
    // The user wants to link rooms with this one, or to part them.
    void roomLinkingRequested();

    // The main guest turned out to be a member, or isn't one any more. The rate may follow.
    void memberAssigned(const VipGuestInfoDto &member, bool isSelf);
    void memberRemoved();

    void roomChosen();
    // The hotel refused the stay: somebody else may have its room by now.
    void roomRejected();
    // It has passed already, and the user doesn't want it so.
    void departureRejected();

private:
    void fetchCompanyName();

    std::shared_ptr<FMasterDto> liveRecord = std::make_shared<FMasterDto>();
    FMasterDto original;
    StaleReplyFilter latestNotes, latestCompanyName;
};
