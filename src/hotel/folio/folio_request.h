#pragma once

#include "hotel/folio/folio.h"

// What the hotel is asked to do with folios, and where in its records the remote methods carry it. The program writes
// them here, and the practice hotel reads them here:
//
//     getChargeAndPay          accounts, or lines          what they come to, as "charge,pay"
//     getCheckOutPromp         accounts                    what the guests should be asked first, as texts
//     checkOut                 accounts                    settles them together; their guests leave
//     anticipatedCheckOut      accounts, lines             settles these lines; everybody stays
//     addRoomChargeAndsuspend  accounts                    the guests leave, the balance stays
//     revocationCheckOut       accounts, closeId           takes a settlement back, and who left with it
//     splitAccount             line, part                  moves a part of a line's amount to a line of its own
//
// An account stands for its room: who shares it pays and leaves with it.
struct FolioRequest
{
    QList<Num> accounts{}; // the first one asks, and takes the payments
    QList<Num> lines{};
    Num closeId{};
    Account line{}; // as the user saw it
    Money splitAmount = 0;

    AccountDto toDto() const;
    static FolioRequest of(const AccountDto &dto);

    static QString joinIds(const QList<Num> &ids); // "10001,10002"
    static QList<Num> parseIds(const QString &listed);
};
