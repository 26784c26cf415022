#pragma once

#include "base/record.h"

// The bases of nearly every record that the server knows.
struct BaseEntity : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.entity")
};

struct EntityInfo : BaseEntity
{
    Q_GADGET
    FIELD(Num, id)
    FIELD(Num, hotelGroupId)
    FIELD(Num, hotelId) // 0 for what belongs to the whole group

    bool isNew() const { return !(id > 0); }
};

struct OperationInfo : EntityInfo
{
    Q_GADGET
    FIELD(QString, createUser, QLatin1String(""))
    FIELD(QDateTime, createDatetime)
    FIELD(QString, modifyUser, QLatin1String(""))
    FIELD(QDateTime, modifyDatetime)
};

// The base of records that only travel.
struct BaseDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.entity")
    FIELD(Num, id)

    bool isNew() const { return !(id > 0); }
};

// One page of a longer list.
struct Container : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.entity")
    FIELD(int, totalRows, 0)
    FIELD(int, firstResult, 0)
    FIELD(int, maxResults, 0)
    FIELD(QVariantList, results)
};
