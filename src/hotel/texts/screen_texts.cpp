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
            if (language.code == languages.first().code)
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
    const auto hasMatch = [&](const QVariant &text, const auto &isMatch) {
        const auto row = text.toMap();
        return std::any_of(languages.begin(), languages.end(),
                           [&](const QString &language) { return isMatch(row[language].toString()); });
    };
    const auto heading = std::find_if(texts.begin(), texts.end(), [&](const QVariant &text) {
        return hasMatch(text, [&](const QString &wording) { return wording == searchText; });
    });
    const auto matchingHeading = heading == texts.end() ? QVariant() : heading->toMap()["name"];
    auto matches = texts;
    matches.removeIf([&](const QVariant &text) {
        return !(matchingHeading.isValid() && text.toMap()["parent"] == matchingHeading) &&
               !hasMatch(text,
                         [&](const QString &wording) { return wording.contains(searchText, Qt::CaseInsensitive); });
    });
    return matches;
}

bool ScreenTexts::saveTranslationsToLocaleFiles(const QVariantMap &text, const QVariantMap &previous)
{
    const auto key = text["name"].toString();
    for (const auto &language : LanguageUtil::getLocales())
        if (text[language.code] != previous[language.code] &&
            !LanguageUtil::saveLocale(language.code, key, text[language.code].toString()))
            return false;
    PropertiesLanDto change;
    change.key = key;
    change.descript = text["zh_CN"].toString();
    change.descriptEn = text["en_US"].toString();
    // The local files are already saved, so the result of this request is ignored.
    const ActionCallScope ignoreResult(nullptr);
    PropertiesLoaderFacadeService::compareAndStoreXmlLanguages(change, {});
    return true;
}
