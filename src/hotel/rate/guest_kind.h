#pragma once

#include <QStringList>

struct FMasterDto;

// Who takes a room. The forms on one page ask for it in place of a category of rates: several categories may suit, and
// the rate code tells which it is.
struct GuestKind
{
    // The buttons of the choice; a group is told by the class of its reservation.
    enum Order { Individual, Member, Company, Agent, Group };
    static QStringList captions();

    Order order;
    const char *caption;
    const char *payer;   // caption of the field for who brings the rate along
    const char *missing; // says that it is empty
    char flag;           // of the category that the choice begins with
    const char *offered; // flags of the categories whose rate codes suit

    static const GuestKind &of(Order order);
    static const GuestKind &of(const FMasterDto &stay);
};
