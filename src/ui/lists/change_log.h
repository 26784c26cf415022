#pragma once

#include "base/callback.h"
#include "ui/grids/record_model.h"

// What was changed in a record, when and by whom.
namespace ChangeLog {

QList<GridColumn> columns();
void load(const QString &entity, const QString &id, const Callback<QVariantList> &rows);
// In a window.
void open(const QString &entity, const QString &id);

} // namespace ChangeLog
