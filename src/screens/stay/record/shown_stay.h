#pragma once

#include "base/merge.h"
#include "base/reply.h"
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
    bool isOnlyShown = false; // at a glance: no step follows from its summaries

    FMasterDto &operator*() { return *live; }
    FMasterDto *operator->() { return live.get(); }
    std::shared_ptr<const FMasterDto> shared() const { return live; }
    // As it was received; tells what the user has changed.
    const FMasterDto &loaded() const { return original; }

    // A record that was changed before comes with the one that was received then.
    void replace(const FMasterDto &record, const std::optional<FMasterDto> &received = {});
    bool isChanged() const;
    // For an answer that may come late: whether the screen is open then, and still shows this stay.
    std::function<bool()> stillOn(const OCContainer *screen) const;
    // Steps write into the record when they are left; the summaries then follow.
    void edited() { Q_EMIT changed(); }

    // The hotel changed something by itself: no change of the user's, and no reason to take back what was typed.
    void learn(const std::function<void(FMasterDto &stay)> &change);
    // The same for the stay's guest or one who shares the room.
    void learn(Num guest, const std::function<void(FMasterDto &guest)> &change);

    // The user had the hotel change the stay at once; what was typed elsewhere stays.
    void merge(const FMasterDto &now, Whose whose = Whose::Mine) { Q_EMIT mergeAsked(now, whose); }
    // The same where the hotel doesn't answer the stay.
    void reload(const Reply<FMasterDto> &then = {}, Whose whose = Whose::Mine);
    // Before something is printed: goes on with the stay as the hotel has it by now. The screen follows where a
    // colleague has changed it, and is left alone otherwise.
    void whenRead(const Reply<FMasterDto> &print);
    // Goes on once the hotel has what was typed; not at all where it can't be saved.
    void whenSaved(const Reply<> &goOn) { isChanged() || (isAwaited && isAwaited()) ? Q_EMIT saveAsked(goOn) : goOn(); }
    // Whether a document is being read, or waits for an answer, which may tell that somebody else has come.
    std::function<bool()> isAwaited;
    // What there is to know besides, as the summaries say it: messages, wake-up calls, rentals and fixed charges.
    void askNotes();

Q_SIGNALS:
    void mergeAsked(const FMasterDto &now, Whose whose);
    void replaced();
    void changed();
    // A payment or charge was posted.
    void folioChanged();
    // The same of a deposit, or of an amount that a card holds, before the hotel tells the new sums.
    void paid(Money amount, bool isHeld);
    void balanceKnown(Money balance); // unset while the hotel doesn't say what it is now
    // For the user, where one looks
    void told(const QString &text);
    // The user wants to take a deposit, or to hold an amount on a card.
    void depositAsked(bool inAuth);

    void saveAsked(const Reply<> &then);
    void stepAsked(const QString &stepName);
    // The user has gone on to another screen.
    void left();
    // The user wants to link rooms with this one, or to part them.
    void linksAsked();

    // The main guest turned out to be a member, or isn't one any more. The rate may follow.
    void memberCame(const VipGuestInfoDto &member, bool isSelf);
    void memberLeft();

    void roomChosen();
    // The hotel refused the stay: somebody else may have its room by now.
    void roomDoubted();
    // It has passed already, and the user doesn't want it so.
    void departureDoubted();

private:
    void askCompany();

    std::shared_ptr<FMasterDto> live = std::make_shared<FMasterDto>();
    FMasterDto original;
    Latest notes, company;
};
