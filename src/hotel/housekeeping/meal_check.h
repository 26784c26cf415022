#pragma once

#include "base/callback.h"
#include "hotel/housekeeping/breakfast.h"
#include "remote/fault.h"

// How the hotel's breakfast stations work: the options of the catalog "package".
struct MealRules
{
    bool usesPortionImmediately = false; // a check takes one portion, without a window to choose
    bool confirmsDepartedGuest = false;  // before somebody eats who isn't in the house any more
    bool canChargeRoom = false;          // who has no breakfast may have it on the folio
    bool acceptsPoints = false;          // or pay with a member's points
    bool checksByAccount = false;        // of the guest whose card was read, not by room
    bool supportsPointsPayment = false;  // only this group knows points; for others the option is like the one before

    static MealRules load();

    enum Payment { None, Room, Points, PointsOrRoom };
    Payment payment() const;
};

// One guest at the station: the room and the answers that belong to it, whatever card comes next.
struct MealCheck
{
    QString rmno;
    QString accnt{};         // of the guest, where a card says it
    bool isInfoOnly = false; // nobody eats
    QList<PackageBfDetail> meals{};

    enum NextStep { Show, Use, ConfirmDepartedGuest, ChoosePortions, OfferToPay, Reject };
    NextStep nextStep(const MealRules &rules) const;
    // The one to eat from: the first with a portion left.
    std::optional<PackageBfDetail> availableMeal() const;
    double remainingPortions() const;
};

// Tells a new card from one that still lies on the reader. Whoever comes next has the same one only after it was away.
class CardChangeDetector
{
public:
    // The reader's whole answer; some hotels also take a second card of the room for the same.
    bool isNew(const QString &card) { return std::exchange(lastCard, card) != card; }
    bool isNewRoom(const QString &rmno) { return std::exchange(lastRoom, rmno) != rmno; }
    void reset() { lastCard = lastRoom = QString(); }

private:
    QString lastCard, lastRoom;
};

// The member's cards of who has the room.
void findMemberCardsInRoom(const QString &rmno, const Callback<QStringList> &found, const Callback<Fault> &failed);

// Portions that a guest eats, and a breakfast on the folio of a room or for a member's points. Each reaches the hotel
// once, also when an answer gets lost: who asks again then means the same.
void useMeal(const PackageBfDetail &meal, int portions, const PosBfStation &station, const Callback<> &used,
             const Callback<Fault> &failed);
void chargeMealToRoom(const QString &rmno, const PosBfStation &station, const Callback<> &posted,
                      const Callback<Fault> &failed);
void payMealWithPoints(const QString &rmno, const QString &cardNo, Num points, const Callback<> &paid,
                       const Callback<Fault> &failed);
// Portions that turn out to be eaten although no answer came: whoever was told to ask again hears of them once.
void findUnreportedPortions(const QList<PackageBfDetail> &meals, const Callback<int> &eaten,
                            const Callback<Fault> &failed, int sum = 0);
