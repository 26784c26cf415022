#pragma once

#include "screens/reports/param_dialog.h"

// These dialogs are created for each report, because their fields depend on its definition.
namespace Params {

// Contains a field for each parameter in the report's definition.
ParamDialogSpec dialogSpecFromDefinition(const ReportParamDescriptors &descriptors);
// Creates the dialog for a report whose data comes from another server. The report's definition contains the address of
// this server.
ParamDialogSpec externalReportDialogSpec(const ReportParamDescriptors &descriptors);
// Lets the user select one of their closed shifts. The report then covers the time of this shift.
ParamDialogSpec closedShiftDialogSpec(const ReportParamDescriptors &descriptors);
ParamDialogSpec memberCardRevenueDialogSpec(const ReportParamDescriptors &descriptors);

} // namespace Params
