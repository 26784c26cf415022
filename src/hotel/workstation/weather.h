#pragma once

#include "base/callback.h"

#include <QStringList>

// The forecast for the hotel's town, from the address that config.xml names.
namespace WeatherWeb {

struct Day
{
    const char *day;     // the text of "Today" ...
    QString description; // "多云"
    QString detail;      // degrees and wind, a line each
    QString picture;     // its name at the service, such as "1.gif"
};

bool isConfigured();
// Today and the two days after it; none when the service has no answer.
void getWeatherByName(Callback<QList<Day>> done);
void getPicture(const QString &name, Callback<QByteArray> done);
// From the service's list of texts, where each thing has its place.
QList<Day> parseForecast(const QStringList &texts);

} // namespace WeatherWeb
