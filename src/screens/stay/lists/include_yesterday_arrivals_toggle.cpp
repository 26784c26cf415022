#include "screens/stay/lists/include_yesterday_arrivals_toggle.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/stay/front_desk.h"
#include "ui/theme/texts.h"
#include "ui/theme/theme.h"

IncludeYesterdayArrivalsToggle::IncludeYesterdayArrivalsToggle(QWidget *parent)
    : QPushButton(parent)
{
    setStyleClass(this, "link");
    hide(); // until updateVisibilityFromArrivals() finds such guests
    const auto updateText = [this] {
        const auto yesterday = DateUtils::bizDate.value(); // after midnight, until the day is closed
        setText(Language::text(isYesterdayIncluded ? "home_last_day_shown" : "home_last_day_hidden",
                               DateUtils::formatDate(yesterday)));
    };
    callNowAndOnLanguageChange(this, updateText);
    connect(this, &QPushButton::clicked, this, [this, updateText] {
        isYesterdayIncluded = !isYesterdayIncluded;
        updateText();
        Q_EMIT includesYesterdayChanged();
    });
}

void IncludeYesterdayArrivalsToggle::updateVisibilityFromArrivals(const QVariantList &arrivals)
{
    setVisible(FrontDesk::countRoomsExpectedYesterday(arrivals, FrontDesk::CalendarAndBusinessDate::current()) > 0);
}
