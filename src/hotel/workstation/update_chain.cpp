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

UpdateChain::UpdateChain(std::array<UpdateStep *, End> all)
    : steps(all)
{
    for (auto *step : steps) {
        const auto when = [this, step](auto signal, auto function) {
            connect(step, signal, this, [this, step, function](auto &&...arguments) {
                if (step == steps[current] && state != Resting)
                    function(arguments...);
            });
        };
        when(&UpdateStep::checkResult, [this] { found(); });
        when(&UpdateStep::checkFault, [this] {
            owed[current] = false;
            next();
        });
        when(&UpdateStep::updateProgress, [this](int percent, const QString &file) {
            progress = percent;
            loading = file;
            Q_EMIT changed();
        });
        const auto done = [this] {
            loaded = true;
            owed[current] = current == Installer; // which has the word now
            if (current == Installer) {
                enter(Resting);
                QTimer::singleShot(200, this,
                                   [] { EventLocator::dispatchEvent(EventTypes::SWITCH_WINDOW, StaticConst::EXIT); });
            } else if (current == HotelTexts) {
                QTimer::singleShot(3000, this, &UpdateChain::next); // long enough to be read
            } else {
                next();
            }
        };
        when(&UpdateStep::updateResult, done);
        when(&UpdateStep::updateFault, [this, done] { current == Installer ? enter(Failed) : done(); });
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
    const auto folder = address + StaticVar::apacheDir;
    VersionUtil::getInstance().updateURL = folder + "/update.xml";
    ResourceUtil::getInstance().remoteResourceXmlUrl = folder + "/resource.xml";
}

void UpdateChain::checkVersion(bool autoCheckResource) { start(Installer, autoCheckResource ? HotelTexts : Installer); }

void UpdateChain::checkOwed()
{
    if (state == Resting && owesUpdate())
        start(owed[Installer] ? Installer : Resources, owed[Resources] ? HotelTexts : Installer);
}

void UpdateChain::start(Step first, Step end)
{
    // What is being fetched is fetched to its end.
    if (state == Loading) {
        again = true;
        return;
    }
    last = end;
    current = first;
    enter(Checking);
    steps[current]->check();
}

void UpdateChain::next()
{
    if (current < last) {
        current = Step(current + 1);
        enter(Checking);
        steps[current]->check();
        return;
    }
    if (std::exchange(loaded, false))
        LanguageUtil::initLocale();
    enter(Resting);
    if (std::exchange(again, false))
        checkVersion(true);
    else
        Q_EMIT checkOver();
}

void UpdateChain::found()
{
    const auto &step = *steps[current];
    // An installer would end the program over somebody's work, so it waits for the logout.
    const bool waits = current == Installer && !UserManager::getUserCode().isEmpty();
    owed[current] = step.available && (step.force || waits);
    if (!step.available || waits)
        next();
    else if (current == HotelTexts || (current == Installer && step.force))
        load();
    else
        enter(Offered);
}

void UpdateChain::load()
{
    progress = 0;
    loading.clear();
    enter(Loading);
    steps[current]->update();
}

void UpdateChain::accept()
{
    if (state == Offered)
        load();
    else if (state == Failed)
        next();
}

void UpdateChain::decline()
{
    if (state == Offered)
        next();
}

void UpdateChain::enter(Phase phase)
{
    state = phase;
    Q_EMIT changed();
}
