#pragma once

#include "base/entity.h"
#include "local/codes/fields.h"

// A work sheet is a list page that the hotel defines: a window's top sheet, its sub-sheets, and what they offer.

struct WorkSheet : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,winName")
    Q_CLASSINFO("index_2", "hotelGroupId,hotelId,parentId")
    FIELD(Num, parentId) // the top sheet's id; unset for a top sheet
    FIELDS(QString, "", moduCode, winName, descript, descriptEn)
    FIELD(Num, sysListMetaIdShow) // the list that it shows
    FIELDS(Num, , sysListMetaIdRep, saveId)
    FIELD(QString, listFilter)
    FIELD(QString, realFresh, "F")
    FIELD(int, listOrder, 0)
};

struct WorkStatus : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,workSheetId")
    FIELD(Num, workSheetId, 0)
    FIELDS(QString, "", sta, descript, descriptEn)
    FIELDS(QString, "F", isDefault, isHalt)
    FIELD(Num, saveId)
    FIELD(int, listOrder, 0)
};

struct WorkBtn : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,workSheetId")
    FIELD(Num, workSheetId, 0)
    FIELDS(QString, "", srcEvent, descript, descriptEn, authCode)
    FIELD(QString, isHalt, "F")
    FIELD(Num, saveId)
    FIELD(int, listOrder, 0)
};

// The statuses and buttons chosen for one sheet; without any it takes those of its top sheet.
struct WorkSheetStatusCfg : EntityInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,workSheetId")
    Q_CLASSINFO("index_2", "hotelGroupId,hotelId,workStatusId")
    FIELDS(Num, 0, workSheetId, workStatusId)
    FIELD(QString, isDefault, "F")
    FIELD(Num, saveId)
};

struct WorkSheetBtnCfg : EntityInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,workSheetId")
    Q_CLASSINFO("index_2", "hotelGroupId,hotelId,workBtnId")
    FIELDS(Num, 0, workSheetId, workBtnId)
    FIELD(Num, saveId)
};

// A sheet as a window shows it.
struct WorkSheetDto : BaseDto
{
    Q_GADGET
    FIELDS(Num, , hotelGroupId, hotelId)
    FIELDS(QString, , sysListMetaIdRep, parentId, sysListMetaIdShow, moduCode, winName, descript, descriptEn, realFresh,
           listOrder, listFilter)
    FIELD(QList<WorkBtn>, workBtns)
    FIELD(QList<WorkStatus>, workStatuses)
};

QList<const RecordType *> workSheetTables();

namespace LocalDBUtil {
// The sheets that a window shows; nothing for a login to the hotel group.
std::optional<QList<WorkSheetDto>> getWorkSheetByWinName(const QString &moduleCode, const QString &winName);
} // namespace LocalDBUtil
