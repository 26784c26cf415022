#pragma once

#include <QObject>
#include <functional>

class QStandardItemModel;

// Widgets keep the key of their text and follow a change of language at once:
//     setText(button, "save");
//     setText(button, "basic:login");     // a start-up text
// The text goes where the widget shows one: the caption of a button, label or action, the title of a group or menu.
void setText(QObject *widget, const QString &key);
// Beside a field or above a column: some texts end with a colon, some don't.
QString captionText(const QString &key);
void setCaption(QObject *label, const QString &key);
void setPlaceholder(QObject *field, const QString &key);
void setTip(QObject *widget, const QString &key);
void setTitle(QObject *window, const QString &key);
// Any other property of the widget that is a text.
void setTextProperty(QObject *widget, const char *property, const QString &key);

// The column heads of a table, from the first column on.
void setColumnHeaders(QStandardItemModel *table, const QStringList &keys);

// Runs `show` now and after each change of language, as long as the owner lives. For texts that are put together.
void followLanguage(QObject *owner, std::function<void()> show);
