#include "ui/theme/web_page.h"

#include <QDesktopServices>

QUrl parseHttpUrl(const QString &address)
{
    const auto text = address.trimmed();
    const QUrl url(text.startsWith(u"www.", Qt::CaseInsensitive) ? "http://" + text : text, QUrl::StrictMode);
    return url.scheme() == u"http" || url.scheme() == u"https" ? url : QUrl();
}

void openWebPage(const QString &address)
{
    if (const auto url = parseHttpUrl(address); url.isValid())
        QDesktopServices::openUrl(url);
}
