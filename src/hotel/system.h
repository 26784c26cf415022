/*
 * Declares two records, one for an entry of the quick search and one for counting progress.
 */
#pragma once

#include "base/entity.h"

// What the quick search offers besides stays.
struct SearchBar : OperationInfo
{
    Q_GADGET
    FIELD(QString, code)
    FIELD(QString, searchCode)
    FIELD(QString, descript)
    FIELD(QString, descriptEn)
    FIELD(int, listOrder)
    FIELD(QString, winName)
    FIELD(QString, winType)
    FIELD(QString, winParam)
    FIELD(QString, isStandard)
};

struct ProgressBar : OperationInfo
{
    // Both counts start at 0, so a new record has a total of 0; check that before dividing by it.
    Q_GADGET
    FIELD(QString, item)
    FIELD(Num, total, 0)
    FIELD(Num, processed, 0)
};
