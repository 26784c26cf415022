#pragma once

#include <QString>

class QWidget;

// Shows a count at the upper right corner of a button or tab; nothing while it is below one.
void setBadgeCount(QWidget *button, double count);
// "7", "99+"; empty below one.
QString badgeText(double count);
