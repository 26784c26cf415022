#pragma once

#include "device/scan.h"
#include "hotel/stay/stay.h"

enum class GuestDataSource {
    Profile,
    IdNumber, // the data that a national ID number contains
    Member,
    Card,                // a scanned member card
    ScannedOrSelectedRow // a scanned document, or a list row that the user selected
};

namespace GuestMatching {

// `name` is a field of MasterGuest, or one of the stay with a prefix, such as "masterBase.memberNo".
QVariant guestFieldValue(const FMasterDto &guest, QByteArrayView name);
void setGuestFieldValue(FMasterDto &guest, QByteArrayView name, const QVariant &value);
const QByteArrayList &guestFieldNames();
// Returns the text key of the field's caption, or null if forms don't show the field.
const char *fieldCaptionKey(QByteArrayView name);

// Whether the guest has an ID number or a profile, not only a name.
bool hasIdNoOrProfile(const MasterGuest &guest);
// Whether the names differ by one typing error: a wrong, missing or additional character, or two swapped ones.
bool differsByOneTypo(const QString &name, const QString &other);
// Whether a guest may have booked under a part of the name: 王, 王先生 or Mr Wang may be 王晓明 or Wang Xiaoming.
bool isPartialNameOf(const QString &name, const QString &whole);
// Also compares the Latin name. The title must match the guest's sex: 王女士 (Ms Wang) isn't a man.
bool isPartialNameOf(const MasterGuest &booked, const MasterGuest &guest);
bool isPartialNameOf(const MasterGuest &booked, const ScannedGuest &document);
bool hasLatinLetters(const QString &name);
// Ignores the order of first and last name: "SMITH JOHN" in a passport is John Smith.
bool isSameName(const QString &name, const QString &other);
// Stricter than isSameName(): the given names must have the same order, because Kim Min Ji and Kim Ji Min may be twins.
bool isSameNameWithGivenNamesInOrder(const QString &name, const QString &other);
// Returns two spellings in lower case, because the family name may be the first or the last word. The other words are
// joined: "Qiu-Yue Wang" becomes "qiu yuewang" and "wang qiuyue".
QStringList normalizedSpellings(const QString &name);
// Also compares each name with the other guest's Latin name.
bool isSameName(const MasterGuest &guest, const MasterGuest &other);
// Compares the names, and the birthdays if both are known.
bool isSameGuest(const MasterGuest &guest, const MasterGuest &other);
bool isSameGuest(const MasterGuest &guest, const ScannedGuest &document);
// Returns the data from the source by the names of the guest's fields, such as "name" and "idNo".
QMap<QByteArray, QVariant> factsFromSource(GuestDataSource source, const QVariant &sourceData);
// Whether data that is found after a document was scanned, for example in the guest's profile, doesn't replace this
// field.
bool isKeptAfterScan(const QByteArray &field);

// Returns the document as source data for GuestDataSource::ScannedOrSelectedRow.
QVariantMap scannedGuestToRow(const ScannedGuest &document);

// Sorts the scanned guests: first those who are new, then those who are already in the stay, and then those in
// `earlierNames`.
QList<ScannedGuest> sortNewGuestsFirst(QList<ScannedGuest> scanned, const FMasterDto &stay,
                                       const QStringList &earlierNames);

// Whether the guest is blacklisted. The profile then contains a reason, which the hotel can revoke, or has the category
// GuestCategory::BLACKLISTED.
bool isBlackListed(const QVariant &profile);

} // namespace GuestMatching
