#include "hotel/workstation/update_chain.h"

#include "hotel/shared/constants.h"
#include "hotel/shared/event_types.h"
#include "hotel/shared/shared_state.h"
#include "hotel/staff/session.h"
#include "hotel/workstation/hotel_resource_util.h"
#include "hotel/workstation/version_util.h"
#include "local/language_util.h"
#include "local/resource_util.h"

#include <QTimer>

UpdateChain::UpdateChain(std::array<UpdateStep *, StepCount> all)
    : steps(all)
{
    for (auto *step : steps) {
        // Ignores a signal if another step is running, or none.
        const auto connectWhileStepIsCurrent = [this, step](auto signal, auto function) {
            connect(step, signal, this, [this, step, function](auto &&...arguments) {
                if (step == steps[currentStepNumber] && currentPhase != Idle)
                    function(arguments...);
            });
        };
        connectWhileStepIsCurrent(&UpdateStep::updateCheckFinished, [this] { handleCheckResult(); });
        connectWhileStepIsCurrent(&UpdateStep::updateCheckFailed, [this] {
            requiredUpdates[currentStepNumber] = false; // the user can log in if the check fails
            startNextStep();
        });
        connectWhileStepIsCurrent(&UpdateStep::updateProgressChanged, [this](int percent, const QString &file) {
            currentProgressPercent = percent;
            currentFile = file;
            Q_EMIT phaseOrProgressChanged();
        });
        connectWhileStepIsCurrent(&UpdateStep::updateSucceeded, [this] { finishCurrentStep(); });
        connectWhileStepIsCurrent(&UpdateStep::updateFailed, [this] {
            if (currentStepNumber == Installer)
                setPhase(Failed);
            else // the program also works without the other updates
                finishCurrentStep();
        });
    }
}

UpdateChain &UpdateChain::getInstance()
{
    static UpdateChain chain(
        {&VersionUtil::getInstance(), &ResourceUtil::getInstance(), &HotelResourceUtil::getInstance()});
    return chain;
}

void UpdateChain::setServer(const QString &address)
{
    const auto resourceFolderUrl = address + StaticVar::apacheDir;
    VersionUtil::getInstance().updateURL = resourceFolderUrl + "/update.xml";
    ResourceUtil::getInstance().remoteResourceXmlUrl = resourceFolderUrl + "/resource.xml";
}

void UpdateChain::checkVersion(bool autoCheckResource)
{
    // Each step checks for an update, and then offers or installs it.
    const auto lastStep = autoCheckResource ? HotelTexts : Installer; // the resource files are between these two
    startSteps(Installer, lastStep);
}

void UpdateChain::offerPostponedUpdates()
{
    if (currentPhase != Idle || !isUpdateRequired())
        return;
    const auto firstStep = requiredUpdates[Installer] ? Installer : Resources;
    const auto lastStep = requiredUpdates[Resources] ? HotelTexts : Installer; // the texts always follow the resources
    startSteps(firstStep, lastStep);
}

void UpdateChain::startSteps(Step first, Step last)
{
    // A running download isn't interrupted. The check for updates is repeated after it.
    if (currentPhase == Downloading) {
        needsAnotherCheck = true;
        return;
    }
    lastStepToRun = last;
    currentStepNumber = first;
    setPhase(Checking);
    steps[currentStepNumber]->check();
}

void UpdateChain::startNextStep()
{
    if (currentStepNumber < lastStepToRun) {
        currentStepNumber = Step(currentStepNumber + 1);
        setPhase(Checking);
        steps[currentStepNumber]->check();
        return;
    }
    if (mayTextsHaveChanged) {
        mayTextsHaveChanged = false;
        LanguageUtil::initLocale();
    }
    setPhase(Idle);
    if (needsAnotherCheck) {
        needsAnotherCheck = false; // all steps are repeated, because the server may be another one
        startSteps(Installer, HotelTexts);
    } else {
        Q_EMIT allStepsFinished();
    }
}

void UpdateChain::handleCheckResult()
{
    const auto &step = *steps[currentStepNumber];
    // The installer closes the program. If a user is logged in, it is therefore only started after the logout.
    const bool isPostponed = currentStepNumber == Installer && !UserManager::getUserCode().isEmpty();
    // A postponed update counts as required, so that it is offered before the next login.
    requiredUpdates[currentStepNumber] = step.available && (step.force || isPostponed);
    // The user can postpone the resource files, even required ones.
    const bool needsNoQuestion = currentStepNumber == HotelTexts || (currentStepNumber == Installer && step.force);
    if (!step.available || isPostponed)
        startNextStep();
    else if (needsNoQuestion)
        startUpdateOfCurrentStep();
    else
        setPhase(Offered);
}

void UpdateChain::startUpdateOfCurrentStep()
{
    currentProgressPercent = 0;
    currentFile.clear();
    setPhase(Downloading);
    steps[currentStepNumber]->update();
}

void UpdateChain::finishCurrentStep()
{
    mayTextsHaveChanged = true;
    // After the installer was started, nobody can log in until it is finished.
    requiredUpdates[currentStepNumber] = currentStepNumber == Installer;
    if (currentStepNumber == Installer) {
        setPhase(Idle);
        const auto exitProgram = [] { EventLocator::dispatchEvent(EventTypes::SWITCH_WINDOW, StaticConst::EXIT); };
        QTimer::singleShot(200, this, exitProgram); // gives the installer time to start
    } else if (currentStepNumber == HotelTexts) {
        QTimer::singleShot(3000, this, &UpdateChain::startNextStep); // gives the user time to read the message
    } else {
        startNextStep();
    }
}

void UpdateChain::acceptUpdate()
{
    if (currentPhase == Offered)
        startUpdateOfCurrentStep();
    else if (currentPhase == Failed) // the user has read the message, and continues without the update
        startNextStep();
}

void UpdateChain::declineUpdate()
{
    if (currentPhase == Offered)
        startNextStep();
}

void UpdateChain::setPhase(Phase phase)
{
    currentPhase = phase;
    Q_EMIT phaseOrProgressChanged();
}
