#include "local/work_sheet.h"

#include "moc_work_sheet.cpp"

RECORDS(WorkSheetDto)

QList<const RecordType *> workSheetTables()
{
    return recordTypes<WorkSheet, WorkStatus, WorkBtn, WorkSheetStatusCfg, WorkSheetBtnCfg>();
}
