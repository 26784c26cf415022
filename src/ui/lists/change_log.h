#pragma once

#include "base/callback.h"
#include "ui/grids/record_model.h"

// The history of a record: a list of its changes, with their time and the user who made them.
namespace ChangeLog {

QList<GridColumn> columns();
// Fetches the changes of a record, to show them in a list of the screen. `entity` is the record's type, such as
// "GuestInfo".
void load(const QString &entity, const QString &id, const Callback<QVariantList> &rows);
// Opens a window with the changes of the record.
void open(const QString &entity, const QString &id);

} // namespace ChangeLog
