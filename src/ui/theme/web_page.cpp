#include "ui/theme/web_page.h"

#include <QDesktopServices>
#include <QUrl>

void openWebPage(const QString &address)
{
    const QUrl url(address.trimmed(), QUrl::StrictMode);
    if (url.scheme() == u"http" || url.scheme() == u"https")
        QDesktopServices::openUrl(url);
}
