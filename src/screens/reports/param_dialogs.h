#pragma once

#include "screens/reports/param_dialog.h"

// The dialogs that definitions of reports name.
namespace ReportDialogRegistry {
// By its name in a definition, in front of which may stand a path with dots. Nothing for a name that isn't there.
std::optional<ParamDialogSpec> lookup(const QString &name, const ReportParams &data);
QStringList names();
} // namespace ReportDialogRegistry
