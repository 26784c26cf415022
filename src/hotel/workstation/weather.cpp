#include "hotel/workstation/weather.h"

#include "base/program/config.h"
#include "remote/http.h"

#include <QJsonArray>
#include <QJsonDocument>

namespace WeatherWeb {

bool isConfigured() { return !LoadConfig::weatherURL.isEmpty(); }

// Fetches the forecast at the configured URL, which is that for the hotel's town.
void getWeatherByName(Callback<QList<ForecastDay>> done)
{
    if (!isConfigured())
        return;
    const auto handleReply = [done](const Http::Response &answer) {
        QStringList texts;
        for (const auto &text : QJsonDocument::fromJson(answer.body).array())
            texts << text.toString();
        done(parseForecast(texts));
    };
    Http::get(QUrl(LoadConfig::weatherURL), {done, handleReply}, {.isInBackground = true});
}

void fetchPicture(const QString &name, Callback<QByteArray> done)
{
    const auto address =
        QUrl(LoadConfig::weatherURL).resolved(QUrl("/images/weather/a_" + QUrl::toPercentEncoding(name)));
    Http::get(address, {done, [done](const Http::Response &answer) { done(answer ? answer.body : QByteArray()); }},
              {.isInBackground = true});
}

QList<ForecastDay> parseForecast(const QStringList &texts)
{
    // The indexes of each day's texts in the reply. They are defined by the weather service.
    static constexpr struct
    {
        const char *day;
        int descriptionIndex, temperatureIndex, windIndex, pictureIndex;
    } positions[] = {
        {"weather_today", 6, 5, 7, 8}, {"tomorrow", 13, 12, 14, 15}, {"day_after_tomorrow", 18, 17, 19, 20}};
    if (texts.size() <= positions[2].pictureIndex) // the highest index
        return {};
    QList<ForecastDay> days;
    for (const auto &position : positions)
        days.append({.dayTextKey = position.day,
                     .description = texts[position.descriptionIndex].section(u' ', 1, 1), // only its second word
                     .temperatureAndWind = texts[position.temperatureIndex] + u'\n' + texts[position.windIndex],
                     .picture = texts[position.pictureIndex]});
    return days;
}

} // namespace WeatherWeb
