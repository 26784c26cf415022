#pragma once

#include "base/callback.h"
#include "hotel/stay/stay.h"

struct PoliceReport;

// The guests of a stay as the hotel and the police want them.
namespace MasterUtil {

inline constexpr QLatin1String CHECK_IN{"checkin"}, CHECK_OUT{"checkout"};
inline constexpr int maxSharers = 4;

// Whether the guest holds a national identity card, whose number tells birth and region.
bool hasNationalId(const MasterGuest &guest);
// What the number says of the birth; invalid when that is no date.
QDate birthDateFromIdNo(const MasterGuest &guest);
// Completes the guests before a stay is saved. What a number says of the birth counts only when it is a date.
void prepareData(FMasterDto &stay);

// An order of the online marketplace that is paid after the departure, and one of the booking centre.
inline bool isTaoBaoFace(const MasterSub &order) { return order.webClass.contains(u"TAOBAO_FACE"); }
inline bool isCrsOrder(const MasterBase &stay) { return !stay.crsNo.trimmed().isEmpty(); }

// Tells the police's own machine. The guest counts as reported once the report has left; `sent` hears of that.
void sendDataToPolice(const FMasterDto &guest, QLatin1String flag, bool updateServer, const Callback<> &sent = {});
// Tells the hotel whether the police's machine knows the guest, until it has heard.
void saveReportedFlag(Num stay, bool isReported);
// Those that an earlier login left, and those that went wrong.
void resumePoliceReports();
void discardPoliceReport(const PoliceReport &report);

// What a form may want to know of a guest; the hotel's options decide about the last four.
enum class RequiredGuestField {
    Name = 1,
    RealName = 2, // not StaticConst::NoName
    IdType = 4,
    IdNo = 8,
    Mobile = 16, // only a right one
    Email = 32,
    MemberNo = 64,
    Everything = 127
};
Q_DECLARE_FLAGS(RequiredGuestFields, RequiredGuestField)
Q_DECLARE_OPERATORS_FOR_FLAGS(RequiredGuestFields)

// What a guest lacks, in the order in which it is asked for: the name of the field, or nothing, and the text for it.
struct GuestFieldError
{
    const char *field = nullptr;
    const char *text = nullptr;
};
GuestFieldError validateGuest(const FMasterDto &guest, RequiredGuestFields needs = RequiredGuestField::Everything);

} // namespace MasterUtil
