#pragma once

#include "ui/forms/field_table.h"

// Files that users have attached to a stay, a company or another record. `ownerType` is the record's type, such as
// "MASTER" for a stay, and `ownerId` the record's id.
namespace AttachedFiles {

void list(const QString &ownerType, Num ownerId, const Callback<QVariantList> &files);
// Creates the field in which the user selects a local file for add().
FormField createFilePathField();
// `added` receives the id of the file.
void add(const QString &ownerType, Num ownerId, const QString &path, const Callback<Num> &added);
void remove(const QVariant &file, const Callback<> &removed);
// Asks the user where to save the file.
void download(const QVariant &file);

// Opens a window in which the user can add and remove files. `countChanged` receives the new number of files whenever
// it changes.
void openWindow(const QString &ownerType, Num ownerId, const Callback<int> &countChanged);

} // namespace AttachedFiles
