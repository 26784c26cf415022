#pragma once

#include "hotel/file/file_service.h"

class QWidget;

// File dialogs. If the user cancels a dialog, its callback isn't called.
namespace FileUtil {

// Lets the user choose one file, for example to upload it. A filter looks like "Pictures (*.png *.jpg)". Without
// filters, all files are shown.
void openSingleWndForUpload(QWidget *parent, const Callback<QString> &chosen, const QStringList &filters = {},
                            const QString &title = {});
void openMultipleWndForUpload(QWidget *parent, const Callback<QStringList> &chosen, const QStringList &filters = {});

// Returns a safe file name for a save dialog. Removes folders and leading dots, because the name may come from the
// server or a guest.
QString fileNameWithoutFolders(const QString &name);
// Asks the user where to save a file, with `name` as the default, and writes it. Shows an error if that fails.
void saveFileAs(QWidget *parent, const QString &name, const QByteArray &content);
// Asks the user where to save a file, with `name` as the default, and downloads it from the server.
void downLoadFile(QWidget *parent, const QString &fileId, const QString &name,
                  const TransferOptions<QString> &transfer);

} // namespace FileUtil
