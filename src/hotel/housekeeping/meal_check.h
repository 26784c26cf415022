#pragma once

#include "base/reply.h"
#include "hotel/housekeeping/breakfast.h"
#include "remote/fault.h"

// How the hotel's breakfast stations work: the options of the catalog "package".
struct MealRules
{
    bool usesAtOnce = false;    // a check takes one portion, without a window to choose
    bool asksWhoLeft = false;   // before somebody eats who isn't in the house any more
    bool postsToRoom = false;   // who has no breakfast may have it on the folio
    bool takesPoints = false;   // or pay with a member's points
    bool goesByAccount = false; // of the guest whose card was read, not by room
    bool isPointsGroup = false; // only this group knows points; for others the option is like the one before

    static MealRules ofHotel();

    enum Payment { None, Room, Points, PointsOrRoom };
    Payment payment() const;
};

// One guest at the station: the room and the answers that belong to it, whatever card comes next.
struct MealCheck
{
    QString rmno;
    QString accnt{};        // of the guest, where a card says it
    bool onlyShows = false; // nobody eats
    QList<PackageBfDetail> meals{};

    enum Next { Show, Use, AskWhoLeft, Choose, OfferToPay, Refuse };
    Next next(const MealRules &rules) const;
    // The one to eat from: the first with a portion left.
    std::optional<PackageBfDetail> meal() const;
    double left() const;
};

// Tells a new card from one that still lies on the reader. Whoever comes next has the same one only after it was away.
class LaidCard
{
public:
    // The reader's whole answer; some hotels also take a second card of the room for the same.
    bool isNew(const QString &card) { return std::exchange(laid, card) != card; }
    bool isNewRoom(const QString &rmno) { return std::exchange(room, rmno) != rmno; }
    void takeAway() { laid = room = QString(); }

private:
    QString laid, room;
};

// The member's cards of who has the room.
void findMealCards(const QString &rmno, const Reply<QStringList> &found, const Reply<Fault> &failed);

// Portions that a guest eats, and a breakfast on the folio of a room or for a member's points. Each reaches the hotel
// once, also when an answer gets lost: who asks again then means the same.
void useMeal(const PackageBfDetail &meal, int portions, const PosBfStation &station, const Reply<> &used,
             const Reply<Fault> &failed);
void postMeal(const QString &rmno, const PosBfStation &station, const Reply<> &posted, const Reply<Fault> &failed);
void payMeal(const QString &rmno, const QString &cardNo, Num points, const Reply<> &paid, const Reply<Fault> &failed);
// Portions that turn out to be eaten although no answer came: whoever was told to ask again hears of them once.
void findEaten(const QList<PackageBfDetail> &meals, const Reply<int> &eaten, const Reply<Fault> &failed, int sum = 0);
