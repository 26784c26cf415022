#include "app/window/busy_mask.h"

#include "app/window/progress_view.h"
#include "base/text/language.h"
#include "hotel/staff/session.h"
#include "remote/service.h"
#include "ui/input/type_ahead.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QMouseEvent>
#include <QTimer>
#include <QWidget>
#include <QWindow>

namespace {

// Blocks the input. The mask itself is invisible.
class BusyMask : public QObject
{
public:
    explicit BusyMask(std::chrono::milliseconds cancelOfferDelay)
        : slowServerBox(this)
    {
        cancelOfferTimer.setInterval(cancelOfferDelay);
        connect(&cancelOfferTimer, &QTimer::timeout, this, [this] { offerToCancelRequest(); });
        connect(Service::dispatcher(), &Service::windowBlocked, this, [this] { block(); });
        connect(Service::dispatcher(), &Service::windowUnblocked, this, [this] { unblock(); });
    }

    bool isActive = false;

protected:
    bool eventFilter(QObject *object, QEvent *event) override
    {
        // Doesn't block the signature window on the guest's screen, the only window of the type Qt::Tool.
        const auto *widget = qobject_cast<QWidget *>(object);
        const auto *window = qobject_cast<QWindow *>(object);
        const bool isForSignatureWindow =
            (widget && widget->window()->windowType() == Qt::Tool) || (window && window->type() == Qt::Tool);
        if (isForSignatureWindow)
            return false;
        // While the program is locked, the user can only reach the lock window. It must accept the password, even if
        // calls of the lost session are still pending.
        if (UserManager::isSessionLocked()) {
            inputPauseToken.reset();
            TypeAhead::discardQueuedInput();
            return false;
        }
        // Not in block(), because the input must also be paused again after the program was locked.
        if (!inputPauseToken)
            inputPauseToken = TypeAhead::pauseInput();
        switch (event->type()) {
        case QEvent::KeyPress: {
            const bool isOfferShown = timeSinceCancelOffer.isValid();
            const bool couldUserReadOffer =
                isOfferShown && timeSinceCancelOffer.hasExpired(TypeAhead::typingPause.count());
            const bool isEscape = static_cast<QKeyEvent *>(event)->key() == Qt::Key_Escape;
            if (!isEscape || !couldUserReadOffer)
                return false; // TypeAhead queues the key
            cancelRequests();
            return true;
        }
        case QEvent::MouseMove: {
            const auto mousePosition = static_cast<QMouseEvent *>(event)->globalPosition().toPoint();
            const bool isOverCancelOffer = slowServerBox.containsPoint(mousePosition);
            return !isOverCancelOffer;
        }
        case QEvent::Wheel:
        case QEvent::ContextMenu:
            return true;
        default:
            // TypeAhead queues the clicks, except those in slowServerBox. Releases must be delivered, so that no button
            // stays pressed.
            return false;
        }
    }

private:
    void block()
    {
        isActive = true;
        qApp->installEventFilter(this);
        QApplication::setOverrideCursor(Qt::BusyCursor);
        cancelOfferTimer.start();
    }
    void unblock()
    {
        isActive = false;
        qApp->removeEventFilter(this);
        QApplication::restoreOverrideCursor();
        hideCancelOffer();
        cancelOfferTimer.stop();
        inputPauseToken.reset();
    }

    // Shows a box in which the user can cancel the request. The user may be typing meanwhile. These keys stay queued,
    // so only Esc and the mouse control the box.
    void offerToCancelRequest()
    {
        if (!Service::hasBlockingCalls())
            return; // the window is blocked by a task that can't be cancelled; the timer checks it again later
        cancelOfferTimer.stop();
        timeSinceCancelOffer.start();
        slowServerBox.setText(Language::text("server_slow"));
        slowServerBox.showWithoutFocus({this, [this] { cancelRequests(); }});
    }
    void hideCancelOffer()
    {
        if (timeSinceCancelOffer.isValid())
            slowServerBox.hide();
        timeSinceCancelOffer.invalidate();
    }
    void cancelRequests()
    {
        hideCancelOffer();
        TypeAhead::discardQueuedInput();
        cancelOfferTimer.start(); // offers it again if the window is still blocked then
        Service::cancelBlockingCalls();
    }

    std::shared_ptr<void> inputPauseToken; // while it exists, TypeAhead queues the keys and clicks
    QTimer cancelOfferTimer;
    QElapsedTimer timeSinceCancelOffer;
    ProgressView slowServerBox;
};

BusyMask *busyMaskInstance = nullptr;

} // namespace

namespace FullScreenMask {

void start(std::chrono::milliseconds cancelOfferDelay)
{
    TypeAhead::start();
    if (!busyMaskInstance)
        busyMaskInstance = new BusyMask(cancelOfferDelay);
}

bool hasMask() { return busyMaskInstance && busyMaskInstance->isActive; }

} // namespace FullScreenMask
