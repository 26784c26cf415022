#include "screens/cashier/bills/list_bill_file.h"

#include "app/desk_devices.h"
#include "app/records/selected_row_actions.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "local/store/storage.h"
#include "ui/fields/file_choice.h"
#include "ui/forms/layout.h"
#include "ui/panels/the_alert.h"

#include <QDateTime>
#include <QDesktopServices>
#include <QDir>
#include <QProgressBar>
#include <QPushButton>
#include <QUrl>

namespace {

constexpr auto signedBillsSql =
    "SELECT a.`id` AS fileId, a.`service_id` AS masterId, g.`name` AS guestName, a.`real_name` AS fileName, "
    "a.`size` AS fileSize, a.`create_datetime` AS createDatetime, a.`modify_datetime` AS modifyDatetime, "
    "a.`create_user` AS createUser "
    "FROM `upload_file` a INNER JOIN `master_guest` g ON a.`service_id` = g.`id` AND g.`hotel_group_id` = "
    "#HOTEL_GROUP_ID# AND g.`hotel_id` = #HOTEL_ID# WHERE a.`service_name` IN ('GUEST_BASE', 'MASTER') AND "
    "a.`file_type` = '.pdf' AND a.`hotel_group_id` = #HOTEL_GROUP_ID# AND a.`hotel_id` = #HOTEL_ID#";

void fetchSignedBills(const ListCallback &show)
{
    const auto sqlWithHotelIds = fromatSql(signedBillsSql); // replaces #HOTEL_GROUP_ID# and #HOTEL_ID#
    FCommonFacadeService::listBySql(sqlWithHotelIds, show);
}

QString previewFolder() { return storageFolder() + "/previewTemp"; }

void openPdfPreview(const QByteArray &content)
{
    const auto path = QStringLiteral("%1/i_%2.pdf").arg(previewFolder()).arg(QDateTime::currentMSecsSinceEpoch());
    QFile file(path);
    const bool isSaved =
        QDir().mkpath(previewFolder()) && file.open(QFile::WriteOnly) && file.write(content) == content.size();
    if (!isSaved) {
        TheAlert::show(path + u'\n' + file.errorString());
        return;
    }
    file.close();
    if (QDesktopServices::openUrl(QUrl::fromLocalFile(path)))
        return;
    file.remove();
    TheAlert::show(Language::text("preview_no_program"));
}

QString fileIdText(const QVariant &file) { return Num(value(file, "fileId").toDouble()).toString(); }

} // namespace

void deleteOldPreviews(qint64 now)
{
    constexpr qint64 tenMinutes = 10 * 60 * 1000;
    // This program only creates previews as .pdf files. Previews with the ending .doc are deleted, too.
    for (const auto &file : QDir(previewFolder()).entryInfoList({"i_*.pdf", "i_*.doc"}, QDir::Files)) {
        bool isNumber = false;
        const auto createdAt = file.completeBaseName().mid(2).toLongLong(&isNumber); // part of the name: "i_TIME.pdf"
        if (isNumber && now - createdAt > tenMinutes)
            QFile::remove(file.filePath());
    }
}

void deleteAllPreviews()
{
    constexpr auto endOfTime = std::numeric_limits<qint64>::max(); // all previews are old then
    deleteOldPreviews(endOfTime);
}

ListBillFile::ListBillFile()
    : downloadProgressBar(new QProgressBar)
{
    list = new ListView(
        {.source = fetchSignedBills,
         .columns = {{"guestName", "guest_name", 180},
                     {"masterId", "accounts", 100},
                     {"fileName", "file_name", 260},
                     {"createUser", "create_user", 100},
                     {"createDatetime", "file_created", 150, GridColumn::Text, DateUtils::dateAndTimeMask},
                     {"modifyDatetime", "file_modified", 150, GridColumn::Text, DateUtils::dateAndTimeMask}},
         .identity = "fileId",
         .rowNameFields = "guestName createDatetime"});
    downloadProgressBar->hide();
    const auto printFile = [](const QByteArray &content) { DeskDevices::print(IntSocketUtil::printFile(content)); };
    auto *actions = new SelectedRowActions(
        list,
        {{.caption = "download",
          .icon = "download",
          .isEnabled = &QVariant::isValid,
          .execute = [this](const QVariant &file) { downloadBill(file); }},
         {.caption = "preview",
          .icon = "picture",
          .isEnabled = &QVariant::isValid,
          .execute = [this](const QVariant &file) { fetchFileContent(file, openPdfPreview); }},
         {.caption = "print",
          .icon = "print",
          .isEnabled = &QVariant::isValid,
          .execute = [=, this](const QVariant &file) { fetchFileContent(file, printFile); }},
         {.caption = "delete_label",
          .icon = "delete",
          .isEnabled = &QVariant::isValid,
          .question = "signed_bill_delete",
          .execute = [this](const QVariant &file, const CompletionHandler &done) { deleteUploadedFile(file, done); }},
         createReturnToHomeScreenAction("close_label")});
    Column{Row{noMargin, {new ActionBar(actions), 1}, downloadProgressBar}, {list, 1}}.attachTo(this);
    setRefreshButtonEnabled(true);
}

ListBillFile::~ListBillFile() { deleteAllPreviews(); }

void ListBillFile::opened()
{
    if (!list->isLoaded())
        refresh();
}

void ListBillFile::refresh()
{
    list->search();
    deleteOldPreviews(QDateTime::currentMSecsSinceEpoch());
}

void ListBillFile::downloadBill(const QVariant &file)
{
    const auto showDownloadResult = [this](const char *message) {
        downloadProgressBar->hide();
        TheAlert::show(Language::text(message));
    };
    const auto handleDone = [=](const QString &) { showDownloadResult("signed_bill_downloaded"); };
    const auto handleFailure = [=](const QString &) { showDownloadResult("signed_bill_download_failed"); };
    const auto fileSize = value(file, "fileSize").toLongLong();
    const auto showProgress = [this, fileSize](qint64 receivedBytes, qint64 /* total, or -1 if it is unknown */) {
        downloadProgressBar->show();
        downloadProgressBar->setRange(0, int(fileSize));
        downloadProgressBar->setValue(int(receivedBytes));
    };
    FileUtil::downLoadFile(
        this, fileIdText(file), value(file, "fileName").toString(),
        {.done = {this, handleDone}, .failed = {this, handleFailure}, .progress = {this, showProgress}});
}

void ListBillFile::fetchFileContent(const QVariant &file, std::function<void(const QByteArray &content)> handleContent)
{
    const auto showError = [](const QString &error) { TheAlert::show(error); };
    FileUtil::downloadFileContent(fileIdText(file),
                                  {.done = {this, std::move(handleContent)}, .failed = {this, showError}});
}

void ListBillFile::deleteUploadedFile(const QVariant &file, const CompletionHandler &done)
{
    UploadFile request;
    request.id = value(file, "fileId").toDouble();
    // `isGroup` is always false in this program, which only lists the hotel's own files.
    const auto &deleteRemoteFile =
        isGroup ? FileFacadeService::deleteUploadFileGroup : FileFacadeService::deleteUploadFile;
    const auto showError = [](const Fault &) { TheAlert::show(Language::text("signed_bill_delete_failed")); };
    deleteRemoteFile(request, done, {this, showError});
}
