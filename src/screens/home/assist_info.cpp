#include "screens/home/assist_info.h"

#include "app/window/module_area.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/shared/constants.h"
#include "hotel/staff/session.h"
#include "ui/forms/layout.h"
#include "ui/theme/theme.h"
#include "ui/theme/web_page.h"

#include <QLabel>
#include <QPushButton>

AssistInfo::AssistInfo()
    : times(new QLabel)
    , map(createPushButton("home_map", this, [] { openWebPage(UserManager::instance().hotel->address2); }))
    , phoneDirectoryButton(
          createPushButton("home_contacts", this, [] { Views::openClient(StaticConst::CLIENT_CONTACT); }))
    , periodicTimeUpdate(PeriodicTask::aboutOneMinute, [this] { timeRefresh(); })
{
    setStyleClass(times, "muted");
    Row weatherRow{noMargin};
    for (int i = 0; i < int(td.size()); ++i) {
        for (auto *label : {&weatherIcons[i], &td[i]}) {
            *label = new QLabel;
            (*label)->hide();
        }
        td[i]->setFont(Theme::font(Theme::Secondary));
        Column forecastDayLayout{noMargin, weatherIcons[i], td[i], stretch};
        forecastDayLayout->setSpacing(0);
        weatherRow->addLayout(forecastDayLayout, 1);
    }
    auto *messagesButton = createPushButton("msg_model", this, [] { Views::openClient(StaticConst::CLIENT_MESSAGE); });
    for (auto *link : {messagesButton, phoneDirectoryButton, map})
        setStyleClass(link, "link");
    Column{noMargin, times, weatherRow, Row{noMargin, messagesButton, phoneDirectoryButton, map, stretch}}.attachTo(
        this);
    callNowAndOnLanguageChange(this, [this] { timeRefresh(); });
}

void AssistInfo::opened()
{
    const auto &hotel = UserManager::instance().hotel;
    map->setVisible(hotel && parseHttpUrl(hotel->address2).isValid());
    phoneDirectoryButton->setVisible(Views::hasScreen(StaticConst::CLIENT_CONTACT));
    timeRefresh();
    periodicTimeUpdate.start();
    WeatherWeb::getWeatherByName(
        {contextWhileOpen(), [this](const QList<WeatherWeb::ForecastDay> &days) { showWeather(days); }});
}

void AssistInfo::closed() { periodicTimeUpdate.stop(); }

void AssistInfo::timeRefresh()
{
    const auto now = DateUtils::localTime();
    times->setText(QStringList{DateUtils::format(now, DateUtils::hmformat),
                               DateUtils::format(now, DateUtils::weekformat),
                               DateUtils::format(now, Language::text("arg_m_arg_d"))}
                       .join(QStringLiteral("  ")));
}

void AssistInfo::showWeather(const QList<WeatherWeb::ForecastDay> &days)
{
    for (int i = 0; i < int(td.size()); ++i) {
        const auto day = days.value(i);
        td[i]->setText(days.isEmpty() ? Language::text("weather_missing")
                                      : Language::text(day.dayTextKey) + u'\n' + day.description);
        td[i]->setToolTip(days.isEmpty() ? QString() : td[i]->text() + u'\n' + day.temperatureAndWind);
        td[i]->setVisible(!days.isEmpty() || i == 0);
        weatherIcons[i]->hide();
        if (!day.picture.isEmpty())
            WeatherWeb::fetchPicture(
                day.picture,
                {contextWhileOpen(), [label = weatherIcons[i]](const QByteArray &file) {
                     QPixmap picture;
                     label->setVisible(picture.loadFromData(file));
                     if (!picture.isNull()) // scaled down to leave space for the list of stays above
                         label->setPixmap(picture.scaledToHeight(Theme::size(22), Qt::SmoothTransformation));
                 }});
    }
}
