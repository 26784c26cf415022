#include "screens/stay/actions/attachments.h"

#include "base/date_utils.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_service.h"
#include "hotel/texts/row_texts.h"
#include "screens/profiles/attached_files.h"

namespace {

// Loads the stay's current flags first, because other flags in the same field may have changed.
void saveAttachmentCount(Num stay, const Callback<> &done)
{
    auto *login = UserManager::sessionContext();
    const auto updateFlags = [=](const QVariantList &files) {
        MasterFacadeService::findMasterBaseByMasterBaseId(
            stay.toString(), {login, [=, count = int(files.size())](const std::optional<MasterBase> &base) {
                                  if (base)
                                      MasterFacadeService::updateMasterBaseExtraFlag(
                                          stay, MivoUtil::marksWithAttachmentCount(base->extraFlag, count), done);
                              }});
    };
    AttachedFiles::list("MASTER", stay, {login, updateFlags});
}

void upload(const QVariantMap &newFile, const Callback<> &saved)
{
    const Num stay = newFile["stay"].toDouble();
    AttachedFiles::add("MASTER", stay, newFile["path"].toString(),
                       {UserManager::sessionContext(), [=](Num) { saveAttachmentCount(stay, saved); }});
}

} // namespace

StayRecordListDefinition attachmentListDefinition()
{
    return {.columns = {{"realName", "file_name", 190},
                        {"createUser", "user", 60},
                        {"createDatetime", "date_time_gridColumn", 100, GridColumn::Text, DateUtils::dayAndTimeMask}},
            .rowNameFields = "realName",
            .fetchRows = [](const FMasterDto &stay,
                            const ListCallback &rows) { AttachedFiles::list("MASTER", stay.masterBase.id, rows); },
            .fields = {AttachedFiles::createFilePathField()},
            .createPrefilledRow =
                [](const FMasterDto &stay) {
                    return QVariantMap{{"path", ""}, {"stay", stay.masterBase.id.toDouble()}};
                },
            .recordStore = RecordStore<QVariantMap>{.add = upload},
            .removeRow =
                [](const FMasterDto &stay, const QVariant &row, const CompletionHandler &done) {
                    AttachedFiles::remove(
                        row, CompletionHandler(UserManager::sessionContext(),
                                               [=, id = stay.masterBase.id] { saveAttachmentCount(id, done); }));
                },
            .areRowsEditable = false,
            .extraActionTextKey = "download",
            .runExtraAction = [](const FMasterDto &, const QVariant &file,
                                 const CompletionHandler &) { AttachedFiles::download(file); },
            .isExtraActionEnabledInHistory = true,
            .writeRowCountToStay =
                [](FMasterDto &stay, int files) {
                    auto &flags = stay.masterBase.extraFlag;
                    flags = MivoUtil::marksWithAttachmentCount(flags, files);
                }};
}
