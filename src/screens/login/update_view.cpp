/*
 * Shows the state of the shared UpdateChain as a text, a progress bar and up to two buttons. Each
 * signal of the chain makes the view read phase, step and progress again and set its widgets from
 * them. Clicks go directly to the chain, whose next signal then updates the view. The view's own
 * state is in two timers: one delays its appearance during a check, the other counts down to an
 * automatic click.
 */
#include "screens/login/update_view.h"

#include "base/text/language.h"
#include "hotel/workstation/version_util.h"
#include "ui/forms/layout.h"
#include "ui/theme/theme.h"

#include <QLabel>
#include <QProgressBar>
#include <QScrollArea>

namespace {

// Needs an entry for each step, because messageText() uses the step as the index without a range
// check.
constexpr struct
{
    const char *checkingTextKey, *titleTextKey;
} programUpdateStepTexts[] = { // the index is an UpdateChain::Step
    {"check_version", "update_title_version"},
    {"check_resource", "update_title_resource"},
    {"check_hotel_resource", "update_title_hotel_resource"}};

} // namespace

UpdateView::UpdateView()
    : updateChain(UpdateChain::getInstance())
    , text(new QLabel)
    , progressBar(new QProgressBar)
    , acceptButton(new QPushButton)
    , declineButton(new QPushButton)
{
    setStyleClass(this, "sheet");
    setStyleClass(acceptButton, "primary");
    text->setWordWrap(true);
    progressBar->setTextVisible(false);
    progressBar->setFixedWidth(Theme::size(120));
    for (auto *button : {acceptButton, declineButton})
        button->setFocusPolicy(Qt::NoFocus); // the focus stays in the login form
    setText(declineButton, "basic:cancel_label");
    Row{{makeFittingScrollArea(text), 1}, progressBar, acceptButton, declineButton}.attachTo(this);

    showDelayTimer.setSingleShot(true);
    showDelayTimer.setInterval(400);
    countdownTimer.setInterval(1000);
    // Another phase may show the view before the 400 ms are over. The timer then runs on, and its
    // timeout finds the view already visible.
    connect(&showDelayTimer, &QTimer::timeout, this, [this] { setVisible(updateChain.phase() != UpdateChain::Idle); });
    connect(&countdownTimer, &QTimer::timeout, this, [this] {
        --countdownSecondsLeft;
        showCountdown();
        // True for exactly 0, so one countdown clicks only once, even if the timer still runs
        // afterwards.
        if (!countdownSecondsLeft)
            acceptButton->click();
    });
    // After a failure, this continues with the next update.
    connect(acceptButton, &QPushButton::clicked, &updateChain, &UpdateChain::acceptUpdate);
    connect(declineButton, &QPushButton::clicked, &updateChain, &UpdateChain::declineUpdate);
    connect(&updateChain, &UpdateChain::phaseOrProgressChanged, this, &UpdateView::showUpdateState);
    // The first call shows the state of a chain that was already running before this view was
    // created.
    callNowAndOnLanguageChange(this, [this] { showUpdateState(); });
}

void UpdateView::showUpdateState()
{
    const auto phase = updateChain.phase();
    if (phase == UpdateChain::Idle) {
        // A delay left running would shorten that of the next check, and a countdown left running
        // would still click the button.
        showDelayTimer.stop();
        countdownTimer.stop();
        hide();
        return;
    }
    // Shows the message after a delay, because most checks end before the user could read it.
    if (phase == UpdateChain::Checking && isHidden()) {
        // Further signals during the check must not restart the delay, or they could keep the view
        // hidden.
        if (!showDelayTimer.isActive())
            showDelayTimer.start();
    } else {
        show();
    }

    const bool needsAnswer = phase == UpdateChain::Offered || phase == UpdateChain::Failed;
    // The hotel's texts have already arrived with the check.
    const bool reportsPercent = updateChain.step() != UpdateChain::HotelTexts;
    const bool isPercentKnown = phase == UpdateChain::Downloading && reportsPercent;
    constexpr int percentRange = 100, unknownDuration = 0;
    text->setText(messageText(isPercentKnown));
    progressBar->setVisible(!needsAnswer);
    // With a range from 0 to 0, QProgressBar shows a busy indicator. The range is set before the
    // value, because a value outside the range has no effect.
    progressBar->setRange(0, isPercentKnown ? percentRange : unknownDuration);
    progressBar->setValue(updateChain.progressPercent());
    acceptButton->setVisible(needsAnswer);
    // After a failure, only the accept button is left, with the label that showCountdown() gives
    // it.
    declineButton->setVisible(phase == UpdateChain::Offered);
    // Must run before showCountdown(), which adds the seconds only while the timer is active.
    startOrStopCountdown();
    showCountdown();
}

QString UpdateView::messageText(bool isPercentKnown) const
{
    const auto phase = updateChain.phase();
    const auto basicText = [](const char *key) { return BasicLanguage::text(key); };
    const auto &texts = programUpdateStepTexts[updateChain.step()];
    QString message = basicText(phase == UpdateChain::Checking ? texts.checkingTextKey : texts.titleTextKey);
    if (phase == UpdateChain::Failed) {
        message = basicText("update_failed");
    } else if (phase == UpdateChain::Offered && updateChain.step() == UpdateChain::Installer) {
        const auto &version = VersionUtil::getInstance();
        // One arg() call inserts all three values at once, so a "%1" within the description isn't
        // replaced.
        message += QStringLiteral(": %1 → %2\n%3").arg(MIVO_VERSION, version.latestVersionNumber, version.description);
    } else if (isPercentKnown) {
        message = basicText("downloading") + QStringLiteral(" %1% ").arg(updateChain.progressPercent()) +
                  updateChain.currentFileName();
    }
    // Removes the line break or space that remains if the description or the file name is empty.
    return message.trimmed();
}

// Resource files are installed automatically after a countdown. A new version of the program needs the user's consent.
// The hotel's texts are never offered, but installed at once.
void UpdateView::startOrStopCountdown()
{
    const bool isInstalledAutomatically =
        updateChain.phase() == UpdateChain::Offered && updateChain.step() == UpdateChain::Resources;
    if (!isInstalledAutomatically) {
        countdownTimer.stop();
    } else if (!countdownTimer.isActive()) {
        // Set only when a countdown starts, so that later signals don't prolong it. The button
        // shows 5 first, and the fifth tick reaches 0.
        countdownSecondsLeft = 5;
        countdownTimer.start();
    }
}

void UpdateView::showCountdown()
{
    const auto label =
        BasicLanguage::text(updateChain.phase() == UpdateChain::Failed ? "update_error_ok" : "update_now");
    acceptButton->setText(countdownTimer.isActive() ? QStringLiteral("%1 (%2)").arg(label).arg(countdownSecondsLeft)
                                                    : label);
}
