#pragma once

#include <QUrl>

// Returns the URL of a web page, or an invalid one if the address isn't http or https. The address may come from an
// untrusted source, so it must not open local files, for example. "www.example.com" without "http://" is accepted.
QUrl parseHttpUrl(const QString &address);
void openWebPage(const QString &address);
