#pragma once

#include "base/callback.h"
#include "hotel/doorcard/door_card.h"
#include "hotel/doorcard/encoder_reply.h"

// Cards of the staff belong to no guest. The hotel's rules for them go by a letter, the encoder's commands by a number.
struct StaffCard
{
    const char *caption;
    QLatin1String ruleCode, encoderCode;
};
inline constexpr StaffCard staffCards[] = {
    {"staff_card_manager", QLatin1String("M"), QLatin1String("2")},
    {"staff_card_time", QLatin1String("T"), QLatin1String("3")},
    {"staff_card_setting", QLatin1String("S"), QLatin1String("4")},
};

struct CardValidity
{
    QDateTime begin, end;
};
// What the rules propose for a manager's card.
CardValidity managerCardValidity(const std::optional<DoorcardConfig> &rules, const QDateTime &now);
bool canMakeMoreCards(const DoorcardConfig &rules);

// Counts and logs what the encoder did.
void logStaffCard(const StaffCard &card, const DoorcardConfig &rules, const EncoderReply &reply,
                  const Callback<> &booked);
