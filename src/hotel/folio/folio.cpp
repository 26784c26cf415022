#include "hotel/folio/folio.h"

#include "moc_folio.cpp"

RECORDS(Account, AccountHistory, AccountTransRmDto, FixedCharge, SubAccount, AccountDto, AccountArticle, AccountRmpost,
        DayuseAccountDto)
