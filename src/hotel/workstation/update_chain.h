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
        Idle,
        Checking,
        Offered, // accept() or decline()
        Downloading,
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
    QString file() const { return currentFile; }
    const UpdateStep &currentStep() const { return *steps[current]; }

    // Every way in asks here: a login waits for the checks, and for an update that the hotel forces until it is there.
    bool mayLogIn() const { return !isChecking() && !isUpdateRequired(); }
    bool isChecking() const { return state == Checking && current < HotelTexts; }
    bool isUpdateRequired() const { return requiredUpdates[Installer] || requiredUpdates[Resources]; }
    // Offers again what was put off.
    void checkRequiredUpdates();

Q_SIGNALS:
    void changed();
    void checkFinished();

private:
    void start(Step first, Step last);
    void startNextStep();
    void startUpdate();
    void handleCheckResult();
    void setPhase(Phase phase);

    std::array<UpdateStep *, End> steps;
    std::array<bool, End> requiredUpdates{};
    Step current = Installer, last = Installer;
    Phase state = Idle;
    bool hasUpdated = false;
    bool checkAgain = false; // the server changed during a download
    int progress = 0;
    QString currentFile;
};
