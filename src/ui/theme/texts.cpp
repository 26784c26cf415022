#include "ui/theme/texts.h"

#include "base/text/language.h"

#include <QAbstractButton>

void callNowAndOnLanguageChange(QObject *owner, std::function<void()> show)
{
    show();
    QObject::connect(Language::instance(), &Language::textsChanged, owner, std::move(show));
}

void setTranslatedProperty(QObject *widget, const char *property, const QString &key)
{
    const QByteArray keyProperty = QByteArray("key_") + property;
    const bool isAlreadyConnected = widget->property(keyProperty).isValid();
    widget->setProperty(keyProperty, key);
    const auto updateText = [=] {
        widget->setProperty(property, Language::text(widget->property(keyProperty).toString()));
    };
    if (isAlreadyConnected)
        updateText();
    else
        callNowAndOnLanguageChange(widget, updateText);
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
    const bool isAlreadyConnected = label->property("key_caption").isValid();
    label->setProperty("key_caption", key);
    const auto updateText = [=] {
        label->setProperty("text", captionWithoutColon(label->property("key_caption").toString()));
    };
    if (isAlreadyConnected)
        updateText();
    else
        callNowAndOnLanguageChange(label, updateText);
}

void setPlaceholder(QObject *field, const QString &key) { setTranslatedProperty(field, "placeholderText", key); }

void setTip(QObject *widget, const QString &key)
{
    setTranslatedProperty(widget, "toolTip", key);
    // Screen readers announce a button that has only an icon by this name.
    if (const auto *button = qobject_cast<QAbstractButton *>(widget); button && button->text().isEmpty())
        setTranslatedProperty(widget, "accessibleName", key);
}
