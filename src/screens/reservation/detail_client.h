#pragma once

#include "app/window/module_area.h"
#include "screens/stay/record/shown_stay.h"

class StaySummary;

// A reservation at a glance, with what waits for its guest and what was paid. Nothing is changed here.
class ResrvDetailClient : public HistroyClient
{
    Q_OBJECT

public:
    ResrvDetailClient();
    void dealWithData(const QVariant &data) override;
    QVariant returnHistroyData() override { return QVariant::fromValue(*stay); }

private:
    ShownStay stay;
    QList<StaySummary *> parts;
};
