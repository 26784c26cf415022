#include "ui/fields/file_choice.h"

#include "ui/panels/the_alert.h"
#include "ui/panels/toast.h"

#include <QFileDialog>
#include <QRegularExpression>
#include <QSaveFile>

namespace FileUtil {

static void showFileDialog(QWidget *parent, QFileDialog::FileMode mode, const QStringList &filters,
                           const std::function<void(const QStringList &paths)> &chosen, const QString &name = {},
                           const QString &title = {})
{
    auto *dialog = new QFileDialog(parent, title);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setFileMode(mode);
    if (mode == QFileDialog::AnyFile)
        dialog->setAcceptMode(QFileDialog::AcceptSave);
    if (!filters.isEmpty())
        dialog->setNameFilters(filters);
    dialog->selectFile(name);
    dialog->setDefaultSuffix(QFileInfo(name).suffix()); // added if the user types a name without a suffix
    QObject::connect(dialog, &QFileDialog::filesSelected, dialog, chosen);
    dialog->open();
}

void openSingleWndForUpload(QWidget *parent, const Callback<QString> &chosen, const QStringList &filters,
                            const QString &title)
{
    showFileDialog(
        parent, QFileDialog::ExistingFile, filters, [chosen](const QStringList &paths) { chosen(paths.value(0)); }, {},
        title);
}

void openMultipleWndForUpload(QWidget *parent, const Callback<QStringList> &chosen, const QStringList &filters)
{
    showFileDialog(parent, QFileDialog::ExistingFiles, filters, [chosen](const QStringList &paths) { chosen(paths); });
}

QString fileNameWithoutFolders(const QString &name)
{
    auto safe = name.section(QRegularExpression(QStringLiteral("[/\\\\]")), -1).simplified();
    while (safe.startsWith(u'.') || safe.startsWith(u' '))
        safe.remove(0, 1);
    return safe;
}

void saveFileAs(QWidget *parent, const QString &name, const QByteArray &content)
{
    // The name may be the title of a report. Characters that aren't allowed in file names are replaced.
    static const QRegularExpression forbidden(QStringLiteral("[\\/:*?\"<>|]"));
    showFileDialog(
        parent, QFileDialog::AnyFile, {},
        [content](const QStringList &paths) {
            QSaveFile file(paths.value(0));
            if (!file.open(QIODevice::WriteOnly) || file.write(content) != content.size() || !file.commit())
                TheAlert::show(paths.value(0) + '\n' + file.errorString());
            else
                showToast(Language::text("comm_save_success"));
        },
        fileNameWithoutFolders(QString(name).replace(forbidden, QStringLiteral("-"))));
}

void downLoadFile(QWidget *parent, const QString &fileId, const QString &name, const TransferOptions<QString> &transfer)
{
    showFileDialog(
        parent, QFileDialog::AnyFile, {},
        [=](const QStringList &paths) { downLoadFile(fileId, paths.value(0), transfer); },
        fileNameWithoutFolders(name));
}

} // namespace FileUtil
