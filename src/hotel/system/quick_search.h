#pragma once

#include "base/entity.h"
#include "base/record.h"

// A window of the program that the user can find and open with the quick search.
struct SearchBar : OperationInfo
{
    Q_GADGET
    FIELDS(QString, code, searchCode, descript, descriptEn)
    FIELD(int, listOrder)
    FIELDS(QString, winName, winType, winParam, isStandard)
};

struct SmartDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(QList<SearchBar>, ls)
    FIELD(QVariantList, lm) // stays and profiles that match the search text
    FIELDS(QVariantList, lm1, lm2)
    FIELD(QString, type)
};
