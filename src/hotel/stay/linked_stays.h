#pragma once

#include "hotel/stay/stay.h"

// A stay among those that are changed together. Some names are spelt so.
struct BatchModifyDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(Num, accnt)
    FIELD(QString, name) // of all guests in the room
    FIELDS(QDateTime, , arr, dep)
    FIELDS(QString, , market, src, rateCode, rateCodeCateGory)
    FIELD(Money, realReat)
    FIELD(Num, rsvId)
    FIELDS(Money, , charge, pay)
    FIELDS(QString, , rmtype, rmno, rsvClass, sta, crsNo)

    // A stay and the rooms that are linked with it, as far as they can be changed.
    static QList<BatchModifyDto> fromLinkedStays(const FMasterDto &stay);
};

// What all stays of a party get in one go; each keeps what is left empty.
struct BatchStayChange
{
    QDate dep{}; // at each one's own hour
    Money realRate{};
    QString dscReason{}, market{}, src{};

    bool isEmpty() const;
    // Why a stay can't have it, as a text or its key. Whether the user may give the rate only the hotel knows.
    QString validate(const FMasterDto &stay) const;
    void applyTo(FMasterDto &stay) const;
};
