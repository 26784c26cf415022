#pragma once

#include "ui/theme/theme.h"

#include <QIcon>

// An icon by what it stands for at the hotel, such as "arrival" or "bill". It takes its colour from the state of its
// button: muted at rest, accent under the pointer and while on, grey while disabled.
QIcon icon(const char *name);
// The same glyph in one colour, for icons on an accent surface or with a meaning of their own.
QIcon icon(const char *name, Theme::Colour);
// A small square of a colour that comes from data, such as a room status.
QIcon swatch(const QColor &);

// All names that icon() knows.
QList<QByteArray> iconNames();
