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
    FIELD(Money, daysIn, 0)
    FIELDS(int, timesIn, timesCxl, timesNoshow, timesTrans, timesFb, timesEn)
    FIELDS_WITH_DEFAULT(Money, 0, productionRm, productionFb, productionEn, productionMt, productionOt, productionTtl)
};
