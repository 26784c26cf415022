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
    bool isRequiredIdNoMissing = false;  // the ID number is required, but empty; can be true for guests in house
    bool hasTypedMobile = false; // the user has entered this guest's mobile number, which another guest must not get
    bool isScanTarget = false;   // the user has started the scan for this guest
    bool isNameBeingTyped = false;
    bool hasOtherRooms = false;            // the guest has booked several rooms, but can only stay in one
    bool mustAskBeforeReplacement = false; // applies to guests whose identity is unconfirmed: only a name is known
    bool isIdNoUsedInOtherRoom = false;    // a guest in another room has the same ID number; false for guests in house
    // This guest has the holder's name, but another guest was saved with the holder's ID number by mistake.
    bool isHolderWithSwappedIdNo = false;
};

// Decides which guest in the form a scanned document belongs to. The holder of the document is at the desk, and will
// stay in this room. The holder replaces some guests without a question to the user: guests of whom only the name is
// known before their check-in, and arriving guests whose document was scanned although they live in another room.
struct DocumentOwner
{
    enum Action {
        AssignToGuest,         // the document belongs to the guest, or its holder replaces the guest
        AskUserToReplaceOrAdd, // the user decides whether the document's holder replaces the guest or is added
        AddGuest               // the document's holder is another guest, who is added to the room
    };
    Action action = AssignToGuest;
    int guestIndex = -1; // for AddGuest, the guest whom the user can still choose to replace

    // `guests` contains at least the guest that the form shows, at `shownIndex`.
    static DocumentOwner find(const MasterGuest &holder, const QList<DocumentOwnerCandidate> &guests, int shownIndex);
};

bool hasNeitherNameNorIdNo(const MasterGuest &guest);
// Whether the holder of a scanned document may replace this guest in the form without asking the user.
bool isGuestReplaceableWithoutAsking(const DocumentOwnerCandidate &guest);
