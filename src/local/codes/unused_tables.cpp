#include "local/codes/unused_tables.h"

#include "local/codes/table_types.h"

#include "moc_unused_tables.cpp"

// A copied table needs a record type, even if no screen uses it.
QList<const RecordType *> downloadedButUnusedTableTypes()
{
    return registerTableTypes<CodeCurrency, CodeRentalShowPeriod, CodeRound, ShortcutKey, TabToolbar, Toolbar,
                              SysConstraint, SysConstraintRule, MrtReport, PhoneCallno, PhoneChargeCode, PhoneParams,
                              PhonePeriodDiscount, PhoneServiceCode, PosSortAll, PosPluAll, PosCondst, PosConddtl,
                              PosPccodeNote, UserPosAuth, UserPosAuthUserAuth, PosIp>();
}
