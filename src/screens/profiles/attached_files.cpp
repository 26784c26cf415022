#include "screens/profiles/attached_files.h"

#include "app/records/action_views.h"
#include "app/records/selected_row_actions.h"
#include "base/date_utils.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "hotel/staff/session.h"
#include "ui/fields/file_choice.h"
#include "ui/forms/form_dialog.h"
#include "ui/forms/layout.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/icon.h"
#include "ui/theme/theme.h"

#include <QAction>

namespace AttachedFiles {

void list(const QString &ownerType, Num ownerId, const Callback<QVariantList> &files)
{
    // FileFacadeService can't list files, so this is an SQL query. fromatSql() (meaning "format") fills in the ids of
    // the hotel.
    FCommonFacadeService::listBySql(
        bindSqlValues(
            fromatSql("select id, real_name as realName, create_user as createUser, create_datetime as "
                      "createDatetime from upload_file where hotel_group_id = #HOTEL_GROUP_ID# and hotel_id = "
                      "#HOTEL_ID# and service_name = ? and service_id = ? order by id"),
            {ownerType, ownerId.toDouble()}),
        files);
}

// Shows the error even if the user has closed the window meanwhile.
static Callback<QString> createTransferErrorHandler()
{
    return {UserManager::sessionContext(), [](const QString &error) { TheAlert::show(error); }};
}

FormField createFilePathField()
{
    auto *pathInput = new QLineEdit;
    auto *browseAction = pathInput->addAction(icon("more"), QLineEdit::TrailingPosition);
    QObject::connect(browseAction, &QAction::triggered, pathInput, [pathInput] {
        const Callback<QString> showChosenPath{pathInput, &QLineEdit::setText};
        FileUtil::openSingleWndForUpload(pathInput->window(), showChosenPath);
    });
    return {"path", "file_name", pathInput, {.check = required("attachment_not_exists")}};
}

void add(const QString &ownerType, Num ownerId, const QString &path, const Callback<Num> &added)
{
    UploadFile file;
    file.serviceName = ownerType;
    file.serviceId = ownerId;
    const HotelIds currentHotel;
    FileUtil::saveUploadFileForSingle(path, file, {.done = added, .failed = createTransferErrorHandler()},
                                      currentHotel);
}

void remove(const QVariant &file, const Callback<> &removed)
{
    UploadFile deletedFile;
    deletedFile.id = value(file, "id").toDouble();
    FileFacadeService::deleteUploadFile(deletedFile, removed);
}

void download(const QVariant &file)
{
    FileUtil::downLoadFile(Popup::applicationWindow(), valueToText(value(file, "id")),
                           value(file, "realName").toString(), {.done = {}, .failed = createTransferErrorHandler()});
}

static void openAddFileForm(const QString &ownerType, Num ownerId, const CompletionHandler &done)
{
    const auto addSelectedFile = [=](const QVariantMap &input, const CompletionHandler &sent) {
        add(ownerType, ownerId, input["path"].toString(), sent);
    };
    auto *dialog =
        new FormDialog("attachment", QVariantMap{{"path", QString()}}, {createFilePathField()}, addSelectedFile);
    dialog->open(done);
}

void openWindow(const QString &ownerType, Num ownerId, const Callback<int> &countChanged)
{
    auto *filesWindow = new AbstractWnd("attachment");
    auto *fileList = new ListView({.source = [=](const ListCallback &answer) { list(ownerType, ownerId, answer); },
                                   .columns = {{"realName", "file_name", 260},
                                               {"createUser", "user", 80},
                                               {"createDatetime", "date_time_gridColumn", 130, GridColumn::Text,
                                                DateUtils::shortDateAndTimeMask}},
                                   .rowNameFields = "realName"});
    constexpr auto actionOnEnterOrDoubleClick = "download";
    auto *actions = new SelectedRowActions(
        fileList,
        {createAddAction([=](const CompletionHandler &done) { openAddFileForm(ownerType, ownerId, done); }),
         {.caption = "download", .icon = "download", .isEnabled = &QVariant::isValid, .execute = download},
         {.caption = "delete_label",
          .icon = "delete",
          .isEnabled = &QVariant::isValid,
          .question = "sure_delete",
          .execute = remove}},
        actionOnEnterOrDoubleClick);
    auto reportChangedCount = [=, lastCount = std::optional<int>()]() mutable {
        const int count = int(fileList->fetchedRows().size());
        const bool isFirstLoad = !lastCount; // not a change
        const bool isChanged = !isFirstLoad && *lastCount != count;
        lastCount = count;
        if (isChanged)
            countChanged(count);
    };
    QObject::connect(fileList, &ListView::displayedRowsChanged, filesWindow, reportChangedCount);
    fileList->setMinimumSize(Theme::size(520), Theme::size(260));
    Column{new ActionBar(actions), {fileList, 1}}.attachTo(filesWindow->content());
    filesWindow->showCloseButton(true);
    filesWindow->open();
    fileList->search();
}

} // namespace AttachedFiles
