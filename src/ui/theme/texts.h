#pragma once

#include <QObject>
#include <functional>

// These functions set texts by their language key. If the user changes the language, the widget shows its text in the
// new language immediately:
//     setText(button, "save");
//     setText(button, "basic:login");     // a text that is available before the login

// Sets the text of a button, label or action, or the title of a group or menu.
void setText(QObject *widget, const QString &key);
// Returns the text without a colon at its end. Many texts have one, but captions are shown without it.
QString captionWithoutColon(const QString &key);
void setCaption(QObject *label, const QString &key); // like setText(), but without the colon
void setPlaceholder(QObject *field, const QString &key);
void setTip(QObject *widget, const QString &key);
// Sets any other text property of the widget.
void setTranslatedProperty(QObject *widget, const char *property, const QString &key);

// Calls `show` now, and again after each change of the language, as long as the owner exists. For texts that consist of
// several parts, or that a widget paints itself.
void callNowAndOnLanguageChange(QObject *owner, std::function<void()> show);
