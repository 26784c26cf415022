#pragma once

#include "device/commands.h"

struct BillView;

// The situation in which a bill is printed. The hotel defines which bill types are offered for each scene.
namespace BillScene {
inline constexpr QLatin1String RegistrationForm{"RECEPT"}, Reservation{"RESRV"}, TourGroup{"GROUP_BILL"};
inline constexpr QLatin1String Folio{"FO_BILL"}, ReceivableAccount{"AR_BILL"};
} // namespace BillScene

// The data for printing a bill. The user selects one of the bill types for the scene.
struct BillPrintRequest
{
    QString sceneCode;        // one of BillScene
    QString billDataId;       // id of the record that the bill is about, such as a stay
    QVariantMap parameters{}; // "isAutoPrint" = "T" prints without a dialog
    // Code of the server's list with the lines of the bill, and the SQL condition that selects them.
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
