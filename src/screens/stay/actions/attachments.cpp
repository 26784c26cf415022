#include "screens/stay/actions/attachments.h"

#include "hotel/staff/session.h"
#include "hotel/stay/stay_service.h"
#include "hotel/texts/row_texts.h"
#include "screens/profiles/attached_files.h"

namespace {

// Other marks may have been set since the stay was loaded.
void countFiles(Num stay, const Reply<> &done)
{
    auto *login = UserManager::whileLoggedIn();
    const auto mark = [=](const QVariantList &files) {
        MasterFacadeService::findMasterBaseByMasterBaseId(
            stay.toString(), {login, [=, count = int(files.size())](const std::optional<MasterBase> &now) {
                                  if (now)
                                      MasterFacadeService::updateMasterBaseExtraFlag(
                                          stay, MivoUtil::withAttachments(now->extraFlag, count), done);
                              }});
    };
    AttachedFiles::list("MASTER", stay, {login, mark});
}

void upload(const QVariantMap &chosen, const Reply<> &saved)
{
    const Num stay = chosen["stay"].toDouble();
    AttachedFiles::add("MASTER", stay, chosen["path"].toString(),
                       {UserManager::whileLoggedIn(), [=](Num) { countFiles(stay, saved); }});
}

} // namespace

StayRecords attachments()
{
    return {.columns = {{"realName", "file_name", 190},
                        {"createUser", "user", 60},
                        {"createDatetime", "date_time_gridColumn", 100, GridColumn::Text, "MM-DD JJ:NN"}},
            .names = "realName",
            .load = [](const FMasterDto &stay,
                       const ListAnswer &rows) { AttachedFiles::list("MASTER", stay.masterBase.id, rows); },
            .fields = {AttachedFiles::path()},
            .fresh =
                [](const FMasterDto &stay) {
                    return QVariantMap{{"path", ""}, {"stay", stay.masterBase.id.toDouble()}};
                },
            .stored = Stored<QVariantMap>{.add = upload},
            .remove =
                [](const FMasterDto &stay, const QVariant &row, const Done &done) {
                    AttachedFiles::remove(row, Done(UserManager::whileLoggedIn(),
                                                    [=, id = stay.masterBase.id] { countFiles(id, done); }));
                },
            .changes = false,
            .other = "download",
            .otherCall = [](const FMasterDto &, const QVariant &file, const Done &) { AttachedFiles::download(file); },
            .otherReads = true,
            .counted =
                [](FMasterDto &stay, int files) {
                    auto &marks = stay.masterBase.extraFlag;
                    marks = MivoUtil::withAttachments(marks, files);
                }};
}
