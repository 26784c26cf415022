#pragma once

#include "ui/forms/field_table.h"

// The files that are kept with a stay, a company or another record, named by what it is: "MASTER".
namespace AttachedFiles {

void list(const QString &kind, Num id, const Callback<QVariantList> &files);
// A file of this workstation, for `add`.
FormField filePathField();
void add(const QString &kind, Num id, const QString &path, const Callback<Num> &added);
void remove(const QVariant &file, const Callback<> &removed);
void download(const QVariant &file);

// In a window, which hears how many there are after each change.
void openWindow(const QString &kind, Num id, const Callback<int> &counted);

} // namespace AttachedFiles
