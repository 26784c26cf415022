#include "screens/bills/list_bill_file.h"

#include "app/desk_devices.h"
#include "base/language.h"
#include "hotel/staff/session.h"
#include "hotel/system/common_service.h"
#include "hotel/system/sql.h"
#include "local/store/storage.h"
#include "ui/fields/file_choice.h"
#include "ui/forms/layout.h"
#include "ui/lists/list_view.h"
#include "ui/panels/the_alert.h"

#include <QDateTime>
#include <QDesktopServices>
#include <QDir>
#include <QProgressBar>
#include <QPushButton>
#include <QUrl>

namespace {

constexpr auto files =
    "SELECT a.`id` AS fileId, a.`service_id` AS masterId, g.`name` AS guestName, a.`real_name` AS fileName, a.`size` "
    "AS "
    "fileSize, a.`create_datetime` AS createDatetime, a.`modify_datetime` AS modifyDatetime, a.`create_user` AS "
    "createUser "
    "FROM `upload_file` a INNER JOIN `master_guest` g ON a.`service_id` = g.`id` AND g.`hotel_group_id` = "
    "#HOTEL_GROUP_ID# AND g.`hotel_id` = #HOTEL_ID# WHERE a.`service_name` IN ('GUEST_BASE', 'MASTER') AND "
    "a.`file_type` "
    "= '.pdf' AND a.`hotel_group_id` = #HOTEL_GROUP_ID# AND a.`hotel_id` = #HOTEL_ID#";

void findFiles(const ListQuery &, const ListAnswer &show) { FCommonFacadeService::listBySql(fromatSql(files), show); }

QString previewFolder() { return storageFolder() + "/previewTemp"; }

void openPreview(const QByteArray &content)
{
    const auto path = QStringLiteral("%1/i_%2.pdf").arg(previewFolder()).arg(QDateTime::currentMSecsSinceEpoch());
    QFile file(path);
    if (QDir().mkpath(previewFolder()) && file.open(QFile::WriteOnly) && file.write(content) == content.size()) {
        file.close();
        if (QDesktopServices::openUrl(QUrl::fromLocalFile(path)))
            return;
        file.remove();
        TheAlert::show(Language::text("preview_no_program"));
    } else
        TheAlert::show(path + u'\n' + file.errorString());
}

QString idOf(const QVariant &file) { return Num(value(file, "fileId").toDouble()).toString(); }

} // namespace

void deletePreviews(const QString &folder, qint64 now)
{
    for (const auto &file : QDir(folder).entryInfoList({"i_*.pdf", "i_*.doc"}, QDir::Files)) {
        bool isNumber = false;
        const auto made = file.completeBaseName().mid(2).toLongLong(&isNumber);
        if (isNumber && now - made > 600'000)
            QFile::remove(file.filePath());
    }
}

ListBillFile::ListBillFile()
    : progress(new QProgressBar)
{
    const QString time = "YYYY-MM-DD JJ:NN";
    list = new ListView({.source = findFiles,
                         .columns = {{"guestName", "guest_name", 180},
                                     {"masterId", "accounts", 100},
                                     {"fileName", "file_name", 260},
                                     {"createUser", "create_user", 100},
                                     {"createDatetime", "file_created", 150, GridColumn::Text, time},
                                     {"modifyDatetime", "file_modified", 150, GridColumn::Text, time}},
                         .identity = "fileId"});
    progress->hide();

    Row buttons{progress, stretch};
    const auto add = [&](const char *text, std::function<void(const QVariant &file)> press) {
        auto *button = pushButton(text, this, [this, press = std::move(press)] { press(list->grid->selectedItem()); });
        button->setEnabled(false);
        connect(list->grid, &Grid::rowsSelected, button,
                [this, button] { button->setEnabled(list->grid->selectedItem().isValid()); });
        buttons->addWidget(button);
    };
    add("download", [this](const QVariant &file) { download(file); });
    add("preview", [this](const QVariant &file) { load(file, openPreview); });
    add("print", [this](const QVariant &file) {
        load(file, [](const QByteArray &content) { DeskDevices::print(IntSocketUtil::printFile(content)); });
    });
    add("delete_label", [this](const QVariant &file) { remove(file); });
    buttons->addWidget(pushButton("close_label", this, [this] { container()->unloadClient(); }));
    Column{{list, 1}, buttons}.attachTo(this);
    connect(UserManager::whileLoggedIn(), &QObject::destroyed,
            [] { deletePreviews(previewFolder(), std::numeric_limits<qint64>::max()); });
    setRefreshEnable(true);
}

void ListBillFile::opened()
{
    if (!std::exchange(isLoaded, true))
        refresh();
}

void ListBillFile::refresh()
{
    list->search();
    deletePreviews(previewFolder(), QDateTime::currentMSecsSinceEpoch());
}

void ListBillFile::download(const QVariant &file)
{
    const auto end = [this](const char *text, const char *title) {
        progress->hide();
        TheAlert::show(QString::fromUtf8(text), QString::fromUtf8(title));
    };
    const auto size = value(file, "fileSize").toLongLong();
    FileUtil::downLoadFile(this, idOf(file), value(file, "fileName").toString(),
                           {.done = {this, [end](const QString &) { end("下载成功", "下载成功"); }},
                            .failed = {this, [end](const QString &) { end("下载发生错误", "下载错误"); }},
                            .progress = {this, [this, size](qint64 done, qint64) {
                                             progress->show();
                                             progress->setRange(0, int(size));
                                             progress->setValue(int(done));
                                         }}});
}

void ListBillFile::load(const QVariant &file, std::function<void(const QByteArray &content)> use)
{
    FileUtil::loadFile(idOf(file), {.done = {this, std::move(use)},
                                    .failed = {this, [](const QString &error) { TheAlert::show(error); }}});
}

void ListBillFile::remove(const QVariant &file)
{
    const auto really = [this, file] {
        UploadFile wanted;
        wanted.id = value(file, "fileId").toDouble();
        const auto &call = isGroup ? FileFacadeService::deleteUploadFileGroup : FileFacadeService::deleteUploadFile;
        call(wanted,
             {this,
              [this, file] {
                  if (const int row = list->grid->model()->find(file); row >= 0)
                      list->grid->model()->removeRow(row);
              }},
             {this,
              [](const Fault &) { TheAlert::show(QStringLiteral("删除附件时发生错误!"), QStringLiteral("错误:")); }});
    };
    TheAlert::show(QStringLiteral("您真的要删除吗？"), QStringLiteral("是否删除"), TheAlert::YES | TheAlert::NO,
                   nullptr,
                   {this,
                    [really](TheAlert::Button pressed) {
                        if (pressed == TheAlert::YES)
                            really();
                    }},
                   {.defaultButtonFlag = TheAlert::NO});
}
