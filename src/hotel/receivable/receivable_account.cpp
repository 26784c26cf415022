#include "hotel/receivable/receivable_account.h"

#include "base/date_utils.h"

#include "moc_receivable_account.cpp"

RECORDS(ArAccountDto, ArMaster, ArMasterGuest)

ArAccountDto ArAccountDto::createDefault()
{
    ArAccountDto account;
    auto &firstDay = account.arr, &lastDay = account.dep;
    firstDay = DateUtils::bizDate;
    lastDay = firstDay.addDays(365);
    return account;
}

// Only copies the fields that the user can edit. The server sets all others.
ArMaster ArMaster::fromAccount(const ArAccountDto &edited)
{
    const bool canHaveProfile = edited.profileType == u"COMPANY" || edited.profileType == u"GUEST";
    const bool hasProfile = canHaveProfile && edited.profileId.toDouble() > 0;
    ArMaster master;
    master.arno = edited.manualNo;
    master.profileType = edited.profileType;
    const auto noProfile = QStringLiteral("0");
    master.profileId = hasProfile ? edited.profileId : noProfile;
    master.arr = edited.arr;
    master.dep = edited.dep;
    master.arCycle = edited.arCycle;
    master.arCategory = edited.arCategory;
    master.isPermanent = edited.isPermanent == u'T' ? "T" : "F";
    master.payCode = edited.payCode;
    master.limitType = edited.limitType;
    master.salesman = edited.salesman;
    master.phone = edited.phone;
    master.fax = edited.fax;
    master.email = edited.email;
    master.remark = edited.remark;

    master.bizDate = DateUtils::bizDate;
    master.sta = edited.sta.isEmpty() ? ArAccountDto::InUse : edited.sta; // a closed account stays closed
    // These fields are the same for every account.
    master.expSta = master.tmSta = master.tag0 = master.building = "";
    master.extraFlag = QString(30, u'0'); // 30 marks, all unset
    master.postingFlag = master.limitAmt = master.charge = master.pay = master.credit = master.lastNum =
        master.lastNumLink = "0";
    return master;
}

ArMasterGuest ArMasterGuest::fromAccount(const ArAccountDto &edited)
{
    ArMasterGuest guest;
    guest.name = edited.name;
    guest.name2 = guest.nameCombine = "";
    guest.coding = edited.manualNo;
    guest.language = edited.language;
    guest.nation = edited.nation;
    guest.linkman = edited.linkman;
    guest.zipcode = edited.zipcode;
    guest.address = edited.addess; // misspelled on the server
    return guest;
}
