#pragma once

#include "base/value.h"

#include <QObject>
#include <QVariant>

// Returns the texts of the user interface by their key, in the current language. The few texts for startup and login
// have their own table, BasicLanguage. Some keys exist in both tables with different texts.
class Language : public QObject
{
    Q_OBJECT

public:
    // Returns the text for a key. "basic:login" means the text "login" of BasicLanguage, and "sizes[1]" the second item
    // of the list "sizes". For an item with a code and a description, returns the description. Unknown keys are logged
    // and returned unchanged.
    static QString text(const QString &key);
    // Fills in the arguments like LanguageUtil::getMessage().
    template <class... T>
    static QString text(const QString &key, const T &...arguments);
    static bool hasText(const QString &key);
    // Returns the items of a text that contains a JSON list.
    static QVariantList itemsOfListText(const QString &key);
    // Returns the text in all languages. It can then be recognized in a server's reply, whatever language the server
    // uses.
    static QStringList textInAllLanguages(const QString &key);

    // Titles and button labels of dialogs, from BasicLanguage.
    static QString infoAlert();
    static QString warningAlert();
    static QString closeLabel();
    static QString addLabel();
    static QString backLabel();
    static QString modifyLabel();
    static QString deleteLabel();
    static QString quitLabel();

    // One of "zh_CN", "zh_TW", "en_US" and "ko_KR".
    static QString locale();
    // Reloads all texts, so it must also be called when their files have changed.
    static void setLocale(const QString &code);

    // connect(Language::instance(), &Language::textsChanged, this, ...)
    static Language *instance();

Q_SIGNALS:
    void textsChanged();
};

namespace BasicLanguage {
QString text(const QString &key);
QVariantList itemsOfListText(const QString &key);
} // namespace BasicLanguage

namespace LanguageUtil {

// Whether the language is Simplified Chinese.
bool isChinese();
// The field with a record's name: `descript` in Chinese, otherwise `descriptEn`.
QByteArray descriptField();

QString fillPlaceholders(QString message, const QStringList &arguments);
// Selects the singular or plural form of "1 room|{0} rooms". Texts without "|" have only one form.
QString selectPluralForm(const QString &message, const QString &count);

template <class T>
QString messageArgumentText(const T &value)
{
    if constexpr (std::is_convertible_v<T, QString>)
        return value;
    else if constexpr (std::is_floating_point_v<T>)
        return Num(value).toString();
    else if constexpr (std::is_arithmetic_v<T>)
        return QString::number(value);
    else
        return value.toString();
}

// Replaces {0}, {1} ... in a message by the arguments. The first argument selects the singular or plural form.
template <class... T>
QString getMessage(const QString &message, const T &...arguments)
{
    const QStringList texts{messageArgumentText(arguments)...};
    return fillPlaceholders(selectPluralForm(message, texts.value(0)), texts);
}

} // namespace LanguageUtil

template <class... T>
QString Language::text(const QString &key, const T &...arguments)
{
    return LanguageUtil::getMessage(text(key), arguments...);
}
