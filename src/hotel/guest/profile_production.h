#pragma once

#include "base/entity.h"
#include "base/record.h"

// Stays and revenue of a guest or a company, as counted by the server.
struct ProfileProduction : OperationInfo
{
    Q_GADGET
    FIELD(QDateTime, firstVisitDate)
    FIELD(QString, firstVisitRoom)
    FIELD(Money, firstVisitRate)
    FIELD(QDateTime, lastVisitDate)
    FIELD(QString, lastVisitRoom)
    FIELD(Money, lastVisitRate)
    FIELD(Money, daysIn, 0)                     // number of nights, with two decimals
    FIELDS(int, timesIn, timesCxl, timesNoshow) // number of stays, cancellations and no-shows
    FIELDS(int, timesTrans, timesFb, timesEn)   // not used by this program
    FIELD(Money, productionRm, 0)               // revenue from rooms
    FIELDS_WITH_DEFAULT(Money, 0, productionFb, productionEn, productionMt, productionOt) // other revenue
    FIELD(Money, productionTtl, 0)                                                        // total revenue
};
