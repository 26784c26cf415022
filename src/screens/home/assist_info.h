#pragma once

#include "base/timer.h"
#include "hotel/workstation/weather.h"
#include "ui/panels/oc_container.h"

class QLabel;
class QPushButton;

// Information that guests often ask for: the time, the weather and a map. Also links to messages and contacts.
class AssistInfo : public OCContainer
{
    Q_OBJECT

public:
    AssistInfo();
    void opened() override;
    void closed() override;
    void timeRefresh();

private:
    void showWeather(const QList<WeatherWeb::ForecastDay> &days);

    QLabel *times;                            // the time, the weekday and the date
    std::array<QLabel *, 3> td, weatherIcons; // the weather of three days: `td` are the texts
    QPushButton *map, *phoneDirectoryButton;
    PeriodicTask periodicTimeUpdate;
};
