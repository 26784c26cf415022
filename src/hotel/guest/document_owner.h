#pragma once

#include "hotel/guest/guest_identity.h"

// A guest of the room when a document is read.
struct PresentGuest
{
    MasterGuest person{};                            // as they stand now
    MasterGuest bookedGuest{};                       // as the hotel has them; nobody while they are new
    FactSource nameSource = FactSource::FormDefault; // who told it
    FactSource idNoSource = FactSource::FormDefault;
    bool isDocumentScanned = false;   // the document with this number, at this desk
    bool requiresIdNo = false;        // to come in; not who lives here already or comes to the quick check-in
    bool isIdNoMissing = false;       // and can't be saved without
    bool hasMobile = false;           // typed by the user; whoever takes their place gets it
    bool isDocumentRequested = false; // their document
    bool isNameBeingTyped = false;    // the name, at this moment
    bool hasOtherRooms = false;       // booked several by this name, and lives in one of them at most
    bool isKeptByUser = false;        // the user has been asked, and hasn't let them go
    bool isInOtherRoom = false;       // lives in another room by this number
    bool hasSwappedIdNo = false;      // was saved with the number of somebody else, who had theirs
};

// Whoever lays down a document is here, and stays in this room. Of those who are there, only who hasn't come in yet and
// is known by no more than a name makes way unasked, or who was read and lives in another room.
struct DocumentOwner
{
    enum Action {
        AssignToGuest, // the guest becomes who was read
        AskUser,       // comes in place of the guest, or beside them
        AddGuest       // comes beside those who are here, unless the guest was a mistake
    };
    Action action = AssignToGuest;
    int guestIndex = -1;

    static DocumentOwner find(const MasterGuest &read, const QList<PresentGuest> &guests, int shown);
};

bool isUnnamed(const MasterGuest &guest);
// Whoever comes next takes their place.
bool isReplaceable(const PresentGuest &guest);
