#include "screens/login/update_view.h"

#include "base/text/language.h"
#include "hotel/workstation/version_util.h"
#include "ui/forms/layout.h"
#include "ui/theme/theme.h"

#include <QLabel>
#include <QProgressBar>
#include <QScrollArea>

namespace {

constexpr struct
{
    const char *checking, *title;
} texts[] = {{"check_version", "update_title_version"},
             {"check_resource", "update_title_resource"},
             {"check_hotel_resource", "update_title_hotel_resource"}};

} // namespace

UpdateView::UpdateView()
    : chain(UpdateChain::getInstance())
    , text(new QLabel)
    , bar(new QProgressBar)
    , accept(new QPushButton)
    , decline(new QPushButton)
{
    setLook(this, "sheet");
    setLook(accept, "primary");
    text->setWordWrap(true);
    bar->setTextVisible(false);
    bar->setFixedWidth(Theme::size(120));
    for (auto *button : {accept, decline})
        button->setFocusPolicy(Qt::NoFocus);
    setText(decline, "basic:cancel_label");
    Row{{fitting(text), 1}, bar, accept, decline}.attachTo(this);

    patience.setSingleShot(true);
    patience.setInterval(400);
    countdown.setInterval(1000);
    connect(&patience, &QTimer::timeout, this, [this] { setVisible(chain.phase() != UpdateChain::Resting); });
    connect(&countdown, &QTimer::timeout, this, [this] {
        --remaining;
        showCountdown();
        if (!remaining)
            accept->click();
    });
    connect(accept, &QPushButton::clicked, &chain, &UpdateChain::accept);
    connect(decline, &QPushButton::clicked, &chain, &UpdateChain::decline);
    connect(&chain, &UpdateChain::changed, this, &UpdateView::showChain);
    followLanguage(this, [this] { showChain(); });
}

void UpdateView::showChain()
{
    const auto phase = chain.phase();
    const bool asks = phase == UpdateChain::Offered || phase == UpdateChain::Failed;
    if (phase == UpdateChain::Resting) {
        patience.stop();
        countdown.stop();
        hide();
        return;
    }
    // Most checks are over before anybody could read of them.
    if (phase == UpdateChain::Checking && isHidden()) {
        if (!patience.isActive())
            patience.start();
    } else {
        show();
    }

    const auto say = [](const char *key) { return BasicLanguage::text(key); };
    const auto &words = texts[chain.step()];
    QString news = say(phase == UpdateChain::Checking ? words.checking : words.title);
    if (phase == UpdateChain::Failed) {
        news = say("update_failed");
    } else if (phase == UpdateChain::Offered && chain.step() == UpdateChain::Installer) {
        const auto &version = VersionUtil::getInstance();
        news += QStringLiteral(": %1 → %2\n%3").arg(MIVO_VERSION, version.latestVersionNumber, version.description);
    } else if (phase == UpdateChain::Loading && chain.step() != UpdateChain::HotelTexts) {
        news = say("downloading") + QStringLiteral(" %1% ").arg(chain.percent()) + chain.file();
    }
    text->setText(news.trimmed());
    bar->setVisible(!asks);
    bar->setRange(0, phase == UpdateChain::Loading && chain.step() != UpdateChain::HotelTexts ? 100 : 0);
    bar->setValue(chain.percent());
    accept->setVisible(asks);
    decline->setVisible(phase == UpdateChain::Offered);

    // Files are small and come by themselves; a new program is the user's decision.
    if (phase != UpdateChain::Offered || chain.step() != UpdateChain::Resources) {
        countdown.stop();
    } else if (!countdown.isActive()) {
        remaining = 5;
        countdown.start();
    }
    showCountdown();
}

void UpdateView::showCountdown()
{
    const auto label = BasicLanguage::text(chain.phase() == UpdateChain::Failed ? "update_error_ok" : "update_now");
    accept->setText(countdown.isActive() ? QStringLiteral("%1 (%2)").arg(label).arg(remaining) : label);
}
