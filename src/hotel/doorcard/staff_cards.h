#pragma once

#include "base/callback.h"
#include "hotel/doorcard/door_card.h"
#include "hotel/doorcard/encoder_reply.h"

// The kinds of door cards for the hotel's staff. Each has two codes: a letter in the hotel's settings, and a number in
// the commands for the encoder.
struct StaffCardKind
{
    const char *caption;
    QLatin1String settingsCode, encoderCode;
};
inline constexpr QLatin1String lockSettingCardCode{"S"};
inline constexpr StaffCardKind staffCardKinds[] = {
    {"staff_card_manager", QLatin1String("M"), QLatin1String("2")},
    {"staff_card_time", QLatin1String("T"), QLatin1String("3")},
    {"staff_card_setting", lockSettingCardCode, QLatin1String("4")},
};

struct CardValidity
{
    QDateTime begin, end;
};
// Returns the time for which a new manager's card is valid. Without `rules`, that is the rest of the day.
CardValidity managerCardValidity(const std::optional<DoorcardConfig> &rules, const QDateTime &now);
bool canMakeMoreStaffCards(const DoorcardConfig &rules);

// Tells the server that the encoder has made or cancelled a staff card, so that it is counted and logged.
void logStaffCardOperation(const StaffCardKind &card, const DoorcardConfig &rules, const EncoderReply &reply,
                           const Callback<> &logged);
