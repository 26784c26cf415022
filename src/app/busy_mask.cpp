#include "app/busy_mask.h"

#include "app/progress_view.h"
#include "app/typed_ahead.h"
#include "base/language.h"
#include "hotel/staff/session.h"
#include "remote/service.h"

#include <QApplication>
#include <QTimer>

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
            if (!patience.isActive())
                slow.hide();
            patience.stop();
            TypedAhead::release();
        });
    }

    bool on = false;

protected:
    bool eventFilter(QObject *object, QEvent *event) override
    {
        // Only the lock can be reached, and it takes the password while calls of the lost session are still out.
        if (UserManager::isLocked()) {
            TypedAhead::forget();
            return false;
        }
        switch (event->type()) {
        case QEvent::KeyPress:
            // New ones come in through the window. The one that asked the server is still on its way up from its field,
            // where an Enter goes on to the next one.
        case QEvent::Shortcut:
            return TypedAhead::hold(object, event);
        case QEvent::ShortcutOverride:
        case QEvent::InputMethod:
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonDblClick:
        case QEvent::MouseMove:
        case QEvent::Wheel:
        case QEvent::ContextMenu:
            return true;
        default:
            // Releases pass, or a button pressed before the mask would stay down.
            return false;
        }
    }

private:
    // The box is modal, so it takes over from the mask.
    void offerEnd()
    {
        if (!Service::isAwaited())
            return;
        patience.stop();
        qApp->removeEventFilter(this);
        TypedAhead::forget();
        slow.setText(Language::text("server_slow"));
        slow.show(true, {}, {this, [this] {
                                 slow.hide();
                                 qApp->installEventFilter(this);
                                 patience.start();
                                 Service::stopWaiting();
                             }});
    }

    QTimer patience;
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
