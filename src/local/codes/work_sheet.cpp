#include "local/codes/work_sheet.h"

#include "local/codes/table_types.h"

#include "moc_work_sheet.cpp"

QList<const RecordType *> workSheetTables()
{
    return tableTypes<WorkSheet, WorkStatus, WorkBtn, WorkSheetStatusCfg, WorkSheetBtnCfg>();
}
