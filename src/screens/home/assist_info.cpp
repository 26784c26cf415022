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

// Creates a label for the weather, which is hidden until the forecast arrives.
static QLabel *createHiddenLabel()
{
    auto *label = new QLabel;
    label->hide();
    return label;
}

// The hotel's record has no field for a map, so the second line of the address contains the link to it.
static QString addressOfMapPage(const Hotel &hotel) { return hotel.address2; }

AssistInfo::AssistInfo()
    : times(new QLabel)
    , map(createPushButton("home_map", this, [] { openWebPage(addressOfMapPage(*UserManager::instance().hotel)); }))
    , phoneDirectoryButton(
          createPushButton("home_contacts", this, [] { Views::openClient(StaticConst::CLIENT_CONTACT); }))
    , periodicTimeUpdate(PeriodicTask::aboutOneMinute, [this] { timeRefresh(); })
{
    setStyleClass(times, "muted");
    Row weatherRow{noMargin};
    auto &forecastLabels = td;
    for (int i = 0; i < int(forecastLabels.size()); ++i) {
        auto *forecastLabel = createHiddenLabel(), *pictureLabel = createHiddenLabel();
        forecastLabels[i] = forecastLabel;
        weatherIcons[i] = pictureLabel;
        forecastLabel->setFont(Theme::font(Theme::Secondary));
        Column forecastDayLayout{noMargin, pictureLabel, forecastLabel, stretch};
        forecastDayLayout->setSpacing(0);
        weatherRow->addLayout(forecastDayLayout, 1);
    }
    auto *messagesButton =
        createPushButton("msg_model" /* "Messages" */, this, [] { Views::openClient(StaticConst::CLIENT_MESSAGE); });
    for (auto *link : {messagesButton, phoneDirectoryButton, map})
        setStyleClass(link, "link");
    Column{noMargin, times, weatherRow, Row{noMargin, messagesButton, phoneDirectoryButton, map, stretch}}.attachTo(
        this);
    callNowAndOnLanguageChange(this, [this] { timeRefresh(); });
}

void AssistInfo::opened()
{
    const auto &hotel = UserManager::instance().hotel;
    map->setVisible(hotel && parseHttpUrl(addressOfMapPage(*hotel)).isValid());
    phoneDirectoryButton->setVisible(Views::hasScreen(StaticConst::CLIENT_CONTACT));
    timeRefresh();
    periodicTimeUpdate.start();
    // Despite its name, takes no name, but always fetches the forecast for the hotel's town.
    WeatherWeb::getWeatherByName(
        {contextWhileOpen(), [this](const QList<WeatherWeb::ForecastDay> &days) { showWeather(days); }});
}

void AssistInfo::closed() { periodicTimeUpdate.stop(); }

void AssistInfo::timeRefresh()
{
    const auto now = DateUtils::localTime();
    const auto monthAndDayFormat = Language::text("arg_m_arg_d" /* "MM-DD" */);
    times->setText(QStringList{DateUtils::format(now, DateUtils::hmformat),
                               DateUtils::format(now, DateUtils::weekformat), DateUtils::format(now, monthAndDayFormat)}
                       .join(QStringLiteral("  ")));
}

static void showWeatherPicture(QLabel *label, const QByteArray &file)
{
    QPixmap picture;
    const bool isLoaded = picture.loadFromData(file);
    label->setVisible(isLoaded);
    if (isLoaded) // scaled down to leave space for the list of stays above
        label->setPixmap(picture.scaledToHeight(Theme::size(22), Qt::SmoothTransformation));
}

void AssistInfo::showWeather(const QList<WeatherWeb::ForecastDay> &days)
{
    const bool hasForecast = !days.isEmpty();
    const auto &forecastLabels = td;
    for (int i = 0; i < int(forecastLabels.size()); ++i) {
        const auto day = days.value(i);
        auto *forecastLabel = forecastLabels[i], *pictureLabel = weatherIcons[i];
        if (hasForecast) {
            const QString forecast = Language::text(day.dayTextKey) + u'\n' + day.description;
            forecastLabel->setText(forecast);
            forecastLabel->setToolTip(forecast + u'\n' + day.temperatureAndWind);
        } else {
            forecastLabel->setText(Language::text("weather_missing"));
            forecastLabel->setToolTip(QString());
        }
        const bool isFirstLabel = i == 0; // without a forecast, only this label says so
        forecastLabel->setVisible(hasForecast || isFirstLabel);
        pictureLabel->hide();
        const auto showPicture = [pictureLabel](const QByteArray &file) { showWeatherPicture(pictureLabel, file); };
        if (!day.picture.isEmpty())
            WeatherWeb::fetchPicture(day.picture, {contextWhileOpen(), showPicture});
    }
}
