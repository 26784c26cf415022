#include "base/language.h"

#include "base/locale_files.h"

#include <QHash>
#include <QJsonArray>
#include <QJsonDocument>
#include <QLocale>

namespace {

QString currentLocale;

// The texts of the current locale, read when the first one is asked for.
class Table
{
public:
    explicit Table(QString (*fileName)(const QString &locale))
        : fileName(fileName)
    {}

    QString text(const QString &key) { return read().value(key, key); }
    bool has(const QString &key) { return read().contains(key); }
    QVariantList list(const QString &key)
    {
        return QJsonDocument::fromJson(read().value(key).toUtf8()).array().toVariantList();
    }
    void forget() { texts.clear(); }

private:
    QString (*fileName)(const QString &locale);
    QHash<QString, QString> texts;

    const QHash<QString, QString> &read()
    {
        if (texts.isEmpty()) {
            for (const QString &locale : preferredLocales())
                for (const LocaleText &text : LocaleFiles::texts(fileName(locale)))
                    if (!texts.contains(text.key))
                        texts.insert(text.key, text.text);
        }
        return texts;
    }
    // Where a language lacks a text, the nearest other one helps out.
    static QStringList preferredLocales()
    {
        const QString locale = Language::locale();
        const bool chinese = locale.startsWith("zh");
        QStringList locales{locale, chinese ? "zh_CN" : "en_US", chinese ? "en_US" : "zh_CN"};
        locales.removeDuplicates();
        return locales;
    }
};

Table &fullTable()
{
    static Table table([](const QString &locale) {
        for (const Locale &known : LocaleFiles::locales())
            if (known.code == locale)
                return known.path;
        return QString(locale + ".xml");
    });
    return table;
}

Table &basicTable()
{
    static Table table([](const QString &locale) { return QString(locale + "_local.xml"); });
    return table;
}

} // namespace

QString Language::text(const QString &key)
{
    const QLatin1String basic("basic:");
    return key.startsWith(basic) ? BasicLanguage::text(key.mid(basic.size())) : fullTable().text(key);
}
bool Language::has(const QString &key) { return fullTable().has(key); }
QVariantList Language::list(const QString &key) { return fullTable().list(key); }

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
    fullTable().forget();
    basicTable().forget();
    QLocale::setDefault(QLocale(locale())); // month and day names of calendars
    Q_EMIT object()->changed();
}

Language *Language::object()
{
    static Language language;
    return &language;
}

QString BasicLanguage::text(const QString &key) { return basicTable().text(key); }
bool BasicLanguage::has(const QString &key) { return basicTable().has(key); }
QVariantList BasicLanguage::list(const QString &key) { return basicTable().list(key); }

bool LanguageUtil::isChinese() { return Language::locale() == QLatin1String("zh_CN"); }
QByteArray LanguageUtil::descriptField() { return isChinese() ? "descript" : "descriptEn"; }
QString LanguageUtil::getLocalString() { return Language::locale(); }

QString LanguageUtil::fillMessage(QString message, const QStringList &arguments)
{
    for (qsizetype i = 0; i < arguments.size(); ++i)
        message.replace('{' + QString::number(i) + '}', arguments[i]);
    return message;
}
