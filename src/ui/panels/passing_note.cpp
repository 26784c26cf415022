#include "ui/panels/passing_note.h"

#include "ui/panels/popup.h"
#include "ui/theme/theme.h"

#include <QLabel>
#include <QPointer>
#include <QTimer>

static QPointer<QWidget> below;

void keepClear(QWidget *widget) { below = widget; }

void sayInPassing(const QString &text, bool isFault)
{
    static QPointer<QLabel> last;
    delete last;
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
    QTimer::singleShot(isFault ? 8000 : 4000, last, &QObject::deleteLater);
}
