#pragma once

#include "base/entity.h"
#include "base/record.h"

// Status of a face scan.
namespace FaceScanStatus {
inline constexpr QLatin1String WITHOUT_STAY{"0"};
inline constexpr QLatin1String HAS_STAY{"1"};   // `accnt` is the id of the guest's stay
inline constexpr QLatin1String CHECKED_IN{"2"}; // never set by this program
} // namespace FaceScanStatus

// A guest of the marketplace whose face was scanned at check-in.
struct TaobaoFacescan : OperationInfo
{
    Q_GADGET
    FIELDS(QString, taoBaoOrderId, orderId) // numbers of the order, given by the marketplace and by the hotel
    FIELDS(QString, requestID, hotelCode, guestName)
    FIELDS(QString, certificateType, certificateNum) // identity document
    FIELD(QString, accnt)                            // id of the stay that belongs to the scan; empty until it is known
    FIELD(QString, status)                           // one of FaceScanStatus
    FIELD(QString, muiltSta) // for queries: the requested values of `status`, with a comma before each: ",0,2"
    FIELD(bool, success)
    FIELDS(QString, errorCode, errorMsg, errorSubCode, errorSubMsg)
};
