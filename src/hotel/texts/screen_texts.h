#pragma once

#include <QVariant>

// Lets the user edit the texts of the user interface. Each row is a map with the translations of one text, whose keys
// are the codes of the languages. "name" is the key of the text. Texts are grouped under headings: "parent" is the key
// of the heading, and "parentValue" its text.
namespace ScreenTexts {
QVariantList listTranslationRows();
// Returns the texts that contain `searchText`. If a heading is equal to `searchText`, all texts under it are returned,
// too.
QVariantList find(const QVariantList &texts, const QString &searchText);
// Saves the translations that differ from `previous` in the locale files, and notifies the server. Returns false if a
// file can't be written.
bool saveTranslationsToLocaleFiles(const QVariantMap &text, const QVariantMap &previous);
} // namespace ScreenTexts
