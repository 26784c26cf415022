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

// Where guests show that their rate includes breakfast. They lay a card on the reader or say their room, and a sign
// tells from across the room whether they may eat. One guest is served after the other, each with an answer of their
// own.
class PackagesBlendClient : public HistroyClient
{
    Q_OBJECT

public:
    PackagesBlendClient();
    void opened() override;
    void closed() override;
    void refresh() override;
    void handleNewBusinessDay() override;
    // The room that was typed. Some hotels ask for no right where its card was read.
    void checkFirst(bool byCard = false);

    // Nobody queues for a hotel that doesn't answer.
    static inline std::chrono::milliseconds serverTimeout{8000};

private:
    enum SignState { Neutral, Allowed, Refused, Unknown };
    QWidget *roomPage();

    void loadStation();
    // Answers whether it serves something else than before.
    bool setStation(const PosBfStation &now);
    void configureStation(const PosBfStation &from);
    void rebuildMeals();

    void checkGuest(const MealCheck &next);
    void processGuest();
    void consumeMeals(const QList<MealPortions> &meals, int eaten = 0);
    void offerPayment();
    void postToRoom();
    void payWithPoints(const PointPayment &payment);
    // What the hotel says about this guest. Who had to go without an answer is still told of a breakfast that counts.
    template <class F>
    auto forCurrentGuest(F answered, const QString &late = {})
    {
        replyTimer.start(serverTimeout);
        return [this, mine = guestNumber, late, answered = std::move(answered)](const auto &...answer) {
            if (mine != guestNumber)
                return showLateReply(late, guestNumber == mine + 1);
            replyTimer.stop();
            answered(answer...);
        };
    }
    // The guest has an answer, and the next one may come.
    void finishGuest(SignState tone, const QString &text, bool isHeard = false);
    void showLateReply(const QString &text, bool isLatest);
    void handleMealCancelled();
    void playSound(SignState tone, const QString &rmno = {});
    Callback<Fault> errorHandler();
    void showSign(SignState tone, const QString &text);
    bool isTyping() const;
    void showRoomNumber(const QString &rmno, const QString &accnt = {});
    void fetchMeals(const Callback<QList<PackageBfDetail>> &found, const Callback<Fault> &lost = {}) const;
    void loadRoomData();
    void loadDayTotals();
    void setContinuousReading(bool on);

    MealRules rules;
    QPointer<QObject> shownSession; // whose room and station stand here
    std::optional<PosBfStation> station;
    std::optional<MealCheck> currentGuest; // is being served
    int guestNumber = 0;
    QElapsedTimer sinceLastCheck;
    QTimer replyTimer; // while the hotel is asked
    QList<MealCheck> waitingGuests;
    QString shownRoom, shownAccnt;
    QList<PackageBfDetail> shownMeals; // of the room

    QLineEdit *const room;
    QCheckBox *const packagesSearchMode;
    QPushButton *const stationBtn, *const timerBt;
    QSpinBox *const timeTi;
    QLabel *const sign, *const readerStatus, *const figures;
    ListView *mealListView, *guests, *consumedListView;
    Tabs *const tabs;

    MealCardReader *const cardReader;
    StaleReplyFilter latestRoom;
    SoundPlayer sounds;
};
