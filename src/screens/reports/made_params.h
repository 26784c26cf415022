#pragma once

#include "screens/reports/param_dialog.h"

// Dialogs whose fields follow from the definition of their report.
namespace Params {

// Asks for what a definition lists, by kinds of fields that it names.
ParamSpec promptSpec(const ReportParams &data);
// For a report whose data the server takes from elsewhere: where that is stands in the definition.
ParamSpec remoteSpec(const ReportParams &data);
// The hours of a shift that the user closed.
ParamSpec closedShiftSpec(const ReportParams &data);
ParamSpec cardProductionSpec(const ReportParams &data);

} // namespace Params
