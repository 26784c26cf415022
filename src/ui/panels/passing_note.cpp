#include "ui/panels/passing_note.h"

#include "ui/panels/popup.h"
#include "ui/theme/theme.h"

#include <QLabel>
#include <QPointer>
#include <QTimer>

void sayInPassing(const QString &text)
{
    static QPointer<QLabel> last;
    delete last;
    auto *window = Popup::applicationWindow();
    if (!window)
        return;
    last = new QLabel(text, window);
    setLook(last, "passing");
    last->setAttribute(Qt::WA_TransparentForMouseEvents);
    last->adjustSize();
    // Beside the buttons of most screens, above what has to be answered.
    last->move(Theme::size(16), window->height() - last->height() - Theme::size(64));
    last->show();
    QTimer::singleShot(4000, last, &QObject::deleteLater);
}
