#pragma once

#include <QStringList>

struct FMasterDto;

// Who takes a room. The forms on one page ask for it in place of a category of rates: several categories may suit, and
// the rate code tells which it is.
struct RateGuestType
{
    // The buttons of the choice; a group is told by the class of its reservation.
    enum Type { Individual, Member, Company, Agent, Group };
    static QStringList captions();

    Type type;
    const char *caption;
    const char *payerCaption;         // caption of the field for who brings the rate along
    const char *payerMissingText;     // says that it is empty
    char categoryFlag;                // of the category that the choice begins with
    const char *offeredCategoryFlags; // flags of the categories whose rate codes suit

    static const RateGuestType &of(Type order);
    static const RateGuestType &of(const FMasterDto &stay);
};
