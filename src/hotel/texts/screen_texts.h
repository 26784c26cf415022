#pragma once

#include <QVariant>

// The texts on screen, each in all languages that this workstation has, for whoever words them anew. A row is a map:
// "name" is the key, "parent" that of the heading, "parentValue" its text, "editable" and "type" are marks of the text,
// and each language has its text under its code.
namespace ScreenTexts {
QVariantList all();
// Those that contain what was typed, and all below a heading that reads so.
QVariantList find(const QVariantList &texts, const QString &typed);
// Writes what was changed, and tells the server. False when a file can't be written.
bool save(const QVariantMap &text, const QVariantMap &before);
} // namespace ScreenTexts
