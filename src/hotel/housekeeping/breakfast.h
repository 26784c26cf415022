#pragma once

#include "base/entity.h"
#include "base/record.h"

// A workstation at the entrance to the breakfast room. It checks whether the guest's room price includes breakfast.
struct PosBfStation : EntityInfo
{
    Q_GADGET
    FIELD(QString, taCode) // code for charging a breakfast; empty if the workstation isn't configured
    FIELDS(QString, taDescript, taDescriptEn)
    FIELD(QString, packageCat) // category of the meals that are checked here
    FIELDS(QString, mac, descript)
    // Values of `isSound`: how the workstation announces the result of a check.
    static constexpr QLatin1String NoSound{""}, SoundFiles{"1"}, RoomNumber{"2"}, RoomNumberAlias{"T"};
    FIELD(QString, isSound)

    bool playsSoundFiles() const { return isSound == SoundFiles; }
    bool speaksRoomNumber() const { return isSound == RoomNumber || isSound == RoomNumberAlias; }
};

// A meal that is included in the price of a stay, for one day.
struct PackageBfDetail : EntityInfo
{
    Q_GADGET
    FIELD(QString, sta)                       // state of the stay
    FIELD(QString, accnt)                     // id of the stay
    FIELDS(QString, linkAccnt, rmno, rmnoSon) // `rmnoSon` is a room within the room `rmno`
    FIELD(QDateTime, bizDate)                 // the day of the meal
    FIELDS(QString, code, codeCategory, descript, descriptEn)
    FIELDS(QDateTime, startingDate, closingDate)
    FIELDS(QString, name, guestType, startingTime, closingTime, taCodes)
    FIELDS(QString, quantity, quantityUsed) // portions
    FIELDS(QString, amountLimit, amountUse) // money
    FIELD(QString, quantityleft)            // remaining portions as shown to the user; computed by this program

    // Returns the portions that the guest can still eat, or NaN if the server's quantities aren't numbers.
    double remainingPortions() const;
};

// The portions of all guests today.
struct BreakFastNumDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, bfTotal, bfUsed, bfCost) // `bfCost` is an amount of money
    FIELD(QString, bfLeft)                   // computed by this program
};

// A guest in the room whose breakfast is checked.
struct BreakFastGuestInfoDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, name, sex, rmno)
    FIELDS(QDateTime, arr, dep)
    FIELD(QString, accnt) // id of the stay
    FIELDS(QString, grpAccnt, companyId, companyDescript, companyRemark, groupName, remark, sta, allowAccnt)
};

// A record of the portions that a guest has used.
struct PosBfCost : OperationInfo
{
    Q_GADGET
    FIELD(QDateTime, bizDate) // the day of the entry
    FIELD(QString, sta)
    static constexpr QLatin1String Valid{"I"}, Cancelled{"X"}; // values of `sta`
    FIELDS(QString, rmno, code, codeCategory, quantity, descript)
    FIELD(QDateTime, pbizDate) // the day of the meal
    FIELD(QString, accnt)      // id of the stay
    FIELD(QString, taCode)
};

// Returns the difference between two quantities without unnecessary decimals, such as "1" or "0.5".
QString remainingQuantityText(const QString &all, const QString &used);
