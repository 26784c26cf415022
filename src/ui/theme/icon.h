#pragma once

#include "ui/theme/theme.h"

#include <QIcon>

// Returns the icon with this name, such as "arrival" or "bill". Its colour depends on the state of its button: normally
// muted, the accent colour if the button is checked or under the mouse, and grey if it is disabled.
QIcon icon(const char *name);
// Returns the icon in a fixed colour. For icons on a coloured background, or whose colour has a meaning, such as a
// warning.
QIcon icon(const char *name, Theme::Colour);
// Returns an icon that is a small square in this colour. For colours that are part of the data, such as that of a room
// status.
QIcon createColourSquareIcon(const QColor &);

QList<QByteArray> iconNames();
