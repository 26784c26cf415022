#include "ui/panels/toast.h"

#include "ui/panels/popup.h"
#include "ui/theme/theme.h"

#include <QAbstractButton>
#include <QEvent>
#include <QLabel>
#include <QPointer>
#include <QTimer>

static QPointer<QWidget> widgetNotCoveredByToasts;

void preventToastsFromCovering(QWidget *widget) { widgetNotCoveredByToasts = widget; }

namespace {

class Toast : public QLabel
{
public:
    Toast(const QString &text, bool isError, QWidget *window)
        : QLabel(text, window)
        , isError(isError)
    {
        if (widgetNotCoveredByToasts)
            widgetNotCoveredByToasts->installEventFilter(this); // the toast has to move when this widget is shown
    }
    // Moves the toast to the lower left corner, above the widget of preventToastsFromCovering(). On most screens, the
    // buttons are at the right.
    void updatePosition()
    {
        const int margin = Theme::size(16);
        int bottom = parentWidget()->height() - margin;
        if (widgetNotCoveredByToasts && widgetNotCoveredByToasts->isVisible())
            bottom -= widgetNotCoveredByToasts->height();
        move(findRectAboveButtons({QPoint(margin, bottom - height()), size()}).topLeft());
    }

    const bool isError;

private:
    // Moves the toast above buttons that it would cover, because the user may press them next.
    QRect findRectAboveButtons(QRect toastRect) const
    {
        const auto *window = parentWidget();
        const auto buttons = window->findChildren<QAbstractButton *>();
        const auto isCovered = [&](const QAbstractButton *button) {
            const QRect coveredPart = QRect(button->mapTo(window, QPoint()), button->size()) & toastRect;
            // Another widget, such as a popup, may already be in front of the button. childAt() doesn't find the toast
            // itself, because clicks go through it.
            const bool canUserSeeButton = button->isVisible() && window->childAt(coveredPart.center()) == button;
            return !coveredPart.isEmpty() && canUserSeeButton;
        };
        // After the toast was moved, it may cover another row of buttons. So this is repeated.
        constexpr int maxButtonRows = 3;
        for (int row = 0; row < maxButtonRows; ++row)
            for (const auto *button : buttons)
                if (isCovered(button))
                    toastRect.moveBottom(button->mapTo(window, QPoint()).y() - Theme::size(Theme::Gap / 2));
        return toastRect;
    }

    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() == QEvent::Show || event->type() == QEvent::Resize)
            updatePosition();
        return false;
    }
};

QPointer<Toast> shownToast;

} // namespace

QWidget *currentToast() { return shownToast; }

bool isErrorToastShown() { return shownToast && shownToast->isError; }

void hideToast() { delete shownToast; }

void showToast(const QString &text, ToastKind kind)
{
    hideToast();
    const bool isError = kind == ToastKind::Error;
    auto *window = Popup::applicationWindow();
    if (!window)
        return;
    shownToast = new Toast(text, isError, window);
    setStyleClass(shownToast, isError ? "passingFault" : "passing");
    const bool isTooLongForOneLine = shownToast->sizeHint().width() > window->width() / 2;
    shownToast->setWordWrap(isTooLongForOneLine);
    shownToast->setAttribute(Qt::WA_TransparentForMouseEvents); // clicks reach the widget below
    shownToast->adjustSize();
    shownToast->updatePosition();
    shownToast->show();
    const int displayTimeMs = isError ? 8000 : 4000;
    if (kind != ToastKind::InProgress)
        QTimer::singleShot(displayTimeMs, shownToast, &QObject::deleteLater);
}
