#pragma once

#include "app/window/module_area.h"

class CompletionHandler;
class ListView;
class QProgressBar;

// Lists the signed bills that the server stores, to display, print, download or delete them.
class ListBillFile : public HistroyClient
{
    Q_OBJECT

public:
    ListBillFile();
    ~ListBillFile() override;

    bool isGroup = false; // the files belong to the hotel group instead of the hotel

    void opened() override;
    void refresh() override;

private:
    void downloadBill(const QVariant &file);
    void fetchFileContent(const QVariant &file, std::function<void(const QByteArray &content)> handleContent);
    void deleteUploadedFile(const QVariant &file, const CompletionHandler &done);

    ListView *list;
    QProgressBar *downloadProgressBar;
};

// Deletes the temporary files of displayed bills that are over ten minutes old at `now`.
void deleteOldPreviews(qint64 now);
void deleteAllPreviews();
