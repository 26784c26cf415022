#pragma once

#include "device/commands.h"

struct BillView;

// What a screen has to print, but for the kind of bill: the user chooses among those of the scene.
struct BillScene
{
    QString sceneCode; // "RECEPT" registration form, "RESRV" reservation, "FO_BILL", "AR_BILL", "GROUP_BILL"
    QString billDataId;
    QVariantMap parameters{}; // with "isAutoPrint" "T" nobody is asked
    QString listMetaCode{}, filterSql{};
};

namespace BillPrintWndPM {
// Asks which bill, in which language and how often; what was chosen last on this workstation is offered.
void printBill(const BillScene &scene);
} // namespace BillPrintWndPM

namespace BillUtil {
// On the printer behind the device gateway.
void print(const ReportDocument &bill, int copies = 1);
// To look at it first.
void openViewer(const BillView &bill);
} // namespace BillUtil
