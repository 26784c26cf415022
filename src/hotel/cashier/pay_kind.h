#pragma once

#include "local/codes/code_tables.h"

// What a payment code stands for, whatever the hotel calls it.
enum class PayKind {
    Other,       // cash, cheques, cards that nobody charges here
    Terminal,    // a card terminal charges the card
    Phone,       // a code on the guest's phone pays
    StoredValue, // money on a member's card
    CardValue,   // the same on cards of another maker
    Points,      // of a member
    Account,     // a receivable account pays later
    Refund,      // is posted below zero
};
PayKind kindOf(const CodeTransaction &code);
PayKind kindOf(const QString &taCode);
// A member's card pays, and its holder is asked.
bool isByMember(PayKind kind);
