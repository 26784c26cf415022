#include "ui/theme/html_text.h"

#include "ui/theme/theme.h"

#include <QPixmap>

HtmlText::HtmlText(const QString &html, const QFont &font, int width)
{
    setDefaultFont(font);
    setDocumentMargin(Theme::size(4));
    setHtml(html);
    setTextWidth(width);
}

// Qt opens the file by itself unless it gets a picture.
QVariant HtmlText::loadResource(int, const QUrl &)
{
    QPixmap nothing(1, 1);
    nothing.fill(Qt::transparent);
    return nothing;
}
