#pragma once

#include "base/callback.h"
#include "hotel/stay/stay.h"

struct PoliceReport;

// Completes and validates the guests of a stay, and reports them to the police.
namespace MasterUtil {

inline constexpr QLatin1String CHECK_IN{"checkin"}, CHECK_OUT{"checkout"}; // events that sendDataToPolice() reports
inline constexpr int maxSharersBesidesMainGuest = 4;

// Whether the guest has a national identity card, whose number implies birthday and region.
bool hasNationalId(const MasterGuest &guest);
// Returns the birthday that the ID number contains, or an invalid date.
QDate birthDateFromIdNo(const MasterGuest &guest);
// Returns the sex that a national ID number contains. Only call it if birthDateFromIdNo() returns a valid date.
QLatin1String sexFromIdNo(const QString &idNo);
// Fills in defaults, and the data that the guests' ID numbers contain, such as the birthday.
void prepareData(FMasterDto &stay);

// Whether the order comes from the online marketplace. Such orders are paid after the departure.
inline bool isTaoBaoFace(const MasterSub &order) { return order.webClass.contains(u"TAOBAO_FACE"); }
// Whether the reservation comes from the booking centre.
inline bool isCrsOrder(const MasterBase &stay) { return !stay.crsNo.trimmed().isEmpty(); }

// Whether sendDataToPolice() also calls savePoliceReportedFlag().
enum class ReportedFlag { SaveOnServer, Unchanged };
// Reports the guest to the local police system, and then calls `sent`. `flag` is CHECK_IN or CHECK_OUT. Does nothing if
// the guest has no ID number, or if the same report is already waiting to be sent.
void sendDataToPolice(const FMasterDto &guest, QLatin1String flag, ReportedFlag reportedFlag,
                      const Callback<> &sent = {});
// Tells the server whether the guest is registered in the local police system. Retries until the server has replied.
void savePoliceReportedFlag(Num stay, bool isReported);
// Queues the reports again that were not sent before the last logout or the end of the program.
void resumePoliceReports();
// Called if a report has failed, and the user doesn't want to send it again.
void discardPoliceReport(const PoliceReport &report);

// Fields that validateGuest() checks. Most of them are required, some only if the hotel's options say so.
enum class RequiredGuestField {
    Name = 1,
    RealName = 2, // a name other than StaticConst::NoName
    IdType = 4,
    IdNo = 8,
    Mobile = 16, // the number may be missing, but not invalid
    Email = 32,
    MemberNo = 64,
    Everything = 127
};
Q_DECLARE_FLAGS(RequiredGuestFields, RequiredGuestField)
Q_DECLARE_OPERATORS_FOR_FLAGS(RequiredGuestFields)

// The first field that is missing or invalid, and the key of the error text; null if the guest is valid.
struct GuestFieldError
{
    const char *field = nullptr;
    const char *text = nullptr;
};
GuestFieldError validateGuest(const FMasterDto &guest,
                              RequiredGuestFields requiredFields = RequiredGuestField::Everything);

} // namespace MasterUtil
