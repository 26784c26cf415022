#pragma once

#include "base/callback.h"
#include "base/entity.h"
#include "base/record.h"
#include "remote/fault.h"

// A delivery of goods that was added to the stock.
struct ArticleReceiptMaster : OperationInfo
{
    Q_GADGET
    FIELD(QString, taCode) // transaction code: the kind of charge when the goods are sold
    FIELDS(QString, descript, descriptEn)
    FIELD(QString, norm)         // specification of the goods
    FIELDS(QString, taNo, lotNo) // number of the receipt, and of the batch
    FIELD(Num, num)              // quantity of all articles together
    FIELD(QString, remark)
    FIELDS(QDateTime, productDate, storageDate, bizDate)
};

// The quantity and price of one article in a delivery.
struct ArticleReceiptDetail : OperationInfo
{
    Q_GADGET
    FIELD(Num, masterId) // id of the delivery
    FIELDS(QString, articleCode, descript, descriptEn, unit)
    FIELDS(Num, price, totalPrice)
    FIELDS(Num, num, sell, balance) // quantities: delivered, sold, and still in stock
    FIELDS(QString, taCode, remark)
    FIELD(Num, listOrder)
    FIELD(QDateTime, bizDate)

    Money calculateLineTotal() const { return num.orZero() * price.orZero(); }
};

// A delivery with its articles.
struct ArticleReceiptDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(ArticleReceiptMaster, articleReceiptMaster)
    FIELD(QList<ArticleReceiptDetail>, articleReceiptDetails)

    bool isNew() const { return articleReceiptMaster.isNew(); }
    // Applies the user's edits (the difference between `before` and `edited`) to these lines. Lines that only a
    // colleague has changed stay as they are.
    void mergeLineEdits(const QList<ArticleReceiptDetail> &before, const QList<ArticleReceiptDetail> &edited);
    // Saves the receipt. If the reply gets lost and the user saves again, a new receipt isn't added to the stock twice.
    // `startedAt` is the time at which the user started the entry. It distinguishes a repeated request from a later
    // receipt with the same contents.
    static void save(ArticleReceiptDto receipt, const QDateTime &startedAt, const Callback<> &saved,
                     const Callback<Fault> &failed);
};

// Search criteria for the stock on a business date.
struct ArticleReceiptQueryDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(QString, feeCode) // transaction code, called `taCode` above
    FIELDS(QString, articleCode, userCode)
    FIELD(QString, taNo) // number of the receipt
    FIELD(QDateTime, bizDate)
};
