#pragma once

#include "base/callback.h"
#include "hotel/housekeeping/breakfast.h"
#include "remote/fault.h"

// The hotel's settings for checking guests at breakfast.
struct MealCheckSettings
{
    bool usesPortionWithoutAsking = false; // uses one portion without asking for the number
    bool confirmsDepartedGuest = false;    // asks for confirmation if the guest has already left
    bool canChargeRoom = false;            // a guest without breakfast can have it charged to the room
    bool acceptsPoints = false;            // a guest without breakfast can pay with member points
    bool checksSingleGuest = false;        // only checks the guest whose card was read, not the whole room
    // Only one hotel group supports payments with points. In other hotels, acceptsPoints has the same effect as
    // canChargeRoom.
    bool hotelGroupSupportsPoints = false;

    static MealCheckSettings load();

    // How a guest without breakfast can pay: with the bill of the room, or with member points.
    enum PaymentOption { NotAllowed, Room, Points, PointsOrRoom };
    PaymentOption allowedPayment() const;
};

// The check of one guest at breakfast. Each guest has a separate object, because the next card may be read before the
// server has replied.
struct MealCheck
{
    QString rmno;
    QString accnt{};             // the guest's account, if the card contains it
    bool onlyShowsMeals = false; // only shows the meals, without using a portion
    QList<PackageBfDetail> meals{};

    enum NextStep { ShowMeals, UsePortion, ConfirmDepartedGuest, ChoosePortions, OfferToPay, Reject };
    NextStep nextStep(const MealCheckSettings &rules) const;
    // Returns the first meal of which the guest can still have a portion.
    std::optional<PackageBfDetail> availableMeal() const;
    double remainingPortions() const;
};

// The card reader reports a card again and again while it lies there. This class detects when another card is put on
// the reader, or the same one after it was removed.
class CardChangeDetector
{
public:
    // Store their argument, and return whether it differs from that of the previous call. `card` is the complete reply
    // of the card reader. With some hotel settings, a second card for the same room is ignored.
    bool detectNewCard(const QString &card) { return std::exchange(lastCard, card) != card; }
    bool detectNewRoom(const QString &rmno) { return std::exchange(lastRoom, rmno) != rmno; }
    void reset() { lastCard = lastRoom = QString(); }

private:
    QString lastCard, lastRoom;
};

void fetchMemberCardsInRoom(const QString &rmno, const Callback<QStringList> &found, const Callback<Fault> &failed);

// Use portions of a meal, charge a breakfast to the room, or pay for it with a member's points. If the reply gets lost
// and the user tries again, it isn't done twice.
void useMeal(const PackageBfDetail &meal, int portions, const PosBfStation &station, const Callback<> &used,
             const Callback<Fault> &failed);
void chargeMealToRoom(const QString &rmno, const PosBfStation &station, const Callback<> &posted,
                      const Callback<Fault> &failed);
void payMealWithPoints(const QString &rmno, const QString &cardNo, Num points, const Callback<> &paid,
                       const Callback<Fault> &failed);
// Counts the portions that earlier requests have used although their reply got lost, to inform the user about them.
// Each portion is only counted in the first call. The result is added to `sum`.
void countPortionsWithLostReply(const QList<PackageBfDetail> &meals, const Callback<int> &eaten,
                                const Callback<Fault> &failed, int sum = 0);
