#include "local/codes/unread_tables.h"

#include "local/codes/table_types.h"

#include "moc_unread_tables.cpp"

QList<const RecordType *> unreadTables()
{
    return tableTypes<CodeCurrency, CodeRentalShowPeriod, CodeRound, ShortcutKey, TabToolbar, Toolbar, SysConstraint,
                      SysConstraintRule, MrtReport, PhoneCallno, PhoneChargeCode, PhoneParams, PhonePeriodDiscount,
                      PhoneServiceCode, PosSortAll, PosPluAll, PosCondst, PosConddtl, PosPccodeNote, UserPosAuth,
                      UserPosAuthUserAuth, PosIp>();
}
