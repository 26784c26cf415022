#pragma once

#include "app/records/list_screen.h"
#include "device/sound_player.h"
#include "screens/breakfast/meal_windows.h"

#include <QElapsedTimer>
#include <QTimer>

class QCheckBox;
class QLabel;
class QLineEdit;
class QSpinBox;
class GuestDoorCardReader;

// Checks at the entrance of the restaurant which guests may have breakfast. Breakfasts are packages: services that are
// included in the price of the room. "Blend" means that a guest uses one of them. Guests put a door card on the reader
// or tell their room number, and a large sign shows the result. Guests are served one after the other.
class PackagesBlendClient : public HistroyClient // the base class of all screens
{
    Q_OBJECT

public:
    PackagesBlendClient();
    void opened() override;
    void closed() override;
    void refresh() override;
    void handleNewBusinessDay() override;
    // First checks the user's permission, then the room number in the text field. In some hotels, users need the
    // permission only for numbers that they have typed. `byCard` is for numbers from a door card, but no caller in this
    // program sets it.
    void checkFirst(bool byCard = false);

    // How long a guest waits for the server's reply until the next guest is served. Tests change it.
    static inline std::chrono::milliseconds serverTimeout{8000};

private:
    // What the sign says to the guest. The result is unknown if the server hasn't replied in time.
    enum MealCheckResult { InfoOnly, Allowed, Refused, Unknown };
    enum ResultSound { PlaySound, SoundAlreadyPlayed };

    Tabs *createTabs();
    QWidget *createSingleRoomMealsPage();
    void connectDoorCardReader();
    void createLayout();

    void loadStationSettings();
    // If the station now serves other breakfasts than before, loads them and returns true.
    bool applyStationSettings(const PosBfStation &newStation);
    void openStationSettings(const PosBfStation &initialStation);
    void rebuildTodaysMealEntitlements();

    // The steps of a check, in their order.
    void startOrQueueMealCheck(const MealCheck &guest);
    // Looks for portions that the server has already deducted in an earlier check, whose reply got lost.
    void findPortionsWithLostReply(const QList<PackageBfDetail> &meals);
    void continueMealCheck();
    void showRemainingMeals();
    void confirmDepartedGuest();
    void choosePortions();
    void consumeOnePortion();
    // Consumes the meals one after the other. `earlierPortions` is the number of those that are already consumed.
    void consumeMeals(const QList<MealPortionsToConsume> &meals, int earlierPortions = 0);
    void offerMealPaymentIfRoomHasGuests();
    void offerMealPayment();
    void startMealPayment();
    void promptPointsOrRoom(const QStringList &memberCards);
    void chargeCurrentMealToRoom();
    void payCurrentMealWithPoints(const MealPayment &payment);
    // Shows the result and continues with the next guest.
    void finishMealCheck(MealCheckResult result, const QString &text, ResultSound sound = PlaySound);

    // Starts the timeout for a request about the current guest, and returns the callback for its reply. A reply in time
    // is passed to `handleReply`. After the timeout, the check of this guest has ended. So a late reply only shows
    // `lateText`, for example that the server has recorded the breakfast.
    template <class F>
    auto awaitReplyForCurrentGuest(F handleReply, const QString &lateText = {})
    {
        serverTimeoutTimer.start(serverTimeout);
        return [this, requestedMealCheckId = currentMealCheckId, lateText,
                handleReply = std::move(handleReply)](const auto &...reply) {
            if (requestedMealCheckId != currentMealCheckId)
                return showLateReply(lateText, requestedMealCheckId);
            serverTimeoutTimer.stop();
            handleReply(reply...);
        };
    }
    Callback<Fault> makeMealErrorHandler();
    void finishMealCheckAfterFault(const Fault &fault);
    void showLateReply(const QString &text, int requestedMealCheckId);

    QString mealRefusalText() const;
    void showCheckResult(MealCheckResult result, const QString &text);
    void playResultSound(MealCheckResult result, const QString &rmno = {});
    void showRejectedCard(const QString &reason);
    void resetSignAndReload();
    bool isTypingRoomNumber() const;
    void setShownRoom(const QString &rmno, const QString &accnt = {});
    void clearShownRoom() { setShownRoom({}); }
    void fetchMealsOfShownRoom(const Callback<QList<PackageBfDetail>> &found, const Callback<Fault> &failed = {}) const;
    void loadRoomData();
    void loadDayTotals();
    void showDayTotals(const BreakFastNumDto &totals);
    void setContinuousReading(bool on);

    MealCheckSettings mealCheckSettings;
    QPointer<QObject> loginSessionOfShownData; // the login session in which the shown room and the station were loaded
    std::optional<PosBfStation> stationSettings;
    std::optional<MealCheck> currentMealCheck;
    int currentMealCheckId = 0; // increases when the check of a guest is finished
    QElapsedTimer timeSinceLastRoomNumberCheck;
    QTimer serverTimeoutTimer; // runs while a request is pending
    QList<MealCheck> waitingMealChecks;
    QString shownRoom, shownAccnt; // of the guest who was checked last; `shownAccnt` is the id of the stay, if known
    QList<PackageBfDetail> shownMeals; // the breakfasts of the shown room

    QLineEdit *const roomNumberInput;
    QCheckBox *const packagesSearchMode;           // if ticked, a check also uses a portion
    QPushButton *const stationBtn, *const timerBt; // open the station's settings, and start continuous reading
    QSpinBox *const timeTi;                        // seconds between two cards
    QLabel *const sign, *const readerStatusLabel, *const totalsLabel;
    ListView *entitledMealListView, *guestListView, *consumedMealListView; // created when the screen opens first
    Tabs *const tabs;

    GuestDoorCardReader *const doorCardReader;
    StaleReplyFilter latestRoomDataRequest; // ignores replies about a room that was shown before
    SoundPlayer soundPlayer;
};
