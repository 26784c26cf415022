#include "app/menu_bar.h"

#include "app/commands.h"
#include "hotel/event_types.h"
#include "hotel/session.h"
#include "ui/callout_panel.h"
#include "ui/icon.h"
#include "ui/layout.h"

#include <QGridLayout>
#include <QLabel>
#include <QPushButton>

namespace {

constexpr int moreColumns = 4;

// Picture, caption and, below it, the short key.
class MenuButton : public QPushButton
{
    Q_OBJECT

public:
    MenuButton(const char *caption, const char *iconName, const QKeySequence &keys, Theme::Colour colour)
    {
        auto *picture = new QLabel, *title = new QLabel;
        picture->setPixmap(icon(iconName, colour).pixmap(Theme::size(22)));
        setText(title, caption);
        setTextProperty(this, "accessibleName", caption);
        setLook(this, "menu");
        setAutoDefault(true); // Enter presses it
        Column texts{noMargin, stretch, title};
        texts->setSpacing(0);
        if (!keys.isEmpty()) {
            auto *key = new QLabel(keys.toString(QKeySequence::NativeText));
            setLook(key, "muted");
            texts->addWidget(key);
        }
        texts->addStretch();
        Row{spacing(4), picture, {texts, 1}}.attachTo(this);
        for (auto *part : findChildren<QWidget *>())
            part->setAttribute(Qt::WA_TransparentForMouseEvents);
    }
    QSize sizeHint() const override { return layout()->sizeHint(); }
    QSize minimumSizeHint() const override { return layout()->minimumSize(); }
};

} // namespace

MivoMenuBar::MivoMenuBar()
    : callout(new CalloutPanel("more", this))
    , backOffice(new QGridLayout(callout->content()))
    , more(new MenuButton("more", "more", {}, Theme::Accent))
{
    Row bar{noMargin};
    for (const auto &command : commands()) {
        if (command.place == Command::KeysOnly)
            continue;
        const bool inBar = command.place == Command::Bar;
        auto *button = new MenuButton(command.caption, command.icon, inBar ? command.keys : QKeySequence(),
                                      inBar ? Theme::Accent : Theme::TextMuted);
        if (inBar)
            bar->addWidget(button, 1);
        else
            button->setParent(callout->content());
        entries.append({&command, button});
        connect(button, &QPushButton::clicked, this, [this, &command] {
            if (command.run())
                callout->close(false);
        });
    }
    bar->addWidget(more, 1);
    bar.attachTo(this);

    callout->arrowStyle = "top";
    callout->showTopCloseButton(true);
    connect(more, &QPushButton::clicked, this, [this] { callout->open(more); });
    EventLocator::listen(EventTypes::RESET_GETCODECACHE, this, [this] { showEntries(); });
}

void MivoMenuBar::opened() { showEntries(); }

void MivoMenuBar::showEntries()
{
    int count = 0;
    for (const auto &[command, button] : std::as_const(entries)) {
        const bool shown = command->isVisible() && command->isEnabled();
        button->setVisible(shown);
        if (command->place == Command::More && shown) {
            backOffice->addWidget(button, count / moreColumns, count % moreColumns);
            ++count;
        }
    }
    more->setVisible(count > 0 && UserManager::checkAuth("mivo!boss", true) == "1");
}

#include "menu_bar.moc"
