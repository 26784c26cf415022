#include "app/busy_mask.h"

#include "remote/service.h"

#include <QApplication>

namespace {

class Mask : public QObject
{
public:
    Mask()
    {
        connect(Service::dispatcher(), &Service::maskAdd, this, [this] {
            if (std::exchange(on, true))
                return;
            qApp->installEventFilter(this);
            QApplication::setOverrideCursor(Qt::BusyCursor);
        });
        connect(Service::dispatcher(), &Service::maskRemove, this, [this] {
            if (!std::exchange(on, false))
                return;
            qApp->removeEventFilter(this);
            QApplication::restoreOverrideCursor();
        });
    }

    bool on = false;

protected:
    bool eventFilter(QObject *, QEvent *event) override
    {
        switch (event->type()) {
        case QEvent::KeyPress:
        case QEvent::KeyRelease:
        case QEvent::ShortcutOverride:
        case QEvent::Shortcut:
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
};

Mask *mask = nullptr;

} // namespace

namespace FullScreenMask {

void start()
{
    if (!mask)
        mask = new Mask;
}

bool hasMask() { return mask && mask->on; }

} // namespace FullScreenMask
