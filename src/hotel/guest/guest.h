#pragma once

#include "base/record.h"
#include "local/codes/fields.h"

// What guest profiles are searched by.
struct GuestSearchDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, "", name, profileId, idNo, mobile, email, linkMan, manualNo, birth, companyId, companyName, country,
           city, marketCode, accoutAR, source, cardNo, street, code1, code2, saleMan)
    FIELDS(QString, "", validBeginFrom, validBeginTo, validEndFrom, validEndTo, flagCat, sysCat)
    FIELD(QString, isSimpleSearch, "F")
    FIELD(QString, searchText, "")
    FIELD(QString, scope, "HOTEL")
    FIELD(QString, hotels, "")
    FIELD(QString, includeYear, "F") // of a birthday
    FIELDS(QString, , searchFront, belongCode)

    // By whatever the text is: an e-mail address, a national identity number, a mobile number or a name.
    static GuestSearchDto fromText(const QString &typed);
};
