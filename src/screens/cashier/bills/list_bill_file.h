#pragma once

#include "app/window/module_area.h"

class Done;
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
    void load(const QVariant &file, std::function<void(const QByteArray &content)> use);
    void remove(const QVariant &file, const Done &done);

    ListView *list;
    QProgressBar *progress;
};

// Copies that were made to look at them, and are older than ten minutes by then.
void deletePreviews(qint64 now = std::numeric_limits<qint64>::max());
