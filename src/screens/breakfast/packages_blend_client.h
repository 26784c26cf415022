#pragma once

#include "app/records/list_screen.h"
#include "device/sounds.h"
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
    void dayBegun() override;
    // The room that was typed. Some hotels ask for no right where its card was read.
    void checkFirst(bool byCard = false);

    // Nobody queues for a hotel that doesn't answer.
    static inline std::chrono::milliseconds longestWait{8000};

private:
    enum Tone { Quiet, Good, Bad, Doubt };
    QWidget *roomPage();

    void findStation();
    // Answers whether it serves something else than before.
    bool take(const PosBfStation &now);
    void setUp(const PosBfStation &from);
    void rebuild();

    void check(const MealCheck &next);
    void decide();
    void eat(const QList<MealPortions> &meals, int eaten = 0);
    void offerToPay();
    void post();
    void payWithPoints(const PointPayment &payment);
    // What the hotel says about this guest. Who had to go without an answer is still told of a breakfast that counts.
    template <class F>
    auto ofGuest(F answered, const QString &late = {})
    {
        patience.start(longestWait);
        return [this, mine = served, late, answered = std::move(answered)](const auto &...answer) {
            if (mine != served)
                return tellLate(late, served == mine + 1);
            patience.stop();
            answered(answer...);
        };
    }
    // The guest has an answer, and the next one may come.
    void end(Tone tone, const QString &text, bool isHeard = false);
    void tellLate(const QString &text, bool isLatest);
    void takenBack();
    void sound(Tone tone, const QString &rmno = {});
    Reply<Fault> failed();
    void show(Tone tone, const QString &text);
    bool isTyping() const;
    void name(const QString &rmno, const QString &accnt = {});
    void askMeals(const Reply<QList<PackageBfDetail>> &found, const Reply<Fault> &lost = {}) const;
    void readRoom();
    void readDay();
    void setCycling(bool on);

    MealRules rules;
    QPointer<QObject> login; // whose room and station stand here
    std::optional<PosBfStation> station;
    std::optional<MealCheck> guest; // is being served
    int served = 0;
    QElapsedTimer pressed;
    QTimer patience; // while the hotel is asked
    QList<MealCheck> waiting;
    QString shownRoom, shownAccnt;
    QList<PackageBfDetail> shown; // of the room

    QLineEdit *const room;
    QCheckBox *const packagesSearchMode;
    QPushButton *const stationBtn, *const timerBt;
    QSpinBox *const timeTi;
    QLabel *const sign, *const reader, *const figures;
    ListView *entitled, *guests, *eatenHere;
    Tabs *const tabs;

    MealCardReader *const cards;
    Latest latestRoom;
    Sounds sounds;
};
