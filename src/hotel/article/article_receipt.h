#pragma once

#include "base/callback.h"
#include "base/entity.h"
#include "local/codes/fields.h"
#include "remote/fault.h"

// Goods that came into stock.
struct ArticleReceiptMaster : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , taCode, descript, descriptEn, norm, taNo, lotNo)
    FIELD(Num, num)
    FIELD(QString, remark)
    FIELDS(QDateTime, , productDate, storageDate, bizDate)
};

struct ArticleReceiptDetail : OperationInfo
{
    Q_GADGET
    FIELD(Num, masterId)
    FIELDS(QString, , articleCode, descript, descriptEn, unit)
    FIELDS(Num, , price, totalPrice, num, sell, balance)
    FIELDS(QString, , taCode, remark)
    FIELD(Num, listOrder)
    FIELD(QDateTime, bizDate)

    Money worth() const { return num.orZero() * price.orZero(); }
};

struct ArticleReceiptDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(ArticleReceiptMaster, articleReceiptMaster)
    FIELD(QList<ArticleReceiptDetail>, articleReceiptDetails)

    bool isNew() const { return articleReceiptMaster.isNew(); }
    // What somebody has made of the lines, one for each article, also when a colleague has changed others since.
    void mergeLines(const QList<ArticleReceiptDetail> &before, const QList<ArticleReceiptDetail> &typed);
    // With its sums. A new one comes into stock once, however often it is sent; the moment when it was begun tells it
    // from a later one that is alike.
    static void save(ArticleReceiptDto receipt, const QDateTime &begun, const Callback<> &saved,
                     const Callback<Fault> &failed);
};

// Asks what is in stock on a business date.
struct ArticleReceiptQueryDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, , feeCode, articleCode, userCode, taNo)
    FIELD(QDateTime, bizDate)
};
