#pragma once

#include "ui/forms/field_table.h"

// Files that users have attached to a stay, a company or another record. `kind` is the record's type, such as "MASTER".
namespace AttachedFiles {

void list(const QString &kind, Num id, const Callback<QVariantList> &files);
// Creates the field in which the user selects a local file for add().
FormField createFilePathField();
void add(const QString &kind, Num id, const QString &path, const Callback<Num> &added);
void remove(const QVariant &file, const Callback<> &removed);
void download(const QVariant &file);

// Opens a window in which the user can add and remove files. `countChanged` receives the new number of files whenever
// it changes.
void openWindow(const QString &kind, Num id, const Callback<int> &countChanged);

} // namespace AttachedFiles
