#pragma once

#include "base/text/language.h"
#include "base/text/locale_files.h"

// The language that this workstation was last used in, and its own locale files.
namespace LanguageUtil {

// Shows all texts in the stored language; at the start, and after locale files were replaced.
void initLocale();
void changeLocale(const QString &code);

// Hotels name things in Chinese and in English. Traditional Chinese takes the Chinese names, any other language the
// English ones, and the other name stands in for one that is missing.
QString localizedName(const QString &chinese, const QString &english);

QList<Locale> getLocales();
std::optional<Locale> getLocale(const QString &code);

// Each hotel that this workstation works for has its own wording.
void selectHotel(const QString &hotelCode);

// Writes texts of a language into its file and answers whether that worked. What is on screen follows at once.
bool saveLocales(const QString &code, const QList<std::pair<QString, QString>> &texts);
bool saveLocale(const QString &code, const QString &key, const QString &text);

} // namespace LanguageUtil

// Translates texts of the hotel's own from a table that the hotel may have put into the local database.
namespace LocaleUtil {

// A translation belongs to the Chinese characters of a text, and where a qualifier is given, first to those of that
// one.
QString getString(const QString &text, const QString &qualifier = {}, const QStringList &arguments = {});

} // namespace LocaleUtil
