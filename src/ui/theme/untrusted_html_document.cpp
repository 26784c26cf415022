#include "ui/theme/untrusted_html_document.h"

#include "ui/theme/theme.h"

#include <QPixmap>

UntrustedHtmlDocument::UntrustedHtmlDocument(const QString &html, const QFont &font, int width)
{
    setDefaultFont(font);
    setDocumentMargin(margin());
    setHtml(html);
    setTextWidth(width);
}

int UntrustedHtmlDocument::margin() { return Theme::size(4); }

// Returns a transparent picture for each file. If this returned nothing, Qt would load the file itself.
QVariant UntrustedHtmlDocument::loadResource(int, const QUrl &)
{
    QPixmap transparentPixel(1, 1);
    transparentPixel.fill(Qt::transparent);
    return transparentPixel;
}
