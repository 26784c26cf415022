#pragma once

#include "base/record.h"

#include <functional>

// A language that the program speaks, as "Language.xml" lists it.
struct Locale : Record
{
    Q_GADGET
    FIELD(QString, label) // its own name, as the language picker shows it
    FIELD(QString, code)  // "zh_CN"
    FIELD(QString, path)  // the file with its texts
};

// One text of a locale file, with what the language editor shows beside it.
struct LocaleText : Record
{
    Q_GADGET
    FIELD(QString, key)
    FIELD(QString, text)
    FIELD(QString, parent)
    FIELD(QString, type)
    FIELD(bool, editable, true)
};

// The program carries a locale file of every kind. A workstation may have own files of the same names, delivered by the
// hotel's server or changed in the language editor; their texts win.
namespace LocaleFiles {

// Answers where the workstation keeps its own file of a name, whether it exists or not.
void setWorkstationPathResolver(std::function<QString(const QString &name)> path);
// The same for the hotel that is served, whose wording wins over all. What is written belongs to it.
void setHotelPathResolver(std::function<QString(const QString &name)> path);

QList<Locale> locales();

// The texts of a file in its order, without surrounding blanks. A damaged file counts as missing.
QList<LocaleText> texts(const QString &name);

// Writes texts into the hotel's file, or into the workstation's own while no hotel is served. A file is replaced whole
// or stays as it was.
bool save(const QString &name, const QList<std::pair<QString, QString>> &texts);

} // namespace LocaleFiles
