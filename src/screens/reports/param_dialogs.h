#pragma once

#include "screens/reports/param_dialog.h"

// Contains the parameter dialogs of all reports. A report's definition on the server refers to its dialog by name.
namespace ReportDialogRegistry {
// Returns the dialog with this name, or nothing if the name is unknown. The name may start with a path, such as
// "path.to.EditArAccountDialog".
std::optional<ParamDialogSpec> lookup(const QString &name, const ReportParamDescriptors &descriptors);
QStringList names();
} // namespace ReportDialogRegistry
