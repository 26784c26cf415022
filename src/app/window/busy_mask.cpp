#include "app/window/busy_mask.h"

#include "app/window/progress_view.h"
#include "base/language.h"
#include "hotel/staff/session.h"
#include "remote/service.h"
#include "ui/forms/typed_ahead.h"

#include <QApplication>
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
            if (!patience.isActive())
                slow.hide();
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
        keysWait.reset();
        TypedAhead::forget();
        slow.setText(Language::text("server_slow"));
        slow.show(true, {}, {this, [this] {
                                 slow.hide();
                                 qApp->installEventFilter(this);
                                 patience.start();
                                 Service::stopWaiting();
                             }});
    }

    std::shared_ptr<void> keysWait;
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
