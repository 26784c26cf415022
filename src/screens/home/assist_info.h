#pragma once

#include "base/timer.h"
#include "hotel/workstation/weather.h"
#include "ui/panels/oc_container.h"

class QLabel;
class QPushButton;

// What a guest asks the desk about: the time, the weather, the way. The other links of the screen stand there, too.
class AssistInfo : public OCContainer
{
    Q_OBJECT

public:
    AssistInfo();
    void opened() override;
    void closed() override;
    void timeRefresh();

private:
    void showWeather(const QList<WeatherWeb::Day> &days);

    QLabel *times;
    std::array<QLabel *, 3> td, weatherIcons;
    QPushButton *map, *contacts;
    PeriodicTask clock;
};
