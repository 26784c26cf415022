#include "ui/panels/passing_note.h"

#include "ui/panels/popup.h"
#include "ui/theme/theme.h"

#include <QLabel>
#include <QPointer>
#include <QTimer>

static QPointer<QWidget> below;

void keepClear(QWidget *widget) { below = widget; }

static QPointer<QLabel> last;

void endPassing() { delete last; }

void sayInPassing(const QString &text, Passing kind)
{
    endPassing();
    const bool isFault = kind == Passing::Fault;
    auto *window = Popup::applicationWindow();
    if (!window)
        return;
    last = new QLabel(text, window);
    setLook(last, isFault ? "passingFault" : "passing");
    last->setWordWrap(last->sizeHint().width() > window->width() / 2);
    last->setAttribute(Qt::WA_TransparentForMouseEvents);
    last->adjustSize();
    // Beside the buttons of most screens, above what has to be answered.
    const int taken = below && below->isVisible() ? below->height() : 0;
    last->move(Theme::size(16), window->height() - taken - last->height() - Theme::size(16));
    last->show();
    if (kind != Passing::Underway)
        QTimer::singleShot(isFault ? 8000 : 4000, last, &QObject::deleteLater);
}
