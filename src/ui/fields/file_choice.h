#pragma once

#include "hotel/file/file_service.h"

class QWidget;

// Files that the user picks. A cancelled choice answers nothing.
namespace FileUtil {

// Filters are written "Pictures (*.png *.jpg)"; without any, all files are offered.
void openSingleWndForUpload(QWidget *parent, const Callback<QString> &chosen, const QStringList &filters = {},
                            const QString &title = {});
void openMultipleWndForUpload(QWidget *parent, const Callback<QStringList> &chosen, const QStringList &filters = {});

// The part of a name from outside that may be proposed to the user: it chooses no folder and hides nothing.
QString safeName(const QString &name);
// Asks where to, with the name proposed, and writes the file: whole, or not at all, which is told.
void saveFile(QWidget *parent, const QString &name, const QByteArray &content);
// Asks where to, with the name proposed, and downloads.
void downLoadFile(QWidget *parent, const QString &fileId, const QString &name,
                  const TransferHandlers<QString> &transfer);

} // namespace FileUtil
