#pragma once

#include "app/window/module_area.h"
#include "screens/stay/record/shown_stay.h"

class StepSummaryPanel;

// A read-only overview of a reservation, its notices and payments.
class ResrvDetailClient : public HistroyClient
{
    Q_OBJECT

public:
    ResrvDetailClient();
    void dealWithData(const QVariant &data) override;
    // Returns the reservation to show again when the user comes back to this screen.
    QVariant returnHistroyData() override { return QVariant::fromValue(*stay); }

private:
    ShownStay stay;
    QList<StepSummaryPanel *> summaryWidgets;
};
