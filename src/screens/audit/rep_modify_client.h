#pragma once

#include "app/window/module_area.h"

class DateField;
class AutoSaveSheet;
class QLabel;

// The figures of a past day as they were stored, to be corrected by hand, and the reports of a day made again.
class RepModifyClient : public HistroyClient
{
    Q_OBJECT

public:
    RepModifyClient();
    void opened() override;
    void refresh() override;

private:
    void showChanges();
    void rebuild();

    DateField *const selectedDate, *const reDate;
    QLabel *const changesLabel;
    AutoSaveSheet *const dg;
    QHash<QString, QVariant> originalRows; // the rows as they came, before anything was typed
};
