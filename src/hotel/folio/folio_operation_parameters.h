#pragma once

#include "hotel/folio/folio.h"

// The parameters of requests for folios, the accounts of guests. They are sent as an AccountDto. The practice hotel,
// which stands in for the server, also reads them with this class.
//
//     getChargeAndPay          accounts, or lineIds        returns their sums as "charge,pay"
//     getCheckOutPromp         accounts                    returns questions to ask the guests first
//     checkOut                 accounts                    settles them together and checks out their guests
//     anticipatedCheckOut      accounts, lineIds           settles these lines; the guests stay
//     addRoomChargeAndsuspend  accounts                    checks out the guests, the balance stays open
//     revocationCheckOut       accounts, closeId           reverses a settlement and its check-outs
//     splitAccount             lineToSplit, splitAmount    moves a part of a line's amount to a new line
// Each account also stands for the other guests in the same room: they are settled and checked out together.
struct FolioOperationParameters
{
    QList<Num> accounts{}; // payments are posted to the first one
    QList<Num> lineIds{};
    Num closeId{};
    Account lineToSplit{}; // the line to split, as it was shown to the user
    Money splitAmount = 0;

    AccountDto toAccountDto() const;
    static FolioOperationParameters fromAccountDto(const AccountDto &dto);

    static QString joinIds(const QList<Num> &ids); // "10001,10002"
    static QList<Num> parseIds(const QString &listed);
};
