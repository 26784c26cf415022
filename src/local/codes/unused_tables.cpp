#include "local/codes/unused_tables.h"

#include "local/codes/table_types.h"

#include "moc_unused_tables.cpp"

// The server also sends these tables. They can only be stored if they have a record type.
QList<const RecordType *> downloadedButUnusedTableTypes()
{
    return registerTableTypes<CodeCurrency, CodeRentalShowPeriod, CodeRound, ShortcutKey, TabToolbar, Toolbar,
                              SysConstraint, SysConstraintRule, MrtReport, PhoneCallno, PhoneChargeCode, PhoneParams,
                              PhonePeriodDiscount, PhoneServiceCode, PosSortAll, PosPluAll, PosCondst, PosConddtl,
                              PosPccodeNote, UserPosAuth, UserPosAuthUserAuth, PosIp>();
}
