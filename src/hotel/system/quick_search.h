#pragma once

#include "base/entity.h"
#include "local/codes/fields.h"

// What the quick search offers besides stays.
struct SearchBar : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , code, searchCode, descript, descriptEn)
    FIELD(int, listOrder)
    FIELDS(QString, , winName, winType, winParam, isStandard)
};

// What the quick search finds.
struct SmartDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(QList<SearchBar>, ls)
    FIELD(QVariantList, lm) // stays and profiles that match
    FIELDS(QVariantList, , lm1, lm2)
    FIELD(QString, type)
};
