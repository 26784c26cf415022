#include "ui/theme/texts.h"

#include "base/text/language.h"

#include <QAbstractButton>

void callNowAndOnLanguageChange(QObject *owner, std::function<void()> show)
{
    show();
    QObject::connect(Language::instance(), &Language::textsChanged, owner, std::move(show));
}

// Sets a property to `textForKey(key)`, now and after each change of the language. The widget stores the key in another
// property, so that a later call only has to replace it.
static void showTextForKey(QObject *widget, const char *property, const QByteArray &keyProperty, const QString &key,
                           const std::function<QString(const QString &key)> &textForKey)
{
    const bool isAlreadyConnected = widget->property(keyProperty).isValid();
    widget->setProperty(keyProperty, key);
    const auto updateText = [=] {
        widget->setProperty(property, textForKey(widget->property(keyProperty).toString()));
    };
    if (isAlreadyConnected)
        updateText();
    else
        callNowAndOnLanguageChange(widget, updateText);
}

void setTranslatedProperty(QObject *widget, const char *property, const QString &key)
{
    const auto textForKey = [](const QString &storedKey) { return Language::text(storedKey); };
    showTextForKey(widget, property, QByteArray("key_") + property, key, textForKey);
}

void setText(QObject *widget, const QString &key)
{
    const bool hasTitle = widget->metaObject()->indexOfProperty("title") >= 0;
    setTranslatedProperty(widget, hasTitle ? "title" : "text", key);
}

QString captionWithoutColon(const QString &key)
{
    auto text = Language::text(key).trimmed();
    while (text.endsWith(u':') || text.endsWith(u'：'))
        text.chop(1);
    return text;
}

void setCaption(QObject *label, const QString &key)
{
    showTextForKey(label, "text", "key_caption", key, captionWithoutColon);
}

void setPlaceholder(QObject *field, const QString &key) { setTranslatedProperty(field, "placeholderText", key); }

void setTip(QObject *widget, const QString &key)
{
    setTranslatedProperty(widget, "toolTip", key);
    // Screen readers announce a button that has only an icon by this name.
    if (const auto *button = qobject_cast<QAbstractButton *>(widget); button && button->text().isEmpty())
        setTranslatedProperty(widget, "accessibleName", key);
}
