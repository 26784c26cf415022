#pragma once

#include "base/callback.h"

#include <QStringList>

// Fetches the weather forecast for the hotel's town. The URL of the weather service is set in config.xml.
namespace WeatherWeb {

struct ForecastDay
{
    const char *dayTextKey;     // key of a text such as "Today"
    QString description;        // such as "多云"
    QString temperatureAndWind; // temperature and wind, in two lines
    QString picture;            // file name on the weather server, such as "1.gif"
};

bool isConfigured();
// Passes the forecast for today and the next two days, or an empty list if there is none.
void getWeatherByName(Callback<QList<ForecastDay>> done);
void fetchPicture(const QString &name, Callback<QByteArray> done);
// Parses the reply of the weather service: a list of texts in which each value has a fixed index.
QList<ForecastDay> parseForecast(const QStringList &texts);

} // namespace WeatherWeb
