#pragma once

#include "app/window/module_area.h"
#include "ui/panels/dialog.h"

class ListView;

// The screen that lists the door cards that were made or cancelled on a business day.
class DoorcardLogWnd : public HistroyClient
{
    Q_OBJECT

public:
    DoorcardLogWnd();
    void opened() override;
    void refresh() override;

private:
    ListView *list;
};

// The same list in a dialog: for one stay, or for all if `stay` is empty.
class DoorcardLogDiolog : public AbstractWnd
{
    Q_OBJECT

public:
    explicit DoorcardLogDiolog(const QString &stay = {});

private:
    void opened() override;

    ListView *list;
};
