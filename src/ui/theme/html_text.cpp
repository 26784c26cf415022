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

// Returns a transparent picture for each file. If this returned nothing, Qt would load the file itself.
QVariant HtmlText::loadResource(int, const QUrl &)
{
    QPixmap transparentPixel(1, 1);
    transparentPixel.fill(Qt::transparent);
    return transparentPixel;
}
