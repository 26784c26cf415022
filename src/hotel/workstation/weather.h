#pragma once

#include "base/reply.h"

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

bool isKnown();
// Today and the two days after it; none when the service has no answer.
void getWeatherByName(Reply<QList<Day>> done);
void getPicture(const QString &name, Reply<QByteArray> done);
// From the service's list of texts, where each thing has its place.
QList<Day> days(const QStringList &texts);

} // namespace WeatherWeb
