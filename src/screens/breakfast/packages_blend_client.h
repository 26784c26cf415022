#pragma once

#include "app/records/list_screen.h"
#include "device/sounds.h"
#include "screens/breakfast/meal_windows.h"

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

private:
    enum Tone { Quiet, Good, Bad, Doubt };
    QWidget *roomPage();

    // Answers whether it serves something else than before.
    bool take(const PosBfStation &now);
    void setUp(const PosBfStation &from);
    void rebuild();

    void searchTyped();
    void check(const MealCheck &next);
    void decide();
    void eat(const QList<MealPortions> &meals, int eaten = 0);
    void offerToPay();
    void post();
    void payWithPoints(const PointPayment &payment);
    // What the hotel says about this guest, unless the next one is served already.
    template <class F>
    auto ofGuest(F answered)
    {
        patience.start(std::chrono::seconds(8));
        return [this, mine = served, answered = std::move(answered)](const auto &...answer) {
            if (mine != served)
                return;
            patience.stop();
            answered(answer...);
        };
    }
    // The guest has an answer, and the next one may come.
    void end(Tone tone, const QString &text);
    Reply<Fault> failed();
    void show(Tone tone, const QString &text);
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
    QTimer patience; // nobody queues for a hotel that doesn't answer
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
