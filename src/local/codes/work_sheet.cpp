#include "local/codes/work_sheet.h"

#include "local/codes/code_table_cache.h"
#include "local/codes/table_types.h"

#include "moc_work_sheet.cpp"

RECORDS(WorkSheetDto)

QList<const RecordType *> workSheetTableTypes()
{
    return registerTableTypes<WorkSheet, WorkStatus, WorkBtn, WorkSheetStatusCfg, WorkSheetBtnCfg>();
}

// Returns the statuses or buttons that are assigned to a sheet, even disabled ones. If there are none, returns those of
// its top sheet. `rowId` is the field of an assignment with the id of the status or button. `adjustRow` can change each
// returned row.
template <class Row, class Assignment>
static QList<Row> findStatusesOrButtonsOfWorkSheet(const WorkSheet &sheet, const QList<Row> &topSheetRows,
                                                   Num Assignment::*rowId,
                                                   const std::function<void(Row &, const Assignment &)> &adjustRow)
{
    const auto assignments = CodeTableCache::findRows<Assignment>("workSheetId = ?", {sheet.id.toDouble()});
    if (assignments.isEmpty())
        return topSheetRows;
    QList<Row> rows;
    for (const auto &assignment : assignments)
        for (auto row : CodeTableCache::findRows<Row>("id = ?", {(assignment.*rowId).toDouble()})) {
            adjustRow(row, assignment);
            rows.append(row);
        }
    std::stable_sort(rows.begin(), rows.end(), [](const Row &a, const Row &b) { return a.listOrder < b.listOrder; });
    return rows;
}

// Returns the work sheets of a window, which are pages with a list that the hotel defines.
std::optional<QList<WorkSheetDto>> LocalDBUtil::getWorkSheetByWinName(const QString &moduleCode, const QString &winName)
{
    if (getLoggedInUser().isGroupLogin)
        return {}; // the hotel group has no work sheets
    // "moduno" is the catalogue of modules.
    const bool isKnownModule =
        findCodeRowByCondition<CodeBase>("parentCode = 'moduno' AND isHalt = 'F' AND code = ?", {moduleCode})
            .has_value();
    const QString defaultModule = "00";
    const QString moduleOrDefault = isKnownModule ? moduleCode.trimmed() : defaultModule;
    const auto topSheet = findCodeRowByCondition<WorkSheet>("parentId IS NULL AND moduCode = ? AND winName = ?",
                                                            {moduleOrDefault, winName.trimmed()});
    if (!topSheet)
        return QList<WorkSheetDto>();

    const QVariantList id{topSheet->id.toDouble()};
    // Unlike the buttons, the statuses include disabled ones.
    const auto statuses = CodeTableCache::findRows<WorkStatus>("workSheetId = ? ORDER BY listOrder", id);
    const auto buttons = CodeTableCache::findRows<WorkBtn>("workSheetId = ? AND isHalt = 'F' ORDER BY listOrder", id);
    const auto subSheets = CodeTableCache::findRows<WorkSheet>("parentId = ? ORDER BY listOrder", id);
    QList<WorkSheetDto> sheets;
    const bool hasSubSheets = !subSheets.isEmpty();
    const auto shownSheets = hasSubSheets ? subSheets : QList{*topSheet}; // the top sheet is only shown if it is alone
    for (const auto &sheet : shownSheets) {
        auto &dto = sheets.emplaceBack();
        copyMatchingFields(sheet, dto);
        const bool hasOwnList = sheet.sysListMetaIdShow > 0;
        if (!hasOwnList)
            dto.sysListMetaIdShow = topSheet->sysListMetaIdShow.toString();
        if (!hasSubSheets) {
            dto.workStatuses = statuses;
            dto.workBtns = buttons;
            continue;
        }
        dto.workStatuses = findStatusesOrButtonsOfWorkSheet<WorkStatus, WorkSheetStatusCfg>(
            sheet, statuses, &WorkSheetStatusCfg::workStatusId,
            [](auto &status, auto &assignment) { status.isDefault = assignment.isDefault; });
        const auto keepButton = [](auto &, auto &) {};
        dto.workBtns = findStatusesOrButtonsOfWorkSheet<WorkBtn, WorkSheetBtnCfg>(
            sheet, buttons, &WorkSheetBtnCfg::workBtnId, keepButton);
    }
    return sheets;
}
