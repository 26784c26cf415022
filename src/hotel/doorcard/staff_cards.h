#pragma once

#include "base/reply.h"
#include "hotel/doorcard/card_reply.h"
#include "hotel/doorcard/door_card.h"

// Cards of the staff belong to no guest. The hotel's rules for them go by a letter, the encoder's commands by a number.
struct StaffCard
{
    const char *caption;
    QLatin1String letter, number;
};
inline constexpr StaffCard staffCards[] = {
    {"staff_card_manager", QLatin1String("M"), QLatin1String("2")},
    {"staff_card_time", QLatin1String("T"), QLatin1String("3")},
    {"staff_card_setting", QLatin1String("S"), QLatin1String("4")},
};

struct CardPeriod
{
    QDateTime begin, end;
};
// What the rules propose for a manager's card.
CardPeriod managerPeriod(const std::optional<DoorcardConfig> &rules, const QDateTime &now);
bool mayMakeMore(const DoorcardConfig &rules);

// Counts and logs what the encoder did.
void bookStaffCard(const StaffCard &card, const DoorcardConfig &rules, const CardReply &reply, const Reply<> &booked);
