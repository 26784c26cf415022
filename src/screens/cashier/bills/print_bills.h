#pragma once

#include "device/commands.h"

struct BillView;

// The data for printing a bill. The scene says in which situation the bill is printed. The hotel defines which bill
// types are offered for each scene, and the user selects one of them.
struct BillPrintRequest
{
    QString sceneCode; // "RECEPT" registration form, "RESRV" reservation, "FO_BILL", "AR_BILL", "GROUP_BILL"
    QString billDataId;
    QVariantMap parameters{}; // "isAutoPrint" = "T" prints without a dialog
    QString listMetaCode{}, filterSql{};
};

namespace BillPrintWndPM {
// Asks for the bill type, language and copies. The last choice on this workstation is preselected.
void printBill(const BillPrintRequest &request);
} // namespace BillPrintWndPM

namespace BillUtil {
// Sends the bill to the device gateway, which prints it.
void print(const BillOrReportRequest &bill, int copies = 1);
void openViewer(const BillView &bill);
} // namespace BillUtil
