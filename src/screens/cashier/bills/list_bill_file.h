#pragma once

#include "app/window/module_area.h"

class CompletionHandler;
class ListView;
class QProgressBar;

// The signed bills that the hotel keeps, to look at, print, take away and delete.
class ListBillFile : public HistroyClient
{
    Q_OBJECT

public:
    ListBillFile();
    ~ListBillFile() override;

    bool isGroup = false; // the files belong to the hotel's group

    void opened() override;
    void refresh() override;

private:
    void download(const QVariant &file);
    void loadContent(const QVariant &file, std::function<void(const QByteArray &content)> use);
    void remove(const QVariant &file, const CompletionHandler &done);

    ListView *list;
    QProgressBar *progress;
};

// Copies that were made to look at them, and are older than ten minutes by then.
void deleteOldPreviews(qint64 now = std::numeric_limits<qint64>::max());
