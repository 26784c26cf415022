#pragma once

#include <QUrl>

// Addresses may come from outside, so nothing opens but http and https; "www." will do.
QUrl parseWebAddress(const QString &address);
// Opens it in the browser, if there is one.
void openWebPage(const QString &address);
