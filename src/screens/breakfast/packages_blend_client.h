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
class MealCardReader;

// Checks at the entrance of the restaurant which guests may have breakfast. Guests put a door card on the reader or
// tell their room number, and a large sign shows the result. Guests are served one after the other.
class PackagesBlendClient : public HistroyClient
{
    Q_OBJECT

public:
    PackagesBlendClient();
    void opened() override;
    void closed() override;
    void refresh() override;
    void handleNewBusinessDay() override;
    // Checks the room number in the text field. Set `byCard` if it comes from a door card, which needs no
    // permission in some hotels.
    void checkFirst(bool byCard = false);

    // How long a guest waits for the server's reply until the next guest is served.
    static inline std::chrono::milliseconds serverTimeout{8000};

private:
    enum SignState { Neutral, Allowed, Refused, Unknown };
    QWidget *createRoomPage();

    void loadStation();
    // Returns true if the station now serves other breakfasts than before.
    bool setStation(const PosBfStation &newStation);
    void configureStation(const PosBfStation &initialStation);
    void rebuildMeals();

    void checkGuest(const MealCheck &guest);
    void processGuest();
    void consumeMeals(const QList<MealPortions> &meals, int earlierPortions = 0);
    void offerPayment();
    void postToRoom();
    void payWithPoints(const PointPayment &payment);
    // Returns a callback that runs `handleReply` if the guest is still being served when the reply arrives. After that,
    // the callback only shows `lateText`, because the server has recorded the breakfast anyway.
    template <class F>
    auto forCurrentGuest(F handleReply, const QString &lateText = {})
    {
        replyTimer.start(serverTimeout);
        return
            [this, requestedGuest = guestNumber, lateText, handleReply = std::move(handleReply)](const auto &...reply) {
                if (requestedGuest != guestNumber)
                    return showLateReply(lateText, guestNumber == requestedGuest + 1);
                replyTimer.stop();
                handleReply(reply...);
            };
    }
    // Shows the result and continues with the next guest.
    void finishGuest(SignState state, const QString &text, bool isSoundPlayed = false);
    void showLateReply(const QString &text, bool isLatest);
    void handleMealCancelled();
    void playSound(SignState state, const QString &rmno = {});
    Callback<Fault> errorHandler();
    void showSign(SignState state, const QString &text);
    bool isTyping() const;
    void showRoomNumber(const QString &rmno, const QString &accnt = {});
    void fetchMeals(const Callback<QList<PackageBfDetail>> &found, const Callback<Fault> &failed = {}) const;
    void loadRoomData();
    void loadDayTotals();
    void setContinuousReading(bool on);

    MealRules rules;
    QPointer<QObject> shownSession; // the login session in which the shown room and the station were loaded
    std::optional<PosBfStation> station;
    std::optional<MealCheck> currentGuest;
    int guestNumber = 0;
    QElapsedTimer sinceLastCheck;
    QTimer replyTimer; // runs while a request is pending
    QList<MealCheck> waitingGuests;
    QString shownRoom, shownAccnt;
    QList<PackageBfDetail> shownMeals; // the breakfasts of the shown room

    QLineEdit *const room;
    QCheckBox *const packagesSearchMode;
    QPushButton *const stationBtn, *const timerBt;
    QSpinBox *const timeTi;
    QLabel *const sign, *const readerStatus, *const totalsLabel;
    ListView *mealListView, *guests, *consumedListView;
    Tabs *const tabs;

    MealCardReader *const cardReader;
    StaleReplyFilter latestRoom;
    SoundPlayer sounds;
};
