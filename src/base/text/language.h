#pragma once

#include "base/value.h"

#include <QObject>
#include <QVariant>

// Every text on screen has a key. The full table holds the texts of the current locale; BasicLanguage holds the few
// that the login form and the start need. Some keys occur in both with texts of their own.
class Language : public QObject
{
    Q_OBJECT

public:
    // "basic:login" reads the start-up text, "sizes[1]" an item of a list, which may be a code with its description. An
    // unknown key is answered itself, and told.
    static QString text(const QString &key);
    static bool hasText(const QString &key);
    // The items of a text that holds a list.
    static QVariantList list(const QString &key);
    // The text in every language: for answers and remarks that may have been written in another one.
    static QStringList translations(const QString &key);

    static QString infoAlert();
    static QString warningAlert();
    static QString closeLabel();
    static QString addLabel();
    static QString backLabel();
    static QString modifyLabel();
    static QString deleteLabel();
    static QString quitLabel();

    // "zh_CN", "zh_TW", "en_US" or "ko_KR".
    static QString locale();
    // Shows all texts in another language, or reads them again after their files changed.
    static void setLocale(const QString &code);

    // connect(Language::object(), &Language::changed, this, ...)
    static Language *instance();

Q_SIGNALS:
    void changed();
};

namespace BasicLanguage {
QString text(const QString &key);
QVariantList list(const QString &key);
} // namespace BasicLanguage

namespace LanguageUtil {

// Whether the language is Simplified Chinese.
bool isChinese();
// What records are shown by: `descript` in Chinese, `descriptEn` in any other language.
QByteArray descriptField();

QString fillPlaceholders(QString message, const QStringList &arguments);
// "1 room|{0} rooms" has a wording for one; languages that count alike have no "|".
QString selectPluralForm(const QString &message, const QString &count);

template <class T>
QString messageText(const T &value)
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

// Fills the places {0}, {1} ... of a message.
template <class... T>
QString getMessage(const QString &message, const T &...arguments)
{
    const QStringList texts{messageText(arguments)...};
    return fillPlaceholders(selectPluralForm(message, texts.value(0)), texts);
}

} // namespace LanguageUtil
