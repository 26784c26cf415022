#pragma once

#include "base/record.h"

#include <functional>

// A language of the user interface, as listed in "Language.xml".
struct Locale : Record
{
    Q_GADGET
    FIELD(QString, label) // the language's own name, for the language picker
    FIELD(QString, code)  // "zh_CN"
    FIELD(QString, path)  // the file with its texts
};

// A text with its properties for the language editor.
struct LocaleText : Record
{
    Q_GADGET
    FIELD(QString, key)
    FIELD(QString, text)
    FIELD(QString, parent) // the group of the text, such as "system"
    FIELD(QString, type)   // only displayed in the language editor
    FIELD(bool, editable, true)
};

// All locale files are built into the program. A workstation may also have its own locale files, which the server
// delivers or the language editor saves. Their texts take precedence.
namespace LocaleFiles {

// Sets the function that returns the path of the workstation's own version of a locale file. The file needn't exist.
void setWorkstationPathResolver(std::function<QString(const QString &name)> resolver);
// Sets the same function for the current hotel's versions. Their texts take precedence over all others, and save()
// writes to them.
void setHotelPathResolver(std::function<QString(const QString &name)> resolver);

QList<Locale> locales();

// Returns the texts in the order of the file, without blanks at their ends. Ignores damaged files.
QList<LocaleText> texts(const QString &name);

// Saves texts in the current hotel's file, or in the workstation's file if there is no current hotel. If that fails,
// the old file remains unchanged.
bool save(const QString &name, const QList<std::pair<QString, QString>> &texts);

} // namespace LocaleFiles
