#pragma once

#include "base/entity.h"
#include "base/record.h"

// A work sheet is a page with a list that the hotel defines. Each window has one top sheet, which may have sub-sheets.
// A sheet also has buttons, and several statuses from which the user can choose. Work sheets are stored together with
// the hotel's other codes, but no screen shows them yet. The field saveId isn't used.

struct WorkSheet : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,winName")
    Q_CLASSINFO("index_2", "hotelGroupId,hotelId,parentId")
    FIELD(Num, parentId) // the id of the sheet's top sheet; unset for a top sheet itself
    FIELDS_WITH_DEFAULT(QString, "", moduCode, winName, descript, descriptEn)
    FIELD(Num, sysListMetaIdShow)         // the id of the displayed list (SysListMeta)
    FIELDS(Num, sysListMetaIdRep, saveId) // not used
    FIELD(QString, listFilter)            // not used
    FIELD(QString, realFresh, "F")        // not used
    FIELD(int, listOrder, 0)
};

struct WorkStatus : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,workSheetId")
    FIELD(Num, workSheetId, 0) // the top sheet
    FIELDS_WITH_DEFAULT(QString, "", sta, descript, descriptEn)
    FIELDS_WITH_DEFAULT(QString, "F", isDefault, isHalt)
    FIELD(Num, saveId)
    FIELD(int, listOrder, 0)
};

struct WorkBtn : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,workSheetId")
    FIELD(Num, workSheetId, 0)
    FIELDS_WITH_DEFAULT(QString, "", srcEvent, descript, descriptEn, authCode) // srcEvent and authCode aren't used
    FIELD(QString, isHalt, "F")
    FIELD(Num, saveId)
    FIELD(int, listOrder, 0)
};

// This record and WorkSheetBtnCfg assign a status or a button to a sheet. A sheet without such records has all statuses
// and buttons of its top sheet.
struct WorkSheetStatusCfg : EntityInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,workSheetId")
    Q_CLASSINFO("index_2", "hotelGroupId,hotelId,workStatusId")
    FIELDS_WITH_DEFAULT(Num, 0, workSheetId, workStatusId) // here, `workSheetId` is the sub-sheet
    FIELD(QString, isDefault, "F")
    FIELD(Num, saveId)
};

struct WorkSheetBtnCfg : EntityInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,workSheetId")
    Q_CLASSINFO("index_2", "hotelGroupId,hotelId,workBtnId")
    FIELDS_WITH_DEFAULT(Num, 0, workSheetId, workBtnId)
    FIELD(Num, saveId)
};

// A sheet as the screens get it, with its buttons and statuses. The numbers of WorkSheet are texts here, except its own
// id and those of the hotel.
struct WorkSheetDto : BaseDto
{
    Q_GADGET
    FIELDS(Num, hotelGroupId, hotelId)
    FIELDS(QString, sysListMetaIdRep, parentId, sysListMetaIdShow, moduCode, winName, descript, descriptEn, realFresh,
           listOrder, listFilter)
    FIELD(QList<WorkBtn>, workBtns)
    FIELD(QList<WorkStatus>, workStatuses)
};

QList<const RecordType *> workSheetTableTypes();

namespace LocalDBUtil {
// Returns the sheets of a window; nullopt if the user is logged in to the hotel group, which has none.
std::optional<QList<WorkSheetDto>> getWorkSheetByWinName(const QString &moduleCode, const QString &winName);
} // namespace LocalDBUtil
