#pragma once

#include "ui/panels/dialog.h"

class ListView;

// Lists the reservations and rooms of a tour group, sorted by arrival. A double click or Enter opens one.
class TourPlanWnd : public AbstractWnd
{
    Q_OBJECT

public:
    explicit TourPlanWnd(const QString &tourNo);
    void opened() override;

private:
    ListView *list;
};
