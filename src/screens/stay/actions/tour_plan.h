#pragma once

#include "ui/panels/dialog.h"

class ListView;

// The reservations and rooms that a tour needs, by their days. One that is picked opens.
class TourPlanWnd : public AbstractWnd
{
    Q_OBJECT

public:
    explicit TourPlanWnd(const QString &tourNo);
    void opened() override;

private:
    ListView *list;
};
