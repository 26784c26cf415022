#pragma once

#include "local/update_step.h"

#include <array>

// Updates the program, then its resource files, then the hotel's texts. If one of these steps fails, the next one is
// started anyway. Some updates are required: the user can postpone them, but can't log in before they are installed.
class UpdateChain : public QObject
{
    Q_OBJECT

public:
    enum Step { Installer, Resources, HotelTexts, StepCount };
    enum Phase {
        Idle,
        Checking,
        Offered, // an update is available, and the user has to accept or decline it
        Downloading,
        Failed // the update has failed, acceptUpdate() continues with the next step
    };

    explicit UpdateChain(std::array<UpdateStep *, StepCount> steps);
    static UpdateChain &getInstance();

    // Sets the URL from which the updates are downloaded. It depends on the server that the user has selected for the
    // login.
    void setServer(const QString &address);
    // Checks for a new version of the program. With `autoCheckResource`, checks the resource files and the hotel's
    // texts afterwards.
    void checkVersion(bool autoCheckResource = false);
    // Check for updates of the resource files and the hotel's texts, or only of the texts.
    void checkResource() { startSteps(Resources, HotelTexts); }
    void checkHotelResource() { startSteps(HotelTexts, HotelTexts); }

    void acceptUpdate();
    void declineUpdate();

    Step step() const { return currentStepNumber; }
    Phase phase() const { return currentPhase; }
    int progressPercent() const { return currentProgressPercent; }
    QString currentFileName() const { return currentFile; }

    // Whether the user can log in. Returns false while the program checks for updates, and until all required updates
    // are installed. The hotel's texts are never required, so the user needn't wait for them.
    bool mayLogIn() const { return !isCheckingForRequiredUpdates() && !isUpdateRequired(); }
    bool isCheckingForRequiredUpdates() const { return currentPhase == Checking && currentStepNumber < HotelTexts; }
    bool isUpdateRequired() const { return requiredUpdates[Installer] || requiredUpdates[Resources]; }
    // Checks again for the required updates that the user has postponed, and offers them.
    void offerPostponedUpdates();

Q_SIGNALS:
    void phaseOrProgressChanged();
    void allStepsFinished();

private:
    void startSteps(Step first, Step last);
    void startNextStep();
    void startUpdateOfCurrentStep();
    void finishCurrentStep();
    void handleCheckResult();
    void setPhase(Phase phase);

    std::array<UpdateStep *, StepCount> steps;
    std::array<bool, StepCount> requiredUpdates{};
    Step currentStepNumber = Installer, lastStepToRun = Installer;
    Phase currentPhase = Idle;
    bool mayTextsHaveChanged = false; // by an update
    bool needsAnotherCheck = false;   // a check was requested during a download, for example for another server
    int currentProgressPercent = 0;
    QString currentFile;
};
