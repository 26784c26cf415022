#pragma once

#include "base/record.h"

// Search criteria for guest profiles. Empty fields don't restrict the search.
struct GuestSearchDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS_WITH_DEFAULT(QString, "", name, profileId, idNo, mobile, email, linkMan)
    FIELD(QString, manualNo, "") // short code of the profile
    FIELDS_WITH_DEFAULT(QString, "", birth, companyId, companyName, country, city, marketCode)
    FIELD(QString, accoutAR, "") // receivable account
    FIELDS_WITH_DEFAULT(QString, "", source, cardNo, street, code1, code2, saleMan)
    FIELDS_WITH_DEFAULT(QString, "", validBeginFrom, validBeginTo, validEndFrom, validEndTo, flagCat)
    FIELD(QString, sysCat, "")          // one of GuestCategory
    FIELD(QString, isSimpleSearch, "F") // not used by this program
    FIELD(QString, searchText, "")
    FIELD(QString, scope, "HOTEL") // searches the profiles of the current hotel
    FIELD(QString, hotels, "")
    FIELD(QString, includeYear, "F")         // whether `birth` is compared with its year
    FIELDS(QString, searchFront, belongCode) // not used by this program

    // Recognises e-mail addresses, national identity numbers and mobile numbers. Any other text is searched as a name.
    static GuestSearchDto fromText(const QString &text);
};
