#include "ui/panels/passing_note.h"

#include "ui/panels/popup.h"
#include "ui/theme/theme.h"

#include <QLabel>
#include <QPointer>
#include <QTimer>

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
    last->move(Theme::size(16), window->height() - last->height() - Theme::size(64));
    last->show();
    QTimer::singleShot(isFault ? 8000 : 4000, last, &QObject::deleteLater);
}
