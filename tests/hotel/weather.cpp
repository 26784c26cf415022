#include "hotel/workstation/weather.h"

#include <QtTest>

class WeatherTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void weatherForecastIsParsed()
    {
        QStringList texts;
        for (int i = 0; i < 21; ++i)
            texts << QStringLiteral("%1 T%1").arg(i);
        const auto days = WeatherWeb::parseForecast(texts);
        QCOMPARE(days.size(), 3);
        QCOMPARE(days[1].description, "T13");
        QCOMPARE(days[2].temperatureAndWind, "17 T17\n19 T19");
        texts.removeLast();
        QVERIFY(WeatherWeb::parseForecast(texts).isEmpty());
    }
};

QTEST_GUILESS_MAIN(WeatherTest)
#include "weather.moc"
