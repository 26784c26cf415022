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

// The result of a quick search.
struct SmartDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(QList<SearchBar>, ls)    // windows of the program
    FIELD(QVariantList, lm)        // stays and profiles
    FIELDS(QVariantList, lm1, lm2) // not used
    FIELD(QString, type)
};
