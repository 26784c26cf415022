#pragma once

#include "base/text/language.h"
#include "base/text/locale_files.h"

// The language of this workstation, and the locale files with the texts of the user interface.
namespace LanguageUtil {

// Applies the language that is stored on this workstation. Must be called at startup, and again when locale files have
// been replaced.
void initLocale();
void changeLocale(const QString &code);

// Returns the name that fits the current language: the Chinese one for both kinds of Chinese, otherwise the English
// one. If that name is empty, returns the other.
QString localizedName(const QString &chinese, const QString &english);

QList<Locale> getLocales();
std::optional<Locale> getLocale(const QString &code);

// Loads the hotel's own texts. A workstation may serve several hotels, each with its own texts.
void loadHotelTexts(const QString &hotelCode);

// Saves texts of a language and returns whether that succeeded. If it is the current language, the user interface is
// updated immediately.
bool saveLocales(const QString &code, const QList<std::pair<QString, QString>> &texts);
bool saveLocale(const QString &code, const QString &key, const QString &text);

} // namespace LanguageUtil

// Translates texts that the hotel has entered, such as descriptions. The translations are in the table "locale" of the
// local database, if it exists.
namespace LocaleUtil {

// Looks up a translation by the Chinese characters in `text`, ignoring all other characters. If the same text has
// several translations, `qualifier` selects one of them. `arguments` replace the placeholders of the translation.
QString getString(const QString &text, const QString &qualifier = {}, const QStringList &arguments = {});

} // namespace LocaleUtil
