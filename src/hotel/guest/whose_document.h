#pragma once

#include "hotel/guest/who_is_meant.h"

// A guest of the room when a document is read.
struct GuestThere
{
    MasterGuest person{};         // as they stand now
    MasterGuest booked{};         // as the hotel has them; nobody while they are new
    Teller nameBy = Teller::Form; // who told it
    Teller numberBy = Teller::Form;
    bool isRead = false;        // the document with this number, at this desk
    bool needsNumber = false;   // to come in; not who lives here already or comes to the quick check-in
    bool lacksNumber = false;   // and can't be saved without
    bool hasMobile = false;     // typed by the user; whoever takes their place gets it
    bool isAskedFor = false;    // their document
    bool isTyped = false;       // the name, at this moment
    bool hasOtherRooms = false; // booked several by this name, and lives in one of them at most
    bool isKept = false;        // the user has been asked, and hasn't let them go
    bool isRefused = false;     // lives in another room by this number
    bool isExchanged = false;   // was saved with the number of somebody else, who had theirs
};

// Whoever lays down a document is here, and stays in this room. Of those who are there, only who hasn't come in yet and
// is known by no more than a name makes way unasked, or who was read and lives in another room.
struct DocumentOwner
{
    enum Answer {
        Theirs,   // the guest becomes who was read
        Asked,    // comes in place of the guest, or beside them
        Newcomers // comes beside those who are here, unless the guest was a mistake
    };
    Answer answer = Theirs;
    int guest = -1;

    static DocumentOwner of(const MasterGuest &read, const QList<GuestThere> &guests, int shown);
};

bool isUnnamed(const MasterGuest &guest);
// Whoever comes next takes their place.
bool givesWay(const GuestThere &guest);
