#pragma once

#include "base/entity.h"
#include "local/codes/fields.h"

// A guest of the marketplace whose face was scanned at check-in.
struct TaobaoFacescan : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , taoBaoOrderId, orderId, requestID, hotelCode, guestName, certificateType, certificateNum, accnt)
    FIELD(QString, status)   // "0" without a stay, "1" with a stay, "2" checked in
    FIELD(QString, muiltSta) // for queries: the requested values of `status`, such as ",0,2"
    FIELD(bool, success)
    FIELDS(QString, , errorCode, errorMsg, errorSubCode, errorSubMsg)
};
