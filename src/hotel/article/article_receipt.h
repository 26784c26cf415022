#pragma once

#include "base/entity.h"
#include "local/codes/fields.h"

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
};

struct ArticleReceiptDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(ArticleReceiptMaster, articleReceiptMaster)
    FIELD(QList<ArticleReceiptDetail>, articleReceiptDetails)
};

// Asks what is in stock on a business date.
struct ArticleReceiptQueryDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, , feeCode, articleCode, userCode, taNo)
    FIELD(QDateTime, bizDate)

    static ArticleReceiptQueryDto ofToday();
};
