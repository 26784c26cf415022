#include "local/codes/work_sheet.h"

#include "local/codes/code_table_cache.h"
#include "local/codes/table_types.h"

#include "moc_work_sheet.cpp"

RECORDS(WorkSheetDto)

QList<const RecordType *> workSheetTables()
{
    return registerTableTypes<WorkSheet, WorkStatus, WorkBtn, WorkSheetStatusCfg, WorkSheetBtnCfg>();
}

// Returns the statuses or buttons that are assigned to a sheet. If there are none, returns `all`, which are those of
// the top sheet.
template <class Row, class Choice>
static QList<Row> chosen(const WorkSheet &sheet, const QList<Row> &all, Num Choice::*id,
                         const std::function<void(Row &, const Choice &)> &adapt)
{
    const auto choices = CodeTableCache::rows<Choice>("workSheetId = ?", {sheet.id.toDouble()});
    if (choices.isEmpty())
        return all;
    QList<Row> rows;
    for (const auto &choice : choices)
        for (auto row : CodeTableCache::rows<Row>("id = ?", {(choice.*id).toDouble()})) {
            adapt(row, choice);
            rows.append(row);
        }
    std::stable_sort(rows.begin(), rows.end(), [](const Row &a, const Row &b) { return a.listOrder < b.listOrder; });
    return rows;
}

std::optional<QList<WorkSheetDto>> LocalDBUtil::getWorkSheetByWinName(const QString &moduleCode, const QString &winName)
{
    if (localUser().isGroupLogin)
        return {};
    const bool known =
        codeRow<CodeBase>("parentCode = 'moduno' AND isHalt = 'F' AND code = ?", {moduleCode}).has_value();
    const auto top = codeRow<WorkSheet>("parentId IS NULL AND moduCode = ? AND winName = ?",
                                        {known ? moduleCode.trimmed() : QStringLiteral("00"), winName.trimmed()});
    if (!top)
        return QList<WorkSheetDto>();

    const QVariantList id{top->id.toDouble()};
    const auto statuses = CodeTableCache::rows<WorkStatus>("workSheetId = ? ORDER BY listOrder", id);
    const auto buttons = CodeTableCache::rows<WorkBtn>("workSheetId = ? AND isHalt = 'F' ORDER BY listOrder", id);
    const auto parts = CodeTableCache::rows<WorkSheet>("parentId = ? ORDER BY listOrder", id);
    QList<WorkSheetDto> sheets;
    for (const auto &sheet : parts.isEmpty() ? QList{*top} : parts) {
        auto &shown = sheets.emplaceBack();
        copyFields(sheet, shown);
        if (!(sheet.sysListMetaIdShow > 0))
            shown.sysListMetaIdShow = top->sysListMetaIdShow.toString();
        shown.workStatuses = parts.isEmpty() ? statuses
                                             : chosen<WorkStatus, WorkSheetStatusCfg>(
                                                   sheet, statuses, &WorkSheetStatusCfg::workStatusId,
                                                   [](auto &row, auto &choice) { row.isDefault = choice.isDefault; });
        shown.workBtns = parts.isEmpty() ? buttons
                                         : chosen<WorkBtn, WorkSheetBtnCfg>(sheet, buttons, &WorkSheetBtnCfg::workBtnId,
                                                                            [](auto &, auto &) {});
    }
    return sheets;
}
