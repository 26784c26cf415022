#include "app/window/busy_mask.h"

#include "app/window/progress_view.h"
#include "base/text/language.h"
#include "hotel/staff/session.h"
#include "remote/service.h"
#include "ui/hands/typed_ahead.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QMouseEvent>
#include <QTimer>
#include <QWidget>
#include <QWindow>

namespace {

class Mask : public QObject
{
public:
    explicit Mask(std::chrono::milliseconds wait)
        : slow(this)
    {
        patience.setInterval(wait);
        connect(&patience, &QTimer::timeout, this, [this] { offerEnd(); });
        connect(Service::dispatcher(), &Service::maskAdd, this, [this] {
            on = true;
            qApp->installEventFilter(this);
            QApplication::setOverrideCursor(Qt::BusyCursor);
            patience.start();
        });
        connect(Service::dispatcher(), &Service::maskRemove, this, [this] {
            on = false;
            qApp->removeEventFilter(this);
            QApplication::restoreOverrideCursor();
            hideOffer();
            patience.stop();
            keysWait.reset();
        });
    }

    bool on = false;

protected:
    bool eventFilter(QObject *object, QEvent *event) override
    {
        // A guest signs on a screen of their own.
        const auto *widget = qobject_cast<QWidget *>(object);
        const auto *window = qobject_cast<QWindow *>(object);
        if ((widget && widget->window()->windowType() == Qt::Tool) || (window && window->type() == Qt::Tool))
            return false;
        // Only the lock can be reached, and it takes the password while calls of the lost session are still out.
        if (UserManager::isLocked()) {
            keysWait.reset();
            TypedAhead::forget();
            return false;
        }
        if (!keysWait)
            keysWait = TypedAhead::pause();
        switch (event->type()) {
        case QEvent::KeyPress:
            // One that was typed before the offer could be read isn't meant for it.
            if (static_cast<QKeyEvent *>(event)->key() != Qt::Key_Escape || !offered.isValid() ||
                !offered.hasExpired(TypedAhead::breath.count()))
                return false;
            stop();
            return true;
        case QEvent::MouseMove:
            return !slow.isAt(static_cast<QMouseEvent *>(event)->globalPosition().toPoint());
        case QEvent::Wheel:
        case QEvent::ContextMenu:
            return true;
        default:
            // Clicks wait like keys, and releases pass, or a button pressed before the mask would stay down.
            return false;
        }
    }

private:
    // Hands are typing, and what they type goes on to wait: only Esc and the mouse reach the offer.
    void offerEnd()
    {
        if (!Service::isAwaited())
            return;
        patience.stop();
        offered.start();
        slow.setText(Language::text("server_slow"));
        slow.offer({this, [this] { stop(); }});
    }
    void hideOffer()
    {
        if (offered.isValid())
            slow.hide();
        offered.invalidate();
    }
    void stop()
    {
        hideOffer();
        TypedAhead::forget();
        patience.start();
        Service::stopWaiting();
    }

    std::shared_ptr<void> keysWait;
    QTimer patience;
    QElapsedTimer offered;
    ProgressView slow;
};

Mask *mask = nullptr;

} // namespace

namespace FullScreenMask {

void start(std::chrono::milliseconds patience)
{
    TypedAhead::start();
    if (!mask)
        mask = new Mask(patience);
}

bool hasMask() { return mask && mask->on; }

} // namespace FullScreenMask
