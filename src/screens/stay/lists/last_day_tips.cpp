#include "screens/stay/lists/last_day_tips.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/stay/front_desk.h"
#include "ui/theme/texts.h"
#include "ui/theme/theme.h"

LastDayTips::LastDayTips(QWidget *parent)
    : QPushButton(parent)
{
    setStyleClass(this, "link");
    hide();
    const auto updateText = [this] {
        setText(LanguageUtil::getMessage(Language::text(isIncluded ? "home_last_day_shown" : "home_last_day_hidden"),
                                         DateUtils::formatDate(DateUtils::bizDate.value())));
    };
    followLanguage(this, updateText);
    connect(this, &QPushButton::clicked, this, [this, updateText] {
        isIncluded = !isIncluded;
        updateText();
        Q_EMIT inclusionChanged();
    });
}

void LastDayTips::updateFromArrivals(const QVariantList &arrivals)
{
    setVisible(FrontDesk::previousDayRoomCount(arrivals, FrontDesk::DeskDates::current()) > 0);
}
