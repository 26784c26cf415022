#include "ui/fields/file_choice.h"

#include "ui/panels/the_alert.h"
#include "ui/panels/toast.h"

#include <QFileDialog>
#include <QRegularExpression>
#include <QSaveFile>

namespace FileUtil {

static void showOpenDialog(QWidget *parent, QFileDialog::FileMode mode, const QStringList &filters,
                           const QString &title, const std::function<void(const QStringList &paths)> &chosen)
{
    auto *dialog = new QFileDialog(parent, title);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setFileMode(mode);
    if (!filters.isEmpty())
        dialog->setNameFilters(filters);
    QObject::connect(dialog, &QFileDialog::filesSelected, dialog, chosen);
    dialog->open();
}

static void showSaveDialog(QWidget *parent, const QString &defaultName,
                           const std::function<void(const QString &path)> &chosen)
{
    auto *dialog = new QFileDialog(parent);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setFileMode(QFileDialog::AnyFile);
    dialog->setAcceptMode(QFileDialog::AcceptSave);
    dialog->selectFile(defaultName);
    dialog->setDefaultSuffix(QFileInfo(defaultName).suffix()); // added if the user types a name without a suffix
    QObject::connect(dialog, &QFileDialog::filesSelected, dialog,
                     [chosen](const QStringList &paths) { chosen(paths.value(0)); });
    dialog->open();
}

// Only lets the user choose a file; doesn't upload it.
void openSingleWndForUpload(QWidget *parent, const Callback<QString> &chosen, const QStringList &filters,
                            const QString &title)
{
    showOpenDialog(parent, QFileDialog::ExistingFile, filters, title,
                   [chosen](const QStringList &paths) { chosen(paths.value(0)); });
}

void openMultipleWndForUpload(QWidget *parent, const Callback<QStringList> &chosen, const QStringList &filters)
{
    showOpenDialog(parent, QFileDialog::ExistingFiles, filters, {},
                   [chosen](const QStringList &paths) { chosen(paths); });
}

QString fileNameWithoutFolders(const QString &name)
{
    static const QRegularExpression folderSeparator(QStringLiteral("[/\\\\]"));
    auto fileName = name.section(folderSeparator, -1).simplified();
    while (fileName.startsWith(u'.') || fileName.startsWith(u' '))
        fileName.remove(0, 1);
    return fileName;
}

void saveFileAs(QWidget *parent, const QString &name, const QByteArray &content)
{
    // The name may be the title of a report, such as "Arrivals 1/2". Replaces characters that aren't allowed in file
    // names. A backslash isn't replaced: fileNameWithoutFolders() removes it and the text before it.
    static const QRegularExpression forbiddenCharacters(QStringLiteral("[/:*?\"<>|]"));
    const auto defaultName = fileNameWithoutFolders(QString(name).replace(forbiddenCharacters, QStringLiteral("-")));
    showSaveDialog(parent, defaultName, [content](const QString &path) {
        QSaveFile file(path);
        const bool isSaved = file.open(QIODevice::WriteOnly) && file.write(content) == content.size() && file.commit();
        if (isSaved)
            showToast(Language::text("comm_save_success"));
        else
            TheAlert::show(path + '\n' + file.errorString());
    });
}

void downLoadFile(QWidget *parent, const QString &fileId, const QString &name, const TransferOptions<QString> &transfer)
{
    const auto downloadToPath = [=](const QString &path) { downLoadFile(fileId, path, transfer); };
    showSaveDialog(parent, fileNameWithoutFolders(name), downloadToPath);
}

} // namespace FileUtil
