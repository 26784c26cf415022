#include "ui/tiles/tile.h"

#include "base/callback.h"
#include "base/text/language.h"
#include "ui/forms/layout.h"
#include "ui/forms/unsaved_changes.h"
#include "ui/input/shortcut.h"
#include "ui/input/type_ahead.h"
#include "ui/theme/theme.h"

#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>
#include <QScrollArea>
#include <QStyleOptionToolButton>
#include <QStylePainter>
#include <QToolButton>

namespace {

// The button of a closed tile. Its icon and text are centred as a whole. A long text is wrapped to two lines.
struct TileFace : QToolButton
{
    void paintEvent(QPaintEvent *) override
    {
        QStylePainter painter(this);
        QStyleOptionToolButton option;
        initStyleOption(&option);
        auto frame = option; // without the icon and the text, which are painted below
        frame.text.clear();
        frame.icon = {};
        painter.drawComplexControl(QStyle::CC_ToolButton, frame);
        if (option.toolButtonStyle != Qt::ToolButtonTextUnderIcon) {
            painter.drawControl(QStyle::CE_ToolButtonLabel, option);
            return;
        }
        const int margin = Theme::size(Theme::Gap), width = rect().width() - 2 * margin;
        const int iconHeight = option.iconSize.height(), textHeight = 2 * fontMetrics().lineSpacing(); // two lines
        const int textOffset = iconHeight + Theme::size(3);
        const int top = (rect().height() - textOffset - textHeight) / 2;
        const QRect iconRect(margin, top, width, iconHeight), textRect(margin, top + textOffset, width, textHeight);
        option.icon.paint(&painter, iconRect, Qt::AlignCenter, isEnabled() ? QIcon::Normal : QIcon::Disabled);
        // With non-breaking hyphens, a word such as "check-in" isn't wrapped.
        constexpr QChar nonBreakingHyphen(0x2011);
        style()->drawItemText(&painter, textRect, Qt::AlignCenter | Qt::TextWordWrap, option.palette, isEnabled(),
                              option.text.replace(u'-', nonBreakingHyphen), QPalette::ButtonText);
    }
};

} // namespace

Tile::Tile(const QString &textKey, const QIcon &image, const QKeySequence &keys, QWidget *parent)
    : QFrame(parent)
    , face(new TileFace)
    , form(new OCContainer)
    , body(new QWidget)
    , controlBar(new QWidget)
    , title(new QLabel)
{
    setStyleClass(face, "tile");
    setTextAndIcon(textKey, image, keys);
    face->setIconSize(QSize(1, 1) * Theme::size(28));
    face->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    face->setFocusPolicy(Qt::StrongFocus);
    connect(face, &QToolButton::clicked, this, &Tile::press);

    auto *ok = createPushButton("okLabel", this, [this] { doOk(); });
    setStyleClass(form, "card");
    setStyleClass(title, "title");
    // The buttons are directly below the fields. The stretch fills the rest of the tile.
    Column{title, {makeFittingScrollArea(body, form), 1}, controlBar, {stretch, 0}}.attachTo(form);
    setFormButtons({ok, createPushButton("cancelLabel", this, [this] { doCancel(); })}, ok);
    form->hide();

    Column{noMargin, {face, 1}, {form, 1}}.attachTo(this);
    setFocusProxy(face);
    // Closes the tile if the user selects another language. The signal is also emitted when texts of the same language
    // have been updated.
    connect(Language::instance(), &Language::textsChanged, this, [this, shownLocale = Language::locale()]() mutable {
        const bool isOtherLanguage = shownLocale != Language::locale();
        shownLocale = Language::locale();
        if (isOtherLanguage)
            closeApp();
    });
}

void Tile::setTextAndIcon(const QString &textKey, const QIcon &image, const QKeySequence &keys)
{
    setText(face, textKey);
    ::setText(title, textKey);
    title->setHidden(textKey.isEmpty());
    face->setIcon(image);
    if (image.isNull())
        face->setToolButtonStyle(Qt::ToolButtonTextOnly);
    else
        face->setToolButtonStyle(textKey.isEmpty() ? Qt::ToolButtonIconOnly : Qt::ToolButtonTextUnderIcon);
    if (keys.isEmpty())
        return;
    showShortcutInToolTip(face, addAltToCharacterKey(keys));
    bindShortcut(face, addAltToCharacterKey(keys), [this] {
        // An open tile covers the others, so their shortcuts have no effect.
        const auto tiles = parentWidget()->findChildren<Tile *>(Qt::FindDirectChildrenOnly);
        const bool isAnyTileOpen = std::ranges::any_of(tiles, &Tile::isOpen);
        if (isAnyTileOpen)
            TypeAhead::reportUnavailableAction(face->text());
        else
            face->click();
    });
    // In the corner of the tile, a shortcut such as Alt+W is shown as "W". A function key is shown with its modifiers,
    // because F2 and Alt+F2 are different shortcuts.
    const auto shortcutText = addAltToCharacterKey(keys).toString();
    const QStringView alt = u"Alt+";
    const bool isAltWithCharacter = shortcutText.startsWith(alt) && shortcutText.size() == alt.size() + 1;
    auto *shortcutLabel = new QLabel(isAltWithCharacter ? shortcutText.right(1) : shortcutText);
    setStyleClass(shortcutLabel, "muted");
    Column corner{Row{stretch, shortcutLabel}, stretch};
    corner->setContentsMargins({0, Theme::size(4), Theme::size(Theme::Gap), 0});
    corner.attachTo(face);
}

void Tile::setFormButtons(const QList<QWidget *> &controls, QPushButton *defaultButton)
{
    qDeleteAll(controlBar->findChildren<QWidget *>(Qt::FindDirectChildrenOnly));
    Row row{noMargin, stretch};
    for (auto *control : controls)
        row->addWidget(control);
    row.attachTo(controlBar);
    controlBar->setHidden(controls.isEmpty());
    form->setDefaultButton(defaultButton);
    this->defaultButton = defaultButton;
}

void Tile::press()
{
    Q_EMIT faceClick();
    runCatchingErrors([this] { handleFaceClick(); });
}

void Tile::handleFaceClick()
{
    if (autoOpen)
        openApp(); // replaces the button by the form
}

// The "app" is the form of the tile.
void Tile::openApp()
{
    if (isOpen)
        return;
    isOpen = true;
    setFocusProxy(nullptr);
    face->hide();
    form->show();
    raise();
    updateGeometry();
    setTabOrderByLayout(form);
    // After the last field, Tab goes to the default button, even if other buttons are to the left of it.
    auto *firstButton = defaultButton ? findFirstFocusableWidget(controlBar) : nullptr;
    if (firstButton && firstButton != defaultButton)
        QWidget::setTabOrder(defaultButton, firstButton);
    // Qt has moved the focus to some other widget, because the face was hidden.
    const auto *focusSetByQt = window()->focusWidget();
    runCatchingErrors([this] { opened(); });
    const bool hasOpenedSetFocus = window()->focusWidget() != focusSetByQt;
    auto *firstField = findFirstFocusableWidget(form);
    if (firstField && !hasOpenedSetFocus)
        firstField->setFocus(Qt::TabFocusReason);
    Q_EMIT tileOpened();
}

void Tile::enableUnsavedInputQuestion(const std::function<bool()> &isModified,
                                      const std::function<bool()> &canSaveUnedited)
{
    // Called if the user leaves or saves the whole screen, and wants to save this form first. `saved` continues that.
    const auto saveForm = [this](const Callback<> &saved) {
        continueScreenSave = saved;
        doOk();
    };
    new UnsavedChanges(this, {.isModified = [=, this] { return isOpen && isModified(); },
                              .discard = [this] { closeApp(); },
                              .save = saveForm,
                              .canSaveUnedited = [=, this] { return isOpen && canSaveUnedited && canSaveUnedited(); }});
}

void Tile::closeFormAndContinueScreenSave(const std::function<void(const Callback<> &continueSave)> &reload)
{
    const auto continueSave = std::exchange(continueScreenSave, {}); // saved here, because closeApp() clears it
    if (reload)
        return reload(continueSave); // also closes the form
    closeApp();
    continueSave();
}

void Tile::closeApp()
{
    if (!isOpen)
        return;
    isOpen = false;
    continueScreenSave = {};
    const bool hadFocus = form->isAncestorOf(window()->focusWidget());
    face->show();
    setFocusProxy(face);
    if (hadFocus)
        OCContainer::focusAfterAction(face);
    form->hide();
    updateGeometry();
    runCatchingErrors([this] { closed(); });
    Q_EMIT tileClosed();
}

bool Tile::focusNextPrevChild(bool next)
{
    auto *from = focusWidget();
    auto *targetField = isOpen && from ? findNextFocusableWidget(form, from, next) : nullptr;
    if (!targetField)
        return QFrame::focusNextPrevChild(next);
    targetField->setFocus(next ? Qt::TabFocusReason : Qt::BacktabFocusReason);
    return true;
}

void Tile::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Escape && isOpen && closeUseEscKey)
        closeApp();
    else
        QFrame::keyPressEvent(event);
}

// While an open tile is disabled, it looks like a closed one: its button is displayed instead of the form.
void Tile::changeEvent(QEvent *event)
{
    QFrame::changeEvent(event);
    if (event->type() != QEvent::EnabledChange || !isOpen)
        return;
    const bool isTileItselfEnabled = !testAttribute(Qt::WA_ForceDisabled); // the whole screen may be disabled
    face->setHidden(isTileItselfEnabled);
    form->setVisible(isTileItselfEnabled);
}

namespace {

int tileGap() { return Theme::size(10); }
int marginAroundAllTiles() { return Theme::size(5); }

} // namespace

TileLayout::TileLayout(const QList<Tile *> &tiles)
{
    for (auto *tile : tiles)
        addWidget(tile);
}

TileLayout::~TileLayout() { qDeleteAll(items); }

QLayoutItem *TileLayout::takeAt(int index)
{
    return index >= 0 && index < items.size() ? items.takeAt(index) : nullptr;
}

Tile *TileLayout::findTileWithOpenForm() const
{
    for (auto *item : items)
        if (auto *tile = qobject_cast<Tile *>(item->widget()); tile && tile->appOpened())
            return tile;
    return nullptr;
}

int TileLayout::heightForWidth(int width) const
{
    const auto *openedTile = findTileWithOpenForm();
    return openedTile ? openedTile->minimumSizeHint().height() : measureOrArrange({0, 0, width, 0}, Measure);
}

int TileLayout::measureOrArrange(const QRect &rect, Task task) const
{
    const int tileWidth = (rect.width() - 2 * marginAroundAllTiles() - tileGap() * (columns - 1)) / columns;
    const int tileHeight = std::min(tileWidth, Theme::size(104)); // in a wide window, tiles are wider than high
    const int left = rect.x() + marginAroundAllTiles();
    int x = left, y = rect.y() + marginAroundAllTiles();
    for (auto *item : items) {
        auto *tile = qobject_cast<Tile *>(item->widget());
        if (!tile || item->isEmpty())
            continue;
        const int width = tile->isDoubleWidth ? 2 * tileWidth + tileGap() : tileWidth;
        const bool isRowFull = x > left && x + width > rect.right() + 1;
        if (isRowFull) {
            x = left;
            y += tileHeight + tileGap();
        }
        if (task == Arrange)
            tile->setGeometry(x, y, width, tileHeight);
        x += width + tileGap();
    }
    return y + tileHeight + marginAroundAllTiles() - rect.y();
}

QSize TileLayout::sizeHint() const
{
    const int width = 2 * marginAroundAllTiles() + columns * Theme::size(100) + (columns - 1) * tileGap();
    return QSize(width, heightForWidth(width)).expandedTo(minimumSize());
}

QSize TileLayout::minimumSize() const
{
    const auto *openedTile = findTileWithOpenForm();
    return openedTile ? openedTile->minimumSizeHint() : QSize(columns * Theme::size(50), Theme::size(50));
}

void TileLayout::setGeometry(const QRect &rect)
{
    QLayout::setGeometry(rect);
    measureOrArrange(rect, Arrange);
    if (auto *top = findTileWithOpenForm()) {
        top->setGeometry(rect);
        top->raise();
    }
}
