#pragma once

#include "base/record.h"

struct BaseEntity : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.entity")
};

// A record with an id, which belongs to a hotel.
struct EntityInfo : BaseEntity
{
    Q_GADGET
    FIELD(Num, id)
    FIELD(Num, hotelGroupId)
    FIELD(Num, hotelId) // 0 if the record belongs to the whole hotel group

    bool isNew() const { return !(id > 0); } // true for an unset id, unlike id <= 0
};

// A record that also contains who created it, and who changed it last.
struct OperationInfo : EntityInfo
{
    Q_GADGET
    FIELD(QString, createUser, QStringLiteral(""))
    FIELD(QDateTime, createDatetime)
    FIELD(QString, modifyUser, QStringLiteral(""))
    FIELD(QDateTime, modifyDatetime)

    // These functions return the user and the time as one text, for display in a form.
    QString createdText() const;
    QString modifiedText() const;
};

// A record that isn't an entity, such as the data of a request or of a form.
struct BaseDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(Num, id)

    bool isNew() const { return !(id > 0); }
};

// A page of a list.
struct Container : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.vo")
    FIELD(int, totalRows)
    FIELD(int, firstResult) // a row index or a page number, depending on the method
    FIELD(int, maxResults)
    FIELD(QVariantList, results)
};

// A reply whose result may be a CompressedResult.
struct ROResult : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.vo")
    FIELD(QVariant, result)
};

struct CompressedResult : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.vo")
    FIELD(QByteArray, data) // raw DEFLATE of one AMF 3 value
};
