#pragma once

#include "screens/reports/param_dialog.h"

// Dialogs whose fields follow from the definition of their report.
namespace Params {

// Asks for what a definition lists, by kinds of fields that it names.
ParamDialogSpec promptSpec(const ReportParams &data);
// For a report whose data the server takes from elsewhere: where that is stands in the definition.
ParamDialogSpec remoteSpec(const ReportParams &data);
// The hours of a shift that the user closed.
ParamDialogSpec closedShiftSpec(const ReportParams &data);
ParamDialogSpec cardProductionSpec(const ReportParams &data);

} // namespace Params
