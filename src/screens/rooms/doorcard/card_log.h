#pragma once

#include "app/window/module_area.h"
#include "ui/panels/dialog.h"

class ListView;

// The cards that were made and taken back on a business day.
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

// The same for one stay, or for all.
class DoorcardLogDiolog : public AbstractWnd
{
    Q_OBJECT

public:
    explicit DoorcardLogDiolog(const QString &stay = {});

private:
    void opened() override;

    ListView *list;
};
