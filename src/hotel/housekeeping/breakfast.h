#pragma once

#include "base/entity.h"
#include "base/record.h"

// A workstation at the entrance to the breakfast room. It checks whether the guest's room price includes breakfast.
struct PosBfStation : EntityInfo
{
    Q_GADGET
    FIELD(QString, taCode) // code for charging a breakfast; empty if the workstation isn't configured
    FIELDS(QString, taDescript, taDescriptEn)
    FIELD(QString, packageCat)
    FIELDS(QString, mac, descript)
    FIELD(QString, isSound)
    static constexpr QLatin1String NoSound{""}, SoundFiles{"1"}, RoomNumber{"2"}; // values of `isSound`

    bool playsSoundFiles() const { return isSound == SoundFiles; }
    bool speaksRoomNumber() const { return isSound == RoomNumber || isSound == u"T"; }
};

// A meal that is included in the price of a stay, for one day.
struct PackageBfDetail : EntityInfo
{
    Q_GADGET
    FIELD(QString, sta) // state of the stay
    FIELDS(QString, accnt, linkAccnt, rmno, rmnoSon)
    FIELD(QDateTime, bizDate)
    FIELDS(QString, code, codeCategory, descript, descriptEn)
    FIELDS(QDateTime, startingDate, closingDate)
    FIELDS(QString, name, guestType, startingTime, closingTime, taCodes)
    FIELDS(QString, quantity, quantityUsed, amountLimit, amountUse)
    FIELD(QString, quantityleft) // computed by this program

    // Returns the portions that the guest can still eat, or NaN if the server's quantities aren't numbers.
    double remainingPortions() const;
};

struct BreakFastNumDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, bfTotal, bfUsed, bfCost)
    FIELD(QString, bfLeft) // computed by this program
};

struct BreakFastGuestInfoDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, name, sex, rmno)
    FIELDS(QDateTime, arr, dep)
    FIELDS(QString, accnt, grpAccnt, companyId, companyDescript, companyRemark, groupName, remark, sta, allowAccnt)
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
    FIELDS(QString, accnt, taCode)
};

// Returns the difference between two quantities without unnecessary decimals, such as "1" or "0.5".
QString remainingQuantityText(const QString &all, const QString &used);
