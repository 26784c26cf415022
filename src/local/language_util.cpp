#include "local/language_util.h"

#include "local/resource_util.h"
#include "local/store/database.h"
#include "local/store/key_value_store.h"
#include "local/store/storage.h"

#include <QRegularExpression>
#include <QUrl>

static const auto languageSettingKey = QStringLiteral("language");

void LanguageUtil::initLocale()
{
    // Locale files that the server has delivered take precedence over the built-in ones.
    LocaleFiles::setWorkstationPathResolver(
        [](const QString &name) { return ResourceUtil::getInstance().downloadedFilePath(name); });
    QString code = EncryptedLocalStoreUtil::getItem(languageSettingKey);
    if (code.isEmpty()) {
        code = QStringLiteral("zh_CN");
        EncryptedLocalStoreUtil::setItem(languageSettingKey, code);
    }
    Language::setLocale(code);
}

void LanguageUtil::loadHotelTexts(const QString &hotelCode)
{
    static QString loadedFolder;
    const auto code = QString::fromLatin1(QUrl::toPercentEncoding(hotelCode));
    const QString hotelFolder = storageFolder() + "/assets/hotel_" + code + '/';
    if (loadedFolder == hotelFolder)
        return;
    loadedFolder = hotelFolder;
    LocaleFiles::setHotelPathResolver([hotelFolder](const QString &name) { return hotelFolder + name; });
    Language::setLocale(Language::locale()); // reads the texts again, with those of the hotel
}

void LanguageUtil::changeLocale(const QString &code)
{
    if (code == Language::locale())
        return;
    EncryptedLocalStoreUtil::setItem(languageSettingKey, code);
    Language::setLocale(code);
}

QString LanguageUtil::localizedName(const QString &chinese, const QString &english)
{
    const bool isAnyChinese = Language::locale().startsWith("zh"); // isChinese() is only true for Simplified Chinese
    const auto &preferred = isAnyChinese ? chinese : english;
    const auto &other = isAnyChinese ? english : chinese;
    return preferred.isEmpty() ? other : preferred;
}

QList<Locale> LanguageUtil::getLocales() { return LocaleFiles::locales(); }

std::optional<Locale> LanguageUtil::getLocale(const QString &code)
{
    for (const Locale &locale : LocaleFiles::locales())
        if (locale.code == code)
            return locale;
    return std::nullopt;
}

// Saves several texts of one language.
bool LanguageUtil::saveLocales(const QString &code, const QList<std::pair<QString, QString>> &texts)
{
    const auto locale = getLocale(code);
    if (!locale || !LocaleFiles::save(locale->path, texts))
        return false;
    if (code == Language::locale())
        Language::setLocale(code); // displays the new texts
    return true;
}

bool LanguageUtil::saveLocale(const QString &code, const QString &key, const QString &text)
{
    return saveLocales(code, {{key, text}});
}

// Returns the translations of the hotel's texts by their Chinese text, or by "qualifier:text".
static QHash<QString, QString> loadTranslations(const QString &language)
{
    QHash<QString, QString> translations;
    // The hotel's texts are in Simplified Chinese. The table has a column with translations for each other language of
    // the program.
    const bool hasColumnWithTranslations = !LanguageUtil::isChinese() && LanguageUtil::getLocale(language).has_value();
    if (!hasColumnWithTranslations)
        return translations;
    // If the table doesn't exist, there are no translations, and the error isn't reported.
    Database::getInstance().runStatementsUntilError([&] {
        const QString sql = "SELECT flag, zh_CN, %1 AS translation FROM locale";
        for (const QVariantMap &row : Database::getInstance().queryRows(sql.arg(language))) {
            const QString qualifier = row["flag"].toString().trimmed(), text = row["zh_CN"].toString();
            const QString key = qualifier.isEmpty() ? text : qualifier + ':' + text;
            translations[key] = row["translation"].toString();
        }
    });
    return translations;
}

// Translates a text that the hotel has entered, such as a description.
QString LocaleUtil::getString(const QString &text, const QString &qualifier, const QStringList &arguments)
{
    static QString language;
    static QHash<QString, QString> translations;
    if (language != Language::locale()) {
        language = Language::locale();
        translations = loadTranslations(language);
    }
    // Texts are looked up by their Chinese characters alone.
    static const QRegularExpression notChinese("[^\\x{4e00}-\\x{9fa5}]");
    const QString chinese = QString(text).remove(notChinese);
    const QString unqualifiedTranslation = translations.value(chinese, text); // the text itself if there is none
    const QString translation = translations.value(qualifier + ':' + chinese, unqualifiedTranslation);
    return LanguageUtil::fillPlaceholders(translation, arguments);
}
