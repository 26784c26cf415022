#pragma once

#include "local/update_step.h"

#include <array>

// Brings the program, its resource files and the hotel's texts up to date, one after the other. Whatever goes wrong,
// the chain goes on to its end. An update that the hotel forces may be put off, but nobody logs in without it.
class UpdateChain : public QObject
{
    Q_OBJECT

public:
    enum Step { Installer, Resources, HotelTexts, End };
    enum Phase {
        Resting,
        Checking,
        Offered, // accept() or decline()
        Loading,
        Failed // accept() goes on without the update
    };

    explicit UpdateChain(std::array<UpdateStep *, End> steps);
    static UpdateChain &getInstance();

    // Where the updates of the chosen server line are.
    void setServer(const QString &address);
    // All steps, or the installer alone.
    void checkVersion(bool autoCheckResource = false);
    // From a later step on.
    void checkResource() { start(Resources, HotelTexts); }
    void checkHotelResource() { start(HotelTexts, HotelTexts); }

    void accept();
    void decline();

    Step step() const { return current; }
    Phase phase() const { return state; }
    int percent() const { return progress; }
    QString file() const { return loading; }
    const UpdateStep &work() const { return *steps[current]; }

    // Every way in asks here: a login waits for the checks, and for an update that the hotel forces until it is there.
    bool mayLogIn() const { return !isChecking() && !owesUpdate(); }
    bool isChecking() const { return state == Checking && current < HotelTexts; }
    bool owesUpdate() const { return owed[Installer] || owed[Resources]; }
    // Offers again what was put off.
    void checkOwed();

Q_SIGNALS:
    void changed();
    void checkOver();

private:
    void start(Step first, Step last);
    void next();
    void load();
    void found();
    void enter(Phase phase);

    std::array<UpdateStep *, End> steps;
    std::array<bool, End> owed{};
    Step current = Installer, last = Installer;
    Phase state = Resting;
    bool loaded = false;
    bool again = false; // the server changed during a download
    int progress = 0;
    QString loading;
};
