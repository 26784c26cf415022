#pragma once

#include <QString>

// Opens a page in the browser. Addresses may come from outside, so nothing opens but http and https.
void openWebPage(const QString &address);
