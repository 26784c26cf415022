#include "ui/panels/callout_panel.h"

#include "ui/forms/field_error.h"
#include "ui/theme/icon.h"
#include "ui/theme/label.h"
#include "ui/theme/theme.h"

#include <QMouseEvent>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QToolButton>

CalloutPanel::CalloutPanel(const QString &titleKey, QWidget *owner)
    : Popup(owner)
    , titleBar(new QWidget)
    , titleDisplay(new ElidedLabel)
    , topCloseButton(new QToolButton)
    , body(new QWidget)
    , bottomOkButton(createPushButton("okLabel", this, [this] { close(); }))
{
    if (!titleKey.isEmpty())
        setText(titleDisplay, titleKey);
    setStyleClass(titleDisplay, "title");
    topCloseButton->setIcon(icon("close"));
    topCloseButton->setAutoRaise(true);
    topCloseButton->setFocusPolicy(Qt::NoFocus);
    connect(topCloseButton, &QToolButton::clicked, this, [this] {
        const QScopedValueRollback whilePressed(isTopCloseButtonPressed, true);
        handleCloseRequest();
    });

    Row title{{titleDisplay, 1}, topCloseButton};
    title->setContentsMargins(Theme::size(2 * Theme::Gap), Theme::size(Theme::Gap), Theme::size(Theme::Gap), 0);
    title.attachTo(titleBar);
    auto *footer = new QWidget;
    Row footerRow{stretch, bottomOkButton};
    footerRow->setContentsMargins(Theme::size(2 * Theme::Gap), 0, Theme::size(2 * Theme::Gap),
                                  Theme::size(2 * Theme::Gap));
    footerRow.attachTo(footer);
    Column panelLayout{noMargin, titleBar, {body, 1}, footer};
    panelLayout->setSpacing(0);
    panelLayout.attachTo(this);
    setContentsMargins(framePainter.margins());
    showTitleBar(!titleKey.isEmpty());
    showTopCloseButton(true);
    showCloseButton(false);
}

void CalloutPanel::showTitleBar(bool show) { titleBar->setVisible(show); }

void CalloutPanel::showTopCloseButton(bool show) { topCloseButton->setVisible(show); }

void CalloutPanel::showCloseButton(bool show)
{
    bottomOkButton->parentWidget()->setVisible(show);
    if (show)
        setDefaultButton(bottomOkButton);
    else if (defaultButton() == bottomOkButton)
        setDefaultButton(nullptr);
}

void CalloutPanel::setTitleText(const QString &text) { titleDisplay->setText(text); }

void CalloutPanel::open(QWidget *newAnchor, bool modal, Callback<> newCloseFunc)
{
    const bool isOpenElsewhere = isOpen() && anchor() != newAnchor;
    if (isOpenElsewhere)
        dismiss();
    closeFunc = std::move(newCloseFunc);
    if (isOpen())
        raise();
    else
        popUp(newAnchor, modal ? Modal : Modeless);
}

void CalloutPanel::close(bool callsCloseFunc)
{
    if (!isOpen())
        return;
    closePopup();
    // `closeFunc` is cleared before it is called, because it may open this dialog again with a new one.
    const auto currentCloseFunc = std::exchange(closeFunc, {});
    if (callsCloseFunc)
        currentCloseFunc();
}

// Only the close button in the title calls `closeFunc`, not Esc.
void CalloutPanel::handleCloseRequest()
{
    const bool callsCloseFunc = isTopCloseButtonPressed;
    close(callsCloseFunc);
}

void CalloutPanel::updatePosition()
{
    framePainter.anchorWidget = anchor();
    framePainter.arrowSide = arrowStyle; // changed below if the dialog doesn't fit there
    if (framePainter.anchorWidget && parentWidget()) {
        const QRect target(framePainter.anchorWidget->mapTo(parentWidget(), QPoint()),
                           framePainter.anchorWidget->size());
        const bool hasArrow = !arrowStyle.isEmpty() && arrowStyle != "none";
        const auto preferredSide = hasArrow ? arrowStyle : QStringLiteral("bottom"); // the dialog is above its anchor
        const auto place = computeCalloutPlace(target, size(), preferredSide, parentWidget()->size());
        if (hasArrow)
            framePainter.arrowSide = place.arrowSide;
        move(place.topLeft);
    } else {
        Popup::updatePosition();
    }
    setContentsMargins(framePainter.margins());
    update();
}

void CalloutPanel::paintEvent(QPaintEvent *) { framePainter.paint(this); }

void CalloutPanel::mousePressEvent(QMouseEvent *event)
{
    dragOffset.reset();
    const bool canBeDragged = !anchor(); // otherwise, the dialog stays beside its anchor
    if (canBeDragged && titleBar->isVisible() && titleBar->geometry().contains(event->pos()))
        dragOffset = event->globalPosition().toPoint() - pos();
}

void CalloutPanel::mouseMoveEvent(QMouseEvent *event)
{
    if (dragOffset)
        dragTo(event->globalPosition().toPoint() - *dragOffset);
}

LayoutItem CalloutPanel::createOkCancelButtons(std::function<void()> ok)
{
    auto *okButton = createPushButton("okLabel", this, [this, ok = std::move(ok)] {
        if (!focusFirstInvalidField(this))
            ok();
    });
    setDefaultButton(okButton);
    return Row{stretch, okButton, createPushButton("cancelLabel", this, [this] { handleCloseRequest(); })};
}

QPushButton *CalloutPanel::createMenuItemButton(const QString &textKey, std::function<void()> chosen)
{
    auto *button = createPushButton(textKey, this, [this, chosen = std::move(chosen)] {
        const auto action = chosen; // closing may delete the panel
        dismiss();
        action();
    });
    setStyleClass(button, "side");
    button->setParent(content()); // so that it is deleted with the panel, even without a layout
    return button;
}

static QString oppositeSide(const QString &side)
{
    if (side == "left")
        return "right";
    if (side == "right")
        return "left";
    return side == "top" ? "bottom" : "top";
}

CalloutPlace computeCalloutPlace(const QRect &anchor, QSize dialog, const QString &preferredSide, QSize window)
{
    const int width = dialog.width(), height = dialog.height();
    const QPoint centred(anchor.x() + anchor.width() / 2 - width / 2, anchor.y() + anchor.height() / 2 - height / 2);
    // If the arrow is on the left side, the dialog is to the right of its anchor.
    const auto topLeftForArrow = [&](const QString &arrowSide) -> QPoint {
        if (arrowSide == "left")
            return {anchor.x() + anchor.width(), centred.y()};
        if (arrowSide == "right")
            return {anchor.x() - width, centred.y()};
        if (arrowSide == "top")
            return {centred.x(), anchor.y() + anchor.height()};
        return {centred.x(), anchor.y() - height};
    };
    const auto fitsInWindow = [&](const QString &arrowSide) {
        const auto [x, y] = topLeftForArrow(arrowSide);
        if (arrowSide == "left" || arrowSide == "right")
            return x >= 0 && x + width <= window.width();
        return y >= 0 && y + height <= window.height();
    };
    const auto opposite = oppositeSide(preferredSide);
    const bool fitsOnlyOppositeSide = !fitsInWindow(preferredSide) && fitsInWindow(opposite);
    const auto chosenSide = fitsOnlyOppositeSide ? opposite : preferredSide;
    const auto [x, y] = topLeftForArrow(chosenSide);
    const int maxX = std::max(0, window.width() - width), maxY = std::max(0, window.height() - height);
    return {{std::clamp(x, 0, maxX), std::clamp(y, 0, maxY)}, chosenSide};
}
