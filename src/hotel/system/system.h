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

// What the quick search finds.
struct SmartDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(QList<SearchBar>, ls)
    FIELD(QVariantList, lm) // stays and profiles that match
    FIELD(QVariantList, lm1)
    FIELD(QVariantList, lm2)
    FIELD(QString, type)
};

struct ProgressBar : OperationInfo
{
    Q_GADGET
    FIELD(QString, item)
    FIELD(Num, total, 0)
    FIELD(Num, processed, 0)
};
