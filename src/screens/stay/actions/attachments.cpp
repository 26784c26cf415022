#include "screens/stay/actions/attachments.h"

#include "base/date_utils.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_service.h"
#include "hotel/texts/row_texts.h"
#include "screens/profiles/attached_files.h"

namespace {

// Writes the number of attached files into `extraFlag`, which also contains other marks of the stay. Loads this field
// first, because the other marks may have changed.
void saveAttachmentCount(Num stayId, int count, const Callback<> &done)
{
    const auto saveMarks = [=](const std::optional<MasterBase> &base) {
        if (!base) // the stay no longer exists; the form stays open
            return;
        const auto marks = MivoUtil::marksWithAttachmentCount(base->extraFlag, count);
        MasterFacadeService::updateMasterBaseExtraFlag(stayId, marks, done);
    };
    MasterFacadeService::findMasterBaseByMasterBaseId(stayId.toString(), {UserManager::sessionContext(), saveMarks});
}

// Called after a file was added or removed.
void updateAttachmentCount(Num stayId, const Callback<> &done)
{
    const auto saveCount = [=](const QVariantList &files) { saveAttachmentCount(stayId, int(files.size()), done); };
    AttachedFiles::list(ownerTypeStay, stayId, {UserManager::sessionContext(), saveCount});
}

void upload(const QVariantMap &newFile, const Callback<> &saved)
{
    const Num stayId = newFile["stay"].toDouble();
    const auto updateCount = [=](Num /*fileId*/) { updateAttachmentCount(stayId, saved); };
    AttachedFiles::add(ownerTypeStay, stayId, newFile["path"].toString(), {UserManager::sessionContext(), updateCount});
}

} // namespace

StayRecordListDefinition attachmentListDefinition()
{
    return {.columns = {{"realName", "file_name", 190},
                        {"createUser", "user", 60},
                        {"createDatetime", "date_time_gridColumn", 100, GridColumn::Text, DateUtils::dayAndTimeMask}},
            .rowNameFields = "realName",
            .fetchRows = [](const FMasterDto &stay,
                            const ListCallback &rows) { AttachedFiles::list(ownerTypeStay, stay.masterBase.id, rows); },
            .fields = {AttachedFiles::createFilePathField()},
            .createPrefilledRow =
                [](const FMasterDto &stay) {
                    return QVariantMap{{"path", ""}, {"stay", stay.masterBase.id.toDouble()}};
                },
            .recordStore = RecordStore<QVariantMap>{.add = upload},
            .removeRow =
                [](const FMasterDto &stay, const QVariant &row, const CompletionHandler &done) {
                    const auto updateCount = [=, id = stay.masterBase.id] { updateAttachmentCount(id, done); };
                    AttachedFiles::remove(row, CompletionHandler(UserManager::sessionContext(), updateCount));
                },
            .areRowsEditable = false,
            .extraActionTextKey = "download",
            .runExtraAction = [](const FMasterDto &, const QVariant &file,
                                 const CompletionHandler &) { AttachedFiles::download(file); },
            .isExtraActionEnabledInHistory = true,
            .writeRowCountToStay =
                [](FMasterDto &stay, int files) {
                    // saveAttachmentCount() has changed the server's record. This is the copy on the screen.
                    auto &marks = stay.masterBase.extraFlag;
                    marks = MivoUtil::marksWithAttachmentCount(marks, files);
                }};
}
