#pragma once

#include "hotel/guest/guest_identity.h"

// A guest in the form, with the facts by which DocumentOwner finds the owner of a document.
struct DocumentOwnerCandidate
{
    MasterGuest dataInForm{}; // current data, including the user's edits
    MasterGuest savedData{};  // data on the server; empty for a new guest
    FactSource nameSource = FactSource::FormDefault;
    FactSource idNoSource = FactSource::FormDefault;
    bool isDocumentScanned = false;      // the guest's document was scanned in this form since the last save
    bool requiresIdNoForCheckIn = false; // the guest can't check in without an ID number; false for guests in house
    bool isRequiredIdNoMissing = false;  // the ID number is required, but empty
    bool hasTypedMobile = false; // the user entered a mobile number, which a guest who replaces this one would inherit
    bool isScanTarget = false;   // the user has started the scan for this guest
    bool isNameBeingTyped = false;
    bool hasOtherRooms = false;             // the guest has booked several rooms, but can only stay in one
    bool hasUserRefusedReplacement = false; // the user was asked, and doesn't want to replace the guest
    bool isIdNoUsedInOtherRoom = false;     // a guest in another room has the same ID number
    bool isIdNoSwappedWithOtherGuest =
        false; // by mistake, this guest and another one were saved with each other's ID number
};

// Decides to which guest of a room a scanned document belongs. Its holder is at the desk and will stay in this room.
// Some guests in the form are replaced by the holder without asking the user: those who are only known by name and
// haven't checked in, and those whose document was scanned although they live in another room.
struct DocumentOwner
{
    enum Action {
        AssignToGuest,         // the document belongs to the guest, or its holder replaces the guest
        AskUserToReplaceOrAdd, // the user decides whether the document's holder replaces the guest or is added
        AddGuest               // the document's holder is another guest, who is added to the room
    };
    Action action = AssignToGuest;
    int guestIndex = -1;

    static DocumentOwner find(const MasterGuest &holder, const QList<DocumentOwnerCandidate> &guests, int shownIndex);
};

bool isUnnamed(const MasterGuest &guest);
// Whether the holder of a scanned document may replace this guest in the form without asking the user.
bool isGuestReplaceableWithoutAsking(const DocumentOwnerCandidate &guest);
