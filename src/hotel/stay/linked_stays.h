#pragma once

#include "hotel/stay/stay.h"

// A stay in the form that changes several stays at once. The odd spellings of the fields come from the server.
struct BatchModifyDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(Num, accnt)    // id of the stay
    FIELD(QString, name) // names of all guests in the room
    FIELDS(QDateTime, arr, dep)
    FIELDS(QString, market, src, rateCode, rateCodeCateGory)
    FIELD(Money, realReat) // price per night
    FIELD(Num, rsvId)
    FIELDS(Money, charge, pay)
    FIELDS(QString, rmtype, rmno, rsvClass, sta)
    FIELD(QString, crsNo) // number of the reservation at the booking centre

    // Returns rows for the stay and for all rooms linked with it that can be changed.
    static QList<BatchModifyDto> createRowsForLinkedStays(const FMasterDto &stay);
};

// Changes that apply to several stays at once. Empty fields leave the stays as they are.
struct BatchStayChangeValues
{
    QDate dep{}; // new date of departure; each stay keeps its time
    Money realRate{};
    QString dscReason{}; // reason for the changed rate
    QString market{}, src{};

    bool isEmpty() const; // a reason alone changes nothing
    // Returns an error text or its key (Language::text() accepts both) if the stay can't be changed like this; empty
    // otherwise. Doesn't check whether the user may change the rate: the server does.
    QString refusalReason(const FMasterDto &stay) const;
    void applyTo(FMasterDto &stay) const;
};
