#include "base/text/language.h"

#include "base/date_utils.h"
#include "base/text/locale_files.h"

#include <QCoreApplication>
#include <QHash>
#include <QJsonArray>
#include <QJsonDocument>
#include <QLibraryInfo>
#include <QLocale>
#include <QTranslator>

namespace {

const QString startupTextKeyPrefix = "basic:"; // for the texts of BasicLanguage
QString currentLocale;

// The texts of one kind of locale file. Each language is loaded when its first text is needed.
class MultilingualTextTable
{
public:
    explicit MultilingualTextTable(QString (*fileName)(const QString &locale))
        : fileName(fileName)
    {}

    // Returns a null text if no language has the key.
    QString text(const QString &key, const QString &locale = Language::locale())
    {
        // If a language lacks the text, another one provides it: zh_CN comes next after zh_TW, and en_US after ko_KR.
        const bool isChinese = locale.startsWith("zh");
        const QString secondChoice = isChinese ? "zh_CN" : "en_US";
        const QString thirdChoice = isChinese ? "en_US" : "zh_CN";
        for (const QString &source : {locale, secondChoice, thirdChoice})
            if (const auto &localeTexts = textsForLocale(source); localeTexts.contains(key))
                return localeTexts[key];
        return {};
    }
    void clear() { textsByLocale.clear(); }

private:
    QString (*fileName)(const QString &locale);
    QHash<QString, QHash<QString, QString>> textsByLocale;

    const QHash<QString, QString> &textsForLocale(const QString &locale)
    {
        if (const auto loadedTexts = textsByLocale.constFind(locale); loadedTexts != textsByLocale.cend())
            return *loadedTexts;
        auto &texts = textsByLocale[locale];
        for (const LocaleText &text : LocaleFiles::texts(fileName(locale)))
            texts.insert(text.key, text.text);
        // The date formats of the current language are texts, too. They take effect when its texts are loaded.
        const bool definesDateFormats = locale == Language::locale() && !texts.value("dateformat").isEmpty();
        if (definesDateFormats) {
            DateUtils::dateformat = texts["dateformat"];
            DateUtils::weekformat = texts["weekformat"];
        }
        return texts;
    }
};

MultilingualTextTable &mainTextTable()
{
    static MultilingualTextTable table([](const QString &locale) {
        for (const Locale &known : LocaleFiles::locales())
            if (known.code == locale)
                return known.path;
        return QString(locale + ".xml");
    });
    return table;
}

MultilingualTextTable &startupTextTable()
{
    static MultilingualTextTable table([](const QString &locale) { return QString(locale + "_local.xml"); });
    return table;
}

MultilingualTextTable &textTableOfKey(const QString &key)
{
    return key.startsWith(startupTextKeyPrefix) ? startupTextTable() : mainTextTable();
}
QString removeStartupKeyPrefix(const QString &key)
{
    return key.startsWith(startupTextKeyPrefix) ? key.mid(startupTextKeyPrefix.size()) : key;
}

// Many functions accept either a text or its key. Returns false if the argument can only be a text, such as
// "Two words".
bool canBeTextKey(const QString &key)
{
    const auto isPartOfKey = [](QChar letter) {
        return letter == u'_' || (letter.unicode() < 128 && letter.isLetterOrNumber());
    };
    const auto name = removeStartupKeyPrefix(key);
    return !name.isEmpty() && !name[0].isDigit() && std::all_of(name.begin(), name.end(), isPartOfKey);
}

// Logs a missing text once. Only keys begin with a lower-case letter; anything else is a text that is already
// translated.
void logMissingText(const QString &key)
{
    static QSet<QString> reportedKeys;
    const auto first = removeStartupKeyPrefix(key)[0];
    if (first < u'a' || first > u'z' || reportedKeys.contains(key))
        return;
    reportedKeys.insert(key);
    qWarning("There is no text named %s.", qUtf8Printable(key));
}

QString textOfListItem(const QString &listKey, int index)
{
    const auto listItem = Language::itemsOfListText(listKey).value(index);
    const auto codeWithDescriptions = listItem.toMap();
    if (codeWithDescriptions.isEmpty()) // the item is a plain text
        return listItem.toString();
    return codeWithDescriptions.value(LanguageUtil::descriptField(), codeWithDescriptions["label"]).toString();
}

} // namespace

QString Language::text(const QString &key)
{
    const auto bracket = key.indexOf(u'[');
    const bool isListItem = bracket > 0 && key.endsWith(u']') && hasText(key.first(bracket)); // "sizes[1]"
    if (isListItem) {
        const auto index = key.mid(bracket + 1).chopped(1);
        return textOfListItem(key.first(bracket), index.toInt());
    }
    if (!canBeTextKey(key))
        return key;
    const QString text = textTableOfKey(key).text(removeStartupKeyPrefix(key));
    if (text.isNull())
        logMissingText(key);
    return text.isNull() ? key : text;
}

bool Language::hasText(const QString &key) { return !textTableOfKey(key).text(removeStartupKeyPrefix(key)).isNull(); }

QVariantList Language::itemsOfListText(const QString &key)
{
    return QJsonDocument::fromJson(text(key).toUtf8()).array().toVariantList();
}

QStringList Language::textInAllLanguages(const QString &key)
{
    QStringList translatedTexts;
    for (const Locale &locale : LocaleFiles::locales())
        translatedTexts << textTableOfKey(key).text(removeStartupKeyPrefix(key), locale.code);
    translatedTexts.removeDuplicates();
    return translatedTexts;
}

QString Language::infoAlert() { return BasicLanguage::text("info_alert"); }
QString Language::warningAlert() { return BasicLanguage::text("warning_alert"); }
QString Language::closeLabel() { return BasicLanguage::text("close_label"); }
QString Language::addLabel() { return BasicLanguage::text("add_label"); }
QString Language::backLabel() { return BasicLanguage::text("back_label"); }
QString Language::modifyLabel() { return BasicLanguage::text("modify_label"); }
QString Language::deleteLabel() { return BasicLanguage::text("delete_label"); }
QString Language::quitLabel() { return BasicLanguage::text("quit_label"); }

QString Language::locale() { return currentLocale.isEmpty() ? QStringLiteral("zh_CN") : currentLocale; }

void Language::setLocale(const QString &code)
{
    currentLocale = code;
    mainTextTable().clear();
    startupTextTable().clear();
    QLocale::setDefault(QLocale(locale())); // month and day names of calendars
    static QTranslator qtTranslator;        // menus of text fields, file dialogs
    QCoreApplication::removeTranslator(&qtTranslator);
    if (qtTranslator.load(QLocale(), "qtbase", "_", QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        QCoreApplication::installTranslator(&qtTranslator);
    Q_EMIT instance()->textsChanged();
}

Language *Language::instance()
{
    static Language language;
    return &language;
}

QString BasicLanguage::text(const QString &key) { return Language::text(startupTextKeyPrefix + key); }
QVariantList BasicLanguage::itemsOfListText(const QString &key)
{
    return Language::itemsOfListText(startupTextKeyPrefix + key);
}

bool LanguageUtil::isChinese() { return Language::locale() == QLatin1String("zh_CN"); }
QByteArray LanguageUtil::descriptField() { return Language::locale().startsWith("zh") ? "descript" : "descriptEn"; }

QString LanguageUtil::selectPluralForm(const QString &message, const QString &count)
{
    const auto separator = message.indexOf(u'|');
    const bool hasPluralForm = separator >= 0 && message.indexOf("{0}", separator) >= 0; // "1 room|{0} rooms"
    if (!hasPluralForm)
        return message;
    return count == u"1" ? message.left(separator) : message.mid(separator + 1);
}

QString LanguageUtil::fillPlaceholders(QString message, const QStringList &arguments)
{
    qsizetype start = message.indexOf(u'{');
    while (start >= 0) {
        const auto end = message.indexOf(u'}', start);
        if (end < 0)
            break;
        bool isNumber;
        const auto argumentIndex = QStringView(message).mid(start + 1, end - start - 1).toInt(&isNumber);
        qsizetype continueAt = start + 1;
        const bool hasArgument = isNumber && argumentIndex >= 0 && argumentIndex < arguments.size();
        if (hasArgument) {
            message.replace(start, end - start + 1, arguments[argumentIndex]);
            // Skips the inserted value, because a value such as a guest's name may itself contain "{0}".
            continueAt = start + arguments[argumentIndex].size();
        }
        start = message.indexOf(u'{', continueAt);
    }
    return message;
}
