#pragma once

#include "hotel/stay/stay.h"

// A stay among those that are changed together. Some names are spelt so.
struct BatchModifyDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(Num, accnt)
    FIELD(QString, name) // of all guests in the room
    FIELDS(QDateTime, , arr, dep)
    FIELDS(QString, , market, src, rateCode, rateCodeCateGory)
    FIELD(Money, realReat)
    FIELD(Num, rsvId)
    FIELDS(Money, , charge, pay)
    FIELDS(QString, , rmtype, rmno, rsvClass, sta, crsNo)

    // A stay and the rooms that are linked with it, as far as they can be changed.
    static QList<BatchModifyDto> ofParty(const FMasterDto &stay);
};
