#pragma once

#include "app/window/module_area.h"

class DateField;
class AutoSaveSheet;
class ListCallback;
class QLabel;

// Lets the user correct the figures in the report of a past day, and generate the reports of a day again.
class RepModifyClient : public HistroyClient
{
    Q_OBJECT

public:
    RepModifyClient();
    void opened() override;
    void refresh() override;

private:
    void fetchRowsAndKeepOriginals(const QString &day, const ListCallback &show);
    void showAmountChanges();
    void rebuildReportsOfDay();

    DateField *const selectedDate, *const reDate; // the day that is shown, and the one to generate reports for
    QLabel *const changesLabel;
    AutoSaveSheet *const dg;               // the figures, which are saved after each edit
    QHash<QString, QVariant> originalRows; // by id: the server's rows before the user edited them
};
