#include "hotel/texts/screen_texts.h"

#include "hotel/texts/language_service.h"
#include "local/language_util.h"
#include "remote/call_context.h"

QVariantList ScreenTexts::listTranslationRows()
{
    QVariantList rows;
    QHash<QString, QHash<QString, QString>> texts; // by language and key
    const auto languages = LanguageUtil::getLocales();
    for (const auto &language : languages)
        for (const auto &text : LocaleFiles::texts(language.path)) {
            texts[language.code][text.key] = text.text;
            const bool isFirstLanguage = language.code == languages.first().code;
            if (isFirstLanguage) // all languages have the same keys, so one row for each key is enough
                rows << QVariantMap{
                    {"name", text.key},
                    {"parent", text.parent},
                    {"parentValue", Language::hasText(text.parent) ? Language::text(text.parent) : QString()},
                    {"type", text.type},
                    {"editable", text.editable}};
        }
    for (auto &row : rows) {
        auto textRow = row.toMap();
        for (const auto &language : languages)
            textRow[language.code] = texts[language.code][textRow["name"].toString()];
        row = textRow;
    }
    return rows;
}

QVariantList ScreenTexts::find(const QVariantList &texts, const QString &searchText)
{
    if (searchText.isEmpty())
        return texts;
    QStringList languages;
    for (const auto &language : LanguageUtil::getLocales())
        languages << language.code;
    const auto matchesInAnyLanguage = [&](const QVariant &text, const auto &matches) {
        const auto row = text.toMap();
        return std::any_of(languages.begin(), languages.end(),
                           [&](const QString &language) { return matches(row[language].toString()); });
    };
    const auto isSearchText = [&](const QString &wording) { return wording == searchText; };
    const auto containsSearchText = [&](const QString &wording) {
        return wording.contains(searchText, Qt::CaseInsensitive);
    };
    const auto heading = std::find_if(texts.begin(), texts.end(),
                                      [&](const QVariant &text) { return matchesInAnyLanguage(text, isSearchText); });
    const auto headingKey = heading == texts.end() ? QVariant() : heading->toMap()["name"];
    QVariantList found;
    for (const auto &text : texts) {
        const bool isUnderHeading = headingKey.isValid() && text.toMap()["parent"] == headingKey;
        if (isUnderHeading || matchesInAnyLanguage(text, containsSearchText))
            found << text;
    }
    return found;
}

bool ScreenTexts::saveTranslationsToLocaleFiles(const QVariantMap &text, const QVariantMap &previous)
{
    const auto key = text["name"].toString();
    for (const auto &language : LanguageUtil::getLocales()) {
        const auto &translation = text[language.code];
        if (translation == previous[language.code])
            continue;
        const bool isSaved = LanguageUtil::saveLocale(language.code, key, translation.toString());
        if (!isSaved)
            return false;
    }
    PropertiesLanDto change;
    change.key = key;
    change.descript = text["zh_CN"].toString();
    change.descriptEn = text["en_US"].toString();
    // The local files are already saved, so no action has to wait for the following request or show its failure.
    const ActionCallScope noActionScope(nullptr);
    PropertiesLoaderFacadeService::compareAndStoreXmlLanguages(change, {});
    return true;
}
