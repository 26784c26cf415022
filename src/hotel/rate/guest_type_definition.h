#pragma once

#include <QStringList>
#include <array>

struct FMasterDto;

// The type of guest who takes a room. Single-page forms ask for this type instead of the rate category. Several
// categories can match a type, so the selected rate code determines which one is used.
struct GuestTypeDefinition
{
    // The user can select any type but Group, which follows from the class of the reservation. An Agent is a booking
    // centre, not a travel agent.
    enum Type { Individual, Member, Company, Agent, Group };
    static QStringList captionsOfSelectableTypes();

    Type type;
    const char *caption;          // text key of the type's name, like the next two
    const char *payerCaption;     // caption of the field for the payer
    const char *payerMissingText; // error text if the payer is missing
    QLatin1String defaultRateCategoryFlag;
    std::array<QLatin1String, 3> offeredRateCategoryFlags; // flags of all suitable rate categories

    static const GuestTypeDefinition &forType(Type guestType);
    static const GuestTypeDefinition &forStay(const FMasterDto &stay);
};
