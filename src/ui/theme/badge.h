#pragma once

#include <QString>

class QWidget;

// Shows a small number at the upper right corner of a button or tab, for example the number of new messages. If it is
// less than one, nothing is shown.
void setBadgeCount(QWidget *button, double count); // fractions are ignored
// Returns "7" or "99+", or an empty text for a count below one.
QString badgeText(double count);
